// netlist_file.h: a netlist file as plain lists: the components that the board must carry, and the nets.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/length.h"

namespace kdx {

struct NetlistFile {
  struct Part {
    std::string Designator, Pattern, Comment;  // whole, as all names here
  };
  struct NetBlock {
    std::string Name;
    std::vector<std::string> Nodes;  // the lines as they stand: NodeText
  };
  // What a file says of one net beside its nodes.
  struct NetSettings {
    std::string Name;
    std::optional<Length> TrackWidth, ViaSize;
    std::optional<int> Topology, Priority, PlaneLayer;
  };

  bool IsVersion2 = false;
  std::vector<Part> Parts;
  std::vector<NetBlock> Nets;  // each name once, whatever number of blocks it had
  std::vector<NetSettings> Settings;

  // The pad that a node line names: in version 2 other text may follow behind a blank.
  std::string NodeText(const std::string& line) const;
};

// A comment as netlists know it: its first 32 characters.
std::string CommentInNetlist(std::string_view comment);

// Reads the whole file. Says why not when it can't be read, is no sound netlist or breaks off, with the line at fault.
std::optional<NetlistFile> LoadNetlistFile(const std::string& fileName);

}  // namespace kdx
