// special_strings.cpp: the keywords and their values.
#include "output/special_strings.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "boarddb/via.h"
#include "common/dates.h"
#include "common/names.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "output/output_layers.h"

namespace kdx {

namespace {

// Replaces texts that are a keyword with a dot in front by their value and cuts the rest to the
// limit. For films and composite sheets the keywords that depend on the layer are settled first;
// what remains goes through ExpandSpecialString to Expand, with the values of the output. The
// screen calls Expand directly with values of its own. The plot file name and the board statistics
// are shared state: SetPlotFileName and PrepareSpecialStrings have to run before the texts that
// show them.
constexpr int textLimit = 80;

// Empty until SetPlotFileName is called, and then kept until the next call.
std::string plotFileName;

std::string Cut(std::string_view text) { return std::string(CutText(text, textLimit)); }

// Holds a pointer to the member instead of a number, so that the table is constant while the count
// is read when a text is expanded.
struct CountKeyword {
  std::string_view keyword;
  int BoardStatistics::*count;
};

constexpr CountKeyword countKeywords[] = {
    {".COMPONENT_COUNT", &BoardStatistics::Components},
    {".TRACK_COUNT", &BoardStatistics::Tracks},
    {".PAD_COUNT", &BoardStatistics::Pads},
    {".VIA_COUNT", &BoardStatistics::Vias},
    {".ARC_COUNT", &BoardStatistics::Arcs},
    {".FILL_COUNT", &BoardStatistics::Fills},
    {".STRING_COUNT", &BoardStatistics::Strings},
    {".HOLE_COUNT", &BoardStatistics::Holes},
    {".NET_COUNT", &BoardStatistics::Nets},
};

// What differs between the output and the screen.
struct Values {
  std::string scale, plotFile, legend;
};

// Any other text stays as it is, with its blanks: it lies on the film where the screen shows it.
std::string Expand(const std::string& text, const Values& values) {
  // Case and blanks around a keyword do not matter: " .date_print " is found. The changed word
  // serves for comparing alone; an unknown one comes back as it was typed.
  const std::string word = UpperCase(TrimBlanks(text));
  if (word.empty() || word[0] != '.') return text;
  if (word == ".DATE_PRINT" || word == ".PRINT_DATE") return CurrentDateText();
  if (word == ".TIME_PRINT" || word == ".PRINT_TIME") return CurrentTimeText();
  if (word == ".PRINT_SCALE") return values.scale;
  if (word == ".PLOT_FILE_NAME") return values.plotFile;
  // A path may be longer than the limit, which the callers have applied to the text but not to its
  // value.
  if (word == ".PCB_FILE_NAME") return Cut(GetBoardFileName());
  if (word == ".PCB_FILE_NAME_NO_PATH") return Cut(ExtractFileName(GetBoardFileName()));
  if (word == ".LEGEND") return values.legend;
  // The numbers are those of the last PrepareSpecialStrings, whatever was placed on the board
  // since.
  for (const CountKeyword& entry : countKeywords)
    if (word == entry.keyword) return LongToStr(boardStatistics.*entry.count);
  return text;
}

std::string NetNamesOfPlane(int plane) {
  constexpr std::size_t bufferSize = 255;
  std::string names;
  // The result is cut to 80 characters anyway, so the walk through the nets ends once 255 are
  // gathered. The last name may run past that.
  for (const Net* net = FirstNet(); net && names.size() < bufferSize; net = static_cast<const Net*>(net->Next))
    if (net->PlaneLayer == plane) names += (names.empty() ? "" : ", ") + net->Name;
  return Cut(names);
}

}  // namespace

void SetPlotFileName(std::string_view name) { plotFileName = Cut(name); }

void PrepareSpecialStrings() { CountBoardStatistics(); }

std::string GetFilmLayerName(int code) {
  if (code == topPadMaster) return "Top Pad Master";
  if (code == bottomPadMaster) return "Bottom Pad Master";
  const std::string name = GetLayerName(OutputCodeToLayer(code));
  // The first code of either range gives pair 0, whose name stands alone. The code 2 after it
  // gives pair 2, and the first and last layer of that pair are added.
  const int pair = IsDrillGuideCode(code)     ? code - firstDrillGuideCode
                   : IsDrillDrawingCode(code) ? code - firstDrillDrawingCode
                                              : 0;
  if (!pair) return name;
  return name + " " + LongToStr(DrillPairFirstLayer(pair)) + "-" + LongToStr(DrillPairLastLayer(pair));
}

std::string ExpandSpecialString(std::string_view text) {
  const PlotterSettings& printer = GetPlotterSettings();
  const std::string scale = printer.PrintFitToPage ? "SCALED TO FIT" : "SCALE: " + FormatFixed(printer.PrintScale, 2);
  // Cutting first keeps a plain text within the limit, since Expand returns it unchanged. The
  // layer keywords are unknown here and would come back as they are.
  return Expand(Cut(text), {scale, plotFileName, ""});
}

std::string ExpandOutputString(std::string_view text, int code) {
  // Made from the cut text, so that the keyword is sought in the same characters that
  // ExpandSpecialString will look at.
  const std::string word = UpperCase(TrimBlanks(Cut(text)));
  if (word == ".LAYER_NAME") return GetFilmLayerName(code);
  if (word == ".NET_NAMES_ON_LAYER") return NetNamesOnOutputLayer(code);
  return ExpandSpecialString(text);
}

std::string ExpandCompositeString(std::string_view text, int layer) {
  const std::string word = UpperCase(TrimBlanks(Cut(text)));
  if (word == ".LAYER_NAME") return GetLayerName(layer);
  if (word == ".NET_NAMES_ON_LAYER") return NetNamesOnLayer(layer);
  return ExpandSpecialString(text);
}

std::string ExpandSpecialStringOnScreen(std::string_view text, int layer) {
  const std::string shown = Cut(text);
  if (shown.empty() || shown[0] != '.') return shown;
  const std::string word = UpperCase(TrimBlanks(shown));
  if (word == ".LAYER_NAME") return GetLayerName(layer);
  if (word == ".NET_NAMES_ON_LAYER") return NetNamesOnLayer(layer);
  // Without a film being written there is no file or legend to name, so notes stand for them.
  return Expand(shown, {RealToStr(GetZoomScale()), "No Current Plot File", "Legend is not Interpreted until Output"});
}

std::string NetNamesOnLayer(int layer) {
  if (IsPlaneLayer(layer)) return NetNamesOfPlane(layer);
  // A net without a plane has MultiLayer as its PlaneLayer. Layers that are neither plane nor
  // signal give an empty text.
  return IsSignalLayer(layer) ? NetNamesOfPlane(MultiLayer) : "";
}

std::string NetNamesOnOutputLayer(int code) {
  // Other film codes go on as 0 instead of being read as a layer number.
  return NetNamesOnLayer(IsSignalLayer(code) || IsPlaneLayer(code) ? code : 0);
}

}  // namespace kdx
