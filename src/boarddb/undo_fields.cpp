// undo_fields.cpp: what recorded changes do to the fields of records.
#include "boarddb/undo_fields.h"

#include <utility>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/net_names.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "geometry/angles.h"

namespace kdx {

namespace {

struct FieldRule {
  UndoOp op;
  RecordKind kind;
  void (*add)(Record*, int difference);
};

template <typename Kind, auto field>
void Add(Record* record, int difference) {
  auto& value = static_cast<Kind*>(record)->*field;
  value = static_cast<std::remove_reference_t<decltype(value)>>(static_cast<unsigned>(value) + difference);
}

template <auto field>
void AddToText(Record* record, int difference) {
  Add<TextString, field>(record, difference);
  UpdateStringBox(static_cast<TextString*>(record));
}

void AddToArcRadius(Record* record, int difference) {
  Add<Arc, &Arc::Radius>(record, difference);
  NormalizeArcAngles(static_cast<Arc*>(record));
}

void AddToPolygonLayer(Record* record, int difference) {
  auto* polygon = static_cast<Polygon*>(record);
  Add<PrimitiveHeader, &PrimitiveHeader::Layer>(polygon, difference);
  SetPolygonArcsLayer(polygon, polygon->Layer);
}

void FlipComponent(Record* record, int) { FlipComponentAboutCenter(static_cast<Component*>(record)); }

constexpr auto AddToLayer = Add<PrimitiveHeader, &PrimitiveHeader::Layer>;

constexpr FieldRule fieldRules[] = {
    {UndoOp::SizeChanged, RecordKind::Arc, AddToArcRadius},
    {UndoOp::SizeChanged, RecordKind::Via, Add<Via, &Via::Diameter>},
    {UndoOp::SizeChanged, RecordKind::String, AddToText<&TextString::Height>},
    {UndoOp::SizeChanged, RecordKind::Net, Add<Net, &Net::ViaSize>},
    {UndoOp::WidthChanged, RecordKind::Track, Add<Track, &Track::Width>},
    {UndoOp::WidthChanged, RecordKind::Via, Add<Via, &Via::Diameter>},
    {UndoOp::WidthChanged, RecordKind::String, AddToText<&TextString::LineWidth>},
    {UndoOp::WidthChanged, RecordKind::Arc, Add<Arc, &Arc::Width>},
    {UndoOp::WidthChanged, RecordKind::Net, Add<Net, &Net::TrackWidth>},
    {UndoOp::TopSizeXChanged, RecordKind::Pad, Add<Pad, &Pad::TopSizeX>},
    {UndoOp::TopSizeYChanged, RecordKind::Pad, Add<Pad, &Pad::TopSizeY>},
    {UndoOp::TopSizeYChanged, RecordKind::String, AddToText<&TextString::Font>},
    {UndoOp::MidSizeXChanged, RecordKind::Pad, Add<Pad, &Pad::MidSizeX>},
    {UndoOp::MidSizeYChanged, RecordKind::Pad, Add<Pad, &Pad::MidSizeY>},
    {UndoOp::BottomSizeXChanged, RecordKind::Pad, Add<Pad, &Pad::BottomSizeX>},
    {UndoOp::BottomSizeYChanged, RecordKind::Pad, Add<Pad, &Pad::BottomSizeY>},
    {UndoOp::LayerChanged, RecordKind::Pad, AddToLayer},
    {UndoOp::LayerChanged, RecordKind::Track, AddToLayer},
    {UndoOp::LayerChanged, RecordKind::String, AddToLayer},
    {UndoOp::LayerChanged, RecordKind::Fill, AddToLayer},
    {UndoOp::LayerChanged, RecordKind::Arc, AddToLayer},
    {UndoOp::LayerChanged, RecordKind::Polygon, AddToPolygonLayer},
    {UndoOp::LayerChanged, RecordKind::Via, Add<Via, &Via::DrillPair>},
    {UndoOp::LayerChanged, RecordKind::Component, FlipComponent},
    {UndoOp::LayerChanged, RecordKind::Net, Add<Net, &Net::PlaneLayer>},
    {UndoOp::HoleSizeChanged, RecordKind::Pad, Add<Pad, &Pad::HoleSize>},
    {UndoOp::HoleSizeChanged, RecordKind::Via, Add<Via, &Via::HoleSize>},
    {UndoOp::HoleSizeChanged, RecordKind::Net, Add<Net, &Net::Priority>},
    {UndoOp::TopologyChanged, RecordKind::Via, Add<Via, &Via::HoleSize>},
    {UndoOp::TopologyChanged, RecordKind::Net, Add<Net, &Net::Topology>},
    {UndoOp::TopShapeChanged, RecordKind::Pad, Add<Pad, &Pad::TopShape>},
    {UndoOp::MidShapeChanged, RecordKind::Pad, Add<Pad, &Pad::MidShape>},
    {UndoOp::BottomShapeChanged, RecordKind::Pad, Add<Pad, &Pad::BottomShape>},
    {UndoOp::PlaneConnectionChanged, RecordKind::Pad, Add<Pad, &Pad::PlaneConnection>},
    {UndoOp::PlaneConnectionChanged, RecordKind::Net, Add<Net, &Net::PlaneStyle>},
    {UndoOp::SolderMaskExpansionChanged, RecordKind::Pad, Add<Pad, &Pad::SolderMaskExpansion>},
    {UndoOp::SolderMaskExpansionChanged, RecordKind::Via, Add<Via, &Via::SolderMaskExpansion>},
    {UndoOp::PasteMaskExpansionChanged, RecordKind::Pad, Add<Pad, &Pad::PasteMaskExpansion>},
    {UndoOp::PlaneClearanceChanged, RecordKind::Pad, Add<Pad, &Pad::PlaneClearance>},
    {UndoOp::PlaneClearanceChanged, RecordKind::Via, Add<Via, &Via::PlaneClearance>},
    {UndoOp::PlaneClearanceChanged, RecordKind::Net, Add<Net, &Net::Colour>},
    {UndoOp::ReliefConductorWidthChanged, RecordKind::Pad, Add<Pad, &Pad::ReliefConductorWidth>},
    {UndoOp::ReliefAirGapChanged, RecordKind::Pad, Add<Pad, &Pad::ReliefAirGap>},
    {UndoOp::ReliefEntriesChanged, RecordKind::Pad, Add<Pad, &Pad::ReliefEntries>},
    {UndoOp::ReliefEntriesChanged, RecordKind::Net, Add<Net, &Net::Class>},
};

void Shift(Length& x, Length& y, Length dx, Length dy) {
  x = ToLength(std::int64_t{x} + dx);
  y = ToLength(std::int64_t{y} + dy);
}

// A field that holds `from` gets exactly `to`; another value is turned by the difference.
Real ChangedAngle(Real angle, Real from, Real to) {
  return angle == from || angle == NormaliseAngle(from) ? to : NormaliseAngle(angle + to - from);
}

void AddToField(UndoOp op, Record* record, int difference) {
  for (const FieldRule& rule : fieldRules)
    if (rule.op == op && rule.kind == record->Kind) return rule.add(record, difference);
}

void ShiftFirstPoint(Record* record, Length dx, Length dy) {
  if (record->Kind == RecordKind::Track)
    Shift(static_cast<Track*>(record)->X1, static_cast<Track*>(record)->Y1, dx, dy);
  if (record->Kind == RecordKind::Fill) Shift(static_cast<Fill*>(record)->X1, static_cast<Fill*>(record)->Y1, dx, dy);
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

void SwapRecordEnds(Record* record, bool x) {
  if (auto* track = static_cast<Track*>(record); record->Kind == RecordKind::Track)
    x ? std::swap(track->X1, track->X2) : std::swap(track->Y1, track->Y2);
  if (auto* fill = static_cast<Fill*>(record); record->Kind == RecordKind::Fill)
    x ? std::swap(fill->X1, fill->X2) : std::swap(fill->Y1, fill->Y2);
  if (auto* text = static_cast<TextString*>(record); record->Kind == RecordKind::String)
    x ? std::swap(text->BoxX1, text->BoxX2) : std::swap(text->BoxY1, text->BoxY2);
  if (record->Kind == RecordKind::Connection && x) SwapConnectionNodes(static_cast<Connection*>(record));
}

void TurnRecord(Record* record, Real from, Real to, bool mirror, bool takeBack) {
  if (auto* pad = static_cast<Pad*>(record); record->Kind == RecordKind::Pad) {
    SetPadRotation(pad, ChangedAngle(pad->Rotation, from, to));
  } else if (auto* text = static_cast<TextString*>(record); record->Kind == RecordKind::String) {
    text->Rotation = ChangedAngle(text->Rotation, from, to);
    if (mirror) text->Mirrored = !text->Mirrored;
    UpdateStringBox(text);
  } else {
    if (auto* part = static_cast<Component*>(record); record->Kind == RecordKind::Component)
      SetTransformCenter(part->X, part->Y);
    else if (auto* arc = static_cast<Arc*>(record); record->Kind == RecordKind::Arc)
      SetTransformCenter(arc->X, arc->Y);
    else if (auto* track = static_cast<Track*>(record); record->Kind == RecordKind::Track)
      SetTransformCenter(track->X1, track->Y1);
    else
      return;
    SetTransformOffset(0, 0);
    SetTransformRotation(to - from, mirror);
    SetTransformOrder(takeBack);
    TransformRecord(record);
    SetTransformOrder(false);
  }
}

void ChangeRecordAngle(Record* record, Real from, Real to, bool endAngle) {
  if (auto* arc = static_cast<Arc*>(record); record->Kind == RecordKind::Arc) {
    Real& angle = endAngle ? arc->EndAngle : arc->StartAngle;
    angle = ChangedAngle(angle, from, to);
    NormalizeArcAngles(arc);
  } else if (auto* part = static_cast<Component*>(record); record->Kind == RecordKind::Component && !endAngle) {
    part->Rotation = ChangedAngle(part->Rotation, from, to);
  }
}

// Differences wrap around.
Length Negative(Length difference) { return static_cast<Length>(0u - static_cast<std::uint32_t>(difference)); }

}  // namespace

void ChangeShape(const UndoRecord& change, Record* record, bool takeBack) {
  const auto angles = [&] {
    return takeBack ? std::pair(change.Angle.New, change.Angle.Old) : std::pair(change.Angle.Old, change.Angle.New);
  };
  const auto dx = [&] { return takeBack ? Negative(change.Delta.X) : change.Delta.X; };
  const auto dy = [&] { return takeBack ? Negative(change.Delta.Y) : change.Delta.Y; };
  switch (change.Op) {
    case UndoOp::Moved:
      SetTransformOffset(dx(), dy());
      SetTransformRotation(0, false);
      return TransformRecord(record);
    case UndoOp::FirstPointMoved: return ShiftFirstPoint(record, dx(), dy());
    case UndoOp::SecondPointMoved: return ShiftSecondPoint(record, dx(), dy());
    case UndoOp::Rotated: return TurnRecord(record, angles().first, angles().second, change.Flag, takeBack);
    case UndoOp::AngleChanged:
    case UndoOp::EndAngleChanged:
      return ChangeRecordAngle(record, angles().first, angles().second, change.Op == UndoOp::EndAngleChanged);
    case UndoOp::XEndsSwapped:
    case UndoOp::YEndsSwapped: return SwapRecordEnds(record, change.Op == UndoOp::XEndsSwapped);
    default: return AddToField(change.Op, record, dx());
  }
}

void ExchangeRecordText(Record* record, std::string& text) {
  if (record->Kind == RecordKind::Pad) std::swap(static_cast<Pad*>(record)->Name, text);
  if (record->Kind == RecordKind::Net) {
    std::string& name = static_cast<Net*>(record)->Name;
    {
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
  UpdateStringBox(string);
  if (string->Owner && string->Owner->Designator == string && boardSlots.EcoLogRenamePart)
    boardSlots.EcoLogRenamePart(text, string->Text);
}

void ExchangeRoutedState(UndoRecord& record) {
  constexpr int kept = RoutedFlag | RippedUpFlag | ShownFlag;
  auto* connection = static_cast<Connection*>(record.Primitive);
  const int now = connection->Flags;
  connection->Flags = static_cast<std::uint8_t>((now & ~kept) | (record.Routed.Flags & kept));
  record.Routed.Flags = static_cast<std::uint8_t>(now);
  std::swap(connection->RoutedBy, record.Routed.RoutedBy);
  if (Net* const net = GetConnectionNet(connection)) net->RoutesKnown = false;  // as its file had it, perhaps
}

void SetRecordReference(UndoOp op, Record* record, Record* value) {
  switch (op) {
    case UndoOp::NodeComponentChanged:
      return SetNodeComponent(static_cast<NetNode*>(record), static_cast<Component*>(value));
    case UndoOp::NodePadChanged: return SetNodePad(static_cast<NetNode*>(record), static_cast<Pad*>(value));
    case UndoOp::NetChanged: return SetNet(static_cast<PrimitiveHeader*>(record), static_cast<Net*>(value));
    case UndoOp::NodeAChanged:
    case UndoOp::NodeBChanged: {
      if (record->Kind <= RecordKind::Arc)
        return SetCopperConnection(static_cast<RoutedPrimitive*>(record), static_cast<Connection*>(value));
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
