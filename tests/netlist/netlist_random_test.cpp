// netlist_random_test.cpp: netlists as schematics change them, loaded over a routed and poured board: afterwards the
// board has the nets of the file, no copper between pins that stayed together is missing, and all that went is named.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>
#include <sstream>

#include "boarddb/lookups.h"
#include "boarddb/polygon.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "clearance/sweeps.h"
#include "common/options.h"
#include "files/libraries.h"
#include "netlist/follow_copper.h"
#include "netlist/joined_copper.h"
#include "netlist/netlist_load.h"
#include "netlist/netlist_start.h"
#include "pour/pour.h"
#include "support/boards.h"
#include "support/copper_judge.h"
#include "support/files.h"

namespace kdx {
namespace {

// What the schematic knows.
struct Schematic {
  std::map<std::string, std::string> Parts;           // patterns by designator
  std::map<std::string, std::set<std::string>> Nets;  // pins by name
  // One counter serves parts and nets alike, so no name is given twice: the test's first 60 nets
  // are N1 to N60 and its first part is U61. A removed part's designator never returns for a
  // different part.
  int Named = 0;

  std::string NewName(const char* what) { return what + std::to_string(++Named); }
  // A pin is in at most one net, since each edit takes it out of its old net before putting it in
  // another; the first hit is therefore the only one. A pin in no net gives an empty name.
  std::string NetOf(const std::string& pin) const {
    for (const auto& [name, pins] : Nets)
      if (pins.contains(pin)) return name;
    return "";
  }
};

struct Pattern {
  const char* Name;
  std::vector<const char*> Pins;  // some have two pads
  Length Step;
};
// SIP2 and SIP2W have the same pins and differ only in the step, so an exchange keeps the nets but
// moves the pads: from 100 and 200 mil to 120 and 240.
const std::vector<Pattern> patterns = {{"SIP2", {"1", "2"}, Mil(100)},
                                       {"SIP2W", {"1", "2"}, Mil(120)},
                                       {"SIP3", {"1", "2", "3"}, Mil(100)},
                                       {"USB", {"1", "2", "3", "S", "S", "S"}, Mil(100)},
                                       {"DIP8", {"1", "2", "3", "4", "5", "6", "7", "8"}, Mil(100)}};

// The set folds pads that share a pin name: USB has six pads but four pins. The pattern must be in
// the list, as a miss is not checked.
std::set<std::string> PinsOf(const std::string& pattern) {
  const auto found = std::ranges::find(patterns, pattern, &Pattern::Name);
  return {found->Pins.begin(), found->Pins.end()};
}

class NetlistRandom : public testing::TestWithParam<int> {
 protected:
  void SetUp() override {
    InitNetlist();
    ASSERT_TRUE(WriteWholeFile(TestPath("parts.LIB"), LibraryImage().Bytes()));
    library_ = OpenLibrary(TestPath("parts.LIB"));
    ASSERT_TRUE(library_);
    for (const Pattern& pattern : patterns) {
      TestBoard drawing;
      Length x = 0;
      for (const char* pin : pattern.Pins) SetPadName(PlacePad(x += pattern.Step, 0), pin);
      ASSERT_TRUE(SaveBoardAsLibraryPattern(library_, pattern.Name));
    }
    // Each pattern was drawn on a board of its own that ended with its turn of the loop, so the
    // fixture's board has to be made current again before anything is loaded.
    CurrentBoard = board_.board;
    SetEcoLogging(false);
    Options->NetlistLoadDeleteUnconnectedComponents = true;
  }
  // Options and board slots outlive the fixture, so they are put back here for the next seed to
  // start from the same state.
  void TearDown() override {
    CloseLibrary(library_);
    *Options = {};
    boardSlots = {};
  }

  // Gives 0 to limit - 1. The limit must not be 0, so OneOf needs a container with something in
  // it.
  int Below(std::size_t limit) { return int(random_() % limit); }
  template <class Container>
  auto& OneOf(Container& all) {
    return *std::next(all.begin(), Below(all.size()));
  }

