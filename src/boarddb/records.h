// records.h: everything that a board is made of: primitives, components, polygons, nets, nodes and connections.
// Code outside reads and writes linked records through the accessors (track.h, pad.h, …) or by copying a record out
// and storing it back; only copies in local variables are written field by field. A new record holds the values of
// its kind's template.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "boarddb/layers.h"
#include "common/units.h"
#include "geometry/types.h"

namespace kdx {

struct Arc;
struct Component;
struct Connection;
struct Fill;
struct Net;
struct NetNode;
struct Pad;
struct Polygon;
struct PrimitiveHeader;
struct Record;
struct TextString;
struct Track;
struct Via;

// The numbers are those of the undo history.
enum class RecordKind : std::uint8_t {
  Pad,
  Track,
  Via,
  String,
  Fill,
  Arc,
  Component,
  Connection,
  Node,
  Net,
  Selection,      // of the history only: the selection as a whole
  ConnectionEnd,  // of the history only: an end of a connection moved to another node
  Polygon,
  AnyPrimitive,  // of the history only: whatever can be locked
};

// The head of a list. Its address is the place that the records of the list remember.
struct ListHead {
  Record* First = nullptr;
};

template <typename T>
struct ListOf : ListHead {
  operator T*() const { return static_cast<T*>(First); }
  T* operator->() const { return static_cast<T*>(First); }
};

// A record's place in a chain beside its list, such as the copper of a net. Never copied.
template <typename T>
struct ChainLink {
  T* Next = nullptr;
  T** Here = nullptr;  // what points to this record; null when it is in no such chain

  ChainLink() = default;
  ChainLink(const ChainLink&) {}
  ChainLink& operator=(const ChainLink&) { return *this; }
};

struct BoxSquare;

// Where a primitive stands in the box index: in a square, by its present shape, or, while that is null, among those
// that wait for their squares. Never copied.
struct BoxPlace {
  BoxSquare* Square = nullptr;
  std::uint32_t Number = 0;  // there, from 1 on; 0 when it is nowhere

  BoxPlace() = default;
  BoxPlace(const BoxPlace&) {}
  BoxPlace& operator=(const BoxPlace&) { return *this; }
};

template <typename T>
struct ChainHead {
  T* First = nullptr;

  ChainHead() = default;
  ChainHead(const ChainHead&) {}
  ChainHead& operator=(const ChainHead&) { return *this; }
};

// What every record begins with. A copy is in no list, and assigning to a record leaves it where it is.
struct Record {
  Record* Next = nullptr;
  Record* Prev = nullptr;
  ListHead* Place = nullptr;  // the list that the record is in; null when it is in none
  std::uint32_t Keepers = 0;  // how many undo records need its memory
  std::int32_t Number = 0;    // given by renumbering
  std::uint32_t Serial = 0;   // smaller for records farther down in the list; 0 before the first one
  const RecordKind Kind;
  bool FreeWanted = false;  // to be freed when the last keeper lets go

  explicit Record(RecordKind kind) : Kind(kind) {}
  Record(const Record& other) : Kind(other.Kind) {}
  Record& operator=(const Record&) { return *this; }
};

// What a board shows.
struct PrimitiveHeader : Record {
  bool Unlocked = true;
  std::uint16_t Status = 0;  // selected, marked, …: flags.h
  std::int16_t Layer = TopLayer;
  std::uint16_t LayerMarks = 0;  // one bit per signal layer, for the tracing of copper
  std::int16_t Tag = 0;          // scratch number of the clearance and pour code
  kdx::Net* Net = nullptr;
  Component* Owner = nullptr;  // the component whose own lists hold the primitive; null on the board itself
  ChainLink<PrimitiveHeader> OfNet{};
  BoxPlace OfBoxes{};
};

// Copper that can be routed for a connection.
struct RoutedPrimitive : PrimitiveHeader {
  kdx::Connection* Connection = nullptr;
  ChainLink<RoutedPrimitive> OfConnection{};
};

// The records themselves have no constructors, so that the compiler can count their fields (fields.h).
template <typename Header, RecordKind kind>
struct OfKind : Header {
  static constexpr RecordKind ownKind = kind;

