// eco_log.h: the log of netlist changes that a board keeps beside its file, so that the schematic can follow.
// Nothing is written while the board's ECO logging is off, and a log that can't be written stops no edit.
#pragma once

#include <string>

#include "boarddb/records.h"

namespace kdx {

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

// The log of the board when it is saved under another name: named after it, where it is named after the board now.
std::string EcoFileNameFor(const std::string& boardName);

}  // namespace kdx
