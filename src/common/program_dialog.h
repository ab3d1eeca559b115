// program_dialog.h: the dialogs of the program: their values as lengths, numbers, texts, choices.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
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

  // An error ends what the button does, not the dialog: the abort flag is put aside for it. Cancel may set it.
  void OnClick(int id, Handler handler);

  // What a number means says its range: whoever binds one names it.
  void BindLength(int id, Length& value, bool inMil, Length least, Length most);
  void BindReal(int id, double& value, double least, double most);
  void BindText(int id, std::string& value, int limit = 255);
  void BindName(int id, std::string& value, int limit);  // without blanks around it
  void BindCheck(int id, bool& value);
  template <class Int>
  void BindInt(int id, Int& value, int least, int most);
  // The place of the checked radio or of the chosen entry, counted from `first`.
  template <class Int>
  void BindRadio(std::initializer_list<int> ids, Int& value, int first = 0);
  template <class Int>
  void BindChoice(int id, Int& value, int first = 0);

  void Bind(std::function<void()> show, std::function<void()> store);

  // What is typed stays in the open dialog, with a hint, while `fault` has something to say of it; what the field
  // showed at first may stay. Limits are named in the hint.
  void Require(int id, std::function<std::string(const std::string& typed)> fault);
  void LimitNumber(int id, double least, double most);
  void LimitLength(int id, bool inMil, Length least, Length most);

  // Buttons that do something with the chosen entry of a list are grey without one.
  void EnableByChoice(int list, std::initializer_list<int> buttons);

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
  struct Requirement {
    int id;
    std::function<std::string(const std::string& typed)> fault;
    std::string shown = {};
  };
  std::vector<Requirement> requirements_;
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

// Why a number that was typed is refused; empty when it lies between the limits.
std::string FaultOfNumber(std::optional<double> typed, double least, double most);
std::string FaultOfLength(std::optional<double> typed, bool inMil, double least, double most);

// Asks for one line of text, until it has no `fault`. `kind` 1 takes it as typed, 0 in capitals. False leaves the text.
bool EnterTextDialog(std::string& text, std::string_view prompt, int maxLength, int kind,
                     std::function<std::string(const std::string&)> fault = nullptr);

// ---

template <class Int>
void TProgramDialog::BindInt(int id, Int& value, int least, int most) {
  LimitNumber(id, least, most);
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
