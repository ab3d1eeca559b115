// fields.h: the fields of every record, each named once. The range check, placements, undo and the tests'
// picture of a board go by these lists. A field that is missing in its list does not compile.
#pragma once

#include <type_traits>

#include "boarddb/arc.h"

namespace kdx {

// Gives each record type a compile-time list of its fields, where an entry is an empty type that
// carries a member pointer, a role and, for sizes, limits. VisitRecord turns a record into its
// concrete type by its Kind, and ForEachField then runs a generic visitor over the lists of its
// headers and its own list. The visitor picks what concerns it by the role and reaches the value
// by calling the entry with a record. LimitsOf searches the same lists for the range of one size.
// The assertions at the end compare the length of each list with the number of initializers that
// the record takes.
enum class FieldRole {
  X,  // of a place on the board
  Y,
  OutlineX,  // of a place that follows from the other fields
  OutlineY,
  Angle,
  Size,
  SideSize,  // on one side of the board: another one when the record is turned over
  Side,      // what else is another one then
  Value,     // any other number, flag or text
  Link,      // another record
  Own,       // of this record in memory alone: chains, scratch numbers and what is worked out to find it
};

// The member is part of the type, so an entry needs no storage and its role can be tested with if
// constexpr. The limits mean something for sizes alone; other roles leave them at 0.
template <auto member, FieldRole itsRole, Length least = 0, Length most = 0>
struct Field {
  // Being constexpr makes this const, which LimitsOf has to allow for when it compares types.
  static constexpr auto pointer = member;
  static constexpr FieldRole role = itsRole;
  static constexpr Length lowest = least, highest = most;  // of a size
  static constexpr bool isSize = role == FieldRole::Size || role == FieldRole::SideSize;
  static constexpr bool isPlace = role == FieldRole::X || role == FieldRole::Y;
  // The comparison relies on the order of FieldRole: places, outlines and the angle must stay in
  // front, up to Angle. A new role put before Angle would count as placement too. A plain Size is
  // left out, but a SideSize belongs to it because turning a record over exchanges it.
  static constexpr bool isPlacement =
      role <= FieldRole::Angle || role == FieldRole::SideSize || role == FieldRole::Side;

