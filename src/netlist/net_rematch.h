// net_rematch.h: hands the routes and settings of the old nets on to the new ones when a netlist is loaded.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

class NetRematch {
 public:
  // Takes the nets off the board. Copper goes on naming them.
  NetRematch();

  // Once the new nets are there: each takes over what the old net of most of its pads had. Connections with routes
  // between pads of one new net stay; what they leave apart is joined. A net with the same pins stays as it was.
  void Finish();

 private:
  struct OldConnection {
    Connection* Record;
    Pad *A, *B;
    bool ByPlane;  // a plane joined the pads, no copper of its own
    Connection* Successor = nullptr;
  };
  struct OldNet {
    Net* Record;
    Pad *Start, *End;
    std::vector<Pad*> Pads;
    Net* Successor = nullptr;  // the one that most of the pads are on
    std::vector<OldConnection> Connections;
  };
  struct Origin {
    const OldNet* From = nullptr;
    int Weight = 0;
  };

  void FindSuccessor(OldNet& old);
  void TakeSettings(Net* net, const OldNet& old);
  void HandOnPrimitives(const OldNet& old);
  void ChangePins();
  void ChangePin(Pad* pad, const OldNet* old);
  void TakeConnections(OldNet& old);
  void JoinNewNets();
  void HandOnCopper(OldNet& old);

  std::vector<OldNet> nets_;
  std::unordered_map<Net*, Origin> origins_;  // of new nets: the old one that most of their pads come from
  std::unordered_set<Net*> changed_;          // new nets with other pins than those had
};

// Takes all nets, and what copper and pads know of them, off the board.
void ForgetNets();

}  // namespace kdx
