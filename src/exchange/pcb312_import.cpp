// pcb312_import.cpp: reads a board of numbers: a table of items, then texts, then components, which name their items by
// range. Sizes stand as codes.
#include <algorithm>
#include <charconv>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/templates.h"
#include "boarddb/text_string.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "exchange/foreign_boards.h"
#include "exchange/foreign_names.h"
#include "exchange/foreign_records.h"
#include "files/component_building.h"
#include "files/quillbay_codes.h"
#include "platform/text_file.h"

namespace kdx {
namespace {

// Reads a board whose records are lines of plain numbers and places its tracks, arcs, fills, pads,
// vias and texts. Pcb312Reader::Read loads the whole item table first, as components name their
// items by position in it; then it makes the texts and the components, and last the items that
// belong to no component. MakeItem turns one table row into a primitive according to its type,
// with or without an owner. A file that ends early still yields what was read, after a message to
// the user.
constexpr int componentItem = 128;

// One row of the table, whose numbers change their meaning with Type: a track takes X2 and Y2 as
// its end, an arc takes X2 as its radius, and a pad takes X2 as a packed code. Flags is packed
// too: 897 is 3 * 256 + 128 + 1, so LayerCode() gives 1, HighByte() gives 3 and the componentItem
// bit is set.
struct Item {
  int Type, X1, X2, Y1, Y2, Flags;
  int LayerCode() const { return Flags & 15; }
  int HighByte() const { return Flags >> 8 & 255; }
};

// A code outside the table becomes 0 before LegalLayer sees it, so a damaged line cannot index
// past the ends of the table.
std::int16_t MapLayer(int code) {
  return LegalLayer(code >= 0 && code < int(quillbayLayers.size()) ? quillbayLayers[code] : 0);
}

// The size counts steps of 12 mils, so 5 gives 60. The product is formed in 64 bits because a
// large number from the file would overflow an int. The stroke width is derived from the height,
// which must therefore be set first.
void SetHeight(TextString& text, int size) {
  text.Height = WholeMils(std::int64_t{size} * 12);
  text.Font = 1;
  text.LineWidth = ForeignStrokeWidth(text.Height);
}

void SetStack(Pad& pad, int shape, int sizeX, int sizeY) {
  pad.TopShape = pad.MidShape = pad.BottomShape = static_cast<std::int16_t>(shape);
  pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = WholeMils(sizeX);
  pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = WholeMils(sizeY);
}

// Both sides are in mils. Which of them lies along X is not fixed by the code but by each item, in
// MakePcb312Pad; isSurface marks the codes whose pads get no hole.
struct PadCode {
  int code, shape, long_, short_;
  bool isSurface = false;
};
// The codes have gaps, so an entry is found by searching for its code, not by its index.
constexpr PadCode padCodes[] = {
    {1, 1, 50, 50},           {2, 1, 70, 70},         {3, 1, 100, 100},       {4, 1, 150, 150},
    {5, 1, 200, 200},         {6, 1, 250, 250},       {7, 1, 40, 40},         {10, 2, 50, 50},
    {11, 2, 70, 70},          {12, 2, 100, 100},      {13, 2, 150, 150},      {14, 2, 200, 200},
    {15, 2, 250, 250},        {20, 1, 120, 50},       {21, 1, 120, 70},       {22, 2, 120, 50},
    {23, 2, 120, 70},         {30, 2, 250, 50, true}, {31, 2, 500, 50, true}, {32, 2, 500, 80, true},
    {33, 2, 1000, 120, true}, {40, 2, 40, 40, true}};

class Pcb312Reader {
 public:
  explicit Pcb312Reader(TextFile& file) : file_(file) {}

