// input_test.cpp: points asked for on a board window, with mouse and keys, and what the view does meanwhile.
#include "boarddb/settings.h"
#include "common/commands.h"
#include "common/status_line.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "support/screen.h"
#include "view/colour_dialog.h"
#include "view/crosshair.h"
#include "view/layer_steps.h"
#include "view/location.h"
#include "view/point_input.h"
#include "view/rectangle_picker.h"
#include "view/redraw.h"
#include "view/repaint.h"
#include "view/rubber_bands.h"
#include "view/sampler.h"
#include "view/scrolling.h"
#include "view/zoom.h"

namespace kdx {
namespace {

// Drives a board window with posted mouse and key events and compares locations, view boxes and
// whole pictures. The fixture builds a frame, a sample board and a window, in that order, since
// the window's paint and resize callbacks reach the board through the fixture. Posted events wait
// until TrackCursor or Settle handles them, so tests post first and look afterwards. Several tests
// keep the pixels of a partial redraw, redraw the whole view and demand the same pixels again. The
// numbers of the commands sent by point input gather in a list that outlives a test, so the setup
// empties it.
std::vector<int> sent;  // the commands that point input ran

// Notes the number of a command and carries out just the three that change the view, whose effect
// some tests need. Others, such as 368, are merely noted, so their order can be checked without
// running them.
void RunSent(int command) {
  sent.push_back(command);
  if (command == 540) ZoomOutCommand();
  if (command == 541) ZoomInCommand();
  if (command == 545) CentreCommand();
}

struct BoardWindowTest : testing::Test {
  std::unique_ptr<Sampler> board;
  BoardWindow* window = nullptr;

  void SetUp() override {
    StartScreen();
    FrameEvents frame;
    frame.key = [](const InputEvent&) { return true; };
    OpenFrame("test", frame);
    board = std::make_unique<Sampler>();
    BoardWindowEvents events;
    events.paint = [this](const PixelBox& part) { return PaintBoardPart(board->board, part); };
    events.resized = [this] { FitViewToWindow(board->board); };
    window = BoardWindow::Open("board", {0, 0, 640, 480}, events);
    SetBoardWindow(window->GetNumber());
    window->Activate();
    Settle();
    ComputeBoardExtents();
    ZoomToBoard();
    sent.clear();
    SetCommandHooks(RunSent, RunSent);
  }

  void TearDown() override {
    ClearRubberBandHooks();
    SetCommandHooks(nullptr, nullptr);
    CloseFrame();
    // Lets whatever closing has posted be handled while the board still exists; a paint callback
    // after the reset would go through a null pointer.
    Settle();
    board.reset();
    *Options = OptionsRecord();
  }

