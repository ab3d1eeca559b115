// place_components.cpp: placing components from the open libraries.
#include "edit/place_components.h"

#include "boarddb/undo.h"
#include "common/commands.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_prompts.h"
#include "edit/component_choice.h"
#include "edit/create_component.h"
#include "files/libraries.h"

namespace kdx {

namespace {

// Asks for a library pattern by name, then creates components of it until the user declines a
// prompt or a creation fails. AskPattern yields the first set of primitives; CreateComponent
// receives them by move, so the loop in PlaceComponent loads the pattern again for each further
// component.
constexpr int browseLibraries = 173;  // a command

// The pattern that the user names, or nothing; "?" shows what there is.
std::optional<PatternLists> AskPattern(std::string& name) {
  while (EnterNameById(name, 234, longestTypedName, 1) && !name.empty()) {
    if (name == "?") {
      PostCommand(browseLibraries);
      // Ends with an empty result, as if no pattern had been named.
      break;
    }
    if (std::optional<PatternLists> primitives = LoadPatternByWholeName(name)) {
      name = NameInLibraries(name);
      return primitives;
    }
    ShowComponentNotInLibraryMessage();
  }
  return {};
}

}  // namespace

bool PlaceComponent() {
  std::string name = LastComponentPattern;
  bool placed = false;
  for (auto primitives = AskPattern(name); primitives; primitives = LoadLibraryPattern(name)) {
    std::string designator = NormalizeDesignator(name), comment = CommentToOffer(name);
    if (!AskNewDesignator(designator) || !EnterTextById(comment, 145, 32, 1)) break;
    BeginUndoGroup("Place Component");
    if (!CreateComponent(name, designator, comment, std::move(*primitives))) break;
    placed = true;
  }
  return placed;
}

void PlaceComponentsCommand() {
  BeginUndoGroup("Place Components");
  // PlaceComponent gives false when it has placed nothing. Giving up after at least one component
  // therefore leads to the next pattern, and giving up at once ends the command.
  while (!OperationAborted && IsAnyLibraryOpen() && PlaceComponent()) {
  }
}

void PlaceComponentCommand() {
  if (IsAnyLibraryOpen()) PlaceComponent();
}

}  // namespace kdx
