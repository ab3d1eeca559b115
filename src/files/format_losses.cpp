// format_losses.cpp: compares the board with what comes back from a file of an older form.
#include "files/format_losses.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/fields.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "files/quillbay_board.h"
#include "files/text_board.h"
#include "platform/peers.h"

namespace kdx {

namespace {

// True for 0, 90, 180, 270 and their negatives, and only when exact: 90.001 is not at a right
// angle.
bool IsAtRightAngle(Real angle) { return std::fmod(angle, 90) == 0; }

// "TopSizeX" is "Top Size".
std::string MakeName(std::string_view field) {
  // Drops the trailing axis letters and digits. In "TopSizeX" the last other character is at 6 of
  // 8, so one character goes. If there is no other character, npos wraps round and the whole name
  // goes.
  field.remove_suffix(field.size() - 1 - field.find_last_not_of("XY0123456789"));
  std::string name;
  for (const char c : field) {
    if (c >= 'A' && c <= 'Z' && !name.empty()) name += ' ';
    name += c;
  }
  return name == "Unlocked" ? "Lock" : name;
}

// A field is called what its member is called.
template <auto member, FieldRole role, Length least, Length most>
const std::string& NameOf(Field<member, role, least, most>) {
  // There is one string for each field, made on first use and kept until the program ends, so its
  // address can stand for the name in `Names`.
  static const std::string name = [](std::string_view signature) {
    // The name is cut out of the compiler's text for this function: from "member =
    // &kdx::Pad::TopSizeX; ..." remains what follows the last colon before the first separator,
    // "TopSizeX". The template parameter must therefore go on being called `member`.
    signature.remove_prefix(signature.find("member = "));
    signature = signature.substr(0, signature.find_first_of(";,)]"));
    return MakeName(signature.substr(signature.rfind(':') + 1));
  }(__PRETTY_FUNCTION__);
  return name;
}

using Names = std::vector<const std::string*>;  // of what differs

template <typename Value>
bool IsSame(const Value& a, const Value& b) {
  // Angles of 45.0004 and 45 are the same, 45.003 and 45 are not. Other types have to match
  // exactly.
  if constexpr (std::is_floating_point_v<Value>)
    return std::abs(a - b) < 0.002;  // files have three decimals
  else
    return a == b;
}

// Lists the names of the fields in which two records of one type differ; an empty list means that
// nothing noticeable was lost. Fields whose role none of the branches takes are not compared.
template <typename T>
Names Compare(const T& a, const T& b) {
  static const std::string place = "Place (Rounded)";
  Names names;
  const auto differs = [&](const std::string& name) {
    // Names are looked up by address. Coordinates share the string `place`, so a track with four
    // moved coordinates enters it once.
    if (std::ranges::find(names, &name) == names.end()) names.push_back(&name);
  };
  ForEachField<T>([&]<typename F>(F field) {
    // The status and the link to a connection are left out of both branches below, so a difference
    // in them is not reported as a loss.
    constexpr bool isOfWork = std::is_same_v<F, FieldRoles::Value<&PrimitiveHeader::Status>> ||
                              std::is_same_v<F, FieldRoles::Link<&RoutedPrimitive::Connection>>;
    if constexpr (F::isPlace) {
      // Coordinates are compared exactly, although Returned accepts neighbours up to 2 mils away:
      // this is how rounding shows up in the list.
      if (field(a) != field(b)) differs(place);
    } else if constexpr (F::role == FieldRole::Link && !isOfWork) {
      // The records belong to two boards, so their pointers can't be equal. What counts is whether
      // both have a link or both have none.
      if (!field(a) != !field(b)) differs(NameOf(field));
    } else if constexpr ((F::isSize || F::role == FieldRole::Angle || F::role == FieldRole::Side ||
                          F::role == FieldRole::Value) &&
                         !isOfWork) {
      if (!IsSame(field(a), field(b))) differs(NameOf(field));
    }
  });
  return names;
}

// The same pad in the form that says least: what it has on other layers than its own, and turns that nobody sees, are
// no difference.
Pad Simplify(Pad pad) {
  // Takes its argument by value, so the pad on the board is left as it was.
  if (pad.Layer != MultiLayer) {
    pad.TopShape = pad.MidShape = pad.BottomShape = static_cast<std::int16_t>(GetPadShape(&pad));
    // Both sizes are read before the fields are overwritten, since the getters work from these
    // same fields.
    const WorldPoint size{GetPadSizeX(&pad), GetPadSizeY(&pad)};
    pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = size.X;
    pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = size.Y;
  }
  const bool isRound = GetPadSizeX(&pad) == GetPadSizeY(&pad) && GetPadShape(&pad) == RoundShape;
  // At 90 or 270 degrees a pad of 60 by 100 covers the same copper as one of 100 by 60 without
  // rotation, so the sizes are swapped and the angle is dropped below. At 180 the angle alone is
  // dropped.
  if (IsAtRightAngle(pad.Rotation) && std::fmod(pad.Rotation, 180) != 0) {
    std::swap(pad.TopSizeX, pad.TopSizeY);
    std::swap(pad.MidSizeX, pad.MidSizeY);
    std::swap(pad.BottomSizeX, pad.BottomSizeY);
  }
  // A circle looks the same at any angle, but only if it is one on all layers; otherwise the turn
  // of another layer's shape would be lost from the comparison.
  if (IsAtRightAngle(pad.Rotation) || (isRound && IsPadSameOnAllLayers(&pad))) pad.Rotation = 0;
  return pad;
}
// Pads come here rather than to the template below, and both sides are simplified, so that a
// turned pad matches the upright one that was read back. The names outlive the two temporary
// copies.
Names Compare(const Pad* a, const Pad* b) { return Compare(Simplify(*a), Simplify(*b)); }
template <typename T>
Names Compare(const T* a, const T* b) {
  return Compare(*a, *b);
}

// All that has a place on the current board.
template <typename Visit>
void ForEachPlaced(Visit visit) {
  // Every walk hands its record over as a const PrimitiveHeader, so the visitor needs a single
  // signature and finds the type from the kind.
  const auto each = [&](auto* record) { visit(static_cast<const PrimitiveHeader*>(record)); };
  ForEachTrack(each), ForEachArc(each), ForEachVia(each), ForEachFill(each), ForEachString(each);
  ForEachPad([&](Pad* pad) {
    // Proxy pads are skipped on both boards, so they are neither counted as missing nor offered as
    // a match.
    if (!IsProxyPad(pad)) each(pad);
  });
  ForEachComponent([&](Component* component) {
    each(component);
    ForEachMember(component, each);
  });
}

// A cell must not be smaller than `nearby`: then two places within reach are at most one cell
// apart, and Find needs to look only at direct neighbours. Places at 7 and 9 mils fall into cells
// 1 and 2.
constexpr Length cell = Mil(4), nearby = Mil(2);  // whole mils move nothing further

// Records with two ends are filed under the first one; the second is checked later by IsBeside. A
// type without coordinates is filed at the zero point.
template <typename T>
WorldPoint PlaceOf(const T& record) {
  if constexpr (requires { record.X1; })
    return {record.X1, record.Y1};
  else if constexpr (requires { record.X; })
    return {record.X, record.Y};
  else
    return {};
}

// What came back, by kind and place.
class Returned {
 public:
  // Only the pointer is kept, so the board that owns the record must live as long as this object
  // is used.
  void Add(const PrimitiveHeader* record) {
    VisitRecord(*static_cast<const Record*>(record), [&](const auto& one) {
      const WorldPoint place = PlaceOf(one);
      cells_[KeyOf(record->Kind, place.X / cell, place.Y / cell)].push_back(record);
    });
  }

