// prompts.h: asks the user for a point or an object on the board, with a prompt on the status line.
// All prompts are true when a point was given, also when nothing was found there.
#pragma once

#include <optional>
#include <string_view>

#include "boarddb/records.h"
#include "common/function_ref.h"

namespace kdx {

inline void NoTabAction() {}

// Follows the cursor until a click or Enter (true) or Escape (false). The location is then on the grid; LastClick is
// where the pointer was, for what is picked there.
bool GetLocation(std::string_view prompt, FunctionRef<void()> tabAction);
// The same with a line from a fixed point to the cursor.
bool GetLocationWithLine(std::string_view prompt, Length fromX, Length fromY);

bool PromptPhysicalNetStart();
bool PromptCircularArrayCentre();
bool PromptArrayStart();
bool PromptReferencePoint();
bool PromptNewRelativeOrigin();
bool PromptTrackStart();
bool PromptArcCentre();
bool PromptArcEdge();

// The object is what lies there (picking.h), or null.
bool PromptSelectTrack(Track*& track);
bool PromptSelectBoardPad(Pad*& pad);
bool PromptSelectPad(Pad*& pad, std::string_view prompt = {});  // also one of a component
bool PromptSelectPadFrom(Length x, Length y, Pad*& pad, std::string_view prompt = {});
bool PromptSelectVia(Via*& via);
bool PromptSelectArc(Arc*& arc);
bool PromptSelectFill(Fill*& fill);
bool PromptSelectString(TextString*& string);
bool PromptSelectAnyString(TextString*& string);
bool PromptSelectPolygon(Polygon*& polygon);

// The side or centre line at which components are aligned; the keys T B L R V H choose it while it is asked for.
enum class AlignmentSide { Top = 1, Bottom, Left, Right, Horizontal, Vertical };
extern AlignmentSide Alignment;
extern bool AlignMode;
std::string_view AlignmentName(AlignmentSide side);  // " TOP"
std::optional<AlignmentSide> AlignmentOfKey(int key);

}  // namespace kdx
