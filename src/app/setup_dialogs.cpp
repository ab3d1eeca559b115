// setup_dialogs.cpp: options, display modes, arrays, directories, component texts, board information.
#include "app/setup_dialogs.h"

#include <algorithm>
#include <array>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/statistics.h"
#include "boarddb/undo.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "common/commands.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/strings.h"
#include "netlist/clearance_check.h"
#include "netlist/eco_log.h"
#include "platform/files.h"

namespace kdx {

namespace {

// Holds the setup dialogs and the board information. Each setup dialog ties its controls by number
// to fields of Options, or of a text record inside it, with one step that fills a control and one
// that writes it back. Where a typed value needs checking first, the dialog overrides Accept and
// can refuse it. The functions at the end run the dialogs and start what must follow, mostly by
// posting a command. The information dialog binds nothing: its texts are computed and set before
// it opens.
constexpr int redrawScreen = 547;
constexpr int pasteArray = 262;
constexpr int longestFileName = 4096;
constexpr int mostBackupFiles = 10;

class TOptionsDialog : public TProgramDialog {
 public:
  TOptionsDialog() : TProgramDialog("SETUP_OPTIONS") {
    OptionsRecord& o = *Options;
    // The pairs hold references, so each check box is bound to the option itself and not to a
    // copy.
    for (const auto& [id, option] : std::initializer_list<std::pair<int, bool&>>{
             {107, o.AutoPan},
             {108, o.AutoVia},
             {109, o.ConfirmDelete},
             {110, o.LiveClearanceCheck},
             {112, o.SnapToCentre},
             {114, o.LockCursor},
             {115, o.ConfirmDrag},
             {116, o.DotGrid},
             {117, o.SaveDefaultsOnExit},
             {119, o.InvalidateInsteadOfDraw},
             {120, o.DynamicReconnect},
             {121, o.LoopRemoval},
             {123, o.ConfirmGlobalChange},
             {124, o.TabPopsDialog},
             {125, o.DuplicateDesignatorsAllowed},
             {126, o.RedrawCurrentLayerOnToggle},
             {127, o.MultiLayerInCurrentColour},
             {130, o.NearestComponent},
             {131, o.ShowSpecialStrings},
             {133, o.RemoveDuplicatesOnOutput},
         })
      BindCheck(id, option);
    SetEnabled(115, false);  // kept for the defaults file alone
    // These boxes ask the opposite of what the variable says: a checked box stores false.
    BindInverted(122, RegionVisibleOnly);
    BindInverted(129, o.DeselectBeforeSelecting);
    BindInt(201, o.AutoBackupInterval, 0, 32767);
    BindInt(202, o.AutoBackupSlots, 1, mostBackupFiles);
    // Pulls a count that is too high back while it is being typed: 15 turns into 10 at once.
    OnChange(202, [this] {
      if (GetIntEditValue(*this, 202, 0) > mostBackupFiles) SetIntEditValue(*this, 202, mostBackupFiles);
    });
    BindReal(203, o.RotationStep, -360, 360);
    BindText(205, o.CsvEditorName, longestFileName);
    BindText(206, o.AsciiEditorName, longestFileName);
    BindChoice(128, o.DragTracksMode);
    Bind([this] { SetChoice(132, CrosshairPlace()); },
         [this] {
           // Written only when the choice was changed. A style that is not in the list is shown in
           // the last place, and would otherwise be overwritten by merely closing the dialog.
           if (GetChoice(132) != CrosshairPlace()) SetCrosshairStyleOfPlace(GetChoice(132));
         });
    Bind(
        [this] {
          SetTextLimit(204, longestFileName);
          SetText(204, GetEcoFileName());
          SetChecked(118, IsEcoLogging());
        },
        [this] {
          // Leaves early when neither the name nor the switch was changed, so that the board is
          // not marked as modified for nothing.
          if (GetText(204) == GetEcoFileName() && IsChecked(118) == IsEcoLogging()) return;
          kdx::SetEcoFileName(GetText(204));
          SetEcoLogging(IsChecked(118));
          MarkBoardModified();  // its file keeps them
        });
  }

 private:
  // Shows where the log will be, when that is not what was typed.
  bool Accept(int) override {
    // Passes a name that is unchanged, that is already the full path, or that is the bare file
    // name of that path. Anything else is replaced by the path and refused once, so the user sees
    // it and can confirm.
    const std::string typed = GetText(204), path = GetEcoLogPath(typed);
    if (typed == GetEcoFileName() || typed == path || typed == ExtractFileName(path)) return true;
    SetText(204, path);
    return Refuse(204);
  }

  // The order is that of the choices in control 132, since a place in this list is what the
  // control shows and returns.
  static constexpr std::array<int, 3> crosshairs = {CrosshairSmall, CrosshairDiagonal, CrosshairFull};

