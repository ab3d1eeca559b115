// point_input.cpp: the loop that follows the pointer and the keys while a command waits for a point.
#include "view/point_input.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "boarddb/board.h"
#include "common/commands.h"
#include "common/key_table.h"
#include "common/progress.h"
#include "platform/windows.h"
#include "view/crosshair.h"
#include "view/draw_state.h"
#include "view/edge_panning.h"
#include "view/location.h"

namespace kdx {

// Written by TrackCursor when it returns KeyEnter, whether that came from the key or from the left
// button.
WorldPoint LastClick;
// While this is set, the letter L goes to the waiting command instead of opening the layer setup.
bool AlignmentMasterSet = false;
// Called at the start of every TrackCursor that has a window; it may be empty.
std::function<void()> whenPointIsAsked;

namespace {

bool inLoop = false;
// Zero when the last loop ended without a move. A call of TrackCursor that finds no window leaves
// the former value.
WorldPoint lastMoveDelta;

// What the loop changes for its time. Loops are nested when a command runs inside one.
class LoopScope {
 public:
  // The former state of the flag and of the crosshair is taken before either is changed, so that
  // the end of an inner loop gives the outer one back what it had.
  explicit LoopScope(BoardWindow& window)
      : outerLoop_(std::exchange(inLoop, true)), crosshairShown_(IsCrosshairShown()) {
    if (window.GetPlace().state == WindowPlace::Minimised) window.Activate();
    if (whenPointIsAsked) whenPointIsAsked();
    ShowCrosshair();
  }
  ~LoopScope() {
    if (!crosshairShown_) HideCrosshair();
    inLoop = outerLoop_;
  }