  void Read() {
    // Each section is a line with a count, followed by that many records. The file counts as cut
    // when it ends before the count or while records are still due; a count of 0 or less reads
    // nothing and is no error.
    const auto readAll = [this](auto read) {
      isCut_ |= file_.AtEnd();
      int left = ReadCount();
      for (; left > 0 && GoesOn(); --left) read();
      isCut_ |= left > 0;
    };
    readAll([this] {
      const std::vector<int> n = ReadNumbers(6);
      items_.push_back({n[0], n[1], n[2], n[3], n[4], n[5]});
    });
    readAll([this] { ReadPcb312String(); });
    readAll([this] { ReadPcb312Component(); });
    names_.TellApart();
    // An abort also leaves records unread and so sets isCut_, but then the file is not to blame
    // and the message is withheld.
    if (isCut_ && !OperationAborted) ShowFileCorruptionMessage();
    // Items with the componentItem bit are left to the components that name them. Type 50 is
    // passed over here, so such texts appear only as parts of components.
    for (int n = 1; n <= int(items_.size()) && !OperationAborted; ++n)
      if (!(items_[n - 1].Flags & componentItem) && items_[n - 1].Type != 50) MakeItem(n, nullptr);
  }

 private:
  bool GoesOn() const { return !file_.AtEnd() && !OperationAborted; }
  int ReadCount() { return ReadNumbers(1)[0]; }

  // Of one line; what is missing there is 0.
  std::vector<int> ReadNumbers(int count) {
    // Progress moves by one step for each line read, here and in ReadText, which is what the
    // estimate in ImportPcb312 counts on.
    StepProgress();
    std::string_view line = file_.ReadBytes();
    std::vector<int> numbers(count);
    for (int& number : numbers) {
      line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
      // Reading stops at the first thing that is not a number: "10 20 x 40" gives 10, 20, 0, 0. A
      // number too large for an int stays 0 but is stepped over, so those after it keep their
      // places. The result has the requested length in either case, and callers index it without a
      // check.
      const auto end = std::from_chars(line.data(), line.data() + line.size(), number).ptr;
      if (end == line.data()) break;
      line.remove_prefix(end - line.data());
    }
    return numbers;
  }
  std::string ReadText(size_t length) {
    StepProgress();
    return std::string(CutText(file_.ReadLine(), length));
  }

  void ReadPcb312String() {
    TextString text = StringTemplate;
    text.Text = ReadText(254);
    const std::vector<int> place = ReadNumbers(4);
    // The line holds size, X, Y and layer, in that order; the orientation follows on a line of its
    // own.
    SetHeight(text, place[0]);
    text.X = WholeMils(place[1]);
    text.Y = WholeMils(place[2]);
    text.Layer = MapLayer(place[3]);
    SetQuillbayOrientation(text, ReadNumbers(1)[0]);
    PlaceForeign(NewString, text);
  }

  void ReadPcb312Component() {
    TextString designator = StringTemplate, comment = StringTemplate;
    Component image = ComponentTemplate;
    designator.Text = ReadText(254);
    const std::string pattern = ReadText(80);
    comment.Text = ReadText(254);
    const std::vector<int> numbers = ReadNumbers(8);
    image.X = WholeMils(numbers[6]);
    image.Y = WholeMils(numbers[7]);
    Component* component = NewComponentAndAdd(image);
    // All lines of the record have been read by now, so giving up here leaves the file at the
    // start of the next record.
    if (!component) return;
    names_.SetPattern(component, pattern);
    SetComponentDesignator(component, NewString(designator));
    SetComponentComment(component, NewString(comment));
    InitComponentText(component->Designator);
    InitComponentText(component->Comment);
    HideDesignator(component);
    HideComment(component);
    // The range is a first item, counted from 1, and a number of items: first 5 and count 3 mean
    // items 5 to 7, or 5 to 6 if the table has only six. The sum is formed in 64 bits to avoid
    // overflow.
    const std::int64_t first = numbers[4], last = std::min<std::int64_t>(first + numbers[5] - 1, items_.size());
    for (std::int64_t n = std::max<std::int64_t>(first, 1); n <= last && !OperationAborted; ++n)
      MakeItem(int(n), component);
    // The box needs the items placed above, and the texts are then positioned around it. The
    // rounding to whole mils comes last, as positioning would overwrite it.
    ComputeComponentBox(component);
    PositionComponentTexts(component);
    for (TextString* text : {component->Designator, component->Comment}) {
      SetStringX(text, Mil(UnitsToWholeMils(text->X)));
      SetStringY(text, Mil(UnitsToWholeMils(text->Y)));
    }
  }

