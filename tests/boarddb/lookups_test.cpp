// lookups_test.cpp: finding components and pads by the names that netlists use.
#include <gtest/gtest.h>

#include "boarddb/designator_index.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Checks that texts from netlists lead to the right component, pad, node or net. PlaceNamed builds
// parts with a designator and named pads, and the tests then ask for them in exact, loose,
// shortened and ambiguous spellings. Node texts are resolved both with and without the designator
// index, and the answers must agree. The last test renames, removes, adds and frees nets, since a
// search has to follow the current name and list order.
Component* PlaceNamed(std::string_view designator, std::initializer_list<const char*> pins) {
  Component* component = NameComponent(PlaceComponent(0, 0, 0), designator);
  for (const char* pin : pins) SetPadName(PlacePad(0, 0, component), pin);
  return component;
}

TEST(Lookups, NodeTextsNameAPad) {
  TestBoard test;
  Component* u1 = PlaceNamed("U1", {"2", "A-3", "1234"});
  Component* resistor = PlaceNamed("RESISTOR10", {"1"});
  Component* other = PlaceNamed("RESISTOR11", {"1"});
  Component* cut = PlaceNamed("CAPACITO", {"1"});
  Component* dashed = PlaceNamed("TA-101", {"1"});
  Component* blank = PlaceNamed("U 7", {"1"});
  Component* diode = PlaceNamed("D1", {"A", "K"});
  Component* twoDiodes = PlaceNamed("D2", {"A", "K", "A"});
  struct Case {
    const char* text;
    const char *designator, *pin;
    Component* component;
    bool hasPad;
  };
  // A full designator wins over a shortened one: RESISTOR11 is told from RESISTOR10, while
  // CAPACITOR5 falls back to its first eight characters, CAPACITO. TA-102 names no part, so that
  // text splits at its first dash into TA and 102-1. Without a usable separator the whole text
  // stands for both halves. Pin 1 of D1 means its pad A, but D2 has two pads A and so gives none.
  const Case cases[] = {
      {"U1-2", "U1", "2", u1, true},
      {"U1,2", "U1", "2", u1, true},
      {"U1 2", "U1", "2", u1, true},
      {"U1-A-3", "U1", "A-3", u1, true},
      {"u1-2", "u1", "2", u1, true},
      {"U1-12345", "U1", "12345", u1, true},
      {"U1-9", "U1", "9", u1, false},
      {"RESISTOR11-1", "RESISTOR11", "1", other, true},
      {"resistor10-1", "resistor10", "1", resistor, true},
      {"RESISTOR12-1", "RESISTOR12", "1", nullptr, false},
      {"CAPACITOR5-1", "CAPACITOR5", "1", cut, true},
      {"TA-101-1", "TA-101", "1", dashed, true},
      {"TA-102-1", "TA", "102-1", nullptr, false},
      {"U 7 1", "U 7", "1", blank, true},
      {"U1-2 ", "U1", "2", u1, true},
      {"D1-1", "D1", "1", diode, true},
      {"D1-3", "D1", "3", diode, false},
      {"D2-1", "D2", "1", twoDiodes, false},
      {"-5", "-5", "-5", nullptr, false},
      {"U15", "U15", "U15", nullptr, false},
      {"", "", "", nullptr, false},
      {"U7-2", "U7", "2", nullptr, false},
  };
  // The index is freed at the end of the first pass, so the second has to search without it.
  for (const bool withIndex : {true, false}) {
    if (withIndex) BuildDesignatorIndex();
    for (const Case& c : cases) {
      std::string text = c.text;
      const ResolvedNode node = ResolveNetNode(text);
      EXPECT_EQ(node.Designator, c.designator) << c.text;
      EXPECT_EQ(node.PinName, c.pin) << c.text;
      EXPECT_EQ(node.Component, c.component) << c.text;
      // A component can be found without its pad, as for U1-9, and the node then counts as false.
      EXPECT_EQ(static_cast<bool>(node), c.hasPad) << c.text;
    }
    FreeDesignatorIndex();
  }
}

TEST(Lookups, DesignatorsMatchExactlyBeforeTheyMatchLoosely) {
  TestBoard test;
  Component* exact = PlaceNamed("r1", {"1"});
  Component* upper = PlaceNamed("R1", {"1"});
  EXPECT_EQ(FindComponentByDesignator("r1"), exact);
  EXPECT_EQ(FindComponentByDesignator("R1"), upper);
  EXPECT_EQ(FindComponentByExactDesignator("R10"), nullptr);
  EXPECT_EQ(FindComponentByDesignator(""), nullptr);
  Net* net = PlaceNet("GND", {upper->Pads, exact->Pads});
  EXPECT_EQ(GetNodePad(FindNetNodeByName("r1-1", net)), exact->Pads);
  EXPECT_EQ(FindNetNodeByName("r1", net), nullptr);
  SetPadName(exact->Pads, "b2");  // in a row of a connector; the dialogs give capitals
  // R1 has no pad B2, so the search must go on to r1, whose b2 matches when case is ignored.
  EXPECT_EQ(GetNodePad(FindNetNodeByName("R1-B2", net)), exact->Pads);
  EXPECT_EQ(FindPadOfComponent(nullptr, "B2"), exact->Pads);
  EXPECT_EQ(FindComponentPad("r1", "B2").Pad, exact->Pads);
  SetPadName(exact->Pads, "1");
  EXPECT_EQ(FormatNodeName(FirstNetNode(net)), "r1-1");
  NumberNets();
  EXPECT_EQ(FindNetByNumber(1), net);
  EXPECT_EQ(FindNetByNumber(0), nullptr);
}

TEST(Lookups, NetsAreFoundByTheNameThatTheyHaveNow) {
  TestBoard test;
  std::vector<Net*> nets;
  for (int i = 0; i < 300; ++i) nets.push_back(PlaceNet("N" + std::to_string(i), {}));
  for (int i = 0; i < 300; ++i) ASSERT_EQ(FindNetByName("N" + std::to_string(i)), nets[i]);
  EXPECT_EQ(FindNetByName("n7"), nullptr);

  Net image = *nets[7];
  image.Name = "N8";
  StoreNet(nets[7], image);
  EXPECT_EQ(FindNetByName("N7"), nullptr);
  // Two nets are called N8 now. The later one, nets[8], stands nearer the head of the list and
  // wins until it is removed.
  EXPECT_EQ(FindNetByName("N8"), nets[8]) << "the first in the list";
  RemoveNet(nets[8]);
  EXPECT_EQ(FindNetByName("N8"), nets[7]);
  // Renamed while off the board. Adding it puts it before nets[9], which has the same name.
  SetNetName(nets[8], "N9");
  AddNet(nets[8]);
  EXPECT_EQ(FindNetByName("N9"), nets[8]);
  FreeNet(nets[8]);
  EXPECT_EQ(FindNetByName("N9"), nets[9]);

  BeginUndoGroup("Rename");
  RecordTextChange(RecordKind::Net, nets[9], nets[9]->Name);
  SetNetName(nets[9], "GND");
  Undo();
  EXPECT_EQ(FindNetByName("GND"), nullptr);
  EXPECT_EQ(FindNetByName("N9"), nets[9]);
}

}  // namespace
}  // namespace kdx
