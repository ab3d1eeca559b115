// dialog.h: dialogs from resources/dialogs. The program reads and writes their values by control number.
#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas.h"

namespace kdx {

// What `Run` returns: the number of the button that ended the dialog. Escape and closing the window are Cancel.
enum DialogButton { ButtonOk = 1, ButtonCancel = 2, ButtonAbort, ButtonRetry, ButtonIgnore, ButtonYes, ButtonNo };

inline constexpr int longestText = 32767;  // that an edit can hold

// A control that the resource does not have ignores what is written, a complaint in test runs, and reads as empty.
class Dialog {
 public:
  explicit Dialog(std::string_view name);
  virtual ~Dialog();
  Dialog(const Dialog&) = delete;
  Dialog& operator=(const Dialog&) = delete;

  const std::string& GetName() const;
  std::string GetCaption() const;
  void SetCaption(std::string_view text);
  bool HasControl(int id) const;
  std::vector<int> FieldsOf(std::string_view kind) const;  // that the user can change, in the order of their numbers

  // Edits, texts, buttons; of combos and lists the chosen entry.
  std::string GetText(int id) const;
  void SetText(int id, std::string_view text);
  void SetTextLimit(int id, int length);  // in bytes of the code page; at first 255

  bool IsChecked(int id) const;
  void SetChecked(int id, bool checked);
  int GetChecked(std::initializer_list<int> radios) const;  // the place of the checked one, -1 without
  void SetCheckedOf(std::initializer_list<int> radios, int place);

  // Combos and lists. Places count from 0, -1 is none.
  void SetEntries(int id, const std::vector<std::string>& entries);
  std::vector<std::string> GetEntries(int id) const;
  int GetChoice(int id) const;
  void SetChoice(int id, int place);
  void SetScrollRange(int id, int last);                             // the place of a scroll bar runs from 0 to here
  void SetEntryColours(int id, const std::vector<Colour>& colours);  // a swatch for every entry of a list

  // Drawn controls: one colour, or whatever the painter draws.
  void SetColour(int id, Colour colour, bool framed = false);
  void SetPainter(int id, std::function<void(Canvas&)> painter);
  void Redraw(int id);
  Pixel GetClickedPixel(int id) const;

  void SetEnabled(int id, bool enabled);
  bool IsEnabled(int id) const;
  void SetVisible(int id, bool visible);
  void SetFocus(int id);                         // with its text selected
  void ShowHint(int id, std::string_view text);  // below the control, for a while
  bool HasFocus(int id) const;

  // Handlers hear what the user does, not what the program writes.
  // A button without a handler ends the dialog with its number.
  using Handler = std::function<void()>;
  void OnClick(int id, Handler handler);   // buttons, checks, radios, drawn controls
  void OnChange(int id, Handler handler);  // text typed, entry chosen
  void OnDoubleClick(int id, Handler handler);
  void OnKey(char letter, Handler handler);  // a capital letter that no field and no button takes

  // Modal: until a button ends it.
  int Run();
  // Stays open beside what the program does; `OnClick(ButtonCancel, …)` hears its closing, too.
  void Show();
  void Close();
  bool IsOpen() const;
  void End(int button);
  void MoveToPointer();  // its upper left corner, or another one where the screen ends
  void Expand();         // as button 501 does: shows what the compact form hides
  bool IsExpanded() const;

  // What a user does, for the scripts of tests. Hidden and disabled controls refuse it.
  void Click(int id);
  void Type(int id, std::string_view text);  // in place of the old text
  void Choose(int id, int place);
  void Choose(int id, std::string_view entry);
  void DoubleClick(int id);

  struct Parts;  // the widgets, known to platform/ alone
  Parts& GetParts() const { return *parts_; }

 protected:
  virtual void Opening() {}         // before the dialog is shown
  virtual bool MayEnd(int button);  // false keeps it open

 private:
  std::unique_ptr<Parts> parts_;
};

// --- Tests answer dialogs beforehand, in their order for each name. In a test run a modal dialog
// without a script, or one that a script leaves open, is a complaint and counts as cancelled.

using DialogScript = std::function<void(Dialog&)>;
void ScriptDialog(std::string_view name, DialogScript script);
void ScriptDialog(std::string_view name, int button);
void CancelDialogs();  // all that are open, the last one first
Dialog* FindOpenDialog(std::string_view name);

// Scripts of dialogs and menus that nobody asked for, forgotten by this call.
std::vector<std::string> TakeUnusedScripts();
extern std::function<void(const std::string& complaint)> whenScriptFails;  // set: this is a test run

}  // namespace kdx