  // The constness of the record carries over to the result, so one entry serves both reading and
  // writing.
  constexpr auto& operator()(auto& record) const { return record.*member; }
};

// Naming a field twice does not compile.
template <typename... Fields>
struct FieldList : Fields... {
  // The same member under two different roles makes two different bases and compiles here; the
  // surplus then shows in this count, which ListNamesEveryField checks.
  static constexpr int count = sizeof...(Fields);
  // The fold goes from left to right, so fields are visited in the order of the list. Each call
  // passes another type, so the visitor has to be generic.
  static constexpr void ForEach(auto&& visit) { (visit(Fields()), ...); }
};

// The specialisations of FieldsOf inherit these short names, which lets their lists be written
// without the roles and the usual limits.
struct FieldRoles {
  template <auto member>
  using X = Field<member, FieldRole::X>;
  template <auto member>
  using Y = Field<member, FieldRole::Y>;
  template <auto member>
  using OutlineX = Field<member, FieldRole::OutlineX>;
  template <auto member>
  using OutlineY = Field<member, FieldRole::OutlineY>;
  template <auto member>
  using Angle = Field<member, FieldRole::Angle>;
  // Sizes without limits of their own may go from 0 to 9999 mil.
  template <auto member, Length least = 0, Length most = Mil(9999)>
  using Size = Field<member, FieldRole::Size, least, most>;
  template <auto member>
  using SideSize = Field<member, FieldRole::SideSize, 0, Mil(9999)>;
  template <auto member>
  using Hole = Size<member, 0, Mil(1000)>;
  // Negative values are within the range here, unlike with the other sizes.
  template <auto member>
  using Expansion = Size<member, -Mil(999), Mil(999)>;
  template <auto member>
  using Side = Field<member, FieldRole::Side>;
  template <auto member>
  using Value = Field<member, FieldRole::Value>;
  template <auto member>
  using Link = Field<member, FieldRole::Link>;
  template <auto member>
  using Own = Field<member, FieldRole::Own>;
};

// Left undefined on purpose: a type without a specialisation has no List, which LimitsOf can test
// for, and ForEachField does not compile for it.
template <typename T>
struct FieldsOf;

// The fields of Record itself, such as Kind, Next and Prev, are in no list, so no visitor of
// ForEachField meets the links of the chain that a record hangs in.
template <>
struct FieldsOf<PrimitiveHeader> : FieldRoles {
  using P = PrimitiveHeader;
  using List = FieldList<Value<&P::Unlocked>, Value<&P::Status>, Side<&P::Layer>, Own<&P::LayerMarks>, Own<&P::Tag>,
                         Link<&P::Net>, Link<&P::Owner>, Own<&P::OfNet>, Own<&P::OfBoxes>>;
};

template <>
struct FieldsOf<RoutedPrimitive> : FieldRoles {
  using List = FieldList<Link<&RoutedPrimitive::Connection>, Own<&RoutedPrimitive::OfConnection>>;
};

template <>
struct FieldsOf<Track> : FieldRoles {
  using List = FieldList<X<&Track::X1>, Y<&Track::Y1>, X<&Track::X2>, Y<&Track::Y2>, Size<&Track::Width, 10>,
                         Link<&Track::Polygon>, Value<&Track::UserPlaced>, Value<&Track::Teardrop>>;
};

template <>
struct FieldsOf<Via> : FieldRoles {
  using List = FieldList<X<&Via::X>, Y<&Via::Y>, Size<&Via::Diameter, 20>, Hole<&Via::HoleSize>,
                         Expansion<&Via::SolderMaskExpansion>, Expansion<&Via::PlaneClearance>, Value<&Via::UserPlaced>,
                         Side<&Via::DrillPair>>;
};

// The end points follow from the centre, the radius and the angles, hence the outline roles. The
// radius has an upper limit of its own in place of the usual 9999 mil.
template <>
struct FieldsOf<Arc> : FieldRoles {
  using List = FieldList<X<&Arc::X>, Y<&Arc::Y>, Size<&Arc::Radius, 10, maxArcRadius>, Size<&Arc::Width, 10>,
                         Angle<&Arc::StartAngle>, Angle<&Arc::EndAngle>, OutlineX<&Arc::StartX>, OutlineY<&Arc::StartY>,
                         OutlineX<&Arc::EndX>, OutlineY<&Arc::EndY>, Link<&Arc::Polygon>>;
};

template <>
struct FieldsOf<Fill> : FieldRoles {
  using List = FieldList<X<&Fill::X1>, Y<&Fill::Y1>, X<&Fill::X2>, Y<&Fill::Y2>, Link<&Fill::Polygon>>;
};

// Turning a pad over exchanges top and bottom, so their sizes and shapes depend on the side, while
// those of the middle are a plain size and a plain value.
template <>
struct FieldsOf<Pad> : FieldRoles {
  using List =
      FieldList<X<&Pad::X>, Y<&Pad::Y>, SideSize<&Pad::TopSizeX>, SideSize<&Pad::TopSizeY>, Size<&Pad::MidSizeX>,
                Size<&Pad::MidSizeY>, SideSize<&Pad::BottomSizeX>, SideSize<&Pad::BottomSizeY>, Hole<&Pad::HoleSize>,
                Side<&Pad::TopShape>, Value<&Pad::MidShape>, Side<&Pad::BottomShape>, Value<&Pad::PlaneConnection>,
                Value<&Pad::ReliefEntries>, Angle<&Pad::Rotation>, Expansion<&Pad::SolderMaskExpansion>,
                Expansion<&Pad::PasteMaskExpansion>, Size<&Pad::ReliefConductorWidth, 0, Mil(999)>,
                Size<&Pad::ReliefAirGap, 0, Mil(999)>, Expansion<&Pad::PlaneClearance>, Value<&Pad::Name>,
                Link<&Pad::ProxyNode>, Own<&Pad::Nodes>>;
};

template <>
struct FieldsOf<TextString> : FieldRoles {
  using P = TextString;
  using List = FieldList<OutlineX<&P::BoxX1>, OutlineY<&P::BoxY1>, OutlineX<&P::BoxX2>, OutlineY<&P::BoxY2>, X<&P::X>,
                         Y<&P::Y>, Size<&P::Height, 100>, Size<&P::LineWidth>, Angle<&P::Rotation>, Value<&P::Font>,
                         Side<&P::Mirrored>, Value<&P::Text>>;
};

// The lists of the component's own primitives come from a base, ComponentLists, and are not named
// here; who needs the members has to walk them separately.
template <>
struct FieldsOf<Component> : FieldRoles {
  using P = Component;
  using List = FieldList<Link<&P::Designator>, Link<&P::Comment>, Value<&P::Pattern>, Value<&P::ShowDesignator>,
                         Value<&P::ShowComment>, Value<&P::PrimitivesLocked>, X<&P::X>, Y<&P::Y>, OutlineX<&P::BoxX1>,
                         OutlineY<&P::BoxY1>, OutlineX<&P::BoxX2>, OutlineY<&P::BoxY2>, Angle<&P::Rotation>,
                         Own<&P::PlacerGroup>, Own<&P::PlacerAttached>, Own<&P::PlacerCluster>, Own<&P::PlacerMark>,
                         Own<&P::Nodes>>;
};

// A visitor that passes over Own fields also passes over the vertices and corner arcs, although it
// sees LastVertex.
template <>
struct FieldsOf<Polygon> : FieldRoles {
  using P = Polygon;
  using List =
      FieldList<Value<&P::RemoveDeadCopper>, Value<&P::SurroundWithOctagons>, Value<&P::HatchAsFills>,
                Value<&P::PourOverSameNet>, Value<&P::HorizontalHatch>, Value<&P::VerticalHatch>, Size<&P::Grid>,
                Size<&P::TrackWidth>, OutlineX<&P::BoxX1>, OutlineY<&P::BoxY1>, OutlineX<&P::BoxX2>,
                OutlineY<&P::BoxY2>, Value<&P::LastVertex>, Own<&P::Vertices>, Own<&P::CornerArcs>>;
};

template <>
struct FieldsOf<Net> : FieldRoles {
  using List = FieldList<Value<&Net::Name>, Size<&Net::TrackWidth, 0, Mil(255)>, Size<&Net::ViaSize, 0, Mil(255)>,
                         Value<&Net::Topology>, Value<&Net::Priority>, Value<&Net::PlaneStyle>, Link<&Net::StartNode>,
                         Link<&Net::EndNode>, Value<&Net::Class>, Value<&Net::PlaneLayer>, Value<&Net::Colour>,
                         Own<&Net::RoutesKnown>, Own<&Net::Primitives>, Own<&Net::OfName>>;
};

template <>
struct FieldsOf<NetNode> : FieldRoles {
  using List = FieldList<Link<&NetNode::Component>, Link<&NetNode::Pad>, Own<&NetNode::OfPad>,
                         Own<&NetNode::OfComponent>, Own<&NetNode::FromHere>, Own<&NetNode::ToHere>>;
};

template <>
struct FieldsOf<Connection> : FieldRoles {
  using P = Connection;
  using List = FieldList<Link<&P::NodeA>, Link<&P::NodeB>, Own<&P::OrderKey>, Own<&P::Density>, Value<&P::Flags>,
                         Value<&P::RoutedBy>, Own<&P::OfNodeA>, Own<&P::OfNodeB>, Own<&P::Copper>>;
};

// Calls `visit(field)` for each field of a record, those of its headers first; `field(record)` is the field itself.
template <typename T>
void ForEachField(auto&& visit) {
  // T has to be the type of a concrete record. std::is_base_of also holds for a class and itself,
  // so with PrimitiveHeader as T its list would run twice.
  if constexpr (std::is_base_of_v<PrimitiveHeader, T>) FieldsOf<PrimitiveHeader>::List::ForEach(visit);
  if constexpr (std::is_base_of_v<RoutedPrimitive, T>) FieldsOf<RoutedPrimitive>::List::ForEach(visit);
  FieldsOf<T>::List::ForEach(visit);
}

// A pointer to an inherited member names the class that declares it, so &Track::Layer leads to
// PrimitiveHeader and its list.
template <typename T, typename Value>
T RecordWith(Value T::*);  // for its type alone

struct SizeLimits {
  Length least, most;
};

// Between which values a size lies.
template <auto member>
consteval SizeLimits LimitsOf() {
  using T = decltype(RecordWith(member));
  // This range stays for a member that is not a size or whose class has no list.
  SizeLimits limits = {0, Mil(9999)};
  if constexpr (requires { typename FieldsOf<T>::List; })
    FieldsOf<T>::List::ForEach([&](auto field) {
      // The types are compared first because pointers to members of different types cannot be
      // compared with ==. For &Track::Width the four coordinates are passed over as they are no
      // sizes, then Width matches and gives 10 to 9999 mil.
      if constexpr (field.isSize && std::is_same_v<decltype(field.pointer), const decltype(member)>)
        if (field.pointer == member) limits = {field.lowest, field.highest};
    });
  return limits;
}

// Calls `visit` with the record as what it is.
void VisitRecord(auto& record, auto&& visit) {
  // The cast is unchecked and trusts Kind to match the real type. It adds const when the record
  // came in as const.
  const auto as = [&]<typename T>(std::type_identity<T>) -> auto& {
    return static_cast<std::conditional_t<std::is_const_v<std::remove_reference_t<decltype(record)>>, const T, T>&>(
        record);
  };
  // The function returns nothing, so `visit` must return nothing for every one of these types as
  // well.
  switch (record.Kind) {
    case RecordKind::Pad: return visit(as(std::type_identity<Pad>()));
    case RecordKind::Track: return visit(as(std::type_identity<Track>()));
    case RecordKind::Via: return visit(as(std::type_identity<Via>()));
    case RecordKind::String: return visit(as(std::type_identity<TextString>()));
    case RecordKind::Fill: return visit(as(std::type_identity<Fill>()));
    case RecordKind::Arc: return visit(as(std::type_identity<Arc>()));
    case RecordKind::Component: return visit(as(std::type_identity<Component>()));
    case RecordKind::Connection: return visit(as(std::type_identity<Connection>()));
    case RecordKind::Node: return visit(as(std::type_identity<NetNode>()));
    case RecordKind::Net: return visit(as(std::type_identity<Net>()));
    case RecordKind::Polygon: return visit(as(std::type_identity<Polygon>()));
    default: return;  // of the history only
  }
}

// Converts to whatever an initializer asks for. The conversion has no body, since it is named only
// where nothing is evaluated.
struct AnyValue {
  template <typename T>
  operator T() const;
};

// How many values it takes to initialise a record: one for each base and one for each field.
template <typename T, typename... Values>
consteval int CountInitializers() {
  // Tries one initializer more until the braces no longer compile. A Fill takes one for its base
  // and five for its fields, so six compile, seven do not, and the result is 6. This works for
  // aggregates, so a record must not get a constructor.
  if constexpr (requires { T{Values()..., AnyValue()}; })
    return CountInitializers<T, Values..., AnyValue>();
  else
    return sizeof...(Values);
}

// `bases` is the number of direct base classes: each takes one initializer but has no entry in the
// list.
template <typename T, int bases = 1>
struct ListNamesEveryField {
  static_assert(CountInitializers<T>() == bases + FieldsOf<T>::List::count, "a field is missing in its record's list");
};
// The assertion is checked when the template is instantiated, so a new record type needs its own
// line here.
template struct ListNamesEveryField<PrimitiveHeader>;
template struct ListNamesEveryField<RoutedPrimitive>;
template struct ListNamesEveryField<Track>;
template struct ListNamesEveryField<Via>;
template struct ListNamesEveryField<Arc>;
template struct ListNamesEveryField<Fill>;
template struct ListNamesEveryField<Pad>;
template struct ListNamesEveryField<TextString>;
// Two bases and 18 listed fields make 20 initializers.
template struct ListNamesEveryField<Component, 2>;
template struct ListNamesEveryField<Polygon>;
template struct ListNamesEveryField<Net, 2>;
template struct ListNamesEveryField<NetNode>;
template struct ListNamesEveryField<Connection>;

}  // namespace kdx
