// change_net.cpp: from a net through its dialog and back to the board.
#include "edit/change_net.h"

#include <vector>

#include "boarddb/board.h"
#include "boarddb/net.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "edit/change_records.h"
#include "edit/edit_in_dialog.h"
#include "netlist/eco_log.h"
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

// Its connections, and its pads, which may show its name.
void AddPicture(ChangedArea& changed, Net* net) {
  // Called before the net is stored, so the connections are added as they were. A node may lack a
  // pad.
  changed.Add(net);
  ForEachNodeInList(
      [&](NetNode* node) {
        if (node->Pad) changed.Add(node->Pad);
      },
      net->Nodes);
}

// Records and the log are written from `before` and `now` before the net itself is touched.
void StoreNetChanges(Net* net, const Net& now) {
  const Net before = *net;
  RecordChanges(net, now, before);
  RecordConnectionNodeChange(RecordKind::Net, net, now.StartNode, before.StartNode, true);
  RecordConnectionNodeChange(RecordKind::Net, net, now.EndNode, before.EndNode, false);
  if (now.Name != before.Name) EcoLogRenameNet(before.Name, now.Name);

  const bool changesPlane = now.PlaneLayer != before.PlaneLayer || now.PlaneStyle != before.PlaneStyle;
  const UndoRecordingScope recording;
  // A net has a plane only if it names a layer other than MultiLayer and a style other than 0.
  const bool hasPlane = now.PlaneLayer != MultiLayer && now.PlaneStyle != 0;
  // Leaving the plane comes before StoreNet, while the net still has its old plane, and joining
  // comes after it, when the new one is in place. Going from one plane straight to another takes
  // only the second step.
  if (changesPlane && !hasPlane) DisconnectNetFromPlane(net);
  StoreNet(net, now);
  if (changesPlane && hasPlane) ConnectNetToPlane(net);
  if (HasStepChanges()) MarkBoardModified();
}

void ChangeMatchingNets(const Net& before, const Net& now, const Net* edited) {
  std::vector<Net*> matching;
  ForEachNet([&](Net* net) {
    if (net == edited || !MatchesEdited(*net, before) || !MatchesMatchName(net->Name)) return;
    Net image = *net;
    // The image is only a test here; it is made anew below. Nets that would stay as they are don't
    // count in the question.
    if (CopyTicked(image, now)) matching.push_back(net);
  });
  if (!AskGlobalChange(matching.size())) return;
  const BusyCursor busy;
  ChangedArea changed;
  for (Net* net : matching) {
    Net image = *net;
    CopyTicked(image, now);
    AddPicture(changed, net);
    StoreNetChanges(net, image);
  }
}

}  // namespace

void ChangeNet(Net* net) {
  if (!net) return;
  CaptionNetName.clear();
  const Net before = *net;
  Net now = before;
  const bool allMatching = EditNetInDialog(net, now);
  const bool hasNewEnds = now.StartNode != before.StartNode || now.EndNode != before.EndNode;
  // New start or end nodes are stored even if the dialog wasn't accepted. With neither, the net is
  // left alone.
  if (!ChangeDialogAccepted && !hasNewEnds) return;
  {
    ChangedArea changed;
    AddPicture(changed, net);
    StoreNetChanges(net, now);
  }
  if (allMatching) ChangeMatchingNets(before, now, net);
}

}  // namespace kdx
