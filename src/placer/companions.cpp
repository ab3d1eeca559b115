// companions.cpp: follows the small nets of each small part to the chips at their ends.
#include "placer/companions.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <set>
#include <utility>
#include <vector>

namespace kdx {

namespace {

constexpr std::size_t mostLands = 4, chipFrom = 8;  // of a companion, and of what it belongs to
constexpr int mostOnNet = 5;                        // lands

class CompanionSearch {
 public:
  explicit CompanionSearch(std::span<PlacedUnit> units) : units_(units) {
    for (int i = 0; i < int(units.size()); ++i)
      for (const PlacedUnit::Land& land : units[i].Lands) {
        if (land.Net < 0) continue;
        if (land.Net >= int(lands_.size())) lands_.resize(land.Net + 1);
        lands_[land.Net].emplace_back(i, &land);
      }
    for (const PlacedUnit& unit : units)
      for (const PlacedUnit::Pin& pin : unit.Pins) ties_ = std::max(ties_, pin.Net + 1);
    ties_ = std::max(ties_, int(lands_.size()));
  }

  void Run() {
    for (int i = 0; i < int(units_.size()); ++i) {
      if (!units_[i].Movable || units_[i].Leader >= 0) continue;
      const std::vector<int> nets = SmallNetsOf(i);
      if (nets.size() != 2) continue;
      // Whoever it is joined to at once comes first: the way through another part may lead on to others.
      if (!TieToOnly(i, nets, 0, true) && !TieToOnly(i, nets, 1, true)) TieToOnly(i, nets, 1, false);
    }
  }

 private:
  bool IsSmall(int net) const { return net >= 0 && int(lands_[net].size()) <= mostOnNet; }

  std::vector<int> SmallNetsOf(int index) const {
    std::vector<int> nets;
    if (units_[index].Lands.size() <= mostLands)
      for (const PlacedUnit::Land& land : units_[index].Lands)
        if (IsSmall(land.Net) && std::ranges::count(nets, land.Net) == 0) nets.push_back(land.Net);
    return nets;
  }

  void AddChips(int from, int net, int partsBetween, std::set<int>& chips) const {
    for (const auto& [unit, land] : lands_[net]) {
      if (unit == from) continue;
      if (units_[unit].Lands.size() >= chipFrom) chips.insert(unit);
      if (partsBetween == 0) continue;
      for (const int next : SmallNetsOf(unit))
        if (next != net) AddChips(unit, next, partsBetween - 1, chips);
    }
  }

  // To the one chip that both nets lead to, or any of them.
  bool TieToOnly(int index, const std::vector<int>& nets, int partsBetween, bool fromBoth) {
    std::array<std::set<int>, 2> chips;
    for (int n : {0, 1}) AddChips(index, nets[n], partsBetween, chips[n]);
    std::vector<int> own;
    if (fromBoth)
      std::ranges::set_intersection(chips[0], chips[1], std::back_inserter(own));
    else
      std::ranges::set_union(chips[0], chips[1], std::back_inserter(own));
    if (own.size() == 1) Tie(index, nets, own[0]);
    return !own.empty();
  }

  void Tie(int index, const std::vector<int>& nets, int chip) {
    for (const int net : nets) {
      const auto landOn = [&](int unit) -> const PlacedUnit::Land* {
        const auto found = std::ranges::find_if(lands_[net], [&](const auto& land) { return land.first == unit; });
        return found == lands_[net].end() ? nullptr : found->second;
      };
      const PlacedUnit::Land *const own = landOn(index), *const pin = landOn(chip);
      if (!pin) continue;
      units_[index].Pins.push_back({ties_, MiddleOf(own->Box)});
      units_[chip].Pins.push_back({ties_++, MiddleOf(pin->Box)});
      units_[index].Leader = chip;
    }
  }

  const std::span<PlacedUnit> units_;
  std::vector<std::vector<std::pair<int, const PlacedUnit::Land*>>> lands_;  // on each net, with their units
  int ties_ = 0;                                                             // the number of the next one
};

}  // namespace

void TieCompanions(std::span<PlacedUnit> units) { CompanionSearch(units).Run(); }

}  // namespace kdx