  // How the most similar one beside it differs; nothing without one.
  template <typename T>
  std::optional<Names> Find(const T& record) const {
    const WorldPoint place = PlaceOf(record);
    std::optional<Names> least;
    // The record's own cell comes first, as an unmoved counterpart lies there, and a perfect match
    // ends the search at once.
    for (const int x : {0, -1, 1})
      for (const int y : {0, -1, 1}) {
        const auto found = cells_.find(KeyOf(record.Kind, place.X / cell + x, place.Y / cell + y));
        if (found == cells_.end()) continue;
        for (const PrimitiveHeader* const other : found->second) {
          const T* const one = static_cast<const T*>(other);
          if (!IsBeside(record, *one)) continue;
          Names names = Compare(&record, one);
          // Fewer differences win, and among equals the one found first stays.
          if (!least || names.size() < least->size()) least = std::move(names);
          if (least->empty()) return least;
        }
      }
    return least;
  }

 private:
  static std::uint64_t KeyOf(RecordKind kind, int x, int y) {
    return std::uint64_t(kind) << 58 ^ std::uint64_t(std::uint32_t(x)) << 29 ^ std::uint32_t(y);
  }
  template <typename T>
  static bool IsBeside(const T& a, const T& b) {
    bool isBeside = true;
    // Every coordinate has to be within 2 mils, so tracks that share only their first end are not
    // taken for each other. The difference is formed in 64 bits so that it can't overflow.
    ForEachField<T>([&](auto field) {
      if constexpr (field.isPlace) isBeside &= std::abs(std::int64_t{field(a)} - field(b)) <= nearby;
    });
    return isBeside;
  }

