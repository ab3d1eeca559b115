// netlist_start.cpp: fills the slots through which the board database logs its changes, and by which connections and
// error marks follow them.
#include "netlist/netlist_start.h"

#include "boarddb/slots.h"
#include "netlist/clearance_check.h"
#include "netlist/eco_log.h"
#include "netlist/follow_copper.h"

namespace kdx {

void InitNetlist() {
  boardSlots.EcoLogAddNode = EcoLogAddNode;
  boardSlots.EcoLogDeletePin = EcoLogDeletePin;
  boardSlots.EcoLogAddPart = EcoLogAddPart;
  boardSlots.EcoLogDeletePart = EcoLogDeletePart;
  boardSlots.EcoLogChangePart = EcoLogChangePart;
  boardSlots.EcoLogRenameNet = EcoLogRenameNet;
  boardSlots.EcoLogRenamePart = EcoLogRenamePart;
  boardSlots.FollowStep = [](const StepChanges& step) {
    WriteEcoLog();
    CheckStep(step, FollowStep(step));
  };
}

}  // namespace kdx
