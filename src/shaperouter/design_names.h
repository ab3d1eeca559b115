// design_names.h: how lengths, layers, pins and pad stacks are called in the files for the outside router.
#pragma once

#include <array>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

std::string FormatDesignNumber(Length length);  // inches behind a blank, exactly
std::string DesignLayerName(int layer);
bool IsForRouter(int layer);  // copper of other layers stays here
const char* DirectionWord(int direction);

bool HasTwoPins(const Net* net);  // else the router does not hear of it

// A name that every program reads and gives back as it was: letters outside ASCII, and what other programs take for
// signs of their own, give way to a mark for them all. `signs`: further ones that may not stand in it.
std::string PlainName(std::string_view name, std::string_view signs = {});

// Nets, components and pads as the router knows them: names without blanks and brackets, and no two alike that mean
// different things, in whatever case. They follow from the names and the order of the parts and pads alone, so that
// they are the same when the routes come back.
class PinReferences {
 public:
  enum Spelling { Plain, Any };  // for programs that take all letters and dashes, and tell A from a
  explicit PinReferences(Spelling spelling = Plain);
  const std::string& NetName(const Net* net) const { return NameOf(net); }
  const std::string& PartName(const Component* component) const { return NameOf(component); }
  const std::string& PinName(const Pad* pad) const { return NameOf(pad); }  // within its component; never empty
  std::string ReferenceOf(const NetNode* node) const;                       // empty for a node without a component

 private:
  const std::string& NameOf(const Record* record) const;
  void NamePins(const Component* component);
  void GiveNames(const std::vector<std::pair<const Record*, std::string>>& records, std::string_view signs = {});
  std::string Safe(std::string_view name, std::string_view signs = {}) const;
  std::string Key(const std::string& safe) const;  // the same for names that are one to the router

  const Spelling spelling_;
  std::unordered_map<const Record*, std::string> names_;
};

struct PadstackEntry {
  std::array<int, 3> Shapes{1, 1, 1};  // top, middle, bottom
  int FirstLayer = TopLayer, LastLayer = BottomLayer;
  std::array<Length, 6> Sizes{};  // X and Y of each
  int PlaneClass = 0;             // the first plane connection of the plane
  bool IsVia = true;

  static PadstackEntry RoundVia(Length size, int firstLayer = TopLayer, int lastLayer = BottomLayer);
  auto operator<=>(const PadstackEntry&) const = default;
};

class PadstackTable {
 public:
  static constexpr int most = 500;

  // The name of an equal one; a new one is taken in.
  std::string FindOrAddPadstack(PadstackEntry stack, bool* isNew = nullptr);
  bool IsFull() const { return isFull_; }  // one found no room
  const std::vector<PadstackEntry>& All() const { return stacks_; }
  std::string PadstackName(int number) const;  // from 1

 private:
  std::vector<PadstackEntry> stacks_;
  std::map<PadstackEntry, int> numbers_;
  bool isFull_ = false;
};

}  // namespace kdx