 private:
  // Declared first, so it is set up before the flag changes and is released after the destructor
  // has restored everything.
  HeldInput held_;
  bool outerLoop_, crosshairShown_;
};

struct WithoutCrosshair {
  // Must be initialised before the constructor body hides the crosshair; otherwise it would always
  // read as hidden and never come back.
  const bool shown = IsCrosshairShown();
  WithoutCrosshair() { HideCrosshair(); }
  ~WithoutCrosshair() {
    if (shown) ShowCrosshair();
  }
};

// Commands that run inside the loop.
enum ViewCommand {
  // These numbers go straight to SendCommand, so they have to agree with the commands known there.
  jumpToAbsoluteOrigin = 151,
  jumpToOrigin = 157,
  nextLayer = 208,
  nextSignalLayer = 209,
  previousLayer = 250,
  jumpMenu = 294,
  searchMenu = 303,
  zoomMenu = 308,
  currentLayerPopup = 329,
  stringPopup = 365,
  trackWidthPopup = 366,
  viaPopup = 368,
  snapGridPopup = 389,
  zoomFourfold = 488,
  setupDisplay = 496,
  setupLayers = 497,
  setupOptions = 498,
  toggleUnits = 517,
  zoomToBoard = 539,
  zoomOut = 540,
  zoomIn = 541,
  stepZoomOut = 543,
  stepZoomIn = 544,
  centre = 545,
  redrawScreen = 547,
  zoomWindow = 549,
};

// Runs a command inside the loop; it can open menus and dialogs.
void RunInside(int command) {
  const WithoutCrosshair scope;
  SendCommand(command);
}

struct KeyCommand {
  int key;
  int plain, shift, control;
};
// Each column needs a command. Keys for which Shift or Ctrl makes no difference repeat theirs.
constexpr KeyCommand viewKeys[] = {
    {KeyPageUp, zoomIn, stepZoomIn, zoomFourfold},
    {KeyPageDown, zoomOut, stepZoomOut, zoomToBoard},
    {KeyHome, centre, centre, jumpToAbsoluteOrigin},
    {KeyEnd, redrawScreen, redrawScreen, jumpToOrigin},
    {KeyKeypadMultiply, nextSignalLayer, nextSignalLayer, nextSignalLayer},
    {KeyKeypadAdd, nextLayer, nextLayer, nextLayer},
    {KeyKeypadSubtract, previousLayer, previousLayer, previousLayer},
};

void MoveByArrow(const InputEvent& event) {
  switch (event.key) {
    case KeyUp: return event.shift ? MoveLocationFarUp() : MoveLocationUp();
    case KeyDown: return event.shift ? MoveLocationFarDown() : MoveLocationDown();
    case KeyLeft: return event.shift ? MoveLocationFarLeft() : MoveLocationLeft();
    case KeyRight: return event.shift ? MoveLocationFarRight() : MoveLocationRight();
  }
}

// The other letters with Ctrl start commands that would need the point input for themselves.
bool WorksInsideLoop(int command) {
  constexpr int commands[] = {currentLayerPopup, stringPopup, trackWidthPopup, viaPopup, snapGridPopup, zoomWindow};
  return std::find(std::begin(commands), std::end(commands), command) != std::end(commands);
}

struct LoopKey {
  // Handled ends the current call of TrackCursor. With key 0 the loop has dealt with the key
  // itself and there is nothing for the command to do.
  bool handled = false;
  int key = 0;  // for the command
};

LoopKey HandleCursorLoopKey(const InputEvent& event) {
  if (event.kind != InputEvent::KeyPress) return {};
  const int key = event.key;
  if (IsLetterKey(key) && event.control) {
    const int command = FindKeyCommand(event);
    if (WorksInsideLoop(command))
      RunInside(command);
    else
      Beep();
    return {true, 0};
  }
  // Has to stand before the list of letters, which contains L and would hand it to the command.
  if (key == 'L' && !AlignmentMasterSet) {
    RunInside(setupLayers);
    return {true, 0};
  }
  constexpr std::string_view letters = "ABCHLNPRSTVXY";
  constexpr int others[] = {KeySpace, KeyEscape, KeyEnter, KeyTab, KeyBackspace, KeyInsert, KeyDelete};
  if ((IsLetterKey(key) && letters.find(char(key)) != letters.npos) ||
      std::find(std::begin(others), std::end(others), key) != std::end(others))
    return {true, key};
  for (const KeyCommand& entry : viewKeys) {
    if (entry.key != key) continue;
    // Ctrl goes before Shift: Page Up with both runs zoomFourfold.
    RunInside(event.control ? entry.control : event.shift ? entry.shift : entry.plain);
    return {true, 0};
  }
  MoveByArrow(event);  // the loop goes on and takes the moved location up
  return {};
}

// Asked for keys that HandleCursorLoopKey leaves open. A handled letter ends the call of
// TrackCursor with key 0, so the caller can adapt to changed settings and call again.
bool HandleHotLetter(const InputEvent& event) {
  if (event.kind != InputEvent::KeyPress || event.control) return false;
  switch (event.key) {
    case 'D':
      RunInside(setupDisplay);
      RunInside(redrawScreen);
      return true;
    case 'O': RunInside(setupOptions); return true;
    case 'G': RunInside(snapGridPopup); return true;
    case 'J': RunInside(jumpMenu); return true;
    case 'Q': RunInside(toggleUnits); return true;
    case 'R': RunInside(searchMenu); return true;
    case 'Z': RunInside(zoomMenu); return true;
  }
  return false;
}

}  // namespace

bool IsInPointerLoop() { return inLoop; }
WorldPoint GetLastMoveDelta() { return lastMoveDelta; }

// Returns after each step, not just at the end of the input: with a key for the command, or with 0
// when the location has moved or something has run inside the loop. Commands therefore call it
// repeatedly and redraw what they drag in between.
int TrackCursor(Length minX, Length minY, Length maxX, Length maxY) {
  BoardWindow* const window = ViewWindow();
  // Escape lets callers that wait for an end stop, instead of calling for ever.
  if (!window) return KeyEscape;
  const LoopScope scope(*window);
  SnapAndShowLocation();
  // Taken after snapping, so that the first snap does not count as a move.
  const WorldPoint start = GetLocationXY();

  const auto follow = [&](Pixel pointer) {
    const WorldPoint point = MouseToWorld(pointer);
    // With limits 0 and 1000 a pointer at 1200 gives 1000. Snapping follows the limits.
    SetLocationX(std::max(std::min(point.X, maxX), minX));
    SetLocationY(std::max(std::min(point.Y, maxY), minY));
    SnapAndShowLocation();
  };

  int key = 0, pause = 0;
  for (bool done = false; !done;) {
    const InputEvent event = WaitForInput(pause);
    if (event.kind == InputEvent::KeyPress) {
      const LoopKey loopKey = HandleCursorLoopKey(event);
      key = loopKey.key;
      done = loopKey.handled || HandleHotLetter(event);
    } else if (event.kind == InputEvent::Layer) {
      const WithoutCrosshair scope;
      PassOn(event);
      done = true;
    } else if (event.window == window) {
      // The second press of a quick pair arrives as a double click and must count like the first.
      const bool press = event.kind == InputEvent::Press || event.kind == InputEvent::DoubleClick;
      if (press && event.button == InputEvent::Left) key = KeyEnter;
      if (press && event.button == InputEvent::Right) key = KeyEscape;
      done = key != 0;
    }
    // No panning once the step is decided, so the view does not slide away under a click. The
    // result sets how long the next wait lasts.
    if (!done) pause = PanAtEdge(*window);
    // An event of this window carries its own position, which may differ from where the pointer is
    // by now. Otherwise the pointer is asked, but not when a key goes to the command, so that the
    // key acts at the present location.
    if (event.window == window)
      follow(event.at);
    else if (const Pixel pointer = PointerIn(*window); key == 0 && window->GetCanvas().Area().Contains(pointer))
      follow(pointer);
    if (key == KeyEnter) LastClick = event.window == window ? PlaceMeantBy(event.at) : PlaceMeant();
    // A changed location ends the step even without a key, which is how callers learn of movement.
    done = done || GetLocationXY() != start;
  }
  lastMoveDelta = {GetLocationX() - start.X, GetLocationY() - start.Y};
  return key;
}

int WaitForEnterOrEscape() {
  // Steps that bring 0 or another key are dropped, and the loop asks again.
  for (;;)
    if (const int key = TrackCursor(); IsEnterOrEscape(key)) return key;
}

}  // namespace kdx
