// output_layers_test.cpp: which records a driver gets for a film, a plotted or a printed layer.
#include "output/output_layers.h"

#include <gtest/gtest.h>

#include <map>

#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "output/plot_lists.h"
#include "support/boards.h"

using namespace kdx;

namespace {

// A record of each kind on some layers, on the board itself and in a component.
struct OutputLayers : testing::Test {
  TestBoard board;
  // Counts how often the driver got each placed record; at() in the callback throws for a record
  // that Place never entered.
  std::map<PrimitiveHeader*, int> given;

  // Where a caller passes {}, T is deduced from the function pointer alone. The image comes by
  // value, as its layer is overwritten and PadTemplate must stay as it is.
  template <class T>
  void Place(T* (*construct)(const T&), T image, int layer, Component* owner) {
    image.Layer = static_cast<std::int16_t>(layer);
    T* const record = construct(image);
    record->Owner = owner;
    AddRecord(record);
    given[record] = 0;
  }

  void SetUp() override {
    Component* const part = NewComponentAndAdd({});
    // The cast gives both list elements one type. Two owners, five layers and five kinds make 50
    // records.
    for (Component* const owner : {static_cast<Component*>(nullptr), part})
      for (const int layer : {TopLayer, BottomLayer, MultiLayer, FirstMechanicalLayer, LastMechanicalLayer}) {
        Track track;
        track.X2 = Mil(500);
        Fill fill;
        fill.X2 = fill.Y2 = Mil(100);
        TextString text;
        text.Text = "T";
        Place(NewTrack, track, layer, owner);
        Place(NewFill, fill, layer, owner);
        Place(NewArc, {}, layer, owner);
        Place(NewString, text, layer, owner);
        Place(NewPad, PadTemplate, layer, owner);
      }
    const auto note = [this](PrimitiveHeader* record) { ++given.at(record); };
    SetOutputProcs({note, note, note, note, note, {}, {}});
  }
  void TearDown() override {
    RestorePlotLists();
    // The callbacks hold a pointer to this fixture, so they must not outlive it.
    SetOutputProcs({});
  }

  // The count is 1 for a listed layer and 0 for the others, so a missing, a doubled and an
  // unwanted record all fail. A layer listed twice would demand two deliveries.
  void ExpectOnceFrom(std::initializer_list<int> layers) {
    for (const auto& [record, times] : given)
      EXPECT_EQ(times, std::count(layers.begin(), layers.end(), record->Layer))
          << int(record->Kind) << " on " << record->Layer << (record->Owner ? " of a component" : "");
  }
};

}  // namespace

TEST_F(OutputLayers, AFilmHasWhatLiesOnItsLayerOnAllLayersAndOnAddedOnes) {
  GetOutputSettings().PlotLayers.fill(false);
  GetOutputSettings().PlotLayers[TopLayer] = true;
  // Adds the first mechanical layer to the film; the last one stays off and its records must keep
  // a count of 0.
  GetOutputSettings().IncludeMechWithPlots[1] = true;
  ASSERT_TRUE(PreparePlotLists(1, true));
  OutputLayer(TopLayer);
  ExpectOnceFrom({TopLayer, MultiLayer, FirstMechanicalLayer});
}

TEST_F(OutputLayers, ACompositeHasWhatLiesOnTheChosenLayers) {
  GetPlotterSettings().PrintLayerIncluded.fill(false);
  for (const int layer : {int{BottomLayer}, int{MultiLayer}}) GetPlotterSettings().PrintLayerIncluded[layer] = true;
  ASSERT_TRUE(PreparePlotLists(0, true));
  // Runs through the layers that were not chosen too, so the selection has to come from
  // PrintLayerIncluded. The counts are checked after both calls: a component's record given by
  // each of them would show as 2.
  for (int layer = 1; layer <= layerCount; ++layer) CompositeOutputBoardLayer(layer);
  CompositeOutputComponents();
  ExpectOnceFrom({BottomLayer, MultiLayer});
}
