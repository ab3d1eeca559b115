// record_numbers.cpp: counts and numbers of the records of a board.
#include "files/record_numbers.h"

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/templates.h"
#include "boarddb/walks.h"
#include "common/file_names.h"

namespace kdx {

// Counts the records of a board and gives them the numbers by which a file refers to them.
// NumberRecordsForWriting stores these in the records' Number fields, so it has to run before
// LinkNumber and the lookups after it can answer for a file. Counting changes no record; kinds
// that occur both free and in components are walked twice into one counter.
RecordCounts CountBoardRecords() {
  RecordCounts counts;
  const auto track = [&](Track* t) { counts.Tracks += t->X1 != t->X2 || t->Y1 != t->Y2; };
  ForEachTrack(track);
  ForEachOwnedTrack(track);
  const auto count = [](int& counter) { return [&counter](auto*) { ++counter; }; };
  ForEachString(count(counts.Strings));
  ForEachOwnedString(count(counts.Strings));
  ForEachFill(count(counts.Fills));
  ForEachOwnedFill(count(counts.Fills));
  ForEachArc(count(counts.Arcs));
  ForEachOwnedArc(count(counts.Arcs));
  ForEachVia(count(counts.Vias));
  ForEachOwnedVia(count(counts.Vias));
  ForEachPad(count(counts.Pads));
  ForEachOwnedPad(count(counts.Pads));
  ForEachNet(count(counts.Nets));
  ForEachNode(count(counts.Nodes));
  ForEachConnection(count(counts.Connections));
  ForEachPolygon(count(counts.Polygons));
  ForEachComponent(count(counts.Components));
  return counts;
}

void NumberRecordsForWriting() {
  RenumberBoardRecords();
  int polygons = 0, pads = 0;
  ForEachPolygon([&](Polygon* polygon) { polygon->Number = ++polygons; });
  // An unlinked proxy pad takes 0 without using up a number: a pad, such a proxy and another pad
  // get 1, 0, 2.
  ForEachPad([&](Pad* pad) { pad->Number = IsProxyPad(pad) && !IsLinked(pad->Net) ? 0 : ++pads; });
  ForEachNet([](Net* net) {
    int connections = 0;
    // The count restarts in each net, and a connection that lacks a node leaves no gap.
    for (Connection* connection = net->Connections; connection; connection = NextConnection(connection))
      connection->Number = IsLinked(connection->NodeA) && IsLinked(connection->NodeB) ? ++connections : 0;
  });
}

int LinkNumber(const Record* record) { return IsLinked(record) ? record->Number : 0; }

int NodeComponentNumber(const NetNode* node) {
  return LinkNumber(IsProxyPad(node->Pad) ? node->Pad->Owner : node->Component);
}

int NodePadNumber(const NetNode* node) { return LinkNumber(node->Pad); }

TextString EmptyTextOf(const Component* component) {
  TextString text = StringTemplate;
  text.X = component->X;
  text.Y = component->Y;
  text.Layer = GetComponentLayer(component) == BottomLayer ? BottomOverlayLayer : TopOverlayLayer;
  return text;
}

// Place is compared with the list head of the copper's own net. Numbers restart at 1 in each net,
// so the number of a connection in another net would look valid but point to the wrong one.
int CopperConnectionNumber(const RoutedPrimitive* copper) {
  const Connection* connection = copper->Connection;
  return connection && copper->Net && connection->Place == &copper->Net->Connections ? connection->Number : 0;
}

int ProxyNodeNumber(const Pad* pad) {
  const NetNode* node = GetProxyPadNode(pad);
  return node && pad->Net && node->Place == &pad->Net->Nodes ? node->Number : 0;
}

std::string SavingCaption(const std::string& fileName, const char* form) {
  return "Saving PCB File : " + DefaultPcbExtension(fileName) + " (" + form + ")";
}

}  // namespace kdx