  void AddPart() {
    const std::string name = schematic_.NewName("U");
    const Pattern& pattern = OneOf(patterns);
    schematic_.Parts[name] = pattern.Name;
    // Four pins in five get a net, the others stay unconnected. Nets must already exist when the
    // first part is added.
    for (const std::string& pin : PinsOf(pattern.Name))
      if (Below(5)) OneOf(schematic_.Nets).second.insert(name + "-" + pin);
  }

  // One random change to the schematic alone; the board learns of it at the next Load. Besides act
  // 8, the last branch takes acts 0 to 2 when the chosen net is empty and act 4 when no more than
  // 20 nets are left.
  void Edit() {
    auto& nets = schematic_.Nets;
    auto& [name, pins] = OneOf(nets);
    const int act = Below(9);
    if (act <= 2 && !pins.empty()) {  // a pin moves
      // A copy, because the erase destroys the element. One time in four the pin then goes to no
      // net at all; otherwise the net drawn may be the old one again.
      const std::string pin = OneOf(pins);
      pins.erase(pin);
      if (Below(4)) OneOf(nets).second.insert(pin);
    } else if (act == 3) {  // a bead
      std::set<std::string> rest;
      for (const std::string& pin : pins)
        if (Below(2)) rest.insert(pin);
      for (const std::string& pin : rest) pins.erase(pin);
      // Adding to a map leaves references to its other entries valid, so pins could still be used
      // after this. Either half may be empty.
      nets[schematic_.NewName("SPLIT")] = rest;
    } else if (act == 4 && nets.size() > 20) {
      const auto joined = pins;
      // Pins and name both live in the entry that goes, hence the copies. The receiving net is
      // drawn only after the erase, so the pins cannot land in the net that is leaving.
      nets.erase(std::string(name));
      OneOf(nets).second.insert(joined.begin(), joined.end());
    } else if (act == 5) {  // two exchange their names
      std::swap(pins, OneOf(nets).second);
    } else if (act == 6) {
      AddPart();
    } else if (act == 7) {
      const std::string part = OneOf(schematic_.Parts).first;
      schematic_.Parts.erase(part);
      // The pins go with their part. The hyphen makes the whole designator match, so a longer one
      // with the same beginning keeps its pins.
      for (auto& [other, left] : nets)
        std::erase_if(left, [&](const std::string& pin) { return pin.starts_with(part + "-"); });
    } else {
      std::string& pattern = OneOf(schematic_.Parts).second;
      if (pattern.starts_with("SIP2")) pattern = pattern == "SIP2" ? "SIP2W" : "SIP2";
    }
  }

  // Writes the parts in brackets, then the nets in parentheses. A net without pins gets no block,
  // so the file does not mention it.
  std::string Write() {
    std::string text;
    for (const auto& [name, pattern] : schematic_.Parts) text += "[\n" + name + "\n" + pattern + "\n\n]\n";
    std::vector<std::string> blocks;  // some nets have one on each sheet
    for (const auto& [name, pins] : schematic_.Nets) {
      std::string sheets[2];
      for (const std::string& pin : pins) sheets[Below(2)] += pin + "\n";
      // Half the time the second sheet is joined to the first. Otherwise pins a, b and c may come
      // out as one block with a and c and another with b, both under the same name, which the
      // loader has to take as one net.
      if (Below(2)) sheets[0] += std::exchange(sheets[1], "");
      for (const std::string& sheet : sheets)
        if (!sheet.empty()) blocks.push_back("(\n" + name + "\n" + sheet + ")\n");
    }
    std::ranges::shuffle(blocks, random_);
    for (const std::string& block : blocks) text += block;
    return text;
  }

  NetlistLoadTally Load() {
    EXPECT_TRUE(WriteWholeFile(TestPath("board.NET"), Write()));
    const auto netlist = LoadNetlistFile(TestPath("board.NET"));
    EXPECT_TRUE(netlist);
    return netlist ? ReadNetlist(*netlist) : NetlistLoadTally();
  }

