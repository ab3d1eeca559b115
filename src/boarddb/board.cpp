// board.cpp: the record of an open board, its life, and the accessors of the current board.
#include "boarddb/board.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>

#include "boarddb/places.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "common/slots.h"
#include "geometry/distances.h"

namespace kdx {

Board* CurrentBoard = nullptr;

namespace {

constexpr double smallestGrid = 10;
constexpr WorldBox wholeArea{0, 0, maxCoordinate, maxCoordinate};

// B is deduced too, because a field that Board inherits is a member of ViewSettings. The
// type_identity keeps the second argument out of the deduction: the field alone fixes V, and the
// other value is converted to it. The answer is a copy, so changing it does not change the board.
template <typename B, typename V>
V Get(V B::*field, std::type_identity_t<V> without = V()) {
  return CurrentBoard ? CurrentBoard->*field : without;
}

// As V comes from the field alone, callers can pass a braced list, as SetBoardArea does for a
// WorldBox.
template <typename B, typename V>
void Set(V B::*field, std::type_identity_t<V> value) {
  if (CurrentBoard) CurrentBoard->*field = value;
}

void SetGrid(double ViewSettings::*field, double grid) {
  // The test for a finite value must come first: std::max(NaN, 10) gives NaN back. A grid of 3
  // becomes 10.
  if (std::isfinite(grid)) Set(field, std::max(grid, smallestGrid));
}

// A new view also resets what is to be painted, while a new paint rectangle leaves the view alone.
void SetRects(const WorldBox& rect, bool alsoView) {
  if (alsoView) Set(&Board::ViewRect, rect);
  Set(&Board::PaintRect, rect);
}

void FreeRecords(Board* board) {
  // The undo functions take no board and work on the current one, so the board to be emptied is
  // made current until the end of this function. The one before then comes back.
  BoardScope scope(board);
  ClearUndoStack();
  ClearRedoStack();
  // The history goes before the records that its steps may refer to. The list heads are emptied
  // afterwards, as they would otherwise point to freed records; a list added to Board has to be
  // emptied here too.
  board->Pools.Clear();
  board->ViaBuckets = {};
  board->Components = {};
  board->Nets = {};
  for (auto* store : {&board->HorizontalTrackStore, &board->VerticalTrackStore, &board->ShortTrackStore}) *store = {};
  board->LayerTracks = {};
  board->LayerArcs = {};
  board->LayerFills = {};
  board->LayerStrings = {};
  board->LayerPads = {};
  board->LayerPolygons = {};
  board->ParkedConnections = {};
}

}  // namespace

Board* NewBoard() {
  try {
    // The unique_ptr owns the board until nothing in this block can throw any more. When memory
    // runs out it frees the board, and CurrentBoard still points to the one before.
    auto board = std::make_unique<Board>();
    // Read before CurrentBoard changes, since the blocks come from the board that is still
    // current.
    board->Settings = GetSettingsBlocks();
    board->Settings.Output.PlotLayers = {};              // those of another board may lack some that this one will use
    board->Settings.Photoplot.EmbeddedApertures = true;  // films alone are enough, whatever another board wants
    CurrentBoard = board.release();
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
  InitBoard();
  return CurrentBoard;
}

// Leaves Settings alone, which is why NewBoard can fill them before it calls this. Window, Saved,
// Backup and the pattern names are not reset either.
void InitBoard() {
  if (!CurrentBoard) return;
  Board& board = *CurrentBoard;
  FreeRecords(&board);
  // Assigns to the base part alone: the view settings get their start values, and the other
  // members of Board stay.
  static_cast<ViewSettings&>(board) = {};
  board.LayerVisible.fill(true);
  // All layers are switched on above, and this narrows the range up to LastPlaneLayer to the top
  // layer and those from BottomLayer to BottomOverlayLayer. The layers between top and bottom
  // start hidden; those after LastPlaneLayer stay visible.
  for (int layer = 1; layer <= LastPlaneLayer; ++layer)
    board.LayerVisible[layer] = layer == TopLayer || (layer >= BottomLayer && layer <= BottomOverlayLayer);
  board.ViewRect = board.PaintRect = board.BoardArea = {};
  board.FileName.clear();
  board.UnwrittenEcoRecords.clear();
  board.EcoFileName = ".ECO";
  board.Ready = board.Named = board.Modified = board.ModifiedSinceBackup = board.Busy = board.AutoPlacerOpen = false;
  if (boardSlots.ResetDrawingState) boardSlots.ResetDrawingState();
}

void FreeBoard(Board* board) {
  if (!board) return;
  FreeRecords(board);
  // Comes after FreeRecords, whose scope puts the old CurrentBoard back when it ends. If another
  // board is current, it stays so.
  if (CurrentBoard == board) CurrentBoard = nullptr;
  delete board;
}

void ClearBoard(Board* board) {
  if (board) FreeRecords(board);
}

int GetBoardWindow() { return Get(&Board::Window); }
void SetBoardWindow(int window) { Set(&Board::Window, window); }
bool IsBoardReady() { return Get(&Board::Ready); }
void MarkBoardReady() { Set(&Board::Ready, true); }
bool IsAutoPlacerOpen() { return Get(&Board::AutoPlacerOpen); }
void SetAutoPlacerOpen() { Set(&Board::AutoPlacerOpen, true); }
void ClearAutoPlacerOpen() { Set(&Board::AutoPlacerOpen, false); }
bool IsBoardBusy() { return Get(&Board::Busy); }
void SetBoardBusy() { Set(&Board::Busy, true); }
void ClearBoardBusy() { Set(&Board::Busy, false); }
UndoGroup* GetUndoGroups() { return Get(&Board::UndoGroups); }
UndoGroup* GetRedoGroups() { return Get(&Board::RedoGroups); }
bool AreScrollBarsShown() { return Get(&Board::ScrollBarsShown); }
void SetScrollBarsShown() { Set(&Board::ScrollBarsShown, true); }
void ClearScrollBarsShown() { Set(&Board::ScrollBarsShown, false); }

WorldPoint GetLocationXY() { return {GetLocationX(), GetLocationY()}; }
Length GetLocationX() { return Get(&Board::LocationX); }
Length GetLocationY() { return Get(&Board::LocationY); }
// Takes 64 bits so that a sum beyond the range of Length arrives whole and is clamped before it is
// narrowed.
void SetLocationX(std::int64_t x) { Set(&Board::LocationX, ClampToArea(x)); }
void SetLocationY(std::int64_t y) { Set(&Board::LocationY, ClampToArea(y)); }
Length GetOriginX() { return Get(&Board::OriginX); }
Length GetOriginY() { return Get(&Board::OriginY); }
void SetOriginX(Length x) { Set(&Board::OriginX, x); }
void SetOriginY(Length y) { Set(&Board::OriginY, y); }
void SetOrigin(Length x, Length y) {
  SetOriginX(x);
  SetOriginY(y);
}

void MarkBoardModified() {
  // The window is told at the first change only, so this must run while Modified still has its old
  // value.
  if (CurrentBoard && !CurrentBoard->Modified && boardSlots.MarkWindowUnsaved)
    boardSlots.MarkWindowUnsaved(CurrentBoard->Window);
  Set(&Board::Modified, true);
  Set(&Board::ModifiedSinceBackup, true);
  // Settings are in no step of the history, and stay when one is taken back.
  UndoGroup* const step = GetUndoGroups();
  // An open step without changes of its own cannot be the cause of this modification. It is
  // therefore noted as begun on a modified board, so that taking it back does not make the board
  // count as unmodified while the new setting stays.
  if (step && step->Open && !step->WasModified && !HasStepChanges())
    step->WasModified = step->WasModifiedSinceBackup = true;
}
// A board that counts as unmodified needs no backup either, so both flags fall. The reverse does
// not hold: ClearModifiedSinceBackup leaves Modified as it is, since a backup is not a save.
void ClearBoardModified() {
  Set(&Board::Modified, false);
  ClearModifiedSinceBackup();
}
void ClearModifiedSinceBackup() { Set(&Board::ModifiedSinceBackup, false); }
bool IsBoardModified() { return Get(&Board::Modified); }
bool IsModifiedSinceBackup() { return Get(&Board::ModifiedSinceBackup); }
bool IsBoardNamed() { return Get(&Board::Named); }
void MarkBoardNamed() { Set(&Board::Named, true); }
std::string GetBoardFileName() { return Get(&Board::FileName); }
void SetBoardFileName(const std::string& name) {
  if (!CurrentBoard) return;
  CurrentBoard->FileName = name;
  if (boardSlots.SetWindowCaption) boardSlots.SetWindowCaption(CurrentBoard->Window, name);
}

bool IsPatternBoard() { return CurrentBoard && !CurrentBoard->PatternName.empty(); }

void SetBoardPattern(const std::string& library, const std::string& pattern) {
  if (!CurrentBoard) return;
  std::string fileName = pattern;
  // A slash would separate directories in a file name, so "A/B" gives the file name "A_B".
  // PatternName keeps the slash, as the library knows the pattern by it.
  std::replace(fileName.begin(), fileName.end(), '/', '_');
  SetBoardFileName(fileName);
  CurrentBoard->PatternLibrary = library;
  CurrentBoard->PatternName = pattern;
  // Must follow SetBoardFileName, which puts the bare file name into the caption.
  if (boardSlots.SetWindowCaption) boardSlots.SetWindowCaption(CurrentBoard->Window, library + " - " + pattern);
}

Length GetBoardMinX() { return Get(&Board::BoardArea, wholeArea).X1; }
Length GetBoardMinY() { return Get(&Board::BoardArea, wholeArea).Y1; }
Length GetBoardMaxX() { return Get(&Board::BoardArea, wholeArea).X2; }
Length GetBoardMaxY() { return Get(&Board::BoardArea, wholeArea).Y2; }
void SetBoardArea(Length minX, Length minY, Length maxX, Length maxY) {
  Set(&Board::BoardArea, {minX, minY, maxX, maxY});
}

WorldBox GetViewRect() { return Get(&Board::ViewRect, wholeArea); }
// The point is tested as a box without width or height.
bool IsInView(WorldPoint point) { return BoxesOverlap(GetViewRect(), {point.X, point.Y, point.X, point.Y}); }
Length GetViewMinX() { return GetViewRect().X1; }
Length GetViewMinY() { return GetViewRect().Y1; }
Length GetViewMaxX() { return GetViewRect().X2; }
Length GetViewMaxY() { return GetViewRect().Y2; }
void SetViewRect(Length minX, Length minY, Length maxX, Length maxY) { SetRects({minX, minY, maxX, maxY}, true); }

Length GetPaintMinX() { return Get(&Board::PaintRect, wholeArea).X1; }
Length GetPaintMinY() { return Get(&Board::PaintRect, wholeArea).Y1; }
Length GetPaintMaxX() { return Get(&Board::PaintRect, wholeArea).X2; }
Length GetPaintMaxY() { return Get(&Board::PaintRect, wholeArea).Y2; }
void SetPaintRect(Length minX, Length minY, Length maxX, Length maxY) { SetRects({minX, minY, maxX, maxY}, false); }

// Without a board the scale is one pixel per mil.
double GetZoomScale() { return Get(&Board::ZoomScale, 1.0 / unitsPerMil); }
void SetZoomScale(double scale) {
  // NaN is kept out because std::clamp would let it through. Infinity needs no test of its own: it
  // is held to the largest scale.
  if (!std::isnan(scale)) Set(&Board::ZoomScale, std::clamp(scale, smallestZoomScale, largestZoomScale));
}
int GetCurrentLayer() { return Get(&Board::CurrentLayer, TopLayer); }
void SetCurrentLayer(int layer) { Set(&Board::CurrentLayer, layer); }

double GetSnapGrid() { return Get(&Board::SnapGrid, smallestGrid); }
double GetVisibleGrid1() { return Get(&Board::VisibleGrid1, smallestGrid); }
double GetVisibleGrid2() { return Get(&Board::VisibleGrid2, smallestGrid); }
double GetComponentGrid() { return Get(&Board::ComponentGrid, smallestGrid); }
void SetSnapGrid(double grid) { SetGrid(&Board::SnapGrid, grid); }
void SetVisibleGrid1(double grid) { SetGrid(&Board::VisibleGrid1, grid); }
void SetVisibleGrid2(double grid) { SetGrid(&Board::VisibleGrid2, grid); }
void SetComponentGrid(double grid) { SetGrid(&Board::ComponentGrid, grid); }
bool IsDisplayImperial() { return Get(&Board::DisplayImperial, true); }
bool IsSnapGridImperial() { return Get(&Board::SnapGridImperial, true); }
bool IsVisibleGrid1Imperial() { return Get(&Board::VisibleGrid1Imperial, true); }
bool IsVisibleGrid2Imperial() { return Get(&Board::VisibleGrid2Imperial, true); }
void SetDisplayImperial(bool imperial) { Set(&Board::DisplayImperial, imperial); }
void SetSnapGridImperial(bool imperial) {
  Set(&Board::SnapGridImperial, imperial);
  SetDisplayImperial(imperial);
}
void SetVisibleGrid1Imperial(bool imperial) { Set(&Board::VisibleGrid1Imperial, imperial); }
void SetVisibleGrid2Imperial(bool imperial) { Set(&Board::VisibleGrid2Imperial, imperial); }
// Changes the unit of the display and leaves that of the snap grid, so the two can differ until
// SetSnapGridImperial sets both again.
void ToggleDisplayUnits() {
  if (!CurrentBoard) return;
  SetDisplayImperial(!IsDisplayImperial());
  UpdateStatusLine();
}

// The display modes are in Options and not in the board, so the answer does not depend on which
// board is current. A kind without a case here, such as a component, counts as shown.
bool IsKindShown(RecordKind kind) {
  switch (kind) {
    case RecordKind::Pad: return Options->DisplayModePads != DisplayHidden;
    case RecordKind::Track: return Options->DisplayModeTracks != DisplayHidden;
    case RecordKind::Via: return Options->DisplayModeVias != DisplayHidden;
    case RecordKind::String: return Options->DisplayModeStrings != DisplayHidden;
    case RecordKind::Fill: return Options->DisplayModeFills != DisplayHidden;
    case RecordKind::Arc: return Options->DisplayModeArcs != DisplayHidden;
    default: return true;
  }
}
bool IsLayerVisible(int layer) {
  // The range is tested before the array is read, so a layer such as 0 is just not visible.
  return CurrentBoard && layer >= 1 && layer <= displayLayerCount && CurrentBoard->LayerVisible[layer];
}
void SetLayerVisible(int layer, bool visible) {
  if (CurrentBoard && layer >= 1 && layer <= displayLayerCount) CurrentBoard->LayerVisible[layer] = visible;
}
bool AnyLayerVisible(int first, int last) {
  // The range is cut to the display layers: with 42 of them, 40 to 50 looks at 40, 41 and 42. If
  // first lies after last, nothing is looked at and the answer is false.
  for (int layer = std::max(first, 1); layer <= std::min(last, displayLayerCount); ++layer)
    if (IsLayerVisible(layer)) return true;
  return false;
}

bool IsEcoLogging() { return Get(&Board::EcoLogging, true); }
void SetEcoLogging(bool on) { Set(&Board::EcoLogging, on); }
// The name without a board differs from the bare ".ECO" with which InitBoard starts a new one.
std::string GetEcoFileName() { return Get(&Board::EcoFileName, "ECO.ECO"); }
void SetEcoFileName(const std::string& name) { Set(&Board::EcoFileName, name); }

Component* FirstComponent() { return Get(&Board::Components); }
void SetFirstComponent(Component* component) {
  if (CurrentBoard) AdoptList(CurrentBoard->Components, component);
}
Net* FirstNet() { return Get(&Board::Nets); }
void SetFirstNet(Net* net) {
  if (CurrentBoard) AdoptList(CurrentBoard->Nets, net);
}
void ClearNetList() { SetFirstNet(nullptr); }
bool BoardHasNets() { return FirstNet() != nullptr; }
Connection* GetParkedConnections() { return Get(&Board::ParkedConnections); }
void SetParkedConnections(Connection* connection) {
  if (CurrentBoard) AdoptList(CurrentBoard->ParkedConnections, connection);
}

void ClearWorkInProgress() { Options->WorkInProgress = false; }
// The flag is in Options, so it holds for the whole program and stays when another board becomes
// current.
bool IsWorkInProgress() { return Options->WorkInProgress; }

}  // namespace kdx