  std::unordered_map<std::uint64_t, std::vector<const PrimitiveHeader*>> cells_;
};

// How many of each kind lack what.
class Losses {
 public:
  // A record without differences adds nothing, so a kind that came back whole gets no entry and no
  // line.
  void Count(RecordKind kind, const Names& names) {
    for (const std::string* name : names) ++counts_[kind][*name];
  }
  void CountMissing(RecordKind kind, int count = 1) {
    // Callers may pass the difference of two counts; zero or less is ignored.
    if (count > 0) counts_[kind]["Left Out"] += count;
  }

  // What as many of a kind lack stands on one line.
  std::string Text() const {
    // Indexed by the number of the RecordKind, so the order must follow that enumeration; the
    // empty strings hold places between. A kind beyond the end makes at() throw.
    constexpr std::array kinds = {"Pads",        "Tracks", "Vias", "Texts", "Fills", "Arcs",    "Components",
                                  "Connections", "Nodes",  "Nets", "",      "",      "Polygons"};
    std::string text;
    for (const auto& [kind, losses] : counts_) {
      // Turns names with counts into counts with names, largest count first. Pads with Hole 3,
      // Shape 3 and Left Out 1 give "3 Pads: Hole, Shape" and then "1 Pads: Left Out".
      std::map<int, std::string, std::greater<>> lines;
      // The right side of an assignment is evaluated first, so contains() is still false for the
      // first name of a count, and no comma leads the line.
      for (const auto& [name, count] : losses) lines[count] += (lines.contains(count) ? ", " : "") + name;
      for (const auto& [count, names] : lines)
        text += (text.empty() ? "" : "\r") + std::to_string(count) + " " + kinds.at(size_t(kind)) + ": " + names;
    }
    return text;
  }

