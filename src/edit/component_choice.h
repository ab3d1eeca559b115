// component_choice.h: components by a click, by their designator or from a list; texts from a list; free designators.
#pragma once

#include <string>
#include <string_view>

#include "boarddb/records.h"

namespace kdx {

// Asks for a click. Of several components there it is the nearest or the chosen one; where there is none, the
// designator is asked for and the cursor jumps to the component. True when a point was given, also when no component
// was.
bool SelectComponentAt(std::string_view prompt, Component*& component);
bool PromptSelectComponent(Component*& component);
bool PromptSelectMasterComponent(Component*& component);
bool PromptSelectComponentToAlign(Component*& component);

Component* AskComponent();            // by its designator; null on Cancel
std::string PickComponentFromList();  // the designator; empty when none was chosen

bool AskJumpText(std::string& text);   // a text that stands on the board, first the given one; false on Cancel
std::string PickStringTextFromList();  // empty when none was chosen

// False on Cancel. An answer that ends in "?" takes the next free number.
bool AskNewDesignator(std::string& designator);
std::string NextFreeDesignator(std::string_view prefix);
std::string DesignatorPrefixForPattern(std::string_view pattern);  // as the board has it for like patterns
std::string NormalizeDesignator(std::string_view pattern);         // empty when the board has none like it

}  // namespace kdx