  // The reference is kept in both functions, so the variable must outlive the dialog.
  void BindInverted(int id, bool& value) {
    Bind([=, this, &value] { SetChecked(id, !value); }, [=, this, &value] { value = !IsChecked(id); });
  }
  static int CrosshairPlace() {
    const auto place = std::find(crosshairs.begin(), crosshairs.end(), Options->CrosshairStyle) - crosshairs.begin();
    // A search without a hit ends at 3, one past the list; the limit turns that into 2, the last
    // place.
    return std::min<int>(int(place), 2);
  }
  static void SetCrosshairStyleOfPlace(int place) {
    // A negative place means that nothing is chosen, and must not reach the array.
    if (place >= 0) Options->CrosshairStyle = crosshairs[place];
  }
};

constexpr std::array<int, 7> displayGroups = {101, 201, 301, 401, 1501, 601, 1601};  // as DisplayModes lists them

// Gives each kind of object a group of three buttons with consecutive numbers: fills, the second
// kind, have 201, 202 and 203. The group numbers and DisplayModes run in step, so a new kind needs
// an entry at the same position in both.
class TDisplayDialog : public TProgramDialog {
 public:
  TDisplayDialog() : TProgramDialog("SETUP_DISPLAY") {
    OptionsRecord& o = *Options;
    const auto modes = DisplayModes();
    for (std::size_t i = 0; i < modes.size(); ++i) {
      const int first = displayGroups[i];
      BindRadio({first, first + 1, first + 2}, *modes[i]);
    }
    // One button per mode sets all seven groups at once. It touches the buttons alone; the options
    // follow when the dialog writes its values back. The mode is both the offset from 801 and the
    // button to check in each group.
    for (int mode = DisplayFinal; mode <= DisplayHidden; ++mode)
      OnClick(801 + mode, [this, mode] {
        for (int first : displayGroups) SetCheckedOf({first, first + 1, first + 2}, mode);
      });
    BindLength(222, o.DraftTrackThreshold, IsDisplayImperial(), 0, maxCoordinate);
    BindInt(223, o.TextDraftThreshold, 0, 32767);
    BindCheck(701, o.ShowPadNets);
    BindCheck(702, o.ShowPadNames);
  }
};

class TRepeatDialog : public TProgramDialog {
 public:
  TRepeatDialog() : TProgramDialog("SETUP_REPEAT") {
    OptionsRecord& o = *Options;
    BindInt(101, o.ArrayCount, 1, 32767);
    BindText(102, o.ArrayTextIncrement, 10);
    BindSpacing(103, o.ArraySpacingX, o.ArraySpacingXImperial);
    BindSpacing(104, o.ArraySpacingY, o.ArraySpacingYImperial);
    BindReal(108, o.ArrayAngle, -360, 360);
    BindCheck(112, o.ArrayRotateItems);
    BindRadio({inLine, inCircle}, o.ArrayCircular);
    for (const int form : {inLine, inCircle}) OnClick(form, [this] { ShowWhatCounts(); });
    // Has nothing to write back; it is here to grey the right fields as soon as the dialog is
    // filled. It comes after the binding of the two buttons because it reads them.
    Bind([this] { ShowWhatCounts(); }, [] {});
  }

 private:
  static constexpr int inLine = 110, inCircle = 109;

  // The spacings along a line, or the angle around the centre and whether the items turn with it.
  void ShowWhatCounts() {
    for (const int ofLine : {103, 104}) SetEnabled(ofLine, IsChecked(inLine));
    for (const int ofCircle : {108, 112}) SetEnabled(ofCircle, IsChecked(inCircle));
  }

  // A start value stands in the unit of the board, one that was entered in its own.
  void BindSpacing(int id, double& value, bool& inMil) {
    LimitLength(id, IsDisplayImperial(), -maxCoordinate, maxCoordinate);
    // A record with its initial values, to tell whether the user has ever changed the spacings.
    static const OptionsRecord start;
    // Both spacings must still be untouched: once either differs, both are shown in their stored
    // units. It is worked out before the dialog opens and captured by value, so typing does not
    // alter it.
    const bool isStart = Options->ArraySpacingX == start.ArraySpacingX && Options->ArraySpacingY == start.ArraySpacingY;
    Bind([=, this, &value, &inMil] { SetRealLengthEditValue(*this, id, value, isStart ? IsDisplayImperial() : inMil); },
         [=, this, &value, &inMil] {
           // The old value and the display unit go in along with the control; the unit that comes
           // back belongs to the entry and is stored with it.
           const RealLengthEntry entry = GetRealLengthEditValue(*this, id, value, IsDisplayImperial());
           value = entry.value;
           inMil = entry.unitIsMil;
         });
  }
};

class TComponentTextDialog : public TProgramDialog {
 public:
  // Works on the record it is given, so the same dialog serves comments and designators.
  explicit TComponentTextDialog(ComponentTextDefaults& texts) : TProgramDialog("SETUP_COMP_TEXT") {
    BindLength(151, texts.Height, IsDisplayImperial(), 120, Mil(1000));
    BindChoice(161, texts.Font, 1);
    BindRadio({102, 101}, texts.OnCopperLayer);
    BindRadio({111, 112}, texts.Vertical);
    BindRadio({121, 122, 123}, texts.HorizontalAlign);
    BindRadio({131, 132, 133}, texts.VerticalAlign);
    BindCheck(141, texts.Visible);
  }
};

class TDirectoriesDialog : public TProgramDialog {
 public:
  TDirectoriesDialog() : TProgramDialog("SETUP_DIRECTORIES") {
    for (const auto& [id, directory] : directories_) BindText(id, directory, longestFileName);
  }

