// library_browser.cpp: lists libraries and patterns, shows the chosen one, and does with it what the user wants.
#include "files/commands/library_browser.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/pool.h"
#include "boarddb/undo.h"
#include "common/commands.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/info_lists.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "edit/component_choice.h"
#include "edit/create_component.h"
#include "files/commands/library_prompts.h"
#include "files/commands/pattern_preview.h"
#include "files/component_building.h"
#include "platform/event_loop.h"
#include "platform/text_file.h"
#include "view/zoom.h"

namespace kdx {
namespace {

// The numbers tie the code to the controls of the dialog. Some are also what the dialog returns
// through End, for RunLibraryBrowseDialog to act on. Names without a number count on from the one
// before, so CreateButton is 311; putting one in between moves those behind it.
enum Control {
  LibraryList = 101,
  PatternList = 102,
  AddButton = 310,
  CreateButton,
  CompactButton,
  RemoveButton,
  NewButton = 320,
  RenameButton,
  DeleteButton,
  PlaceButton,
  ReportButton = 402,
  StoreAllButton,
  PlaceAllButton,
  ExpandButton = 501,
  EditButton = 777,
  EditAsButton,
};

constexpr Length patternOrigin = Mil(50000);  // of the boards that patterns are edited on
constexpr int newBoardCommand = 110, viewAllCommand = 539;

// What the dialog shows when it opens again.
struct BrowserState {
  // Points into OpenLibraries, so it has to be let go before that library is closed.
  ComponentLibrary* library = OpenLibraries.empty() ? nullptr : &OpenLibraries.front();
  std::string pattern;
  bool isExpanded = false;
};

// Lives for one showing of the dialog. What must last until the next one is in BrowserState, which
// the caller owns. Work inside a library is done while the dialog is open; what needs the board to
// itself ends the dialog with the number of its button.
class LibraryBrowser : public TProgramDialog {
 public:
  explicit LibraryBrowser(BrowserState& state) : TProgramDialog("LIBRARY_BROWSE"), state_(state), preview_(*this) {
    SetEnabled(CompactButton, false);
    OnChange(LibraryList, [this] { ChooseLibrary(); });
    OnChange(PatternList, [this] { ShowPattern(); });
    OnClick(AddButton, [this] { AddLibrary(); });
    OnClick(CreateButton, [this] { CreateNewLibrary(); });
    OnClick(RemoveButton, [this] { RemoveLibrary(); });
    OnClick(NewButton, [this] { NewPattern(); });
    OnClick(RenameButton, [this] { RenamePattern(); });
    OnClick(DeleteButton, [this] { DeletePattern(); });
    OnClick(EditAsButton, [this] { EditPatternAs(); });
    OnClick(StoreAllButton, [this] { StoreAllComponents(); });
    OnClick(PlaceAllButton, [this] { PlaceWholeLibrary(); });
    OnClick(ReportButton, [this] { WriteReport(); });
    OnClick(ExpandButton, [this] {
      Expand();
      state_.isExpanded = IsExpanded();
    });
    // `button` is captured by value, since the handlers run long after the loop variable is gone.
    for (const int button : {EditButton, PlaceButton}) OnClick(button, [this, button] { End(button); });
    if (state.isExpanded) Expand();
    FillLibraries();
  }

  std::string newName;  // of the pattern to be edited

 private:
  // Also has to run after each change of OpenLibraries, because ChooseLibrary finds a library by
  // its place in this list. With no library chosen the choice is -1.
  void FillLibraries() {
    std::vector<std::string> names;
    int chosen = -1;
    for (const ComponentLibrary& library : OpenLibraries) {
      if (&library == state_.library) chosen = static_cast<int>(names.size());
      names.push_back(library.FileName);
    }
    SetEntries(LibraryList, names);
    SetChoice(LibraryList, chosen);
    FillPatterns();
  }

