// netlist_load.h: brings the components and nets of a netlist file onto the board, over what is there.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "files/part_shelf.h"
#include "netlist/netlist_file.h"

namespace kdx {

// Names in the order in which they came, each once.
struct NetlistLoadTally {
  int ComponentsLoaded = 0;
  int ExistingComponents = 0;
  int NetsLoaded = 0;
  std::vector<std::string> MissingPatterns, AlternativeParts, MissingDesignators, MissingPins;
  std::vector<std::string> EqualDesignators;  // one of them was cut to 8 characters and may be any of the others
  std::vector<std::string> EqualNets;         // with a mark on the board, and their whole names
  std::vector<std::string> EqualPins;         // of pads with one name; their order told which one is meant
  std::vector<std::string> NumberedDiodes;  // taken with 1 as K; where the schematic calls the anode so, they lie wrong
  std::vector<std::string> SharedDesignators;  // that several components have; the pins of one of them are on the nets
  std::vector<std::string> PinsInSeveralNets;  // with the nets; the first one has them
  std::vector<std::string> PartsWithoutName;   // by pattern and comment; they can't be loaded
  std::vector<std::string> DeletedComponents, DeletedNets, DeletedCopper;
  int DeletedPieces = 0;                    // of copper
  std::vector<std::string> KeptComponents;  // that are not in the file
  std::vector<std::string> JoinedPins;      // by pours, fills or locked copper, with another net
  std::set<std::string> LostPatterns;       // not asked for again: what is wrong with them has been said
};

// Components that the board has stay, with their tracks; so do the routes and the settings of the nets that the file
// still knows, whatever their names are now. By the options, changed patterns are exchanged, and what the file no
// longer knows is taken away: components, but for locked ones and those that were on no net, and copper that would join
// two nets or hangs on a pin that has left. Runs to its end; the undo history is gone afterwards.
NetlistLoadTally ReadNetlist(const NetlistFile& netlist);
// How many components of the board the file names, as parts or in nets.
int CountNamedComponents(const NetlistFile& netlist);

// From a library or the cross-reference of part types. False when no library has the pattern.
bool AddComponentFromLibrary(std::string_view comment, std::string_view pattern, std::string_view designator,
                             PartShelf& shelf, NetlistLoadTally& tally);

// Takes all nets, and what copper and pads know of them, off the board. Not to be undone.
void ClearNetlist();

}  // namespace kdx
