// change_tables.cpp: from an entry of a table through its dialog and back.
#include "edit/change_tables.h"

#include "common/messages.h"
#include "edit/edit_in_dialog.h"

namespace kdx {

namespace {

// Applies one dialog edit to the entry and, on request, to the entries that matched it before.
// Images are gathered first and stored only once the user agrees, so a refusal leaves the other
// entries alone while the edited one keeps its new values.
template <class T>
void ChangeEntry(T& entry, std::vector<T>& table, bool (*edit)(T&)) {
  CaptionNetName.clear();
  // Must be taken before the dialog, which writes into the entry itself.
  const T before = entry;
  const bool allMatching = edit(entry);
  if (!allMatching) return;
  std::vector<std::pair<T*, T>> changed;
  for (T& other : table) {
    T image = other;
    if (&other != &entry && MatchesEdited(other, before) && CopyTicked(image, entry))
      changed.push_back({&other, image});
  }
  if (!AskGlobalChange(changed.size())) return;
  for (const auto& [other, image] : changed) *other = image;
}

}  // namespace

void ChangePadTypeRecord(PadType& type) { ChangeEntry(type, PadTypeTable, EditPadTypeInDialog); }
void ChangeApertureRecord(ApertureEntry& aperture) { ChangeEntry(aperture, ApertureTable, EditApertureInDialog); }

}  // namespace kdx
