// random_editor.cpp: the commands that it knows.
#include "support/random_editor.h"

#include <gtest/gtest.h>

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/text_string.h"
#include "boarddb/track.h"
#include "boarddb/transform.h"
#include "boarddb/undo_changes.h"
#include "boarddb/via.h"
#include "geometry/angles.h"

namespace kdx {

// Makes random edits on the current board and returns their names, for tests of the undo history.
// Run picks a command from its table, opens an undo group and calls the command, perhaps with more
// commands in the same group. Most commands pick an object, do nothing if there is none, change it
// and record the new value beside the old one. Where the record follows the change, the old value
// comes from a copy made before. Route and TurnSelection instead switch UndoRecordingOn on around
// calls that change the board.
std::string RandomEditor::Run(bool first) {
  struct Command {
    const char* name;
    void (RandomEditor::*run)();
  };
  static const Command commands[] = {
      {"place copper", &RandomEditor::PlaceCopper},
      {"place a component", &RandomEditor::PlaceComponent},
      {"place a polygon", &RandomEditor::PlacePolygon},
      {"add a net", &RandomEditor::AddNetWithPads},
      {"delete", &RandomEditor::Delete},
      {"move", &RandomEditor::Move},
      {"drag an end", &RandomEditor::DragEnd},
      {"place a component elsewhere", &RandomEditor::ChangeComponentPlace},
      {"turn the selection", &RandomEditor::TurnSelection},
      {"select", &RandomEditor::Select},
      {"change sizes", &RandomEditor::ChangeSizes},
      {"change a pad", &RandomEditor::ChangePad},
      {"change the layer", &RandomEditor::ChangeLayer},
      {"change texts", &RandomEditor::ChangeText},
      {"change an arc", &RandomEditor::ChangeArc},
      {"turn a pad or text", &RandomEditor::TurnItem},
      {"change a net", &RandomEditor::ChangeNet},
      {"delete a net", &RandomEditor::DeleteNet},
      {"exchange pins", &RandomEditor::ExchangePins},
      {"route", &RandomEditor::Route},
      {"route a part", &RandomEditor::RoutePart},
      {"give copper a net", &RandomEditor::ChangeNetOfCopper},
      {"flags", &RandomEditor::ChangeFlags},
      {"work on the placement grid", &RandomEditor::MoveOnShiftedBoard},
  };
  // The first run draws from the first four entries only, those that put something on the board.
  // Their place at the head of the table therefore matters.
  const Command* command = &commands[Below(first ? 4 : std::size(commands))];
  std::string names = command->name;
  BeginUndoGroup(names);
  (this->*command->run)();
  // A step may hold several changes of one object. Turning the selection opens a step of its own.
  while (command->run != &RandomEditor::TurnSelection && Chance(first ? 0 : 30)) {
    command = &commands[Below(std::size(commands))];
    // Ends the group here, before the name is added, so the returned text lists only what ran.
    if (command->run == &RandomEditor::TurnSelection) break;
    names += std::string(", ") + command->name;
    (this->*command->run)();
  }
  return names;
}

void RandomEditor::PlaceCopper() {
  // Six independent draws, so one kind may come several times and another not at all.
  for (int i = 0; i < 6; ++i) {
    const Length x = Somewhere(), y = Somewhere();
    switch (Below(6)) {
      case 0: AddTrackRecorded(SomeTrack(x, y)); break;
      case 1: AddPadRecorded(SomePad(x, y)); break;
      case 2: AddArcRecorded(SomeArc(x, y)); break;
      case 3: AddStringRecorded(SomeText(x, y)); break;
      case 4: AddFillRecorded(SomeFill(x, y)); break;
      case 5: AddViaRecorded(SomeVia(x, y)); break;
    }
  }
}

void RandomEditor::PlaceComponent() {
  const Length x = Somewhere(), y = Somewhere();
  Component image;
  image.X = x;
  image.Y = y;
  image.Pattern = "DIP" + std::to_string(Below(40));
  image.Layer = TopLayer;
  // The part is put together off the board: its texts, pads and copper are attached first, and the
  // only history record is the one for the whole part at the end.
  Component* part = NewComponent(image);
  SetComponentDesignator(part, SomeText(x, y + Size()));
  SetComponentComment(part, SomeText(x, y - Size()));
  for (int i = 0; i < 3; ++i) AddOwnedPad(SomePad(x + Size(), y + i * Size()), part);
  if (Track* track = SomeTrack(x, y)) AddOwnedTrack(track, part);
  AddOwnedArc(SomeArc(x, y), part);
  AddOwnedFill(SomeFill(x, y), part);
  AddOwnedVia(SomeVia(x, y), part);
  AddOwnedString(SomeText(x, y), part);
  // Needs the members in place, as the box is to enclose them.
  ComputeComponentBox(part);
  AddRecorded(part);
}

void RandomEditor::PlacePolygon() {
  Polygon image;
  const Length x = Somewhere(), y = Somewhere();
  // Index of the last vertex, not a count: entries 0 to 4 are used, and entry 4 repeats entry 0 to
  // close the outline.
  image.LastVertex = 4;
  image.Vertices[0] = image.Vertices[4] = {x, y};
  image.Vertices[1] = {x + Size(), y};
  image.Vertices[2] = {x + Size(), y + Size()};
  image.Vertices[3] = {x, y + Size()};
  image.Layer = SomeLayer();
  Polygon* polygon = NewPolygon(image);
  polygon->CornerArcs[2] = SomeArc(x, y);
  // The angles are put in order before the box is computed, which comes last because it depends on
  // the vertices and the arc.
  NormalizeArcAngles(polygon->CornerArcs[2]);
  ComputePolygonBox(polygon);
  AddPolygonRecorded(polygon);
}

// The steps for deleting one object of any kind: the walk finds it, and the functions passed in
// take it off the board and free it. The kind must fit the type, since the history gets it
// separately.
template <typename T>
void RandomEditor::DeleteOne(void (*walk)(Procedure<T>), void (*remove)(T*), void (*free)(T*), RecordKind kind) {
  T* record = Pick(walk);
  if (!record) return;
  remove(record);
  // The box of the part is computed after the removal, so that it no longer counts the lost
  // member.
  if (record->Owner) ComputeComponentBox(record->Owner);
  RecordDeleted(kind, record);
  if (Chance(50)) free(record);
  if (Chance(20)) remove(record);
}

void RandomEditor::DeleteComponent() {
  Component* part = Pick(ForEachComponent);
  if (!part) return;
  // All ends are restored before any connection is tested, because RoutePart may have moved an end
  // to a proxy pad, away from the part it belongs to.
  ForEachConnection(RestoreConnectionEnds);
  ForEachConnection([&](Connection* connection) {
    if (!ConnectionTouchesComponent(connection, part)) return;
    RemoveConnection(connection);
    RecordDeleted(RecordKind::Connection, connection);
  });
  // Nodes go after the connections that hang on them, and the part goes last. Undo works backwards
  // and so has the part again before its nodes, and the nodes before their connections.
  ForEachNode([&](NetNode* node) {
    if (node->Component != part) return;
    RemoveNode(node);
    RecordDeleted(RecordKind::Node, node);
  });
  RemoveComponent(part);
  RecordDeleted(RecordKind::Component, part);
  if (Chance(50)) FreeComponent(part);
}

void RandomEditor::Delete() {
  // A free track is deleted in every call if there is one; the draw below adds one more deletion,
  // which may be a whole part.
  DeleteOne(ForEachTrack, RemoveTrack, FreeTrack, RecordKind::Track);
  switch (Below(7)) {
    case 0: return DeleteOne(ForEachVia, RemoveVia, FreeVia, RecordKind::Via);
    case 1: return DeleteOne(ForEachArc, RemoveArc, FreeArc, RecordKind::Arc);
    case 2: return DeleteOne(ForEachFill, RemoveFill, FreeFill, RecordKind::Fill);
    case 3: return DeleteOne(ForEachString, RemoveString, FreeString, RecordKind::String);
    case 4: return DeleteOne(ForEachPolygon, RemovePolygon, FreePolygon, RecordKind::Polygon);
    case 5: return DeleteOne(ForEachOwnedTrack, RemoveTrack, FreeTrack, RecordKind::Track);
    case 6: return DeleteComponent();
  }
}

void RandomEditor::Move() {
  // Steps of 10'000 from -4'000'000 to 4'990'000: a draw of 0 gives the lowest offset, 400 gives
  // no move at all. The same offset serves all objects of this call.
  const Length dx = Below(900) * 10'000 - 4'000'000, dy = Below(900) * 10'000 - 4'000'000;
  if (Pad* pad = Pick(ForEachPad)) {
    // Recorded before the pad changes, because the old place is read from the pad itself.
    RecordMove(RecordKind::Pad, pad, pad->X + dx, pad->X, pad->Y + dy, pad->Y);
    SetPadX(pad, pad->X + dx);
    SetPadY(pad, pad->Y + dy);
  }
  if (Via* via = Pick(ForEachVia)) {
    // The via leaves the board while its place changes and is added again afterwards, so that it
    // is never on the board under an outdated place.
    RemoveVia(via);
    SetViaX(via, via->X + dx);
    // Here the via has already moved, so the old X is found by subtraction: moved from 100 by 30
    // it stands at 130, and 130 - 30 gives 100. Y stays, and new and old are equal.
    RecordMove(RecordKind::Via, via, via->X, via->X - dx, via->Y, via->Y);
    AddVia(via);
  }
  if (Track* track = Pick(ForEachTrack)) {
    RemoveTrack(track);
    // The transform is shared state that TurnSelection also sets, so rotation and offset are both
    // given anew before use.
    SetTransformRotation(0, false);
    SetTransformOffset(dx, dy);
    TransformTrack(track);
    // For tracks the record holds the offset against 0, not two places as for pads and vias.
    RecordMove(RecordKind::Track, track, dx, 0, dy, 0);
    AddTrack(track);
  }
  if (Component* part = Pick(ForEachComponent)) {
    RecordMove(RecordKind::Component, part, part->X + dx, part->X, part->Y + dy, part->Y);
    MoveComponentTo(part, part->X + dx, part->Y + dy);
  }
  if (Polygon* polygon = Pick(ForEachPolygon)) {
    RecordMove(RecordKind::Polygon, polygon, dx, 0, dy, 0);
    // Set again, since the same lines for the track are skipped when there is no free track.
    SetTransformRotation(0, false);
    SetTransformOffset(dx, dy);
    TransformPolygon(polygon);
  }
}

void RandomEditor::DragEnd() {
  const Length x = Somewhere(), y = Somewhere();
  if (Track* track = Pick(ForEachTrack)) {
    RemoveTrack(track);
    // Copied before the ends change; the records below take their old values from it.
    const Track before = *track;
    const bool first = Chance(50), ontoOther = Chance(20);  // which takes the track off the board
    // With ontoOther both coordinates come from the opposite end: a track from 0,0 to 100,50 whose
    // first end is dragged shrinks to the point 100,50.
    first ? SetShapeField(track, &Track::X1, ontoOther ? track->X2 : x)
          : SetShapeField(track, &Track::X2, ontoOther ? track->X1 : x);
    first ? SetShapeField(track, &Track::Y1, ontoOther ? track->Y2 : y)
          : SetShapeField(track, &Track::Y2, ontoOther ? track->Y1 : y);
    // Both ends are recorded although only one was dragged. For the other one new and old are the
    // same.
    RecordMoveFirstPoint(RecordKind::Track, track, track->X1, before.X1, track->Y1, before.Y1);
    RecordMoveSecondPoint(RecordKind::Track, track, track->X2, before.X2, track->Y2, before.Y2);
    ReaddTrackRecorded(track);
  }
  if (Fill* fill = Pick(ForEachFill)) {
    // Unlike the track, the fill is recorded first, as its old corner is read from the fill and no
    // copy is made.
    RecordMoveSecondPoint(RecordKind::Fill, fill, x, fill->X2, y, fill->Y2);
    SetShapeField(fill, &Fill::X2, x);
    SetShapeField(fill, &Fill::Y2, y);
    ReaddFillRecorded(fill);
  }
}

void RandomEditor::ChangeComponentPlace() {
  Component* part = Pick(ForEachComponent);
  if (!part) return;
  // One copy of the placement covers the turn, the flip and the move that may follow, so the three
  // make a single record.
  Placement before = CopyPlacement(RecordKind::Component, part);
  RotateComponentBy(part, SomeAngle(), part->X, part->Y, Chance(30));
  if (Chance(50)) FlipComponentAboutCenter(part);
  if (Chance(50)) MoveComponentTo(part, Somewhere(), Somewhere());
  RecordPlacement(RecordKind::Component, part, std::move(before));
}

void RandomEditor::TurnSelection() {
  // RotateSelection takes no arguments: centre, offset and rotation must be set before the call.
  SetTransformCenter(Somewhere(), Somewhere());
  SetTransformOffset(Below(1000), Below(1000));
  SetTransformRotation(SomeAngle(), Chance(40));
  // No record is made by hand in this command, so recording has to be on during the call. It goes
  // off again at once, since the other commands record for themselves.
  UndoRecordingOn = true;
  RotateSelection();
  UndoRecordingOn = false;
}

// Turns the selection of about 40 in 100 objects of one kind into its opposite, and records each
// change with the new state first.
template <typename T>
void RandomEditor::SelectSome(void (*walk)(Procedure<T>), RecordKind kind) {
  walk([&](T* p) {
    if (!Chance(40)) return;
    const bool before = IsPrimitiveSelected(p);
    before ? DeselectPrimitive(p) : SelectPrimitive(p);
    RecordSelectionChange(kind, p, !before, before);
  });
}

void RandomEditor::Select() {
  SelectSome(ForEachTrack, RecordKind::Track);
  SelectSome(ForEachPad, RecordKind::Pad);
  SelectSome(ForEachString, RecordKind::String);
  SelectSome(ForEachFill, RecordKind::Fill);
  SelectSome(ForEachArc, RecordKind::Arc);
  SelectSome(ForEachVia, RecordKind::Via);
  SelectSome(ForEachPolygon, RecordKind::Polygon);
  // Parts have a loop of their own because their members are selected along with them.
  ForEachComponent([&](Component* part) {
    if (!Chance(40)) return;
    const bool before = IsPrimitiveSelected(part);
    RecordSelectionChange(RecordKind::Component, part, !before, before);
    before ? DeselectComponentWithMembers(part) : SelectComponentWithMembers(part);
  });
  // Comes after the parts, so that single pads can end up selected differently from the part they
  // belong to.
  SelectSome(ForEachOwnedPad, RecordKind::Pad);
}

void RandomEditor::ChangeSizes() {
  if (Track* track = Pick(ForEachTrack)) {
    // Now and then a very wide track, far from the usual sizes.
    const Length width = Chance(30) ? 1'500'000 : Size();
    RecordWidthChange(RecordKind::Track, track, width, track->Width);
    SetShapeField(track, &Track::Width, width);
    ReaddTrackRecorded(track);
  }
  if (Via* via = Pick(ForEachVia)) {
    // The setters below overwrite the via, so the old values for the three records are kept here.
    const Via before = *via;
    SetViaDiameter(via, Size() * 9);
    SetViaHoleSize(via, Size());
    via->DrillPair = static_cast<std::uint8_t>(Below(9));
    RecordSizeChange(RecordKind::Via, via, via->Diameter, before.Diameter);
    RecordHoleSizeChange(RecordKind::Via, via, via->HoleSize, before.HoleSize);
    RecordDrillPairChange(via, via->DrillPair, before.DrillPair);
  }
  if (TextString* text = Pick(ForEachString)) {
    const TextString before = *text;
    SetShapeField(text, &TextString::Height, Size() * 3);
    text->Font = static_cast<std::int16_t>(1 + Below(3));
    RecordSizeChange(RecordKind::String, text, text->Height, before.Height);
    RecordFontChange(RecordKind::String, text, text->Font, before.Font);
    // The box follows only when both height and font have their new values, since the extent of a
    // text depends on them.
    UpdateStringBox(text);
  }
}

void RandomEditor::ChangePad() {
  Pad* pad = Chance(50) ? Pick(ForEachPad) : Pick(ForEachOwnedPad);
  // Proxy pads are not real pins but ends of connections in the making, so the commands leave
  // their properties alone.
  if (!pad || IsProxyPad(pad)) return;
  const Pad before = *pad;
  // The changes are gathered in a copy and stored in one go; the pad keeps its old values until
  // then.
  Pad image = before;
  image.TopSizeX = Size();
  image.MidSizeY = Size();
  image.BottomSizeY = Size();
  image.HoleSize = Size();
  image.BottomShape = 1 + Below(3);
  image.PlaneConnection = static_cast<std::uint8_t>(Below(13));
  // Takes only the values 2 and 4, not a random number between them.
  image.ReliefEntries = Chance(50) ? 2 : 4;
  image.SolderMaskExpansion = -Size();
  StorePrimitive(pad, image);
  // A pad of other size may widen or narrow its part.
  if (pad->Owner) ComputeComponentBox(pad->Owner);
  const RecordKind kind = RecordKind::Pad;
  RecordTopSizeXChange(kind, pad, image.TopSizeX, before.TopSizeX);
  RecordMidSizeYChange(kind, pad, image.MidSizeY, before.MidSizeY);
  RecordBottomSizeYChange(kind, pad, image.BottomSizeY, before.BottomSizeY);
  RecordHoleSizeChange(kind, pad, image.HoleSize, before.HoleSize);
  RecordBottomShapeChange(kind, pad, image.BottomShape, before.BottomShape);
  RecordPlaneConnectionChange(kind, pad, image.PlaneConnection, before.PlaneConnection);
  RecordReliefEntriesChange(kind, pad, image.ReliefEntries, before.ReliefEntries);
  RecordSolderMaskExpansionChange(kind, pad, image.SolderMaskExpansion, before.SolderMaskExpansion);
}

void RandomEditor::ChangeLayer() {
  const auto change = [&](PrimitiveHeader* p, RecordKind kind) {
    if (!p) return;
    const int before = p->Layer;
    // The record is taken off the board under its old layer and added under the new one, so that
    // what the board keeps by layer is not left with the old one.
    RemoveRecord(p);
    SetPrimitiveLayer(p, SomeLayer());
    // The layer is read back from the object, so the history holds what was really set.
    RecordLayerChange(kind, p, p->Layer, before);
    AddRecord(p);
  };
  change(Pick(ForEachTrack), RecordKind::Track);
  change(Pick(ForEachArc), RecordKind::Arc);
  change(Pick(ForEachFill), RecordKind::Fill);
  change(Pick(ForEachString), RecordKind::String);
}

void RandomEditor::ChangeText() {
  const std::string chinese = "电阻";
  if (TextString* text = Pick(ForEachString))
    for (int i = 0; i < 2; ++i) {
      // Two rounds on the same text within one step: if it goes from A to B to C, the records hold
      // A and then B, and undo has to pass through both to reach A.
      RecordTextChange(RecordKind::String, text, text->Text);
      SetStringText(text, chinese + std::to_string(Below(99999)));
      UpdateStringBox(text);
    }
  if (Component* part = Pick(ForEachComponent)) {
    RecordTextChange(RecordKind::String, part->Designator, part->Designator->Text);
    SetStringText(part->Designator, "C" + std::to_string(Below(99)));
    UpdateStringBox(part->Designator);
  }
  if (Pad* pad = Pick(ForEachPad); pad && !IsProxyPad(pad)) {
    // The name is saved first because the record is made after the change.
    const std::string before = pad->Name;
    SetPadName(pad, std::to_string(Below(999)));
    RecordTextChange(RecordKind::Pad, pad, before);
  }
}

void RandomEditor::ChangeArc() {
  Arc* arc = Pick(ForEachArc);
  if (!arc) return;
  const Arc before = *arc;
  Arc image = before;
  image.StartAngle = SomeAngle();
  // Keeps the two angles apart: a start of 360 gets the end 90, and any other start gets 360.
  image.EndAngle = image.StartAngle == 360 ? 90 : 360;
  image.Radius = Size();
  // Done on the copy before it is stored, so the arc and the records below hold the same angles.
  NormalizeArcAngles(&image);
  StorePrimitive(arc, image);
  RecordStartAngleChange(RecordKind::Arc, arc, image.StartAngle, before.StartAngle);
  RecordEndAngleChange(RecordKind::Arc, arc, image.EndAngle, before.EndAngle);
  RecordSizeChange(RecordKind::Arc, arc, image.Radius, before.Radius);
}

void RandomEditor::TurnItem() {
  if (Pad* pad = Pick(ForEachPad)) {
    const Real before = pad->Rotation;
    SetPadRotation(pad, SomeAngle());
    // Pads have no mirrored state to change here, hence false for both new and old.
    RecordRotation(RecordKind::Pad, pad, pad->Rotation, before, false, false);
  }
  if (TextString* text = Pick(ForEachString)) {
    const TextString before = *text;
    SetStringRotation(text, NormaliseTurn(SomeAngle()));
    text->Mirrored = Chance(50);
    UpdateStringBox(text);
    RecordRotation(RecordKind::String, text, text->Rotation, before.Rotation, text->Mirrored, before.Mirrored);
  }
}

// Makes a net, gives it up to five pads that have none, and joins them in a chain. Every piece is
// recorded after it is added, in the order net, nodes, connections, so that undo takes them away
// in reverse.
void RandomEditor::AddNetWithPads() {
  Net* net = NewNetAndAdd();
  SetNetName(net, "NET" + std::to_string(Below(999)));
  RecordCreated(RecordKind::Net, net);
  std::vector<NetNode*> nodes;
  const auto take = [&](Pad* pad) {
    // The test is for more than 4, so a fifth pad is still taken and the sixth is not.
    if (pad->Net || nodes.size() > 4 || IsProxyPad(pad)) return;
    SetNet(pad, net);
    // The old net is certain to be none, because pads with a net were turned away above.
    RecordNetChange(RecordKind::Pad, pad, net, nullptr);
    NetNode* node = NewNode();
    SetNodePad(node, pad);
    SetNodeComponent(node, pad->Owner);
    AddNode(node);
    RecordCreated(RecordKind::Node, node);
    nodes.push_back(node);
  };
  // Pads of parts come first; free pads only fill the places that are left.
  ForEachOwnedPad(take);
  ForEachPad(take);
  // Joins each node to the one before it: five nodes get four connections, while one node or none
  // gets no connection.
  for (size_t i = 1; i < nodes.size(); ++i) {
    Connection* connection = NewConnection();
    SetConnectionNodeA(connection, nodes[i - 1]);
    SetConnectionNodeB(connection, nodes[i]);
    AddConnection(connection);
    RecordCreated(RecordKind::Connection, connection);
  }
  // Without free pads the net stays on the board empty, with no start node.
  if (nodes.empty()) return;
  // Recorded before the change, as the old start node is read from the net.
  RecordConnectionNodeChange(RecordKind::Net, net, nodes[0], net->StartNode, true);
  SetNetStartNode(net, nodes[0]);
}

void RandomEditor::ChangeNet() {
  Net* net = Pick(ForEachNet);
  if (!net) return;
  const Net before = *net;
  // All new values are stored together from this copy, and the records afterwards compare it with
  // the net as it was.
  Net image = before;
  image.TrackWidth = Size();
  image.ViaSize = Size();
  image.Topology = static_cast<std::uint8_t>(Below(8));
  image.Priority = static_cast<std::uint8_t>(Below(5));
  image.Class = static_cast<std::int16_t>(Below(5));
  image.Colour = Below(0xFFFFFF);
  // Gives 23 to 26; the value is recorded below as a change of layer.
  image.PlaneLayer = static_cast<std::int16_t>(23 + Below(4));
  image.Name = "GND" + std::to_string(Below(99));
  StoreNet(net, image);
  const RecordKind kind = RecordKind::Net;
  RecordWidthChange(kind, net, image.TrackWidth, before.TrackWidth);
  RecordSizeChange(kind, net, image.ViaSize, before.ViaSize);
  RecordTopologyChange(kind, net, image.Topology, before.Topology);
  RecordPriorityChange(kind, net, image.Priority, before.Priority);
  RecordNetClassChange(kind, net, image.Class, before.Class);
  RecordNetColourChange(kind, net, image.Colour, before.Colour);
  RecordLayerChange(kind, net, image.PlaneLayer, before.PlaneLayer);
  RecordTextChange(kind, net, before.Name);
}

void RandomEditor::DeleteNet() {
  Net* net = Pick(ForEachNet);
  if (!net) return;
  // Always takes the head of the list. The loop ends only because removing a connection takes it
  // out of the net's list.
  while (Connection* connection = net->Connections) {
    RestoreConnectionEnds(connection);
    RemoveConnection(connection);
    RecordDeleted(RecordKind::Connection, connection);
    FreeConnection(connection);
  }
  while (NetNode* node = net->Nodes) {
    // The pad loses its net first: undo must still find the node's place.
    RecordNetChange(RecordKind::Pad, node->Pad, nullptr, net);
    SetNet(node->Pad, nullptr);
    RemoveNode(node);
    RecordDeleted(RecordKind::Node, node);
  }
  // Pads with nodes have already lost the net; this frees the other objects that still point to
  // it.
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* p) {
    RecordNetChange(p->Kind, p, nullptr, net);
    SetNet(p, nullptr);
  });
  // The net goes last, when its connections, nodes and copper have let go of it.
  RemoveNet(net);
  RecordDeleted(RecordKind::Net, net);
  if (Chance(50)) FreeNet(net);
}

