// board_list.h: what lies on a board, to be compared as a whole.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "boarddb/connection.h"
#include "support/boards.h"

namespace kdx {

// Everything that lies on the board, a line each, in mils.
class BoardList {
 public:
  // All the work is done here, so the list is a snapshot: later changes to the board don't reach
  // it.
  BoardList() {
    const auto arc = [this](Arc* a) {
      // The angles go in as ready text, because Add would turn numbers in its list into mils.
      Add("arc", a, {a->X, a->Y, a->Radius, a->Width}, Angle(a->StartAngle) + Angle(a->EndAngle));
    };
    const auto fill = [this](Fill* f) { Add("fill", f, {f->X1, f->Y1, f->X2, f->Y2}); };
    const auto pad = [this](Pad* p) {
      // Shape, rotation and plane appear only where they differ from the plain case, so a round,
      // unturned pad shows just its place, sizes and hole.
      Add("pad " + p->Name, p, {p->X, p->Y, GetPadSizeX(p), GetPadSizeY(p), p->HoleSize},
          std::string(GetPadShape(p) == RectangularShape ? " square" : "") +
              (p->Rotation != 0 ? Angle(p->Rotation) : "") +
              (p->PlaneConnection ? " plane " + std::to_string(p->PlaneConnection) : ""));
    };
    const auto text = [this](TextString* t) {
      // Full turns are dropped: 450 reads as 90°, and 360 as 0°.
      Add("'" + t->Text + "'", t, {t->X, t->Y, t->Height},
          Angle(std::fmod(t->Rotation, 360)) + (t->Mirrored ? " mirrored" : ""));
    };
    const auto track = [this](Track* t) {
      // The ends are put in order, by x and then by y, so a track reads the same whichever end it
      // was drawn from.
      const auto [from, to] = std::minmax({std::pair(t->X1, t->Y1), std::pair(t->X2, t->Y2)});
      Add("track", t, {from.first, from.second, to.first, to.second, t->Width});
    };
    const auto via = [this](Via* v) {
      Add("via", v, {v->X, v->Y, v->Diameter, v->HoleSize},
          v->DrillPair ? " pair " + std::to_string(v->DrillPair) : "");
    };
    ForEachPolygon([this](Polygon* p) { Add("polygon", p, {p->BoxX1, p->BoxY1, p->BoxX2, p->BoxY2, p->TrackWidth}); });
    ForEachArc(arc), ForEachFill(fill), ForEachPad(pad), ForEachString(text), ForEachTrack(track), ForEachVia(via);
    ForEachComponent([&](Component* c) {
      Add(c->Pattern, c, {c->X, c->Y}, c->Unlocked ? "" : " locked");
      // Hidden designators and comments are left out.
      if (c->ShowDesignator) text(c->Designator);
      if (c->ShowComment) text(c->Comment);
      // The same lambdas serve for free primitives and for members; Add tells them apart by the
      // owner.
      ForEachComponentPrimitive(c, arc, fill, pad, text, track, via);
    });
    ForEachNet([&](Net* net) {
      int nodes = 0, connections = 0, routed = 0;
      for (NetNode* node = net->Nodes; node; AdvanceNode(node)) ++nodes;
      for (Connection* c = net->Connections; c; AdvanceConnection(c)) ++connections, routed += IsConnectionRouted(c);
      lines_.push_back("net " + net->Name + " " + std::to_string(nodes) + " nodes " + std::to_string(connections) +
                       " connections " + std::to_string(routed) + " routed");
    });
    // Sorting makes the text independent of the order in the board's lists.
    std::sort(lines_.begin(), lines_.end());
  }
  std::string Text() const {
    // The leading line break lets the text be compared with a raw string that starts on a line of
    // its own.
    std::string text = "\n";
    for (const std::string& line : lines_) text += line + "\n";
    return text;
  }

 private:
  static std::string Number(double value) {
    char digits[40];
    std::snprintf(digits, sizeof digits, " %.6g", value);
    return digits;
  }
  // Whole degrees only: 44.6 becomes 45°, so smaller differences don't show.
  static std::string Angle(Real angle) { return " " + std::to_string(std::lround(angle)) + "°"; }
  void Add(const std::string& kind, const PrimitiveHeader* p, std::initializer_list<Length> lengths,
           const std::string& more = "") {
    std::string line = kind;
    // Rounds to a tenth of a mil at 10000 units per mil: 123456 gives 123.456, then 123, and is
    // written as 12.3.
    for (Length length : lengths) line += Number(std::nearbyint(length / 1000.0) / 10);
    line += more + " L" + std::to_string(p->Layer);
    // Strings are written without their net even if they have one.
    if (p->Net && p->Kind != RecordKind::String) line += " " + p->Net->Name;
    if (p->Owner) line += " of " + GetComponentDesignatorText(p->Owner);
    lines_.push_back(line);
  }

  std::vector<std::string> lines_;
};

}  // namespace kdx
