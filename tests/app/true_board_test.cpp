// true_board_test.cpp: whatever is done to a board, it tells the truth: its connections say what its copper says, and
// what is open is seen, its error marks are those of a check of the whole board, and its picture is that of a repaint.
//
// A story is a board and some acts. Each act is a number, from which follow the command and all that is typed and
// clicked. One that ends in a lie is made as short as it goes and printed. KDX_STORIES=40:500 tells the stories 40 to
// 539, KDX_STORY="0: 17 23" that of these acts on the first board, with all that is done. With KDX_NO_ROUTES only marks
// and pictures are judged. A run that is stopped from outside tells one lie more: it cuts its work short to save the
// boards.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "app/command_table.h"
#include "app/file_commands.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "clearance/sweeps.h"
#include "netlist/clearance_check.h"
#include "netlist/netlist_output.h"
#include "support/copper_judge.h"
#include "support/random_answers.h"
#include "support/whole_program.h"
#include "view/interrupts.h"

namespace kdx {
namespace {

// Plays made-up editing sessions on one of three boards and after each act compares what the
// program kept up to date with what a fresh look at the whole board gives. Do opens a User for a
// Story, then takes turns between Act and FindLie until a lie turns up or the acts run out, and
// returns an Outcome. Each act seeds the generator anew with its own number, so leaving one act
// out does not change what the others draw. Shorten depends on that: it plays ever smaller stories
// and keeps those that still end in the same kind of lie.
constexpr int boardKinds = 3;

// Whatever changes copper, nets or the picture of them.
const std::vector<int> commands = {
    1,   2,   3,   4,   7,   8,   9,   10,  11,  12,  13,  16,  17,  18,  19,  20,  21,  22,  29,  30,  31,  32,
    33,  34,  35,  36,  37,  38,  39,  40,  41,  48,  49,  50,  51,  52,  53,  54,  55,  56,  57,  58,  59,  60,
    61,  62,  63,  64,  65,  72,  73,  74,  75,  76,  77,  78,  79,  80,  81,  82,  83,  84,  85,  86,  87,  88,
    89,  90,  91,  92,  93,  94,  95,  98,  99,  102, 130, 131, 132, 133, 134, 135, 136, 137, 139, 174, 177, 182,
    183, 184, 185, 186, 187, 188, 189, 190, 191, 192, 193, 194, 195, 196, 197, 198, 199, 200, 201, 204, 207, 208,
    209, 211, 212, 213, 229, 230, 231, 232, 233, 234, 235, 236, 237, 240, 241, 242, 243, 244, 245, 246, 247, 248,
    249, 250, 251, 252, 253, 255, 257, 258, 259, 260, 261, 262, 263, 264, 269, 276, 277, 278, 279, 280, 281, 282,
    313, 364, 507, 508, 510, 511, 512, 513, 514, 515, 516, 518, 530, 531, 532, 533, 534, 535, 536, 539, 541, 545};
constexpr int redo = 98, undo = 99;
// After these an open line may be out of sight rightly, so Act does not compare. Undo and redo
// belong here because they can bring back a state in which lines were hidden.
const std::set<int> hiding = {130, 131, 132, 133, 134, 135, 136, 137, redo, undo};
// Act takes its command from here with Chance(50). All of these are in the long list too, so they
// only come up more often.
const std::vector<int> often = {30, 38, 39, 90, 99, 183, 198, 199, 229, 234, 237, 248, 277, 279, 280, 281, 535};

struct User : WholeProgram, RandomAnswers {
  std::ostringstream told;
  // Set by Act and read by FindLie. It is never cleared, because the first lie ends the story and
  // the next one gets a new User.
  std::string unseen;
  UninterruptedRepaints whole;  // a key that comes while the board is painted would leave it half painted

  // The body is pure virtual in a test fixture. An empty one lets Do make a User as a plain object
  // and call Open and Close on it itself.
  void TestBody() override {}

