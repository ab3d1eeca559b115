// pdif_components.cpp: definitions of components, their instances on the board, and nets.
#include <algorithm>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/templates.h"
#include "boarddb/transform.h"
#include "common/kept_names.h"
#include "common/value_scope.h"
#include "exchange/foreign_records.h"
#include "exchange/pdif_import.h"
#include "geometry/angles.h"

namespace kdx {

namespace {

// As the texts of components begin, whatever the attributes say.
TextString PlainText(std::string_view text) {
  // The template supplies the height, and the stroke width is derived from it.
  TextString string = StringTemplate;
  string.Text = text;
  string.Layer = TopOverlayLayer;
  string.Font = 2;
  string.LineWidth = StringStrokeWidth(string.Height);
  return string;
}

}  // namespace

void PdifReader::PlaceVia(const PdifDrawing::PlacedVia& via, Component* owner, Net* net) {
  Via* made = PlaceForeign(NewVia, via.Via, owner);
  if (!made) return;
  SetNet(made, net);
  // The via is placed without a size from its stack, so the number of the stack is remembered
  // beside it. A via that named no stack is remembered with -1.
  viaStacks_[made] = via.PadStack;
}

// Can return null when nothing was placed; PlaceComponent keeps such a null in its list so that
// pad indexes still match.
Pad* PdifReader::PlacePad(Pad image, Component* owner) {
  image.Name = CutText(image.Name, padNameLength);
  return PlaceForeign(NewPad, image, owner);
}

void PdifReader::ReadDefinition() {
  PdifDefinition definition;
  const std::string name = text_.Name();
  // The definition's own name serves as the pattern until a PKG block supplies another.
  definition.Pattern = name;
  // While drawing_ points here, the graphics and pads that are read are collected in the
  // definition and nothing reaches the board.
  const ValueScope drawing(drawing_, &definition.Drawing);
  Instance place{&definition.Drawing, StringTemplate};
  ForEachBlock([&](const std::string& word) {
    if (word == "PIC") ReadGraphics(false);
    if (word == "ATR") ReadPlacement(place);
    if (word == "PIN_DEF")
      ForEachBlock([&](const std::string& kind) {
        if (kind == "P") ReadPad();
      });
    if (word == "PKG")
      ForEachBlock([&](const std::string& kind) {
        if (kind == "PID") definition.Pattern = text_.Name();
      });
  });
  // Only the origin, side and visibility of the designator are carried over; a turn, shift or
  // scale in the definition's own ATR block is not kept.
  definition.X = place.X;
  definition.Y = place.Y;
  definition.OnBottom = place.OnBottom;
  definition.ShowDesignator = place.ShowDesignator;
  // The index is taken before the push, so it is that of the new entry. Indexes stay valid while
  // the vector grows, where pointers would not. A repeated name or pattern leads to the latest
  // definition.
  definitionsByName_[name] = definitionsByPattern_[definition.Pattern] = definitions_.size();
  definitions_.push_back(std::move(definition));
}

// Defines a component and, if it has any drawing, also places it once at its own origin. The
// definition stays available to later instances, which is why a copy of the drawing is handed on:
// PlaceComponent moves and scales it in place.
void PdifReader::ReadSymbol() {
  ReadDefinition();
  const PdifDefinition& definition = definitions_.back();
  if (definition.Drawing.IsEmpty()) return;
  PdifDrawing drawing = definition.Drawing;
  Instance instance{&drawing, PlainText("SYMBOL"), definition.X, definition.Y};
  instance.OnBottom = definition.OnBottom;
  instance.ShowDesignator = definition.ShowDesignator;
  PlaceComponent(instance, definition.Pattern);
}

// Overwrites only what the block mentions, so values that the caller took from the definition
// remain as defaults.
void PdifReader::ReadPlacement(Instance& instance) {
  ForEachBlock([&](const std::string& word) {
    if (word == "EX") return ReadExtraTexts();
    if (word != "IN") return;
    ForEachBlock([&](const std::string& item) {
      if (item == "ORG") {
        instance.X = ReadLength();
        instance.Y = ReadLength();
      } else if (item == "PL") {
        instance.ShiftX = ReadLength();
        instance.ShiftY = ReadLength();
      } else if (item == "RO") {
        // RO counts quarter turns and PA degrees, and both add up: RO 1 with PA 45 gives 135.
        instance.Angle += text_.Integer() * 90.0;
      } else if (item == "PA") {
        instance.Angle += text_.Integer();
      } else if (item == "NL") {
        instance.ShowDesignator = true;
        instance.Designator.X = ReadLength();
        instance.Designator.Y = ReadLength();
      } else if (item == "PS") {
        // The side is only ever switched to the bottom here; a definition that lies on the bottom
        // is not brought back by "T".
        instance.OnBottom |= text_.String() != "T";
      } else if (item == "SC") {
        // Scales are in percent, so 50 becomes 0.5, and a missing one counts as 100.
        instance.ScaleX = text_.Integer(100) / 100.0;
        instance.ScaleY = text_.Integer(100) / 100.0;
      } else if (item == "MR") {
        instance.IsMirrored = UpperCase(text_.String()) == "Y";
      }
    });
  });
}

void PdifReader::ReadExtraTexts() {
  ForEachBlock([&](const std::string& word) {
    if (word != "AT") return;
    std::string text = text_.Word();
    text += " " + std::string(CutText(text_.String(), 80));
    // X is read in a statement of its own because C++ does not fix the order in which the
    // arguments of a call are evaluated.
    const Length x = ReadLength();
    TextString string = NewText(text, x, ReadLength());
    string.Rotation = 0;
    string.Mirrored = false;
    // Inside a definition or an instance the text joins the drawing and moves with the component;
    // otherwise it goes straight to the board.
    drawing_ ? drawing_->Strings.push_back(string) : void(PlaceForeign(NewString, string));
  });
}

void PdifReader::ReadInstance() {
  const std::string name = text_.Name();
  auto found = definitionsByName_.find(name);
  // The name of a definition takes precedence over a pattern. If neither is known, the designator
  // is still read so that the report can name the component.
  if (found == definitionsByName_.end() && (found = definitionsByPattern_.find(name)) == definitionsByPattern_.end()) {
    const std::string designator = text_.Name();
    return notMade_.Add("Components whose definition is missing", designator + " (" + name + ")");
  }
  const PdifDefinition& definition = definitions_[found->second];
  // Each instance works on its own copy, as placing it changes the drawing. Extra texts of the
  // instance are added to this copy too, not to the definition.
  PdifDrawing drawing = definition.Drawing;
  const ValueScope target(drawing_, &drawing);
  Instance instance{&drawing, NewText(text_.Name(), 0, 0), definition.X, definition.Y};
  instance.OnBottom = definition.OnBottom;
  instance.ShowDesignator = definition.ShowDesignator;
  ForEachBlock([&](const std::string& word) {
    if (word == "ATR") return ReadPlacement(instance);
    if (word == "CN") return ReadPadNets(instance);
    if (word != "ASG") return;
    ForEachBlock([&](const std::string& item) {
      if (item == "PN") ReadTextBlock(&instance.PinTexts);
      if (item != "RD") return;
      const std::string text = text_.String();
      const Length x = ReadLength();
      // Replaces the whole designator, place included, so whichever of RD and NL comes later in
      // the file decides where it stands.
      instance.Designator = NewText(text, x, ReadLength());
    });
  });
  PlaceComponent(instance, definition.Pattern);
}

// Pairs of a pin and a net, or the nets of the pads one after the other.
void PdifReader::ReadPadNets(Instance& instance) {
  const std::vector<Pad>& pads = instance.Drawing->Pads;
  std::unordered_map<std::string_view, int> places;
  // The keys are views of the pad names, so the pads must not change while the map is in use. Of
  // pads with the same name, the first one is found.
  for (int pad = 0; pad < int(pads.size()); ++pad) places.emplace(pads[pad].Name, pad);
  const auto padOf = [&](const std::string& name) {
    const auto found = places.find(name);
    return found == places.end() ? -1 : found->second;
  };
  std::string first = text_.String();
  // The first word decides the form. With pads 1 and 2, "1 GND 2 VCC" is read as pairs, while "GND
  // VCC" is dealt out in pad order. A pin that matches no pad gets -1, which PlaceComponent passes
  // over.
  if (first == "*" || padOf(first) >= 0) {
    while (!first.empty()) {
      instance.PadNets.emplace_back(padOf(first), text_.String());
      first = text_.String();
    }
    return;
  }
  for (int pad = 0; pad < int(pads.size()); ++pad) {
    // When the nets run out, the remaining pads get an empty name, which means no net.
    instance.PadNets.emplace_back(pad, first);
    first = text_.String();
  }
}

// About the reference point; lengths follow the scale along X.
void PdifReader::ScaleAndMirror(Instance& instance) {
  if (instance.ScaleX == 1 && instance.ScaleY == 1 && !instance.IsMirrored) return;
  const auto point = [&](Length& x, Length& y) {
    // Mirroring swaps the sign of the X distance: about 1000 at scale 0.5, a point at 1200 lands
    // at 1000 - 100 = 900. Doubles keep large distances from overflowing before HoldToBoard limits
    // them.
    const double from = instance.IsMirrored ? double(instance.X) - x : double(x) - instance.X;
    x = HoldToBoard(instance.X + from * instance.ScaleX);
    y = HoldToBoard(instance.Y + (double(y) - instance.Y) * instance.ScaleY);
  };
  const auto scale = [&](auto&... lengths) { ((lengths = HoldToBoard(std::abs(lengths * instance.ScaleX))), ...); };
  const auto text = [&](TextString& string) {
    point(string.X, string.Y);
    scale(string.Height);
    // A strong reduction could round the height to 0, so at least one unit is kept.
    string.Height = std::max(string.Height, 1);
    string.Mirrored ^= instance.IsMirrored;
  };
  text(instance.Designator);
  for (TextString& string : instance.Drawing->Strings) text(string);
  for (Track& track : instance.Drawing->Tracks) {
    point(track.X1, track.Y1);
    point(track.X2, track.Y2);
    scale(track.Width);
  }
  for (auto& via : instance.Drawing->Vias) point(via.Via.X, via.Via.Y);
  for (Fill& fill : instance.Drawing->Fills) {
    point(fill.X1, fill.Y1);
    point(fill.X2, fill.Y2);
  }
  for (Pad& pad : instance.Drawing->Pads) {
    point(pad.X, pad.Y);
    if (instance.IsMirrored) pad.Rotation = std::fmod(360 - pad.Rotation, 360);
    scale(pad.TopSizeX, pad.TopSizeY, pad.MidSizeX, pad.MidSizeY, pad.BottomSizeX, pad.BottomSizeY, pad.HoleSize);
  }
  for (Arc& arc : instance.Drawing->Arcs) {
    point(arc.X, arc.Y);
    scale(arc.Radius, arc.Width);
    // A full circle must be left alone: 0 and 360 would both turn into 180 and leave no arc.
    if (!instance.IsMirrored || arc.EndAngle - arc.StartAngle == 360) continue;
    // Start and end change places, as mirroring reverses the direction: an arc from 0 to 90
    // becomes 90 to 180. Adding a whole turn to 180 keeps the difference positive for angles up to
    // 360.
    const Real start = std::fmod(540 - arc.EndAngle, 360);
    arc.EndAngle = std::fmod(540 - arc.StartAngle, 360);
    arc.StartAngle = start;
  }
}

// From the place of the definition to that of the component.
void PdifReader::MoveIntoPlace(Instance& instance) {
  PdifDrawing& drawing = *instance.Drawing;
  const auto forEachCopper = [&](auto change) {
    for (Arc& arc : drawing.Arcs) change(arc);
    for (Fill& fill : drawing.Fills) change(fill);
    for (Track& track : drawing.Tracks) change(track);
    for (Pad& pad : drawing.Pads) change(pad);
  };
  if (instance.OnBottom) {
    // Only copper on the top layer changes sides; pads through the board and other layers stay as
    // they are.
    forEachCopper([](PrimitiveHeader& p) { p.Layer = p.Layer == TopLayer ? std::int16_t{BottomLayer} : p.Layer; });
    instance.Designator.Layer = BottomOverlayLayer;
  }
  // Shift, centre and rotation are shared state that the Transform calls below work with, so they
  // must be set before the first of them.
  SetTransformOffset(instance.ShiftX, instance.ShiftY);
  SetTransformCenter(0, 0);
  SetTransformRotation(NormaliseTurn(instance.Angle), false);
  forEachCopper([](auto& primitive) { TransformRecord(&primitive); });
  for (auto& via : drawing.Vias) TransformVia(&via.Via);
  for (TextString& string : drawing.Strings) TransformString(&string);
  TransformString(&instance.Designator);
  // The reference point moves along with the drawing, and must do so before ScaleAndMirror, which
  // measures from it.
  const WorldPoint at = TransformPoint(instance.X, instance.Y);
  instance.X = at.X;
  instance.Y = at.Y;
  ScaleAndMirror(instance);
  // Texts of the pins are only shifted, not turned. They join the drawing after ScaleAndMirror, so
  // they also keep their size and are not mirrored.
  SetTransformRotation(0, false);
  for (TextString& string : instance.PinTexts) {
    TransformString(&string);
    drawing.Strings.push_back(string);
  }
}

void PdifReader::PlaceComponent(Instance& instance, const std::string& pattern) {
  // Must come first: it changes the instance's reference point, which the component takes as its
  // own below.
  MoveIntoPlace(instance);
  const PdifDrawing& drawing = *instance.Drawing;
  Component image = ComponentTemplate;
  image.X = instance.X;
  image.Y = instance.Y;
  Component* component = NewComponentAndAdd(image);
  if (!component) return;
  names_.SetPattern(component, pattern);
  component->Rotation = NormaliseTurn(instance.Angle);
  component->Unlocked = false;
  component->ShowDesignator = instance.ShowDesignator;
  TextString comment = PlainText({});
  comment.X = instance.X;
  comment.Y = instance.Y;
  if (instance.OnBottom) comment.Layer = BottomOverlayLayer;
  SetComponentDesignator(component, NewString(instance.Designator));
  SetComponentComment(component, NewString(comment));
  SetComponentLayer(component, instance.OnBottom ? BottomLayer : TopLayer);
  for (const Track& track : drawing.Tracks) PlaceForeign(NewTrack, track, component);
  for (const Arc& arc : drawing.Arcs) PlaceForeign(NewArc, arc, component);
  for (const Fill& fill : drawing.Fills) PlaceForeign(NewFill, fill, component);
  for (const auto& via : drawing.Vias) PlaceVia(via, component, nullptr);
  for (const TextString& string : drawing.Strings) PlaceForeign(NewString, string, component);
  // Runs parallel to drawing.Pads, nulls included, since PadNets refers to pads by index.
  std::vector<Pad*> pads;
  for (const Pad& pad : drawing.Pads) pads.push_back(PlacePad(pad, component));
  for (const auto& [pad, name] : instance.PadNets) {
    // The net is made even when its pin is unknown, because the lookup comes before the check of
    // the pad.
    Net* net = FindOrCreateNet(name);
    if (!net || pad < 0 || !pads[pad]) continue;
    SetNet(pads[pad], net);
    nodePads_.push_back(pads[pad]);
  }
  // The boxes of the texts are brought up to date before that of the component is computed.
  ForEachStringInList(UpdateStringBox, component->Strings);
  UpdateStringBox(component->Designator);
  UpdateStringBox(component->Comment);
  ComputeComponentBox(component);
}

void PdifReader::ReadNets() {
  ForEachBlock([&](const std::string& word) {
    if (word != "N") return;
    // The Take methods attach what they place to net_. It is cleared again after the block so that
    // later graphics on the board do not inherit the net.
    net_ = FindOrCreateNet(text_.Name());
    ForEachBlock([&](const std::string& kind) {
      if (kind == "DG") ReadGraphics(true);
    });
    net_ = nullptr;
  });
}

// An empty name and "?" both stand for no net, so callers must expect null.
Net* PdifReader::FindOrCreateNet(std::string_view name) {
  return name.empty() || name == "?" ? nullptr : names_.NetOf(name);
}

}  // namespace kdx
