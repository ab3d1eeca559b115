// board_loader.h: puts the records of a board file on the current board, in the order of the file.
// Files refer to records by number: components, nets and polygons from 1 in file order, nodes and connections within
// their net, pads within their component or among those of the board; 0 is none. The loader keeps these numbers beside
// the records and makes the links when all is read, so that the order of the sections doesn't matter.
#pragma once

#include <cstdint>
#include <type_traits>
#include <vector>

#include "boarddb/extents.h"
#include "boarddb/records.h"
#include "files/legal_codes.h"

namespace kdx {

// What a primitive refers to.
struct LinkNumbers {
  int Net = 0, Connection = 0, Polygon = 0;
  int ProxyNode = 0;  // of a proxy pad: the node that it stands for
};

// The record of an image that was read from a file, with what the constructors give no new record; null when
// `isWhole` is false or memory is exhausted.
template <typename T>
T* MakeRecordRead(T* (*construct)(const T&), const T& image, bool isWhole) {
  T* record = isWhole ? construct(image) : nullptr;
  KeepReplacedCodes(record);
  if (!record) return nullptr;
  record->Unlocked = image.Unlocked;
  if constexpr (std::is_same_v<T, Track>) record->Teardrop = image.Teardrop;
  if constexpr (std::is_same_v<T, TextString>) {
    record->Text = image.Text;  // with its blanks
    UpdateStringBox(record);
  }
  if constexpr (std::is_same_v<T, Pad>) record->PlaneConnection = image.PlaneConnection;
  if constexpr (std::is_same_v<T, Component>) {
    record->Status = image.Status;
    record->Rotation = image.Rotation;
    record->PrimitivesLocked = image.PrimitivesLocked;
  }
  return record;
}

// Records come from the constructors (constructors.h) and are in no list.
class BoardLoader {
 public:
  // Primitives taken between these two are members of the component, all others lie on the board.
  void BeginComponent(Component* component);
  void EndComponent();

  // A track, arc, via, fill, pad, text or polygon.
  void Take(PrimitiveHeader* primitive, const LinkNumbers& numbers = {});
  // The edge to a vertex of a polygon that is still being read; dropped behind the last one that it can hold.
  void TakeCorner(Polygon& polygon, int vertex, Arc* arc, const LinkNumbers& numbers);
  void SkipPolygon();  // one that can't be used keeps its number

  // Nodes and connections taken between these two belong to the net.
  void BeginNet(Net* net);
  void Take(NetNode* node, int component, int pad);
  void Take(Connection* connection, int nodeA, int nodeB);
  void EndNet(int startNode = 0, int endNode = 0);

  // Adds everything to the board and links it, also after an abort. Leaves out nodes without their pad, connections
  // without both nodes, and proxy pads of the board that stand for no node.
  void Finish();

 private:
  struct HeldPrimitive {
    PrimitiveHeader* record;
    LinkNumbers numbers;
  };
  struct HeldComponent {
    Component* component;
    size_t firstPad;  // in `memberPads_`
  };
  struct HeldNode {
    NetNode* node;
    int component, pad;
  };
  struct HeldConnection {
    Connection* connection;
    int nodeA, nodeB;
  };
  struct HeldNet {
    Net* net;
    size_t firstNode, firstConnection;
    int startNode = 0, endNode = 0;
  };

  void CountRecord();
  size_t EndOfNodes(size_t net) const;
  size_t EndOfConnections(size_t net) const;
  Net* NetOf(int number) const;
  Polygon* PolygonOf(int number) const;
  Pad* PadOf(int component, int number) const;
  NetNode* NodeOf(int net, int number) const;
  Connection* ConnectionOf(int net, int number) const;

  void AddPrimitives();
  void LinkNodes(size_t net);
  void LinkConnections(size_t net);
  void LinkPrimitive(const HeldPrimitive& held);

  std::int64_t recordCount_ = 0;
  Component* owner_ = nullptr;  // of the primitives being taken
  std::vector<HeldPrimitive> primitives_, corners_;
  std::vector<HeldComponent> components_;
  std::vector<Pad*> memberPads_, boardPads_;
  std::vector<Polygon*> polygons_;
  std::vector<HeldNet> nets_;
  std::vector<HeldNode> nodes_;
  std::vector<HeldConnection> connections_;
};

}  // namespace kdx
