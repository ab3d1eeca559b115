// every_field_test.cpp: both board files hold every field that boarddb/fields.h lists. A new one fails here until they
// do, unless it is named below.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "boarddb/fields.h"
#include "boarddb/kept_marks.h"
#include "files/binary_board.h"
#include "files/board_files.h"
#include "files/board_formats.h"
#include "files/pattern_records.h"
#include "files/text_board.h"
#include "platform/dialog.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/extremes.h"
#include "support/files.h"

namespace kdx {
namespace {

// Gives each field of a record another legal value than a new record has.
class Filler {
 public:
  template <typename T>
  T* operator()(T* record) {
    ForEachField<T>([&](auto field) {
      if constexpr (field.isPlace)
        field(*record) = place_ += Mil(100);
      else if constexpr (field.isSize)
        field(*record) = Mil(++count_);
      else if constexpr (field.role >= FieldRole::Angle && field.role <= FieldRole::Value)
        Change(field(*record));
    });
    if constexpr (std::is_base_of_v<PrimitiveHeader, T>) record->Status = SelectedFlag | ErrorMarkFlag | KeptErrorFlag;
    if constexpr (std::is_same_v<T, Via>) record->Layer = TopLayer;  // on all that its drill pair says
    return record;
  }

 private:
  void Change(bool& flag) { flag = !flag; }
  void Change(auto& code) { ++code; }
  void Change(Real& angle) { angle = ++count_; }
  void Change(std::string& text) { text = " " + std::to_string(++count_) + ' '; }

