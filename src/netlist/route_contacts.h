// route_contacts.h: keeps the routed state of connections true while pads and copper are moved or changed.
#pragma once

#include <unordered_map>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// What touched before a change, so that it is known afterwards what has come off. Only then is a net traced, and no
// further than the question needs.
class RouteContacts {
 public:
  // Before the change. Of a component all its own copper.
  void Add(PrimitiveHeader* changing);

  // After it, in the same step of the history. Routed connections whose pads came apart are open again, and open ones
  // whose pads were joined count as routed. Forgets everything.
  void Follow();

 private:
  // A pad is known by its node, which stays when the component gets another pattern.
  struct Piece {
    PrimitiveHeader* Copper;
    NetNode* Node;
  };
  struct Contacts {
    Piece Changed;
    kdx::Net* Net;
    std::vector<Piece> Touching;
  };

  void Add(PrimitiveHeader* changing, Net* net);
  static Piece PieceOf(PrimitiveHeader* copper);
  static PrimitiveHeader* Find(const Piece& piece, const Net* net);

  std::vector<Contacts> before_;
  std::unordered_map<Net*, bool> hasRoutes_;  // by net; parts in a heap would touch each other to no purpose
};

// After copper of the net has gone: its routes may have shared that, as on boards of other programs. Those that are no
// longer joined are open again.
void OpenTornConnections(Net* net);

}  // namespace kdx
