// program_dialog.cpp: values of dialogs to and from their texts.
#include "common/program_dialog.h"

#include <algorithm>
#include <cmath>

#include "common/lengths.h"
#include "common/progress.h"
#include "common/strings.h"
#include "platform/input.h"

namespace kdx {
namespace {

// Carries values between the controls of a dialog and the variables bound to them. Each binding is
// a pair of functions, one to show and one to store: Opening runs the first of each pair, MayEnd
// the second once its checks have passed. The lambdas keep references to the variables, so these
// must outlive the dialog, and bindings have to be added before it opens. The getters for lengths
// and reals hand back the old value while its text is unchanged.
std::optional<std::int32_t> ReadWhole(const std::string& text) { return ParseWholeNumber(TrimBlanks(text)); }
// Wide blanks become ordinary ones before the trimming, so they go too. "12,5" reads as 12.5,
// while "1,234" keeps its comma and is no number.
std::optional<double> ReadReal(const std::string& text) { return ParseNumber(TrimBlanks(AsTypedNumber(text))); }
std::optional<ParsedLength> ReadLength(const std::string& text, bool inMil) {
  return ParseLength(AsTypedNumber(text), inMil);
}

constexpr std::string_view notANumber = "Not a number";

struct NumberField {
  const char* kind;  // in the resource
  bool (*isGood)(const std::string& text);
};
// Only whether the text can be read counts here; the value is dropped and read anew when it is
// stored.
constexpr NumberField numberFields[] = {
    {"number", [](const std::string& text) { return ReadWhole(text).has_value(); }},
    {"real", [](const std::string& text) { return ReadReal(text).has_value(); }},
    {"length", [](const std::string& text) { return ReadLength(text, true).has_value(); }},
};

// The limit holds for `old` as well: 40000 with a limit of 32767 comes back as 32767 even when the
// text is no number.
int GetWhole(const Dialog& dialog, int id, int old, int limit) {
  return std::clamp(ReadWhole(dialog.GetText(id)).value_or(old), -limit, limit);
}

class TTextDialog : public TProgramDialog {
 public:
  TTextDialog(std::string_view name, std::function<std::string(const std::string&)> fault)
      : TProgramDialog(name), fault_(std::move(fault)) {}

