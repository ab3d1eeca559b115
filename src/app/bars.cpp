// bars.cpp: which buttons the tool box has, and what the status bar shows of the current layer.
#include "app/bars.h"

#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "boarddb/layers.h"
#include "common/text_lookups.h"
#include "platform/windows.h"

namespace kdx {

namespace {

// Fills the tool box and the layer list of the status bar, and shows or hides both of them and the
// scroll bars. Each button carries the number of a command, and CanCommandRun decides by that
// number whether the button works. Tool box and status bar belong to the frame and need no board,
// while the scroll bars are a setting of the current board.
const std::vector<ToolButton> buttons = {
    {"File_Open", 111},     {"File_Save", 114},       {"File_Print", 504},      {"Zoom_All", 539},
    {"Zoom_Window", 549},   {"Zoom_Redraw", 547},     {"Selection_Cut", 30},    {"Selection_Paste", 39},
    {"Select_Inside", 32},  {"De_Select_All", 45},    {"Selection_Move", 38},   {"Snap_Grid", 389},
    {"Place_Arc", 231},     {"Place_Component", 233}, {"Place_Fill", 234},      {"Place_Pad", 235},
    {"Place_String", 236},  {"Place_Track", 248},     {"Place_Via", 237},       {"Place_Array", 505},
    {"AUTO_MANUAL", 280},   {"ADD_CONNECTS", 1},      {"ALIGN_COMPONENTS", 20}, {"Library_List", 173},
    {"Run_Schematic", 302}, {"Edit_Undo", 99},        {"Edit_Redo", 98},        {"Help_Help", 124},
};

}  // namespace

void SetupFrameBars() {
  SetToolButtons(buttons);
  EnableTools(CanCommandRun);
  std::vector<std::string> layers;
  // Layers count from 1 but the list from 0, so layer 1 stands at index 0.
  for (int layer = 1; layer <= layerCount; ++layer) layers.push_back(GetLayerName(layer));
  SetStatusLayers(layers);
}

void ToggleToolBoxCommand() { ShowToolBox(!IsToolBoxShown()); }
void ToggleStatusBarCommand() { ShowStatusBar(!IsStatusBarShown()); }

void ToggleScrollBarsCommand() {
  if (!CurrentBoard) return;
  if (AreScrollBarsShown())
    ClearScrollBarsShown();
  else
    SetScrollBarsShown();
  // The setting is changed first and then read back, so that board and window agree. The current
  // board must have its window by now.
  BoardWindow::Find(GetBoardWindow())->ShowScrollBars(AreScrollBarsShown());
}

}  // namespace kdx
