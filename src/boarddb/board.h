// board.h: the record of an open board, its life, and the accessors of the current board.
// Getters have fixed answers while no board is open, and setters do nothing then.
#pragma once

#include <array>
#include <string>

#include "boarddb/pool.h"
#include "boarddb/records.h"
#include "boarddb/settings_blocks.h"
#include "common/options.h"
#include "platform/files.h"

namespace kdx {

struct UndoGroup;

inline constexpr int bucketCount = 512;
inline constexpr Length bucketSize = 1'956'927;

// Lists of tracks by bucket 0..511 and signal layer 1..16.
struct TrackStore {
  std::array<std::array<ListOf<Track>, BottomLayer + 1>, bucketCount> Heads;
};

template <typename T>
using LayerLists = std::array<ListOf<T>, layerCount + 1>;  // by layer 1..34

// The file of a board as it was when it was read or saved last.
struct SavedFile {
  std::string Name;       // under which it was opened or saved: the only one of which a link is followed
  std::string Directory;  // the identity of the one that it is in
  FileStamp Stamp;        // another one now: somebody else wrote it
  bool IsText = false;
};

// Origin, location, grids, units, current layer, zoom scale, visible layers and the ECO log are its view settings.
struct Board : ViewSettings {
  RecordPools Pools;

  int Window = 0;  // of the platform; 0 is none
  UndoGroup* UndoGroups = nullptr;
  UndoGroup* RedoGroups = nullptr;
  std::string FileName;
  SavedFile Saved;
  std::string Backup;                       // the one written last since the board was opened
  std::string UnwrittenEcoRecords;          // of the ECO log, until a step ends and there is a file to keep it beside
  std::string PatternLibrary, PatternName;  // of a board that shows a library pattern: where that is kept
  bool Ready = false;                       // created or loaded completely: may be painted
  bool Named = false;
  bool Modified = false, ModifiedSinceBackup = false;
  bool Checked = true;  // the error marks are all that it needs
  bool Busy = false;    // a long operation runs
  bool AutoPlacerOpen = false;

  std::array<ListOf<Via>, bucketCount> ViaBuckets;  // by X
  ListOf<Component> Components;
  ListOf<Net> Nets;
  TrackStore HorizontalTrackStore;  // by Y; this and the next three lie in the order in which walks take them
  TrackStore VerticalTrackStore;    // by X
  TrackStore ShortTrackStore;       // by X1
  LayerLists<Track> LayerTracks;    // those that no store takes
  LayerLists<Arc> LayerArcs;
  LayerLists<Fill> LayerFills;
  LayerLists<TextString> LayerStrings;
  LayerLists<Pad> LayerPads;
  LayerLists<Polygon> LayerPolygons;
  ListOf<Connection> ParkedConnections;  // taken off their nets for the autorouter

  WorldPoint Shift;  // by how much the whole board was moved since it was made: places in the history count without it
  WorldPoint SnapShift;  // what of it is only for a while (BoardSnapScope); the edges that no board crosses go along

  WorldBox ViewRect;   // what the window shows
  WorldBox PaintRect;  // what is being painted
  WorldBox BoardArea;  // the extent of what is on the board: ComputeBoardExtents

