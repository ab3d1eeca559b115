// design_rule_report.cpp: the texts of the report.
#include "netlist/design_rule_report.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/view_lengths.h"
#include "common/dates.h"
#include "common/left_out.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/texts.h"

namespace kdx {

namespace {

// Pairs the label that the report prints with a pointer to a bool member of DesignRuleSettings. No
// value is kept here: whoever loops over the table applies the pointer to the settings in force.
struct RuleSwitch {
  const char* Name;
  bool DesignRuleSettings::*Switch;
};
// The order of the rows is the order of the lines in the header and of the names from ListChecks.
// A switch without a row appears in neither, so a new one has to be entered here. The longest
// names have 24 characters and fit the 25 columns that WriteDrcHeader gives them.
constexpr RuleSwitch ruleSwitches[] = {
    {"Missing Component Errors", &DesignRuleSettings::MissingComponentErrors},
    {"Missing Pin Errors", &DesignRuleSettings::MissingPinErrors},
    {"Extra Pin Errors", &DesignRuleSettings::ExtraPinErrors},
    {"Extra UnNamed Pin Errors", &DesignRuleSettings::ExtraUnnamedPinErrors},
    {"Extra Net Errors", &DesignRuleSettings::ExtraNetErrors},
    {"Extra Component Errors", &DesignRuleSettings::ExtraComponentErrors},
    {"Split Net Errors", &DesignRuleSettings::SplitNetErrors},
    {"Clearance Errors", &DesignRuleSettings::ClearanceErrors},
    {"Component Clearances", &DesignRuleSettings::ComponentClearances},
    {"Component Pattern Errors", &DesignRuleSettings::ComponentPatternErrors},
    {"Component Value Errors", &DesignRuleSettings::ComponentValueErrors},
};

// Gives a place as x, separator, y, both counted from the board's origin: with the origin at x =
// 1000, a coordinate of 2500 is formatted as the length 1500. The subtraction is done in 64 bits,
// and ToLength brings the difference back to a Length.
std::string Place(Length x, Length y, const char* comma = ",") {
  const auto from = [](Length origin, Length coordinate) {
    return FormatViewLength(ToLength(std::int64_t{coordinate} - origin));
  };
  return from(GetOriginX(), x) + comma + from(GetOriginY(), y);
}
std::string At(Length x, Length y) { return "(" + Place(x, y) + ")"; }
std::string Between(Length x1, Length y1, Length x2, Length y2) {
  return "(" + Place(x1, y1) + "  " + Place(x2, y2) + ")";
}

}  // namespace

// Each cell is the clearance of its row plus that of its column. With 10 for pads and 8 for
// tracks, Pad/Track and Track/Pad both show 18, and Pad/Pad shows 20. Titles and rows loop over
// the same array, which keeps each column under its title.
void WriteDistances(TextFile& report) {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  // Held as 64-bit numbers so that the sum of two clearances is formed without overflow before
  // ToLength takes it.
  const std::pair<const char*, std::int64_t> kinds[] = {{"Arc", rules.ArcClearance},   {"Fill", rules.FillClearance},
                                                        {"Pad", rules.PadClearance},   {"Track", rules.TrackClearance},
                                                        {"Text", rules.TextClearance}, {"Via", rules.ViaClearance}};
  constexpr int width = 12;
  report.WriteLine("Distances That Must Lie Between Two");
  std::string titles = PadRightTo("", width);
  for (const auto& [name, clearance] : kinds) titles += PadLeftTo(name, width);
  report.WriteLine(titles);
  for (const auto& [name, clearance] : kinds) {
    std::string line = PadRightTo(std::string("  ") + name, width);
    for (const auto& [other, added] : kinds) line += PadLeftTo(FormatViewLength(ToLength(clearance + added)), width);
    report.WriteLine(line);
  }
}

// Writes the names and the time first, then the single clearances, their sums by WriteDistances
// and last the state of each switch. It reads the settings at the moment of the call, so it
// belongs to a check that runs under the same settings.
void WriteDrcHeader(TextFile& report, const std::string& netlistName) {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  const PlacementSettings& placement = GetPlacementSettings();
  // The brackets around the colon and the value matter: they make a std::string first, whereas a
  // label and a literal are both plain character pointers and can't be added.
  const auto lines = [&](std::initializer_list<std::pair<const char*, std::string>> entries) {
    for (const auto& [label, value] : entries) report.WriteLine(label + (": " + value));
  };
  report.WriteLine(GetMessageText(96));
  report.WriteLine("PCB File : " + GetBoardFileName());
  report.WriteLine("NET File : " + netlistName);
  report.WriteLine("Date     : " + CurrentDateText());
  report.WriteLine("Time     : " + CurrentTimeText());
  report.Write("\r\n\r\n");
  report.WriteLine("Clearances");
  lines({{"  Arc        ", FormatViewLength(rules.ArcClearance)},
         {"  Fill       ", FormatViewLength(rules.FillClearance)},
         {"  Pad        ", FormatViewLength(rules.PadClearance)},
         {"  Track      ", FormatViewLength(rules.TrackClearance)},
         {"  Text       ", FormatViewLength(rules.TextClearance)},
         {"  Via        ", FormatViewLength(rules.ViaClearance)},
         {"  Large Comp ", FormatViewLength(placement.LargeComponentClearance)},
         {"  Small Comp ", FormatViewLength(placement.SmallComponentClearance)}});
  report.WriteLine();
  WriteDistances(report);
  report.Write("\r\n\r\n");
  // Member access binds tighter than the pointer to member, so check.Switch is read first and then
  // applied to the rules.
  for (const RuleSwitch& check : ruleSwitches)
    report.WriteLine("Do " + PadRightTo(check.Name, 25) + ": " + (rules.*check.Switch ? "On" : "Off"));
  report.WriteLine();
}

std::vector<std::string> ListChecks(bool on) {
  std::vector<std::string> names;
  for (const RuleSwitch& check : ruleSwitches)
    if (GetDesignRuleSettings().*check.Switch == on) names.push_back(check.Name);
  return names;
}

// The first line is there in any case, the others only when they have something to tell. Three
// errors with one switch off and both other counts at zero give two lines. The switches are read
// now and not taken from the result, so they must still stand as they did during the check.
std::vector<std::string> SummariseCheck(const RuleCheckResult& result) {
  std::vector<std::string> lines{result.Errors ? "Errors : " + std::to_string(result.Errors) : "No Errors"};
  if (const std::vector<std::string> off = ListChecks(false); !off.empty())
    lines.push_back("Not checked : " + JoinNames(off));
  if (result.PinsThatDiffer)
    lines.push_back("Pins on other nets in the file than on the board : " + std::to_string(result.PinsThatDiffer));
  if (result.PartsNotCompared)
    lines.push_back("Components whose pins were not compared, their patterns are in no open library : " +
                    std::to_string(result.PartsNotCompared));
  return lines;
}

// Here the comma is followed by a blank, unlike in Between, and a single blank parts the two
// corners.
std::string DescribeBox(const WorldBox& box) {
  return "(" + Place(box.X1, box.Y1, ", ") + " " + Place(box.X2, box.Y2, ", ") + ")";
}

// Kind decides which record the header belongs to, and each cast relies on it. The texts begin
// with a resource text for the kind, then come place, layer and net. Kinds without a case give an
// empty text.
std::string DescribeCopper(const PrimitiveHeader* copper, const std::string& net) {
  const auto text = [](int number) { return LoadResourceText(number); };
  const std::string layer = "  " + GetLayerName(copper->Layer) + " " + net;
  switch (copper->Kind) {
    case RecordKind::Pad: {
      const auto* pad = static_cast<const Pad*>(copper);
      return text(98) + At(pad->X, pad->Y) + layer;
    }
    case RecordKind::Via: {
      const auto* via = static_cast<const Via*>(copper);
      // A via names its pair of layers in place of a single one. The number asked for is one above
      // the stored one: DrillPair 0 asks for name 1.
      return text(105) + At(via->X, via->Y) + " " + GetLayerPairName(via->DrillPair + 1) + " " + net;
    }
    case RecordKind::Arc: {
      const auto* arc = static_cast<const Arc*>(copper);
      return text(84) + At(arc->X, arc->Y) + layer;
    }
    case RecordKind::String: {
      const auto* string = static_cast<const TextString*>(copper);
      return text(103) + At(string->X, string->Y) + layer;
    }
    case RecordKind::Track: {
      const auto* track = static_cast<const Track*>(copper);
      return text(104) + Between(track->X1, track->Y1, track->X2, track->Y2) + layer;
    }
    case RecordKind::Fill: {
      const auto* fill = static_cast<const Fill*>(copper);
      return text(92) + Between(fill->X1, fill->Y1, fill->X2, fill->Y2) + layer;
    }
    default: return "";
  }
}

}  // namespace kdx