void RandomEditor::ExchangePins() {
  NetNode *a = Pick(ForEachNode), *b = Pick(ForEachNode);
  if (!a || a == b || IsProxyPad(a->Pad) || IsProxyPad(b->Pad)) return;
  Pad *padA = a->Pad, *padB = b->Pad;
  Net *netA = padA->Net, *netB = padB->Net;
  // All six records are made before anything changes, because the parts are still read from the
  // nodes.
  RecordNodePadChange(RecordKind::Node, a, padB, padA);
  RecordNodePadChange(RecordKind::Node, b, padA, padB);
  RecordNodeComponentChange(RecordKind::Node, a, b->Component, a->Component);
  RecordNodeComponentChange(RecordKind::Node, b, a->Component, b->Component);
  RecordNetChange(RecordKind::Pad, padA, netB, netA);
  RecordNetChange(RecordKind::Pad, padB, netA, netB);
  // Kept aside, since the next line overwrites the part of the first node.
  Component* ownerA = a->Component;
  SetNodeComponent(a, b->Component);
  SetNodeComponent(b, ownerA);
  SetNodePad(a, padB);
  SetNodePad(b, padA);
  // The nets cross over along with the pads. Node a, which stays in its net, now holds padB, and
  // padB gets netA, so each node and its pad agree again.
  SetNet(padA, netB);
  SetNet(padB, netA);
}

