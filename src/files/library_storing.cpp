// library_storing.cpp: stores what lies on the board as patterns.
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/flags.h"
#include "boarddb/pool.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "files/library_changes.h"
#include "files/pattern_records.h"

namespace kdx {
namespace {

// The component as it would lie on the top side without rotation.
void WriteNormalisedComponent(const Component* component, PatternWriter& writer) {
  // Works on a copy, so the component on the board keeps its side and rotation.
  Component* copy = DuplicateComponent(component);
  if (!copy) return;
  if (GetComponentLayer(copy) != TopLayer) FlipComponentAboutReference(copy);
  // The rotation is read after the flip, so the one undone is that of the copy on the top side.
  RotateComponentBy(copy, -copy->Rotation, copy->X, copy->Y, false);
  writer.WriteMembers(copy);
  FreeComponent(copy);
}

}  // namespace

bool SaveBoardAsLibraryPattern(ComponentLibrary* library, std::string_view name) {
  if (!IsAnyLibraryOpen() || !IsLibraryWritable(library)) return false;
  const BusyCursor busy;
  // Selects every component with its primitives, and `write` below selects the loose primitives as
  // it writes them. The selection stays, whether or not the pattern can be stored.
  ForEachComponent([](Component* component) {
    SelectPrimitive(component);
    ForEachComponentPrimitive(component, SelectPrimitive);
  });
  // The pattern's reference point is the origin of the board.
  PatternWriter writer({GetOriginX(), GetOriginY()});
  const auto write = [&](auto* primitive) {
    SelectPrimitive(primitive);
    writer.Write(primitive);
  };
  ForEachComponent([&](Component* component) { writer.WriteMembers(component); });
  ForEachString(write);
  ForEachTrack(write);
  ForEachFill(write);
  ForEachArc(write);
  ForEachVia(write);
  ForEachPad(write);
  // An empty board ends here, before the library is touched.
  if (writer.Count() == 0) {
    ShowNoSelectionForLibraryMessage();
    return false;
  }
  return ChangeLibrary(*library, [&](LibraryImage& image) {
    const bool hasPlace = image.Store(name, writer.Count(), writer.Body());
    if (!hasPlace) ShowLibraryFullMessage();
    // A false answer makes ChangeLibrary leave the file alone.
    return hasPlace;
  });
}

bool SaveBoardToLibraryByName(const std::string& libraryName, std::string_view patternName) {
  ComponentLibrary* library = FindOpenLibrary(libraryName);
  if (!library) ShowNoLibrariesMessage();
  return library && SaveBoardAsLibraryPattern(library, patternName);
}

bool AddBoardComponentsToLibrary(ComponentLibrary* library) {
  if (!IsAnyLibraryOpen() || !IsLibraryWritable(library)) return false;
  // Asked before the user has to confirm. A free entry doesn't yet mean that there is room for the
  // bodies, so Store is checked as well.
  if (!library->Image.FindFree()) return ShowLibraryFullMessage(), false;
  if (!ConfirmSaveToLibrary()) return false;
  return ChangeLibrary(*library, [](LibraryImage& image) {
    RecordPools pools;
    // The copies that WriteNormalisedComponent makes are created and freed while this scope is
    // open.
    const PoolScope scope(pools);
    bool hasStored = false, isFull = false;
    ForEachComponent([&](Component* component) {
      // The first component of a pattern provides it. Of three with the pattern DIP14, the first
      // is stored, and the other two then find it in the image. Patterns that were in the library
      // before are not replaced. Once the library is full, the remaining components are passed
      // over.
      if (isFull || component->Pattern.empty() || image.Find(component->Pattern)) return;
      PatternWriter writer({component->X, component->Y});
      WriteNormalisedComponent(component, writer);
      isFull = !image.Store(component->Pattern, writer.Count(), writer.Body());
      hasStored |= !isFull;
    });
    if (isFull) ShowLibraryFullMessage();
    // Patterns that did fit are kept even if a later one didn't. When nothing was added, false
    // leaves the file as it is.
    return hasStored;
  });
}

}  // namespace kdx
