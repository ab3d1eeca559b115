// picking.h: finds the object under a point, and whatever the user points at by a fixed priority.
#pragma once

#include "boarddb/walks.h"

namespace kdx {

// The results of the last search of each kind; null when it found nothing. Whether a find belongs to a component is
// asked of the find itself.
extern RegionIterator PickIterator;
inline Track*& PickedTrack = PickIterator.Track;
inline Pad*& PickedPad = PickIterator.Pad;
inline Via*& PickedVia = PickIterator.Via;
inline Arc*& PickedArc = PickIterator.Arc;
inline Fill*& PickedFill = PickIterator.Fill;
inline TextString*& PickedString = PickIterator.String;
inline Polygon*& PickedPolygon = PickIterator.Polygon;
inline Net*& PickedNet = PickIterator.Net;
inline Component*& PickedComponent = PickIterator.Component;

// The layer of a find, unless that is Multi-Layer.
void MakeLayerCurrent(int layer);

// These search the current layer first, then all, and make the layer of the find current.
// Tracks: first those whose centre line runs through the point, then those that lie near it.
void FindTrackAt(Length x, Length y);
void FindArcAt(Length x, Length y);
void FindFillAt(Length x, Length y);
void FindBoardPadAt(Length x, Length y);
void FindAnyPadAt(Length x, Length y);  // also those of components
void FindFreeStringAt(Length x, Length y);
void FindStringAt(Length x, Length y);  // also designators and comments
void FindPolygonAt(Length x, Length y);

// These leave the current layer alone.
void FindTrackAtOnLayer(Length x, Length y);
void FindTrackNearAt(Length x, Length y);
void FindTrackThroughPoint(Length x, Length y);
void FindComponentPadAt(Length x, Length y);  // of pads on both sides the one on the current layer
void FindPadAt(Length x, Length y);  // board pads of the current layer and Multi-Layer, then those of components
void FindViaAt(Length x, Length y);
void FindViaAtOnLayer(Length x, Length y);
void FindArcAtOnLayer(Length x, Length y);
void FindFillAtOnLayer(Length x, Length y);
void FindComponentAt(Length x, Length y);

// A track, else with `useVia` a via.
void FindTrackOrViaTrackAt(Length x, Length y, bool useVia);

// The same at the last click.
void FindTrackAtClick();
void FindTrackOrViaTrackAtClick(bool useVia);
void FindBoardPadAtClick();
void FindAnyPadAtClick();
void FindViaAtClick();
void FindArcAtClick();
void FindFillAtClick();
void FindFreeStringAtClick();
void FindStringAtClick();
void FindComponentAtClick();

enum class PickCode { Nothing, TrackEnd, Fill, Pad, Via, Track, String, Arc, Component };

// What lies under the last click: the first kind that is shown and has something there.
PickCode PickItemForChange();  // pads of components, too
PickCode PickItemForSelect();
PickCode PickItemForMove();  // designators and comments, too

Net* NetOfItemAtClick();  // null for a component and for nothing

}  // namespace kdx
