// commands_exchange.cpp: the commands of the shape-based router and other formats, one a line.
#include "app/command_lists.h"
#include "exchange/commands/exchange_commands.h"
#include "shaperouter/commands/shape_router_commands.h"

namespace kdx {

std::span<const Command> ExchangeCommands() {
  static const Command commands[] = {
      // The shape-based router
      {176, "ImportShapeBasedRoutes", 0, ImportShapeBasedRoutes},
      {301, "RunRouterBatch", 0, RunRouterBatch},
      {305, "RunShapeBasedRouter", 0, RunShapeBasedRouter},
      {309, "ExportShapeBasedDesign", 0, ExportShapeBasedDesign},

      // Other formats
      {103, "ExportBetaSoft", 0, ExportBetaSoft},
      {104, "ExportDxf", Interactive, ExportDxf},
      {105, "ExportHyperLynx", 0, ExportHyperLynx},
      {140, "ImportDxf", 0, ImportDxf},
  };
  return commands;
}

}  // namespace kdx