void RandomEditor::Route() {
  Connection* connection = Pick(ForEachConnection);
  if (!connection) return;
  // Routing and hiding are recorded by the calls themselves while this is on. It goes off before
  // the track, which is added with a record of its own.
  UndoRecordingOn = true;
  Chance(70) ? SetConnectionRouted(connection, Below(8)) : ClearConnectionRouted(connection);
  if (IsConnectionRouted(connection)) HideConnection(connection);
  UndoRecordingOn = false;
  if (Track* track = SomeTrack(Somewhere(), Somewhere())) {
    // Net and connection are set before the track is added, so its record is made for the finished
    // track.
    SetNet(track, GetConnectionNet(connection));
    SetTrackConnection(track, connection);
    AddTrackRecorded(track);
  }
}

void RandomEditor::RoutePart() {
  Connection* connection = Pick(ForEachConnection);
  if (!connection || IsConnectionRouted(connection)) return;
  const bool endA = Chance(50);
  NetNode* before = endA ? connection->NodeA : connection->NodeB;
  // An end that already lies on a proxy pad has been moved before and is left there.
  if (IsProxyPad(before->Pad)) return;
  MoveConnectionEndTo(Somewhere(), Somewhere(), TopLayer, GetConnectionNet(connection), connection, endA);
  // Read again from the connection, because after the move this end may be another node than
  // before.
  NetNode* node = endA ? connection->NodeA : connection->NodeB;
  // On failure this leaves the function, so no record is made for an end that was not moved.
  ASSERT_TRUE(IsProxyPad(node->Pad));
  RecordConnectionEndLinked(connection, node, node->Pad, endA);
}

