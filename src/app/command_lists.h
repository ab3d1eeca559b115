// command_lists.h: the program's commands, a list for each field of work, in commands_*.cpp.
#pragma once

#include <span>

#include "app/command_table.h"

namespace kdx {

std::span<const Command> FileCommands();
std::span<const Command> ViewCommands();
std::span<const Command> PlacingCommands();
std::span<const Command> ChangingCommands();
std::span<const Command> NetCommands();
std::span<const Command> PolygonCommands();
std::span<const Command> PlacementCommands();
std::span<const Command> ExchangeCommands();
std::span<const Command> OutputCommands();
std::span<const Command> ProgramCommands();

inline constexpr std::span<const Command> (*commandLists[])() = {
    FileCommands,    ViewCommands,      PlacingCommands,  ChangingCommands, NetCommands,
    PolygonCommands, PlacementCommands, ExchangeCommands, OutputCommands,   ProgramCommands};

// Some commands are empty and stay so.
inline void DoNothing() {}

}  // namespace kdx
