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
#include "netlist/plane_connections.h"
#include "platform/input.h"
#include "view/draw_state.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/shapes.h"

namespace kdx {

// Asks for points and objects on the board. The prompts end in GetLocation or GetLocationWithLine,
// which loop over the cursor's keys until Enter or Escape; the PromptSelect functions then look up
// what lies at the click. While AlignMode is set, keys typed in GetLocation also change Alignment,
// and the prompt shows the choice.
AlignmentSide Alignment = AlignmentSide::Top;
bool AlignMode = false;

namespace {

struct AlignmentKey {
  int key;
  AlignmentSide side;
  const char* name;
};
// Serves both ways, from key to side and from side to name, so a new side needs just one row. The
// names begin with a blank because they are appended to the prompt.
constexpr AlignmentKey alignmentKeys[] = {
    {'T', AlignmentSide::Top, " TOP"},           {'B', AlignmentSide::Bottom, " BOTTOM"},
    {'L', AlignmentSide::Left, " LEFT"},         {'R', AlignmentSide::Right, " RIGHT"},
    {'V', AlignmentSide::Vertical, " VERTICAL"}, {'H', AlignmentSide::Horizontal, " HORIZONTAL"},
};

// The prompt is cut before the side is appended, so a long prompt cannot push the side out.
void ShowPrompt(std::string_view prompt) {
  std::string text(CutText(prompt, 80));
  if (AlignMode) text += AlignmentName(Alignment);
  SetStatusMessage(text);
}

// Ends a prompt on every way out.
class PromptScope {
 public:
  explicit PromptScope(std::string_view prompt) { ShowPrompt(prompt); }
  ~PromptScope() { ClearStatusMessage(); }
};

// Shared with DrawPickLine, which takes no arguments. While the line is up, its end may change
// only inside line.Around.
WorldPoint lineStart, lineEnd;

void DrawPickLine() {
  SetDrawMode(HighlightMode);
  SelectLayerColour(ConnectionLayer);
  DrawTrackLine(lineStart.X, lineStart.Y, lineEnd.X, lineEnd.Y, 1);
}

bool Prompt(int text, FunctionRef<void()> tabAction) { return GetLocation(GetMessageText(text), tabAction); }

// Looks for an object where the user clicked, and beeps when there is none.
template <class T>
bool PromptSelect(T*& found, int text, T* (*find)()) {
  // Cleared first, so that after Escape the caller does not hold an object from an earlier prompt.
  found = nullptr;
  if (!Prompt(text, NoTabAction)) return false;
  found = find();
  if (!found) Beep();
  return true;
}

}  // namespace

std::string_view AlignmentName(AlignmentSide side) {
  for (const AlignmentKey& entry : alignmentKeys)
    if (entry.side == side) return entry.name;
  // Empty for a side outside the table, so the prompt then gets no addition.
  return {};
}

std::optional<AlignmentSide> AlignmentOfKey(int key) {
  for (const AlignmentKey& entry : alignmentKeys)
    if (entry.key == key) return entry.side;
  return {};
}

// Tab runs the action and the loop goes on, so a setting can be changed before the point is given.
bool GetLocation(std::string_view prompt, FunctionRef<void()> tabAction) {
  CompleteUndoGroup();  // the user sees what came of the last one
  WarnOfNetsOnOnePlane();
  const PromptScope scope(prompt);
  for (;;) {
    const int key = TrackCursor();
    if (IsEnterOrEscape(key)) return key == KeyEnter;
    if (key == KeyTab) tabAction();
    if (!AlignMode) continue;
    // A key that names no side keeps the present one. The prompt is written anew on each turn,
    // since its text includes the side.
    Alignment = AlignmentOfKey(key).value_or(Alignment);
    ShowPrompt(prompt);
  }
}

// Unlike GetLocation, it has no Tab action, takes no alignment keys and leaves the undo group
// open.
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

bool PromptSelectTrack(Track*& track) { return PromptSelect(track, 391, FindTrackAtClick); }
bool PromptSelectBoardPad(Pad*& pad) { return PromptSelect(pad, 385, FindBoardPadAtClick); }
bool PromptSelectVia(Via*& via) { return PromptSelect(via, 392, FindViaAtClick); }
bool PromptSelectArc(Arc*& arc) { return PromptSelect(arc, 373, FindArcAtClick); }
bool PromptSelectFill(Fill*& fill) { return PromptSelect(fill, 381, FindFillAtClick); }
bool PromptSelectString(TextString*& string) { return PromptSelect(string, 390, FindFreeStringAtClick); }
bool PromptSelectAnyString(TextString*& string) { return PromptSelect(string, 390, FindStringAtClick); }
bool PromptSelectPolygon(Polygon*& polygon) { return PromptSelect(polygon, 386, FindPolygonAtClick); }

bool PromptSelectPad(Pad*& pad, std::string_view prompt) {
  pad = nullptr;
  if (!GetLocation(prompt.empty() ? GetMessageText(385) : std::string(prompt), NoTabAction)) return false;
  // No beep when nothing is found: true with a null pad leaves the answer to the caller.
  pad = FindAnyPadAtClick();
  return true;
}

bool PromptSelectPadFrom(Length x, Length y, Pad*& pad, std::string_view prompt) {
  pad = nullptr;
  if (!GetLocationWithLine(prompt.empty() ? GetMessageText(385) : std::string(prompt), x, y)) return false;
  pad = FindAnyPadAtClick();
  return true;
}

}  // namespace kdx