 private:
  std::map<RecordKind, std::map<std::string, int>> counts_;
};

// Nets have no place, so they are matched by name. Of their nodes and connections only the numbers
// are compared.
void CompareNets(Board* returned, Losses& losses) {
  // Static because `Names` holds addresses.
  static const std::string pins = "Pins", connections = "Connections";
  std::unordered_map<std::string, const Net*> byName;
  {
    // The walk goes over the current board, so the returned one is made current for this block
    // only; the walk below is over the original again.
    const BoardScope scope(returned);
    ForEachNet([&](Net* net) { byName.emplace(net->Name, net); });
  }
  ForEachNet([&](Net* net) {
    const auto found = byName.find(net->Name);
    // Leaves the visitor for this net only; the walk goes on with the next one.
    if (found == byName.end()) return losses.CountMissing(RecordKind::Net);
    Names names = Compare(static_cast<const Net*>(net), found->second);
    if (CountList(net->Nodes) != CountList(found->second->Nodes)) names.push_back(&pins);
    if (CountList(net->Connections) != CountList(found->second->Connections)) names.push_back(&connections);
    losses.Count(RecordKind::Net, names);
  });
}

int CountPolygons() {
  int count = 0;
  ForEachPolygon([&](Polygon*) { ++count; });
  return count;
}

// The current board written and read again; null after a failure, which was reported.
Board* WriteAndRead(SaveType type) {
  const std::string name = RuntimeDirectory() + "older" + std::to_string(GetProgramNumber()) + ".pcb";
  Board* board = nullptr;
  if (type == SaveOldText ? WriteTextBoardFile110(name) : WriteQuillbayBoardFile(name)) {
    // The board that is current now is current again after this block, whatever creating and
    // reading the new one does.
    const BoardScope scope(CurrentBoard);
    board = NewBoard();
    if (!board) {
      ReportOutOfMemory();
    } else {
      // The settings are given their starting values before the file is read, so that what the
      // file says replaces them and what it lacks can be told from the original.
      board->Settings = {};
      SetClearancesOfEarlierFiles();
      const bool isRead =
          type == SaveOldText ? ReadTextBoardFile(name, 1, false).Read : ReadQuillbayBoardFile(name, false);
      // The pointer is emptied as the board is freed, so a failed read returns null.
      if (!isRead) FreeBoard(std::exchange(board, nullptr));
    }
  }
  // Reached on success and on failure alike, so the temporary file doesn't stay behind.
  DeleteFileIfExists(name);
  return board;
}

}  // namespace

WorldPoint GetSizeAsItLies(const Pad* pad) {
  const WorldPoint size{GetPadSizeX(pad), GetPadSizeY(pad)};
  // A pad of 60 by 100 turned by 270 degrees gives 100 by 60. At angles such as 45 the size is
  // returned unswapped.
  return IsAtRightAngle(pad->Rotation) && std::fmod(pad->Rotation, 180) != 0 ? WorldPoint{size.Y, size.X} : size;
}

// Writes the board, reads it back and looks for each record's counterpart. An empty text means
// that nothing is lost, and other file types get it without a trial.
std::optional<std::string> ListWhatIsLost(SaveType type) {
  if (type != SaveOldText && type != SaveQuillbay) return "";
  Board* const returned = WriteAndRead(type);
  if (!returned) return std::nullopt;
  Returned records;
  int polygons = 0;
  {
    // Inside this block the returned board is current, while its records are collected; after it,
    // the same walk visits the original.
    const BoardScope scope(returned);
    ForEachPlaced([&](const PrimitiveHeader* record) { records.Add(record); });
    polygons = CountPolygons();
  }
  Losses losses;
  ForEachPlaced([&](const PrimitiveHeader* record) {
    VisitRecord(*static_cast<const Record*>(record), [&]<typename T>(const T& one) {
      // VisitRecord needs the lambda to compile for types that have no PrimitiveHeader too; those
      // are passed over.
      if constexpr (std::is_base_of_v<PrimitiveHeader, T>) {
        const std::optional<Names> names = records.Find(one);
        names ? losses.Count(record->Kind, *names) : losses.CountMissing(record->Kind);
      }
    });
  });
  // Polygons are compared by number alone.
  losses.CountMissing(RecordKind::Polygon, CountPolygons() - polygons);
  CompareNets(returned, losses);
  std::string text = losses.Text();
  const auto add = [&](bool isLost, const char* what) {
    if (isLost) text += (text.empty() ? "" : "\r") + std::string(what);
  };
  add(CurrentBoard->OriginX != returned->OriginX || CurrentBoard->OriginY != returned->OriginY, "The Origin");
  add(CurrentBoard->Settings.DesignRules != returned->Settings.DesignRules, "The Design Rules");
  const BoardScope scope(CurrentBoard);
  // Must come last: `records` points into this board, and the origin and rules above are read from
  // it.
  FreeBoard(returned);
  return text;
}

}  // namespace kdx