  // Here n counts from 1, as in the file, so items_[n] is the item after this one. A text needs
  // that follower for its characters and is dropped when it is the last row. Unknown types make
  // nothing.
  void MakeItem(int n, Component* owner) {
    const Item& item = items_[n - 1];
    switch (item.Type) {
      case 11: return MakePcb312Arc(item, owner);
      case 15: return MakePcb312Rectangle(item, owner);
      case 20: return MakePcb312Pad(item, owner);
      case 30: return MakePcb312Track(item, 12, owner);
      case 31: return MakePcb312Track(item, 30, owner);
      case 32: return MakePcb312Track(item, 50, owner);
      case 33: return MakePcb312Track(item, 100, owner);
      case 50: return n < int(items_.size()) ? MakePcb312Text(item, items_[n], owner) : void();
      default: return;
    }
  }

  // Serves tracks and fills alike, since both are given by two corner points and a layer.
  template <typename T>
  static T LineOf(T image, const Item& item) {
    image.X1 = WholeMils(item.X1);
    image.Y1 = WholeMils(item.Y1);
    image.X2 = WholeMils(item.X2);
    image.Y2 = WholeMils(item.Y2);
    image.Layer = MapLayer(item.LayerCode());
    return image;
  }

  static void MakePcb312Track(const Item& item, int width, Component* owner) {
    Track track = LineOf(TrackTemplate, item);
    track.Width = WholeMils(width);
    track.UserPlaced = true;
    PlaceForeign(NewTrack, track, owner);
  }

  // A surface pad when it has a number.
  static void MakePcb312Rectangle(const Item& item, Component* owner) {
    if (item.HighByte() == 0) {
      PlaceForeign(NewFill, LineOf(FillTemplate, item), owner);
      return;
    }
    // A numbered rectangle on another layer is dropped altogether; it does not fall back to a
    // fill.
    if (item.LayerCode() != 1 && item.LayerCode() != 6) return;
    Pad pad = PadTemplate;
    // The centre is one corner plus half the difference: X1 = 100 and X2 = 40 give 40 + 30 = 70,
    // with a width of 60. Differences are taken in 64 bits, as two ints can lie further apart than
    // an int can hold.
    pad.X = WholeMils(item.X2 + (std::int64_t{item.X1} - item.X2) / 2);
    pad.Y = WholeMils(item.Y2 + (std::int64_t{item.Y1} - item.Y2) / 2);
    pad.Name = LongToStr(item.HighByte());
    // SetStack takes int sizes, so it only sets the shape here; the 64-bit sizes follow.
    SetStack(pad, RectangularShape, 0, 0);
    pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = WholeMils(std::abs(std::int64_t{item.X1} - item.X2));
    pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = WholeMils(std::abs(std::int64_t{item.Y1} - item.Y2));
    pad.HoleSize = 0;
    pad.PlaneConnection = 0;
    pad.Layer = MapLayer(item.LayerCode());
    PlaceForeign(NewPad, pad, owner);
  }

