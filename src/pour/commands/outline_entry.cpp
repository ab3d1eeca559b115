// outline_entry.cpp: the outline of a polygon, clicked corner after corner.
#include "pour/commands/outline_entry.h"

#include <cstdlib>

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/texts.h"
#include "edit/track_corner.h"
#include "pour/commands/outline_figure.h"
#include "pour/vertices.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/shapes.h"

namespace kdx {

namespace {

// Lets the user click an outline corner by corner and closes it. Run takes the start point, then
// repeats EnterSegment, in which HandleKey changes the corner mode or takes a vertex back and
// CommitCorner adds the corner on Enter. The figure in progress lives in the shared
// trackPlacement, so TakeFigure must follow each change of the last vertex or the mode. The static
// `drawn` leads the rubber band's plain callback to the running entry. Corner arcs belong to the
// outline until its receiver takes them over, and a failed entry frees them.
class OutlineEntry {
 public:
  explicit OutlineEntry(Length trackWidth) : width_(std::max(trackWidth, 10)) {}
  bool Run();
  Polygon outline;  // LastVertex counts what was entered so far

 private:
  int AskPoint() const;  // within the board, with the width of the tracks
  bool EnterSegment();   // false ends the entry
  void HandleKey(int key);
  void AddOutlineVertex(WorldPoint point, Arc* arc);
  bool CommitCorner();
  void TakeFigure();
  WorldPoint LastPoint() const { return std::as_const(outline).Vertices[outline.LastVertex]; }

