// painting_order_test.cpp: that nothing which a person works with is hidden by things of other layers.
#include <cmath>
#include <random>

#include "boarddb/connection.h"
#include "boarddb/settings.h"
#include "files/board_files.h"
#include "support/files.h"
#include "support/screen.h"
#include "view/sampler.h"

namespace kdx {
namespace {

// Red parts of 1 to 3 with no blue can't equal the Rgb(0, 0, 100 + layer) that ShowAll gives the
// other layers, so a pixel read back from the canvas names its owner.
constexpr Colour ofCurrentLayer = Rgb(1, 0, 0), ofDrills = Rgb(2, 0, 0), ofOpenLines = Rgb(3, 0, 0);

// Layer colours and options outlive a test, so both are put back afterwards. ShowAll gives three
// layers one colour and the others neighbouring blues; left like that, they would fail the
// AreToldApart test below when it runs in the same process.
class PaintingOrder : public testing::Test {
 protected:
  void SetUp() override {
    StartScreen();
    Options->ShowPadNames = Options->ShowPadNets = false;
    for (int layer = 1; layer <= displayLayerCount; ++layer) colours_.push_back(GetLayerColour(layer));
  }
  void TearDown() override {
    *Options = OptionsRecord();
    for (int layer = 1; layer <= displayLayerCount; ++layer) SetLayerColour(layer, colours_[layer - 1]);
  }

  // Shows all layers, and each pixel's colour tells what it belongs to.
  static void ShowAll(int current) {
    for (int layer = 1; layer <= displayLayerCount; ++layer) {
      SetLayerVisible(layer, layer != VisibleGrid1Layer && layer != VisibleGrid2Layer);
      SetLayerColour(layer, Rgb(0, 0, 100 + layer));
    }
    SetCurrentLayer(current);
    // Overwrites what the loop above gave this layer, so it has to stay after that loop, as does
    // the line for the drills.
    SetLayerColour(current, ofCurrentLayer);
    for (const int layer : {int(MultiLayer), int(PadHoleLayer), int(ViaHoleLayer)}) SetLayerColour(layer, ofDrills);
    // Reaches only the nets that exist now, so ShowAll has to be called after the board is loaded
    // or its nets are placed.
    ForEachNet([](Net* net) { net->Colour = ofOpenLines; });
  }

 private:
  // Layers count from 1, so the colour of layer n is at index n - 1.
  std::vector<Colour> colours_;
};

// How many of the pixels along a line are of one of the colours, from 0 to 1.
double ShownPart(const Picture& picture, Pixel from, Pixel to, std::initializer_list<Colour> colours, int reach) {
  // Counting along the longer axis leaves no gap between samples: from (0, 0) to (10, 4) there are
  // 10 steps, and step 5 looks at (5, 2). The 1 avoids a division by zero when both ends are the
  // same pixel; that pixel is then looked at twice and the result is 0 or 1.
  const int steps = std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), 1});
  int shown = 0;
  for (int i = 0; i <= steps; ++i) {
    const int x = int(std::lround(from.x + double(to.x - from.x) * i / steps)),
              y = int(std::lround(from.y + double(to.y - from.y) * i / steps));
    bool found = false;
    // Looks at a square around the sample, 3 by 3 pixels for a reach of 1, so that a line drawn
    // one pixel beside the computed one still counts. However many pixels match, the sample adds
    // one at most.
    for (int dx = -reach; dx <= reach; ++dx)
      for (int dy = -reach; dy <= reach; ++dy)
        found |= std::ranges::count(colours, picture.canvas.GetPixel(x + dx, y + dy)) > 0;
    shown += found;
  }
  return double(shown) / (steps + 1);
}

// The tracks of the current layer, the vias and the open lines of which more than a hundredth is covered.
std::string FindHidden(const Picture& picture) {
  std::ostringstream hidden;
  const auto expect = [&](const char* what, Length x1, Length y1, Length x2, Length y2,
                          std::initializer_list<Colour> colours, int reach = 0) {
    const double shown = ShownPart(picture, WorldToScreenPoint(x1, y1), WorldToScreenPoint(x2, y2), colours, reach);
    // With one sample covered, a line of 101 samples passes, as 100/101 is 0.9901, and a line of
    // 51 is reported, as 50/51 is 0.98.
    if (shown < 0.99)
      hidden << what << " at " << UnitsToMils(x1) << "," << UnitsToMils(y1) << ": " << shown << " to "
             << UnitsToMils(x2) << "," << UnitsToMils(y2) << "\n";
  };
  const auto track = [&](Track* t) {
    const bool isDot = t->X1 == t->X2 && t->Y1 == t->Y2;  // which has no picture
    // Tracks are sampled with a reach of 0, on the centre line alone. One of two pixels or less
    // could be missed by rounding and be reported though nothing covers it.
    if (t->Layer == GetCurrentLayer() && !isDot && WorldToScreenLength(t->Width) > 2)
      expect("track", t->X1, t->Y1, t->X2, t->Y2, {ofCurrentLayer, ofDrills, ofOpenLines});
  };
  const auto via = [&](Via* v) {
    // The sampled line spans four fifths of the diameter, 20 mil to each side for a via of 50 mil,
    // and so keeps clear of the rim, where rounding decides the colour.
    const Length r = v->Diameter * 2 / 5;
    expect("via", v->X - r, v->Y, v->X + r, v->Y, {ofDrills, ofOpenLines});
  };
  ForEachTrack(track);
  ForEachOwnedTrack(track);
  ForEachVia(via);
  ForEachOwnedVia(via);
  ForEachConnection([&](Connection* connection) {
    const Pad *from = GetConnectionPadA(connection), *to = GetConnectionPadB(connection);
    // Open lines accept no colour but their own, as nothing may lie on them.
    if (IsConnectionShown(connection) && !IsConnectionRouted(connection) && from && to)
      expect("open line", from->X, from->Y, to->X, to->Y, {ofOpenLines}, 1);
  });
  return hidden.str();
}

