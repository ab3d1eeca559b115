// eco_log.h: the log of netlist changes that a board keeps beside its file, so that the schematic can follow.
// Nothing is written while the board's ECO logging is off, and a log that can't be written stops no edit, but the user
// is told. Beside a file of another program that has its name the log goes on under the next free one.
#pragma once

#include <string>

#include "boarddb/records.h"
#include "common/file_dialogs.h"  // SaveType

namespace kdx {

// The file that a log of this name is written to. The name comes with the board file, and must not lead to anything but
// a log beside it.
std::string GetEcoLogPath(const std::string& name);

void EcoLogAddNode(Net* net, Pad* pad, Component* component);
void EcoLogDeletePin(Pad* pad, Component* component, Net* net);
void EcoLogRenameNet(const std::string& oldName, const std::string& newName);
void EcoLogAddPart(const std::string& designator, const std::string& pattern);
void EcoLogDeletePart(const std::string& designator, const std::string& pattern);
void EcoLogRenamePart(const std::string& oldDesignator, const std::string& newDesignator);
void EcoLogChangePart(const std::string& designator, const std::string& oldPattern, const std::string& newPattern);
// A log named after another board beside this one is not meant: the file was copied, and gets a log of its own.
void EcoLogFileOpened(const std::string& fileName);
void EcoLogFileClosed(const std::string& savedAsName);  // empty: not saved

// While it lives, what is logged waits for WriteEcoLog: a command that deletes thousands of pins opens the log once.
class EcoLogGathering {
 public:
  EcoLogGathering();
  ~EcoLogGathering();
  EcoLogGathering(const EcoLogGathering&) = delete;
  EcoLogGathering& operator=(const EcoLogGathering&) = delete;

 private:
  bool before_;
};
void WriteEcoLog();  // at the end of a step and of a command

void WarnOfEcoLog();  // says once what has happened to it; between commands

// Saves the board under a name that may be another one. A log that is named after the board then has that name, too;
// with `rename` the board goes on under it. False when it was not written, which was reported and changes nothing.
bool SaveBoardWithLog(const std::string& name, SaveType type, bool rename = true);

}  // namespace kdx
