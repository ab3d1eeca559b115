// track_corner.h: where the next segment bends between its start and the cursor.
#pragma once

#include "boarddb/records.h"

namespace kdx {

struct CornerArc {
  Length CentreX = 0, CentreY = 0, Radius = 0;
  int StartAngle = 0, EndAngle = 0;  // degrees, counterclockwise
};

enum CornerModes { AnyAngleCorner = 1, RightAngleCorner, DiagonalCorner, ArcCorner };

// The segment that is being placed, for whoever places tracks or outlines. What the rubber band shows is kept apart
// from what was computed last: drawing the same once more takes it off the picture.
struct TrackPlacementState {
  Length LegStartX = 0, LegStartY = 0;
  Length CornerX = 0, CornerY = 0;
  CornerArc Arc;  // in place of the first leg; without a radius there is none

  Length DrawnCornerX = 0, DrawnCornerY = 0, DrawnCursorX = 0, DrawnCursorY = 0;
  CornerArc DrawnArc;
  int DrawnLayer = 0;
  Length DrawnWidth = 0;
};
extern TrackPlacementState trackPlacement;

// From the leg start, the location of the board and the corner mode of the options.
void ComputeTrackCorner();

Arc MakeCornerArc(Length width);  // an image of the arc, on the current layer

// Takes corner, arc, location, layer and width over into the drawn values.
void TakeDrawnValues();

}  // namespace kdx