 private:
  // Unlike a requirement, this also tests a text that nobody has changed. It runs before the
  // bindings store, so a refused text never reaches the variable.
  bool Accept(int) override {
    const std::string fault = fault_ ? fault_(GetText(101)) : "";
    return fault.empty() || Refuse(101, fault);
  }
  const std::function<std::string(const std::string&)> fault_;
};

// Whatever the range is said to end with is in it, though it was rounded.
template <class Write>
std::string FaultOf(std::optional<double> typed, double least, double most, Write write) {
  if (!typed) return std::string(notANumber);
  const std::string shown = write(*typed), first = write(least), last = write(most);
  // With an upper limit of 0.6666, written as 0.667, a typed 0.667 passes because both texts are
  // the same. The accepted value can thus lie slightly beyond the limit.
  if ((*typed >= least && *typed <= most) || shown == first || shown == last) return "";
  return "From " + first + " to " + last;
}

}  // namespace

// Sets the state for the choice of this moment, so it has to be called again whenever the choice
// changes.
void TProgramDialog::EnableByChoice(int list, std::initializer_list<int> buttons) {
  for (const int button : buttons) SetEnabled(button, GetChoice(list) >= 0);
}

void TProgramDialog::OnClick(int id, Handler handler) {
  if (id == ButtonCancel) return Dialog::OnClick(id, std::move(handler));
  Dialog::OnClick(id, [handler = std::move(handler)] {
    // Needs a name to live until the handler has returned; the flag from before is put back then.
    // Cancel goes round this, so an abort set by its handler remains.
    const AbortAside aside;
    handler();
  });
}

void TProgramDialog::Bind(std::function<void()> show, std::function<void()> store) {
  bindings_.push_back({std::move(show), std::move(store)});
}

void TProgramDialog::Require(int id, std::function<std::string(const std::string& typed)> fault) {
  if (HasControl(id)) requirements_.push_back({id, std::move(fault)});
}

void TProgramDialog::LimitNumber(int id, double least, double most) {
  Require(id, [=](const std::string& typed) {
    // An empty field passes, and the getter later keeps the old value for it.
    return TrimBlanks(typed).empty() ? "" : FaultOfNumber(ReadReal(typed), least, most);
  });
}

void TProgramDialog::LimitLength(int id, bool inMil, Length least, Length most) {
  Require(id, [=](const std::string& typed) {
    return TrimBlanks(typed).empty()
               ? ""
               : FaultOfLength(ParseRealLength(AsTypedNumber(typed), inMil).value, inMil, least, most);
  });
}

void TProgramDialog::Opening() {
  for (const Binding& binding : bindings_) binding.show();
  // Read back only after all bindings have shown their values, so that it is the text as the
  // control gives it, which MayEnd compares with.
  for (Requirement& each : requirements_) each.shown = GetText(each.id);
}

bool TProgramDialog::MayEnd(int button) {
  if (button == ButtonCancel) return true;
  // Goes by the kind of the control in the resource, so number fields without a binding are tested
  // too.
  for (const NumberField& field : numberFields)
    for (const int id : FieldsOf(field.kind))
      if (const std::string text = TrimBlanks(GetText(id)); !text.empty() && !field.isGood(text))
        return Refuse(id, notANumber);
  for (const Requirement& each : requirements_) {
    const std::string typed = GetText(each.id);
    // A value that was out of range from the start does not lock the user in: 500 under a limit of
    // 100 may stay as long as its text is untouched.
    if (typed == each.shown) continue;
    if (const std::string fault = each.fault(typed); !fault.empty()) return Refuse(each.id, fault);
  }
  // The variables still hold their old values here, so an override has to read the controls.
  // Storing comes last, which means that a refusal leaves all bound variables as they were.
  if (!Accept(button)) return false;
  for (const Binding& binding : bindings_) binding.store();
  return true;
}

bool TProgramDialog::Refuse(int id, std::string_view why) {
  Beep();
  SetFocus(id);
  if (!why.empty()) ShowHint(id, why);
  return false;
}

void TProgramDialog::BindLength(int id, Length& value, bool inMil, Length least, Length most) {
  LimitLength(id, inMil, least, most);
  // The present value goes in as `old`, so an untouched field does not round it to the decimals
  // shown.
  Bind([=, this, &value] { SetLengthEditValue(*this, id, value, inMil); },
       [=, this, &value] { value = GetLengthEditValue(*this, id, value, inMil); });
}

void TProgramDialog::BindReal(int id, double& value, double least, double most) {
  LimitNumber(id, least, most);
  Bind([=, this, &value] { SetRealEditValue(*this, id, value); },
       [=, this, &value] { value = GetRealEditValue(*this, id, value); });
}

void TProgramDialog::BindText(int id, std::string& value, int limit) {
  if (!HasControl(id)) return;
  SetTextLimit(id, limit);
  Bind([=, this, &value] { SetText(id, value); }, [=, this, &value] { value = GetText(id); });
}

void TProgramDialog::BindName(int id, std::string& value, int limit) {
  if (!HasControl(id)) return;
  SetTextLimit(id, limit);
  Bind([=, this, &value] { SetText(id, value); },
       [=, this, &value] {
         // Trims only what was changed: a name that already had blanks around it keeps them if the
         // user leaves it alone.
         if (GetText(id) != value) value = TrimBlanks(GetText(id));
       });
}

void TProgramDialog::BindCheck(int id, bool& value) {
  if (!HasControl(id)) return;
  Bind([=, this, &value] { SetChecked(id, value); }, [=, this, &value] { value = IsChecked(id); });
}

Length GetLengthEditValue(const Dialog& dialog, int id, Length old, bool displayInMil) {
  const std::string text = dialog.GetText(id);
  if (text == FormatLengthIn(old, displayInMil)) return old;
  const std::optional<ParsedLength> length = ReadLength(text, displayInMil);
  return std::clamp(length ? length->value : old, -maxCoordinate, maxCoordinate);
}

void SetLengthEditValue(Dialog& dialog, int id, Length value, bool inMil) {
  dialog.SetText(id, FormatLengthIn(value, inMil));
}

RealLengthEntry GetRealLengthEditValue(const Dialog& dialog, int id, double old, bool displayInMil) {
  const std::string text = dialog.GetText(id);
  // The field is filled with the fine format, but the shorter text of the same value also counts
  // as unchanged. Either way the unit of display is reported, otherwise the one found by the
  // parser.
  if (text == FormatRealLengthIn(old, displayInMil) || text == FormatFineRealLengthIn(old, displayInMil))
    return {old, displayInMil};
  const ParsedRealLength length = ParseRealLength(AsTypedNumber(text), displayInMil);
  return {std::clamp(length.value.value_or(old), -double(maxCoordinate), double(maxCoordinate)), length.inMil};
}

void SetRealLengthEditValue(Dialog& dialog, int id, double value, bool inMil) {
  dialog.SetText(id, FormatFineRealLengthIn(value, inMil));
}

double GetRealEditValue(const Dialog& dialog, int id, double old) {
  const std::string text = dialog.GetText(id);
  // An old 1.23456 is shown as 1.235; without this test, closing the dialog would turn it into
  // 1.235.
  if (text == RealToStr(old)) return old;
  return ReadReal(text).value_or(old);
}

void SetRealEditValue(Dialog& dialog, int id, double value) { dialog.SetText(id, RealToStr(value)); }

int GetIntEditValue(const Dialog& dialog, int id, int old) { return GetWhole(dialog, id, old, 32767); }
int GetSmallIntEditValue(const Dialog& dialog, int id, int old) { return GetWhole(dialog, id, old, 32000); }
void SetIntEditValue(Dialog& dialog, int id, int value) { dialog.SetText(id, LongToStr(value)); }

std::string FaultOfNumber(std::optional<double> typed, double least, double most) {
  // Makes the hint short: 10.000 becomes 10, and 0.000 becomes 0.
  return FaultOf(typed, least, most, [](double value) { return StripTrailingZeros(RealToStr(value)); });
}

std::string FaultOfLength(std::optional<double> typed, bool inMil, double least, double most) {
  // Rounds to a whole unit before comparing: with an upper limit of 100, 100.4 counts as 100 and
  // passes.
  if (typed) typed = std::nearbyint(*typed);
  return FaultOf(typed, least, most, [inMil](double value) { return FormatRealLengthIn(value, inMil); });
}

bool EnterTextDialog(std::string& text, std::string_view prompt, int maxLength, int kind,
                     std::function<std::string(const std::string&)> fault) {
  TTextDialog dialog(kind == 1 ? "ENTER_UNIT" : "ENTER_UCASE_STR", std::move(fault));
  dialog.SetCaption(prompt);
  // The dialog writes to `text` only through this binding, after `fault` has passed it; Cancel
  // stores nothing.
  dialog.BindText(101, text, maxLength);
  dialog.SetFocus(101);
  return dialog.Run() == ButtonOk;
}

}  // namespace kdx
