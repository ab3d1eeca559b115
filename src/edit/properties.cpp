// properties.cpp: the tables of properties.
#include "edit/properties.h"

#include <algorithm>
#include <array>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/fields.h"
#include "common/kept_names.h"
#include "common/lengths.h"
#include "files/pad_types.h"
#include "output/aperture_table.h"

namespace kdx {

// Builds for each kind of record the table of properties that its change dialog uses. An entry
// joins a control number to functions that bind the control to an edited image, hand the new and
// old values to a recorder, compare two images and copy the value from one to another; an entry
// may lack some of them. The makers in Of turn pointers to members into such entries, and the
// PropertiesOf specialisations put them together. ComponentText and ComponentImage are copies with
// extra fields, so that a component and its texts can be edited in the same way as other records.
ComponentText::ComponentText(const TextString& text, const Component& component)
    : TextString(text),
      Shown(&text == component.Comment ? component.ShowComment : component.ShowDesignator),
      Pattern(component.Pattern) {}

ComponentImage::ComponentImage(const Component& component) : Component(component) {
  // Replaces the copied value with the layer that GetComponentLayer reports, which the choice
  // between top and bottom works on.
  Layer = static_cast<std::int16_t>(GetComponentLayer(&component));
  // The original text is passed, not a copy, because ComponentText tells a comment from a
  // designator by its address. A missing text leaves its image as it was initialised.
  if (Designator) DesignatorImage = ComponentText(*Designator, component);
  if (Comment) CommentImage = ComponentText(*Comment, component);
}

namespace {

// Lower bounds for what can be typed. Size takes the larger of such a bound and the field's own
// limit, so a field that allows 0 still starts at 10 when leastWidth is given.
constexpr Length leastWidth = 10, leastTextHeight = 120;

// The entries of the tables for one kind of record.
template <class T>
struct Of {
  // The base of most entries: comparing and copying follow from the field alone. The field is a
  // template argument, not a parameter, so that the lambdas capture nothing and convert to plain
  // function pointers, which is what a constexpr table needs.
  template <auto field>
  static constexpr Property<T> Field(int control, void (*bind)(TChangeDialog&, int, T&),
                                     void (*record)(Record*, const T&, const T&)) {
    return {control, bind, record, [](const T& a, const T& b) { return a.*field == b.*field; },
            [](T& to, const T& from) { to.*field = from.*field; }};
  }

  // Fits any recorder that takes the kind, the record and the two values. With nullptr the body is
  // empty, so kinds without recorders, such as PadType, can use the same makers.
  template <auto recorder, auto field>
  static void RecordField(Record* record, const T& now, const T& before) {
    if constexpr (!std::is_null_pointer_v<decltype(recorder)>)
      recorder(record->Kind, record, now.*field, before.*field);
  }

  template <auto field, auto recorder, Length least>
  static constexpr Property<T> Size(int control) {
    Property<T> size = Field<field>(
        control,
        [](TChangeDialog& dialog, int id, T& image) {
          constexpr SizeLimits limits = LimitsOf<field>();
          dialog.BindLength(id, image.*field, IsDisplayImperial(), std::max(least, limits.least), limits.most);
        },
        RecordField<recorder, field>);
    // Replaces the exact comparison from Field: lengths that come to the same number of file steps
    // count as equal.
    size.Same = [](const T& a, const T& b) { return InFileSteps(a.*field) == InFileSteps(b.*field); };
    return size;
  }

  // Only what is drilled takes the hole of another: a surface pad stays one.
  template <auto recorder>
  static constexpr Property<T> Hole() {
    Property<T> hole = Size<&T::HoleSize, recorder, 0>(116);
    // The test is on the target: a hole of 28 becomes 30 when 30 is copied to it, while a hole of
    // 0 stays 0.
    hole.Copy = [](T& to, const T& from) {
      if (to.HoleSize > 0) to.HoleSize = from.HoleSize;
    };
    return hole;
  }

