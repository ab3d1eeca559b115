// converting_test.cpp: pads and vias become each other, and components fall apart.
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "platform/dialog.h"
#include "support/board_list.h"
#include "support/editing.h"

namespace kdx {
namespace {

// Turns a pad into a via and back, then takes a component apart, and checks what survives. The
// commands work on the selection or on the part under a queued click, and the results are read
// from the board's lists, because the old objects are replaced.
struct Converting : Editing {};

TEST_F(Converting, WhatAPadAndAViaHaveInCommonStays) {
  Pad* const pad = PlacePad(Mil(500), Mil(500));
  SetShapeField(pad, &Pad::MidSizeY, Mil(80));
  SetShapeField(pad, &Pad::HoleSize, Mil(33));
  SetShapeField(pad, &Pad::SolderMaskExpansion, Mil(7));
  SetShapeField(pad, &Pad::PlaneClearance, Mil(21));
  pad->Unlocked = false;
  Net* const net = PlaceNet("CLOCK", {pad, PlacePad(Mil(900), Mil(500)), PlacePad(Mil(900), Mil(900))});
  // Generic because Pad and Via share these field names. The size is passed separately, as a via
  // has one diameter.
  const auto expectAlike = [&](const auto& made, Length size) {
    ASSERT_EQ(made.size(), 1u);
    EXPECT_EQ(made[0]->X, Mil(500));
    EXPECT_EQ(made[0]->HoleSize, Mil(33));
    EXPECT_EQ(made[0]->SolderMaskExpansion, Mil(7));
    EXPECT_EQ(made[0]->PlaneClearance, Mil(21));
    EXPECT_FALSE(made[0]->Unlocked);
    EXPECT_EQ(made[0]->Net, net);
    EXPECT_EQ(size, Mil(80));
  };
  SelectPrimitive(pad);
  RefreshCommand();
  RunOneAct(263, 0);
  std::vector<Via*> vias;
  ForEachVia([&](Via* via) { vias.push_back(via); });
  // The argument is evaluated before the size is checked inside the lambda, so an empty list must
  // not be indexed. The diameter is the pad's largest size, 80.
  expectAlike(vias, vias.empty() ? 0 : vias[0]->Diameter);
  RunOneAct(264, 0);
  std::vector<Pad*> pads;
  ForEachPad([&](Pad* each) {
    if (each->X == Mil(500)) pads.push_back(each);
  });
  expectAlike(pads, pads.empty() ? 0 : pads[0]->BottomSizeX);
}

TEST_F(Converting, TheCopperOfAComponentKeepsItsNetAndItsPadsLoseTheirs) {
  Component* const part = NameComponent(PlaceComponent(Mil(500), Mil(500), 2), "U1");
  Net* const net = PlaceNet("CLOCK", {part->Pads, PlacePad(Mil(900), Mil(500)), PlacePad(Mil(900), Mil(900))});
  Track* const track = PlaceTrack(Mil(500), Mil(500), Mil(500), Mil(700));
  // Taken off the board's list first, as the part is to own it.
  RemoveTrack(track);
  AddOwnedTrack(track, part);
  SetNet(track, net);
  ComputeComponentBox(part);
  RefreshCommand();
  ScriptDialog("YES_NO_CANCEL", ButtonYes);
  Point(500, 500);
  RunOneAct(174);
  // The pad at 500 has left CLOCK, so two nodes and one connection remain, while the track keeps
  // the net.
  EXPECT_EQ(BoardList().Text(), R"(
net CLOCK 2 nodes 1 connections 0 routed
pad  500 500 60 60 30 L34
pad  600 500 60 60 30 L34
pad  900 500 60 60 30 L34 CLOCK
pad  900 900 60 60 30 L34 CLOCK
track 500 500 500 700 10 L1 CLOCK
)");
}

}  // namespace
}  // namespace kdx