  // Kinds 0 and 1 are example files, kind 2 is built by PlaceParts. The kind alone seeds what is
  // shuffled here, so that a story told again starts from the same board and the same other nets.
  void Open(int kind) {
    SetUp();
    AnswerAnything();
    Options->TransparentDrawing = kind == 1;
    const ValueScope seed(random, std::mt19937(unsigned(kind)));
    if (kind < 2) {
      // Acts may save the board, so they work on a copy and the example stays as it is.
      const std::string copy = TestPath("board.pcb");
      std::filesystem::copy_file(ProjectPath(kind ? "examples/dusk/dusk.pcb" : "examples/sensor.pcb"), copy,
                                 std::filesystem::copy_options::overwrite_existing);
      ASSERT_TRUE(OpenBoardFile(copy));
      // Clicks and pictures go through this window, so it has to be that of the board just opened.
      window = BoardWindow::Find(CurrentBoard->Window);
    } else {
      PlaceParts();
    }
    WriteOtherNets();
    ZoomToBoard();
    SetSnapGrid(Mil(10));
    // The first FindLie compares the marks with those of a whole check, so there has to have been
    // one before any act.
    RunClearanceCheck();
    ForEachConnection([](Connection* connection) {  // as many files have it
      if (IsConnectionRouted(connection)) HideConnection(connection);
    });
    // Comes after all the preparations, so that an undo in the story cannot take back the board
    // itself.
    ClearUndoStack();
    listener = [this](const std::string& text) { told << "  [" << text << ']'; };
  }

  // Parts on both sides, a plane that is split, and drills between some layers alone.
  void PlaceParts() {
    Options->BlindVias = true;
    std::vector<Pad*> pads;
    // The layers go round in threes and the places in rows of four. Part 5, for example, is on the
    // bottom layer at 900, 1000 mil: 400 + 500 * 1 and 400 + 600 * 1.
    for (int i = 0; i < 8; ++i) {
      const int layer = i % 3 == 0 ? int{TopLayer} : i % 3 == 1 ? int{MultiLayer} : int{BottomLayer};
      Component* const part = NewComponentAndAdd({});
      part->X = Mil(400 + 500 * (i % 4)), part->Y = Mil(400 + 600 * (i / 4));
      for (int pin = 0; pin < 4; ++pin) {
        pads.push_back(PlacePad(part->X + pin * Mil(100), part->Y, part, layer));
        pads.back()->Name = std::to_string(pin + 1);
        if (layer != MultiLayer) pads.back()->HoleSize = 0;
      }
      NameComponent(part, "U" + std::to_string(i + 1));
    }
    pads.push_back(PlacePad(Mil(300), Mil(800)));
    std::ranges::shuffle(pads, random);
    // Eight parts of four pins and the single pad make 33 pads. Six nets of five take 30 of them,
    // so three pads stay without a net.
    for (int net = 0; net < 6; ++net)
      PlaceNet("N" + std::to_string(net), {pads.begin() + 5 * net, pads.begin() + 5 * net + 5});
    // It reaches to 1250 mil. The left two columns end at 700 and 1200 and lie inside, the right
    // two begin at 1400 and 1900 and lie outside, so nets that span both are parted in the plane.
    PlacePolygon({Mil(200), Mil(200), Mil(1250), Mil(1300)}, FirstPlaneLayer);
    PlaceFill({Mil(900), Mil(700), Mil(1000), Mil(900)});
    PlaceString(Mil(1200), Mil(700), "TOP", TopLayer);
  }

  // A netlist and an ECO in which some pins of the board are on other nets.
  void WriteOtherNets() {
    WriteNetlistFile(TestPath("other.net"));
    std::istringstream netlist(ReadBytes(TestPath("other.net")));
    std::vector<std::string> lines, nets;
    std::vector<std::size_t> pins;
    for (std::string line; std::getline(netlist, line);) {
      std::erase(line, '\r');
      // The line after an opening bracket is the name of a net. Later lines with a hyphen are
      // taken for pins, and their indices are kept, so that they can be exchanged in place.
      if (!lines.empty() && lines.back() == "(")
        nets.push_back(line);
      else if (!nets.empty() && line.find('-') != line.npos)
        pins.push_back(lines.size());
      lines.push_back(line);
    }
    // Gives a reference into the lines, so that swapping two of them moves both pins to the
    // other's net.
    const auto pin = [&]() -> std::string& { return lines[OneOf(pins)]; };
    std::string eco;
    for (int change = 0; change < 5; ++change) {
      std::swap(pin(), pin());
      std::string other = pin();
      // The ECO writes a pin with a dot: U3-2 of the netlist becomes U3.2.
      std::ranges::replace(other, '-', '.');
      eco += "*SIGNAL* " + OneOf(nets) + '\n' + other + '\n';
    }
    eco += "*JOINNETS*\n" + OneOf(nets) + ' ' + OneOf(nets);
    std::ofstream changed(TestPath("other.net"));
    for (const std::string& line : lines) changed << line << '\n';
    std::ofstream(TestPath("other.ECO")) << eco;
  }

