// slots.h: what the board database asks of the folders above it. They fill the slots at start-up; empty ones do
// nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "boarddb/records.h"

namespace kdx {

class StepChanges;

struct BoardSlots {
  std::function<void(int window, const std::string& caption)> SetWindowCaption;
  std::function<void(int window)> MarkWindowUnsaved;

  // The view. Records are pads, tracks, vias, texts, fills, arcs, components, polygons and connections.
  std::function<void(Record*)> Redraw;
  std::function<void(Record*)> Undraw;
  std::function<void(const WorldBox&)> RedrawBox;
  std::function<void()> ResetDrawingState;
  std::function<void()> ZoomToBoard;
  std::function<std::int32_t()> ConnectionColour;  // of display layer 36

  // The ECO log. It looks itself whether logging is on.
  std::function<void(Net*, Pad*, Component*)> EcoLogAddNode;
  std::function<void(Pad*, Component*, Net*)> EcoLogDeletePin;
  std::function<void(const std::string& designator, const std::string& pattern)> EcoLogAddPart;
  std::function<void(const std::string& designator, const std::string& pattern)> EcoLogDeletePart;
  std::function<void(const std::string& designator, const std::string& oldPattern, const std::string& newPattern)>
      EcoLogChangePart;
  std::function<void(const std::string&oldName, const std::string&newName)> EcoLogRenameNet, EcoLogRenamePart;

  std::function<void(const StepChanges&)> FollowStep;  // records what follows from the changes of a step
};

extern BoardSlots boardSlots;

void RedrawRecord(Record* record);
void UndrawRecord(Record* record);
void RedrawArea(const WorldBox& box);

}  // namespace kdx
