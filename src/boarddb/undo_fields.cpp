// undo_fields.cpp: what recorded changes do to the fields of records.
#include "boarddb/undo_fields.h"

#include <utility>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/net_names.h"
#include "boarddb/polygon.h"
#include "boarddb/slots.h"

namespace kdx {

namespace {

// The sum is formed in 64 bits, so it can't overflow before `ToLength` makes a `Length` of it.
void Shift(Length& x, Length& y, Length dx, Length dy) {
  x = ToLength(std::int64_t{x} + dx);
  y = ToLength(std::int64_t{y} + dy);
}

}  // namespace

// These overloads bring what depends on a field in line after it was set: here the arcs of a
// polygon take over its layer. Other kinds that come here need nothing.
void FollowFields(PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Polygon) SetPolygonArcsLayer(static_cast<Polygon*>(primitive), primitive->Layer);
}
void FollowFields(TextString* text) { UpdateStringBox(text); }
void FollowFields(Arc* arc) { NormalizeArcAngles(arc); }

// Moves one end and leaves the other, for tracks, fills and the boxes of strings; other kinds stay
// as they are. Shifting by the negated difference takes it back.
void ShiftFirstPoint(Record* record, Length dx, Length dy) {
  if (record->Kind == RecordKind::Track)
    Shift(static_cast<Track*>(record)->X1, static_cast<Track*>(record)->Y1, dx, dy);
  if (record->Kind == RecordKind::Fill) Shift(static_cast<Fill*>(record)->X1, static_cast<Fill*>(record)->Y1, dx, dy);
  // The cast comes before the check of the kind, but the pointer is used only when the check
  // holds.
  if (auto* text = static_cast<TextString*>(record); record->Kind == RecordKind::String)
    Shift(text->BoxX1, text->BoxY1, dx, dy);
}

void ShiftSecondPoint(Record* record, Length dx, Length dy) {
  if (record->Kind == RecordKind::Track)
    Shift(static_cast<Track*>(record)->X2, static_cast<Track*>(record)->Y2, dx, dy);
  if (record->Kind == RecordKind::Fill) Shift(static_cast<Fill*>(record)->X2, static_cast<Fill*>(record)->Y2, dx, dy);
  if (auto* text = static_cast<TextString*>(record); record->Kind == RecordKind::String)
    Shift(text->BoxX2, text->BoxY2, dx, dy);
}

// Swaps one axis only. A track from (10, 20) to (30, 40) becomes (30, 20) to (10, 40) for X, and a
// second call restores it.
void SwapRecordEnds(Record* record, bool x) {
  if (auto* track = static_cast<Track*>(record); record->Kind == RecordKind::Track)
    x ? std::swap(track->X1, track->X2) : std::swap(track->Y1, track->Y2);
  if (auto* fill = static_cast<Fill*>(record); record->Kind == RecordKind::Fill)
    x ? std::swap(fill->X1, fill->X2) : std::swap(fill->Y1, fill->Y2);
  if (auto* text = static_cast<TextString*>(record); record->Kind == RecordKind::String)
    x ? std::swap(text->BoxX1, text->BoxX2) : std::swap(text->BoxY1, text->BoxY2);
  // A connection swaps its nodes in place of coordinates. It does so for X alone, or recording
  // both axes would swap them back.
  if (record->Kind == RecordKind::Connection && x) SwapConnectionNodes(static_cast<Connection*>(record));
}

// Afterwards `text` holds what the record had, ready for the next replay. The logs below rely on
// this too: after the swap `text` is the old value and the record's field the new one.
void ExchangeRecordText(Record* record, std::string& text) {
  if (record->Kind == RecordKind::Pad) std::swap(static_cast<Pad*>(record)->Name, text);
  if (record->Kind == RecordKind::Net) {
    std::string& name = static_cast<Net*>(record)->Name;
    {
      // Has to live around the swap, and its block ends before the log is told of the new name.
      const NetRenaming renaming(static_cast<Net*>(record));
      std::swap(name, text);
    }
    if (boardSlots.EcoLogRenameNet) boardSlots.EcoLogRenameNet(text, name);
  }
  if (auto* part = static_cast<Component*>(record); record->Kind == RecordKind::Component) {
    std::swap(part->Pattern, text);
    if (boardSlots.EcoLogChangePart) boardSlots.EcoLogChangePart(GetComponentDesignatorText(part), text, part->Pattern);
  }
  if (record->Kind != RecordKind::String) return;
  auto* const string = static_cast<TextString*>(record);
  std::swap(string->Text, text);
  // The box depends on the text, so it is worked out after the swap.
  UpdateStringBox(string);
  // Only the designator names the component; another string of it changes without a log entry.
  if (string->Owner && string->Owner->Designator == string && boardSlots.EcoLogRenamePart)
    boardSlots.EcoLogRenamePart(text, string->Text);
}

void ExchangeRoutedState(UndoRecord& record) {
  // Only these three flags are exchanged, and the connection's other flags stay as they are now.
  // The record takes all the present flags, which does no harm, as the next exchange masks them
  // again.
  constexpr int kept = RoutedFlag | RippedUpFlag | ShownFlag;
  auto* connection = static_cast<Connection*>(record.Primitive);
  const int now = connection->Flags;
  connection->Flags = static_cast<std::uint8_t>((now & ~kept) | (record.Routed.Flags & kept));
  record.Routed.Flags = static_cast<std::uint8_t>(now);
  std::swap(connection->RoutedBy, record.Routed.RoutedBy);
}

// Sets one reference to the value that the caller chose for its direction. The node kinds serve
// three sorts of records, so the record's own kind must be looked at before the value is cast.
void SetRecordReference(UndoOp op, Record* record, Record* value) {
  switch (op) {
    case UndoOp::NodeComponentChanged:
      return SetNodeComponent(static_cast<NetNode*>(record), static_cast<Component*>(value));
    case UndoOp::NodePadChanged: return SetNodePad(static_cast<NetNode*>(record), static_cast<Pad*>(value));
    case UndoOp::NetChanged: return SetNet(static_cast<PrimitiveHeader*>(record), static_cast<Net*>(value));
    case UndoOp::NodeAChanged:
    case UndoOp::NodeBChanged: {
      // Copper has a single reference, to its connection, so A and B mean the same for it.
      if (record->Kind <= RecordKind::Arc)
        return SetCopperConnection(static_cast<RoutedPrimitive*>(record), static_cast<Connection*>(value));
      // For nets A is the start node and B the end node.
      const bool first = op == UndoOp::NodeAChanged;
      auto* node = static_cast<NetNode*>(value);
      if (record->Kind == RecordKind::Net) {
        auto* net = static_cast<Net*>(record);
        first ? SetNetStartNode(net, node) : SetNetEndNode(net, node);
      } else {
        auto* connection = static_cast<Connection*>(record);
        first ? SetConnectionNodeA(connection, node) : SetConnectionNodeB(connection, node);
      }
      return;
    }
    default: return;
  }
}

}  // namespace kdx
