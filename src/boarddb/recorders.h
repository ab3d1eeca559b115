// recorders.h: how commands write the history. Each recorder appends to the open undo group when the new value differs
// from the old one, and does nothing for no record.
#pragma once

#include <string_view>

#include "boarddb/placement.h"  // RecordPlacement
#include "boarddb/undo.h"

namespace kdx {

void RecordCreated(RecordKind kind, Record* primitive);
void RecordDeleted(RecordKind kind, Record* primitive);
void RecordSelected(RecordKind kind, Record* primitive);  // a component with its texts and own primitives
void RecordDeselected(RecordKind kind, Record* primitive);
void RecordSelectionChange(RecordKind kind, Record* primitive, bool newSelected, bool oldSelected);
void RecordXEndsSwapped(RecordKind kind, Record* primitive);  // of a connection its nodes
void RecordYEndsSwapped(RecordKind kind, Record* primitive);

// Whole objects, or one end of a track or fill.
void RecordMove(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY);
void RecordMoveFirstPoint(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY);
void RecordMoveSecondPoint(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY);

// A turn of a pad or text about its own position. For any other turn record the placement. Quarter turns of a component
// about its reference point come back this way, too, but angles that were 0 may then read 360.
void RecordRotation(RecordKind kind, Record* primitive, Real newAngle, Real oldAngle, bool newMirror, bool oldMirror);
void RecordAngleChange(RecordKind kind, Record* primitive, Real newAngle, Real oldAngle);  // the field of a component
void RecordStartAngleChange(RecordKind kind, Record* primitive, Real newAngle, Real oldAngle);
void RecordEndAngleChange(RecordKind kind, Record* primitive, Real newAngle, Real oldAngle);

// Fields. Where a comment names kinds, the recorder serves only those.
using FieldRecorder = void(RecordKind kind, Record* primitive, int newValue, int oldValue);
FieldRecorder RecordSizeChange;   // via diameter, text height, arc radius, a net's via size
FieldRecorder RecordWidthChange;  // track, text line, arc, a net's track width
FieldRecorder RecordTopSizeXChange;
FieldRecorder RecordTopSizeYChange;
FieldRecorder RecordFontChange;
FieldRecorder RecordMidSizeXChange;
FieldRecorder RecordMidSizeYChange;
FieldRecorder RecordBottomSizeXChange;
FieldRecorder RecordBottomSizeYChange;
FieldRecorder RecordLayerChange;     // of a net its plane layer; of a part turned over record the placement
FieldRecorder RecordHoleSizeChange;  // pad, via
FieldRecorder RecordPriorityChange;  // net
FieldRecorder RecordTopologyChange;  // net
FieldRecorder RecordTopShapeChange;
FieldRecorder RecordMidShapeChange;
FieldRecorder RecordBottomShapeChange;
FieldRecorder RecordPlaneConnectionChange;      // pad
FieldRecorder RecordPlaneStyleChange;           // net
FieldRecorder RecordSolderMaskExpansionChange;  // pad, via
FieldRecorder RecordPasteMaskExpansionChange;
FieldRecorder RecordPlaneClearanceChange;  // pad, via
FieldRecorder RecordNetColourChange;
FieldRecorder RecordReliefConductorWidthChange;
FieldRecorder RecordReliefAirGapChange;
FieldRecorder RecordReliefEntriesChange;
FieldRecorder RecordNetClassChange;
void RecordDrillPairChange(Via* via, int newPair, int oldPair);

void RecordShowCommentChange(Component* component, bool newShown, bool oldShown);
void RecordShowDesignatorChange(Component* component, bool newShown, bool oldShown);
void RecordLockChange(PrimitiveHeader* primitive, bool newUnlocked, bool oldUnlocked);
void RecordPrimitivesLockChange(Component* component, bool newLocked, bool oldLocked);
void RecordRoutedChange(Connection* connection, bool newRouted, bool oldRouted);  // before the change

void RecordNodeComponentChange(RecordKind kind, NetNode* node, Component* newComponent, Component* oldComponent);
void RecordNodePadChange(RecordKind kind, NetNode* node, Pad* newPad, Pad* oldPad);
void RecordNetChange(RecordKind kind, PrimitiveHeader* primitive, Net* newNet, Net* oldNet);
// The connection that a track, via or arc was routed for.
void RecordCopperConnectionChange(RoutedPrimitive* copper, Connection* newConnection, Connection* oldConnection);
// An end of a connection, or the start and end node of a net.
void RecordConnectionNodeChange(RecordKind kind, Record* connection, NetNode* newNode, NetNode* oldNode, bool endA);

// The name of a pad or net, the pattern of a component, or a text. `text` is the one that the primitive does not hold
// once the command is done.
void RecordTextChange(RecordKind kind, Record* primitive, std::string_view text);

// An end of a connection that was moved to `node`, which is on the proxy pad.
void RecordConnectionEndLinked(Connection* connection, NetNode* node, Pad* proxyPad, bool endA);
// MoveConnectionEndTo, recorded.
void MoveConnectionEndRecorded(Length x, Length y, int layer, Connection* connection, bool endA);
// The end goes back to the node that the proxy pad stands for: takes proxy pad and node off the board.
void RecordConnectionEndRestored(Connection* connection, NetNode* node, Pad* proxyPad, bool endA);

void SetErrorMarkRecorded(RecordKind kind, PrimitiveHeader* primitive);
void ClearErrorMarkRecorded(RecordKind kind, PrimitiveHeader* primitive);

// Added to the board, and recorded with the order that adding gave to the ends.
void AddTrackRecorded(Track* track);
void AddFillRecorded(Fill* fill);
void AddArcRecorded(Arc* arc);
void AddViaRecorded(Via* via);
void AddPadRecorded(Pad* pad);
void AddStringRecorded(TextString* string);
void AddComponentRecorded(Component* component);
void AddPolygonRecorded(Polygon* polygon);
// Filed again after one end was moved and that was recorded.
void ReaddTrackRecorded(Track* track);
void ReaddFillRecorded(Fill* fill);

// The routed state of a connection, and whether a change shows it or hides it: recorded while `UndoRecordingOn` is set.
void SetConnectionRouted(Connection* connection, int routedBy);
void ClearConnectionRouted(Connection* connection);
void SetConnectionShown(Connection* connection, bool shown);
void RestoreConnectionEnds(Connection* connection);  // records always

}  // namespace kdx
