// gerber_commands.cpp: asks for the settings and the name, and shows what became of the films.
#include "output/commands/gerber_commands.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/commands.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/left_out.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/program_dialog.h"
#include "output/aperture_table.h"
#include "output/commands/film_preview.h"
#include "output/commands/gerber_status.h"
#include "output/gerber_numbers.h"
#include "output/gerber_run.h"
#include "output/output_layers.h"
#include "output/photoplot.h"
#include "platform/files.h"
#include "platform/input.h"

namespace kdx {

namespace {

// Takes the photoplotter's settings in a dialog and runs the writing of the films. The dialog
// edits the shared PhotoplotSettings and accepts them once there are apertures and chosen layers;
// its OK posts the run command. GenerateGerberFiles asks for a base name, writes the films while a
// status window and a preview are open, and reports the outcome when both are gone.
constexpr int apertureButton = 103, apertureText = 104, optionsButton = 500;
constexpr int runCommand = 221, apertureLibraryCommand = 6, outputOptionsCommand = 499;
constexpr Length smallestTolerance = 5;

std::string DescribeApertures() {
  // An empty table is reported whatever file name is remembered. Entries without a name are those
  // created from the board.
  if (ApertureTable.empty()) return GetMessageText(257);
  const std::string& name = GetPhotoplotSettings().ApertureFileName;
  return name.empty() ? "Created Aperture List" : name;
}

class TPhotoplotterDialog : public TProgramDialog {
 public:
  TPhotoplotterDialog() : TProgramDialog("SETUP_PHOTOPLOTTER") {
    PhotoplotSettings& s = GetPhotoplotSettings();
    // The pairs hold references, so each edit field is bound to the setting itself and not to a
    // copy.
    for (const auto& [id, length] : std::initializer_list<std::pair<int, Length&>>{{110, s.FilmSizeX},
                                                                                   {111, s.FilmSizeY},
                                                                                   {112, s.FilmBorder},
                                                                                   {121, s.TolerancePlus},
                                                                                   {122, s.ToleranceMinus}})
      BindLength(id, length, IsDisplayImperial(), 0, maxCoordinate);
    BindCheck(131, s.UseG54);
    BindCheck(132, s.SoftwareArcs);
    BindCheck(133, s.CentreOnFilm);
    BindCheck(134, s.EmbeddedApertures);
    BindRadio({141, 140}, s.VectorPlot);
    BindRadio({150, 151}, s.Panelize);
    Bind(
        [this] {
          // The three buttons stand for 3, 4 and 5 decimals: 4 gives place 1, which is button 107.
          // StoreFormat goes the other way.
          SetCheckedOf({106, 107, 108}, GetGerberDecimals() - 3);
          SetText(apertureText, DescribeApertures());
        },
        [this] { StoreFormat(); });
    OnClick(apertureButton, [this] {
      // The format is stored before the library opens, because the library shows its sizes in
      // these decimals. The text is set again afterwards, as the table may have changed.
      StoreFormat();
      SendCommand(apertureLibraryCommand);
      SetText(apertureText, DescribeApertures());
    });
    OnClick(optionsButton, [] { SendCommand(outputOptionsCommand); });
  }

 private:
  // Without apertures or layers no film comes about, and the buttons for both are here.
  bool Accept(int) override {
    // If both are missing, the apertures come first; the layers get the focus at a later try.
    const bool noApertures = ApertureTableEmpty();
    if (!noApertures && AreLayersChosen()) return true;
    SetFocus(noApertures ? apertureButton : optionsButton);
    return false;
  }

  void StoreFormat() {
    // With no button checked the place is negative and the decimals stay as they are.
    if (const int place = GetChecked({106, 107, 108}); place >= 0) SetGerberDecimals(3 + place);
  }
};

// Empty when no films are wanted.
std::string AskFilmBaseName() {
  const SplitPath board = SplitFileName(GetBoardFileName());
  const std::string own = AbsolutePath(board.directory + board.baseName);
  std::string name = own;
  if (!AskPhotoplotFileName(name)) return {};
  // This looks at the name as it was entered, so it must come before the name is cut to its base.
  const bool isAsked = FileExists(name);
  // The films of "amp.P2.pcb" are not those of "amp.pcb".
  if (ExtractFileName(name) != board.baseName) name = GetFilmBaseName(name);
  // Those of this board are there to be replaced. One that was never saved has the name of many before it.
  const std::vector<std::string> films = FindFilms(name);
  const bool isFree = (name == own && IsBoardNamed()) || isAsked || films.empty();
  // The question names the first film found, and a refusal returns the empty name that stops the
  // run.
  return isFree || AskOverwriteFile(films[0]) == ButtonYes ? name : "";
}

}  // namespace

void ShowPhotoplotterDialog() {
  PhotoplotSettings& settings = GetPhotoplotSettings();
  const PhotoplotSettings before = settings;
  if (TPhotoplotterDialog().Run() == ButtonCancel) {
    SetGerberDecimals(before.GerberDecimals);  // the list of apertures was shown in those that were chosen
  } else {
    // A tolerance of zero or less is raised to the smallest one before the run is posted.
    if (settings.TolerancePlus <= 0) settings.TolerancePlus = smallestTolerance;
    if (settings.ToleranceMinus <= 0) settings.ToleranceMinus = smallestTolerance;
    PostCommand(runCommand);
  }
  // The comparison comes last, so that it sees the restored decimals after Cancel and the raised
  // tolerances after OK.
  if (settings != before) MarkBoardModified();
}

void GenerateGerberFiles() {
  if (ApertureTableEmpty()) return;
  const std::string name = AskFilmBaseName();
  if (name.empty()) return;
  GerberResult result;
  std::string older;
  {
    // The block ends before any message appears. Its objects go in reverse order: the preview puts
    // the board's view back, the status window closes, and then the cursor returns.
    const BusyCursor busy;
    const GerberStatus status;
    FilmPreview preview;
    const auto showFilm = [&] {
      preview.ShowSheet(GetPhotoplotSettings().FilmSizeX, GetPhotoplotSettings().FilmSizeY);
    };
    showFilm();
    // The first sheet is shown directly, later ones through this callback. It refers to the local
    // preview, so it must not outlive the block; the destructor of GerberStatus clears it.
    gerberStatus.NewPanel = showFilm;
    result = WriteGerberFiles(name, &older);
  }
  if (result == GerberResult::Finished) {
    // Missing layers and older films are looked at after a finished run only. An unmatched run
    // opens the board's MAT file instead, and other results end without a message here.
    const std::vector<std::string> missing = ListCopperWithoutFilm();
    Beep();
    ShowInfoMessage(GetMessageText(307) +
                    (missing.empty() ? "" : "\rLayers with copper, but without a film : " + JoinNames(missing)) +
                    (older.empty() ? "" : "\rFilms of an earlier run, not written now : " + older));
  }
  if (result == GerberResult::Unmatched) LaunchFileViewer(ChangeFileExtension(GetBoardFileName(), "MAT"));
}

}  // namespace kdx
