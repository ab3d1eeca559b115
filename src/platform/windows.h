// windows.h: the frame with its board windows, tool box and status bar, and the start-up picture.
// They know no board and no command: `app/` fills their event slots.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas.h"
#include "platform/input.h"

namespace kdx {

struct WindowPlace {
  int x = 0;
  int y = 0;
  int width = 0;  // 0: as the frame thinks best
  int height = 0;
  enum State { Normal, Minimised, Maximised } state = Normal;
};

// ---- Board windows

enum class ScrollAction { LineBack, LineForward, PageBack, PageForward, Position };

struct BoardWindowEvents {
  // Draws this part of the canvas, which is clipped to it. False: cut short, to be drawn again when idle.
  std::function<bool(const PixelBox& part)> paint;
  std::function<void()> resized;
  std::function<void(double times)> magnified;  // another screen has so many times the pixels; `resized` comes next
  std::function<void()> activated;
  std::function<void(const InputEvent&)> mouse;
  // Back is left or up. The position counts for ScrollAction::Position alone.
  std::function<void(bool horizontal, ScrollAction action, int position)> scrolled;
  std::function<bool()> mayClose;     // false keeps the window
  std::function<void()> closed;       // the last event; the BoardWindow is gone after it
  std::string menuBar = "BoardMenu";  // while it is active
};

class BoardWindow {
 public:
  static constexpr int scrollEnd = 32767;

  // Owned by the frame until it is closed. With no size it fills the frame's area, or steps down from the top window.
  // Its events begin when this has returned.
  static BoardWindow* Open(std::string_view title, const WindowPlace& place, BoardWindowEvents events);
  // A window that shows something else, such as a report or a placer at work. It belongs to a board, which stays the
  // current one while it is active, and closes with that board's window.
  static BoardWindow* OpenBeside(BoardWindow& board, std::string_view title, const WindowPlace& place,
                                 BoardWindowEvents events);
  static const std::vector<BoardWindow*>& All();  // those of boards, the oldest first
  static BoardWindow* Active();                   // the one on top, nil without one
  static BoardWindow* Find(int number);           // nil once it is closed

  int GetNumber() const;   // from 1 on, never used twice: boards name their window by it
  BoardWindow& OfBoard();  // itself, or the one that it was opened beside
  const std::string& GetMenuBar() const;

  Canvas& GetCanvas();

  // What is invalid is painted when the program is idle, or at once by PaintNow.
  void Invalidate(const PixelBox& part);
  void Invalidate();
  void PaintNow();
  void Validate();  // it stays as it is
  bool IsPainting() const;
  void Scroll(int right, int down);  // moves the picture; what is uncovered becomes invalid

  // Centre and length of what is seen, on a way from 0 to scrollEnd.
  void SetScrollBar(bool horizontal, int centre, int length);
  void ShowScrollBars(bool show);

  void SetTitle(std::string_view title);
  std::string GetTitle() const;
  void MarkUnsaved(bool unsaved);  // beside the title
  WindowPlace GetPlace() const;
  void SetPlace(const WindowPlace& place);
  void Activate();  // to the top, with the focus
  bool MayClose() const;
  void Close();    // when mayClose agrees; a running command ends first, as with Escape
  void Discard();  // without asking

  struct Parts;  // the widgets, known to platform/ alone
  explicit BoardWindow(std::unique_ptr<Parts> parts);
  ~BoardWindow();
  Parts& GetParts() const { return *parts_; }

 private:
  std::unique_ptr<Parts> parts_;
};

PixelBox GetFrameArea();  // that of the board windows, from 0, 0 on
struct FrameMetrics {
  int border;   // of a board window
  int caption;  // height of its title
  int minimumWidth;
  int minimumHeight;
};
FrameMetrics GetFrameMetrics();
void TileBoardWindows();
int ArrangeBoardIcons();  // returns the height above them

// ---- Frame

struct FrameEvents {
  std::function<bool(const InputEvent&)> key;    // true: it was a key of the program
  std::function<bool()> mayClose;                // false keeps the frame
  std::function<void()> closing;                 // its windows still exist
  std::function<void(int command)> toolPressed;  // the button stays down until ReleaseToolButtons
  std::function<void(int command)> toolPointed;  // 0: the pointer has left the buttons
  std::function<void(int index)> layerChosen;    // in the list of the status bar, from 0
};

void OpenFrame(std::string_view title, FrameEvents events);
void CloseFrame();  // as the user does: asks mayClose
void FocusFrame();  // a minimised frame is restored; the active board window gets the focus, else the frame
WindowPlace GetFramePlace();
void SetFramePlace(const WindowPlace& place);

// ---- Tool box

struct ToolButton {
  std::string picture;  // its name in resources/pictures.txt
  int command;
};
void SetToolButtons(const std::vector<ToolButton>& buttons);
void EnableTools(const std::function<bool(int command)>& works);
void ReleaseToolButtons();
void ShowToolBox(bool show);
bool IsToolBoxShown();

// ---- Status bar

void SetStatusText(int field, std::string_view text);  // 1 location, 2 settings and messages, 3 percentage
std::string GetStatusText(int field);
void SetStatusLayers(const std::vector<std::string>& names);
void SelectStatusLayer(int index, Colour colour);  // -1: none
void ShowStatusBar(bool show);
bool IsStatusBarShown();
void RepaintStatusBar();  // at once, while no event loop runs

// ---- Start-up picture

void ShowSplash();
void RemoveSplash();

}  // namespace kdx