  // New ones lie at one place.
  void PlaceParts() {
    // Cells are kept by designator across rounds, so a part moves only when it is first seen, and
    // routed copper still meets its pads later. Twelve go in a row: cell 13 lies at x = 1200 * 2 =
    // 2400 mil and y = 300 * 2 = 600 mil.
    ForEachComponent([this](Component* component) {
      const auto [cell, isNew] = cells_.try_emplace(GetComponentDesignatorText(component), int(cells_.size()));
      if (isNew) MoveComponentTo(component, Mil(1200) * (1 + cell->second % 12), Mil(300) * (1 + cell->second / 12));
    });
  }

  // From pad to pad, some with a corner, a via or a branch that leads nowhere.
  void Route() {
    // The connections are gathered first, so that the walk over them is finished before any copper
    // is laid. About one in eight stays open.
    std::vector<Connection*> open;
    ForEachConnection([&](Connection* connection) {
      if (!IsConnectionRouted(connection) && Below(8)) open.push_back(connection);
    });
    for (Connection* connection : open) {
      const Pad *const a = GetConnectionPadA(connection), *const b = GetConnectionPadB(connection);
      // These tracks get the net but no link to their connection.
      const bool byHand = Below(2);
      const auto lay = [&](WorldPoint from, WorldPoint to, int layer) {
        Track* const track = PlaceTrack(from.X, from.Y, to.X, to.Y, layer);
        if (!track) return;
        SetNet(track, a->Net);
        if (!byHand) SetTrackConnection(track, connection);
      };
      // Each coordinate is halved before the addition, so the sum cannot overflow. With pads at x
      // = 1000 and 2000 mil the middle corner lies at 500 + 1000 + 33 = 1533 mil.
      const WorldPoint corner{Below(2) ? a->X : a->X / 2 + b->X / 2 + Mil(33), b->Y + Mil(50)};
      const int second = Below(2) ? TopLayer : BottomLayer;
      lay({a->X, a->Y}, corner, TopLayer);
      lay(corner, {b->X, b->Y}, second);
      // The first leg is always on the top layer, so a second leg on the bottom meets it only
      // through a via at the corner.
      if (second == BottomLayer) SetNet(PlaceVia(corner.X, corner.Y, Mil(30)), a->Net);
      if (Below(6) == 0) lay(corner, {corner.X + Mil(40), corner.Y + Mil(20)}, TopLayer);
    }
    FollowAllCopper();
  }

  void Pour() {
    // The schematic's net may have no pins and so be absent from the board; then nothing is poured
    // this round.
    Net* const net = FindNetByName(OneOf(schematic_.Nets).first);
    if (!net) return;
    const Length x = Mil(1000) * Below(8), y = Mil(300) * Below(10);
    Polygon* const polygon = PlacePolygon({x, y, x + Mil(4000), y + Mil(1500)}, BottomLayer, true);
    SetNet(polygon, net);
    polygon->Grid = Mil(100);
    polygon->TrackWidth = Mil(10);
    PourPolygon(polygon);
  }

  ComponentLibrary* library_ = nullptr;
  TestBoard board_;
  Schematic schematic_;
  std::map<std::string, int> cells_;
  std::mt19937 random_{unsigned(GetParam())};
};

// Copper that hangs together without the pads, and the pads that it touches.
struct Stretch {
  std::vector<PrimitiveHeader*> Copper;
  std::set<const Pad*> Pads;
  std::vector<std::pair<const PrimitiveHeader*, const PrimitiveHeader*>> Contacts;