void RandomEditor::ChangeNetOfCopper() {
  // With no net on the board this is null, and the copper picked below loses its net instead of
  // getting one.
  Net* net = Pick(ForEachNet);
  for (PrimitiveHeader* p :
       std::initializer_list<PrimitiveHeader*>{Pick(ForEachTrack), Pick(ForEachVia), Pick(ForEachPolygon)})
    if (p) {
      // Before SetNet, as the old net is read from the object.
      RecordNetChange(p->Kind, p, net, p->Net);
      SetNet(p, net);
    }
}

void RandomEditor::ChangeFlags() {
  if (Component* part = Pick(ForEachComponent)) {
    // The record reads the flag before it is turned over; the other way round new and old would be
    // exchanged.
    RecordShowCommentChange(part, !part->ShowComment, part->ShowComment);
    part->ShowComment = !part->ShowComment;
    RecordLockChange(part, !part->Unlocked, part->Unlocked);
    part->Unlocked = !part->Unlocked;
  }
  if (Track* track = Pick(ForEachTrack))
    IsPrimitiveInError(track) ? ClearErrorMarkRecorded(RecordKind::Track, track)
                              : SetErrorMarkRecorded(RecordKind::Track, track);
}

void RandomEditor::MoveOnShiftedBoard() {
  // Lives until the end of the function, so all four commands below run under it and within the
  // undo group that Run has opened.
  const BoardSnapScope snapped(200'000);
  ChangeComponentPlace();
  RoutePart();
  Route();
  Delete();
}

}  // namespace kdx
