// router_copper.h: the tests that every new piece of copper must pass, and the pieces that all passes are made of.
// They work for the current net and connection (current_net.h), in the sizes that its rules give.
#pragma once

#include "boarddb/records.h"
#include "geometry/shapes.h"
#include "geometry/types.h"

namespace kdx {

bool AreViasAllowed();   // by the router settings
bool MayChangeLayers();  // the same, and there is another layer

// Whether there is room. After an abort the answer is no, also when it comes while they let events in.
bool IsTrackSegmentClear(Length x1, Length y1, Length x2, Length y2, int layer);
bool IsViaSiteClear(Length x, Length y, int layerA, int layerB);
bool IsPadSiteClear(Length x, Length y);  // for a pad as AddRouterPad makes it

// What was in the way when there was no room: the last such primitive.
extern PrimitiveHeader* HitPrimitive;
// One more obstacle, on all layers. It is no primitive: HitPrimitive stays.
void SetExtraObstacleCircle(Length x, Length y, Length radius);
void ClearExtraObstacle();

// What a new track must keep clear of others, and a new via on one layer or all.
ClearanceShape TrackTestShape(Length x1, Length y1, Length x2, Length y2, int layer);
ClearanceShape ViaTestShape(Length x, Length y, int layer);

// Holes of one net need room, too: the hole of a pad or via, without a radius where there is none, and what must stay
// between two.
Circle GetHole(const PrimitiveHeader* primitive);
inline constexpr Length holeDistance = 5 * unitsPerMil;
bool MeetsOtherHole(Length x, Length y);  // the hole of a new via

// These add and count a piece, record it while UndoRecordingOn is set, and add it to the spatial index. Without memory
// they add nothing. A track also completes the connection, even one without length. `width`: 0 for that of the net.
Track* AddRouterTrack(Length x1, Length y1, Length x2, Length y2, int layer, Length width = 0);
Via* AddRouterVia(Length x, Length y, int layerA, int layerB);
Pad* AddRouterPad(Length x, Length y, int planeCode);
Arc* AddRouterArc(Length centreX, Length centreY, Length radius, Real startAngle, Real endAngle, int layer,
                  Length width = 0);

// These record what they do, as the others.
void MoveRouterTrackEnd(Track* track, bool isFirst, WorldPoint to);
void RemoveRouterCopper(RoutedPrimitive* copper);

// From the centre line of a new track to the edge of other copper.
Length ClearanceToPad();
Length ClearanceToTrack();
Length ClearanceToVia();
Length ClearanceToArc();
Length ClearanceToFill();
Length ClearanceToText();

// The layers that a via between two layers joins: a pair, or all of them.
struct ViaSpan {
  int First, Last;
};
ViaSpan GetViaSpan(int layerA, int layerB);

}  // namespace kdx