  Length place_ = Mil(1000);
  int count_ = 20;
};

// Records of each kind, the smaller ones also in a component. Those with other values stand beside plain ones, since
// the binary file names many values only where they change, also from one kind to the next.
void PlaceEverything() {
  Filler fill;
  Track track;
  track.X2 = track.Y2 = Mil(100);  // such tracks have a list of their own
  Arc arc;
  Via via;
  Fill area;
  Pad pad;
  for (Length* size : {&track.Width, &arc.Radius, &arc.Width, &via.Diameter, &area.X2, &area.Y2, &pad.TopSizeX,
                       &pad.TopSizeY, &pad.MidSizeX, &pad.MidSizeY, &pad.BottomSizeX, &pad.BottomSizeY})
    *size = Mil(10);
  Component* component = fill(NewComponent(Component()));
  component->Designator = fill(NewString(TextString()));
  component->Comment = fill(NewString(TextString()));
  for (Component* owner : {component, static_cast<Component*>(nullptr)}) {
    const auto place = [&](auto construct, const auto& image, auto add) {
      add(construct(image), owner);
      add(fill(construct(image)), owner);
    };
    place(NewTrack, track, AddOwnedTrack);
    place(NewVia, via, AddOwnedVia);
    place(NewArc, arc, AddOwnedArc);
    place(NewFill, area, AddOwnedFill);
    place(NewPad, pad, AddOwnedPad);
    place(NewString, TextString(), AddOwnedString);
  }
  SetComponentOwnerLinks(component);
  AddComponent(component);
  ForEachString(UpdateStringBox);
  ForEachOwnedString(UpdateStringBox);
  ForEachOwnedArc(NormalizeArcAngles);
  UpdateStringBox(component->Designator);
  UpdateStringBox(component->Comment);
  ComputeComponentBox(component);

  Polygon* polygon = fill(NewPolygon());
  polygon->Status = 0;  // the files hold neither of these
  polygon->Unlocked = true;
  polygon->Vertices[1] = {Mil(500), Mil(600)};
  ComputePolygonBox(polygon);
  AddPolygon(polygon);

  Net* net = fill(PlaceNet("", {component->Pads, FirstLayerPad(2)}));
  net->PlaneLayer = FirstPlaneLayer;
  fill(static_cast<Connection*>(net->Connections));
}

// What both files make of the current board, in a board of its own each.
template <typename Check>
void ReadBothFiles(Check check) {
  const std::string path = TestPath("fields.pcb");
  for (const bool binary : {true, false}) {
    SCOPED_TRACE(binary ? "binary" : "text");
    Board* const written = CurrentBoard;
    ASSERT_TRUE(binary ? WriteBinaryBoardFile(path) : WriteTextBoardFile(path));
    {
      TestBoard other;
      const BoardFormat format = DetectBoardFileFormat(path);
      ASSERT_TRUE(binary ? ReadBinaryBoardFile(path, format - BinaryFormat110).Read
                         : ReadTextBoardFile(path, format - TextFormat100).Read);
      check();
    }
    CurrentBoard = written;
  }
}

TEST(EveryField, ComesBackFromBothFiles) {
  TestBoard board;
  PlaceEverything();
  const std::string written = DescribeBoardInOrder();
  ReadBothFiles([&] { EXPECT_EQ(DescribeBoardInOrder(), written); });
}

// The names of the fields that a primitive does not have any more once it was in a library.
template <typename T>
std::string LostInLibrary(T* written) {
  PatternWriter writer({0, 0});
  writer.Write(written);
  PatternLists lists;
  if (!ReadPattern(writer.Body(), writer.Count(), lists)) return "all";
  const auto noLinks = [](const Record*) { return std::string(); };
  std::string lost;
  for (const Record* read : lists.Heads()) {
    if (!read) continue;
    std::istringstream before(DescribeRecord(written, noLinks)), after(DescribeRecord(read, noLinks));
    for (std::string was, is; before >> was && after >> is;)
      if (was != is) lost += was.substr(0, was.find('=')) + ' ';
  }
  return lost;
}

// The binary file goes by whole units. What the text file rounds to its steps, and what follows from that, is rounded
// once. KDX_COPIES tries more boards.
TEST(EveryField, ComesBackFromTheEdgeOfItsRange) {
  const auto load = [](const std::string& path, bool isAgain) {
    const LoadResult result = LoadBoardFile(path);
    EXPECT_TRUE(isAgain ? result == Loaded : result != LoadFailed) << result;
    std::istringstream lines(DescribeBoardInOrder());
    std::vector<std::string> records;
    for (std::string line; std::getline(lines, line);) records.push_back(line);
    std::ranges::sort(records);
    return records;
  };
  const char* const given = std::getenv("KDX_COPIES");
  for (int number = 0; number < (given ? std::atoi(given) : 3); ++number) {
    SCOPED_TRACE(number);
    const std::string extreme = TestPath("extreme.pcb"), text = TestPath("text.pcb"), binary = TestPath("binary.pcb");
    std::mt19937 random(static_cast<unsigned>(number));
    for (int i = 0; i < 8; ++i)
      ScriptDialog("OK_STOP", ButtonOk), ScriptDialog("SHOW_FILE", ButtonOk);  // what was beyond is in a log
    {
      TestBoard board;
      load(examplePath, true);
      MakeExtreme(random, 1 + number % 30);
      ASSERT_TRUE(WriteTextBoardFile(extreme));
    }
    TestBoard board;
    load(extreme, false);
    ASSERT_TRUE(WriteTextBoardFile(text));
    std::vector<std::string> written;
    {
      TestBoard next;
      written = load(text, true);
      ASSERT_TRUE(WriteBinaryBoardFile(binary) && WriteTextBoardFile(text));
    }
    for (const std::string& path : {text, binary}) {
      SCOPED_TRACE(path);
      TestBoard next;
      const std::vector<std::string> read = load(path, true);
      const auto [was, is] = std::ranges::mismatch(written, read);
      if (was == written.end() && is == read.end()) continue;
      ADD_FAILURE() << "was " << (was == written.end() ? "" : *was) << "\nis  " << (is == read.end() ? "" : *is);
    }
    TakeUnusedScripts();
  }
}

// What belongs to a board or to the place on it alone. A new field fails here until libraries hold it, too, or it is
// named as one that they need not know.
TEST(EveryField, ComesBackFromALibraryButForThoseOfTheBoard) {
  TestBoard board;
  Filler fill;
  Track track;
  track.X2 = Mil(100);
  Arc* const arc = fill(NewArc(Arc()));
  TextString* const text = fill(NewString(TextString()));
  NormalizeArcAngles(arc);
  UpdateStringBox(text);
  EXPECT_EQ(LostInLibrary(fill(NewTrack(track))), "Unlocked Status UserPlaced Teardrop ");
  EXPECT_EQ(LostInLibrary(fill(NewVia(Via()))), "Unlocked Status UserPlaced ");
  EXPECT_EQ(LostInLibrary(arc), "Unlocked Status ");
  EXPECT_EQ(LostInLibrary(fill(NewFill(Fill()))), "Unlocked Status ");
  EXPECT_EQ(LostInLibrary(fill(NewPad(Pad()))), "Unlocked Status ");
  EXPECT_EQ(LostInLibrary(text), "Unlocked Status ");
}

TEST(EveryField, APartStaysOnItsSideWhereverItsNameStands) {
  TestBoard board;
  Component* const part = PlaceComponent(Mil(500), Mil(500), 0);
  PlacePad(Mil(500), Mil(500), part, TopLayer);
  NameComponent(part, "U1", BottomOverlayLayer);
  ASSERT_EQ(GetComponentLayer(part), TopLayer);
  ReadBothFiles([] { EXPECT_EQ(GetComponentLayer(FirstComponent()), TopLayer); });
}

}  // namespace
}  // namespace kdx