  OfKind() : Header{Record(kind)} {
    // The side of a component is 1 or 16; 0 has it worked out from its texts and primitives.
    if constexpr (kind == RecordKind::Component) this->Layer = 0;
  }
};

struct Track : OfKind<RoutedPrimitive, RecordKind::Track> {
  Length X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
  Length Width = 1;
  kdx::Polygon* Polygon = nullptr;  // whose pour made it
  bool UserPlaced = true;           // not by the autorouter or a pour
  bool Teardrop = false;
};

struct Via : OfKind<RoutedPrimitive, RecordKind::Via> {
  Length X = 0, Y = 0;
  Length Diameter = 1;
  Length HoleSize = 0;
  Length SolderMaskExpansion = Mil(2);
  Length PlaneClearance = Mil(10);
  bool UserPlaced = true;
  std::uint8_t DrillPair = 0;  // 0 through the board, k = 1..8 between the layers 2k - 1 and 2k
};

struct Arc : OfKind<RoutedPrimitive, RecordKind::Arc> {
  Length X = 0, Y = 0;  // centre
  Length Radius = 0;
  Length Width = 1;
  Real StartAngle = 0, EndAngle = 0;                  // [0, 360]; a full circle is 0 to 360
  Length StartX = 0, StartY = 0, EndX = 0, EndY = 0;  // follow from the others: NormalizeArcAngles
  kdx::Polygon* Polygon = nullptr;
};

struct Fill : OfKind<PrimitiveHeader, RecordKind::Fill> {
  Length X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
  kdx::Polygon* Polygon = nullptr;
};

enum PadShape { RoundShape = 1, RectangularShape, OctagonalShape, ReliefShape, ProxyShape = 6 };

struct Pad : OfKind<PrimitiveHeader, RecordKind::Pad> {
  Length X = 0, Y = 0;
  Length TopSizeX = 1, TopSizeY = 1, MidSizeX = 1, MidSizeY = 1, BottomSizeX = 1, BottomSizeY = 1;
  Length HoleSize = 0;
  std::int16_t TopShape = RoundShape, MidShape = RoundShape, BottomShape = RoundShape;
  std::uint8_t PlaneConnection = 0;  // 0 none; plane k = 1..4: 3k - 2 relief, 3k - 1 direct, 3k assigned only
  std::int16_t ReliefEntries = 4;
  Real Rotation = 0;  // [0, 360)
  Length SolderMaskExpansion = Mil(2);
  Length PasteMaskExpansion = 0;
  Length ReliefConductorWidth = Mil(10);
  Length ReliefAirGap = Mil(10);
  Length PlaneClearance = Mil(10);
  std::string Name;              // 4 characters
  NetNode* ProxyNode = nullptr;  // of a proxy pad: the node that it stands for
  ChainHead<NetNode> Nodes;      // the nodes on this pad
};

struct TextString : OfKind<PrimitiveHeader, RecordKind::String> {
  Length BoxX1 = 0, BoxY1 = 0, BoxX2 = 0, BoxY2 = 0;  // the outline box of the drawn text
  Length X = 0, Y = 0;
  Length Height = Mil(60);
  Length LineWidth = Mil(10);
  Real Rotation = 0;
  std::int16_t Font = 1;
  bool Mirrored = false;
  std::string Text;  // 254 characters
};

struct ComponentLists {
  ListOf<TextString> Strings;
  ListOf<Track> Tracks;
  ListOf<Arc> Arcs;
  ListOf<Fill> Fills;
  ListOf<Via> Vias;
  ListOf<Pad> Pads;

  std::array<const ListHead*, 6> AllLists() const { return {&Strings, &Tracks, &Arcs, &Fills, &Vias, &Pads}; }
};

struct Component : OfKind<PrimitiveHeader, RecordKind::Component>, ComponentLists {
  TextString* Designator = nullptr;
  TextString* Comment = nullptr;
  std::string Pattern;  // 12 characters
  bool ShowDesignator = false, ShowComment = false;
  bool PrimitivesLocked = true;  // its own primitives can't be moved or deleted one by one
  Length X = 0, Y = 0;           // reference point
  Length BoxX1 = 0, BoxY1 = 0, BoxX2 = 0, BoxY2 = 0;
  Real Rotation = 0;
  Component* PlacerGroup = nullptr;     // the components grouped under this one
  Component* PlacerAttached = nullptr;  // one component attached to it
  std::int16_t PlacerCluster = 0;
  std::uint16_t PlacerMark = 0;
  ChainHead<NetNode> Nodes;  // the nodes that name this component
};

inline constexpr int maxVertices = 501;

// An entry for each vertex that a polygon can hold. Memory is taken in pieces when entries are first written, and
// references stay valid.
template <typename T>
class PerVertex {
 public:
  PerVertex() = default;
  PerVertex(const PerVertex& other) { *this = other; }
  PerVertex& operator=(const PerVertex& other) {
    for (std::size_t i = 0; i < pieces_.size(); ++i)
      pieces_[i] = other.pieces_[i] ? std::make_unique<Piece>(*other.pieces_[i]) : nullptr;
    return *this;
  }

  T& operator[](int vertex) {
    std::unique_ptr<Piece>& piece = pieces_[vertex / pieceSize];
    if (!piece) piece = std::make_unique<Piece>();
    return (*piece)[vertex % pieceSize];
  }
  const T& operator[](int vertex) const {
    static constexpr T none{};
    const Piece* piece = pieces_[vertex / pieceSize].get();
    return piece ? (*piece)[vertex % pieceSize] : none;
  }

