// point_input.cpp: the loop that follows the pointer and the keys while a command waits for a point.
#include "view/point_input.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "boarddb/board.h"
#include "common/commands.h"
#include "common/key_table.h"
#include "common/progress.h"
#include "platform/windows.h"
#include "view/crosshair.h"
#include "view/draw_state.h"
#include "view/location.h"
#include "view/scrolling.h"

namespace kdx {

WorldPoint LastClick;
bool AlignmentMasterSet = false;

namespace {

constexpr int panEvery = 40;  // milliseconds

bool inLoop = false;
WorldPoint lastMoveDelta;

// What the loop changes for its time. Loops are nested when a command runs inside one.
class LoopScope {
 public:
  explicit LoopScope(BoardWindow& window) : outerLoop(std::exchange(inLoop, true)), crosshairShown(IsCrosshairShown()) {
    GrabMouse(window);
    ShowCrosshair();
  }
  ~LoopScope() {
    ReleaseMouse();
    if (!crosshairShown) HideCrosshair();
    inLoop = outerLoop;
  }

 private:
  HeldInput held;
  bool outerLoop, crosshairShown;
};

// Runs a command inside the loop; it can open menus and dialogs. In a new view the location keeps its place on the
// board, and the pointer goes with it.
void RunInside(int command) {
  const bool crosshairShown = IsCrosshairShown();
  HideCrosshair();
  ReleaseMouse();
  SendCommand(command);
  if (BoardWindow* window = ViewWindow(); window && inLoop) {
    GrabMouse(*window);
    if (IsInView(GetLocationXY())) MovePointerToLocation();
  }
  if (crosshairShown) ShowCrosshair();
}

struct KeyCommand {
  int key;
  int plain, shift, control;
};
constexpr KeyCommand viewKeys[] = {
    {KeyPageUp, 541, 544, 488},         {KeyPageDown, 540, 543, 539},
    {KeyHome, 545, 545, 151},           {KeyEnd, 547, 547, 157},
    {KeyKeypadMultiply, 209, 209, 209}, {KeyKeypadAdd, 208, 208, 208},
    {KeyKeypadSubtract, 250, 250, 250},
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
  constexpr int commands[] = {329, 365, 366, 368, 389, 549};
  return std::find(std::begin(commands), std::end(commands), command) != std::end(commands);
}

// The outermost row of pixels; the mouse gets no further on a maximised window.
bool IsAtEdge(Pixel pointer, const Canvas& canvas) {
  return pointer.x <= 0 || pointer.y <= 0 || pointer.x >= canvas.Width() - 1 || pointer.y >= canvas.Height() - 1;
}

// Scrolls towards the edge that the pointer is pushed against.
bool PanAtEdge(Pixel pointer, const Canvas& canvas) {
  if (!IsAtEdge(pointer, canvas)) {
    SetPointerHasEnteredView(true);
    return false;
  }
  const auto side = [](int at, int size, Length low, Length high) {
    return at <= 0 ? low : at >= size - 1 ? high : low / 2 + high / 2;
  };
  return PanTowards({side(pointer.x, canvas.Width(), GetViewMinX(), GetViewMaxX()),
                     side(pointer.y, canvas.Height(), GetViewMaxY(), GetViewMinY())});
}

}  // namespace

bool IsInPointerLoop() { return inLoop; }
WorldPoint GetLastMoveDelta() { return lastMoveDelta; }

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
  if (key == 'L' && !AlignmentMasterSet) {
    RunInside(497);
    return {true, 0};
  }
  constexpr std::string_view letters = "ABCHLNPRSTVXY";
  constexpr int others[] = {KeySpace, KeyEscape, KeyEnter, KeyTab, KeyBackspace, KeyInsert, KeyDelete};
  if ((IsLetterKey(key) && letters.find(char(key)) != letters.npos) ||
      std::find(std::begin(others), std::end(others), key) != std::end(others))
    return {true, key};
  for (const KeyCommand& entry : viewKeys) {
    if (entry.key != key) continue;
    RunInside(event.control ? entry.control : event.shift ? entry.shift : entry.plain);
    return {true, 0};
  }
  MoveByArrow(event);  // the loop goes on and takes the moved location up
  return {};
}

bool HandleHotLetter(const InputEvent& event) {
  if (event.kind != InputEvent::KeyPress || event.control) return false;
  switch (event.key) {
    case 'D':
      RunInside(496);
      RunInside(547);
      return true;
    case 'O': RunInside(498); return true;
    case 'G': RunInside(389); return true;
    case 'J': RunInside(294); return true;
    case 'Q': RunInside(517); return true;
    case 'R': RunInside(303); return true;
    case 'Z': RunInside(308); return true;
  }
  return false;
}

bool HandleWindowLoopKey(const InputEvent& event) {
  if (HandleHotLetter(event)) return true;
  if (event.kind != InputEvent::KeyPress || !IsLetterKey(event.key) || event.control) return false;
  const int command = FindKeyCommand(event);
  if (command == 0) return false;
  RunInside(command);
  return true;
}

int TrackCursor(Length minX, Length minY, Length maxX, Length maxY) {
  BoardWindow* const window = ViewWindow();
  if (!window) return KeyEscape;
  const LoopScope scope(*window);
  SnapAndShowLocation();
  const WorldPoint start = GetLocationXY();

  const auto follow = [&](Pixel pointer) {
    const WorldPoint point = MouseToWorld(pointer);
    SetLocationX(std::max(std::min(point.X, maxX), minX));
    SetLocationY(std::max(std::min(point.Y, maxY), minY));
    SnapAndShowLocation();
  };

  int key = 0;
  bool panning = false;
  for (bool first = true, done = false; !done; first = false) {
    const InputEvent event = WaitForInput(first ? 0 : panning ? panEvery : -1);
    std::optional<Pixel> pointer;
    if (event.kind == InputEvent::KeyPress) {
      const LoopKey loopKey = HandleCursorLoopKey(event);
      key = loopKey.key;
      done = loopKey.handled || HandleHotLetter(event);
      if (key == 0) pointer = PointerIn(*window);
    } else if (event.kind == InputEvent::None) {
      pointer = PointerIn(*window);
    } else if (event.window == window) {
      pointer = event.at;
      const bool press = event.kind == InputEvent::Press || event.kind == InputEvent::DoubleClick;
      if (press && event.button == InputEvent::Left) key = KeyEnter;
      if (press && event.button == InputEvent::Right) key = KeyEscape;
      done = key != 0;
    }
    if (!pointer) continue;
    panning = !done && PanAtEdge(*pointer, window->GetCanvas());
    if (!panning) follow(*pointer);
    done = done || GetLocationXY() != start;
  }
  lastMoveDelta = {GetLocationX() - start.X, GetLocationY() - start.Y};
  if (key == KeyEnter) LastClick = GetLocationXY();
  return key;
}

int WaitForEnterOrEscape() {
  for (;;)
    if (const int key = TrackCursor(); IsEnterOrEscape(key)) return key;
}

}  // namespace kdx