 private:
  // One that is gone stays until it is changed: its disk may come back.
  bool Accept(int) override {
    for (const auto& [id, directory] : directories_) {
      const std::string path = GetText(id);
      // Empty and unchanged paths pass untested. Others are looked for as FromHome resolves them,
      // while the message and the option keep the path as typed.
      if (path.empty() || path == directory || DirectoryExists(FromHome(path))) continue;
      ShowPathNotFoundMessage(path);
      // Stops at the first missing directory, so the user corrects one field at a time.
      return Refuse(id);
    }
    return true;
  }

  // Members are initialised before the constructor's body runs, so the loop there finds this list
  // ready although it is declared last. The list is const, but the strings it refers to can still
  // be written.
  const std::pair<int, std::string&> directories_[4] = {{101, Options->PcbDirectory},
                                                        {102, Options->LibraryDirectory},
                                                        {103, Options->NetlistDirectory},
                                                        {104, Options->ReportDirectory}};
};

}  // namespace

// Gives pointers, so that callers can read and change the modes in a loop. The order is fixed by
// the numbers in displayGroups.
std::array<int*, 7> DisplayModes() {
  OptionsRecord& o = *Options;
  return {&o.DisplayModeArcs,   &o.DisplayModeFills, &o.DisplayModePads,    &o.DisplayModeStrings,
          &o.DisplayModeTracks, &o.DisplayModeVias,  &o.DisplayModePolygons};
}

void RunSetupOptionsDialog() {
  // Both values are noted before the dialog opens, because it can change them and they are
  // compared afterwards.
  const bool errors = IsLayerVisible(ErrorLayer);
  const bool wasChecked = Options->LiveClearanceCheck;
  if (TOptionsDialog().Run() == ButtonCancel) return;
  // Live checking puts its marks on this layer, so it is switched on with it; otherwise they would
  // stay unseen.
  if (Options->LiveClearanceCheck) SetLayerVisible(ErrorLayer, true);
  if (IsLayerVisible(ErrorLayer) != errors) PostCommand(redrawScreen);
  if (wasChecked) return;
  BeginUndoGroup("Clearance Check");
  AskAndRunClearanceCheck();  // nobody saw to the marks meanwhile
}

void RunSetupDisplayDialog() { TDisplayDialog().Run(); }

// The array is pasted by a posted command, which runs later and reads the options just stored.
// Cancel posts nothing.
void RunSetupRepeatDialog() {
  if (TRepeatDialog().Run() != ButtonCancel) PostCommand(pasteArray);
}

void RunSetupDirectoriesDialog() { TDirectoriesDialog().Run(); }

void EditCommentDefaults() { TComponentTextDialog(Options->CommentTextDefaults).Run(); }
void EditDesignatorDefaults() { TComponentTextDialog(Options->DesignatorTextDefaults).Run(); }

void RunInfoBoardDialog() {
  TProgramDialog dialog("INFO_BOARD");
  {
    // The block ends before the dialog runs, so the busy cursor lasts for the counting only.
    const BusyCursor busy;
    const WorldBox board = MeasureBoard();
    CountBoardStatistics();
    const auto length = [&](int id, double value) { dialog.SetText(id, FormatViewRealLength(value)); };
    // The corner is given relative to the user's origin, the width and height below are not.
    // Subtracting as double keeps a large difference from overflowing.
    length(101, double(board.X1) - GetOriginX());
    length(102, double(board.Y1) - GetOriginY());
    length(103, double(board.X2) - board.X1);
    length(104, double(board.Y2) - board.Y1);
    const BoardStatistics& s = boardStatistics;
    // The order is that of the controls: the nine counts go to 105 to 113, so an insertion in the
    // middle shifts all that follow.
    const int counts[] = {s.Arcs, s.Fills, s.Pads, s.Tracks, s.Components, s.Holes, s.Strings, s.Vias, s.Nets};
    for (int i = 0; i < int(std::size(counts)); ++i) dialog.SetText(105 + i, LongToStr(counts[i]));
    // 45 of 60 connections read "45/60 (75.00%)". Shorter shares are padded to five characters, so
    // 5 of 60 gives " 8.33".
    dialog.SetText(114, LongToStr(s.RoutedConnections) + "/" + LongToStr(s.Connections) + " (" +
                            PadLeftTo(FormatFixed(ShareInPercent(s.RoutedConnections, s.Connections), 2), 5) + "%)");
    const std::string marked = LongToStr(s.ErrorPrimitives);
    // A checked board shows its number, even 0. On an unchecked one, 3 marks read "3 (not all
    // checked)", and none read "not checked", since 0 would pass for a result.
    dialog.SetText(115, IsBoardChecked() ? marked : s.ErrorPrimitives ? marked + " (not all checked)" : "not checked");
  }
  dialog.Run();
}

}  // namespace kdx