  void Close() {
    // Acts leave answers for dialogs that never came. They go, and so do all files, so that the
    // next story finds nothing of this one.
    TakeUnusedScripts();
    TearDown();
    for (const auto& file : std::filesystem::directory_iterator(TestPath(""))) std::filesystem::remove_all(file);
  }

  // The place for which a number made of it is the least: the same one, whatever else comes and goes.
  WorldPoint SomePlace() {
    // The number, the kind and the place to fall back on are drawn before the board is looked at.
    // The count of draws is thus the same for any board, and the fallback is used when there is
    // nothing of the kind.
    const unsigned number = random();
    const int kind = Below(8);
    WorldPoint chosen{Mil(Below(2500)), Mil(Below(2000))};
    unsigned least = ~0u;
    const auto offer = [&](double x, double y) {
      // The hash depends on the drawn number and the coordinates alone, not on the order of the
      // lists. Taking another thing off the board changes the choice only if that thing was the
      // chosen one.
      unsigned hash = number ^ unsigned(std::int64_t(x)) * 2654435761u ^ unsigned(std::int64_t(y)) * 2246822519u;
      hash = (hash ^ hash >> 15) * 2246822519u;
      hash = (hash ^ hash >> 13) * 3266489917u;
      if (hash >= least) return;
      least = hash;
      chosen = {Length(x), Length(y)};
    };
    const auto offerPad = [&](Pad* pad) { offer(pad->X, pad->Y); };
    const auto offerBox = [&](const WorldBox& box) {
      offer((double(box.X1) + box.X2) / 2, (double(box.Y1) + box.Y2) / 2);
    };
    switch (kind) {
      case 0:
      case 1: ForEachPad(offerPad), ForEachOwnedPad(offerPad); break;
      case 2: ForEachTrack([&](Track* t) { offer((double(t->X1) + t->X2) / 2, (double(t->Y1) + t->Y2) / 2); }); break;
      case 3: ForEachTrack([&](Track* track) { offer(track->X1, track->Y1); }); break;
      case 4: ForEachVia([&](Via* via) { offer(via->X, via->Y); }); break;
      case 5: ForEachComponent([&](Component* part) { offerBox(GetOwnBox(part)); }); break;
      case 6:
        ForEachConnection([&](Connection* connection) {
          if (connection->Flags & RoutedFlag) return;
          const Pad *const a = GetConnectionPadA(connection), *const b = GetConnectionPadB(connection);
          // A point on the open line but off its middle, nearer to pad A: with A at 0 and B at
          // 1000 mil it is at 300.
          offer(a->X + 0.3 * (double(b->X) - a->X), a->Y + 0.3 * (double(b->Y) - a->Y));
        });
        break;
      case 7:
        ForEachFill([&](Fill* fill) { offerBox({fill->X1, fill->Y1, fill->X2, fill->Y2}); });
        ForEachString([&](TextString* text) { offerBox(GetOwnBox(text)); });
        ForEachArc([&](Arc* arc) { offer(arc->StartX, arc->StartY); });
        ForEachPolygon([&](Polygon* polygon) { offer(polygon->Vertices[0].X, polygon->Vertices[0].Y); });
        break;
    }
    return chosen;
  }

  void DoSomething() {
    constexpr int keys[] = {KeySpace, KeyTab, KeyBackspace, KeyKeypadMultiply, KeyKeypadAdd, 'X', 'Y', 'S', 'N',
                            'V',      'P',    'C'};
    if (Chance(20)) {
      const int key = keys[Below(std::size(keys))];
      told << "  key " << (key > ' ' && key < 96 ? std::string(1, char(key)) : std::to_string(key));
      return PostKey(key);
    }
    WorldPoint place = SomePlace();
    // Moves the place by -200 to 199 mil each way, so that some clicks land beside things and not
    // only on them.
    if (Chance(30)) place = {place.X + Mil(Below(400) - 200), place.Y + Mil(Below(400) - 200)};
    const Pixel at = WorldToScreenPoint(ClampToArea(place.X), ClampToArea(place.Y));
    const Canvas& canvas = window->GetCanvas();
    told << "  " << place.X / Mil(1) << ',' << place.Y / Mil(1);
    // A place outside the view is clicked at the rim, at least five pixels inside the canvas. The
    // log has the place as it was before this.
    PostClick(*window, {std::clamp(at.x, 5, canvas.Width() - 6), std::clamp(at.y, 5, canvas.Height() - 6)});
  }