  // Copies the canvas as one run of width times height values, taking the rows to lie without
  // gaps. Later drawing doesn't touch the copy, so two moments can be compared.
  std::vector<std::uint32_t> Pixels() const {
    const Canvas& canvas = window->GetCanvas();
    return {canvas.Data(), canvas.Data() + canvas.Width() * canvas.Height()};
  }
  // Moves the mouse and has the location follow it.
  void PointAt(Pixel at) {
    PostMove(*window, at);
    // The Tab marks the end of the move. Events are handled in the order they were posted, so once
    // TrackCursor returns the Tab the location has followed the mouse. What it returns before,
    // such as 0 for a move, is dropped.
    PostKey(KeyTab);
    while (TrackCursor() != KeyTab) {
    }
  }
  Pixel Middle() const { return {window->GetCanvas().Width() / 2, window->GetCanvas().Height() / 2}; }
};

TEST_F(BoardWindowTest, ScrollingShowsWhatARepaintShows) {
  for (int i = 0; i < 3; ++i) ZoomInCommand();
  for (const bool horizontal : {true, false})
    for (const ScrollAction action : {ScrollAction::LineForward, ScrollAction::LineBack, ScrollAction::PageBack,
                                      ScrollAction::PageForward, ScrollAction::PageForward}) {
      const WorldBox before = board->board->ViewRect;
      EXPECT_TRUE(ScrollView(horizontal, action));
      EXPECT_FALSE(board->board->ViewRect == before);
      // Kept before the full redraw paints over the canvas. The check of the view box above
      // belongs to it: had nothing moved, equal pictures would prove nothing about scrolling.
      const auto scrolled = Pixels();
      RedrawWholeView();
      EXPECT_EQ(Pixels(), scrolled);
    }
  SetLocationAndScroll(0, 0);
  EXPECT_EQ(GetViewMinX(), 0);
  EXPECT_FALSE(ScrollView(true, ScrollAction::LineBack)) << "at the edge of the world";
}

TEST_F(BoardWindowTest, LinesOnHalfAPixelScrollWithTheOthers) {
  SetZoomScale(0.0001);  // a pixel per mil
  CentreAndRedraw();
  for (int i = 0; i < 40; ++i) {
    // At this scale 10000 units are one mil and one pixel, so the added 5000 put the track half a
    // pixel off. For i = 1 it stands at x = 61.5 mil and runs from y = 37.5 to 337 mil. The widths
    // go through 1, 2 and 3 mil.
    PlaceTrack(Mil(i * 61) + 5000, Mil(i * 37) + 5000, Mil(i * 61) + 5000, Mil(i * 37 + 300), TopLayer, Mil(i % 3 + 1));
    PlacePad(GetViewMinX() + Mil(i), GetViewMinY() + Mil(i * 9))->Name = "8";  // its text comes to lie on the edge
  }
  for (const int size : {400, 410}) {  // lines of an even and of an odd number of pixels
    window->SetPlace({0, 0, size, size});
    Settle();
    for (const bool horizontal : {true, false}) {
      RedrawWholeView();
      EXPECT_TRUE(ScrollView(horizontal, horizontal ? ScrollAction::LineForward : ScrollAction::LineBack));
      const auto scrolled = Pixels();
      RedrawWholeView();
      EXPECT_TRUE(Pixels() == scrolled) << size;
    }
  }
}

TEST_F(BoardWindowTest, TheWholeBoardIsShownAndNothingBeside) {
  const Canvas& canvas = window->GetCanvas();
  TextString hidden;
  hidden.X = Mil(90000);
  hidden.Text = "comment";
  SetComponentComment(board->component, NewString(hidden));
  UpdateStringBox(board->component->Comment);
  for (const auto& [width, height] : {std::pair{30000, 300}, std::pair{300, 30000}}) {
    // The first track lies far to the right, the second far up. The first one stays on the board,
    // so the second round has to fit about 30000 mil in both directions.
    const Track* const corner = PlaceTrack(Mil(width), Mil(height), Mil(width), Mil(height - 200), TopLayer, 10);
    MarkBoardModified();
    ZoomToBoard();
    const Pixel at = WorldToScreenPoint(corner->X1, corner->Y1);
    EXPECT_TRUE(canvas.Area().Contains(at)) << at.x << ", " << at.y;
  }
  EXPECT_LT(GetBoardMaxX(), Mil(31000)) << "hidden texts don't count";
}

TEST_F(BoardWindowTest, RubberBandsAndCrosshairSurviveRepaints) {
  RedrawWholeView();
  const auto plain = Pixels();
  // The plus turns the lambda, which captures nothing, into a plain function pointer that can be
  // called, registered as a hook and handed to a RubberBand. It draws in highlight mode, where
  // drawing a second time takes the figure away.
  static const auto band = +[] {
    SetDrawMode(HighlightMode);
    SetDrawColour(Rgb(255, 255, 255));
    DrawCrosshair(Mil(700), Mil(500));
    HighlightTrack(FirstLayerTrack(KeepOutLayer));
  };
  AddRubberBandHook(band);
  band();
  ShowCrosshair();
  const auto shown = Pixels();
  EXPECT_NE(shown, plain);
  window->Invalidate({Middle().x - 50, Middle().y - 50, Middle().x + 20, Middle().y + 70});
  Settle();
  EXPECT_EQ(Pixels(), shown);
  ScrollView(true, ScrollAction::LineForward);
  RedrawWholeView();
  HideCrosshair();
  // Drawn a second time, the band vanishes. This has to come before the hooks are cleared: after
  // that there would be nothing to call, and the band would stay on the picture.
  CallRubberBandHooks();
  ClearRubberBandHooks();
  const auto cleaned = Pixels();
  RedrawWholeView();
  EXPECT_EQ(Pixels(), cleaned);

  SetCurrentLayer(BottomLayer);
  RedrawCurrentLayer();
  const auto onTop = Pixels();
  {
    const RubberBand shownBand(band);
    ShowCrosshair();
    RedrawCurrentLayer();
    HideCrosshair();
  }
  EXPECT_EQ(Pixels(), onTop);
}

TEST_F(BoardWindowTest, TrackCursorFollowsMouseAndKeys) {
  const Pixel at = Middle();
  PointAt(at);
  const WorldPoint middle = GetLocationXY();
  // The location is snapped to the grid and the pointer is not, so they may lie half a step apart:
  // 10 mil, as a step is 20 mil here.
  EXPECT_NEAR(middle.X, ScreenToWorldPoint(at).X, Mil(10));

  PostKey('B');
  EXPECT_EQ(TrackCursor(), 'B');
  EXPECT_EQ(GetLocationXY(), middle);
  PostMove(*window, {at.x + 60, at.y});
  EXPECT_EQ(TrackCursor(), 0);
  EXPECT_GT(GetLastMoveDelta().X, 0);
  PostClick(*window, at);
  EXPECT_EQ(WaitForEnterOrEscape(), KeyEnter);
  EXPECT_EQ(GetLocationXY(), middle);
  EXPECT_EQ(LastClick, ScreenToWorldPoint(at)) << "what is picked lies under the pointer, not on the grid";
  PostClick(*window, at, InputEvent::Right);
  EXPECT_EQ(TrackCursor(), KeyEscape);
  EXPECT_FALSE(IsCrosshairShown());

  // The box of the caller, then the grid.
  PostMove(*window, {at.x + 60, at.y + 60});
  // The box has no width, so X stays at the middle although the mouse went 60 pixels to the right.
  // Y is free and gets smaller, because screen rows count downwards and world coordinates upwards.
  TrackCursor(middle.X, 0, middle.X, maxCoordinate);
  EXPECT_EQ(GetLocationX(), middle.X);
  EXPECT_LT(GetLocationY(), middle.Y);
}

// A grid step is far less than a pixel here.
TEST_F(BoardWindowTest, ArrowKeysMoveByGridStepsInEveryView) {
  SetZoomScale(0);
  CentreAndRedraw();
  PointAt({100, 100});
  const WorldPoint start = GetLocationXY();
  PostKey(KeyRight);
  EXPECT_EQ(TrackCursor(), 0);
  // With Shift an arrow goes ten steps. A step is 20 mil, so the location ends 20 mil to the right
  // of the start and 200 mil above it.
  PostKey(KeyUp, Shift);
  EXPECT_EQ(TrackCursor(), 0);
  PostKey(KeyEnter);
  EXPECT_EQ(TrackCursor(), KeyEnter);
  EXPECT_EQ(GetLocationXY(), (WorldPoint{start.X + Mil(20), start.Y + Mil(200)}));
  SetExactLocation(Mil(333), Mil(457));
  PostKey(KeyRight);
  EXPECT_EQ(TrackCursor(), 0);
  EXPECT_EQ(GetLocationXY(), (WorldPoint{Mil(353), Mil(457)})) << "one step, and not onto the grid";

  // Here it is more than the window shows.
  SetZoomScale(1);
  CentreAndRedraw();
  PointAt(Middle());
  const WorldPoint near = GetLocationXY();
  SetPointerHasEnteredView(false);
  // This goes 200 mil up and the Shift key below another 200, then comes one step of 20 to the
  // left: together the 400 and the 20 that are checked. The steps must add up although the view
  // has to follow.
  MoveLocationFarUp();
  SnapAndShowLocation();  // as the status line does
  PostKey(KeyUp, Shift);
  EXPECT_EQ(TrackCursor(), 0);
  MoveLocationLeft();
  EXPECT_EQ(GetLocationXY(), (WorldPoint{near.X - Mil(20), near.Y + Mil(400)}));
  EXPECT_TRUE(IsInView(GetLocationXY()));
}

TEST_F(BoardWindowTest, APointerThatTheProgramHasMovedStaysWhereItIs) {
  PointAt(Middle());
  PostKey(KeyRight);
  EXPECT_EQ(TrackCursor(), 0);
  const Pixel wanted = PointerIn(*window);
  // A move reported 0.4 of a pixel beside the place where the program put the pointer must not
  // count as one by hand. Whole pixels do count, as the loop below checks.
  PostMoveBeside(*window, -0.4);  // where the screen is magnified, not every pixel is a place of the desktop
  Settle();
  EXPECT_EQ(PointerIn(*window), wanted);
  for (const int moved : {-1, 0}) {  // by hand, there and back
    PostMove(*window, {wanted.x + moved, wanted.y});
    Settle();
    EXPECT_EQ(PointerIn(*window).x, wanted.x + moved);
  }
}

TEST_F(BoardWindowTest, CommandsRunInsidePointInput) {
  PointAt(Middle());
  const double scale = GetZoomScale();
  const WorldPoint location = GetLocationXY();
  PostKey(KeyPageUp);
  EXPECT_EQ(TrackCursor(), 0);
  EXPECT_DOUBLE_EQ(GetZoomScale(), 2 * scale);
  const Pixel pointer = WorldToScreenPoint(location.X, location.Y);
  EXPECT_NEAR(pointer.x, Middle().x, 1);
  EXPECT_NEAR(pointer.y, Middle().y, 1);

  PointAt({200, 150});
  PostKey(KeySpace);
  EXPECT_EQ(TrackCursor(), KeySpace);
  const WorldPoint wanted = GetLocationXY();
  for (int i = 0; i < 2; ++i) {  // the view stays there
    // Home centres the view on the location and takes the pointer along. If the pointer stayed
    // behind, the next Space would find another location under it, and the second round would move
    // the view again.
    PostKey(KeyHome);
    EXPECT_EQ(TrackCursor(), 0);
    PostKey(KeySpace);
    EXPECT_EQ(TrackCursor(), KeySpace);
    EXPECT_EQ(GetLocationXY(), wanted) << "the pointer has gone to the middle with it";
    EXPECT_NEAR(WorldToScreenPoint(wanted.X, wanted.Y).x, Middle().x, 1);
  }

  const int beeps = CountBeeps();
  PostKey('V', Ctrl);
  TrackCursor();
  PostKey('U', Ctrl);
  TrackCursor();
  PostKey('L');
  TrackCursor();
  PostKey('D');
  TrackCursor();
  // The numbers of the whole test in their order: 541 from PageUp, 545 from each of the two Home
  // keys, and the other four from the keys posted after the beeps were counted.
  EXPECT_EQ(sent, (std::vector<int>{541, 545, 545, 368, 497, 496, 547}));
  EXPECT_EQ(CountBeeps(), beeps + 1);
}

// Far out, the edge of the board area keeps the view from staying around the pointer.
TEST_F(BoardWindowTest, ZoomingOutAndInLeadsBack) {
  PointAt({200, 150});
  const WorldPoint wanted = GetLocationXY();
  for (const int key : {KeyPageDown, KeyPageUp})
    for (int i = 0; i < 6; ++i) {
      PostKey(key);
      EXPECT_EQ(TrackCursor(), 0);
      EXPECT_EQ(GetLocationXY(), wanted);
    }
  EXPECT_TRUE(IsInView(wanted));
}

TEST_F(BoardWindowTest, AClickMeetsTheCornersOfTheBoardArea) {
  for (const WorldPoint corner : {WorldPoint{0, 0}, WorldPoint{maxCoordinate, maxCoordinate}}) {
    SetLocationAndScroll(corner.X, corner.Y);
    EXPECT_TRUE(window->GetCanvas().Area().Contains(PointerIn(*window)));
    PostClick(*window, PointerIn(*window));
    EXPECT_EQ(TrackCursor(), KeyEnter);
    EXPECT_NEAR(GetLocationX(), corner.X, GetSnapGrid());
    EXPECT_NEAR(GetLocationY(), corner.Y, GetSnapGrid());
  }
}

// Half a grid step from the edge the nearest point of the grid is out of sight.
TEST_F(BoardWindowTest, ThePointerCanRestNearTheEdge) {
  SetSnapGrid(ScreenToWorldLength(100));
  // Steps of 9 pixels try eleven places within one grid step, from 100 down to 10 pixels short of
  // the width, so the check doesn't hang on where the grid happens to fall.
  for (int x = window->GetCanvas().Width() - 100; x < window->GetCanvas().Width() - 1; x += 9) {
    PointAt({x, Middle().y});
    PostKey(KeySpace);
    EXPECT_EQ(TrackCursor(), KeySpace) << x;
  }
}

TEST_F(BoardWindowTest, RestingAtTheEdgeScrolls) {
  const int right = window->GetCanvas().Width() - 1;
  const auto scrolls = [&](int milliseconds) {
    const Length before = GetViewMinX();
    const int timer = StartTimer(milliseconds, [] { PostKey(KeyEscape); });
    while (TrackCursor() != KeyEscape) {
    }
    StopTimer(timer);
    return GetViewMinX() > before;
  };
  SetPointerHasEnteredView(false);
  PostMove(*window, {right, Middle().y});
  EXPECT_FALSE(scrolls(400)) << "the pointer has not been inside";
  PointAt(Middle());
  PostMove(*window, {right, Middle().y});
  EXPECT_FALSE(scrolls(100)) << "on its way to somewhere else";
  // The pointer has rested since the wait of 100 milliseconds, so this wait comes on top of it:
  // scrolling has to start after more than 100 and within about 500 milliseconds.
  EXPECT_TRUE(scrolls(400));
  EXPECT_GE(GetLocationX(), GetViewMaxX() - ScreenToWorldLength(30)) << "the location goes with the view";
  PostLeave(*window);
  EXPECT_FALSE(scrolls(400)) << "another program has the mouse";
  SetLocationAndScroll(GetViewMaxX() - ScreenToWorldLength(4), GetLocationY());
  EXPECT_FALSE(scrolls(400)) << "not the mouse moved it there";
  PostClick(*window, PointerIn(*window));
  EXPECT_EQ(TrackCursor(), KeyEnter);
  EXPECT_FALSE(scrolls(400)) << "nor did the click";
}

TEST_F(BoardWindowTest, WindowZoomKeepsTheProportions) {
  const Canvas& canvas = window->GetCanvas();
  const double aspect = double(canvas.Width()) / canvas.Height();
  const HeldInput command;
  // Both corners are posted ahead and answer the two questions in turn. The frame is 100 by 10
  // pixels, far flatter than the window, so the box has to grow in height to get its proportions.
  PostClick(*window, {100, 100});
  PostClick(*window, {200, 110});
  const auto box = PickZoomWindowByCorners("first", "second");
  ASSERT_TRUE(box);
  EXPECT_NEAR(double(box->X2 - box->X1) / (box->Y2 - box->Y1), aspect, 0.01);
  EXPECT_EQ(GetStatusMessage(), "");
  PostClick(*window, {100, 100});
  PostClick(*window, {200, 195});
  const auto steep = PickZoomWindowByCorners("first", "second");
  ASSERT_TRUE(steep);
  EXPECT_GE(steep->Y2 - steep->Y1, ScreenToWorldLength(90)) << "what was framed is seen whole";

  // Without area the second corner is asked for again.
  ScriptDialog("OK_STOP", ButtonOk);
  PostClick(*window, {100, 100});
  // The same x as the first corner gives a box without width. The script answers the message, and
  // the next click counts as a new second corner.
  PostClick(*window, {100, 200});
  PostClick(*window, {200, 200});
  const auto second = PickRectangle("first", "second");
  ASSERT_TRUE(second);
  EXPECT_GT(second->X2, second->X1);
  PostClick(*window, {100, 100});
  PostClick(*window, {200, 200}, InputEvent::Right);
  EXPECT_FALSE(PickRectangle("first", "second"));

  const double scale = GetZoomScale();
  const WorldBox view = board->board->ViewRect;
  PostClick(*window, {100, 100});
  PostClick(*window, {200, 200});
  ZoomWindowCommand();
  EXPECT_GT(GetZoomScale(), scale * 2);
  const WorldBox zoomed = board->board->ViewRect;
  PostClick(*window, {100, 100}, InputEvent::Right);
  ZoomWindowCommand();  // given up, it leaves the last view alone
  // Each call exchanges the shown view for the one kept before: first back to the view from before
  // the zoom, then to the zoomed one again. Had the zoom that was given up kept a view of its own,
  // the first call would not lead back so far.
  ZoomLastCommand();
  EXPECT_EQ(board->board->ViewRect, view);
  ZoomLastCommand();
  EXPECT_EQ(board->board->ViewRect, zoomed);
  ++board->board->Window;
  ZoomLastCommand();  // the last view of another window is none of this one
  EXPECT_EQ(board->board->ViewRect, zoomed);
  --board->board->Window;
}

TEST_F(BoardWindowTest, InvalidatedObjectsAppearWithTheNextRepaint) {
  for (const bool invalidate : {false, true}) {
    Options->InvalidateInsteadOfDraw = invalidate;
    RedrawWholeView();
    const auto before = Pixels();
    Track* track = PlaceTrack(Mil(1500), Mil(900), Mil(2500), Mil(1100), TopLayer, Mil(50));
    RedrawTrack(track);
    // Drawn directly, the track is on the picture at once; with invalidation the picture stays as
    // it was until Settle lets the repaint through.
    EXPECT_EQ(Pixels() == before, invalidate);
    Settle();
    EXPECT_NE(Pixels(), before);
    UndrawTrack(track);
    FreeTrack(track);
    Settle();
    if (invalidate) {
      EXPECT_EQ(Pixels(), before);
    }
  }
}

TEST_F(BoardWindowTest, ALayerThatWasHiddenAppears) {
  RedrawWholeView();
  const auto all = Pixels();
  SetLayerVisible(BottomLayer, false);
  RedrawWholeView();
  EXPECT_NE(Pixels(), all);
  // SetLayerVisible above was followed by a full redraw, but ShowLayer has to ask for the repaint
  // itself; Settle merely lets it happen.
  ShowLayer(BottomLayer);
  Settle();
  EXPECT_EQ(Pixels(), all);

  // A mask shows the pads while it is current.
  ShowLayer(TopSolderLayer);
  ChangeCurrentLayer(TopSolderLayer);
  Settle();
  EXPECT_NE(Pixels(), all);
  ChangeCurrentLayer(TopLayer);
  Settle();
  EXPECT_EQ(Pixels(), all);
}

TEST_F(BoardWindowTest, AnotherCurrentLayerComesToTheTop) {
  PlaceFill({Mil(500), Mil(100), Mil(900), Mil(800)}, BottomLayer);
  RedrawWholeView();
  const auto top = Pixels();
  ChangeCurrentLayer(BottomLayer);
  Settle();
  const auto bottom = Pixels();
  EXPECT_NE(bottom, top);
  RedrawWholeView();
  EXPECT_EQ(Pixels(), bottom);
  Options->RedrawCurrentLayerOnToggle = true;  // its objects come first, and then the rest
  Options->MultiLayerInCurrentColour = true;
  for (const int layer : {TopLayer, TopOverlayLayer}) {
    ChangeCurrentLayer(layer);
    RedrawCurrentLayerIfWanted();
    Settle();
    const auto shown = Pixels();
    RedrawWholeView();
    EXPECT_EQ(Pixels(), shown) << layer;
  }
}

TEST_F(BoardWindowTest, ARedrawnComponentComesToLieWhereItBelongs) {
  GetDesignRuleSettings().PadClearance = Mil(100);  // the marks of errors reach beyond the components
  // The parts stand 120 mil apart with a clearance of 100 mil, so the marks of one reach the
  // ground of the other. Redrawing the first must not lay it over the second.
  Component* const parts[] = {PlaceComponent(Mil(2000), Mil(1200), 1), PlaceComponent(Mil(2120), Mil(1200), 1)};
  for (Component* part : parts) {
    SetFlag(part->Pads, ErrorMarkFlag);
    ComputeComponentBox(part);
  }
  RedrawWholeView();
  const auto whole = Pixels();
  for (const Component* part : parts) {
    RedrawComponent(part);
    Settle();
    EXPECT_EQ(Pixels(), whole);
  }
}

TEST_F(BoardWindowTest, OldPicturesAreRepainted) {
  RedrawWholeView();
  const auto before = Pixels();
  const Colour background = GetLayerColour(BackgroundLayer);
  SetLayerColour(BackgroundLayer, Rgb(40, 40, 40));
  EXPECT_EQ(Pixels(), before);
  RedrawOldPictures();
  EXPECT_EQ(window->GetCanvas().GetPixel(0, 0), Rgb(40, 40, 40));
  SetLayerColour(BackgroundLayer, background);
  RedrawOldPictures();
  EXPECT_EQ(Pixels(), before);
}

TEST_F(BoardWindowTest, EscapeEndsALongRepaintAndAClickPutsItOff) {
  // Forty strings in a row and 100 rows, 75 and 20 mil apart, make the repaint long enough to look
  // at its input before it is done. A short one would end first.
  for (int i = 0; i < 4000; ++i) PlaceString(Mil(i % 40 * 75), Mil(i / 40 * 20), "WWWWWWWWWWWWWWWWWWWW");
  RedrawWholeView();
  const auto whole = Pixels();
  for (const bool escape : {true, false}) {
    OperationAborted = true;  // of the running command
    // While the repaint looks at its input, this arrives.
    if (escape)
      PostKey(KeyEscape);
    else
      PostClick(*window, {5, 5});
    window->Invalidate();
    window->PaintNow();
    EXPECT_TRUE(OperationAborted);
    OperationAborted = false;
    EXPECT_NE(Pixels(), whole);
    Settle();
    for (int i = 0; i < 5; ++i) Settle();
    // After a click the repaint goes on later, and the picture becomes whole. After Escape it
    // stays unfinished until a redraw is asked for, as the next line does for the following round.
    EXPECT_EQ(Pixels() == whole, !escape);
    RedrawWholeView();
  }
}

TEST_F(BoardWindowTest, AnEscapeBehindTheOneThatEndsARepaintIsForTheCommand) {
  for (int i = 0; i < 4000; ++i) PlaceString(Mil(i % 40 * 75), Mil(i / 40 * 20), "WWWWWWWWWWWWWWWWWWWW");
  const HeldInput ofTheCommand;
  const ProgressPhase work("Working");
  // Two presses wait. The repaint takes one for itself, which must not abort the command.
  // PumpMessages finds the other, and the scripted Yes to the question then raises the flag.
  for (int escapes = 2; escapes > 0; --escapes) PostKey(KeyEscape);
  window->Invalidate();
  window->PaintNow();
  EXPECT_FALSE(OperationAborted);
  ScriptDialog("YES_NO", ButtonYes);
  const ValueScope noWait(haste, std::int64_t{1000});
  PumpMessages();
  EXPECT_TRUE(std::exchange(OperationAborted, false));
}

TEST_F(BoardWindowTest, ColourDialog) {
  const auto choose = [](Colour start, const DialogScript& script) {
    ScriptDialog("COLOR_SELECT", script);
    ChooseColour(start);
    return start;
  };
  EXPECT_EQ(choose(Rgb(1, 2, 3),
                   [](Dialog& dialog) {
                     // Numbers wrap at 256, so 300 gives the 44 expected below. The x in the next
                     // field is no number, so OK leaves the dialog open; emptied, that field keeps
                     // the 2 it started with.
                     dialog.Type(105, "300");
                     dialog.Type(106, "x");
                     dialog.Click(ButtonOk);
                     EXPECT_TRUE(dialog.IsOpen());
                     dialog.Type(106, "");
                     dialog.Click(ButtonOk);
                   }),
            Rgb(44, 2, 3));
  EXPECT_EQ(choose(Rgb(1, 2, 3),
                   [](Dialog& dialog) {
                     dialog.Choose(101, 231);
                     EXPECT_EQ(dialog.GetText(107), "255");
                     dialog.Click(ButtonCancel);
                   }),
            Rgb(1, 2, 3));
  const auto custom = CustomColours;
  EXPECT_EQ(choose(Rgb(1, 2, 3),
                   [](Dialog& dialog) {
                     dialog.Click(103);  // no slot is chosen yet
                     // Chooses the slot that is CustomColours[4], and the next click on 103 stores
                     // the current colour 1, 2, 3 in it. Then 401 chooses slot 0, and 104 takes
                     // over its colour, which the dialog returns.
                     dialog.Click(405);
                     dialog.Click(103);
                     dialog.Click(401);
                     dialog.Click(104);
                     dialog.Click(ButtonOk);
                   }),
            custom[0]);
  EXPECT_EQ(CustomColours[4], Rgb(1, 2, 3));
  CustomColours = custom;
}

}  // namespace
}  // namespace kdx
