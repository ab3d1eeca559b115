// prompts.cpp: the loops that ask for a location, and the prompts for single objects.
#include "edit/prompts.h"

#include <string>

#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "common/texts.h"
#include "edit/picking.h"
#include "edit/setting_popups.h"
#include "platform/input.h"
#include "view/draw_state.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/shapes.h"

namespace kdx {

AlignmentSide Alignment = AlignmentSide::Top;
bool AlignMode = false;

namespace {

struct AlignmentKey {
  int key;
  AlignmentSide side;
  const char* name;
};
constexpr AlignmentKey alignmentKeys[] = {
    {'T', AlignmentSide::Top, " TOP"},           {'B', AlignmentSide::Bottom, " BOTTOM"},
    {'L', AlignmentSide::Left, " LEFT"},         {'R', AlignmentSide::Right, " RIGHT"},
    {'V', AlignmentSide::Vertical, " VERTICAL"}, {'H', AlignmentSide::Horizontal, " HORIZONTAL"},
};

void ShowPrompt(std::string_view prompt) {
  std::string text(CutText(prompt, 80));
  if (AlignMode) text += AlignmentName(Alignment);
  SetStatusMessage(text);
}

// Ends a prompt on every way out.
class PromptScope {
 public:
  explicit PromptScope(std::string_view prompt) { ShowPrompt(prompt); }
  ~PromptScope() {
    LastClick = GetLocationXY();
    ClearStatusMessage();
  }
};

WorldPoint lineStart, lineEnd;

void DrawPickLine() {
  SetDrawMode(HighlightMode);
  SelectLayerColour(ConnectionLayer);
  DrawTrackLine(lineStart.X, lineStart.Y, lineEnd.X, lineEnd.Y, 1);
}

bool Prompt(int text, FunctionRef<void()> tabAction) { return GetLocation(GetMessageText(text), tabAction); }

// Looks for an object where the user clicked, and beeps when there is none.
template <class T>
bool PromptSelect(T*& slot, int text, void (*find)()) {
  slot = nullptr;
  if (!Prompt(text, NoTabAction)) return false;
  find();
  if (!slot) Beep();
  return true;
}

}  // namespace

std::string_view AlignmentName(AlignmentSide side) {
  for (const AlignmentKey& entry : alignmentKeys)
    if (entry.side == side) return entry.name;
  return {};
}

std::optional<AlignmentSide> AlignmentOfKey(int key) {
  for (const AlignmentKey& entry : alignmentKeys)
    if (entry.key == key) return entry.side;
  return {};
}

bool GetLocation(std::string_view prompt, FunctionRef<void()> tabAction) {
  CompleteUndoGroup();  // the user sees what came of the last one
  const PromptScope scope(prompt);
  for (;;) {
    const int key = TrackCursor();
    if (IsEnterOrEscape(key)) return key == KeyEnter;
    if (key == KeyTab) tabAction();
    if (!AlignMode) continue;
    Alignment = AlignmentOfKey(key).value_or(Alignment);
    ShowPrompt(prompt);
  }
}

bool GetLocationWithLine(std::string_view prompt, Length fromX, Length fromY) {
  const PromptScope scope(prompt);
  lineStart = {fromX, fromY};
  lineEnd = GetLocationXY();
  RubberBand line(DrawPickLine);
  for (;;) {
    const int key = TrackCursor();
    if (IsEnterOrEscape(key)) return key == KeyEnter;
    line.Around([] { lineEnd = GetLocationXY(); });
  }
}

bool PromptPhysicalNetStart() { return Prompt(320, NoTabAction); }
bool PromptCircularArrayCentre() { return Prompt(318, NoTabAction); }
bool PromptArrayStart() { return Prompt(319, NoTabAction); }
bool PromptReferencePoint() { return Prompt(309, NoTabAction); }
bool PromptNewRelativeOrigin() { return Prompt(327, NoTabAction); }
bool PromptTrackStart() { return Prompt(410, TrackWidthPopupCommand); }
bool PromptArcCentre() { return Prompt(374, TrackWidthPopupCommand); }
bool PromptArcEdge() { return Prompt(375, TrackWidthPopupCommand); }

bool PromptSelectTrack() { return PromptSelect(PickedTrack, 391, FindTrackAtClick); }
bool PromptSelectTrackForDrag() {
  return PromptSelect(PickedTrack, 391, [] { FindTrackOrViaTrackAtClick(false); });
}
bool PromptSelectBoardPad() { return PromptSelect(PickedPad, 385, FindBoardPadAtClick); }
bool PromptSelectVia() { return PromptSelect(PickedVia, 392, FindViaAtClick); }
bool PromptSelectArc() { return PromptSelect(PickedArc, 373, FindArcAtClick); }
bool PromptSelectFill() { return PromptSelect(PickedFill, 381, FindFillAtClick); }
bool PromptSelectString() { return PromptSelect(PickedString, 390, FindFreeStringAtClick); }
bool PromptSelectAnyString() { return PromptSelect(PickedString, 390, FindStringAtClick); }
bool PromptSelectPolygon() {
  return PromptSelect(PickedPolygon, 386, [] { FindPolygonAt(LastClick.X, LastClick.Y); });
}

bool PromptSelectPad(std::string_view prompt) {
  PickedComponent = nullptr;
  PickedPad = nullptr;
  if (!GetLocation(prompt.empty() ? GetMessageText(385) : std::string(prompt), NoTabAction)) return false;
  FindAnyPadAtClick();
  return true;
}

bool PromptSelectPadFrom(Length x, Length y, std::string_view prompt) {
  PickedComponent = nullptr;
  PickedPad = nullptr;
  if (!GetLocationWithLine(prompt.empty() ? GetMessageText(385) : std::string(prompt), x, y)) return false;
  FindAnyPadAtClick();
  return true;
}

}  // namespace kdx