  void Act(unsigned number) {
    // From here on every draw, those for dialogs and clicks included, follows from this number.
    random.seed(number);
    const int command = OneOf(Chance(50) ? often : commands);
    // Taken before the command runs, since only nets that come to have hidden lines through it are
    // held against it.
    const auto hidden = NetsWithHiddenLines();
    told << '\n' << number << ": " << command << ' ' << FindCommand(command)->name;
    Options->CornerMode = 1 + Below(4);
    Options->DynamicReconnect = Below(2);
    Options->LoopRemoval = Below(2);
    Options->DragTracksMode = Below(3);
    Options->TabPopsDialog = Below(2);
    AnswerDialogs();
    int inputs = 1 + Below(6);
    // Feeds the command while Settle runs. A tick does nothing unless a command waits and no input
    // is queued, so none is spent too early. After one to six inputs each further tick sends
    // Escape, which ends commands that would go on asking.
    const int timer = StartTimer(0, [&] {
      if (!IsCommandWaiting() || !WaitingInput().empty()) return;
      inputs-- > 0 ? DoSomething() : PostKey(KeyEscape);
    });
    // Undo and redo run one to eight times in a row, so that they also reach back past the latest
    // act.
    for (int times = command == undo || command == redo ? 1 + Below(8) : 1; times > 0; --times) {
      StartCommand(command);
      Settle();
    }
    StopTimer(timer);
    TakeUnusedScripts();
    if (hiding.contains(command)) return;
    for (const std::string& net : NetsWithHiddenLines())
      if (!hidden.contains(net)) unseen = "open line that nobody has hidden, of " + net;
  }

  // By name: a netlist that is loaded brings nets of its own.
  static std::set<std::string> NetsWithHiddenLines() {
    std::set<std::string> nets;
    ForEachConnection([&](const Connection* connection) {
      if (!IsConnectionRouted(connection) && !IsConnectionShown(connection))
        nets.insert(GetConnectionNet(connection)->Name);
    });
    return nets;
  }

  std::string FindOldPicture() {
    // The order matters: first the picture as partial repaints have left it, then one painted from
    // scratch. Taken after the refresh, both would be the same.
    window->PaintNow();  // what waited for an idle moment
    const auto left = Picture();
    RefreshCommand();
    const auto fresh = Picture();
    const int width = window->GetCanvas().Width(), count = int(left.size());
    // The edges of slanted figures can come out a pixel beside where only a part was painted.
    const auto isNear = [&](const auto& colour, const auto& picture, int pixel) {
      for (const int row : {-width, 0, width})
        for (const int at : {pixel + row - 1, pixel + row, pixel + row + 1})
          if (at >= 0 && at < count && picture[std::size_t(at)] == colour) return true;
      return false;
    };
    int differing = 0, at = 0;
    for (int pixel = 0; pixel < count; ++pixel) {
      const auto &before = left[std::size_t(pixel)], &now = fresh[std::size_t(pixel)];
      // A pixel counts unless its old colour is found beside it in the new picture and its new
      // colour beside it in the old one. An edge that moved by one pixel passes. A line that
      // should have vanished counts, as its colour is nowhere near in the new picture.
      if (before != now && !(isNear(before, fresh, pixel) && isNear(now, left, pixel)) && differing++ == 0) at = pixel;
    }
    constexpr int rounding = 20;
    // Up to 20 such pixels are let pass, the 21st makes a lie.
    if (differing <= rounding) return "";
    const WorldPoint place = ScreenToWorldPoint({at % width, at / width});
    return "old picture, " + std::to_string(differing) + " pixels from " + std::to_string(place.X / Mil(1)) + ',' +
           std::to_string(place.Y / Mil(1));
  }

