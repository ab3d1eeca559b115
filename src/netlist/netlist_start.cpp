// netlist_start.cpp: fills the slots through which the board database logs its changes and joins planes.
#include "netlist/netlist_start.h"

#include "boarddb/slots.h"
#include "netlist/eco_log.h"
#include "netlist/plane_connections.h"

namespace kdx {

void InitNetlist() {
  boardSlots.EcoLogAddNode = EcoLogAddNode;
  boardSlots.EcoLogDeletePin = EcoLogDeletePin;
  boardSlots.EcoLogAddPart = EcoLogAddPart;
  boardSlots.EcoLogDeletePart = EcoLogDeletePart;
  boardSlots.EcoLogChangePart = EcoLogChangePart;
  boardSlots.EcoLogRenameNet = EcoLogRenameNet;
  boardSlots.EcoLogRenamePart = EcoLogRenamePart;
  boardSlots.ConnectNetToPlane = ConnectNetToPlane;
  boardSlots.DisconnectNetFromPlane = DisconnectNetFromPlane;
}

}  // namespace kdx