  void FillPatterns() {
    const BusyCursor busy;
    std::vector<std::string> names;
    // A listing leaves its names in the info lines, which count from 1. If it fails, the pattern
    // list is shown empty.
    if (ListLibraryPatterns(state_.library))
      for (int i = 1; i <= GetInfoLineCount(); ++i) names.push_back(GetInfoLine(i));
    SetEntries(PatternList, names);
    // std::exchange notes the new library and hands back the one listed before, so the list goes
    // to its top only when the library has changed, and not after a rename or a deletion.
    if (std::exchange(shown_, state_.library) != state_.library) SetChoice(PatternList, 0);  // from the top
    // A renamed pattern is found under its new name. A deleted one isn't found, and ShowPattern
    // then clears state_.pattern too.
    const auto chosen = std::find(names.begin(), names.end(), state_.pattern);
    SetChoice(PatternList, chosen == names.end() ? -1 : static_cast<int>(chosen - names.begin()));
    ShowPattern();
  }

  void ShowFirstLibrary() {
    state_.library = OpenLibraries.empty() ? nullptr : &OpenLibraries.front();
    FillLibraries();
  }

  void ChooseLibrary() {
    const int place = GetChoice(LibraryList);
    state_.library = place < 0 ? nullptr : &*std::next(OpenLibraries.begin(), place);
    FillPatterns();
  }

  // Reads the choice back from the list, so that the remembered pattern, the buttons and the
  // preview agree.
  void ShowPattern() {
    state_.pattern = GetChoice(PatternList) < 0 ? "" : GetText(PatternList);
    EnableByChoice(PatternList, {RenameButton, DeleteButton, PlaceButton, EditButton, EditAsButton});
    preview_.Show(state_.library, state_.pattern);
  }

  void AddLibrary() {
    std::string name;
    if (!AskLibraryFileToOpen(name)) return;
    OpenLibrary(name);
    ShowFirstLibrary();
  }

  void CreateNewLibrary() {
    CreateLibrary();
    ShowFirstLibrary();
  }

  void RemoveLibrary() {
    // The pointer is cleared before the library closes. FillLibraries then chooses nothing and
    // never uses a library that is gone.
    CloseLibrary(std::exchange(state_.library, nullptr));
    FillLibraries();
  }

  void NewPattern() {
    // The dialog ends only when a name was given and the library has a place for it; otherwise it
    // stays open. `newName` is read by the caller after that.
    if (AskNewPatternName(state_.library, newName) && HasPlaceFor(state_.library, newName)) End(NewButton);
  }

  void EditPatternAs() {
    // The present name is offered as a start.
    newName = state_.pattern;
    if (newName.empty() || !AskPatternName(state_.library, newName)) return;
    if (HasPlaceFor(state_.library, newName)) End(EditAsButton);
  }

  void RenamePattern() {
    // A copy to edit: RenameLibraryPattern needs the old name as well, and state_.pattern must
    // stay as it is if anything fails.
    std::string name = state_.pattern;
    if (!IsLibraryWritable(state_.library) || name.empty()) return;
    if (!AskPatternName(state_.library, name) || !ConfirmRename()) return;
    if (!RenameLibraryPattern(state_.library, state_.pattern, name)) return;
    // Set before the list is filled again, so that FillPatterns finds the pattern and chooses it.
    state_.pattern = name;
    FillPatterns();
  }

  void DeletePattern() {
    if (!IsLibraryWritable(state_.library) || state_.pattern.empty() || !ConfirmDeleteFromLibrary()) return;
    if (DeleteLibraryPattern(state_.library, state_.pattern)) FillPatterns();
  }

  void StoreAllComponents() {
    if (AddBoardComponentsToLibrary(state_.library)) FillPatterns();
  }

  void PlaceWholeLibrary() {
    if (!ListLibraryPatterns(state_.library)) return;
    const BusyCursor busy;
    // One group for the whole library, so that a single undo takes all its components back.
    BeginUndoGroup("Place Library");
    PartShelf shelf;
    std::string lost;
    // An abort ends the loop between two patterns. The components built until then stay, within
    // the group.
    for (int i = 1; i <= GetInfoLineCount() && !OperationAborted; ++i) {
      const std::string name = GetInfoLine(i);
      // A pattern that can't be read doesn't stop the others. Its name joins `lost`, as in "A, B",
      // for one report at the end.
      if (std::optional<PatternLists> pattern = ReadPatternFromLibrary(state_.library, name))
        BuildComponent(name, name, "", std::move(*pattern), shelf);
      else
        lost += (lost.empty() ? "" : ", ") + name;
    }
    if (HasStepChanges()) ZoomToBoard();  // they take more room than most views show
    ReportLostPatterns(state_.library->FileName, lost);
  }