  static std::set<const PrimitiveHeader*> Marked() {
    std::set<const PrimitiveHeader*> marked;
    ForEachPrimitiveInError([&](PrimitiveHeader* primitive) { marked.insert(primitive); });
    return marked;
  }

  // The check also takes the selection away.
  std::string FindFalseMark() {
    std::vector<PrimitiveHeader*> selected;
    ForEachPrimitive([&](PrimitiveHeader* primitive) {
      if (IsPrimitiveSelected(primitive)) selected.push_back(primitive);
    });
    // The marks have to be read before the check, which replaces them with its own.
    const auto live = Marked();
    RunClearanceCheck();
    for (PrimitiveHeader* primitive : selected) SelectPrimitive(primitive);
    // Selecting again changes how things look, so the board is painted once more. Otherwise the
    // next picture would be blamed for it.
    if (!selected.empty()) RefreshCommand();
    const auto whole = Marked();
    const auto findOnlyIn = [](const auto& marks, const auto& others) -> std::string {
      for (const PrimitiveHeader* marked : marks)
        if (!others.contains(marked)) return DescribeRecord(marked, [](const Record*) { return ""; });
      return "";
    };
    // A mark that only the live board had was not taken away in time. One that only the whole
    // check has was never set.
    if (const std::string left = findOnlyIn(live, whole); !left.empty()) return "mark left over, on" + left;
    if (const std::string missing = findOnlyIn(whole, live); !missing.empty()) return "mark missing, on" + missing;
    return "";
  }

