// net_rematch.h: hands the routes and settings of the old nets on to the new ones when a netlist is loaded.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

struct PartedCopper;

struct RematchedCopper {
  int Pieces = 0;                    // that were deleted
  std::vector<std::string> Deleted;  // "VCC: 3 tracks, 1 via", by the names of the old nets
  std::vector<std::string> Joined;   // pins that pours, fills or locked copper join with another net now
};

class NetRematch {
 public:
  // Takes the nets off the board. Copper goes on naming them.
  NetRematch();

  // Once the new nets are there: each takes over what the old net of most of its pads had. Copper and connections
  // between pads of one new net stay; what they leave apart is joined. A net with the same pins stays as it was.
  // `exchanged` are the components with a new pattern.
  RematchedCopper Finish(const std::unordered_set<const Component*>& exchanged = {});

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
  static PartedCopper Part(const OldNet& old, const std::unordered_set<const Component*>& exchanged);
  void HandOnPrimitives(const OldNet& old, const PartedCopper& parted);
  void ChangePins();
  void ChangePin(Pad* pad, const OldNet* old);
  void TakeConnections(OldNet& old);
  void JoinNewNets();
  void HandOnConnectedCopper(const OldNet& old);

  std::vector<OldNet> nets_;
  std::unordered_set<PrimitiveHeader*> needless_;  // copper that will go
  RematchedCopper copper_;
  std::unordered_map<Net*, Origin> origins_;  // of new nets: the old one that most of their pads come from
  std::unordered_set<Net*> changed_;          // new nets with other pins than those had
};

// Takes all nets, and what copper and pads know of them, off the board.
void ForgetNets();

}  // namespace kdx
