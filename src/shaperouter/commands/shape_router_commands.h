// shape_router_commands.h: the outside shape-based router, from the Auto menu.
#pragma once

namespace kdx {

void ImportShapeBasedRoutes();  // command 176
void RunRouterBatch();          // command 301
void RunShapeBasedRouter();     // command 305
void ExportShapeBasedDesign();  // command 309
void RunSetupCctDialog();

}  // namespace kdx