  // The picture is judged first, because the check for marks may repaint and so cover up what was
  // old. Looking also puts picture and marks right, so what is found after an act comes from that
  // act. Routes are named before marks, and marks before pictures.
  std::string FindLie() {
    if (!unseen.empty()) return unseen;
    const std::string picture = FindOldPicture(), mark = FindFalseMark();
    const auto routes = std::getenv("KDX_NO_ROUTES") ? std::vector<std::string>() : FindFalseRoutes();
    return !routes.empty() ? routes[0] : !mark.empty() ? mark : picture;
  }
};

struct Story {
  int board;
  std::vector<unsigned> acts;
};

struct Outcome {
  std::string lie, told;  // the first lie, and what was done before it
  // Counts the act that led to the lie as well. It is 0 if the board lied as soon as it was
  // opened.
  std::size_t acts = 0;
  // What stands before the first comma, without places and numbers: "old picture, 37 pixels from
  // 5,8" is of the kind "old picture". A text without a comma is taken whole.
  std::string Kind() const { return lie.substr(0, lie.find(',')); }
};

Outcome Do(const Story& story) {
  Outcome outcome;
  User user;
  user.Open(story.board);
  outcome.lie = user.FindLie();
  while (outcome.lie.empty() && outcome.acts < story.acts.size()) {
    user.Act(story.acts[outcome.acts++]);
    outcome.lie = user.FindLie();
  }
  outcome.told = user.told.str();
  user.Close();
  return outcome;
}

// Leaves out what the same kind of lie does not need: halves, then quarters, down to single acts.
Story Shorten(Story story, const Outcome& outcome) {
  story.acts.resize(outcome.acts);
  // The parts are rounded up: 30 acts are tried in parts of 15, 8, 4, 2 and 1. After single acts
  // the size becomes 0 and ends the loop, and so does a story without acts at once.
  for (std::size_t part = (story.acts.size() + 1) / 2; part > 0; part = part > 1 ? (part + 1) / 2 : 0)
    for (std::size_t from = 0; from < story.acts.size();) {
      Story shorter = story;
      const auto first = shorter.acts.begin() + long(from);
      shorter.acts.erase(first, shorter.acts.begin() + long(std::min(from + part, story.acts.size())));
      const Outcome found = Do(shorter);
      if (found.Kind() != outcome.Kind()) {
        // Without these acts the lie is gone or is another, so they stay and the next ones are
        // tried.
        from += part;
        continue;
      }
      // The lie may now come sooner, and the acts after it go too. The position stays where it is,
      // since the following acts have moved up to it.
      shorter.acts.resize(found.acts);
      story = shorter;
    }
  return story;
}

std::string Describe(const Story& story) {
  std::ostringstream text;
  text << "KDX_STORY=\"" << story.board << ':';
  for (const unsigned act : story.acts) text << ' ' << act;
  return text.str() + '"';
}

// The judge himself.
TEST(TrueBoard, CopperIsToldFromAir) {
  const TestBoard board;
  Pad *const a = PlacePad(0, Mil(500)), *const b = PlacePad(Mil(500), Mil(500)),
             *const c = PlacePad(Mil(500), Mil(900), nullptr, BottomLayer);
  Net* const net = PlaceNet("A", {a, b, c});
  EXPECT_EQ(FindFalseRoutes().size(), 0u);
  MarkConnectionRouted(net->Connections, 0);
  EXPECT_EQ(FindFalseRoutes().size(), 1u) << "routed in the air";
  // Bit 0 says whether the connection at pad a is routed, bit 1 is for the other one. True means
  // that the judge finds no fault with that: 1 is a joined and c open, 3 is both joined.
  const auto says = [&](int routed) {
    int connection = 0;
    for (Connection* each = net->Connections; each; AdvanceConnection(each)) {
      const bool first = GetConnectionPadA(each) == a || GetConnectionPadB(each) == a;
      SetConnectionFlag(each, RoutedFlag, (routed >> (first ? 0 : 1)) & 1);
      ++connection;
    }
    return connection == 2 && FindFalseRoutes().empty();
  };
  // Half a circle of radius 250 around 250, 500 mil: it begins at 500, 500 on pad b and ends at 0,
  // 500 on pad a.
  Arc* const arc = PlaceArc(Mil(250), Mil(500), Mil(250), 0, 180, Mil(10));
  SetNet(arc, net);
  EXPECT_TRUE(says(1)) << "over the top of the arc";
  EXPECT_FALSE(says(0));
  Track* const track = PlaceTrack(Mil(500), Mil(500), Mil(500), Mil(900));
  SetNet(track, net);
  EXPECT_TRUE(says(1)) << "on the other side of the board";
  // Lies on the track and ten mil from the centre of pad c, and so joins the two sides.
  SetNet(PlaceVia(Mil(500), Mil(890)), net);
  EXPECT_TRUE(says(3));
  for (Pad* pad : {a, b}) pad->PlaneConnection = 1;
  SetNet(arc, nullptr);
  RemoveArc(arc);
  EXPECT_TRUE(says(3)) << "by the plane";
  // Holds pad b at 500, 500 but not pad a at 0, 500, so the plane no longer joins them.
  PlacePolygon({Mil(300), Mil(300), Mil(700), Mil(700)}, FirstPlaneLayer);
  EXPECT_TRUE(says(2)) << "the plane is split between them";
}

TEST(TrueBoard, SaysWhatItsCopperSays) {
  if (const char* const given = std::getenv("KDX_STORY")) {
    std::istringstream text(given);
    Story story;
    char colon;
    text >> story.board >> colon;
    for (unsigned act; text >> act;) story.acts.push_back(act);
    const Outcome outcome = Do(story);
    std::printf("%s\n%s\n", outcome.told.c_str(), outcome.lie.c_str());
    EXPECT_EQ(outcome.lie, "");
    return;
  }
  // Without KDX_STORIES each kind is opened once and judged with no act done.
  int first = 0, count = boardKinds, acts = 0;  // the boards as they are
  if (const char* const stories = std::getenv("KDX_STORIES")) {
    // With "40" alone the count stays at three.
    std::sscanf(stories, "%d:%d", &first, &count);
    acts = 30;
  }
  for (int number = first; number < first + count; ++number) {
    Story story{number % boardKinds, {}};
    // Seeded with its number, a story is the same in every run, whichever stories are told before
    // it.
    std::mt19937 random{unsigned(number)};
    for (int act = 0; act < acts; ++act) story.acts.push_back(random() % 100'000);
    const Outcome outcome = Do(story);
    if (outcome.lie.empty()) continue;
    std::printf("Story %d, act %zu: %s\n", number, outcome.acts, outcome.lie.c_str());
    // Shortening plays the story many times over, so the find is put out before that begins.
    std::fflush(stdout);
    const Story shortest = Shorten(story, outcome);
    // Told once more, because Shorten returns only the acts and not the log that goes with them.
    const Outcome found = Do(shortest);
    ADD_FAILURE() << "Story " << number << ": " << found.lie << "\n" << Describe(shortest) << found.told;
    std::fflush(stdout);
  }
}

}  // namespace
}  // namespace kdx