  // Uses the limits of the field as they are, with no extra lower bound, and keeps the exact
  // comparison from Field.
  template <auto field, auto recorder>
  static constexpr Property<T> Expansion(int control) {
    return Field<field>(
        control,
        [](TChangeDialog& dialog, int id, T& image) {
          constexpr SizeLimits limits = LimitsOf<field>();
          dialog.BindExpansion(id, image.*field, limits.least, limits.most);
        },
        RecordField<recorder, field>);
  }

  // A choice from a list whose first row stands for `first`.
  template <auto field, auto recorder, int first = 0>
  static constexpr Property<T> Row(int control) {
    // With first = 1, as for layers, shapes and fonts, the top row stands for the value 1 and the
    // third for 3. With the default of 0, the top row stands for 0.
    return Field<field>(
        control, [](TChangeDialog& dialog, int id, T& image) { dialog.BindChoice(id, image.*field, first); },
        RecordField<recorder, field>);
  }

  // One entry for two controls: id holds x and id + 1 holds y, so 156 also takes up 157. Both are
  // bound relative to the origin and go to the recorder together as one move. It has no functions
  // for comparing and copying.
  template <auto x, auto y, auto recorder>
  static constexpr Property<T> Position(int control) {
    return {control,
            [](TChangeDialog& dialog, int id, T& image) {
              dialog.BindCoordinate(id, image.*x, GetOriginX());
              dialog.BindCoordinate(id + 1, image.*y, GetOriginY());
            },
            [](Record* record, const T& now, const T& before) {
              recorder(record->Kind, record, now.*x, before.*x, now.*y, before.*y);
            }};
  }

  static constexpr Property<T> Selection() {
    return {134,
            [](TChangeDialog& dialog, int id, T& image) {
              dialog.Bind([&dialog, id, &image] { dialog.SetChoice(id, IsPrimitiveSelected(&image)); },
                          [&dialog, id, &image] {
                            // A negative choice means that no row is chosen, and the image then
                            // keeps its state.
                            if (dialog.GetChoice(id) >= 0) Select(image, dialog.GetChoice(id) == 1);
                          });
            },
            [](Record* record, const T& now, const T& before) {
              RecordSelectionChange(record->Kind, record, IsPrimitiveSelected(&now), IsPrimitiveSelected(&before));
            },
            [](const T& a, const T& b) { return IsPrimitiveSelected(&a) == IsPrimitiveSelected(&b); },
            [](T& to, const T& from) { Select(to, IsPrimitiveSelected(&from)); }};
  }
  // Writes Status only when the state really changes. Clearing takes away just SelectedFlag and
  // leaves the other bits.
  static void Select(T& image, bool select) {
    if (select != IsPrimitiveSelected(&image))
      image.Status = select ? SelectWord(image.Status) : image.Status & ~SelectedFlag;
  }

  // The field says Unlocked while the box says locked, so the value is turned round on the way in
  // and on the way out. The recorder gets the field's own sense.
  static constexpr Property<T> Lock() {
    return Field<&T::Unlocked>(
        179,
        [](TChangeDialog& dialog, int id, T& image) {
          dialog.Bind([&dialog, id, &image] { dialog.SetChecked(id, !image.Unlocked); },
                      [&dialog, id, &image] { image.Unlocked = !dialog.IsChecked(id); });
        },
        [](Record* record, const T& now, const T& before) {
          RecordLockChange(static_cast<PrimitiveHeader*>(record), now.Unlocked, before.Unlocked);
        });
  }

  static constexpr Property<T> Layer() { return Row<&T::Layer, RecordLayerChange, 1>(121); }

