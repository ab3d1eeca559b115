// prompts.h: asks the user for a point or an object on the board, with a prompt on the status line.
// All prompts are true when a point was given, also when nothing was found there; the caller looks at the picked
// object.
#pragma once

#include <optional>
#include <string_view>

#include "common/function_ref.h"
#include "common/length.h"

namespace kdx {

inline void NoTabAction() {}

// Follows the cursor until a click or Enter (true) or Escape (false). Afterwards LastClick is the location.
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

// The object is left in its picked slot (picking.h).
bool PromptSelectTrack();
bool PromptSelectTrackForDrag();
bool PromptSelectBoardPad();
bool PromptSelectPad(std::string_view prompt = {});
bool PromptSelectPadFrom(Length x, Length y, std::string_view prompt = {});
bool PromptSelectVia();
bool PromptSelectArc();
bool PromptSelectFill();
bool PromptSelectString();
bool PromptSelectAnyString();
bool PromptSelectPolygon();

// The side or centre line at which components are aligned; the keys T B L R V H choose it while it is asked for.
enum class AlignmentSide { Top = 1, Bottom, Left, Right, Horizontal, Vertical };
extern AlignmentSide Alignment;
extern bool AlignMode;
std::string_view AlignmentName(AlignmentSide side);  // " TOP"
std::optional<AlignmentSide> AlignmentOfKey(int key);

}  // namespace kdx