// Everything lies on everything else here.
struct CrowdedBoard : TestBoard {
  CrowdedBoard() {
    MarkBoardReady();
    // The fixed seed gives the same sequence of numbers in every run, so a failure can be
    // repeated.
    std::mt19937 random(48);
    const auto upTo = [&](int end) { return int(random() % unsigned(end)); };
    // Gives 100 to 890 mil in steps of 10, few enough places for things to overlap.
    const auto place = [&] { return Mil(100 + 10 * upTo(80)); };
    const int layers[] = {TopLayer, 2, BottomLayer, TopOverlayLayer};
    std::vector<Pad*> pads;
    for (int i = 0; i < 12; ++i) {
      Component* const part = NameComponent(PlaceComponent(place(), place(), 1), "U");
      // Both pads of a part have the same Y and lie at most 95 mil apart, while each is 150 mil
      // wide. The open line between them therefore runs over copper of both sides.
      for (const int layer : {int(TopLayer), int(BottomLayer)}) {
        Pad* const pad = PlacePad(part->X + Mil(5 * upTo(20)), part->Y, part, layer);
        pad->TopSizeX = pad->BottomSizeX = Mil(150);
        pad->HoleSize = 0;
        ShapeChanged(pad);
        pads.push_back(pad);
      }
      AddOwnedTrack(PlaceTrack(part->X, part->Y, place(), place(), layers[i % 4], Mil(12)), part);
      ComputeComponentBox(part);
      PlaceVia(part->X + Mil(20), part->Y + Mil(10));
      PlaceTrack(place(), place(), place(), place(), layers[i % 4], Mil(12));
      const Length x = place(), y = place();
      // One place further in the list than the track and the text of this round: when those are on
      // TopLayer, the fill is on layer 2. In twelve rounds each of the four layers gets three of
      // each kind.
      PlaceFill({x, y, x + Mil(100), y + Mil(60)}, layers[(i + 1) % 4]);
      PlaceString(place(), place(), "Text", layers[i % 4]);
    }
    // The pads were added in pairs, top then bottom, so each net joins the two pads of one part.
    for (std::size_t i = 0; i < pads.size(); i += 2) PlaceNet("N" + std::to_string(i), {pads[i], pads[i + 1]});
  }
};

// Fills reach 990 by 950 mil at most and the wide pads 1060 mil to the right, so they all fit. A
// picture of 1200 by 1000 pixels shows one mil as one pixel.
constexpr WorldBox crowd{0, 0, Mil(1200), Mil(1000)};

TEST_F(PaintingOrder, HidesNothingThatPeopleWorkWith) {
  const CrowdedBoard board;
  for (const int layer : {int(TopLayer), 2, int(BottomLayer), int(TopOverlayLayer)}) {
    ShowAll(layer);
    // The constructor also sets the view by which FindHidden turns board points into pixels, so
    // the check must come before another picture or zoom.
    Picture picture(crowd, 1200, 1000);
    picture.Paint();
    // Drills of other nets and pads that go through all layers may lie on a track here, copper of other layers may not.
    EXPECT_EQ(FindHidden(picture), "") << "layer " << layer;
  }
}

TEST_F(PaintingOrder, HidesNothingOfTheExample) {
  const TestBoard board;
  ASSERT_EQ(LoadBoardFile(ProjectPath("examples/dusk/dusk.pcb")), Loaded);
  // The picture's box is read from these extents, so they are computed after loading and before
  // the first picture.
  ComputeBoardExtents();
  for (const int layer : {int(TopLayer), int(BottomLayer)}) {
    ShowAll(layer);
    Picture picture({GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()}, 1000, 800);
    picture.Paint();
    EXPECT_EQ(FindHidden(picture), "") << "layer " << layer;
  }
}

