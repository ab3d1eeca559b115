// commands_view.cpp: the commands of the view, one a line.
#include "app/command_lists.h"
#include "boarddb/board.h"
#include "view/layer_steps.h"
#include "view/location.h"
#include "view/zoom.h"

namespace kdx {

namespace {

// Afterwards something else lies under the pointer.
template <void (*Change)()>
void ChangeView() {
  // The change comes first, so that FollowPointer works with the new view and not the one just
  // left.
  Change();
  // Change returns nothing, so this step also runs when the view stayed as it was.
  FollowPointer();
}

}  // namespace

std::span<const Command> ViewCommands() {
  // ChangeView takes its function as a template argument, so ChangeView<ZoomInCommand> is a plain
  // function without state that fits a row. Rows without the wrapper, such as ZoomLastCommand and
  // CentreCommand, get no FollowPointer from here. The text names the inner function in both
  // cases.
  static const Command commands[] = {
      {100, "MoveLocationFarDown", 0, MoveLocationFarDown},
      {101, "MoveLocationDown", 0, MoveLocationDown},
      {171, "MoveLocationFarLeft", 0, MoveLocationFarLeft},
      {172, "MoveLocationLeft", 0, MoveLocationLeft},
      {208, "NextLayer", 0, NextLayer},
      {209, "NextSignalLayer", 0, NextSignalLayer},
      {250, "PreviousLayer", 0, PreviousLayer},
      {256, "RedrawCurrentLayer", 0, RedrawCurrentLayer},
      {274, "MoveLocationFarRight", 0, MoveLocationFarRight},
      {275, "MoveLocationRight", 0, MoveLocationRight},
      {517, "ToggleDisplayUnits", 0, ToggleDisplayUnits},
      {537, "MoveLocationFarUp", 0, MoveLocationFarUp},
      {538, "MoveLocationUp", 0, MoveLocationUp},
      {539, "ZoomToBoard", 0, ChangeView<ZoomToBoard>},
      {540, "ZoomOutCommand", 0, ChangeView<ZoomOutCommand>},
      {541, "ZoomInCommand", 0, ChangeView<ZoomInCommand>},
      {542, "ZoomLastCommand", 0, ZoomLastCommand},
      {543, "StepZoomOutCommand", 0, ChangeView<StepZoomOutCommand>},
      {544, "StepZoomInCommand", 0, ChangeView<StepZoomInCommand>},
      {545, "CentreCommand", 0, CentreCommand},
      {546, "ZoomCentreWindowCommand", Interactive, ChangeView<ZoomCentreWindowCommand>},
      {547, "RefreshCommand", 0, RefreshCommand},
      {548, "ZoomPopupCommand", 0, ZoomPopupCommand},
      {549, "ZoomWindowCommand", Interactive, ChangeView<ZoomWindowCommand>},
  };
  // The span stays valid until the program ends, because the rows are static.
  return commands;
}

}  // namespace kdx
