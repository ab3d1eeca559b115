// dialog.cpp: reads and writes the controls of a dialog, runs it and hears its user.
#include "platform/dialog.h"

#include <QApplication>
#include <QBoxLayout>
#include <QButtonGroup>
#include <QCloseEvent>
#include <QComboBox>
#include <QCursor>
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolTip>
#include <algorithm>

#include "platform/code_page.h"
#include "platform/dialog_parts.h"
#include "platform/dialog_scripts.h"
#include "platform/event_loop.h"
#include "platform/resources.h"
#include "platform/widgets.h"

namespace kdx {
namespace {

// The window asks the dialog before it closes.
class Window : public QDialog {
 public:
  Window(Dialog& dialog, QWidget* parent) : QDialog(parent), dialog_(dialog) {}
  // Escape arrives here through QDialog, closing through closeEvent. The base version is not
  // called, so with a Cancel handler set it is up to that handler whether the dialog ends. The
  // lookup may leave an entry without a widget in the controls; Find treats such an entry as
  // missing.
  void reject() override {
    if (const Dialog::Handler& cancel = dialog_.GetParts().controls[ButtonCancel].click)
      Call(cancel);
    else
      dialog_.End(ButtonCancel);
  }
  void closeEvent(QCloseEvent* event) override {
    // An accepted event would hide the window at once. It has to stay until End or Close takes it
    // away, since a handler or MayEnd may refuse.
    event->ignore();
    reject();
  }
  // The first field has the focus and its text selected, so that typing replaces it.
  void showEvent(QShowEvent* event) override {
    QDialog::showEvent(event);
    // A focus that was set before the window appears, for example by SetFocus in Opening, is kept.
    if (!focusWidget()) FocusFirst();
    if (auto* edit = qobject_cast<QLineEdit*>(focusWidget())) edit->selectAll();
  }
  // A letter that no field takes presses its button as it does with Alt.
  void keyPressEvent(QKeyEvent* event) override {
    const int key = LatinKey(*event);
    // "&O" in the text of a button gives it the shortcut Alt+O, so a plain O is compared as Alt+O.
    const QKeySequence letter(Qt::ALT | Qt::Key(key));
    // Codes below Key_Escape belong to keys that write a character; Enter, Tab, arrows and
    // function keys lie above. Shift is let through, Ctrl and Alt are not.
    if (!(event->modifiers() & ~Qt::ShiftModifier) && key < Qt::Key_Escape)
      for (QAbstractButton* button : findChildren<QAbstractButton*>())
        if (button->isVisible() && button->shortcut() == letter) return button->click();
    // Qt numbers A to Z as 65 to 90, like the capital chars that OnKey stores. A found handler
    // ends the matter; otherwise QDialog treats Enter and Escape.
    const auto& keys = dialog_.GetParts().keys;
    if (const auto found = keys.find(key); found != keys.end()) return Call(found->second);
    QDialog::keyPressEvent(event);
  }

 private:
  // A button that stands first, other than OK, is passed over: Enter would press it.
  void FocusFirst() {
    const QList<QPushButton*> buttons = findChildren<QPushButton*>();
    // The default button is the one that MakeButton marks, OK or Yes. In a dialog without one the
    // loop below does not run, and the focus stays where Tab comes first.
    const auto standard =
        std::find_if(buttons.begin(), buttons.end(), [](auto* button) { return button->isDefault(); });
    focusNextPrevChild(true);
    // Stops at the default button or at the first widget that is no push button. With the Tab
    // order "Browse", edit, OK the focus goes from "Browse" on to the edit. The count of buttons
    // bounds the steps, so a dialog of nothing but buttons ends the loop as well.
    for (qsizetype i = 0; i < buttons.size() && standard != buttons.end(); ++i) {
      if (focusWidget() == *standard || !qobject_cast<QPushButton*>(focusWidget())) return;
      focusNextPrevChild(true);
    }
  }

