// gerber_run.cpp: fits the board on the film, matches the apertures and writes one film after the other.
#include "output/gerber_run.h"

#include <algorithm>
#include <set>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "clearance/clearance_search.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "output/aperture_files.h"
#include "output/gerber_file.h"
#include "output/output_layers.h"
#include "output/photoplot.h"
#include "output/plot_lists.h"
#include "output/special_strings.h"
#include "platform/files.h"
#include "platform/io_result.h"

namespace kdx {

namespace {

// Writes the films of a board, one for each plotted layer or several layers side by side on
// numbered panels. WriteGerberFiles makes the checks, asks its questions and matches the apertures
// before FilmRun opens, plots and finishes the films in the order of the layer codes. The board's
// duplicates are removed and the plot lists prepared just for that stretch, and both are put back
// even when it stops. FindFilms and GetFilmBaseName know the files by the same extensions that
// FilmRun gives them.
std::string FilmExtension(int code) { return ".G" + std::string(GerberLayerCodes[code]); }
std::string ListExtension(int code) { return ".A" + std::string(GerberLayerCodes[code]); }
std::string PanelNumber(int panel) { return (panel < 10 ? "0" : "") + LongToStr(panel); }

// One direction of the film.
struct FilmAxis {
  // In 64 bits, so that sums of sizes and borders don't overflow.
  std::int64_t film, board;
  std::int64_t copies, margin;  // on a panel

  // The border is the least space around a board, and the margin is what it really gets. A film of
  // 1000 with boards of 300 and a border of 20 holds 1000 / 340 = 2 copies, with margins of (1000
  // - 600) / 4 = 100. The margin is worked out from the copies, so it must be declared after them.
  FilmAxis(Length filmSize, std::int64_t boardSize, std::int64_t border)
      : film(filmSize),
        board(boardSize),
        copies(std::max<std::int64_t>(1, film / std::max<std::int64_t>(1, board + 2 * border))),
        margin((film - copies * board) / (2 * copies)) {}
};

class FilmRun {
 public:
  // The place starts at the far end of the film, as if a panel were full, so that the first call
  // of PlaceOnPanel opens the first one.
  FilmRun(std::string base, FilmAxis x, FilmAxis y)
      : base_(std::move(base)), x_(x), y_(y), panelX_(x.film), panelY_(y.film) {}

  bool PlotAll() {
    int code = 1;
    while (code <= outputLayerCodes && (!layers_[code] || Plot(code))) ++code;
    // The last panel is still open when the layers are done, while films of single layers were
    // finished in Plot. After a failure `code` is the layer that failed, and the message starts
    // with it.
    const bool isWhole = code > outputLayerCodes && (!IsGerberFileOpen() || Finish());
    if (!isWhole) TellMissingFilms(code);
    DiscardGerberFile();
    return isWhole;
  }

  // What an earlier run has left there, of other layers or panels. Nothing about the files says that they are old.
  std::string OlderFilms() const {
    std::string names;
    // Compares names as text, which works because FindFilms and Open both put them together from
    // the base and an extension.
    for (const std::string& film : FindFilms(base_))
      if (!written_.count(film)) names += (names.empty() ? "" : ", ") + ExtractFileName(film);
    return names;
  }

  // From this output layer on.
  void TellMissingFilms(int code) const {
    const bool onPanels = GetPhotoplotSettings().Panelize;
    // Layers have no panel of their own before they are placed, so just the present one is named.
    std::string missing = onPanels ? ExtractFileName(film_) : "";
    for (; code <= outputLayerCodes && !onPanels; ++code)
      if (layers_[code]) missing += (missing.empty() ? "" : ", ") + ExtractFileName(base_) + FilmExtension(code);
    ShowStopMessage("Photo-Plot stopped. Films not written : " + missing);
  }

 private:
  bool Plot(int code) {
    const PhotoplotSettings& settings = GetPhotoplotSettings();
    const Length minX = GetBoardMinX(), minY = GetBoardMinY();
    if (settings.Panelize) {
      if (!PlaceOnPanel()) return false;
      // Brings the lower left corner of the board to the place on the panel.
      SetOutputOffset(ToLength(panelX_ - minX), ToLength(panelY_ - minY));
      return PlotFilmLayer(code);
    }
    if (settings.CentreOnFilm)
      SetOutputOffset(ToLength((x_.film - x_.board) / 2 - minX), ToLength((y_.film - y_.board) / 2 - minY));
    else
      CountOutputFromOrigin();
    return Open(FilmExtension(code), ListExtension(code)) && PlotFilmLayer(code) && Finish();
  }

