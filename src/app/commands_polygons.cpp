// commands_polygons.cpp: the commands of polygons, one a line.
#include "app/command_lists.h"
#include "pour/commands/polygon_commands.h"

namespace kdx {

// Supplies the rows for placing, editing and converting polygons to the command index. Only 229 is
// Interactive; the others leave the menus and the tool box enabled while they run.
std::span<const Command> PolygonCommands() {
  static const Command commands[] = {
      {77, "DeletePolygonsCommand", 0, DeletePolygonsCommand},
      {102, "EditPolygonVerticesCommand", 0, EditPolygonVerticesCommand},
      {188, "MovePolygonsCommand", 0, MovePolygonsCommand},
      {229, "PlacePolygon", Interactive, PlacePolygon},
      {240, "OutlineSelection", 0, OutlineSelection},
      {269, "RepourPolygonCommand", 0, RepourPolygonCommand},
      {530, "ConvertTracksToFills", 0, ConvertTracksToFills},
  };
  return commands;
}

}  // namespace kdx
