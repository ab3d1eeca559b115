// fill_commands.cpp: command 530, which turns the selected tracks into fills.
#include <map>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/progress.h"
#include "pour/commands/polygon_commands.h"
#include "pour/fills.h"
#include "pour/hatch.h"

namespace kdx {

namespace {

// Those of one polygon, or free ones.
std::vector<Fill> Convert(const std::vector<Track>& tracks, const Polygon* polygon) {
  // Declared outside the `if` because `rules` keeps a pointer to it, which both conversions below
  // use. Free tracks go with default rules, without obstacles.
  std::optional<PourObstacles> obstacles;
  HatchRules rules;
  if (polygon) {
    obstacles.emplace(PourExemptions{polygon->PourOverSameNet ? GetNetOnBoard(polygon) : nullptr, polygon},
                      LoadRuleClearances());
    rules = {&*obstacles, PourGridOf(*polygon)};
  }
  std::vector<Fill> fills = ConvertHorizontalTracks(tracks, rules);
  if (!OperationAborted) Append(fills, ConvertVerticalTracks(tracks, rules));
  return fills;
}

}  // namespace

// Makes all fills off the board first. Only when that has ended without an abort are the tracks
// exchanged for them, in one undo group, so an abort leaves the board as it was.
void ConvertTracksToFills() {
  std::vector<Track*> selected;
  std::map<std::pair<const Polygon*, bool>, std::vector<Track>> images;  // locked ones become fills of their own
  WorldBox box = noBox;
  ForEachTrack([&](Track* track) {
    const bool isLevel = track->Y1 == track->Y2, isUpright = track->X1 == track->X2;
    // Equal flags mean a slanted track (both false) or a dot (both true). A track from (10, 5) to
    // (90, 5) is level only and is taken.
    if (!IsPrimitiveSelected(track) || isLevel == isUpright) return;  // a dot would leave nothing
    selected.push_back(track);
    images[{track->Polygon, track->Unlocked}].push_back(*track);
    box = UnionBox(box, GetTrackIndexBox(track));
  });
  if (selected.empty()) return ShowNoneSelectedMessage("Level Or Upright Tracks");
  if (!MayTakeSelected({selected.begin(), selected.end()})) return;
  const BusyCursor busy;
  std::vector<Fill*> fills;
  for (const auto& [kind, tracks] : images)
    for (const Fill& image : Convert(tracks, kind.first)) {
      // After an abort the loops run on but make nothing more.
      Fill* fill = OperationAborted ? nullptr : NewFill(image);
      if (!fill) continue;
      SetNet(fill, image.Net);
      SetUnlocked(fill, kind.second);
      fill->Polygon = image.Polygon;
      if (IsPrimitiveSelected(fill->Polygon)) SelectPrimitive(fill);
      fills.push_back(fill);
    }
  if (OperationAborted) {
    // None of these is on the board yet, so they are freed here.
    for (Fill* fill : fills) FreeFill(fill);
    return;
  }
  BeginUndoGroup("Tracks to Fills");
  for (Track* track : selected) RemoveRecorded(track);
  for (Fill* fill : fills) AddFillRecorded(fill);
  MarkBoardModified();
  // The box was gathered in the first walk, while the tracks were still on the board.
  RedrawArea(box);
}

}  // namespace kdx
