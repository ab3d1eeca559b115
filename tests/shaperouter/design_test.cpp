// design_test.cpp: the design as programs read it that go by the published form alone.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "boarddb/connection.h"
#include "boarddb/undo.h"
#include "common/strings.h"
#include "netlist/netlist_start.h"
#include "shaperouter/bracket_lists.h"
#include "shaperouter/design_file.h"
#include "shaperouter/route_import.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

// Names are one whatever their case, layers are known once they were listed, and the first dash of a reference parts
// the pin from the component. Gives the names of the nets.
std::vector<std::string> ReadStrictly(const std::string& design) {
  // These two may stand in a shape without being listed first. Layer names are compared as
  // written, the other names in upper case.
  std::set<std::string> layers{"pcb", "signal"}, parts, nets, pins;
  std::map<std::string, std::string> images;  // by part
  std::vector<std::string> names;
  // Checks and records in one go: an empty name or one starting with # is refused unrecorded, and
  // a name seen before in any case fails to insert.
  const auto isNew = [](std::set<std::string>& known, const std::string& name) {
    return !name.empty() && name[0] != '#' && known.insert(UpperCase(name)).second;
  };
  BracketLists lists(design);
  // Both outlive a turn of the loop, because the places and pins that belong to them come in later
  // lists.
  std::string image, component;
  while (lists.Find()) {
    const std::string word = lists.Next(), name = lists.Next();
    if (word == "layer") layers.insert(name);
    if (word == "component") component = name;
    if (word == "image") image = name;
    if (word == "path" || word == "rect" || word == "circle" || word == "polygon") {
      EXPECT_TRUE(layers.contains(name)) << name;
    }
    if (word == "place") {
      // A dash in the name of a part would move the place where a reference is split.
      EXPECT_TRUE(isNew(parts, name) && name.find('-') == name.npos) << name;
      images[name] = component;
    }
    if (word == "pin") {
      // The word after "pin" is not its name, the one behind it is. The image goes in front, so
      // two images may both have a pin 1.
      EXPECT_TRUE(isNew(pins, image + " " + lists.Next())) << image;
    }
    // The depth keeps out lists called net elsewhere in the design. FindWithin then enters the
    // list inside, whose first word is skipped before the pins are read.
    if (word == "net" && lists.Depth() == 3 && lists.FindWithin(3)) {
      EXPECT_TRUE(isNew(nets, name)) << name;
      names.push_back(name);
      lists.Next();
      for (std::string pin = lists.Next(); !pin.empty(); pin = lists.Next()) {
        const std::size_t dash = pin.find('-');
        const auto part = images.find(pin.substr(0, dash));
        // A pin is erased once a net has it, so a second net naming it finds nothing and fails. In
        // J1-A-1 the part is J1 and the pin A-1.
        EXPECT_TRUE(part != images.end() && pins.erase(UpperCase(part->second + " " + pin.substr(dash + 1))))
            << pin << " is no pin, or one of several nets";
      }
    }
  }
  return names;
}

struct DesignFile : testing::Test {
  TestBoard board;
  void SetUp() override { InitNetlist(); }
  // Writes the file anew at each call, so rules changed in between show in the text.
  static std::string Design() {
    EXPECT_TRUE(WriteDesignFile(TestPath("a.dsn")));
    return ReadBytes(TestPath("a.dsn"));
  }
};

TEST_F(DesignFile, NoTwoNamesAreOneToARouter) {
  double x = 0;
  // Places two components one above the other and joins their pads in pairs, one net for each.
  // Every call moves 1000 mil to the right, so the parts keep clear of each other.
  const auto parts = [&x](const char* lower, std::vector<const char*> lowerPins, const char* upper,
                          std::vector<const char*> upperPins, std::vector<const char*> nets) {
    x += 1000;
    Component* const a = NameComponent(PlaceComponent(Mil(x), Mil(1000), 0), lower);
    Component* const b = NameComponent(PlaceComponent(Mil(x), Mil(2000), 0), upper);
    for (std::size_t n = 0; n < nets.size(); ++n) {
      Pad *const from = PlacePad(Mil(x + 100 * n), Mil(1000), a), *const to = PlacePad(Mil(x + 100 * n), Mil(2000), b);
      SetPadName(from, lowerPins[n]);
      SetPadName(to, upperPins[n]);
      PlaceNet(nets[n], {from, to});
    }
  };
  // Joined by a dash, pin 1 of J1-A and pin A-1 of J1 would both read J1-A-1.
  parts("J1-A", {"1", "2", "3"}, "J1", {"A-1", "A-2", "-"}, {"Clk", "CLK", "#5%V"});
  // Part names and pins that differ by case alone, pins of the same name, and net names with a
  // blank or a bracket.
  parts("U1", {"K", "k", "K"}, "u1", {"一", "二", "0"}, {"A B", "AB", "a(b"});
  parts("U1", {"S", "S", "+"}, "", {"", "", ""}, {"时钟", "復位", "-12V"});
  parts("", {"1", "2"}, "芯\"片\"", {"%", "#"}, {"", "net"});
  const std::string design = Design();
  const std::vector<std::string> names = ReadStrictly(design);
  // With a resolution of one mil, the coordinates below are plain mils.
  std::string session = "(session a (routes (resolution mil 1) (network_out";
  std::size_t n = 0;
  ForEachNet([&](Net* net) {
    const Pad *const a = GetNodePad(net->Nodes), *const b = GetNodePad(NextNode(net->Nodes));
    // Names are matched by position, so the design has to list the nets in the order of
    // ForEachNet.
    ASSERT_LT(n, names.size());
    session += " (net \"" + names[n++] + "\" (wire (path Top_Layer 10";
    for (const Pad* pad : {a, b}) session += " " + LongToStr(pad->X / Mil(1)) + " " + LongToStr(pad->Y / Mil(1));
    session += ")))";
  });
  EXPECT_EQ(n, names.size());
  WriteWholeFile(TestPath("a.ses"), session + ")))");
  EXPECT_EQ(ReadRouteFile(TestPath("a.ses")), RouteImport::Done);
  CompleteUndoGroup();
  // Each wire runs between the two pads of its own net, so a name led back to the wrong net would
  // leave a connection open.
  ForEachNet([](Net* net) { EXPECT_TRUE(IsConnectionRouted(FirstNetConnection(net))) << net->Name; });
}

// Two tracks, two vias, or a track and a pad: each pair has a distance of its own.
TEST_F(DesignFile, KeepsEachPairAsFarApartAsTheBoardDoes) {
  // A reference to the live settings, so the next design is written with the changed values.
  DesignRuleSettings& rules = GetDesignRuleSettings();
  EXPECT_NE(Design().find("(clearance  0.010 (type wire_wire wire_via wire_pin wire_smd wire_area via_wire via_via"),
            std::string::npos);
  rules.TrackClearance = Mil(8);
  rules.PadClearance = Mil(2);
  const std::string design = Design();
  // A distance is the sum of what both things ask for: two tracks 8 + 8 = 16 mil, track and pad 8
  // + 2 = 10, track and via 8 + 5 = 13. The rule without a type carries the largest.
  for (const char* rule : {"(clearance  0.016)", "(clearance  0.016 (type wire_wire wire_area))",
                           "(clearance  0.010 (type wire_pin wire_smd", "(clearance  0.013 (type wire_via via_wire"})
    EXPECT_NE(design.find(rule), std::string::npos) << rule << design;
}

}  // namespace
}  // namespace kdx
