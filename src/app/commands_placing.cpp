// commands_placing.cpp: the commands of placing, moving and jumping, one a line.
#include "app/command_lists.h"
#include "edit/break_tracks.h"
#include "edit/clipboard_commands.h"
#include "edit/convert_primitives.h"
#include "edit/dimensions.h"
#include "edit/jumps.h"
#include "edit/move_component.h"
#include "edit/move_items.h"
#include "edit/place_arcs.h"
#include "edit/place_components.h"
#include "edit/place_fills.h"
#include "edit/place_pads.h"
#include "edit/place_strings.h"
#include "edit/place_tracks.h"
#include "edit/place_vias.h"
#include "edit/reannotate.h"
#include "edit/setting_popups.h"
#include "edit/teardrops.h"

namespace kdx {

// Supplies the rows for placing and moving items, jumping, breaking and rerouting tracks, and the
// popups for settings such as the grid or the track width. Like the other lists it only describes
// the commands: the index in command_table.cpp copies the rows by number, and the procedures run
// when a caller invokes the handler it has looked up. The list keeps no state of its own. To add a
// command, a row here is enough for FindCommand to know it, as this list is already named in
// commandLists.
std::span<const Command> PlacingCommands() {
  // The flags decide what a board must hold before a command is offered. Row 155 needs a net, 152,
  // 156 and 183 need a component, and 262 needs something on the clipboard, each together with
  // Interactive: for 152 that makes 1 | 8 = 9. Rows with 0, such as the jumps 151, 153, 157 and
  // 158, leave the menus alone while they run and are offered on any open board. Neighbours can
  // differ, so copy flags with care: 244 and 246 are Interactive, but 245 and 247 are not. Row 239
  // keeps its number in use although it does nothing.
  static const Command commands[] = {
      {4, "AddTeardropsCommand", 0, AddTeardropsCommand},
      {7, "PlaceDimensionCommand", Interactive, PlaceDimensionCommand},
      {48, "BreakTrackCommand", Interactive, BreakTrackCommand},
      {49, "BreakTracksCommand", Interactive, BreakTracksCommand},
      {151, "JumpToAbsoluteOriginCommand", 0, JumpToAbsoluteOriginCommand},
      {152, "JumpToComponentCommand", Interactive | NeedsComponent, JumpToComponentCommand},
      {153, "JumpToErrorCommand", 0, JumpToErrorCommand},
      {154, "JumpToLocationCommand", Interactive, JumpToLocationCommand},
      {155, "JumpToNetCommand", Interactive | NeedsNet, JumpToNetCommand},
      {156, "JumpToPadCommand", Interactive | NeedsComponent, JumpToPadCommand},
      {157, "JumpToCurrentOriginCommand", 0, JumpToCurrentOriginCommand},
      {158, "JumpToSelectionCommand", 0, JumpToSelectionCommand},
      {159, "JumpToStringCommand", Interactive, JumpToStringCommand},
      {174, "UngroupComponentsCommand", Interactive, UngroupComponentsCommand},
      {182, "MoveArcsCommand", Interactive, MoveArcsCommand},
      {183, "MoveComponentsCommand", Interactive | NeedsComponent, MoveComponentsCommand},
      {184, "DragTrackEndsCommand", Interactive, DragTrackEndsCommand},
      {185, "DragTrackEndCommand", Interactive, DragTrackEndCommand},
      {186, "MoveFillsCommand", Interactive, MoveFillsCommand},
      {187, "MovePadsCommand", Interactive, MovePadsCommand},
      {189, "MoveArcCommand", Interactive, MoveArcCommand},
      {190, "MoveComponentCommand", Interactive, MoveComponentCommand},
      {191, "MoveFillCommand", Interactive, MoveFillCommand},
      {192, "MovePadCommand", Interactive, MovePadCommand},
      {193, "MoveStringCommand", Interactive, MoveStringCommand},
      {194, "MoveItemCommand", Interactive, MoveItemCommand},
      {195, "MoveTrackCommand", Interactive, MoveTrackCommand},
      {196, "MoveViaCommand", Interactive, MoveViaCommand},
      {197, "MoveStringsCommand", Interactive, MoveStringsCommand},
      {198, "MoveItemsCommand", Interactive, MoveItemsCommand},
      {199, "MoveTracksCommand", Interactive, MoveTracksCommand},
      {200, "MoveViasCommand", Interactive, MoveViasCommand},
      {230, "PlaceCoordinateCommand", Interactive, PlaceCoordinateCommand},
      {231, "PlaceArcsByCenterCommand", Interactive, PlaceArcsByCenterCommand},
      {232, "PlaceArcsByEdgeCommand", Interactive, PlaceArcsByEdgeCommand},
      {233, "PlaceComponentsCommand", Interactive, PlaceComponentsCommand},
      {234, "PlaceFillsCommand", Interactive, PlaceFillsCommand},
      {235, "PlaceFreePadsCommand", Interactive, PlaceFreePadsCommand},
      {236, "PlaceStringsCommand", Interactive, PlaceStringsCommand},
      {237, "PlaceViasCommand", Interactive, PlaceViasCommand},
      {239, "DoNothing", Interactive, DoNothing},
      {241, "PlaceArcByCenterCommand", Interactive, PlaceArcByCenterCommand},
      {242, "PlaceArcByEdgeCommand", Interactive, PlaceArcByEdgeCommand},
      {243, "PlaceComponentCommand", Interactive, PlaceComponentCommand},
      {244, "PlaceFillCommand", Interactive, PlaceFillCommand},
      {245, "PlacePadCommand", 0, PlacePadCommand},
      {246, "PlaceStringCommand", Interactive, PlaceStringCommand},
      {247, "PlaceViaCommand", 0, PlaceViaCommand},
      {248, "PlaceTracksCommand", Interactive, PlaceTracksCommand},
      {251, "ReannotateCommand", Interactive, ReannotateCommand},
      {252, "RerouteTrackCommand", Interactive, RerouteTrackCommand},
      {253, "ReRouteTracksCommand", Interactive, ReRouteTracksCommand},
      {261, "RemoveTeardropsCommand", 0, RemoveTeardropsCommand},
      {262, "PasteArrayCommand", Interactive | NeedsClipboard, PasteArrayCommand},
      {263, "ConvertPadsToViasCommand", 0, ConvertPadsToViasCommand},
      {264, "ConvertViasToPadsCommand", 0, ConvertViasToPadsCommand},
      {329, "CurrentLayerPopupCommand", Interactive, CurrentLayerPopupCommand},
      {365, "StringPopupCommand", Interactive, StringPopupCommand},
      {366, "TrackWidthPopupCommand", Interactive, TrackWidthPopupCommand},
      {367, "ViaHolePopupCommand", Interactive, ViaHolePopupCommand},
      {368, "ViaPopupCommand", Interactive, ViaPopupCommand},
      {388, "SetShoveDepthCommand", 0, SetShoveDepthCommand},
      {389, "SnapGridPopupCommand", Interactive, SnapGridPopupCommand},
      {465, "VisibleGridPopupCommand", Interactive, VisibleGridPopupCommand},
      {536, "UnrouteTracksCommand", 0, UnrouteTracksCommand},
  };
  // A row's number must lie from 1 to 1003, the range of the index. FindCommand treats 0 as no
  // command, and IndexCommands uses the number as a subscript without testing it, so a higher one
  // needs a larger lastWindowCommand first. The span takes its length from the array, so no count
  // has to be kept in step.
  return commands;
}

}  // namespace kdx
