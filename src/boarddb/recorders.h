// recorders.h: how commands write the history. Each recorder appends to the open undo group when the new value differs
// from the old one, and does nothing for no record.
#pragma once

#include <string_view>

#include "boarddb/field_changes.h"
#include "boarddb/placement.h"  // RecordPlacement
#include "boarddb/undo.h"

namespace kdx {

void RecordCreated(RecordKind kind, Record* primitive);
void RecordDeleted(RecordKind kind, Record* primitive);
void RecordSelected(RecordKind kind, Record* primitive);  // a component with its texts and own primitives
void RecordSelectionChange(RecordKind kind, Record* primitive, bool newSelected, bool oldSelected);
void SetComponentSelected(Component* component, bool selected);  // with its members, recorded
void RecordXEndsSwapped(RecordKind kind, Record* primitive);     // of a connection its nodes
void RecordYEndsSwapped(RecordKind kind, Record* primitive);

// Whole objects, or one end of a track or fill.
void RecordMove(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY);
void RecordMoveFirstPoint(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY);
void RecordMoveSecondPoint(RecordKind kind, Record* primitive, Length newX, Length oldX, Length newY, Length oldY);

// A turn of a pad or text about its own position. For any other turn record the placement.
void RecordRotation(RecordKind kind, Record* primitive, Real newAngle, Real oldAngle, bool newMirror, bool oldMirror);

// Fields: which one, depends on the kind. For a field without a name here: RecordFieldChange<&Pad::…>.
using FieldRecorder = void (*)(RecordKind kind, Record* primitive, Real newValue, Real oldValue);
inline constexpr FieldRecorder RecordSizeChange =
    RecordFieldChange<&Via::Diameter, &TextString::Height, &Arc::Radius, &Net::ViaSize>;
inline constexpr FieldRecorder RecordWidthChange =
    RecordFieldChange<&Track::Width, &TextString::LineWidth, &Arc::Width, &Net::TrackWidth>;
inline constexpr FieldRecorder RecordAngleChange = RecordFieldChange<&Component::Rotation>;  // the field only
inline constexpr FieldRecorder RecordStartAngleChange = RecordFieldChange<&Arc::StartAngle>;
inline constexpr FieldRecorder RecordEndAngleChange = RecordFieldChange<&Arc::EndAngle>;
inline constexpr FieldRecorder RecordFontChange = RecordFieldChange<&TextString::Font>;
inline constexpr FieldRecorder RecordTopSizeXChange = RecordFieldChange<&Pad::TopSizeX>;
inline constexpr FieldRecorder RecordTopSizeYChange = RecordFieldChange<&Pad::TopSizeY>;
inline constexpr FieldRecorder RecordMidSizeXChange = RecordFieldChange<&Pad::MidSizeX>;
inline constexpr FieldRecorder RecordMidSizeYChange = RecordFieldChange<&Pad::MidSizeY>;
inline constexpr FieldRecorder RecordBottomSizeXChange = RecordFieldChange<&Pad::BottomSizeX>;
inline constexpr FieldRecorder RecordBottomSizeYChange = RecordFieldChange<&Pad::BottomSizeY>;
inline constexpr FieldRecorder RecordTopShapeChange = RecordFieldChange<&Pad::TopShape>;
inline constexpr FieldRecorder RecordMidShapeChange = RecordFieldChange<&Pad::MidShape>;
inline constexpr FieldRecorder RecordBottomShapeChange = RecordFieldChange<&Pad::BottomShape>;
inline constexpr FieldRecorder RecordHoleSizeChange = RecordFieldChange<&Pad::HoleSize, &Via::HoleSize>;
inline constexpr FieldRecorder RecordSolderMaskExpansionChange =
    RecordFieldChange<&Pad::SolderMaskExpansion, &Via::SolderMaskExpansion>;
inline constexpr FieldRecorder RecordPasteMaskExpansionChange = RecordFieldChange<&Pad::PasteMaskExpansion>;
inline constexpr FieldRecorder RecordPlaneClearanceChange =
    RecordFieldChange<&Pad::PlaneClearance, &Via::PlaneClearance>;
inline constexpr FieldRecorder RecordPlaneConnectionChange = RecordFieldChange<&Pad::PlaneConnection>;
inline constexpr FieldRecorder RecordReliefConductorWidthChange = RecordFieldChange<&Pad::ReliefConductorWidth>;
inline constexpr FieldRecorder RecordReliefAirGapChange = RecordFieldChange<&Pad::ReliefAirGap>;
inline constexpr FieldRecorder RecordReliefEntriesChange = RecordFieldChange<&Pad::ReliefEntries>;
// Of a component that was turned over record the placement.
inline constexpr FieldRecorder RecordLayerChange =
    RecordFieldChange<&Via::DrillPair, &Net::PlaneLayer, &PrimitiveHeader::Layer>;
inline constexpr FieldRecorder RecordPlaneStyleChange = RecordFieldChange<&Net::PlaneStyle>;
inline constexpr FieldRecorder RecordTopologyChange = RecordFieldChange<&Net::Topology>;
inline constexpr FieldRecorder RecordPriorityChange = RecordFieldChange<&Net::Priority>;
inline constexpr FieldRecorder RecordNetClassChange = RecordFieldChange<&Net::Class>;
inline constexpr FieldRecorder RecordNetColourChange = RecordFieldChange<&Net::Colour>;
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

// SetOrigin, recorded.
void MoveOriginRecorded(Length x, Length y);

// An end of a connection that was moved to `node`, which is on the proxy pad.
void RecordConnectionEndLinked(Connection* connection, NetNode* node, Pad* proxyPad, bool endA);
// MoveConnectionEndTo, recorded.
void MoveConnectionEndRecorded(Length x, Length y, int layer, Connection* connection, bool endA);
// The end goes back to the node that the proxy pad stands for: takes proxy pad and node off the board.
void RecordConnectionEndRestored(Connection* connection, NetNode* node, Pad* proxyPad, bool endA);

void SetErrorMarkRecorded(RecordKind kind, PrimitiveHeader* primitive);
void ClearErrorMarkRecorded(RecordKind kind, PrimitiveHeader* primitive);
void RecordErrorMarkChange(PrimitiveHeader* primitive);  // after the mark was set or cleared
// After Undo or Redo, for a mark that is not true any more: it comes back with the way back of that step.
void ClearErrorMarkInStep(UndoGroup& replayed, PrimitiveHeader* primitive);

// Onto the board and off it, by the kind that the record has.
void AddRecorded(Record* record);
void RemoveRecorded(Record* record);
// The same with the order that adding gives to the ends.
void AddTrackRecorded(Track* track);
void AddFillRecorded(Fill* fill);
void AddArcRecorded(Arc* arc);
void AddViaRecorded(Via* via);
void AddPadRecorded(Pad* pad);
void AddStringRecorded(TextString* string);
void AddPolygonRecorded(Polygon* polygon);
// Put in its place again after one end was moved and that was recorded.
void ReaddTrackRecorded(Track* track);
void ReaddFillRecorded(Fill* fill);

// The routed state of a connection, and whether a change shows it or hides it: recorded while `UndoRecordingOn` is set.
void SetConnectionRouted(Connection* connection, int routedBy);
void ClearConnectionRouted(Connection* connection);
void SetConnectionShown(Connection* connection, bool shown);
void RestoreConnectionEnds(Connection* connection);  // records always

}  // namespace kdx
