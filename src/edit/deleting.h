// deleting.h: takes objects off the board, each in a step of the history of its own.
#pragma once

#include "boarddb/searches.h"

namespace kdx {

// These ask first when the user wants that. Primitives of a component with locked primitives stay, and designators and
// comments are only hidden.
void DeleteTrack(Track* track);
void DeleteVia(Via* via);
void DeletePad(Pad* pad);
void DeleteFill(Fill* fill);
void DeleteArc(Arc* arc);
void DeleteString(TextString* string);
void DeleteComponent(Component* component);
void DeleteItem(PrimitiveHeader* item);  // of any of these kinds; beeps for null

// What lies on the board itself and passes the test goes, recorded in the present step. Drawing, checking and marking
// the board modified is left to the caller.
void DeleteMatchingTracks(Predicate<Track> test);
void DeleteMatchingVias(Predicate<Via> test);
void DeleteMatchingArcs(Predicate<Arc> test);
void DeleteMatchingFills(Predicate<Fill> test);
void DeleteMatchingStrings(Predicate<TextString> test);
void DeleteMatchingPads(Predicate<Pad> test);  // not the open ends of connections
void DeleteMatchingComponents(Predicate<Component> test);

}  // namespace kdx
