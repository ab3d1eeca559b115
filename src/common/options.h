// options.h: the choices of the user that belong to the program, not to a board.
#pragma once

#include <array>
#include <string>

#include "common/units.h"

namespace kdx {

enum DisplayMode { DisplayFinal, DisplayDraft, DisplayHidden };
enum VerticalAlignment { AlignMiddle, AlignTop, AlignBottom };
enum HorizontalAlignment { AlignCentre, AlignLeft, AlignRight };
enum DragMode { DragNothing, DragTracksUnderneath, DragConnectedTracks };
enum CrosshairKind { CrosshairSmall = 1, CrosshairFull, CrosshairDiagonal };

inline constexpr int displayLayerCount = 42;

// How a board is looked at. Every board has its own; the options keep one for the defaults file.
struct ViewSettings {
  Length OriginX = 0, OriginY = 0;
  Length LocationX = 0, LocationY = 0;
  bool ScrollBarsShown = true;
  bool DisplayImperial = true;
  bool SnapGridImperial = true;
  bool VisibleGrid2Imperial = true;
  bool VisibleGrid1Imperial = true;
  double VisibleGrid2 = Mil(1000);
  double VisibleGrid1 = Mil(20);
  double ComponentGrid = Mil(20);
  double SnapGrid = Mil(20);
  int CurrentLayer = 1;
  double ZoomScale = 0.0000004;                            // pixels per database unit
  std::array<bool, displayLayerCount + 1> LayerVisible{};  // index 1 to 42
  bool EcoLogging = true;
  std::string EcoFileName;
};

// How the comment or the designator of a new component is made.
struct ComponentTextDefaults {
  int VerticalAlign = AlignTop;
  int HorizontalAlign = AlignLeft;
  Length Height = Mil(60);
  bool Vertical = false;       // turned by 90 degrees
  bool OnCopperLayer = false;  // else on the overlay of the component's side
  bool Visible = true;
  int Font = 1;

  bool operator==(const ComponentTextDefaults&) const = default;
};

// The start values are the factory defaults.
struct OptionsRecord {
  ViewSettings SavedViewSettings;

  int DisplayModeFills = DisplayFinal;
  int DisplayModeTracks = DisplayFinal;
  int DisplayModePolygons = DisplayFinal;  // the tracks and fills that belong to polygons
  int DisplayModePads = DisplayFinal;
  int DisplayModeVias = DisplayFinal;
  int DisplayModeStrings = DisplayFinal;
  int DisplayModeArcs = DisplayFinal;
  Length DraftTrackThreshold = Mil(12);  // tracks and arcs up to this width are drawn as plain lines

  bool ArcsInTrackEdit = false;
  bool SaveDefaultsOnExit = true;
  bool DotGrid = true;
  bool LiveClearanceCheck = true;
  bool InvalidateInsteadOfDraw = false;
  bool LoopRemoval = true;
  bool DynamicReconnect = true;  // connections find new ends while objects move
  bool LockCursor = true;        // the location follows the mouse also with no button down
  bool ConfirmDelete = false;
  bool ConfirmGlobalChange = true;
  bool ShowSpecialStrings = false;
  bool NearestComponent = true;
  bool TabPopsDialog = true;
  bool RedrawCurrentLayerOnToggle = false;
  bool MultiLayerInCurrentColour = false;
  bool RemoveDuplicatesOnOutput = true;
  bool DuplicateDesignatorsAllowed = false;
  bool BlindVias = false;
  bool AutoVia = true;
  bool AutoPan = true;
  bool TransparentDrawing = false;
  bool NoNearestColor = false;
  bool SnapToCentre = false;
  bool CsvReports = false;
  bool ConfirmDrag = true;
  bool DeselectBeforeSelecting = false;

  bool NetlistLoadCheckPatterns = true;
  bool NetlistLoadDeleteUnconnectedComponents = false;
  bool NetlistLoadDeleteInvalidPrimitives = true;
  bool NetlistLoadReportFile = true;
  bool NetlistLoadReportDialog = true;

  bool ShowPadNets = true;
  bool ShowPadNames = true;
  int DragTracksMode = DragConnectedTracks;
  bool WorkInProgress = false;  // a long operation or a drag is running: no automatic backup now

  int TextDraftThreshold = 11;  // lower strings, in pixels, are drawn as rectangles
  int AutoBackupSlots = 3;
  int AutoBackupInterval = 30;  // minutes; 0 is off
  double RotationStep = 90;
  int CursorKind = 0;
  int CrosshairStyle = CrosshairSmall;

  std::string PcbDirectory, LibraryDirectory, NetlistDirectory, ReportDirectory;
  std::string CsvEditorName = "Excel.exe";
  std::string AsciiEditorName = "NotePad.exe";

  bool ArrayRotateItems = true;
  bool ArrayCircular = false;
  double ArrayAngle = 45;
  double ArraySpacingX = Mil(1000), ArraySpacingY = 0;
  bool ArraySpacingXImperial = true, ArraySpacingYImperial = true;
  int ArrayCount = 1;
  std::string ArrayTextIncrement = "1";

  std::array<std::string, 4> InternalPlaneNetNames;  // kept for the defaults file alone
  std::string CurrentPadTypeName;
  Length CurrentTrackWidth = Mil(12);
  Length CurrentStringHeight = Mil(60);
  Length CurrentViaSize = Mil(50);
  Length CurrentViaHole = Mil(28);
  int CornerMode = 3;  // 1 to 4; 4 places arcs
  ComponentTextDefaults CommentTextDefaults, DesignatorTextDefaults;
  int CurrentFont = 1;

  std::array<int, 31> PadsLoaderLayers = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,
                                          16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30};  // index 1 to 30
  std::string PlacePadIncrement = "1";
  std::string PlacePadStartValue = "1";
};

// The one record of the run; never null.
extern OptionsRecord* const Options;

// Puts the factory values back. Those of the settings blocks belong to the boards.
void SetFactoryDefaults();

}  // namespace kdx