 private:
  static constexpr int pieceSize = 32;
  using Piece = std::array<T, pieceSize>;
  std::array<std::unique_ptr<Piece>, (maxVertices + pieceSize - 1) / pieceSize> pieces_;
};

struct Polygon : OfKind<PrimitiveHeader, RecordKind::Polygon> {
  bool RemoveDeadCopper = false;
  bool SurroundWithOctagons = false;  // else with arcs
  bool HatchAsFills = false;
  bool PourOverSameNet = false;
  bool HorizontalHatch = true;
  bool VerticalHatch = true;
  Length Grid = Mil(20);
  Length TrackWidth = Mil(10);
  Length BoxX1 = 0, BoxY1 = 0, BoxX2 = 0, BoxY2 = 0;
  std::int16_t LastVertex = 0;
  PerVertex<WorldPoint> Vertices;
  PerVertex<Arc*> CornerArcs;  // [i]: the edge from vertex i - 1 to i; null where it is straight
};

enum NetTopology {
  XBiasTopology,
  YBiasTopology,
  ShortestTopology,
  DaisyChainTopology,
  MinimumDaisyChainTopology,
  StartEndDaisyChainTopology,
  StarPointTopology,
  ManualTopology,
};

struct NetLists {
  ListOf<NetNode> Nodes;
  ListOf<Connection> Connections;
};

struct Net : OfKind<Record, RecordKind::Net>, NetLists {
  std::string Name;                    // 20 characters
  Length TrackWidth = 0, ViaSize = 0;  // 0: the router's default
  std::uint8_t Topology = ShortestTopology;
  std::uint8_t Priority = 2;
  std::uint8_t PlaneStyle = 0;  // 1 relief, 2 direct
  NetNode* StartNode = nullptr;
  NetNode* EndNode = nullptr;
  std::int16_t Class = 0;
  std::int16_t PlaneLayer = MultiLayer;  // 23..26; 34 none
  std::int32_t Colour = 0;
  bool RoutesKnown = false;  // its connections say what its copper says; not yet when a board was opened
  ChainHead<PrimitiveHeader> Primitives;
  ChainLink<Net> OfName;
};

struct NetNode : OfKind<Record, RecordKind::Node> {
  kdx::Component* Component = nullptr;  // null for a free pad
  kdx::Pad* Pad = nullptr;
  ChainLink<NetNode> OfPad, OfComponent;
  ChainHead<Connection> FromHere, ToHere;  // the connections whose node A, or node B, this is
};

enum ConnectionFlag : std::uint8_t { RoutedFlag = 1, RippedUpFlag = 4, ShownFlag = 8 };

struct Connection : OfKind<Record, RecordKind::Connection> {
  NetNode* NodeA = nullptr;
  NetNode* NodeB = nullptr;
  std::int16_t OrderKey = 0;  // of the autorouter
  std::int16_t Density = 0;
  std::uint8_t Flags = ShownFlag;
  std::uint8_t RoutedBy = 0;
  ChainLink<Connection> OfNodeA, OfNodeB;
  ChainHead<RoutedPrimitive> Copper;
};

// The box that a string, a component or a polygon has among its fields.
template <typename T>
WorldBox GetOwnBox(const T* record) {
  return {record->BoxX1, record->BoxY1, record->BoxX2, record->BoxY2};
}

template <typename T>
void SetOwnBox(T* record, const WorldBox& box) {
  record->BoxX1 = box.X1;
  record->BoxY1 = box.Y1;
  record->BoxX2 = box.X2;
  record->BoxY2 = box.Y2;
}

// The forms that the accessors are made of: a getter answers `nil` for no record, a setter does nothing.
template <typename R, typename C, typename V>
V FieldOf(const R* record, V C::*field, std::type_identity_t<V> nil = V()) {
  return record ? record->*field : nil;
}

template <typename R, typename C, typename V, typename U>
void SetField(R* record, V C::*field, U value) {
  if (record) record->*field = static_cast<V>(value);
}

// To be called when a linked primitive was changed in shape or layer other than by its setters.
void ForgetBox(PrimitiveHeader* primitive);
inline void ShapeChanged(PrimitiveHeader* primitive) {
  if (primitive->OfBoxes.Square) ForgetBox(primitive);
  if (primitive->Owner && primitive->Owner->OfBoxes.Square) ForgetBox(primitive->Owner);
}

template <typename R, typename C, typename V, typename U>
void SetShapeField(R* record, V C::*field, U value) {
  if (!record) return;
  record->*field = static_cast<V>(value);
  ShapeChanged(record);
}

}  // namespace kdx
