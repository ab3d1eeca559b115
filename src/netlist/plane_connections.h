// plane_connections.h: nets that are tied to an internal plane, and nets that meet on one.
#pragma once

#include "boarddb/records.h"

namespace kdx {

class StepChanges;

// These change the pads of the net, recorded while UndoRecordingOn is set. Plane layer and style of the net change,
// too: these are for the caller to record.
void ConnectNetToPlaneCode(Net* net, int code);  // a plane connection code of pads; says what stands in the way
void ConnectNetToPlane(Net* net);                // by its plane layer and style
void DisconnectNetFromPlane(Net* net);

// A pad that came from one net to another leaves the plane of the first and joins that of the second. Recorded.
void FollowPlaneOfNet(Pad* pad, const Net* former);

// Looks whether a step has brought a second net to a plane, or to a region of one.
void NoteNetsOnOnePlane(const StepChanges& step);
void WarnOfNetsOnOnePlane();  // says once what was noted, and what connecting a net has found
void ForgetNetsOnOnePlane();

}  // namespace kdx
