// program_dialog.h: the dialogs of the program: their values as lengths, numbers, texts, choices.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "common/length.h"
#include "platform/dialog.h"

namespace kdx {

// Shows the bound variables when it opens and writes them back when it ends with any button but Cancel. It stays open
// while a field for a number holds something else; an empty one leaves its variable, and so does a control that the
// resource does not have.
class TProgramDialog : public Dialog {
 public:
  explicit TProgramDialog(std::string_view resourceName) : Dialog(resourceName) {}

  void BindLength(int id, Length& value, bool inMil, Length least = -maxCoordinate);  // refuses a smaller one
  void BindReal(int id, double& value);
  void BindText(int id, std::string& value, int limit = 255);
  void BindCheck(int id, bool& value);
  template <class Int>
  void BindInt(int id, Int& value);  // held to ±32767
  // The place of the checked radio or of the chosen entry, counted from `first`.
  template <class Int>
  void BindRadio(std::initializer_list<int> ids, Int& value, int first = 0);
  template <class Int>
  void BindChoice(int id, Int& value, int first = 0);

  void Bind(std::function<void()> show, std::function<void()> store);

 protected:
  void Opening() override;
  bool MayEnd(int button) override;
  // What stands in this field, with a beep and the focus there, and a hint. Answers false.
  bool Refuse(int id, std::string_view why = {});
  virtual bool Accept(int /*button*/) { return true; }  // before the values are stored; false keeps the dialog open

 private:
  struct Binding {
    std::function<void()> show, store;
  };
  std::vector<Binding> bindings_;
  struct Limit {
    int id;
    const Length& value;
    bool inMil;
    Length least;
  };
  std::vector<Limit> limits_;
};

// --- Single values. The getters return `old` when the text is no number, and when it still is the text of `old`,
// which may have more decimals than are shown.

Length GetLengthEditValue(const Dialog& dialog, int id, Length old, bool displayInMil);
void SetLengthEditValue(Dialog& dialog, int id, Length value, bool inMil);

struct RealLengthEntry {
  double value;
  bool unitIsMil;  // the unit it was typed in
};
RealLengthEntry GetRealLengthEditValue(const Dialog& dialog, int id, double old, bool displayInMil);
void SetRealLengthEditValue(Dialog& dialog, int id, double value, bool inMil);  // 3 decimals more

double GetRealEditValue(const Dialog& dialog, int id, double old);
void SetRealEditValue(Dialog& dialog, int id, double value);
int GetIntEditValue(const Dialog& dialog, int id, int old);       // held to ±32767
int GetSmallIntEditValue(const Dialog& dialog, int id, int old);  // held to ±32000
void SetIntEditValue(Dialog& dialog, int id, int value);

// Asks for one line of text, until it is `good`. `kind` 1 takes it as typed, 0 in capitals. False leaves the text.
bool EnterTextDialog(std::string& text, std::string_view prompt, int maxLength, int kind,
                     std::function<bool(const std::string&)> good = nullptr);

// ---

template <class Int>
void TProgramDialog::BindInt(int id, Int& value) {
  Bind([=, this, &value] { SetIntEditValue(*this, id, int(value)); },
       [=, this, &value] { value = static_cast<Int>(GetIntEditValue(*this, id, int(value))); });
}

template <class Int>
void TProgramDialog::BindRadio(std::initializer_list<int> ids, Int& value, int first) {
  const std::vector<int> radios = ids;
  Bind(
      [=, this, &value] {
        for (size_t i = 0; i < radios.size(); ++i) SetChecked(radios[i], int(value) - first == int(i));
      },
      [=, this, &value] {
        for (size_t i = 0; i < radios.size(); ++i)
          if (IsChecked(radios[i])) value = static_cast<Int>(first + int(i));
      });
}

template <class Int>
void TProgramDialog::BindChoice(int id, Int& value, int first) {
  Bind([=, this, &value] { SetChoice(id, int(value) - first); },
       [=, this, &value] {
         if (const int place = GetChoice(id); place >= 0) value = static_cast<Int>(first + place);
       });
}

}  // namespace kdx
