// design_rule_report.cpp: the texts of the report.
#include "netlist/design_rule_report.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/view_lengths.h"
#include "common/dates.h"
#include "common/text_lookups.h"
#include "common/texts.h"

namespace kdx {

namespace {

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

void WriteDrcHeader(TextFile& report, const std::string& netlistName) {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  const PlacementSettings& placement = GetPlacementSettings();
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
  report.Write("\r\n\r\n");
  const auto onOff = [](bool flag) { return std::string(flag ? "On" : "Off"); };
  lines({{"Do Missing Component Errors ", onOff(rules.MissingComponentErrors)},
         {"Do Missing Pin Errors       ", onOff(rules.MissingPinErrors)},
         {"Do Extra Pin Errors         ", onOff(rules.ExtraPinErrors)},
         {"Do Extra UnNamed Pin Errors ", onOff(rules.ExtraUnnamedPinErrors)},
         {"Do Extra Net Errors         ", onOff(rules.ExtraNetErrors)},
         {"Do Extra Component Errors   ", onOff(rules.ExtraComponentErrors)},
         {"Do Split Net Errors         ", onOff(rules.SplitNetErrors)},
         {"Do Clearance Errors         ", onOff(rules.ClearanceErrors)},
         {"Do Component Clearances     ", onOff(rules.ComponentClearances)},
         {"Do Component Pattern Errors ", onOff(rules.ComponentPatternErrors)},
         {"Do Component Value Errors   ", onOff(rules.ComponentValueErrors)}});
  report.WriteLine();
}

std::string DescribeBox(const WorldBox& box) {
  return "(" + Place(box.X1, box.Y1, ", ") + " " + Place(box.X2, box.Y2, ", ") + ")";
}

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
