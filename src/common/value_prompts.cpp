// value_prompts.cpp: the prompts and menus for single values with their limits.
#include "common/value_prompts.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "common/lengths.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/window_helpers.h"
#include "platform/input.h"
#include "platform/menu.h"

namespace kdx {
namespace {

// Asks for a single value in a text line or from a popup menu. The Enter functions build a prompt
// with the limits and give EnterNumber a check that either returns a fault text or stores the
// value and returns an empty one. The Popup functions take the text of the chosen entry: one that
// begins with a digit is the value itself, another one leads on to the matching Enter function,
// where the limits apply. The functions for widths, grids and angles below fix the limits, menu
// names and prompt numbers for these general ones.
constexpr int otherValuePrompt = 296;
constexpr int longestLength = MilDecimals + 9;  // that can be typed

std::optional<double> ReadLength(const std::string& text) { return ParseRealLength(RemoveBlanks(text), true).value; }

// The text of the entry chosen from a menu; empty when none was. The entry of the present value is marked, or the last
// one, for another value.
std::string ChosenText(std::string_view menuName, double present) {
  // This is 0.001 mil. An entry of 0.3 mm is 118110.236 units, and a present value stored as
  // 118110 still matches it.
  constexpr double rounding = 10;  // database units
  const std::vector<std::string> texts = GetChoiceTexts(menuName);
  const auto same = std::find_if(texts.begin(), texts.end(), [&](const std::string& text) {
    // An entry that does not begin with a digit has no value and cannot match. The blank stands in
    // for the first character of an empty text, which must not be indexed.
    const std::optional<double> value = IsDigit(text.empty() ? ' ' : text[0]) ? ReadLength(text) : std::nullopt;
    return value && std::abs(*value - present) < rounding;
  });
  // Menu places count from 1 and the texts from 0, so a match at index 2 marks place 3. Without a
  // match the size itself is the place of the last entry.
  const int marked = same == texts.end() ? int(texts.size()) : int(same - texts.begin()) + 1;
  const int entry = ShowPopupMenu(menuName, marked);
  return entry ? GetMenuEntryText(menuName, entry) : "";
}

// Asks until `take` has no fault to find with what was typed. The text that was `shown` may have fewer decimals than
// the value, and leaves it.
template <class Take>
bool EnterNumber(const std::string& shown, std::string_view prompt, int maxLength, Take take) {
  // The dialog works on a copy, so that `shown` stays as it was for the comparison below.
  std::string text = shown;
  // An unchanged text skips `take`, so nothing is parsed or checked and the caller's value keeps
  // its full precision: 12.34567 shown as 12.346 is still 12.34567 afterwards.
  return EnterTextDialog(text, prompt, maxLength, 1,
                         [&](const std::string& typed) { return typed == shown ? std::string() : take(typed); });
}

// The prompt with the limits that hold in place of those that its text names.
std::string PromptWithLimits(int promptId, const std::string& least, const std::string& most) {
  std::string prompt = LoadResourceText(promptId);
  // A bracket with ".." behind it counts as a range and is replaced: "Width (1..1000)" with the
  // limits 10 and 500 becomes "Width (10..500)". A bracket without ".." is some other remark, and
  // then the prompt is returned without limits.
  if (const std::size_t bracket = prompt.find(" ("); bracket != prompt.npos) {
    if (prompt.find("..", bracket) == prompt.npos) return prompt;
    prompt.erase(bracket);
  }
  return prompt + " (" + least + ".." + most + ")";
}

// Limits lose their empty decimals in the prompt: 320.000 reads 320, while 0.004 stays.
std::string Number(double value) { return StripTrailingZeros(RealToStr(value)); }

// Both length prompts end up here. They format the present value in different ways, so `shown`
// comes in ready made and must be the same text that the dialog starts with.
bool EnterHeldLength(const std::string& shown, double& value, bool& inMil, Length min, Length max, int promptId) {
  // Only the upper limit carries the unit, which serves for both.
  const std::string prompt =
      PromptWithLimits(promptId, WithoutUnit(FormatRealLengthIn(min, inMil)), FormatRealLengthIn(max, inMil));
  return EnterNumber(shown, prompt, longestLength, [&](const std::string& typed) {
    const ParsedRealLength length = ParseRealLength(AsTypedNumber(typed), inMil);
    const std::string fault = FaultOfLength(length.value, length.inMil, min, max);
    // Value and unit change together and only without a fault, so a refused text leaves the old
    // unit in force for the next try. Reading the value relies on FaultOfLength reporting a fault
    // when there is none.
    if (fault.empty()) std::tie(value, inMil) = std::pair(*length.value, length.inMil);
    return fault;
  });
}

}  // namespace

bool EnterTextById(std::string& text, int promptId, int maxLength, int kind) {
  return EnterTextDialog(text, LoadResourceText(promptId), maxLength, kind);
}

bool EnterNameById(std::string& name, int promptId, int maxLength, int kind) {
  const std::string shown = name;  // that of a file may have blanks of its own
  if (!EnterTextById(name, promptId, maxLength, kind)) return false;
  // Only a name that was edited is trimmed; confirming the old one leaves its blanks alone.
  if (name != shown) name = TrimBlanks(name);
  return true;
}

bool EnterIntegerById(int& value, int min, int max, int promptId) {
  return EnterNumber(LongToStr(value), PromptWithLimits(promptId, LongToStr(min), LongToStr(max)), 5,
                     [&](const std::string& typed) {
                       // ParseWholeNumber also takes hexadecimal, so "$FF" enters 255.
                       const std::optional<std::int32_t> number = ParseWholeNumber(TrimBlanks(AsTypedNumber(typed)));
                       const std::string fault = FaultOfNumber(number, min, max);
                       // An unreadable text arrives as an empty optional, and FaultOfNumber has to
                       // report it before the value is read here.
                       if (fault.empty()) value = *number;
                       return fault;
                     });
}

bool EnterRealLengthById(double& value, bool& inMil, Length min, Length max, int promptId) {
  return EnterHeldLength(FormatRealLengthIn(value, inMil), value, inMil, min, max, promptId);
}

bool EnterLengthById(Length& value, bool& inMil, Length min, Length max, int promptId) {
  // The shared prompt works on a double. It starts with the exact value, so confirming the shown
  // text does not bring its rounding back into `value`.
  double entered = value;
  if (!EnterHeldLength(FormatLengthIn(value, inMil), entered, inMil, min, max, promptId)) return false;
  value = HoldToBoard(entered);
  return true;
}
bool EnterRealById(double& value, double min, double max, int promptId) {
  return EnterNumber(FormatFixed(value, 5), PromptWithLimits(promptId, Number(min), Number(max)), 9,
                     [&](const std::string& typed) {
                       // ParseNumber accepts nothing behind the number, so blanks at the end have
                       // to go first.
                       const std::optional<double> number = ParseNumber(TrimBlanks(AsTypedNumber(typed)));
                       const std::string fault = FaultOfNumber(number, min, max);
                       if (fault.empty()) value = *number;
                       return fault;
                     });
}

bool PopupLengthValue(Length& value, bool& inMil, Length min, Length max, std::string_view menuName) {
  const std::string text = RemoveBlanks(ChosenText(menuName, value));
  // Empty means that no entry was chosen; value and unit stay as they are.
  if (text.empty()) return false;
  // The entry for another value has a text that does not begin with a digit, which is how it is
  // told from the usual values.
  if (!IsDigit(text[0])) return EnterLengthById(value, inMil, min, max, otherValuePrompt);
  const auto length = ParseLength(text, inMil);
  if (!length) return false;
  value = length->value;
  inMil = length->inMil;
  return true;
}

bool PopupRealLengthValue(double& value, bool& inMil, Length min, Length max, std::string_view menuName) {
  const std::string text = RemoveBlanks(ChosenText(menuName, value));
  if (text.empty()) return false;
  if (!IsDigit(text[0])) return EnterRealLengthById(value, inMil, min, max, otherValuePrompt);
  const ParsedRealLength length = ParseRealLength(text, inMil);
  if (!length.value) return false;
  value = *length.value;
  inMil = length.inMil;
  return true;
}

// `displayInMil` is a copy here and in the via and string functions: a unit that is typed applies
// to this value but does not reach the caller. The snap and visible grid functions pass a
// reference and do hand it back.
bool PopupTrackWidth(Length& value, bool displayInMil) {
  return PopupLengthValue(value, displayInMil, 10, Mil(1000), "POPUP_TRACK");
}
bool EnterTrackWidth(Length& value, bool displayInMil) {
  return EnterLengthById(value, displayInMil, 10, Mil(1000), 120);
}
bool PopupViaSize(Length& value, bool displayInMil) {
  return PopupLengthValue(value, displayInMil, 20, Mil(5000), "POPUP_VIA");
}
bool EnterViaSize(Length& value, bool displayInMil) { return EnterLengthById(value, displayInMil, 20, Mil(5000), 122); }
bool PopupViaHole(Length& value, bool displayInMil) {
  return PopupLengthValue(value, displayInMil, 0, Mil(1000), "POPUP_VIA_HOLE");
}
bool EnterViaHole(Length& value, bool displayInMil) { return EnterLengthById(value, displayInMil, 0, Mil(1000), 121); }
bool PopupStringHeight(Length& value, bool displayInMil) {
  return PopupLengthValue(value, displayInMil, 120, Mil(1000), "POPUP_STRING");
}
bool EnterStringHeight(Length& value, bool displayInMil) {
  return EnterLengthById(value, displayInMil, 120, Mil(1000), 119);
}

bool PopupSnapGrid(double& value, bool& inMil) {
  return PopupRealLengthValue(value, inMil, 10, Mil(1000), "POPUP_SNAP_GRID");
}
bool EnterSnapGrid(double& value, bool& inMil) { return EnterRealLengthById(value, inMil, 10, Mil(1000), 115); }
bool PopupVisibleGrid(double& value, bool& inMil) {
  return PopupRealLengthValue(value, inMil, 10, Mil(1000), "POPUP_VIS_GRID");
}
bool EnterVisibleGrid(double& value, bool& inMil) { return EnterRealLengthById(value, inMil, 10, Mil(1000), 116); }
bool EnterComponentGrid(double& value, bool displayInMil) {
  return EnterRealLengthById(value, displayInMil, Mil(1), Mil(1000), 114);
}

void PopupZoom() { ShowPopupMenu("POPUP_ZOOM"); }
bool EnterZoomValue(double& value) { return EnterRealById(value, 0.004, 320, 123); }

bool EnterRotationAngle(double& angle) {
  if (!EnterRealById(angle, -1000, 1000, 117)) return false;
  // fmod keeps the sign of the angle, so a negative remainder gets a full turn added: -90 becomes
  // 270 and 450 becomes 90. An angle of exactly 360 is within the range and is not turned into 0.
  if (angle < 0 || angle > 360) angle = std::fmod(angle, 360) + (std::fmod(angle, 360) < 0 ? 360 : 0);
  return true;
}

bool EnterShoveDepth(int& value) { return EnterIntegerById(value, 1, 1000, 118); }

bool PopupLayer(int& layer) {
  const int entry = ShowPopupMenu("POPUP_LAYERS", layer);
  // 0 means that nothing was chosen, and the layer must not take it, as places count from 1.
  if (entry) layer = entry;
  return entry != 0;
}

int ConfirmDeleteIfEnabled(int offered) { return Options->ConfirmDelete ? AskYesNo(46, offered) : int(ButtonYes); }

}  // namespace kdx