// Marks lie above all copper, open lines above the marks.
TEST_F(PaintingOrder, MarksAndOpenLinesAreOnTop) {
  const TestBoard board;
  MarkBoardReady();
  Track* const below = PlaceTrack(Mil(100), Mil(500), Mil(900), Mil(500), BottomLayer, Mil(40));
  PlaceFill({Mil(200), Mil(200), Mil(800), Mil(800)}, TopLayer);
  PlaceNet("A", {PlacePad(Mil(500), Mil(100)), PlacePad(Mil(500), Mil(900))});
  ShowAll(TopLayer);
  Picture picture({0, 0, Mil(1000), Mil(1000)}, 500, 500);
  // Y 520 is the upper edge of the 40 mil track centred on 500, and X 300 is within the fill on
  // TopLayer. A mark found there has been drawn over the copper of the other side.
  const auto edge = [&](int xMil) {
    picture.Paint();
    const Pixel at = WorldToScreenPoint(Mil(xMil), Mil(520));
    return ShownPart(picture, at, at, {GetLayerColour(SelectionLayer), GetLayerColour(ErrorLayer)}, 1) > 0;
  };
  EXPECT_FALSE(edge(300));
  SelectPrimitive(below);
  EXPECT_TRUE(edge(300));
  // The open line at X 500 crosses the selected track, so it is reported if the mark covers it.
  EXPECT_EQ(FindHidden(picture), "");
  // Since edge() takes either mark's colour, the selection must go before the error mark is tried.
  DeselectPrimitive(below);
  GetDesignRuleSettings().TrackClearance = 0;
  SetFlag(below, ErrorMarkFlag);
  EXPECT_TRUE(edge(300));
}

TEST_F(PaintingOrder, IsTheSameInEveryPart) {
  const CrowdedBoard board;
  int i = 0;
  ForEachTrack([&](Track* track) {
    // The count is raised here and read in the next condition, so the two must keep their order.
    if (++i % 3 == 0) SelectPrimitive(track);
    if (i % 5 == 0) SetFlag(track, ErrorMarkFlag);
  });
  std::mt19937 random(1);
  for (const int layer : {int(TopLayer), 2, int(BottomLayer), int(TopSolderLayer), int(FirstPlaneLayer)}) {
    ShowAll(layer);
    Picture picture(crowd, 600, 500);
    picture.Paint();
    const auto whole = picture.Pixels();
    for (int part = 0; part < 60; ++part) {
      // The largest values give a right end of 559 + 40 = 599 and a bottom of 459 + 40 = 499,
      // within the 600 by 500 picture.
      const int left = int(random() % 560), top = int(random() % 460);
      const PixelBox box{left, top, left + 1 + int(random() % 40), top + 1 + int(random() % 40)};
      // The canvas isn't painted whole again between parts. Each comparison covers all of it, so
      // it also finds pixels changed outside the part.
      picture.PaintPart(box);
      ASSERT_EQ(picture.Difference(whole), "") << layer << ": " << box.left << "," << box.top;
    }
  }
}

// As its film has it: a land on Top that is missing or small isn't drawn with the inner one.
TEST_F(PaintingOrder, AThroughPadShowsTheCopperOfTheLayersInSight) {
  const TestBoard board;
  Pad* const pad = PlacePad(Mil(500), Mil(500));
  pad->TopSizeX = pad->TopSizeY = 0;
  ShapeChanged(pad);
  ShowAll(TopLayer);
  Picture picture({0, 0, Mil(1000), Mil(1000)}, 500, 500);
  // X 524 is 24 mil from the pad's centre, within a land of 60 mil, which reaches 30. Any colour
  // but the background counts as the ring.
  const auto ringShows = [&] {
    picture.Paint();
    const Pixel at = WorldToScreenPoint(Mil(524), Mil(500));
    return picture.canvas.GetPixel(at.x, at.y) != GetLayerColour(BackgroundLayer);
  };
  EXPECT_TRUE(ringShows()) << "on the other layers";
  // TopLayer itself stays visible, so the land on Top, of size 0 until it is set to 60 mil below,
  // now decides what is seen.
  for (int layer = TopLayer + 1; layer < MultiLayer; ++layer) SetLayerVisible(layer, false);
  EXPECT_FALSE(ringShows());
  pad->TopSizeX = pad->TopSizeY = Mil(60);
  ShapeChanged(pad);
  EXPECT_TRUE(ringShows());
}

}  // namespace

// The measure of how unlike two colours look: weighted by how the eye takes red, green and blue.
double Unlikeness(Colour a, Colour b) {
  // Red is in the lowest byte, then green, then blue. Black and white give the greatest value: the
  // weights add up to 9 whatever the mean red is, so the result is 255 * 3 = 765. Green alone must
  // differ by more than 25 to pass the 50 asked for below.
  const auto part = [](Colour colour, int shift) { return double(colour >> shift & 0xFF); };
  const double red = (part(a, 0) + part(b, 0)) / 2 / 256;
  const double dr = part(a, 0) - part(b, 0), dg = part(a, 8) - part(b, 8), db = part(a, 16) - part(b, 16);
  return std::sqrt((2 + red) * dr * dr + 4 * dg * dg + (3 - red) * db * db);
}

// Reads the colours in force, so it holds only while no other test has left its own behind. The
// measure is symmetric, so each pair is tried once.
TEST(StartColours, AreToldApart) {
  for (int a = 1; a <= displayLayerCount; ++a)
    for (int b = a + 1; b <= displayLayerCount; ++b)
      EXPECT_GT(Unlikeness(GetLayerColour(a), GetLayerColour(b)), 50) << a << " and " << b;
}

}  // namespace kdx
