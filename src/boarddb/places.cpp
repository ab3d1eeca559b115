// places.cpp: how records are linked: lists, and the chains beside them.
#include "boarddb/places.h"

#include "boarddb/pool.h"
#include "boarddb/primitive.h"

namespace kdx {

// Puts records on lists and takes them off, and keeps in step the chains that lead from a net,
// pad, component, node or connection to the records that refer to it. LinkAtHead joins the chains
// for a record that comes from no list; one that only changes lists stays in them. Unlink leaves
// the chains and then the list, and AdoptList takes over a whole list that was linked by hand.
// Place tells which list a record is on, and Here whether it is in a chain. Serials come from one
// shared counter.
ListHead callerList;

namespace {

template <typename T, typename V>
void Join(T* record, V* T::*field, ChainLink<T> T::*link, ChainHead<T> V::*chain) {
  // A set Here means that the record is in such a chain already; joining again would spoil the
  // links.
  if (record->*field && !(record->*link).Here) JoinChain((record->*field->*chain).First, record, link);
}

// Only the links are cleared, so that the records can join a chain again; their pointers to the
// owner of the chain stay.
template <typename T>
void ReleaseChain(ChainHead<T>& head, ChainLink<T> T::*link) {
  while (T* record = head.First) {
    ChainLink<T>& place = record->*link;
    head.First = place.Next;
    place.Next = nullptr;
    place.Here = nullptr;
  }
}

// The kinds named here are cast to RoutedPrimitive by the callers, so another kind may be added
// only if it derives from that.
bool IsCopper(const Record* record) {
  return record->Kind == RecordKind::Track || record->Kind == RecordKind::Via || record->Kind == RecordKind::Arc;
}

std::uint32_t serials = 0;

}  // namespace

// Primitives without a net have a chain of their own in the pools, so there is a chain to join in
// either case.
PrimitiveHeader*& ChainOfNet(const PrimitiveHeader* primitive) {
  return (primitive->Net ? primitive->Net->Primitives : PoolsOf(primitive).WithoutNet).First;
}

// Finds the net from the address of its list: Place points to the Nodes inside a Net, and the
// distance measured on a sample leads back to its start. This holds only while nodes are listed in
// the Nodes of a net.
Net* NetOfNode(const NetNode* node) {
  static const Net sample;
  const auto offset = reinterpret_cast<const char*>(static_cast<const ListHead*>(&sample.Nodes)) -
                      reinterpret_cast<const char*>(&sample);
  return IsOnList(node) ? reinterpret_cast<Net*>(reinterpret_cast<char*>(node->Place) - offset) : nullptr;
}

// The chains are chosen by the fields of the record as they are now, so its net, pad, component or
// end nodes should be set before it is linked.
void JoinChains(Record* record) {
  switch (record->Kind) {
    case RecordKind::Net: return PoolsOf(record).NetsByName.Add(static_cast<Net*>(record));
    case RecordKind::Node: {
      auto* node = static_cast<NetNode*>(record);
      Join(node, &NetNode::Pad, &NetNode::OfPad, &Pad::Nodes);
      Join(node, &NetNode::Component, &NetNode::OfComponent, &Component::Nodes);
      return;
    }
    case RecordKind::Connection: {
      auto* connection = static_cast<Connection*>(record);
      Join(connection, &Connection::NodeA, &Connection::OfNodeA, &NetNode::FromHere);
      Join(connection, &Connection::NodeB, &Connection::OfNodeB, &NetNode::ToHere);
      return;
    }
    default: {
      auto* const primitive = static_cast<PrimitiveHeader*>(record);
      if (!primitive->OfNet.Here) JoinChain(ChainOfNet(primitive), primitive, &PrimitiveHeader::OfNet);
      PoolsOf(record).Boxes.Add(primitive);
      ShapeChanged(primitive);  // of the owner
      if (IsCopper(record))
        Join(static_cast<RoutedPrimitive*>(record), &RoutedPrimitive::Connection, &RoutedPrimitive::OfConnection,
             &Connection::Copper);
      if (primitive->Status & ErrorMarkFlag) ErrorMarkChanged(primitive);
    }
  }
}

// The fields that name the net, pad or nodes are kept, so a record that is linked again finds the
// same chains. The chains that start at the record itself are left to ReleaseChains.
void LeaveChains(Record* record) {
  switch (record->Kind) {
    case RecordKind::Net: return PoolsOf(record).NetsByName.Remove(static_cast<Net*>(record));
    case RecordKind::Node:
      LeaveChain(static_cast<NetNode*>(record), &NetNode::OfPad);
      LeaveChain(static_cast<NetNode*>(record), &NetNode::OfComponent);
      return;
    case RecordKind::Connection:
      LeaveChain(static_cast<Connection*>(record), &Connection::OfNodeA);
      LeaveChain(static_cast<Connection*>(record), &Connection::OfNodeB);
      return;
    default:
      LeaveChain(static_cast<PrimitiveHeader*>(record), &PrimitiveHeader::OfNet);
      PoolsOf(record).Boxes.Remove(static_cast<PrimitiveHeader*>(record));
      if (IsCopper(record)) LeaveChain(static_cast<RoutedPrimitive*>(record), &RoutedPrimitive::OfConnection);
  }
}

// Lets go of the records chained to this one, which would otherwise keep links into it after it is
// gone.
void ReleaseChains(Record* record) {
  switch (record->Kind) {
    case RecordKind::Net: return ReleaseChain(static_cast<Net*>(record)->Primitives, &PrimitiveHeader::OfNet);
    case RecordKind::Connection:
      return ReleaseChain(static_cast<Connection*>(record)->Copper, &RoutedPrimitive::OfConnection);
    case RecordKind::Pad: return ReleaseChain(static_cast<Pad*>(record)->Nodes, &NetNode::OfPad);
    case RecordKind::Component: return ReleaseChain(static_cast<Component*>(record)->Nodes, &NetNode::OfComponent);
    case RecordKind::Node:
      ReleaseChain(static_cast<NetNode*>(record)->FromHere, &Connection::OfNodeA);
      return ReleaseChain(static_cast<NetNode*>(record)->ToHere, &Connection::OfNodeB);
    default: return;
  }
}

namespace {

void LeaveList(Record* record) {
  // Told first, while Next still leads on, so that a walk standing on this record can continue.
  ListCursor::Leave(record, record->Next);
  if (record->Prev)
    record->Prev->Next = record->Next;
  else if (record->Place->First == record)
    record->Place->First = record->Next;
  if (record->Next) record->Next->Prev = record->Prev;
  // Next and Prev keep their old values; Place alone shows that the record is on no list.
  record->Place = nullptr;
}

}  // namespace

void Unlink(Record* record) {
  if (!record || !record->Place) return;
  LeaveChains(record);
  LeaveList(record);
}

bool LinkAtHead(ListHead& list, Record* record) {
  // Already at the head: nothing changes, not even its serial.
  if (list.First == record && record->Place == &list) return false;
  // Asked before LeaveList, which clears Place.
  const bool moves = IsOnList(record);  // from one list to another: it stays in its chains
  if (record->Place) LeaveList(record);
  record->Prev = nullptr;
  record->Next = list.First;
  if (list.First) list.First->Prev = record;
  list.First = record;
  record->Place = &list;
  record->Serial = ++serials;
  record->FreeWanted = false;
  // JoinChains reports the changed shape itself, so only a primitive that moved between lists
  // needs the call here.
  if (!moves)
    JoinChains(record);
  else if (IsPrimitive(record))
    ShapeChanged(static_cast<PrimitiveHeader*>(record));
  return true;
}

void AdoptList(ListHead& list, Record* first) {
  Record* old = list.First;
  // The list without its head, or with one new record before it, is handled as a single step,
  // which spares a walk over the whole list.
  if (old && old->Place == &list && old->Next == first && (!first || first->Prev == old)) return Unlink(old);
  if (first && !first->Place && first->Next == old) {
    LinkAtHead(list, first);
    return;
  }
  // The caller may have relinked the old records, so the walk stops at the first that is not on
  // this list.
  for (Record* record = old; record && record->Place == &list; record = record->Next) {
    LeaveChains(record);
    record->Place = nullptr;
  }
  Record* previous = nullptr;
  // Only Next needs to be right in the list that is given; Prev and Place are set here.
  for (Record* record = first; record; record = record->Next) {
    record->Prev = previous;
    record->Place = &list;
    JoinChains(record);
    previous = record;
  }
  // Numbered from the tail, as if the records had been linked at the head one by one: after serial
  // 10, three records get 13, 12 and 11 from the head on.
  for (Record* record = previous; record; record = record->Prev) record->Serial = ++serials;
  list.First = first;
}

}  // namespace kdx
