// pattern.h: the primitives of a component that are on no board yet, and whole copies of components and primitives.
#pragma once

#include <array>
#include <utility>

#include "boarddb/records.h"

namespace kdx {

// Lists that the caller holds, as the Push constructors fill them, with places relative to the component's reference
// point. Frees what is left in it; so it may not live longer than the pools that its records come from (pool.h).
struct PatternLists {
  Via* Vias = nullptr;
  Pad* Pads = nullptr;
  Track* Tracks = nullptr;
  Fill* Fills = nullptr;
  Arc* Arcs = nullptr;
  TextString* Strings = nullptr;

  PatternLists() = default;
  PatternLists(PatternLists&& other) noexcept { *this = std::move(other); }
  PatternLists& operator=(PatternLists&& other) noexcept;
  ~PatternLists() { Clear(); }

  void Clear();
  std::array<Record*, 6> Heads() const { return {Vias, Pads, Tracks, Fills, Arcs, Strings}; }
  std::array<Record*, 6> Release();  // the same, and they are the caller's now
};

// The whole lists become the own lists of a component that has none.
void GiveToComponent(Component* component, PatternLists&& lists);
// Everything moved by (dx, dy) and added to the board itself.
void AddToBoard(PatternLists&& lists, Length dx, Length dy);

// A copy in no list, not selected, that names no net, connection, polygon or owner, and has the number of the original.
// Null when memory is exhausted, which has been reported. That of a component has copies of its texts and own
// primitives, in the same order.
Component* DuplicateComponent(const Component* component);
Track* DuplicateTrack(const Track* track);  // null, too, for one without length
Via* DuplicateVia(const Via* via);
Pad* DuplicatePad(const Pad* pad);
Fill* DuplicateFill(const Fill* fill);
Arc* DuplicateArc(const Arc* arc);
TextString* DuplicateString(const TextString* string);
Polygon* DuplicatePolygon(const Polygon* polygon);                      // with copies of its corner arcs
PrimitiveHeader* DuplicatePrimitive(const PrimitiveHeader* primitive);  // by its kind

}  // namespace kdx