  static void DrawOutlineAndBand();
  static const OutlineEntry* drawn;
  const Length width_;
};

const OutlineEntry* OutlineEntry::drawn = nullptr;

// Draws from the Drawn... values, not the live ones: in exclusive-or a figure vanishes only when
// exactly the same one is drawn again.
void OutlineEntry::DrawOutlineAndBand() {
  const TrackPlacementState& s = trackPlacement;
  DrawOutlineFigure(drawn->outline, s.DrawnLayer, s.DrawnWidth);
  const auto leg = [&](WorldPoint from, WorldPoint to) {
    if (from != to) DrawTrackOutline(from.X, from.Y, to.X, to.Y, s.DrawnWidth);
  };
  const WorldPoint start{s.LegStartX, s.LegStartY}, corner{s.DrawnCornerX, s.DrawnCornerY};
  // An arc takes the place of the first leg. The second, from the corner to the cursor, is
  // straight in either case.
  if (s.DrawnArc.Radius > 0)
    DrawWideArc(s.DrawnArc.CentreX, s.DrawnArc.CentreY, s.DrawnArc.StartAngle, s.DrawnArc.EndAngle, s.DrawnArc.Radius,
                s.DrawnWidth);
  else
    leg(start, corner);
  leg(corner, {s.DrawnCursorX, s.DrawnCursorY});
}

int OutlineEntry::AskPoint() const {
  const Length margin = width_ / 2;
  return TrackCursor(margin, margin, maxCoordinate - margin, maxCoordinate - margin);
}

void OutlineEntry::TakeFigure() {
  // ComputeTrackCorner works from the start of the leg, so that has to be set first.
  trackPlacement.LegStartX = LastPoint().X;
  trackPlacement.LegStartY = LastPoint().Y;
  ComputeTrackCorner();
  TakeDrawnValues();
  trackPlacement.DrawnWidth = width_;
}

bool OutlineEntry::Run() {
  const ValueScope cornerMode(Options->CornerMode, int{DiagonalCorner});
  // Must be set before the first RubberBand, whose callback follows this pointer.
  const ValueScope shown(drawn, static_cast<const OutlineEntry*>(this));
  SetStatusMessage(GetMessageText(388));
  int key;
  do key = AskPoint();
  while (!IsEnterOrEscape(key));
  if (key == KeyEscape) {
    ClearStatusMessage();
    return false;
  }
  outline.Vertices[0] = GetLocationXY();
  SetStatusMessage(GetMessageText(387));
  // Escape ends only the loop here: the vertices entered so far still make the outline.
  while (EnterSegment() && !OperationAborted) {
  }
  ClearStatusMessage();
  // Closes an outline that ended elsewhere than at its start. An arc closed by one straight edge
  // then has LastVertex 2 and is accepted; the start point alone has 0 and is not.
  if (LastPoint() != outline.Vertices[0]) outline.Vertices[++outline.LastVertex] = outline.Vertices[0];
  outline.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  return !OperationAborted && outline.LastVertex >= 2;
}

bool OutlineEntry::EnterSegment() {
  TakeFigure();
  RubberBand band(DrawOutlineAndBand);
  for (;;) {
    const int key = AskPoint();
    // What changes the outline or trackPlacement while the band is up belongs inside Around, since
    // the callback draws from both.
    band.Around([&] { HandleKey(key); });
    if (key == KeyEscape) return false;
    if (key != KeyEnter) continue;
    bool goesOn = true;
    band.Around([&] {
      goesOn = CommitCorner();
      TakeFigure();
    });
    return goesOn;
  }
}

void OutlineEntry::HandleKey(int key) {
  // Runs from 1 up to ArcCorner, then back to 1.
  if (key == KeySpace) Options->CornerMode = Options->CornerMode % ArcCorner + 1;
  if (key == KeyBackspace && outline.LastVertex > 0) {
    // An arc is kept with the vertex where it ends. Clearing the slot keeps FreeCornerArcs from
    // freeing it again.
    FreeArc(std::exchange(outline.CornerArcs[outline.LastVertex], nullptr));
    --outline.LastVertex;
  }
  TakeFigure();
}

// Where the outline goes straight on along X or Y, its last corner moves.
void OutlineEntry::AddOutlineVertex(WorldPoint point, Arc* arc) {
  const int last = outline.LastVertex;
  // After (0, 0) and (100, 0), the point (250, 0) replaces the second vertex and LastVertex stays
  // 1. An arc on either side forbids this, as it ends at its vertex.
  if (last > 0 && !arc && !outline.CornerArcs[last]) {
    const WorldPoint before = outline.Vertices[last - 1], at = outline.Vertices[last];
    if ((point.X == at.X && at.X == before.X) || (point.Y == at.Y && at.Y == before.Y)) {
      outline.Vertices[last] = point;
      return;
    }
  }
  outline.Vertices[last + 1] = point;
  outline.CornerArcs[last + 1] = arc;
  ++outline.LastVertex;
}

// Returns whether the entry goes on. An arc corner never ends it, unless NewArc fails.
bool OutlineEntry::CommitCorner() {
  const TrackPlacementState& s = trackPlacement;
  const WorldPoint start = LastPoint(), corner{s.CornerX, s.CornerY}, first = outline.Vertices[0];
  if (corner == start) return true;
  // Were mostVertices 100, the new vertex could have index 98 at most, which leaves 99 for Run to
  // close with.
  const bool fits = outline.LastVertex + 1 < mostVertices - 1;  // with room for the closing vertex
  if (s.Arc.Radius > 0) {
    if (!fits) return true;
    Arc* arc = NewArc(MakeCornerArc(width_));
    if (!arc) return false;
    NormalizeArcAngles(arc);
    AddOutlineVertex(corner, arc);
    return true;
  }
  // A corner on the start point is the closing vertex itself, so it may take the place kept for
  // that.
  if (fits || corner == first) AddOutlineVertex(corner, nullptr);
  // Ends when the corner is nearer to the start than the width in both X and Y: with width 10, (9,
  // 9) away ends the entry and (10, 0) does not. The difference is taken in 64 bits so that it
  // cannot overflow.
  return std::abs(std::int64_t{corner.X} - first.X) >= width_ || std::abs(std::int64_t{corner.Y} - first.Y) >= width_;
}

}  // namespace

std::optional<Polygon> EnterPolygonOutline(Length trackWidth) {
  OutlineEntry entry(trackWidth);
  if (entry.Run()) return std::move(entry.outline);
  FreeCornerArcs(entry.outline);
  return std::nullopt;
}

void FreeCornerArcs(Polygon& outline) {
  for (int i = 0; i <= outline.LastVertex; ++i)
    if (std::as_const(outline).CornerArcs[i]) FreeArc(std::exchange(outline.CornerArcs[i], nullptr));
}

}  // namespace kdx