  static void MakePcb312Pad(const Item& item, Component* owner) {
    const int code = item.X2 & 255, number = item.Y2 & 255;
    const int viaSizes[] = {0, 40, 50, 70, 0, 0, 0, 100};
    // Codes 1, 2, 3 and 7 become vias of 40, 50, 70 and 100 mils, but only when the item has no
    // pin number, no high byte and no component bit. Otherwise the same code is looked up in
    // padCodes as a pad.
    if (code < 8 && viaSizes[code] != 0 && !(item.Flags & componentItem) && number == 0 && item.Flags < 256) {
      Via via = ViaTemplate;
      via.X = WholeMils(item.X1);
      via.Y = WholeMils(item.Y1);
      via.DrillPair = 0;
      via.UserPlaced = true;
      via.HoleSize = Mil(32);
      via.Diameter = WholeMils(viaSizes[code]);
      PlaceForeign(NewVia, via, owner);
      return;
    }
    Pad pad = PadTemplate;
    pad.X = WholeMils(item.X1);
    pad.Y = WholeMils(item.Y1);
    pad.HoleSize = Mil(32);
    pad.Layer = MultiLayer;
    pad.Name = LongToStr(number);
    pad.TopShape = pad.MidShape = pad.BottomShape = RoundShape;
    const auto found =
        std::find_if(std::begin(padCodes), std::end(padCodes), [&](const PadCode& p) { return p.code == code; });
    // An unknown code keeps the sizes of the template, with a round shape and a hole.
    if (found != std::end(padCodes)) {
      // The second byte of X2 turns the pad: 276 is 256 + 20, so code 20 lies along X as 120 by
      // 50, while a plain 20 stands as 50 by 120.
      const bool isAlongX = (item.X2 >> 8 & 255) == 1;
      SetStack(pad, found->shape, isAlongX ? found->long_ : found->short_, isAlongX ? found->short_ : found->long_);
      if (found->isSurface) {
        pad.HoleSize = 0;
        if (item.LayerCode() == 1 || item.LayerCode() == 6) pad.Layer = MapLayer(item.LayerCode());
      }
    }
    PlaceForeign(NewPad, pad, owner);
  }

  static void MakePcb312Arc(const Item& item, Component* owner) {
    Arc arc = ArcTemplate;
    arc.Width = Mil(10);
    arc.X = WholeMils(item.X1);
    arc.Y = WholeMils(item.Y1);
    arc.Radius = WholeMils(item.X2);
    arc.Layer = MapLayer(item.LayerCode());
    // One angle code can stand for several separate arcs; each is placed as its own record with
    // the same centre and radius.
    ForEachQuillbayArc(item.Y2, [&](int start, int end) {
      arc.StartAngle = start;
      arc.EndAngle = end;
      PlaceForeign(NewArc, arc, owner);
    });
  }

  // The characters stand in the numbers of the next item.
  static void MakePcb312Text(const Item& item, const Item& next, Component* owner) {
    TextString text = StringTemplate;
    text.X = WholeMils(item.X1);
    text.Y = WholeMils(item.Y1);
    SetHeight(text, item.X2);
    SetQuillbayOrientation(text, item.Y2);
    text.Layer = MapLayer(item.LayerCode());
    std::string bytes;
    // Each number holds two characters, the low byte first: 16961 is 66 * 256 + 65 and gives "AB".
    // Four numbers make eight characters, and the low four bits of the next item's Flags say how
    // many count; a length above eight just takes all eight.
    for (int word : {next.X1, next.Y1, next.X2, next.Y2}) bytes.append({char(word & 255), char(word >> 8 & 255)});
    text.Text = DecodeText(std::string_view(bytes).substr(0, size_t(next.LayerCode())));
    UpdateStringBox(PlaceForeign(NewString, text, owner));  // the texts of the component stand around it
  }

  TextFile& file_;
  ForeignNames names_;
  std::vector<Item> items_;
  bool isCut_ = false;  // there are fewer records than the file says
};

}  // namespace

bool ImportPcb312(const std::string& fileName) {
  TextFile file;
  if (!file.OpenForReading(fileName)) {
    ReportUnreadableFile();
    return false;
  }
  // The total is estimated at one step for every 20 bytes. The size is capped first so that the
  // result fits an int.
  const ProgressPhase phase(GetLoadingCaption() + fileName + " (PCB 3.12)",
                            int(std::min<size_t>(file.Size(), 1 << 30) / 20));
  Pcb312Reader(file).Read();
  return FinishForeignBoard();
}

}  // namespace kdx