  void WriteReport() {
    if (!ListLibraryPatterns(state_.library)) return;
    std::string name = ChangeFileExtension(state_.library->FileName, "REP");
    if (!AskReportFileName(name)) return;
    const BusyCursor busy;
    TextFile file(TextEncoding::Utf8);
    if (file.Create(name)) {
      file.WriteLine("Library Component List For : " + state_.library->FileName);
      file.WriteLine();
      for (int i = 1; i <= GetInfoLineCount(); ++i) file.WriteLine(GetInfoLine(i));
    }
    // Runs also when Create failed, and the viewer opens only if CloseWrittenFile answers true.
    if (CloseWrittenFile(file)) LaunchFileViewer(name);
  }

  BrowserState& state_;
  const ComponentLibrary* shown_ = nullptr;  // whose patterns are listed
  PatternPreview preview_;
};

// A new board with the pattern of this name, or without one, which will be saved as `newName`.
void OpenPatternBoard(ComponentLibrary* library, const std::string& name, const std::string& newName) {
  if (!name.empty()) {  // one that can't be read needs no board
    // A trial run with pools of its own, which go with the block. The pattern is read a second
    // time below, when the new board is current, so that its records are made for that board.
    RecordPools pools;
    const PoolScope scope(pools);
    if (!LoadPatternFromLibrary(library, name)) return;
  }
  const Board* const before = CurrentBoard;
  SendCommand(newBoardCommand);
  // The command made no new board. Going on would put the pattern's name, origin and records on
  // the board that the user had open.
  if (CurrentBoard == before) return;
  SetBoardPattern(library->FileName, newName);
  SetOrigin(patternOrigin, patternOrigin);
  SetLocationX(patternOrigin);
  SetLocationY(patternOrigin);
  for (int layer = 1; layer <= ViaHoleLayer; ++layer) SetLayerVisible(layer, true);
  if (name.empty()) Options->PlacePadStartValue = "1";
  if (!name.empty())
    if (std::optional<PatternLists> pattern = LoadPatternFromLibrary(library, name))
      AddToBoard(std::move(*pattern), patternOrigin, patternOrigin);
  // Comes after all the setting up, so that none of it counts as a change by the user.
  ClearBoardModified();
  // A new pattern has no extents yet; the view then shows 1000 mil to each side of the origin.
  if (ComputeBoardExtents())
    SendCommand(viewAllCommand);
  else
    ZoomToArea(patternOrigin - Mil(1000), patternOrigin - Mil(1000), patternOrigin + Mil(1000),
               patternOrigin + Mil(1000));
}

// One component after the other, until the user has enough.
void PlacePattern(ComponentLibrary* library, const std::string& name) {
  while (true) {
    // Read anew for each component, because CreateComponent is handed the lists by move and leaves
    // nothing to use again.
    std::optional<PatternLists> pattern = LoadPatternFromLibrary(library, name);
    std::string designator = NormalizeDesignator(name), comment = CommentToOffer(name);
    // The way out of the loop: a pattern that can't be read, or either question left without an
    // answer.
    if (!pattern || !AskNewDesignator(designator) || !AskCommentText(comment)) return;
    RepaintWindows();
    // Begun after the questions, so that cancelling them opens no group. Each component is a step
    // of its own to undo.
    BeginUndoGroup("Place Component");
    if (!CreateComponent(name, designator, comment, std::move(*pattern))) return;
  }
}

}  // namespace

// Shows the dialog again after each action on the board, with library, pattern and size as `state`
// has them.
void RunLibraryBrowseDialog() {
  BrowserState state;
  while (true) {
    int button;
    std::string newName;
    {
      // The dialog is destroyed at the end of this block, before any work on the board begins, so
      // the button and the new name are copied out first.
      LibraryBrowser browser(state);
      button = browser.Run();
      newName = browser.newName;
    }
    switch (button) {
      case NewButton: OpenPatternBoard(state.library, "", newName); break;
      case EditButton: OpenPatternBoard(state.library, state.pattern, state.pattern); break;
      case EditAsButton: OpenPatternBoard(state.library, state.pattern, newName); break;
      case PlaceButton: PlacePattern(state.library, state.pattern); break;
      // Any other result means that the dialog was closed without an action for the board.
      default: return;
    }
  }
}

}  // namespace kdx
