// file_commands.h: new, open, close: the commands of the File menu that concern windows.
#pragma once

#include <string>

#include "boarddb/records.h"
#include "platform/windows.h"

namespace kdx {

struct Board;

// Opens the file in a window of its own; false when it can't be read. The view is that of the box when it is valid,
// else the whole board.
bool OpenBoardFile(const std::string& fileName, const WindowPlace& place = {}, const WorldBox& view = {});

Board* FindOpenBoard(const std::string& fileName);  // null when none was opened from that file

void FileNewCommand();
void FileOpenCommand();
void FileCloseCommand();
void CloseAllCommand();
void ExitCommand();
void BrowseFilesCommand();
void RunProgramCommand();
void OpenCommandLineBoard();

// The files that the program was started with.
extern std::vector<std::string> commandLineBoards;

}  // namespace kdx