  // The dialog owns this window through its parts, so this is a plain reference back.
  Dialog& dialog_;
};

// In the order of opening, the latest last. The pointers own nothing: Run, Close, End and the
// destructor take a dialog out again, or CancelDialogs and FindOpenDialog would touch a deleted
// one.
std::vector<Dialog*>& OpenDialogs() {
  static std::vector<Dialog*> dialogs;
  return dialogs;
}

// What the user typed, in capitals where they are wanted. What goes beyond the limit is cut before the cursor,
// so that the old text stays.
void HoldText(const Control& control, QLineEdit& edit) {
  // With the limit 4 and "abcd" in the field, an X typed after the b gives "abXcd". The part
  // behind the cursor, "cd", takes 2 bytes, so "abX" is cut to the 2 that are left, and the field
  // holds "abcd" again with the cursor after the b.
  const QString typed = edit.text();
  const size_t limit = size_t(control.limit);
  const std::string behind(FromToolkit(typed.mid(edit.cursorPosition())));
  std::string before = FromToolkit(typed.left(edit.cursorPosition()));
  // The inner minimum keeps the unsigned difference from running below zero when the part behind
  // the cursor alone exceeds the limit.
  before = CutText(before, limit - std::min(limit, TextLength(behind)));
  // Counted in the toolkit's characters, not in bytes, and before setText moves the cursor to the
  // end.
  const int cursor = int(ToToolkit(before).size());
  // Cuts once more for the case that the part behind the cursor is too long by itself.
  std::string held(CutText(before + behind, limit));
  if (control.kind == "capitals") held = UpperCase(held);
  // A text that needs no change is left alone, because setText clears the undo history of the
  // field.
  if (ToToolkit(held) == typed) return;
  edit.setText(ToToolkit(held));
  edit.setCursorPosition(cursor);
}

QWidget* MakeWidgetOf(QLayout* layout) {
  // The toolkit refuses to give a widget a layout that still sits in another layout. Once set, the
  // layout makes its widgets children of the new one. The result has no parent yet; the caller has
  // to place it.
  layout->setParent(nullptr);
  layout->setContentsMargins(0, 0, 0, 0);
  auto* const widget = new QWidget;
  widget->setLayout(layout);
  return widget;
}

// Puts what stands above the buttons into an area that scrolls. The buttons get a new parent as well, or Tab would
// come to them first.
QScrollArea* MakeScrollable(QBoxLayout& rows) {
  // Relies on what Build makes: item 0 is the column, item 1 the row of buttons. After the first
  // takeAt the buttons have moved up to place 0, hence the same index twice.
  auto* const area = new QScrollArea;
  area->setFrameShape(QFrame::NoFrame);
  // Tab should pass from field to field and not stop at the area itself.
  area->setFocusPolicy(Qt::NoFocus);
  area->setWidgetResizable(true);
  area->setWidget(MakeWidgetOf(rows.takeAt(0)->layout()));
  QWidget* const buttons = MakeWidgetOf(rows.takeAt(0)->layout());
  // Comes first again, now as a widget. That is how FitToScreen recognizes on a later call that
  // the area exists.
  rows.addWidget(area, 1);
  rows.addWidget(buttons);
  return area;
}

// What stands above the buttons of a dialog can be scrolled when the screen is too small for all of it.
void FitToScreen(QDialog& window) {
  auto* const rows = static_cast<QBoxLayout*>(window.layout());
  // Null as long as the first item is still a layout; the area once an earlier call has made it.
  auto* area = qobject_cast<QScrollArea*>(rows->itemAt(0)->widget());
  const QSize room = window.screen()->availableSize() - QSize(20, 50);  // less the frame that the desktop adds
  QSize wanted = rows->minimumSize();
  if (area) {
    const QSize whole = area->widget()->minimumSizeHint();
    const int margins = rows->contentsMargins().left() + rows->contentsMargins().right();
    // An area reports a small height of its own, so it is replaced by that of its contents: a
    // window of 200 with an area of 70 around 900 wants 200 - 70 + 900 = 1030.
    wanted = {std::max(wanted.width(), whole.width() + margins),
              wanted.height() - area->minimumSizeHint().height() + whole.height()};
  }
  // Nothing to do when both width and height fit, or when there is no inner layout to move into an
  // area.
  if (!area && (wanted.boundedTo(room) == wanted || !rows->itemAt(0)->layout())) return;
  if (!area) area = MakeScrollable(*rows);
  rows->activate();
  // Leaves room for a scroll bar on both sides, then cuts to the screen: 400 x 1030 with a bar of
  // 15 becomes 415 x 1045, and on a room of 1900 x 1000 it ends as 415 x 1000.
  const int bar = area->verticalScrollBar()->sizeHint().width();
  window.resize((wanted + QSize(bar, bar)).boundedTo(room));
}

// While one of these lives, change handlers stay quiet. It counts instead of setting a flag
// because writes nest: SetText on a list goes through SetChoice, and the end of the inner write
// must not end the outer one.
struct ProgramWrites {
  explicit ProgramWrites(Dialog::Parts& parts) : count(parts.programWrites) { ++count; }
  ~ProgramWrites() { --count; }
  int& count;
};

// Runs once per control, before the program has set handlers. The slots therefore look the handler
// up by number at the moment of the signal, so that one set or replaced later is heard.
void Connect(Dialog& dialog, int id) {
  Dialog::Parts& parts = dialog.GetParts();
  const auto changed = [&parts, id] {
    if (!parts.programWrites) Call(parts.controls[id].change);
  };
  QWidget* widget = parts.controls[id].widget;
  if (auto* button = qobject_cast<QAbstractButton*>(widget)) {
    // Checks and radios are buttons to the toolkit, too, but a click on them without a handler
    // merely changes their state.
    const bool endsDialog = qobject_cast<QPushButton*>(widget) != nullptr;
    QObject::connect(button, &QAbstractButton::clicked, [&dialog, &parts, id, endsDialog] {
      // A handler takes precedence over both built-in actions, so a button 501 with its own
      // handler expands nothing unless the handler does it.
      const Dialog::Handler& click = parts.controls[id].click;
      if (click)
        Call(click);
      else if (id == 501)
        dialog.Expand();
      else if (endsDialog)
        dialog.End(id);
    });
    if (DrawnLook* look = FindLook(widget))
      look->doubleClicked = [&parts, id] { Call(parts.controls[id].doubleClick); };
  } else if (auto* edit = qobject_cast<QLineEdit*>(widget)) {
    QObject::connect(edit, &QLineEdit::textChanged, [&parts, id, edit, changed] {
      if (parts.programWrites) return;
      {
        // HoldText may write the field, which sends textChanged again from inside this slot; the
        // counter makes that inner call return. The block has to close before changed(), which
        // would otherwise find the counter raised and call no handler.
        ProgramWrites writes(parts);
        HoldText(parts.controls[id], *edit);
      }
      changed();
    });
  } else if (auto* combo = qobject_cast<QComboBox*>(widget)) {
    QObject::connect(combo, &QComboBox::currentIndexChanged, changed);
  } else if (auto* bar = qobject_cast<QScrollBar*>(widget)) {
    QObject::connect(bar, &QScrollBar::valueChanged, changed);
  } else if (auto* list = qobject_cast<QListView*>(widget)) {
    // The first entry becomes the current one with the focus; it is chosen only when it is selected.
    QObject::connect(list->selectionModel(), &QItemSelectionModel::selectionChanged, changed);
    QObject::connect(list, &QListView::doubleClicked, [&parts, id] { Call(parts.controls[id].doubleClick); });
  }
}

}  // namespace

void NeedApplication() {
  // Static, because QApplication needs the count of arguments to live as long as itself.
  static int noArguments = 0;
  if (!qApp) StartApplication(noArguments, nullptr);
}

Dialog::Parts::Parts() = default;
Dialog::Parts::~Parts() = default;

// An entry without a widget counts as missing. Such entries arise when Cancel gets a handler or is
// looked up in a dialog that has no Cancel button. Whoever gets a pointer from here may use its
// widget unchecked.
Control* Dialog::Parts::Find(int id) {
  const auto control = controls.find(id);
  return control == controls.end() || !control->second.widget ? nullptr : &control->second;
}

DrawnLook* Dialog::Parts::FindDrawn(int id) {
  Control* control = Find(id);
  return control ? FindLook(control->widget) : nullptr;
}

// The order matters: no widget can exist before the application, the form is built into the
// window, and Connect needs the finished controls. A missing resource still gives a usable dialog,
// a label that names the file above the OK and Cancel that Build adds by itself.
Dialog::Dialog(std::string_view name) : parts_(std::make_unique<Parts>()) {
  NeedApplication();
  parts_->name = name;
  parts_->window = std::make_unique<Window>(*this, DialogParent());
  DialogForm form;
  if (const auto file = FindResource("dialogs/" + parts_->name + ".txt"))
    form = ReadDialogForm(*file);
  else
    form.items = {{.kind = "label", .text = "Missing resource: dialogs/" + parts_->name + ".txt"}};
  BuildDialog(form, *parts_);
  SetCaption(form.caption);
  for (const auto& [id, control] : parts_->controls) Connect(*this, id);
}

Dialog::~Dialog() {
  std::erase(OpenDialogs(), this);
  // The window and its fields die after this body, together with the parts. Raising the counter
  // keeps signals that they send on the way from calling change handlers of a dialog half gone.
  parts_->programWrites = 1;
}

const std::string& Dialog::GetName() const { return parts_->name; }
std::string Dialog::GetCaption() const { return FromToolkit(parts_->window->windowTitle()); }

void Dialog::SetCaption(std::string_view text) {
  parts_->window->setWindowTitle(ToToolkit(text));
  // Wide enough to show it whole beside the buttons of the title bar, unless it is a long path.
  const QFontMetrics metrics = parts_->window->fontMetrics();
  // With digits 8 pixels wide, a caption of 300 asks for a window of 420, while one of 1000 counts
  // as 640 and asks for 760.
  const int width = std::min(metrics.horizontalAdvance(ToToolkit(text)), metrics.horizontalAdvance('0') * 80);
  parts_->window->setMinimumWidth(width + 120);
}

bool Dialog::HasControl(int id) const { return parts_->Find(id) != nullptr; }

std::vector<int> Dialog::FieldsOf(std::string_view kind) const {
  std::vector<int> fields;
  // A widget is visible to the toolkit only when its parents are shown as well, so before the
  // window is open this finds nothing.
  for (const auto& [id, control] : parts_->controls)
    if (control.kind == kind && control.widget->isEnabled() && control.widget->isVisible()) fields.push_back(id);
  std::ranges::sort(fields);
  return fields;
}

std::string Dialog::GetText(int id) const {
  const Control* control = parts_->Find(id);
  if (!control) return "";
  // These labels show a changed text, with added breaks or a shortened middle; the one that was
  // set is kept beside it.
  if (control->kind == "message" || control->kind == "text") return control->text;
  if (auto* edit = qobject_cast<QLineEdit*>(control->widget)) return FromToolkit(edit->text());
  if (auto* combo = qobject_cast<QComboBox*>(control->widget)) return FromToolkit(combo->currentText());
  if (auto* button = qobject_cast<QAbstractButton*>(control->widget)) return FromToolkit(button->text());
  if (auto* page = qobject_cast<QPlainTextEdit*>(control->widget)) return FromToolkit(page->toPlainText());
  if (auto* list = qobject_cast<QListView*>(control->widget))
    return FromToolkit(list->currentIndex().data().toString());
  return "";
}

void Dialog::SetText(int id, std::string_view text) {
  Control* control = parts_->Want(id);
  if (!control) return;
  ProgramWrites writes(*parts_);
  if (control->kind == "message") return ShowMessageText(*control, std::string(text));
  if (control->kind == "text") return ShowLineText(*control, std::string(text));
  const QString shown = ToToolkit(text);
  if (auto* edit = qobject_cast<QLineEdit*>(control->widget)) {
    // The limit holds for the program's texts as well. HoldText does not run here, since the
    // counter is raised.
    edit->setText(ToToolkit(CutText(text, size_t(control->limit))));
    // Shows the beginning of a text that is longer than the field.
    edit->setCursorPosition(0);
  } else if (auto* combo = qobject_cast<QComboBox*>(control->widget)) {
    // An entry that does not exist is found at -1, which leaves the combo without a choice.
    combo->setCurrentIndex(combo->findText(shown));
  } else if (auto* button = qobject_cast<QAbstractButton*>(control->widget)) {
    button->setText(shown);
  } else if (auto* page = qobject_cast<QPlainTextEdit*>(control->widget)) {
    page->setPlainText(shown);
  } else if (parts_->WantAs<QListView>(id)) {
    const std::vector<std::string> entries = GetEntries(id);
    // Among equal entries the first is chosen; a text that is not in the list clears the choice.
    const auto found = std::find(entries.begin(), entries.end(), text);
    SetChoice(id, found == entries.end() ? -1 : int(found - entries.begin()));
  }
}

void Dialog::SetTextLimit(int id, int length) {
  // Takes effect with the next text typed or set. What stands in the field now is not shortened at
  // once.
  if (Control* control = parts_->Want(id)) control->limit = length;
}

bool Dialog::IsChecked(int id) const {
  const auto* button = parts_->FindAs<QAbstractButton>(id);
  return button && button->isChecked();
}

void Dialog::SetChecked(int id, bool checked) {
  if (auto* button = parts_->WantAs<QAbstractButton>(id)) {
    const bool exclusive = button->autoExclusive();
    QButtonGroup* group = button->group();
    if (!checked) {  // else the last one checked stays so
      button->setAutoExclusive(false);
      if (group) group->setExclusive(false);
    }
    button->setChecked(checked);
    // Both kinds of exclusion come back after the change: the toolkit's own among radios of one
    // parent, and that of the group which AddLine makes for several radios on a line.
    button->setAutoExclusive(exclusive);
    if (group) group->setExclusive(true);
    if (!qobject_cast<QRadioButton*>(button)) return;
    QList<QRadioButton*> radios = button->parentWidget()->findChildren<QRadioButton*>(Qt::FindDirectChildrenOnly);
    // Radios without a group are compared with a null group, so they form a set of their own
    // within the parent.
    radios.removeIf([=](const QRadioButton* each) { return each->group() != group; });
    const bool anyChosen = std::any_of(radios.begin(), radios.end(), [](auto* each) { return each->isChecked(); });
    // Of three radios with the second checked, Tab stops at the second, and the others take the
    // focus by a click. With none checked Tab can reach all three.
    for (QRadioButton* each : radios)  // the Tab key goes to the one that is chosen
      each->setFocusPolicy(anyChosen && !each->isChecked() ? Qt::ClickFocus : Qt::StrongFocus);
  }
}

int Dialog::GetChecked(std::initializer_list<int> radios) const {
  const auto found = std::find_if(radios.begin(), radios.end(), [this](int id) { return IsChecked(id); });
  return found == radios.end() ? -1 : int(found - radios.begin());
}

void Dialog::SetCheckedOf(std::initializer_list<int> radios, int place) {
  // Clearing comes first, so that a place of -1 or one beyond the end leaves none checked.
  for (int i = 0; i < int(radios.size()); ++i) SetChecked(radios.begin()[i], false);
  if (place >= 0 && place < int(radios.size())) SetChecked(radios.begin()[place], true);
}

void Dialog::SetEntries(int id, const std::vector<std::string>& entries) {
  ProgramWrites writes(*parts_);
  // Asked with FindAs, as a list that is no combo is no mistake here; WantAs follows for the last
  // kind that is possible.
  if (auto* combo = parts_->FindAs<QComboBox>(id)) {
    QStringList texts;
    for (const std::string& entry : entries) texts << ToToolkit(entry);
    combo->clear();
    // The toolkit chooses the first entry that comes into an empty combo, so GetChoice then gives
    // 0, and no change handler hears of it.
    combo->addItems(texts);
  } else if (auto* list = parts_->WantAs<QListView>(id)) {
    SetListEntries(*list, entries);
  }
}

std::vector<std::string> Dialog::GetEntries(int id) const {
  std::vector<std::string> entries;
  if (auto* combo = parts_->FindAs<QComboBox>(id))
    for (int i = 0; i < combo->count(); ++i) entries.push_back(FromToolkit(combo->itemText(i)));
  else if (auto* list = parts_->FindAs<QListView>(id))
    for (int i = 0; i < list->model()->rowCount(); ++i)
      entries.push_back(FromToolkit(list->model()->index(i, 0).data().toString()));
  return entries;
}

int Dialog::GetChoice(int id) const {
  if (auto* bar = parts_->FindAs<QScrollBar>(id)) return bar->value();
  if (auto* combo = parts_->FindAs<QComboBox>(id)) return combo->currentIndex();
  if (auto* list = parts_->FindAs<QListView>(id))
    return list->selectionModel()->isSelected(list->currentIndex()) ? list->currentIndex().row() : -1;
  return -1;
}

void Dialog::SetChoice(int id, int place) {
  ProgramWrites writes(*parts_);
  if (auto* combo = parts_->FindAs<QComboBox>(id)) return combo->setCurrentIndex(place);
  if (auto* bar = parts_->FindAs<QScrollBar>(id)) return bar->setValue(place);
  if (auto* list = parts_->WantAs<QListView>(id)) {
    // Place -1 gives an invalid index, which means no entry; there is nothing to scroll to then.
    list->setCurrentIndex(list->model()->index(place, 0));
    if (place >= 0) list->scrollTo(list->currentIndex());
  }
}

void Dialog::SetScrollRange(int id, int last) {
  ProgramWrites writes(*parts_);
  if (auto* bar = parts_->WantAs<QScrollBar>(id)) {
    bar->setRange(0, last);
    // A last place of 200 gives steps of 20 and 4. With 30 the small step would be 30 / 50 = 0 and
    // the arrows would do nothing, hence at least 1.
    bar->setPageStep(std::max(last / 10, 1));
    bar->setSingleStep(std::max(last / 50, 1));
  }
}

void Dialog::SetEntryColours(int id, const std::vector<Colour>& colours) {
  if (auto* list = parts_->WantAs<QListView>(id)) {
    list->setIconSize(QSize(list->fontMetrics().horizontalAdvance('0') * 14, list->fontMetrics().height()));
    SetListColours(*list, colours);
  }
}

void Dialog::SetColour(int id, Colour colour, bool framed) {
  if (DrawnLook* look = parts_->WantDrawn(id)) {
    look->colour = colour;
    look->framed = framed;
    Redraw(id);
  }
}

void Dialog::SetPainter(int id, std::function<void(Canvas&)> painter) {
  if (DrawnLook* look = parts_->WantDrawn(id)) {
    look->painter = std::move(painter);
    Redraw(id);
  }
}

void Dialog::Redraw(int id) {
  if (Control* control = parts_->Want(id)) control->widget->update();
}

Pixel Dialog::GetClickedPixel(int id) const {
  const DrawnLook* look = parts_->FindDrawn(id);
  return look ? look->clickedPixel : Pixel();
}

void Dialog::SetEnabled(int id, bool enabled) {
  if (Control* control = parts_->Want(id)) {
    control->widget->setEnabled(enabled);
    // The label beside a control goes with it, or it would look usable next to a grey field.
    if (control->label) control->label->setEnabled(enabled);
  }
}

bool Dialog::IsEnabled(int id) const {
  const Control* control = parts_->Find(id);
  return control && control->widget->isEnabled();
}

void Dialog::SetVisible(int id, bool visible) {
  if (Control* control = parts_->Want(id)) {
    control->widget->setVisible(visible);
    if (control->label) control->label->setVisible(visible);
  }
}

void Dialog::SetFocus(int id) {
  if (Control* control = parts_->Want(id)) {
    control->widget->setFocus();
    if (auto* edit = qobject_cast<QLineEdit*>(control->widget)) edit->selectAll();
    // Lists and pages scroll by themselves but are no QScrollArea, so this finds the area that
    // FitToScreen may have made.
    if (auto* area = parts_->window->findChild<QScrollArea*>(); area && area->isAncestorOf(control->widget))
      area->ensureWidgetVisible(control->widget);
  }
}

void Dialog::ShowHint(int id, std::string_view text) {
  if (const Control* control = parts_->Want(id)) {
    QWidget* const widget = control->widget;
    const QString hint = ToToolkit(text);
    const QPoint pointer = QCursor::pos();
    QRect place(widget->mapToGlobal(QPoint(0, widget->height() / 2)), widget->fontMetrics().size(0, hint));
    constexpr int around = 40;  // what the toolkit adds: its distance and its frame
    // Under the pointer it would vanish at once.
    if (place.adjusted(0, 0, around, around).contains(pointer)) place.moveTo(pointer);
    QToolTip::showText(place.topLeft(), hint, widget);
  }
}

bool Dialog::HasFocus(int id) const {
  const Control* control = parts_->Find(id);
  // Asks the window and not the application, so the answer holds while another window is active.
  return control && parts_->window->focusWidget() == control->widget;
}

void Dialog::OnClick(int id, Handler handler) {
  if (id != ButtonCancel) parts_->Want(id);  // closing is a click on Cancel, with or without the button
  parts_->controls[id].click = std::move(handler);
}
void Dialog::OnChange(int id, Handler handler) {
  if (parts_->Want(id)) parts_->controls[id].change = std::move(handler);
}
// Compared with key codes, which are those of the capitals; a small letter would not match.
void Dialog::OnKey(char letter, Handler handler) { parts_->keys[letter] = std::move(handler); }

void Dialog::OnDoubleClick(int id, Handler handler) {
  if (parts_->Want(id)) parts_->controls[id].doubleClick = std::move(handler);
}

bool Dialog::MayEnd(int) { return true; }

int Dialog::Run() {
  // The result if the window goes away without End, as Close makes it do.
  parts_->result = ButtonCancel;
  // Cleared for each run, or End would do nothing in a dialog that is run a second time.
  parts_->ended = false;
  FitToScreen(*parts_->window);
  Opening();
  // Opening may already have called End; the window is then not shown at all.
  if (parts_->ended) return parts_->result;
  const HeldInput held;  // also outside a command nothing starts while a question is open
  OpenDialogs().push_back(this);
  // Has to come before exec, which does not return until the window is closed.
  RunScriptOf(*this);
  parts_->window->exec();
  // End and Close have usually taken the dialog out already; erasing it again does nothing.
  std::erase(OpenDialogs(), this);
  return parts_->result;
}

// Returns at once, unlike Run. The dialog stays in the list until Close, End or the destructor
// takes it out, so it must outlive its time on the screen.
void Dialog::Show() {
  parts_->ended = false;
  FitToScreen(*parts_->window);
  Opening();
  OpenDialogs().push_back(this);
  parts_->window->show();
}

// Does not ask MayEnd and leaves the result as it is, unlike End.
void Dialog::Close() {
  parts_->ended = true;
  std::erase(OpenDialogs(), this);
  parts_->window->hide();
}

bool Dialog::IsOpen() const { return parts_->window->isVisible(); }

void Dialog::End(int button) {
  // A second End is ignored, so the first button counts. When MayEnd refuses, nothing has changed
  // yet and the dialog goes on.
  if (parts_->ended || !MayEnd(button)) return;
  parts_->result = button;
  parts_->ended = true;
  // Taken out before done, which leaves the loop in Run, so that the dialog is no longer found as
  // open.
  std::erase(OpenDialogs(), this);
  parts_->window->done(button);
}

void Dialog::MoveToPointer() {
  QWidget& window = *parts_->window;
  window.adjustSize();
  const QRect screen = window.screen()->availableGeometry();
  const QPoint at = QCursor::pos();
  // With the right edge at 1919, the pointer at 1800 and a width of 300, 2100 is too far, so the
  // window goes to 1500, left of the pointer. The two directions are decided separately.
  const bool isLeft = at.x() + window.width() > screen.right(), isAbove = at.y() + window.height() > screen.bottom();
  window.move(at.x() - isLeft * window.width(), at.y() - isAbove * window.height());
}

void Dialog::Expand() {
  parts_->expanded = true;
  for (QWidget* widget : parts_->moreWidgets) widget->show();
  // The button has done its work. It may have held the focus, which therefore goes to OK below.
  SetEnabled(501, false);
  QWidget& window = *parts_->window;
  window.adjustSize();
  // The larger form may no longer fit, so it is measured again and may now get its scrolling area.
  FitToScreen(*parts_->window);
  SetFocus(ButtonOk);
  const QRect screen = window.screen()->availableGeometry();
  const int hidden = window.frameGeometry().right() - screen.right();
  // A frame that ends at 2000 on a screen that ends at 1919 moves 81 to the left, but not beyond
  // the left edge of the screen.
  if (hidden > 0) window.move(std::max(screen.left(), window.x() - hidden), window.y());
}

bool Dialog::IsExpanded() const { return parts_->expanded; }

void CancelDialogs() {
  // Goes through a reversed copy, because End takes dialogs out of the list during the loop. One
  // whose MayEnd refuses stays open.
  for (Dialog* dialog : std::vector<Dialog*>(OpenDialogs().rbegin(), OpenDialogs().rend())) dialog->End(ButtonCancel);
}

// With two open dialogs of the same name, the one opened first is found.
Dialog* FindOpenDialog(std::string_view name) {
  for (Dialog* dialog : OpenDialogs())
    if (dialog->GetName() == name) return dialog;
  return nullptr;
}

}  // namespace kdx
