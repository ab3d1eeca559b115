// designators.cpp: giving components another designator.
#include "netlist/designators.h"

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/recorders.h"
#include "boarddb/text_string.h"
#include "common/options.h"
#include "common/strings.h"
#include "netlist/eco_log.h"

namespace kdx {

// The component itself is passed over, so that it can change from r1 to R1. With null, the
// designators of all components count.
bool IsDesignatorFree(std::string_view designator, const Component* component) {
  if (Options->DuplicateDesignatorsAllowed) return true;
  const std::string wanted = UpperCase(designator);
  for (const Component* other = FirstComponent(); other; other = NextComponent(other))
    if (other != component && UpperCase(GetStringText(other->Designator)) == wanted) return false;
  return true;
}

// Doesn't ask IsDesignatorFree; that is up to the caller. The old text is copied before it is
// overwritten, as both the record of the change and the log need it. An equal text leaves no trace
// in either.
void RenameComponent(Component* component, std::string_view designator) {
  TextString* text = GetComponentDesignator(component);
  if (!text || text->Text == designator) return;
  const std::string before = text->Text;
  SetStringText(text, designator);
  UpdateStringBox(text);
  RecordTextChange(RecordKind::String, text, before);
  EcoLogRenamePart(before, text->Text);
}

}  // namespace kdx
