// dialog_parts.h: what the .cpp files of the dialogs share about their widgets. Not for other folders.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/dialog.h"
#include "platform/dialog_format.h"
#include "platform/dialog_scripts.h"

class QDialog;
class QLabel;
class QListView;
class QWidget;

namespace kdx {

// Shows a colour or whatever its painter draws, and can be clicked like a button.
struct DrawnLook {
  Colour colour = 0;
  bool framed = false;
  std::function<void(Canvas&)> painter;
  std::function<void()> doubleClicked;
  Pixel clickedPixel;
};
QWidget* NewDrawnControl(QWidget* parent);
DrawnLook* FindLook(QWidget* widget);  // nil of other widgets

// The entries of a list, each with a colour when there are any.
void GiveEntries(QListView& list);
void SetListEntries(QListView& list, const std::vector<std::string>& entries);
void SetListColours(QListView& list, const std::vector<Colour>& colours);

struct Control {
  QWidget* widget = nullptr;
  QLabel* label = nullptr;
  std::string kind;
  std::string text;  // of a message or text, whose label may show it broken or shortened
  int limit = 0;
  Dialog::Handler click, change, doubleClick;
};

struct Dialog::Parts {
  std::string name;
  std::unique_ptr<QDialog> window;
  std::unordered_map<int, Control> controls;  // without a widget: only its handlers are known
  std::unordered_map<int, Dialog::Handler> keys;
  std::vector<QWidget*> moreWidgets;  // of the expanded form
  bool expanded = false;
  bool ended = false;
  int result = ButtonCancel;
  int programWrites = 0;  // above 0: changes are not the user's

  Parts();
  ~Parts();
  Control* Find(int id);
  DrawnLook* FindDrawn(int id);
  template <class Widget>
  Widget* FindAs(int id) {
    Control* control = Find(id);
    return control ? dynamic_cast<Widget*>(control->widget) : nullptr;
  }

  // The same for writing: what the dialog does not have is a complaint in test runs.
  Control* Want(int id) { return Wanted(id, Find(id)); }
  DrawnLook* WantDrawn(int id) { return Wanted(id, FindDrawn(id)); }
  template <class Widget>
  Widget* WantAs(int id) {
    return Wanted(id, FindAs<Widget>(id));
  }

 private:
  template <class Found>
  Found* Wanted(int id, Found* found) {
    if (!found) ComplainAboutScript(name + " has no such control: " + std::to_string(id));
    return found;
  }
};

// Makes the widgets of a form in `parts`. The caller connects them.
void BuildDialog(const DialogForm& form, Dialog::Parts& parts);
void ShowMessageText(Control& control, const std::string& text);
void ShowLineText(Control& control, const std::string& text);

}  // namespace kdx
