// recorders.cpp: how commands write the history.
#include "boarddb/recorders.h"

#include <new>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/kept_marks.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/undo_changes.h"
#include "boarddb/walks.h"
#include "common/progress.h"

namespace kdx {

namespace {

void RecordOp(RecordKind kind, UndoOp op, Record* primitive) {
  if (primitive) AppendUndoRecord(UndoRecord(kind, op, primitive));
}

void RecordDelta(RecordKind kind, UndoOp op, Record* primitive, Length dx, Length dy = 0) {
  if (!primitive || (dx == 0 && dy == 0)) return;
  UndoRecord record(kind, op, primitive);
  record.Delta = {dx, dy};
  AppendUndoRecord(record);
}

void RecordReference(RecordKind kind, UndoOp op, Record* primitive, Record* newValue, Record* oldValue) {
  if (!primitive || newValue == oldValue) return;
  UndoRecord record(kind, op, primitive);
  // New value first, old value second. RecordConnectionEnd fills the same pair with a node and its
  // proxy pad instead.
  record.Reference = {newValue, oldValue};
  AppendUndoRecord(record);
}

// Differences wrap around, so that adding them always leads to the other value.
Length Difference(Length newValue, Length oldValue) {
  // Unsigned subtraction avoids signed overflow: from 2147483647 to -2147483648 the difference is
  // 1, and adding 1 with the same wrap leads to the new value.
  return static_cast<Length>(static_cast<std::uint32_t>(newValue) - static_cast<std::uint32_t>(oldValue));
}

void RecordConnectionEnd(UndoOp op, Connection* connection, NetNode* node, Pad* proxyPad, bool endA) {
  UndoRecord record(RecordKind::ConnectionEnd, op, connection);
  record.Reference = {node, proxyPad};
  record.EndA = endA;
  AppendUndoRecord(record);
}

void RestoreProxyEnd(Connection* connection, NetNode* node, bool endA) {
  Pad* pad = node ? node->Pad : nullptr;
  if (IsProxyPad(pad)) RecordConnectionEndRestored(connection, node, pad, endA);
}

void RestoreProxyEnds(Connection* connection) {
  RestoreProxyEnd(connection, GetConnectionNodeA(connection), true);
  RestoreProxyEnd(connection, GetConnectionNodeB(connection), false);
}

// Adding puts the ends in order, and undo must know.
template <typename Primitive>
void PlaceRecorded(Primitive* primitive, RecordKind kind, void (*place)(Primitive*)) {
  // Kept from before, since place may exchange the ends. Each axis is judged alone: if X1 was 50
  // and is 20 afterwards while Y1 stays, only an X swap is recorded.
  const Length x = primitive->X1, y = primitive->Y1;
  place(primitive);
  if (primitive->X1 != x) RecordXEndsSwapped(kind, primitive);
  if (primitive->Y1 != y) RecordYEndsSwapped(kind, primitive);
}

// Members follow their component, back as well. Those that already were as it becomes are to be so again afterwards.
void RecordSelection(RecordKind kind, Record* primitive, bool select) {
  const UndoOp op = select ? UndoOp::Selected : UndoOp::Deselected;
  const UndoOp opposite = select ? UndoOp::Deselected : UndoOp::Selected;
  auto* component = static_cast<Component*>(primitive);
  // Must run before the selection changes, since it compares the present state. Selecting an
  // unselected component with one selected member writes Deselected for that member, then Selected
  // for the component; undoing the second deselects all members, and undoing the first selects
  // that one again.
  if (component && component->Kind == RecordKind::Component && IsPrimitiveSelected(component) != select) {
    ForEachMember(component, [&](PrimitiveHeader* member) {
      if (IsPrimitiveSelected(member) == select) RecordOp(member->Kind, opposite, member);
    });
  }
  RecordOp(kind, op, primitive);
}

// Before any of it changes.
void RecordConnectionState(Connection* connection) {
  UndoRecord record(RecordKind::Connection, UndoOp::RoutedChanged, connection);
  // Flags and RoutedBy are saved whole, so this one kind of record serves both routing changes and
  // SetConnectionShown.
  record.Routed = {connection->Flags, connection->RoutedBy};
  AppendUndoRecord(record);
}

}  // namespace

void RecordCreated(RecordKind kind, Record* primitive) { RecordOp(kind, UndoOp::Inserted, primitive); }
void RecordDeleted(RecordKind kind, Record* primitive) { RecordOp(kind, UndoOp::Removed, primitive); }
void RecordSelected(RecordKind kind, Record* primitive) { RecordSelection(kind, primitive, true); }
void RecordXEndsSwapped(RecordKind kind, Record* primitive) { RecordOp(kind, UndoOp::XEndsSwapped, primitive); }
void RecordYEndsSwapped(RecordKind kind, Record* primitive) { RecordOp(kind, UndoOp::YEndsSwapped, primitive); }

void RecordSelectionChange(RecordKind kind, Record* primitive, bool newSelected, bool oldSelected) {
  if (newSelected != oldSelected) RecordSelection(kind, primitive, newSelected);
}

void SetComponentSelected(Component* component, bool selected) {
  // If the component itself changes, one record for it covers the members, with the exceptions
  // that RecordSelection adds. If it already has the state, its members may still differ, and each
  // that does gets a record of its own.
  if (IsPrimitiveSelected(component) != selected)
    RecordSelectionChange(RecordKind::Component, component, selected, !selected);
  else
    ForEachMember(component, [selected](PrimitiveHeader* member) {
      RecordSelectionChange(member->Kind, member, selected, IsPrimitiveSelected(member));
    });
  selected ? SelectComponentWithMembers(component) : DeselectComponentWithMembers(component);
}

void RecordMove(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY) {
  RecordDelta(kind, UndoOp::Moved, primitive, Difference(newX, oldX), Difference(newY, oldY));
}
void RecordMoveFirstPoint(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY) {
  RecordDelta(kind, UndoOp::FirstPointMoved, primitive, Difference(newX, oldX), Difference(newY, oldY));
}
void RecordMoveSecondPoint(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY) {
  RecordDelta(kind, UndoOp::SecondPointMoved, primitive, Difference(newX, oldX), Difference(newY, oldY));
}

void RecordRotation(RecordKind kind, Record* primitive, Real newAngle, Real oldAngle, bool newMirror, bool oldMirror) {
  RecordFieldChange<&Pad::Rotation, &TextString::Rotation>(kind, primitive, newAngle, oldAngle);
  RecordFieldChange<&TextString::Mirrored>(kind, primitive, newMirror, oldMirror);
}

void AppendFieldChange(Record* record, FieldExchanger exchange, Real oldValue) {
  UndoRecord change(record->Kind, UndoOp::FieldChanged, record);
  change.Field = {exchange, oldValue};
  AppendUndoRecord(change);
}

void RecordDrillPairChange(Via* via, int newPair, int oldPair) {
  RecordLayerChange(RecordKind::Via, via, newPair, oldPair);
}

void RecordShowCommentChange(Component* component, bool newShown, bool oldShown) {
  RecordFieldChange<&Component::ShowComment>(RecordKind::Component, component, newShown, oldShown);
}
void RecordShowDesignatorChange(Component* component, bool newShown, bool oldShown) {
  RecordFieldChange<&Component::ShowDesignator>(RecordKind::Component, component, newShown, oldShown);
}
void RecordPrimitivesLockChange(Component* component, bool newLocked, bool oldLocked) {
  RecordFieldChange<&Component::PrimitivesLocked>(RecordKind::Component, component, newLocked, oldLocked);
}
void RecordLockChange(PrimitiveHeader* primitive, bool newUnlocked, bool oldUnlocked) {
  // The record holds no value, only that the lock flips, so it must not be written when nothing
  // changed: undoing it would then flip a lock that was never touched.
  if (newUnlocked != oldUnlocked) RecordOp(RecordKind::AnyPrimitive, UndoOp::LockToggled, primitive);
}

void RecordRoutedChange(Connection* connection, bool newRouted, bool oldRouted) {
  // The two flags only decide whether to record. What is stored is the connection's present state,
  // so call this before changing it.
  if (connection && newRouted != oldRouted) RecordConnectionState(connection);
}

void RecordNodeComponentChange(RecordKind kind, NetNode* node, Component* newComponent, Component* oldComponent) {
  RecordReference(kind, UndoOp::NodeComponentChanged, node, newComponent, oldComponent);
}
void RecordNodePadChange(RecordKind kind, NetNode* node, Pad* newPad, Pad* oldPad) {
  RecordReference(kind, UndoOp::NodePadChanged, node, newPad, oldPad);
}
void RecordNetChange(RecordKind kind, PrimitiveHeader* primitive, Net* newNet, Net* oldNet) {
  RecordReference(kind, UndoOp::NetChanged, primitive, newNet, oldNet);
}
void RecordCopperConnectionChange(RoutedPrimitive* copper, Connection* newConnection, Connection* oldConnection) {
  // Copper uses the operation for end A of a connection; the copper's own kind in the record tells
  // the two apart.
  if (copper) RecordReference(copper->Kind, UndoOp::NodeAChanged, copper, newConnection, oldConnection);
}
void RecordConnectionNodeChange(RecordKind kind, Record* connection, NetNode* newNode, NetNode* oldNode, bool endA) {
  RecordReference(kind, endA ? UndoOp::NodeAChanged : UndoOp::NodeBChanged, connection, newNode, oldNode);
}

void RecordTextChange(RecordKind kind, Record* primitive, std::string_view text) {
  if (!primitive) return;
  UndoRecord record(kind, UndoOp::TextChanged, primitive);
  try {
    // The text is copied, so the caller's view need not outlive the call. If the copy fails, that
    // is reported and no record is appended.
    record.Text = new std::string(text);
  } catch (const std::bad_alloc&) {
    return ReportOutOfMemory();
  }
  AppendUndoRecord(record);
}

void RecordConnectionEndLinked(Connection* connection, NetNode* node, Pad* proxyPad, bool endA) {
  if (connection && node && proxyPad) RecordConnectionEnd(UndoOp::Inserted, connection, node, proxyPad, endA);
}

void MoveConnectionEndRecorded(Length x, Length y, int layer, Connection* connection, bool endA) {
  // Looked up anew at each use, because MoveConnectionEndTo may give the end another node.
  const auto node = [&] { return endA ? GetConnectionNodeA(connection) : GetConnectionNodeB(connection); };
  Pad* const pad = GetNodePad(node());
  const bool wasOpen = IsProxyPad(pad);
  // A proxy pad that is already there is recorded as moved, and before the move, while it still
  // has its old place.
  if (wasOpen) {
    RecordMove(RecordKind::Pad, pad, x, pad->X, y, pad->Y);
    RecordLayerChange(RecordKind::Pad, pad, layer, pad->Layer);
  }
  MoveConnectionEndTo(x, y, layer, GetConnectionNet(connection), connection, endA);
  // An end that was not on a proxy pad and now is gets recorded as linked. This has to follow the
  // move, as only then are the node and pad to name known.
  if (!wasOpen && IsProxyPad(GetNodePad(node()))) RecordConnectionEndLinked(connection, node(), node()->Pad, endA);
}

void RecordConnectionEndRestored(Connection* connection, NetNode* node, Pad* proxyPad, bool endA) {
  if (!connection || !node || !proxyPad) return;
  // Link, pad and node are recorded in this order, so that the history read backwards brings back
  // the node, then the pad, then the link. Pad and node are still named after their removal, so
  // RemovePad and RemoveNode must leave their memory in place.
  RecordConnectionEnd(UndoOp::Removed, connection, node, proxyPad, endA);
  RemovePad(proxyPad);
  RecordDeleted(RecordKind::Pad, proxyPad);
  RemoveNode(node);
  RecordDeleted(RecordKind::Node, node);
}

void SetErrorMarkRecorded(RecordKind kind, PrimitiveHeader* primitive) {
  // A second mark leaves no record; otherwise undoing it would clear a mark that was there before.
  if (!primitive || IsPrimitiveInError(primitive)) return;
  SetPrimitiveErrorMark(primitive);
  RecordOp(kind, UndoOp::ErrorMarkSet, primitive);
}

void ClearErrorMarkRecorded(RecordKind kind, PrimitiveHeader* primitive) {
  if (!IsPrimitiveInError(primitive)) return;
  UndoRecord record(kind, UndoOp::ErrorMarkCleared, primitive);
  // Read before the next line clears the flag, so that the record still tells whether the mark was
  // a kept one.
  record.IsKept = TestFlag(primitive, KeptErrorFlag);
  ClearFlag(primitive, KeptErrorFlag);
  ClearPrimitiveErrorMark(primitive);
  AppendUndoRecord(record);
}

void RecordErrorMarkChange(PrimitiveHeader* primitive) {
  // Here the mark has already changed, and its present state chooses the operation; call this
  // after the change, unlike the selection recorders.
  const bool inError = IsPrimitiveInError(primitive);
  RecordOp(primitive->Kind, inError ? UndoOp::ErrorMarkSet : UndoOp::ErrorMarkCleared, primitive);
}

void ClearErrorMarkInStep(UndoGroup& replayed, PrimitiveHeader* primitive) {
  ClearPrimitiveErrorMark(primitive);
  // The record joins the step being replayed, not a new one. In a step that counts as done,
  // Cleared describes the cleared mark; in one that is undone, Set does, because an undone Set
  // also leaves no mark.
  const UndoOp op = replayed.Done ? UndoOp::ErrorMarkCleared : UndoOp::ErrorMarkSet;
  AppendUndoRecord(UndoRecord(primitive->Kind, op, primitive), &replayed);
}

void AddRecorded(Record* record) {
  if (!record) return;
  AddRecord(record);
  RecordCreated(record->Kind, record);
}

void RemoveRecorded(Record* record) {
  if (!record) return;
  RemoveRecord(record);
  RecordDeleted(record->Kind, record);
}

void AddTrackRecorded(Track* track) {
  if (!track) return;
  // Swapped ends enter the history before the creation. AddRecorded does not compare the ends, so
  // it will not do for tracks and fills.
  PlaceRecorded(track, RecordKind::Track, AddTrack);
  RecordCreated(RecordKind::Track, track);
}

void AddFillRecorded(Fill* fill) {
  if (!fill) return;
  PlaceRecorded(fill, RecordKind::Fill, AddFill);
  RecordCreated(RecordKind::Fill, fill);
}

void AddArcRecorded(Arc* arc) { AddRecorded(arc); }
void AddViaRecorded(Via* via) { AddRecorded(via); }
void AddPadRecorded(Pad* pad) { AddRecorded(pad); }
void AddStringRecorded(TextString* string) { AddRecorded(string); }
void AddPolygonRecorded(Polygon* polygon) { AddRecorded(polygon); }

void ReaddTrackRecorded(Track* track) {
  // Only swapped ends are recorded here, no creation; whatever else changed about the track is
  // left to the caller to record.
  if (track) PlaceRecorded(track, RecordKind::Track, ReaddTrack);
}

void ReaddFillRecorded(Fill* fill) {
  if (fill) PlaceRecorded(fill, RecordKind::Fill, ReaddFill);
}

void SetConnectionRouted(Connection* connection, int routedBy) {
  if (UndoRecordingOn && connection) {
    RestoreProxyEnds(connection);
    // Passed as the old routed state, so a change of routedBy alone is recorded too: routed by 1
    // and now by 2 gives false here, which differs from true.
    const bool sameState = IsConnectionRouted(connection) && GetConnectionRoutedBy(connection) == routedBy;
    RecordRoutedChange(connection, true, sameState);
  }
  MarkConnectionRouted(connection, routedBy);
}

void ClearConnectionRouted(Connection* connection) {
  // The same device for clearing: an unrouted connection whose RoutedBy is 3 still counts as
  // having state, so that number is saved first.
  const bool hasState = IsConnectionRouted(connection) || GetConnectionRoutedBy(connection) != 0;
  if (UndoRecordingOn) RecordRoutedChange(connection, false, hasState);
  MarkConnectionUnrouted(connection);
}

void SetConnectionShown(Connection* connection, bool shown) {
  if (!connection || IsConnectionShown(connection) == shown) return;
  if (UndoRecordingOn) RecordConnectionState(connection);
  SetConnectionFlag(connection, ShownFlag, shown);
}

void RestoreConnectionEnds(Connection* connection) {
  if (!connection) return;
  // Runs first, while the connection still names the proxy nodes that have to be recorded.
  RestoreProxyEnds(connection);
  ResolveProxyEnds(connection);
}

}  // namespace kdx
