// change_tables.cpp: from an entry of a table through its dialog and back.
#include "edit/change_tables.h"

#include "edit/change_records.h"
#include "edit/edit_in_dialog.h"

namespace kdx {

namespace {

template <class T>
void ChangeEntry(T& entry, std::vector<T>& table, bool (*edit)(T&)) {
  CaptionNetName.clear();
  const T before = entry;
  const bool allMatching = edit(entry);
  if (!IsGlobalChangeWanted(allMatching)) return;
  for (T& other : table)
    if (&other != &entry && MatchesEdited(other, before)) CopyTicked(other, entry);
}

}  // namespace

void ChangePadTypeRecord(PadType& type) { ChangeEntry(type, PadTypeTable, EditPadTypeInDialog); }
void ChangeApertureRecord(ApertureEntry& aperture) { ChangeEntry(aperture, ApertureTable, EditApertureInDialog); }

}  // namespace kdx
