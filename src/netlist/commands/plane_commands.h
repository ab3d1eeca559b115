// plane_commands.h: the commands that tie a net to an internal plane and take it off.
#pragma once

namespace kdx {

void ConnectNetToPlane1Relief();
void ConnectNetToPlane1Direct();
void ConnectNetToPlane2Relief();
void ConnectNetToPlane2Direct();
void ConnectNetToPlane3Relief();
void ConnectNetToPlane3Direct();
void ConnectNetToPlane4Relief();
void ConnectNetToPlane4Direct();
void DisconnectNetFromPlaneCommand();

}  // namespace kdx