  // Copper that goes to another net no longer belongs to the connection that it was routed for.
  static constexpr Property<T> NetName() {
    return {172,
            [](TChangeDialog& dialog, int id, T& image) {
              // The net is set through Join rather than written to the field, so that the
              // connection is dropped along with it.
              dialog.BindNet(id, GetNetOnBoard(&image), [&image](Net* net) { Join(image, net); });
            },
            [](Record* record, const T& now, const T& before) {
              RecordNetChange(record->Kind, static_cast<PrimitiveHeader*>(record), now.Net, before.Net);
              // The connection is recorded beside the net because Join clears it; with the net
              // alone, the old connection would be lost to the recorders.
              if constexpr (isRouted)
                RecordCopperConnectionChange(static_cast<RoutedPrimitive*>(record), now.Connection, before.Connection);
            },
            [](const T& a, const T& b) { return GetNetOnBoard(&a) == GetNetOnBoard(&b); },
            [](T& to, const T& from) { Join(to, GetNetOnBoard(&from)); }};
  }
  // Kinds not derived from RoutedPrimitive are not cast to it: the branches that touch Connection
  // are left out when the template is instantiated for them.
  static constexpr bool isRouted = std::is_base_of_v<RoutedPrimitive, T>;
  static void Join(T& image, Net* net) {
    image.Net = net;
    if constexpr (isRouted) image.Connection = nullptr;
  }

  // A text, or a name without blanks around it; `limit` as the record holds it.
  template <auto field, int limit, auto bind = &TChangeDialog::BindText>
  static constexpr Property<T> Text(int control) {
    return Field<field>(
        control, [](TChangeDialog& dialog, int id, T& image) { (dialog.*bind)(id, image.*field, limit); },
        [](Record* record, const T& now, const T& before) {
          // The recorder is given only the old text, so an unchanged one is held back here.
          if (now.*field != before.*field) RecordTextChange(record->Kind, record, before.*field);
        });
  }

  template <auto field>
  static constexpr Property<T> Check(int control, void (*record)(Record*, const T&, const T&) = nullptr) {
    // Without a recorder the entry still binds, compares and copies.
    return Field<field>(
        control, [](TChangeDialog& dialog, int id, T& image) { dialog.BindCheck(id, image.*field); }, record);
  }

  // The recorder is a parameter because kinds differ: texts pass their mirroring along, pads have
  // none, and a component gives nullptr.
  static constexpr Property<T> Rotation(void (*record)(Record*, const T&, const T&)) {
    return Field<&T::Rotation>(
        160, [](TChangeDialog& dialog, int id, T& image) { dialog.BindRotation(id, image.Rotation); }, record);
  }

