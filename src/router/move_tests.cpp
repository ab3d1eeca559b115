// move_tests.cpp: the answers, each at a place that follows from its move.
#include "router/move_tests.h"

#include "boarddb/primitive.h"
#include "clearance/current_net.h"
#include "router/copper_cells.h"
#include "router/grid_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

constexpr int placeBits = 17;

}  // namespace

// Has to come before the first FindRoom, which picks one of the 2^17 answers without looking at
// the size.
void MoveTests::Reset() { answers_.assign(std::size_t{1} << placeBits, {}); }

void MoveTests::Owners::Add(const Net* net) {
  // No net counts as several, since such copper is in the way of whichever net asks.
  AreSeveral |= !net || (Only && Only != net);
  Only = net;
}

void MoveTests::Ask(Answer& answer, const PathSegment& move) {
  answer.Staying = answer.Removable = {};
  answer.IsAnyNear = false;
  const ClearanceShape shape = TrackTestShape(move.X1, move.Y1, move.X2, move.Y2, move.Layer);
  gridRun.Obstacles.ForEachNear(shape, [&](const PrimitiveHeader* copper, const ClearanceShape& taken) {
    answer.IsAnyNear = true;
    if (!ShapesOverlap(taken, shape)) return true;
    const bool mayBeOwn = copper->Kind != RecordKind::String;
    (RemovableOwner(copper) ? answer.Removable : answer.Staying).Add(mayBeOwn ? GetNetOnBoard(copper) : nullptr);
    // Once copper that stays belongs to several, FindRoom says Taken for each net, so the rest
    // need not be looked at.
    return !answer.Staying.AreSeveral;
  });
}

RoomForRun MoveTests::FindRoom(int plane, int index, int direction, const PathSegment& move, bool mayDisplace) {
  // The 1 added keeps a key from being 0, the Move of an empty answer: index 2, plane 1, direction
  // 3 give (512 | 8 | 2) + 1 = 523.
  const std::uint64_t key = (std::uint64_t(index) << 8 | std::uint64_t(plane) << 3 | unsigned(direction - 1)) + 1;
  Answer& answer = answers_[key * 0x9E3779B97F4A7C15 >> (64 - placeBits)];
  const std::uint32_t surroundings = gridRun.Cells.Surroundings(plane)[index];
  // The net is not compared: an answer holds owners, and so serves the next net too.
  if (answer.Move != key || answer.Surroundings != surroundings) {
    answer.Move = key;
    answer.Surroundings = surroundings;
    Ask(answer, move);
  }
  const Net* const net = GetCurrentNet();
  if (answer.Staying.Block(net) || (!mayDisplace && answer.Removable.Block(net))) return RoomForRun::Taken;
  return answer.IsAnyNear ? RoomForRun::Shared : RoomForRun::Free;
}

}  // namespace kdx
