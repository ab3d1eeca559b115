// pads_parts.cpp: the shapes of parts, the types that use them, and the parts on the board.
#include <algorithm>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/templates.h"
#include "boarddb/transform.h"
#include "common/kept_names.h"
#include "common/options.h"
#include "common/value_scope.h"
#include "exchange/foreign_records.h"
#include "exchange/pads_import.h"
#include "geometry/angles.h"

namespace kdx {

namespace {

// On the top overlay, so far from the reference point of its part.
TextString PartText(WorldPoint at, double dx, double dy, std::string_view text, Length height, int rotation) {
  TextString string = StringTemplate;
  string.X = HoldToBoard(at.X + dx);
  string.Y = HoldToBoard(at.Y + dy);
  // The height is held to at least 1 mil before the stroke width is worked out from it, so a text
  // given with height 0 still gets a usable stroke.
  string.Height = std::max(height, Mil(1));
  string.Rotation = NormaliseTurn(rotation);
  string.Layer = TopOverlayLayer;
  string.Font = 2;
  string.LineWidth = StringStrokeWidth(string.Height);
  string.Text = CutText(text, 80);
  return string;
}

}  // namespace

// Looks twice through the stacks: first for one of this very pin, then for the common one under
// pin 0. With stacks for 0 and 3, pin 3 gets its own and pin 2 the common one, wherever they stand
// in the list. Of two stacks for the same pin the first wins.
const PadsPadStack& PadsDecal::StackOf(int pin) const {
  for (int wanted : {pin, 0})
    for (const PadsPadStack& stack : PadStacks)
      if (stack.Pin == wanted) return stack;
  // Static, because the caller keeps a reference to it after the return. Its defaults make a round
  // pad of 50 mil without a hole.
  static const PadsPadStack plain;
  return plain;
}

// Any word but "I" is taken as metric: a mil is 0.0254 mm, so one unit of the file becomes 1 /
// 0.0254 = 39.37 mil. This changes the scale of the whole text, so the caller has to restore it.
void PadsReader::TakeRecordUnits(std::string_view word) {
  text_.Scale = (word == "I" ? unitsPerMil : unitsPerMil / 0.0254) * headerScale_;
}

// Handed to ReadPiece for the outlines of decals: what would lie on the outer copper goes to the
// overlay of the same side, and level 0 to the top overlay. Other layers stay as LayerOfLevel
// gives them.
std::int16_t PadsReader::DecalLayerOf(int level) const {
  if (level == 0) return TopOverlayLayer;
  const std::int16_t layer = LayerOfLevel(level);
  return layer == TopLayer      ? std::int16_t{TopOverlayLayer}
         : layer == BottomLayer ? std::int16_t{BottomOverlayLayer}
                                : layer;
}

std::string PadsReader::ReadDecals() {
  std::string word;
  while (text_.NextRecord(word)) {
    // TakeRecordUnits may change the scale for one decal; the scope puts the old one back before
    // the next record is read.
    const ValueScope scale(text_.Scale, text_.Scale);
    auto decal = std::make_unique<PadsDecal>();
    decal->Name = word;
    if (hasRecordUnits_) TakeRecordUnits(text_.Word());
    PadsLine line = text_.Line();
    line.Distance();
    line.Distance();
    decal->DesignatorDX = line.Distance();
    decal->DesignatorDY = line.Distance();
    decal->TextRotation = line.Integer();
    const int pieces = line.Integer(), terminals = line.Integer(), stacks = line.Integer(), texts = line.Integer();
    // Stops at the end of the text too, so a count that is too large in a file cut short doesn't
    // go on adding empty records.
    const auto repeat = [this](int count, auto read) {
      while (count-- > 0 && text_.GoesOn()) read();
    };
    repeat(pieces, [&] { decal->Pieces.push_back(ReadPiece(&PadsReader::DecalLayerOf)); });
    // The header counts the texts last, but their records stand between the pieces and the
    // terminals. The order of these four calls is the order of the file and can't follow that of
    // the counts.
    repeat(texts, [&] {
      PadsLine place = text_.Line();
      PadsDecalText text;
      text.X = place.Distance();
      text.Y = place.Distance();
      text.Rotation = place.Integer();
      const int level = place.Integer();
      text.Layer = level == 0 ? std::int16_t{TopOverlayLayer} : LayerOfLevel(level);
      text.Height = PadsTextHeight(place.Distance());
      place.Integer();
      text.Mirrored = UpperCase(place.Rest()).find('M') != std::string::npos;
      text.Text = CutText(text_.Line().Rest(), 80);
      decal->Texts.push_back(text);
    });
    repeat(terminals, [&] {
      const std::string place = text_.Line().Rest();  // behind a letter
      // An empty line must not be cut at 1, as substr throws beyond the end. The numbers are read
      // from a view, so the string has to outlive them.
      PadsLine numbers(std::string_view(place).substr(std::min<std::size_t>(1, place.size())), text_.Scale);
      const Length x = numbers.Distance();
      decal->Terminals.push_back({x, numbers.Distance()});
    });
    repeat(stacks, [&] { decal->PadStacks.push_back(ReadPadStack()); });
    // A later decal takes over the name, while the earlier one stays alive in decals_. Part types
    // hold bare pointers to decals, which remain valid as that list grows because it owns each one
    // by pointer.
    decalsByName_[decal->Name] = decal.get();
    decals_.push_back(std::move(decal));
  }
  return word;
}

// Level -2 is the top, -1 the inner layers and 0 the bottom; a level above 0 is a single layer.
// Which of top and bottom has a size above 0 then decides whether the pad goes through the board
// or lies on one side.
PadsPadStack PadsReader::ReadPadStack() {
  PadsPadStack stack;
  text_.Word();
  stack.Pin = text_.Integer();
  const int lines = text_.Line().Integer();
  bool hasTop = false, hasBottom = false;
  for (int n = 0; n < lines && text_.GoesOn(); ++n) {
    PadsLine line = text_.Line();
    const int level = line.Integer();
    PadsPadStack::Face face;
    face.Size = line.Distance();
    face.Shape = UpperCase(line.Word());
    if (face.Shape == "A") line.Integer();
    if (face.Shape != "R" && face.Shape != "S" && face.Shape != "A" && face.Shape != "O") {
      stack.FingerAngle = line.Integer();
      face.OtherSize = line.Distance();
      stack.FingerOffset = line.Distance();
    }
    stack.Drill = line.Distance();
    if (level == -2) stack.Top = face;
    if (level == -1) stack.Inner = face;
    if (level == 0) stack.Bottom = face;
    hasTop |= level == -2 && face.Size > 0;
    hasBottom |= level == 0 && face.Size > 0;
    const int layer = level > 0 ? LayerOfLevel(level) : 0;
    // Only true inner layers go on from here; the outer ones and the levels up to 0 have been
    // dealt with.
    if (layer <= TopLayer || layer >= BottomLayer) continue;
    // A pad has one size for all inner layers, so the smallest is kept: 60 mil for level -1 and 40
    // mil for one inner layer give 40. The line of level -1 has to come first, since it overwrites
    // the face.
    stack.Inner.Size = std::min(stack.Inner.Size, face.Size);
    stack.Inner.OtherSize = std::min(stack.Inner.OtherSize, face.OtherSize);
  }
  if (hasTop && hasBottom) {
    // A size below 0 says that none was given and another face stands in, whereas 0 is kept as no
    // copper.
    if (stack.Inner.Size < 0) stack.Inner = stack.Top;
  } else if (hasTop) {
    stack.Layer = TopLayer;
  } else if (hasBottom) {
    stack.Layer = BottomLayer;
    stack.Top = stack.Inner = {0, 0, stack.Bottom.Shape};
  } else {
    if (stack.Top.Size < 0) stack.Top = stack.Inner;
    if (stack.Bottom.Size < 0) stack.Bottom = stack.Inner;
  }
  return stack;
}

// The name is compared as it stands, without the change to capitals that part types get.
const PadsDecal* PadsReader::FindDecal(const std::string& name) const {
  const auto found = decalsByName_.find(name);
  return found == decalsByName_.end() ? nullptr : found->second;
}

// Decals are looked up while the types are read, so their section has to come before this one; a
// name not known yet stays null, and PlacePart reports the parts that need it.
std::string PadsReader::ReadPartTypes() {
  std::string word;
  while (text_.NextRecord(word)) {
    PadsPartType type;
    const std::string names = text_.Word();
    // "DIP8:SO8" gives the pieces 0 to 4 and 5 to 8, then at is 9 and the loop ends. Since at may
    // equal the size, an empty word still adds one entry, and PlacePart relies on there being a
    // first one.
    for (std::size_t at = 0; at <= names.size();) {
      const std::size_t end = std::min(names.find(':', at), names.size());
      type.Decals.push_back(FindDecal(names.substr(at, end - at)));
      at = end + 1;
    }
    if (hasRecordUnits_) text_.Word();
    text_.Word();
    // Gates, signals and pin names; a number of lines may stand before them.
    int gates = text_.Integer(), signals = text_.Integer(), pins = text_.Integer();
    PadsLine line = text_.Line();
    // Two or more further numbers mean that a count of lines stood in front. "5 1 0 14 0" skips 5
    // lines and leaves 1 gate, 0 signals and 14 pins; "1 0 14 0" has only one number more and is
    // taken as it is.
    if (line.HasMore()) {
      const int more = line.Integer();
      if (line.HasMore()) {
        text_.SkipLines(gates);
        gates = signals;
        signals = pins;
        pins = more;
      }
    }
    for (int n = 0; n < gates && text_.GoesOn(); ++n) {
      text_.Word();
      text_.Word();
      for (int words = text_.Integer(); words > 0 && text_.GoesOn(); --words) text_.Word();
      text_.Line();
    }
    text_.SkipLines(signals);
    for (; pins > 0 && text_.GoesOn(); --pins) type.PinNames.push_back(text_.Word());
    // Kept in capitals for FindPartType; a later type of the same name replaces the earlier one.
    partTypes_[UpperCase(word)] = std::move(type);
  }
  return word;
}

// Needs the decals and part types to be read already. The designator goes into capitals here
// because NodeOf looks pins up that way.
std::string PadsReader::ReadParts() {
  std::string word;
  while (text_.NextRecord(word)) PlacePart(UpperCase(word));
  return word;
}

// By the name before the "@", or the one after it.
const PadsPartType* PadsReader::FindPartType(const std::string& word) const {
  // Without an "@" the cut is npos, and substr then takes the whole word.
  const std::size_t cut = word.find('@');
  auto type = partTypes_.find(UpperCase(word.substr(0, cut)));
  if (type == partTypes_.end() && cut != word.npos) type = partTypes_.find(UpperCase(word.substr(cut + 1)));
  return type == partTypes_.end() ? nullptr : &type->second;
}

PadsPartPlace PadsReader::ReadPartPlace() {
  PadsLine line = text_.Line();
  PadsPartPlace place;
  // Added as double, so that the sum can't overflow a Length before it is held to the board. The
  // label distances below are relative to the part and get no origin.
  place.At.X = HoldToBoard(double(line.Distance()) + Origin.X);
  place.At.Y = HoldToBoard(double(line.Distance()) + Origin.Y);
  place.Rotation = NormaliseTurn(line.Integer());
  place.IsLocked = UpperCase(line.Word()) == "G";
  place.IsTurnedOver = UpperCase(line.Word()) == "M";
  place.LabelDX = line.Distance();
  place.LabelDY = line.Distance();
  place.LabelRotation = line.Integer();
  place.Alternative = line.Integer();
  return place;
}

// The place is read before anything can fail, so that a part that isn't made still uses up its
// line and the next record begins where it should.
void PadsReader::PlacePart(const std::string& designator) {
  const std::string typeWord = text_.Word();
  const PadsPartPlace place = ReadPartPlace();
  const PadsPartType* const type = FindPartType(typeWord);
  if (!type) return NotMade.Add("Components whose part type is missing", designator + " (" + typeWord + ")");
  const std::vector<const PadsDecal*>& choices = type->Decals;
  // An alternative outside the list falls back to the first decal: with two decals, 0 and 1 are
  // valid and 2 gives number 0.
  const bool hasAlternative = place.Alternative >= 0 && place.Alternative < int(choices.size());
  const PadsDecal* const decal = choices[hasAlternative ? place.Alternative : 0];
  if (!decal) return NotMade.Add("Components whose decal is missing", designator + " (" + typeWord + ")");

  Component image = ComponentTemplate;
  image.X = place.At.X;
  image.Y = place.At.Y;
  Component* component = NewComponentAndAdd(image);
  if (!component) return;
  names_.SetPattern(component, decal->Name);
  component->ShowDesignator = true;
  component->ShowComment = false;
  component->Unlocked = !place.IsLocked;
  PlaceLabels(component, *decal, place, designator, typeWord);
  for (const PadsPiece& piece : decal->Pieces) PlacePiece(piece, place.At, nullptr, component);
  PlacePads(*decal, *type, component, designator);
  for (const PadsDecalText& t : decal->Texts) {
    TextString string = PartText(place.At, t.X, t.Y, t.Text, t.Height, decal->TextRotation + t.Rotation);
    string.Layer = t.Layer;
    string.Mirrored = t.Mirrored;
    PlaceForeign(NewString, string, component);
  }
  ForEachStringInList(UpdateStringBox, component->Strings);
  UpdateStringBox(component->Designator);
  UpdateStringBox(component->Comment);
  ComputeComponentBox(component);
  // Everything above is laid out unturned around the reference point, so all of it has to be in
  // the component by now. The flip must follow the turn: turning by 90 and then mirroring equals
  // mirroring first and then turning by -90.
  RotateComponentBy(component, place.Rotation, place.At.X, place.At.Y, false);
  if (place.IsTurnedOver) FlipComponentAboutReference(component);
}

void PadsReader::PlaceLabels(Component* component, const PadsDecal& decal, const PadsPartPlace& place,
                             const std::string& designator, const std::string& type) {
  const bool hasOwnPlace = place.LabelDX != 0 || place.LabelDY != 0;
  const Length dx = hasOwnPlace ? place.LabelDX : decal.DesignatorDX;
  const Length dy = hasOwnPlace ? place.LabelDY : decal.DesignatorDY;
  const int rotation = decal.TextRotation + place.LabelRotation;
  const Length height = Options->DesignatorTextDefaults.Height, typeHeight = Options->CommentTextDefaults.Height;
  SetComponentDesignator(component, NewString(PartText(place.At, dx, dy, designator, height, rotation)));
  // The type goes 1.2 designator heights below the designator: at a height of 50 mil, 60 mil
  // lower.
  SetComponentComment(component, NewString(PartText(place.At, dx, dy - 1.2 * height, type, typeHeight, rotation)));
}

// Terminal n belongs to pin n, counted from 1. It reads the position of the component, so it has
// to run before the component is turned.
void PadsReader::PlacePads(const PadsDecal& decal, const PadsPartType& type, Component* component,
                           const std::string& designator) {
  for (int pin = 1; pin <= int(decal.Terminals.size()); ++pin) {
    const PadsPadStack& stack = decal.StackOf(pin);
    const WorldPoint& terminal = decal.Terminals[pin - 1];
    const bool isUpright = stack.FingerAngle != 0;
    Pad pad = PadTemplate;
    // The offset of a finger runs along its length: in x when it lies flat, in y when it is
    // upright.
    pad.X = HoldToBoard(double(terminal.X) + component->X + (isUpright ? 0 : stack.FingerOffset));
    pad.Y = HoldToBoard(double(terminal.Y) + component->Y + (isUpright ? stack.FingerOffset : 0));
    pad.Layer = stack.Layer;
    pad.HoleSize = stack.Drill;
    pad.PlaneConnection = 0;
    const auto take = [&](const PadsPadStack::Face& face, std::int16_t& shape, Length& sizeX, Length& sizeY) {
      const bool isFinger = face.Shape != "R" && face.Shape != "A" && face.Shape != "O" && face.Shape != "S";
      // "S" and fingers other than "OF" become rectangles; the rest is round.
      shape = face.Shape == "S" || (isFinger && face.Shape != "OF") ? RectangularShape : RoundShape;
      sizeX = isFinger ? face.OtherSize : face.Size;
      sizeY = face.Size;
      // Size 20 and OtherSize 60 make a flat finger of 60 by 20 and an upright one of 20 by 60.
      if (isFinger && isUpright) std::swap(sizeX, sizeY);
    };
    take(stack.Top, pad.TopShape, pad.TopSizeX, pad.TopSizeY);
    take(stack.Inner, pad.MidShape, pad.MidSizeX, pad.MidSizeY);
    take(stack.Bottom, pad.BottomShape, pad.BottomSizeX, pad.BottomSizeY);
    // The bits joined by "or" are 0 only if all six sizes are 0. Such a pin gets no pad and no
    // entry in pins_, so a net that names it is reported by NodeOf.
    if (!(pad.TopSizeX | pad.TopSizeY | pad.MidSizeX | pad.MidSizeY | pad.BottomSizeX | pad.BottomSizeY)) continue;
    const std::string name = pin <= int(type.PinNames.size()) ? type.PinNames[pin - 1] : std::string();
    const std::string& pinName = name.empty() ? LongToStr(pin) : name;
    pad.Name = CutText(pinName, padNameLength);
    // The key holds the whole pin name although the pad's own name may be cut, so nets find long
    // names too. Where a key occurs twice, the first pad keeps it.
    if (Pad* made = PlaceForeign(NewPad, pad, component)) pins_.emplace(designator + "." + pinName, made);
  }
}

}  // namespace kdx
