// place_strings.cpp: placing free texts with the mouse.
#include "edit/place_strings.h"

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/templates.h"
#include "boarddb/undo.h"
#include "common/file_dialogs.h"
#include "edit/change_items.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/move_items.h"
#include "view/location.h"

namespace kdx {

namespace {

std::string lastText;  // that was placed

// Asks for a text and places it; false on Cancel.
bool PlaceString() {
  std::string text = lastText;
  if (!AskPlaceStringText(text)) return false;
  if (text.empty()) {  // nobody would ever see it
    Beep();
    return true;
  }
  SetLocationFromMouse();
  PlaceStringAt(text);
  return true;
}

}  // namespace

// What the dialog says of the turn holds, too; the cursor gives the place.
bool AskPlaceStringText(std::string& text) {
  StringDefaults.Rotation = 0;
  StringDefaults.Mirrored = false;
  StringDefaults.X = GetLocationX();
  StringDefaults.Y = GetLocationY();
  if (!Options->TabPopsDialog) return AskStringText(text);
  StringDefaults.Text = text;
  if (!ChangeDefaults(StringDefaults)) return false;
  text = StringDefaults.Text;
  return true;
}

void PlaceStringAt(const std::string& text) {
  BeginUndoGroup("Place String \"" + text + '"');
  const MessageScope message;
  StringDefaults.Text = text;
  StringDefaults.Font = static_cast<std::int16_t>(Options->CurrentFont);
  StringDefaults.Height = Options->CurrentStringHeight;
  StringDefaults.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  StringDefaults.X = GetLocationX();
  StringDefaults.Y = GetLocationY();
  StringDefaults.Status = 0;
  TextString* const string = NewString(StringDefaults);
  if (!string) return;
  UpdateStringBox(string);
  if (!DragString(string)) return FreeString(string);
  lastText = string->Text;
  AddString(string);
  FinishPlacing(string);
}

void PlaceStringsCommand() {
  BeginUndoGroup("Place Strings");
  while (!OperationAborted && PlaceString()) {
  }
}

void PlaceStringCommand() { PlaceString(); }

}  // namespace kdx