  SettingsBlocks Settings;
};

// The board that all accessors work on: that of the active board window, null while none is open.
extern Board* CurrentBoard;

// While it lives, another board is the current one.
struct BoardScope : ValueScope<Board*> {
  explicit BoardScope(Board* board) : ValueScope(CurrentBoard, board) {}
};

// A new board, which becomes current. It has the settings blocks of the one before, but its films are those of the
// layers that it uses, and carry their apertures. Null when memory is exhausted.
Board* NewBoard();
void InitBoard();               // all start values; the current board must be empty
void FreeBoard(Board* board);   // with its history and records; CurrentBoard is null afterwards when it was that board
void ClearBoard(Board* board);  // frees history and records; everything else stays

int GetBoardWindow();  // 0 without a board: the frame has no number
void SetBoardWindow(int window);
bool IsBoardReady();
void MarkBoardReady();
bool IsAutoPlacerOpen();
void SetAutoPlacerOpen();
void ClearAutoPlacerOpen();
bool IsBoardBusy();
void SetBoardBusy();
void ClearBoardBusy();
UndoGroup* GetUndoGroups();
UndoGroup* GetRedoGroups();
bool AreScrollBarsShown();
void SetScrollBarsShown();
void ClearScrollBarsShown();

WorldPoint GetLocationXY();
Length GetLocationX();
Length GetLocationY();
void SetLocationX(std::int64_t x);  // held to the board area
void SetLocationY(std::int64_t y);
Length GetOriginX();
Length GetOriginY();
void SetOriginX(Length x);
void SetOriginY(Length y);
void SetOrigin(Length x, Length y);

void MarkBoardModified();
void ClearBoardModified();
void ClearModifiedSinceBackup();
bool IsBoardModified();
bool IsModifiedSinceBackup();
bool IsBoardNamed();
void MarkBoardNamed();
std::string GetBoardFileName();
void SetBoardFileName(const std::string& name);  // and the window's caption
bool IsPatternBoard();                           // saved in a library, never as a board file
void SetBoardPattern(const std::string& library, const std::string& pattern);  // the same, and names it after that

// Rectangles: the whole board area without a board.
Length GetBoardMinX();
Length GetBoardMinY();
Length GetBoardMaxX();
Length GetBoardMaxY();
void SetBoardArea(Length minX, Length minY, Length maxX, Length maxY);
WorldBox GetViewRect();
bool IsInView(WorldPoint point);
Length GetViewMinX();
Length GetViewMinY();
Length GetViewMaxX();
Length GetViewMaxY();
void SetViewRect(Length minX, Length minY, Length maxX, Length maxY);  // and the paint rectangle
Length GetPaintMinX();
Length GetPaintMinY();
Length GetPaintMaxX();
Length GetPaintMaxY();
void SetPaintRect(Length minX, Length minY, Length maxX, Length maxY);

// Pixels per database unit.
inline constexpr double smallestZoomScale = 0.0000004, largestZoomScale = 0.032;
double GetZoomScale();
void SetZoomScale(double scale);
int GetCurrentLayer();
void SetCurrentLayer(int layer);

// Grids are database units; a value below 10 becomes 10, one that is not finite is ignored.
double GetSnapGrid();
double GetVisibleGrid1();
double GetVisibleGrid2();
double GetComponentGrid();
void SetSnapGrid(double grid);
void SetVisibleGrid1(double grid);
void SetVisibleGrid2(double grid);
void SetComponentGrid(double grid);
bool IsDisplayImperial();
bool IsSnapGridImperial();
bool IsVisibleGrid1Imperial();
bool IsVisibleGrid2Imperial();
void SetDisplayImperial(bool imperial);
void SetSnapGridImperial(bool imperial);  // and the display unit
void SetVisibleGrid1Imperial(bool imperial);
void SetVisibleGrid2Imperial(bool imperial);
void ToggleDisplayUnits();

bool IsKindShown(RecordKind kind);  // by the display mode of its kind
bool IsLayerVisible(int layer);     // display layers 1..42
void SetLayerVisible(int layer, bool visible);
bool AnyLayerVisible(int first, int last);

bool IsEcoLogging();
void SetEcoLogging(bool on);
std::string GetEcoFileName();
void SetEcoFileName(const std::string& name);

// The lists of components and nets. Setting a head also takes what hangs on it into the list.
Component* FirstComponent();
void SetFirstComponent(Component* component);
Net* FirstNet();
void SetFirstNet(Net* net);
void ClearNetList();  // frees nothing
bool BoardHasNets();
Connection* GetParkedConnections();
void SetParkedConnections(Connection* connection);

// No automatic backup runs meanwhile: records may be off their lists.
void ClearWorkInProgress();
bool IsWorkInProgress();

}  // namespace kdx