  // The spokes that join a pad to a plane: 4 or 2.
  template <auto field, auto recorder>
  static constexpr Property<T> Spokes(int control) {
    return Field<field>(
        control,
        [](TChangeDialog& dialog, int, T& image) {
          // The control number of the entry is not used for binding; the two buttons are 351 and
          // 352 for whichever kind has spokes. Reading back gives 2 when 352 is checked and 4
          // otherwise.
          dialog.Bind(
              [&dialog, &image] {
                dialog.SetCheckedOf({351, 352}, image.*field == 2);
              },
              [&dialog, &image] { image.*field = dialog.IsChecked(352) ? 2 : 4; });
        },
        RecordField<recorder, field>);
  }
};

// Sizes and shapes of pads on the top, the middle and the bottom layers.
template <class T, auto sizeX, auto sizeY, auto shape, auto recordX = nullptr, auto recordY = nullptr,
          auto recordShape = nullptr>
constexpr std::array<Property<T>, 3> StackOf(int control) {
  using P = Of<T>;
  // Takes three control numbers in a row: 163 gives the X size at 163, the Y size at 164 and the
  // shape at 165. The next stack must therefore start at 166 or later.
  return {P::template Size<sizeX, recordX, 0>(control), P::template Size<sizeY, recordY, 0>(control + 1),
          P::template Row<shape, recordShape, 1>(control + 2)};
}

// What designators and comments have in common with free texts.
template <class T>
constexpr std::array<Property<T>, 8> TextLooks() {
  using P = Of<T>;
  return {
      P::template Size<&T::Height, RecordSizeChange, leastTextHeight>(111),
      P::template Size<&T::LineWidth, RecordWidthChange, leastWidth>(115),
      P::Layer(),
      P::template Row<&T::Font, RecordFontChange, 1>(124),
      P::Selection(),
      P::Lock(),
      P::template Position<&T::X, &T::Y, RecordMove>(151),
      P::Rotation([](Record* record, const T& now, const T& before) {
        // Mirrored is recorded here together with the rotation; the entry for control 161 only
        // binds it.
        RecordRotation(record->Kind, record, now.Rotation, before.Rotation, now.Mirrored, before.Mirrored);
      }),
  };
}

template <class T>
void BindMirror(TChangeDialog& dialog, int control, T& image) {
  dialog.BindCheck(control, image.Mirrored);
}

void RecordShown(Record* record, const ComponentText& now, const ComponentText& before) {
  Component* owner = static_cast<TextString*>(record)->Owner;
  // The record is the text on the board itself, so its address tells whether it is its component's
  // comment. Everything else counts as the designator, and the flag is recorded on the owner,
  // which holds it.
  const bool isComment = GetComponentComment(owner) == record;
  (isComment ? RecordShowCommentChange : RecordShowDesignatorChange)(owner, now.Shown, before.Shown);
}

// Several tables as one.
template <class T, std::size_t... sizes>
constexpr auto Join(const std::array<Property<T>, sizes>&... parts) {
  // The size is the sum of the parts, known at compile time, and the parts are copied in the order
  // given. For PadType, 3 entries and three stacks of 3 make 12.
  std::array<Property<T>, (sizes + ...)> all{};
  auto to = all.begin();
  ((to = std::copy(parts.begin(), parts.end(), to)), ...);
  return all;
}

}  // namespace

// The span does not own its entries. The tables in these functions are static, so the span stays
// valid after the return.
template <>
std::span<const Property<Track>> PropertiesOf() {
  using P = Of<Track>;
  // Each end of the track is a position of its own with its own recorder: the first at controls
  // 156 and 157, the second at 158 and 159.
  static constexpr Property<Track> properties[] = {
      P::Size<&Track::Width, RecordWidthChange, leastWidth>(115),
      P::Layer(),
      P::Selection(),
      P::NetName(),
      P::Lock(),
      P::Position<&Track::X1, &Track::Y1, RecordMoveFirstPoint>(156),
      P::Position<&Track::X2, &Track::Y2, RecordMoveSecondPoint>(158),
  };
  return properties;
}

template <>
std::span<const Property<Arc>> PropertiesOf() {
  using P = Of<Arc>;
  static constexpr Property<Arc> properties[] = {
      P::Size<&Arc::Width, RecordWidthChange, leastWidth>(115),
      P::Layer(),
      P::Selection(),
      P::NetName(),
      P::Lock(),
      P::Position<&Arc::X, &Arc::Y, RecordMove>(151),
      {153,
       [](TChangeDialog& dialog, int id, Arc& arc) {
         // Written out instead of made by Size because the upper limit is maxArcRadius, not one
         // from LimitsOf. The radius and both angles are bound and recorded, but have no functions
         // for comparing and copying.
         dialog.BindLength(id, arc.Radius, IsDisplayImperial(), leastWidth, maxArcRadius);
       },
       P::RecordField<RecordSizeChange, &Arc::Radius>},
      {154, [](TChangeDialog& dialog, int id, Arc& arc) { dialog.BindReal(id, arc.StartAngle, -anyTurn, anyTurn); },
       P::RecordField<RecordStartAngleChange, &Arc::StartAngle>},
      {155, [](TChangeDialog& dialog, int id, Arc& arc) { dialog.BindReal(id, arc.EndAngle, -anyTurn, anyTurn); },
       P::RecordField<RecordEndAngleChange, &Arc::EndAngle>},
  };
  return properties;
}

template <>
std::span<const Property<Fill>> PropertiesOf() {
  using P = Of<Fill>;
  // There is no size entry, since the two corners give the extent of a fill.
  static constexpr Property<Fill> properties[] = {
      P::Layer(),
      P::Selection(),
      P::NetName(),
      P::Lock(),
      P::Position<&Fill::X1, &Fill::Y1, RecordMoveFirstPoint>(156),
      P::Position<&Fill::X2, &Fill::Y2, RecordMoveSecondPoint>(158),
  };
  return properties;
}

template <>
std::span<const Property<Via>> PropertiesOf() {
  using P = Of<Via>;
  // The drill pair stands where other kinds have their layer: its rows start at 0, and its change
  // goes to RecordLayerChange. The hole has a lower bound of 0 here, the diameter one of
  // leastWidth.
  static constexpr Property<Via> properties[] = {
      P::Size<&Via::Diameter, RecordSizeChange, leastWidth>(114),
      P::Size<&Via::HoleSize, RecordHoleSizeChange, 0>(116),
      P::Row<&Via::DrillPair, RecordLayerChange>(126),
      P::Selection(),
      P::NetName(),
      P::Expansion<&Via::SolderMaskExpansion, RecordSolderMaskExpansionChange>(173),
      P::Expansion<&Via::PlaneClearance, RecordPlaneClearanceChange>(177),
      P::Lock(),
      P::Position<&Via::X, &Via::Y, RecordMove>(151),
  };
  return properties;
}

template <>
std::span<const Property<Pad>> PropertiesOf() {
  using P = Of<Pad>;
  // Joined from the single entries and one stack each for top, middle and bottom, at controls 163,
  // 166 and 169. The elements inside std::array must all be Property<Pad>, or its type cannot be
  // deduced.
  static constexpr auto properties = Join(
      std::array{
          P::Text<&Pad::Name, padNameLength, &TChangeDialog::BindName>(101),
          P::Hole<RecordHoleSizeChange>(),
          P::Layer(),
          P::Row<&Pad::PlaneConnection, RecordPlaneConnectionChange>(125),
          P::Selection(),
          P::NetName(),
          P::Lock(),
          P::Position<&Pad::X, &Pad::Y, RecordMove>(151),
          P::Rotation([](Record* record, const Pad& now, const Pad& before) {
            // A pad has no mirroring, so false is given for both states.
            RecordRotation(record->Kind, record, now.Rotation, before.Rotation, false, false);
          }),
          P::Expansion<&Pad::SolderMaskExpansion, RecordSolderMaskExpansionChange>(173),
          P::Expansion<&Pad::PasteMaskExpansion, RecordPasteMaskExpansionChange>(174),
          P::Size<&Pad::ReliefConductorWidth, RecordReliefConductorWidthChange, 0>(175),
          P::Size<&Pad::ReliefAirGap, RecordReliefAirGapChange, 0>(176),
          P::Expansion<&Pad::PlaneClearance, RecordPlaneClearanceChange>(177),
          P::Spokes<&Pad::ReliefEntries, RecordReliefEntriesChange>(178),
      },
      StackOf<Pad, &Pad::TopSizeX, &Pad::TopSizeY, &Pad::TopShape, RecordTopSizeXChange, RecordTopSizeYChange,
              RecordTopShapeChange>(163),
      StackOf<Pad, &Pad::MidSizeX, &Pad::MidSizeY, &Pad::MidShape, RecordMidSizeXChange, RecordMidSizeYChange,
              RecordMidShapeChange>(166),
      StackOf<Pad, &Pad::BottomSizeX, &Pad::BottomSizeY, &Pad::BottomShape, RecordBottomSizeXChange,
              RecordBottomSizeYChange, RecordBottomShapeChange>(169));
  return properties;
}

template <>
std::span<const Property<TextString>> PropertiesOf() {
  using P = Of<TextString>;
  // The entry for 180 also names 101, the control of the text, so the two numbers have to be
  // changed together.
  static constexpr auto properties = Join(
      std::array{P::Text<&TextString::Text, 254>(101), P::NetName(), Property<TextString>{161, BindMirror<TextString>},
                 Property<TextString>{
                     180, [](TChangeDialog& dialog, int id, TextString&) { dialog.BindSpecialStrings(id, 101); }}},
      TextLooks<TextString>());
  return properties;
}

template <>
std::span<const Property<ComponentText>> PropertiesOf() {
  using P = Of<ComponentText>;
  // The same text is bound twice, as a name at 101 for designators and as free text at 103 for
  // comments; only the first has a recorder. The entry for the pattern has neither binding nor
  // recorder and serves just for comparing and copying.
  static constexpr auto properties = Join(
      std::array{
          P::Text<&ComponentText::Text, 254, &TChangeDialog::BindName>(101),  // of a designator
          P::Field<&ComponentText::Text>(
              103, [](TChangeDialog& dialog, int id, ComponentText& image) { dialog.BindText(id, image.Text, 254); },
              nullptr),  // of a comment
          P::Field<&ComponentText::Pattern>(102, nullptr, nullptr),
          P::Field<&ComponentText::Shown>(
              132, [](TChangeDialog& dialog, int id, ComponentText& image) { dialog.BindChoice(id, image.Shown); },
              RecordShown),
          Property<ComponentText>{161, BindMirror<ComponentText>},
      },
      TextLooks<ComponentText>());
  return properties;
}

template <>
std::span<const Property<ComponentImage>> PropertiesOf() {
  using P = Of<ComponentImage>;
  // Both texts are bound to the images inside the component's copy, not to the texts on the board.
  // The comment can be compared but not copied through its entry, and the designator neither.
  static constexpr Property<ComponentImage> properties[] = {
      {101, [](TChangeDialog& dialog, int id,
               ComponentImage& part) { dialog.BindName(id, part.DesignatorImage.Text, 254); }},
      {103,
       [](TChangeDialog& dialog, int id, ComponentImage& part) { dialog.BindText(id, part.CommentImage.Text, 254); },
       nullptr,
       [](const ComponentImage& a, const ComponentImage& b) { return a.CommentImage.Text == b.CommentImage.Text; }},
      P::Field<&ComponentImage::Pattern>(
          102,
          [](TChangeDialog& dialog, int id, ComponentImage& part) {
            // Bound as a name of limited length, but without a recorder, as for the layer,
            // rotation and position of a component.
            dialog.BindName(id, part.Pattern, patternNameLength);
          },
          nullptr),
      P::Check<&ComponentImage::UpdatePatternFromLibrary>(135),
      P::Field<&ComponentImage::Layer>(
          133,
          [](TChangeDialog& dialog, int id, ComponentImage& part) {
            // Row 0 is the top and row 1 the bottom. A layer other than TopLayer is shown as
            // bottom, and on reading back only row 1 gives BottomLayer.
            dialog.Bind([&dialog, id, &part] { dialog.SetChoice(id, part.Layer != TopLayer); },
                        [&dialog, id, &part] { part.Layer = dialog.GetChoice(id) == 1 ? BottomLayer : TopLayer; });
          },
          nullptr),
      P::Selection(),
      P::Lock(),
      P::Check<&ComponentImage::PrimitivesLocked>(
          185,
          [](Record* record, const ComponentImage& now, const ComponentImage& before) {
            // The record is the component on the board, while the two states come from the images.
            RecordPrimitivesLockChange(static_cast<Component*>(record), now.PrimitivesLocked, before.PrimitivesLocked);
          }),
      P::Rotation(nullptr),
      {184,
       [](TChangeDialog& dialog, int id, ComponentImage& part) { dialog.BindCheck(id, part.KeepPrimitivesOnRotate); }},
      {151,
       [](TChangeDialog& dialog, int id, ComponentImage& part) {
         // Bound like Position, with y at 152, but written out because Position always needs a
         // recorder.
         dialog.BindCoordinate(id, part.X, GetOriginX());
         dialog.BindCoordinate(id + 1, part.Y, GetOriginY());
       }},
  };
  return properties;
}

template <>
std::span<const Property<Net>> PropertiesOf() {
  using P = Of<Net>;
  // The lower bound for widths and via sizes is 0, not leastWidth as for tracks and vias, so the
  // field's own limit decides.
  static constexpr Property<Net> properties[] = {
      P::Size<&Net::TrackWidth, RecordWidthChange, 0>(115),
      P::Size<&Net::ViaSize, RecordSizeChange, 0>(114),
      P::Text<&Net::Name, netNameLength, &TChangeDialog::BindName>(101),
      P::Row<&Net::Topology, RecordTopologyChange>(128),
      P::Row<&Net::Priority, RecordPriorityChange>(127),
      P::Field<&Net::Class>(
          142, [](TChangeDialog& dialog, int id, Net& net) { dialog.BindInt(id, net.Class, -32767, 32767); },
          P::RecordField<RecordNetClassChange, &Net::Class>),
      P::Field<&Net::Colour>(
          181, [](TChangeDialog& dialog, int id, Net& net) { dialog.BindColour(id, net.Colour); },
          P::RecordField<RecordNetColourChange, &Net::Colour>),
      P::Field<&Net::PlaneLayer>(
          182,
          [](TChangeDialog& dialog, int id, Net& net) {
            dialog.Bind(
                [&dialog, id, &net] {
                  // Row 0 means no plane. The plane layers follow from row 1, so FirstPlaneLayer +
                  // 2 is shown as row 3.
                  dialog.SetChoice(id, IsPlaneLayer(net.PlaneLayer) ? net.PlaneLayer - FirstPlaneLayer + 1 : 0);
                },
                [&dialog, id, &net] {
                  const int row = dialog.GetChoice(id);
                  // The reverse of the above: row 3 gives FirstPlaneLayer + 2 again. Row 0, or no
                  // row at all, gives MultiLayer, which here stands for a net without a plane.
                  net.PlaneLayer = static_cast<std::int16_t>(row > 0 ? FirstPlaneLayer + row - 1 : MultiLayer);
                });
          },
          P::RecordField<RecordLayerChange, &Net::PlaneLayer>),
      P::Row<&Net::PlaneStyle, RecordPlaneStyleChange>(183),
  };
  return properties;
}

template <>
std::span<const Property<PadType>> PropertiesOf() {
  using P = Of<PadType>;
  // None of these entries has a recorder. Copying a hole still follows the rule of Hole, so a type
  // with a hole of 0 keeps it.
  static constexpr auto properties = Join(
      std::array{
          Property<PadType>{101,
                            [](TChangeDialog& dialog, int id, PadType& type) { dialog.BindName(id, type.Name, 10); }},
          P::Hole<nullptr>(),
          P::Field<&PadType::ThroughHole>(
              130,
              [](TChangeDialog& dialog, int id, PadType& type) {
                // The rows run against the flag: 1 is shown as row 0 and 0 as row 1. Reading back
                // turns it round again, with row 1 giving 0 and anything else 1.
                dialog.Bind([&dialog, id, &type] { dialog.SetChoice(id, type.ThroughHole != 1); },
                            [&dialog, id, &type] { type.ThroughHole = dialog.GetChoice(id) != 1; });
              },
              nullptr),
      },
      StackOf<PadType, &PadType::TopSizeX, &PadType::TopSizeY, &PadType::TopShape>(163),
      StackOf<PadType, &PadType::MidSizeX, &PadType::MidSizeY, &PadType::MidShape>(166),
      StackOf<PadType, &PadType::BottomSizeX, &PadType::BottomSizeY, &PadType::BottomShape>(169));
  return properties;
}

template <>
std::span<const Property<ApertureEntry>> PropertiesOf() {
  using P = Of<ApertureEntry>;
  // Passing nullptr as the recorder gives these entries an empty record function. Shape and Use
  // start at 1, so their top rows stand for 1 and not 0.
  static constexpr Property<ApertureEntry> properties[] = {
      P::Size<&ApertureEntry::SizeX, nullptr, 0>(112),     P::Size<&ApertureEntry::SizeY, nullptr, 0>(113),
      P::Size<&ApertureEntry::HoleSize, nullptr, 0>(116),  P::Row<&ApertureEntry::Shape, nullptr, 1>(123),
      P::Row<&ApertureEntry::Use, nullptr, 1>(129),        P::Size<&ApertureEntry::ReliefWidth, nullptr, 0>(186),
      P::Size<&ApertureEntry::ReliefGap, nullptr, 0>(187), P::Spokes<&ApertureEntry::ReliefEntries, nullptr>(188),
  };
  return properties;
}

}  // namespace kdx