  // The next free place, on a new film when this one is full.
  bool PlaceOnPanel() {
    // Neighbours are two margins apart. With boards of 300 and margins of 100 the places are 100
    // and 600; the second ends at 900 and leaves just its own margin, and the next would not fit.
    panelX_ += x_.board + 2 * x_.margin;
    if (panelX_ + x_.board + x_.margin <= x_.film) return true;
    panelX_ = x_.margin;
    panelY_ += y_.board + 2 * y_.margin;
    if (panelY_ + y_.board + y_.margin <= y_.film) return true;
    // The full panel must be finished before Open puts other names into film_ and list_.
    if (IsGerberFileOpen() && !Finish()) return false;
    panelY_ = y_.margin;
    ++panel_;
    if (gerberStatus.NewPanel) gerberStatus.NewPanel();
    return Open(".P" + PanelNumber(panel_), ".A" + PanelNumber(panel_));
  }

  bool Open(const std::string& filmExtension, const std::string& listExtension) {
    film_ = base_ + filmExtension;
    list_ = GetPhotoplotSettings().EmbeddedApertures ? "" : base_ + listExtension;
    SetPlotFileName(film_);
    if (gerberStatus.FileName) gerberStatus.FileName(film_);
    return OpenGerberFile(film_);
  }

  // An older film keeps its apertures until this one and its list are whole. Then it goes first, so that at no moment
  // an old film lies beside a new list.
  bool Finish() {
    if (OperationAborted || !CompleteGerberFile()) return false;
    // Noted before the files are in place, but OlderFilms is asked only after a run that succeeded
    // as a whole.
    written_.insert({film_, list_});
    if (list_.empty()) return FinishGerberFile();
    FileWriter list;
    if (list.Open(list_)) list.Write(ApertureListText());
    if (list.Sync()) {
      DeleteFileIfExists(film_);
      if (list.Close() && FinishGerberFile()) return true;
      // The older film is gone by now, so the list must not stay behind without one.
      DeleteFileIfExists(list_);
    }
    CheckIoError();
    return false;
  }

  const OutputLayerSet layers_ = GetPlottedLayers();
  // The film is named from base_, which has to be declared first. Until Open is called it is the
  // first panel, for the message of a run that stops early.
  std::string base_, film_ = base_ + ".P01";
  std::string list_;  // of the apertures of the film; empty when they stand in it
  std::set<std::string> written_;
  FilmAxis x_, y_;
  std::int64_t panelX_, panelY_;
  int panel_ = 0;
};

// The list of the top pad master is named like the library of the board's apertures. Asks before one with other
// apertures is lost.
bool MayReplaceLibrary(const std::string& base) {
  const PhotoplotSettings& settings = GetPhotoplotSettings();
  // In these cases no list of that name is written.
  if (settings.EmbeddedApertures || settings.Panelize || !GetPlottedLayers()[topPadMaster]) return true;
  const std::string name = base + ListExtension(topPadMaster);
  const IoResultAside aside;  // one that can't be read is asked about
  // Finish writes this same text, so an equal list loses nothing and needs no question.
  return !FileExists(name) || ReadWholeFile(name) == ApertureListText() || AskOverwriteFile(name) == ButtonYes;
}

// What the films show in place of a text may be longer than it: the checks of the board have not seen that.
void WarnOfFilledInTexts(const std::string& base) {
  const RuleClearances clearances = LoadRuleClearances();
  const OutputLayerSet plotted = GetPlottedLayers();
  std::string tooNear;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    if (primitive->Kind != RecordKind::String || IsHiddenText(primitive)) return;
    const auto collides = [&](const TextString& text) {
      const ClearanceModes modes{.ExemptOnlyWithNet = true, .SelectedCollide = true};
      return FindClearanceViolation(BuildStringShape(&text, clearances), modes, primitive) != nullptr;
    };
    // A copy, since its layer is changed below and the board must stay as it is.
    TextString string = *static_cast<TextString*>(primitive);
    const bool isOnAll = string.Layer == MultiLayer;
    // A text on all layers is tried on each signal layer, because it may be filled in differently
    // on each. Other texts leave after one pass.
    for (int layer = isOnAll ? int(TopLayer) : string.Layer; IsSignalLayer(layer); ++layer) {
      string.Layer = layer;
      TextString shown = string;
      SetPlotFileName(base + FilmExtension(layer));
      shown.Text = ExpandOutputString(string.Text, layer);
      if (plotted[layer] && shown.Text != string.Text) {
        ComputeStringBox(shown);
        // Reports just what the filling in has caused, not a text that collides as it stands on
        // the board.
        if (collides(shown) && !collides(string)) tooNear += "\r" + GetLayerName(layer) + " : " + shown.Text;
      }
      if (!isOnAll) break;
    }
  });
  if (!tooNear.empty()) ShowStopMessage("Texts on the films come too near to other copper" + tooNear);
}

