// places.h: how records are linked: lists, and the chains beside them. For the board database itself.
#pragma once

#include "boarddb/chains.h"
#include "boarddb/fetch.h"
#include "boarddb/records.h"

namespace kdx {

// The place of records on a list that a caller holds. They are in no chain.
extern ListHead callerList;

// A record that is linked elsewhere is unlinked first. One that already heads the list stays: false.
bool LinkAtHead(ListHead& list, Record* record);
void Unlink(Record* record);
// Makes the records from `first` on the whole list.
void AdoptList(ListHead& list, Record* first);

// Whether the record is on the board or in a component, so that chains hold it.
inline bool IsOnList(const Record* record) { return record->Place && record->Place != &callerList; }

// Whether it is the designator or comment of its component: these are in no list.
inline bool IsOwnText(const PrimitiveHeader* primitive) {
  const Component* owner = primitive->Owner;
  return owner && (owner->Designator == primitive || owner->Comment == primitive);
}

// Changes what a record refers to and with it the chain that holds it.
template <typename T, typename V>
void SetReference(T* record, V* T::*field, V* value, ChainLink<T> T::*link, ChainHead<T> V::*chain) {
  if (!record || (record->*field == value && (record->*link).Here)) return;
  LeaveChain(record, link);
  record->*field = value;
  if (value && IsOnList(record)) JoinChain((value->*chain).First, record, link);
}

// The chain of those that are in the same net as the primitive, or in none.
PrimitiveHeader*& ChainOfNet(const PrimitiveHeader* primitive);

// The net that has the node in its list, whatever its pad names now.
Net* NetOfNode(const NetNode* node);

// Chains a record that came on the board to all that it refers to, and takes it out again.
void JoinChains(Record* record);
void LeaveChains(Record* record);
// Lets go of all that is chained to a record whose memory goes.
void ReleaseChains(Record* record);

}  // namespace kdx