  // Whether what is left of it joins pads of several nets now.
  bool JoinsNets() const {
    // Groups the pieces by following parents to a root that is its own parent. Only contacts with
    // both ends still on the board count: if pad A, track 1, track 2 and pad B hung together and
    // track 2 went, A and B are in separate groups and may have different nets. The first pad of a
    // group sets its net, and any later pad that differs is a join.
    std::map<const PrimitiveHeader*, const PrimitiveHeader*> parents;
    const auto groupOf = [&](const PrimitiveHeader* piece) {
      while (parents.try_emplace(piece, piece).first->second != piece) piece = parents[piece];
      return piece;
    };
    for (const auto& [a, b] : Contacts)
      if (IsLinked(a) && IsLinked(b)) parents[groupOf(a)] = groupOf(b);
    std::map<const PrimitiveHeader*, const Net*> nets;
    return std::ranges::any_of(Pads, [&](const Pad* pad) {
      return IsLinked(pad) && nets.try_emplace(groupOf(pad), GetNetOnBoard(pad)).first->second != GetNetOnBoard(pad);
    });
  }
};
// Grows each stretch from a laid piece through touching copper of the same net, before the load
// changes anything. Growth stops at pads, which are recorded but not followed, and pour copper is
// left out. Since known is shared by all stretches, each laid piece is in exactly one of them,
// which the count of lost pieces relies on.
std::vector<Stretch> ListStretches() {
  std::vector<Stretch> stretches;
  std::set<const PrimitiveHeader*> known;
  const auto isLaid = [](const PrimitiveHeader* copper) {
    return copper->Kind != RecordKind::Pad && IsJoiningCopper(copper) && !IsOfPolygon(copper);
  };
  ForEachPrimitive([&](PrimitiveHeader* first) {
    if (!isLaid(first) || !known.insert(first).second) return;
    Stretch stretch{{first}, {}, {}};
    const auto joins = [&](const PrimitiveHeader* near) { return near->Net == first->Net && IsJoiningCopper(near); };
    // By index, because the callback appends to the vector while it is being walked.
    for (std::size_t next = 0; next < stretch.Copper.size(); ++next)
      ForEachTouching(stretch.Copper[next], joins, [&](CopperPiece near) {
        if (IsOfPolygon(near.Record)) return;
        stretch.Contacts.emplace_back(stretch.Copper[next], near.Record);
        if (near.Record->Kind == RecordKind::Pad) stretch.Pads.insert(static_cast<Pad*>(near.Record));
        if (isLaid(near.Record) && known.insert(near.Record).second) stretch.Copper.push_back(near.Record);
      });
    for (Record* piece : stretch.Copper) ++piece->Keepers;  // its memory stays when it goes
    // The test asks about these pads after the load too, even when their part has gone. A pad
    // touched by several stretches is kept once for each.
    for (const Pad* pad : stretch.Pads) ++const_cast<Pad*>(pad)->Keepers;
    stretches.push_back(std::move(stretch));
  });
  return stretches;
}

TEST_P(NetlistRandom, TheBoardIsWhatTheFileSays) {
  for (int net = 0; net < 60; ++net) schematic_.Nets[schematic_.NewName("N")];
  for (int part = 0; part < 110; ++part) AddPart();
  Load();
  // A failed round ends the run, as later rounds build on the same board.
  for (int round = 0; round < 4 && !HasFailure(); ++round) {
    PlaceParts();
    Route();
    Pour();
    // Names are copied as strings, because the nets and components themselves may not survive the
    // load.
    std::set<std::string> oldNets, oldParts;
    ForEachNet([&](const Net* net) { oldNets.insert(net->Name); });
    ForEachComponent([&](const Component* part) { oldParts.insert(GetComponentDesignatorText(part)); });
    const auto patternsBefore = schematic_.Parts;
    const std::vector<Stretch> stretches = ListStretches();
    std::size_t pieces = 0;
    for (const Stretch& stretch : stretches) pieces += stretch.Copper.size();

    for (int edit = 0; edit < 30; ++edit) Edit();
    const NetlistLoadTally tally = Load();

    std::map<std::string, std::set<std::string>> expected, found;
    for (const auto& [name, pins] : schematic_.Nets)
      if (!pins.empty()) expected[name] = pins;
    std::set<std::string> names;
    ForEachNet([&](const Net* net) {
      // Two nets of one name would merge unnoticed in found, so this is checked separately.
      EXPECT_TRUE(names.insert(net->Name).second) << "two nets are called " << net->Name;
      for (const NetNode* node = net->Nodes; node; node = NextNode(node)) found[net->Name].insert(FormatNodeName(node));
    });
    EXPECT_EQ(found, expected);
    ForEachOwnedPad([&](Pad* pad) { EXPECT_EQ(GetNetName(pad->Net), schematic_.NetOf(FormatPinName(pad))); });

    // Where the pads of an exchanged pattern lie, copper may have to go.
    const auto isNewPad = [&](const PrimitiveHeader* pad) {
      // Parts added in this round are not in patternsBefore and do not count as exchanged.
      if (pad->Kind != RecordKind::Pad || !pad->Owner) return false;
      const auto before = patternsBefore.find(GetComponentDesignatorText(pad->Owner));
      return before != patternsBefore.end() && before->second != pad->Owner->Pattern;
    };
    const auto meetsNewPad = [&](const PrimitiveHeader* piece) {
      bool meets = false;
      ForEachTouching(piece, isNewPad, [&](CopperPiece) { meets = true; });
      return meets;
    };
    // Nor can it stay on a pour that has gone to another net.
    const auto meetsForeignPour = [&](const PrimitiveHeader* piece, const Net* net) {
      bool meets = false;
      const auto isForeign = [&](const PrimitiveHeader* near) { return IsOfPolygon(near) && near->Net != net; };
      ForEachTouching(piece, isForeign, [&](CopperPiece) { meets = true; });
      return meets;
    };
    int gone = 0;
    // Copper must stay, and take the net its pads have now, if all its pads are still there and
    // share one net. If pins on N1 both move to N5, the track between them has to become N5; if
    // only one moves, the track may go. One contact with a new pad excuses the whole stretch, a
    // foreign pour only the piece that touches it.
    for (const Stretch& stretch : stretches) {
      std::set<const Net*> nets;
      bool isSame = true;
      for (const Pad* pad : stretch.Pads) {
        nets.insert(GetNetOnBoard(pad));
        isSame &= IsLinked(pad) && GetNetOnBoard(pad);
      }
      for (const PrimitiveHeader* piece : stretch.Copper) {
        // Counted before the exemptions below, since the tally has to cover every laid piece that
        // went, excused or not.
        gone += !IsLinked(piece);
        // A stretch that touches no pad has an empty set here and is skipped, so nets.begin() is
        // valid below.
        if (nets.size() != 1 || !isSame || std::ranges::any_of(stretch.Copper, meetsNewPad)) continue;
        if (!IsLinked(piece) && meetsForeignPour(piece, *nets.begin())) continue;
        EXPECT_TRUE(IsLinked(piece)) << "copper of " << (*nets.begin())->Name << " is gone";
        if (IsLinked(piece)) {
          EXPECT_EQ(piece->Net, *nets.begin());
        }
      }
    }
    EXPECT_EQ(tally.DeletedPieces, gone);
    // This holds for the excused stretches too: whatever was left of them must not connect pads of
    // different nets.
    for (const Stretch& stretch : stretches) EXPECT_FALSE(stretch.JoinsNets());
    std::set<std::string> goneNets, goneParts;
    for (const std::string& name : oldNets)
      if (!names.contains(name)) goneNets.insert(name);
    EXPECT_EQ(std::set<std::string>(tally.DeletedNets.begin(), tally.DeletedNets.end()), goneNets);
    for (const std::string& name : oldParts)
      if (!FindComponentByDesignator(name)) goneParts.insert(name);
    EXPECT_EQ(std::set<std::string>(tally.DeletedComponents.begin(), tally.DeletedComponents.end()), goneParts);
    EXPECT_EQ(FindFalseRoutes(), std::vector<std::string>());
    // Adds the seed, the round and the amounts of copper to whatever failed above, so that the run
    // can be repeated.
    EXPECT_FALSE(HasFailure()) << "seed " << GetParam() << ", round " << round << ", copper " << pieces << ", gone "
                               << gone;
  }
}

INSTANTIATE_TEST_SUITE_P(Seeds, NetlistRandom, testing::Values(1, 2, 3, 7));

}  // namespace
}  // namespace kdx
