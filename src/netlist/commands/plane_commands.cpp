// plane_commands.cpp: the commands that tie a net to an internal plane and take it off.
#include "netlist/commands/plane_commands.h"

#include "boarddb/board.h"
#include "boarddb/net.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "edit/net_choice.h"
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

// Asks for a net and records what `change` does to it.
template <typename Change>
void ChangePlaneOfNet(const char* undoName, Change change) {
  // Notes the plane layer and style, lets the change run, then records the new values against the
  // old ones. The change itself need not know about undo, but it may alter only these two, as
  // nothing else is recorded here.
  BeginUndoGroup(undoName);
  Net* net = nullptr;
  if (!PromptForNet(net)) return;
  // Must be read before the change, which overwrites them.
  const int layer = GetNetPlaneLayer(net), style = GetNetPlaneStyle(net);
  const UndoRecordingScope recording;
  change(net);
  RecordPlaneStyleChange(RecordKind::Net, net, GetNetPlaneStyle(net), style);
  RecordLayerChange(RecordKind::Net, net, GetNetPlaneLayer(net), layer);
  // Comes after both records, since it depends on what this step has changed.
  if (HasStepChanges()) MarkBoardModified();
  CompleteUndoGroup();
  WarnOfNetsOnOnePlane();
}

void ConnectNetsToPlanesCommand(int code) {
  ChangePlaneOfNet("Connect Nets To Planes", [code](Net* net) { ConnectNetToPlaneCode(net, code); });
}

}  // namespace

// The codes go in steps of three for each plane: 3 * (plane - 1) + 1 for relief and one more for
// direct, so plane 3 has 7 and 8.
void ConnectNetToPlane1Relief() { ConnectNetsToPlanesCommand(1); }
void ConnectNetToPlane1Direct() { ConnectNetsToPlanesCommand(2); }
void ConnectNetToPlane2Relief() { ConnectNetsToPlanesCommand(4); }
void ConnectNetToPlane2Direct() { ConnectNetsToPlanesCommand(5); }
void ConnectNetToPlane3Relief() { ConnectNetsToPlanesCommand(7); }
void ConnectNetToPlane3Direct() { ConnectNetsToPlanesCommand(8); }
void ConnectNetToPlane4Relief() { ConnectNetsToPlanesCommand(10); }
void ConnectNetToPlane4Direct() { ConnectNetsToPlanesCommand(11); }

void DisconnectNetFromPlaneCommand() { ChangePlaneOfNet("Disconnect Nets to Planes", DisconnectNetFromPlane); }

}  // namespace kdx
