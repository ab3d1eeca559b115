// properties.h: the properties of every kind of record, in one table each: what the dialogs show, what the history
// records, and what a change of all matching objects compares and copies.
#pragma once

#include <span>
#include <type_traits>

#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "edit/change_dialog.h"

namespace kdx {

// `Control` is its number in the dialogs, from which the numbers of its match and copy boxes follow. A property that
// lacks one of the procedures is not shown, not recorded, or neither matched nor copied.
template <class T>
struct Property {
  int Control;
  void (*Bind)(TChangeDialog& dialog, int control, T& image) = nullptr;
  void (*Record)(kdx::Record* record, const T& now, const T& before) = nullptr;
  bool (*Same)(const T& a, const T& b) = nullptr;
  void (*Copy)(T& to, const T& from) = nullptr;
};

// A designator or comment with what its component knows of it.
struct ComponentText : TextString {
  bool Shown = false;
  std::string Pattern;

  ComponentText() = default;
  ComponentText(const TextString& text, const Component& component);
};

// A component with its texts, and what the user wants done with its primitives.
struct ComponentImage : Component {
  ComponentText DesignatorImage, CommentImage;
  bool KeepPrimitivesOnRotate = false;
  bool UpdatePatternFromLibrary = false;

  ComponentImage() = default;
  explicit ComponentImage(const Component& component);
};

template <class T>
std::span<const Property<T>> PropertiesOf();

// The spokes of a relief are two radios in place of a control of their number.
constexpr int ShownControlOf(int control) { return control == 178 || control == 188 ? 351 : control; }

template <class T>
void BindProperties(TChangeDialog& dialog, T& image) {
  for (const Property<T>& property : PropertiesOf<T>())
    if (property.Bind && dialog.HasControl(ShownControlOf(property.Control)))
      property.Bind(dialog, property.Control, image);
}

template <class T>
void RecordChanges(Record* record, const T& now, const T& before) {
  for (const Property<T>& property : PropertiesOf<T>())
    if (property.Record) property.Record(record, now, before);
}

// Whether the match boxes of the last dialog let the candidate through, for an edited object that was as `before`.
template <class T>
bool MatchesEdited(const T& candidate, const T& before) {
  for (const Property<T>& property : PropertiesOf<T>()) {
    if (!property.Same) continue;
    const int box = MatchBoxOf(property.Control), mode = ChangeDialogData.ModeOf(box);
    bool same = property.Same(candidate, before);
    if constexpr (std::is_base_of_v<PrimitiveHeader, T>)  // these are selected or not, whatever the edited one is
      if (box == SelectionMatchBox) same = IsPrimitiveSelected(&candidate);
    if (mode != MatchAny && same != (mode == MatchSame)) return false;
  }
  return true;
}

// Copies what the copy boxes are ticked for. False when that changes nothing.
template <class T>
bool CopyTicked(T& to, const T& from) {
  bool changed = false;
  for (const Property<T>& property : PropertiesOf<T>()) {
    if (!property.Copy || !ChangeDialogData.FlagOf(CopyBoxOf(property.Control)) || property.Same(to, from)) continue;
    property.Copy(to, from);
    changed |= property.Same(to, from);  // it may not take the value
  }
  return changed;
}

}  // namespace kdx