// Whether the apertures serve all that is on the board.
bool MatchApertures() {
  ThinnestStringStroke = std::max(0, SmallestSymmetricAperture(RoundShape, DrawOnly));
  CollectPlotShapes(false);
  MatchShapesToApertures();
  // An aborted run counts as matched here, so that WriteGerberFiles comes to its own test and
  // answers Stopped, not Unmatched.
  return OperationAborted || !WriteMatchReport();
}

}  // namespace

std::vector<std::string> ListCopperWithoutFilm() {
  const OutputLayerSet plotted = GetPlottedLayers();
  SurveyLayerUse();
  std::vector<std::string> names;
  for (int layer = TopLayer; layer <= LastPlaneLayer; ++layer)
    if ((IsSignalLayer(layer) || IsPlaneLayer(layer)) && IsLayerUsed(layer) && !plotted[layer])
      names.push_back(GetLayerName(layer));
  return names;
}

std::vector<std::string> FindFilms(const std::string& base) {
  std::vector<std::string> films;
  const auto look = [&](const std::string& extension) {
    if (FileExists(base + extension)) films.push_back(base + extension);
  };
  for (int code = 1; code <= outputLayerCodes; ++code) {
    look(FilmExtension(code));
    if (code != topPadMaster) look(ListExtension(code));  // which may be the library
  }
  // Goes through all numbers of two digits and doesn't end at a gap, as single files may have been
  // deleted.
  for (int panel = 1; panel < 100; ++panel) {
    look(".P" + PanelNumber(panel));
    look(".A" + PanelNumber(panel));
  }
  return films;
}

std::string GetFilmBaseName(const std::string& name) {
  const SplitPath split = SplitFileName(name);
  const std::string extension = UpperCase(split.extension);
  // Splits ".P01" into ".P" and "01". A name with an extension that is neither a film's nor the
  // board's is given back whole, so a point within a base name does no harm.
  const std::string_view kind = std::string_view(extension).substr(0, 2),
                         code = std::string_view(extension).substr(kind.size());
  const bool isPanel = code.size() == 2 && IsDigit(code[0]) && IsDigit(code[1]);
  const bool isLayer = kind != ".P" && std::ranges::count(GerberLayerCodes, code);
  const bool isFilm = (kind == ".G" || kind == ".A" || kind == ".P") && (isPanel || isLayer);
  return extension == ".PCB" || isFilm ? split.directory + split.baseName : name;
}

GerberResult WriteGerberFiles(const std::string& base, std::string* olderFilms) {
  if (ApertureTableEmpty()) return GerberResult::Stopped;
  WarnNonSymmetricalOctagons();
  const PhotoplotSettings& settings = GetPhotoplotSettings();
  if (!HasOutput(false)) return GerberResult::Stopped;
  // Widened before the subtraction, and a negative border counts as none.
  const std::int64_t width = std::int64_t{GetBoardMaxX()} - GetBoardMinX(), border = std::max(0, settings.FilmBorder);
  const std::int64_t height = std::int64_t{GetBoardMaxY()} - GetBoardMinY();
  if (width + 2 * border > settings.FilmSizeX || height + 2 * border > settings.FilmSizeY) {
    ShowFilmTooSmallMessage();
    return GerberResult::Stopped;
  }
  if (!MayReplaceLibrary(base)) return GerberResult::Stopped;
  PrepareSpecialStrings();
  WarnOfFilledInTexts(base);
  if (!MatchApertures()) return GerberResult::Unmatched;

  // From here on the board is changed. There must be no return before RestoreDuplicatePrimitives,
  // so failures are carried along in isPrepared and isWhole.
  RemoveDuplicatePrimitives();
  FilmRun run(base, {settings.FilmSizeX, width, border}, {settings.FilmSizeY, height, border});
  const bool isPrepared = !OperationAborted && PreparePlotLists(1, settings.VectorPlot);
  if (!isPrepared) run.TellMissingFilms(1);
  const bool isWhole = isPrepared && run.PlotAll();
  RestorePlotLists();
  RestoreDuplicatePrimitives();
  // After a stopped run the caller's text stays as it was, since files of an earlier run may then
  // be ones that this run should have replaced.
  if (isWhole && olderFilms) *olderFilms = run.OlderFilms();
  return isWhole ? GerberResult::Finished : GerberResult::Stopped;
}

}  // namespace kdx
