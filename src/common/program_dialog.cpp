// program_dialog.cpp: values of dialogs to and from their texts.
#include "common/program_dialog.h"

#include <algorithm>

#include "common/lengths.h"
#include "common/strings.h"
#include "platform/input.h"

namespace kdx {
namespace {

// The old value stays, but not without a sound.
void Refuse(std::string_view typed) {
  if (!typed.empty()) Beep();
}

int GetWhole(const Dialog& dialog, int id, int old, int limit) {
  const std::string text = dialog.GetText(id);
  const std::optional<std::int32_t> value = ParseWholeNumber(TrimBlanks(text));
  if (!value) Refuse(text);
  return value ? std::clamp(*value, -limit, limit) : old;
}

}  // namespace

void TProgramDialog::Bind(std::function<void()> show, std::function<void()> store) {
  bindings_.push_back({std::move(show), std::move(store)});
}

void TProgramDialog::Opening() {
  for (const Binding& binding : bindings_) binding.show();
}

bool TProgramDialog::MayEnd(int button) {
  if (button == ButtonCancel) return true;
  if (!Accept(button)) return false;
  for (const Binding& binding : bindings_) binding.store();
  return true;
}

void TProgramDialog::BindLength(int id, Length& value, bool inMil) {
  Bind([=, this, &value] { SetLengthEditValue(*this, id, value, inMil); },
       [=, this, &value] { value = GetLengthEditValue(*this, id, value, inMil); });
}

void TProgramDialog::BindReal(int id, double& value) {
  Bind([=, this, &value] { SetRealEditValue(*this, id, value); },
       [=, this, &value] { value = GetRealEditValue(*this, id, value); });
}

void TProgramDialog::BindText(int id, std::string& value, int limit) {
  if (!HasControl(id)) return;
  SetTextLimit(id, limit);
  Bind([=, this, &value] { SetText(id, value); }, [=, this, &value] { value = GetText(id); });
}

void TProgramDialog::BindCheck(int id, bool& value) {
  if (!HasControl(id)) return;
  Bind([=, this, &value] { SetChecked(id, value); }, [=, this, &value] { value = IsChecked(id); });
}

Length GetLengthEditValue(const Dialog& dialog, int id, Length old, bool displayInMil) {
  const std::string text = dialog.GetText(id);
  if (text == FormatLengthIn(old, displayInMil)) return old;
  const std::optional<ParsedLength> length = ParseLength(WithDecimalPoint(text), displayInMil);
  if (!length) Refuse(text);
  return std::clamp(length ? length->value : old, -maxCoordinate, maxCoordinate);
}

void SetLengthEditValue(Dialog& dialog, int id, Length value, bool inMil) {
  dialog.SetText(id, FormatLengthIn(value, inMil));
}

RealLengthEntry GetRealLengthEditValue(const Dialog& dialog, int id, double old, bool displayInMil) {
  const std::string text = dialog.GetText(id);
  if (text == FormatRealLengthIn(old, displayInMil) || text == FormatFineRealLengthIn(old, displayInMil))
    return {old, displayInMil};
  const ParsedRealLength length = ParseRealLength(WithDecimalPoint(text), displayInMil);
  if (!length.value) Refuse(text);
  return {std::clamp(length.value.value_or(old), -double(maxCoordinate), double(maxCoordinate)), length.inMil};
}

void SetRealLengthEditValue(Dialog& dialog, int id, double value, bool inMil) {
  dialog.SetText(id, FormatFineRealLengthIn(value, inMil));
}

double GetRealEditValue(const Dialog& dialog, int id, double old) {
  const std::string text = dialog.GetText(id);
  if (text == RealToStr(old)) return old;
  const std::optional<double> number = ParseNumber(TrimBlanks(WithDecimalPoint(text)));
  if (!number) Refuse(text);
  return number.value_or(old);
}

void SetRealEditValue(Dialog& dialog, int id, double value) { dialog.SetText(id, RealToStr(value)); }

int GetIntEditValue(const Dialog& dialog, int id, int old) { return GetWhole(dialog, id, old, 32767); }
int GetSmallIntEditValue(const Dialog& dialog, int id, int old) { return GetWhole(dialog, id, old, 32000); }
void SetIntEditValue(Dialog& dialog, int id, int value) { dialog.SetText(id, LongToStr(value)); }

bool EnterTextDialog(std::string& text, std::string_view prompt, int maxLength, int kind) {
  TProgramDialog dialog(kind == 1 ? "ENTER_UNIT" : "ENTER_UCASE_STR");
  dialog.SetCaption(prompt);
  dialog.BindText(101, text, maxLength);
  dialog.SetFocus(101);
  return dialog.Run() == ButtonOk;
}

}  // namespace kdx
