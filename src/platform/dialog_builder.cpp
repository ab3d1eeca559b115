// dialog_builder.cpp: makes the widgets and layouts of a dialog from its form.
#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QFontDatabase>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QScrollBar>
#include <QStyle>
#include <algorithm>
#include <charconv>

#include "platform/dialog_parts.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "platform/widgets.h"

namespace kdx {
namespace {

// Turns a form, a tree of items, into nested widgets and layouts, and later fits texts into the
// labels made here. Column, Row and Container call one another for nested items, while MakeControl
// makes the single controls with their labels and files those with a number in the parts, where
// the dialog finds them. Two pieces of state run through it: parent_, which Box changes while it
// fills a box, and moreWidgets, which gathers what belongs to the expanded form. BuildDialog hides
// these at the very end, after the letters of the buttons are settled.
constexpr int gap = 8;

struct EditKind {
  const char* kind;
  int width;  // in characters
};
// Widths for edits whose form gives none. IsField also goes by this table, so a new kind of edit
// has to be entered here to be laid out as a field.
constexpr EditKind editKinds[] = {{"edit", 20}, {"capitals", 20}, {"number", 8}, {"real", 10}, {"length", 12}};

// A source is tried in three ways: as the name of a menu, as a range of resource numbers, and at
// last as texts parted by "; ".
std::vector<std::string> ReadEntries(std::string_view source) {
  std::vector<std::string> entries;
  if (FindMenu(source)) return GetChoiceTexts(source);
  int first = 0, last = 0;
  const char* end = source.data() + source.size();
  const auto low = std::from_chars(source.data(), end, first);
  // "100-103" gives the resource texts 100, 101, 102 and 103. The second number has to reach the
  // end of the source, so "3-5 days" is no range and becomes one entry.
  if (low.ec == std::errc() && low.ptr < end && *low.ptr == '-' && std::from_chars(low.ptr + 1, end, last).ptr == end) {
    for (int number = first; number <= last; ++number) entries.push_back(FindResourceText(number));
    return entries;
  }
  while (!source.empty()) {
    // In "a; b" the separator is found at 1: "a" is taken and 3 characters go. The last entry has
    // no separator, so its length is all that is left, and the minimum below keeps the removal
    // within the text.
    const size_t length = std::min(source.find("; "), source.size());
    entries.emplace_back(source.substr(0, length));
    source.remove_prefix(std::min(length + 2, source.size()));
  }
  return entries;
}

// The toolkit would type the letter of Alt+G where no control has it, over the chosen text.
class LineEdit : public QLineEdit {
 public:
  using QLineEdit::QLineEdit;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const bool isLetter = event->modifiers() == Qt::AltModifier && event->key() < Qt::Key_Escape;
    // An ignored key goes on to the parents and so reaches the window, where a handler from OnKey
    // can take it.
    isLetter ? event->ignore() : QLineEdit::keyPressEvent(event);
  }
};

// The toolkit makes the first entry the current one with the focus, so that the first key would choose the second.
class ListView : public QListView {
 public:
  using QListView::QListView;

 protected:
  void focusInEvent(QFocusEvent* event) override {
    QListView::focusInEvent(event);
    // Has to follow the base call, which sets the current entry. With a selection the current
    // entry is the chosen one and stays.
    if (!selectionModel()->hasSelection()) selectionModel()->clearCurrentIndex();
  }
};

// Lives for one call of BuildDialog. What it makes belongs to the toolkit's tree of parents, so
// nothing is deleted here.
class Builder {
 public:
  explicit Builder(Dialog::Parts& parts) : parts_(parts), parent_(parts.window.get()) {}

  void Build(const DialogForm& form) {
    auto* layout = new QVBoxLayout(parts_.window.get());
    layout->setContentsMargins(12, 12, 12, 12);
    layout->setSpacing(12);
    // The window cannot shrink below what its contents need. On a small screen FitToScreen
    // therefore has to put a scrolling area around them.
    layout->setSizeConstraint(QLayout::SetMinimumSize);
    // A copy, as the buttons are taken out of it and the form is constant.
    std::vector<DialogItem> items = form.items;
    DialogItem buttons;
    // Buttons count as the closing row if they are the last item; otherwise the dialog gets OK and
    // Cancel.
    if (!items.empty() && items.back().kind == "buttons") {
      buttons = std::move(items.back());
      items.pop_back();
    } else {
      buttons.inside = {{.kind = "button", .number = ButtonOk, .text = "确定(&O)"},
                        {.kind = "button", .number = ButtonCancel, .text = "放弃(&C)"}};
    }
    // Exactly two items, the column first and the buttons second: FitToScreen and MakeScrollable
    // rely on this order.
    layout->addLayout(Column(items), 1);
    layout->addLayout(Buttons(buttons.inside));
  }

 private:
  QLayout* Buttons(const std::vector<DialogItem>& items) {
    auto* row = new QHBoxLayout;
    row->setSpacing(gap);
    // The empty stretch in front pushes the buttons to the right.
    row->addStretch(1);
    for (const DialogItem& item : items) row->addWidget(MakeControl(item).widget);
    return row;
  }

  // Lines with their labels and fields lined up; containers over the whole width.
  QLayout* Column(const std::vector<DialogItem>& items) {
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(gap);
    grid->setVerticalSpacing(gap - 2);
    bool grows = false;
    const bool expands = AddHeadings(*grid, items);
    // A span of -1 reaches to the last column. With expanded columns, containers and single items
    // stop before column 2 and span the 2 columns of label and field.
    const int whole = expands ? expandedColumns[0].column : -1;
    // The headings take row 0 when there are any, so the lines then start in row 1.
    int row = expands;
    for (const DialogItem& item : items) {
      if (QLayout* layout = Container(item))
        grid->addLayout(layout, row, 0, 1, whole);
      else
        AddLine(*grid, row, item, whole);
      if (Grows(item)) grid->setRowStretch(row, 1), grows = true;
      ++row;
    }
    // When no line can use more height, an empty row below takes it, and the lines stay together
    // at the top.
    if (!grows) grid->setRowStretch(row, 1);
    return grid;
  }

  // Of the expanded form, behind the labels and fields. Nothing else reaches into them, so that they take no
  // width while they are hidden.
  static constexpr struct {
    const char *kind, *heading;
    int column;
  } expandedColumns[] = {{"match", "按...匹配", 2}, {"copy", "复制", 3}};

  // 0 means an ordinary item. The callers also use the result as a yes or no, which works because
  // no expanded column has the number 0.
  static int ExpandedColumn(const DialogItem& item) {
    for (const auto& expanded : expandedColumns)
      if (item.kind == expanded.kind) return expanded.column;
    return 0;
  }

  // Whether the lines have such columns.
  bool AddHeadings(QGridLayout& grid, const std::vector<DialogItem>& items) {
    bool found = false;
    for (const auto& expanded : expandedColumns) {
      // Looks at what stands beside a line, not at the line's first item. A heading is made only
      // for a column that is in use, and is hidden with it.
      const auto has = [&](const DialogItem& line) {
        return std::any_of(line.beside.begin(), line.beside.end(),
                           [&](const DialogItem& item) { return item.kind == expanded.kind; });
      };
      if (std::none_of(items.begin(), items.end(), has)) continue;
      parts_.moreWidgets.push_back(new QLabel(expanded.heading, parent_));
      grid.addWidget(parts_.moreWidgets.back(), 0, expanded.column);
      found = true;
    }
    return found;
  }

  // A container grows if something within it does, at whatever depth, so that extra height reaches
  // the list or page inside. A drawn control grows from a height of 5 lines on.
  static bool Grows(const DialogItem& item) {
    if (item.kind == "list" || item.kind == "columns" || item.kind == "page" ||
        (item.kind == "drawn" && item.height > 4))
      return true;
    return std::any_of(item.inside.begin(), item.inside.end(), Grows) ||
           std::any_of(item.beside.begin(), item.beside.end(), Grows);
  }

  // Columns come in pairs, the even one for a label and the odd one for its field: two labelled
  // edits on a line take 0 and 1, then 2 and 3. Expanded items stand outside this count in their
  // fixed columns.
  void AddLine(QGridLayout& grid, int row, const DialogItem& line, int whole) {
    std::vector<const DialogItem*> items = {&line};
    for (const DialogItem& next : line.beside) items.push_back(&next);
    // A label that has nothing but expanded items beside it makes sense with them alone, so it is
    // hidden and shown together with them.
    const bool headsExpanded =
        items.size() > 1 && line.kind == "label" && std::all_of(line.beside.begin(), line.beside.end(), ExpandedColumn);
    // The toolkit lets one radio be checked among all of the same parent. Several on one line get
    // a group of their own, so that a choice there does not clear the radios of other lines.
    auto* radios = std::count_if(items.begin(), items.end(), IsRadio) > 1 ? new QButtonGroup(parent_) : nullptr;
    int column = 0;
    for (size_t i = 0; i < items.size(); ++i) {
      const DialogItem& item = *items[i];
      const Control control = MakeControl(item);
      if (const int expanded = ExpandedColumn(item)) {
        grid.addWidget(control.widget, row, expanded);
        continue;
      }
      if (headsExpanded) parts_.moreWidgets.push_back(control.widget);
      if (radios && IsRadio(&item)) radios->addButton(static_cast<QAbstractButton*>(control.widget));
      // A check, radio or button can act as the label of the field after it, if that field has no
      // text of its own. A check followed by such an edit takes column 0, the edit takes 1, and
      // the next item starts at 2.
      const bool owns = i + 1 < items.size() &&
                        (item.kind == "check" || item.kind == "radio" || item.kind == "button") && column % 2 == 0 &&
                        items[i + 1]->text.empty() && IsField(*items[i + 1]);
      // An item alone on its line gets the whole width. Otherwise an owner or its field takes one
      // column, and another item without a label takes a pair.
      const int width = items.size() == 1 ? whole : owns || column % 2 ? 1 : 2;
      if (QLayout* stack = LabelAbove(item, control)) {
        grid.addLayout(stack, row, column, 1, width);
      } else if (control.label) {
        grid.addWidget(control.label, row, column);
        grid.addWidget(control.widget, row, column + 1, FieldAlignment(item));
      } else {
        grid.addWidget(control.widget, row, column, 1, width, FieldAlignment(item));
      }
      // The field column of the pair takes the extra width: column | 1 turns 0 and 1 into 1, and 2
      // into 3.
      if (IsField(item) || item.kind == "text" || item.kind == "list" || item.kind == "columns" || item.kind == "page")
        grid.setColumnStretch(column | 1, 1);
      // An owner moves on by one, to the field it labels. After anything else comes the next even
      // column: from 0 or 1 to 2.
      column = owns ? column + 1 : (column | 1) + 1;
    }
  }

  static bool IsRadio(const DialogItem* item) { return item->kind == "radio"; }
  static bool IsField(const DialogItem& item) {
    return item.kind == "combo" || item.kind == "colour" ||
           std::any_of(std::begin(editKinds), std::end(editKinds),
                       [&](const EditKind& e) { return item.kind == e.kind; });
  }

  // The label of a list stands above it.
  static QLayout* LabelAbove(const DialogItem& item, const Control& control) {
    if (!control.label || (item.kind != "list" && item.kind != "columns")) return nullptr;
    auto* stack = new QVBoxLayout;
    stack->setSpacing(2);
    stack->addWidget(control.label);
    stack->addWidget(control.widget, 1);
    return stack;
  }

  // An empty alignment lets the widget fill its cell. A colour keeps its own width at the left,
  // and an icon stays at the top beside a tall message.
  static Qt::Alignment FieldAlignment(const DialogItem& item) {
    if (item.kind == "icon") return Qt::AlignTop;
    return item.kind == "colour" ? Qt::AlignLeft : Qt::Alignment();
  }

  QLayout* Row(const std::vector<DialogItem>& items) {
    auto* row = new QHBoxLayout;
    row->setSpacing(gap + 4);
    for (const DialogItem& item : items) {
      if (item.kind == "more") {  // without a layout around it, which would take room while it is hidden
        row->addWidget(Box(item), Grows(item) ? 1 : 0);
        continue;
      }
      if (QLayout* layout = Container(item)) {
        row->addLayout(layout, Grows(item) ? 1 : 0);
        continue;
      }
      if (item.kind == "space") {
        row->addStretch(1);
        continue;
      }
      const Control control = MakeControl(item);
      if (QLayout* stack = LabelAbove(item, control)) {
        row->addLayout(stack, 1);
        continue;
      }
      if (control.label) row->addWidget(control.label);
      // These kinds share the spare width of the row; the others keep the width they ask for.
      const bool wide = Grows(item) || item.kind == "message" || item.kind == "edit" || item.kind == "horizontal";
      row->addWidget(control.widget, wide ? 1 : 0, FieldAlignment(item));
    }
    return row;
  }

  // Null tells the caller that the item is a single control. The extra layout around a box lets
  // the callers treat every container as a layout.
  QLayout* Container(const DialogItem& item) {
    if (item.kind == "row") return Row(item.inside);
    if (item.kind == "column") return Column(item.inside);
    if (item.kind != "group" && item.kind != "more") return nullptr;
    auto* holder = new QVBoxLayout;
    holder->addWidget(Box(item), 1);
    return holder;
  }

  QWidget* Box(const DialogItem& item) {
    QWidget* outer = parent_;
    QWidget* box = item.kind == "group" ? new QGroupBox(ToToolkit(item.text), outer) : new QWidget(outer);
    // Widgets made while the box is filled become its children, so they are hidden and shown with
    // it, and radios in different boxes do not clear each other. The old parent has to come back
    // before the next item is made.
    parent_ = box;
    QLayout* inside = Column(item.inside);
    inside->setContentsMargins(item.kind == "group" ? QMargins(10, 8, 10, 8) : QMargins());
    box->setLayout(inside);
    parent_ = outer;
    if (item.kind == "more") parts_.moreWidgets.push_back(box);
    return box;
  }

  // A character is as wide as the digit 0 in the font of the current parent.
  int Characters(int count) const { return parent_->fontMetrics().horizontalAdvance('0') * count; }

  Control MakeControl(const DialogItem& item) {
    Control control;
    control.kind = item.kind;
    control.widget = MakeWidget(item, control);
    // Buttons show their text themselves, and for a label or an icon the text is the content.
    // Drawn and coloured controls get their label by kind in the next condition, whatever class
    // their widget has.
    const bool labelled = !item.text.empty() && !control.widget->inherits("QAbstractButton") && item.kind != "label" &&
                          item.kind != "icon";
    if (labelled || (!item.text.empty() && (item.kind == "drawn" || item.kind == "colour"))) {
      control.label = new QLabel(ToToolkit(item.text), parent_);
      // A letter marked with & in the label then leads to the control.
      control.label->setBuddy(control.widget);
    }
    if (item.kind == "match" || item.kind == "copy") parts_.moreWidgets.push_back(control.widget);
    // The stored control is a copy, and later changes of text, limit or handlers go to that one.
    // An item with the number 0 is not stored, so the program cannot reach it.
    if (item.number) parts_.controls[item.number] = control;
    return control;
  }

  QWidget* MakeWidget(const DialogItem& item, Control& control) {
    const auto is = [&](const auto&... kinds) { return ((item.kind == kinds) || ...); };
    const QString text = ToToolkit(item.text);
    if (is("label")) return new QLabel(text, parent_);
    if (is("text", "message")) return MakeText(item);
    if (is("icon")) return MakeIcon(item.text);
    if (is("check", "copy")) return new QCheckBox(text, parent_);
    if (is("radio")) return new QRadioButton(text, parent_);
    if (is("button")) return MakeButton(item);
    if (is("combo", "match")) return MakeCombo(item);
    if (is("list", "columns")) return MakeList(item);
    if (is("page")) return MakePage(item);
    if (is("vertical")) return new QScrollBar(Qt::Vertical, parent_);
    if (is("horizontal")) return new QScrollBar(Qt::Horizontal, parent_);
    if (is("drawn", "colour")) return MakeDrawn(item);
    // Any kind not named above ends as an edit. This limit is the one that SetTextLimit replaces.
    control.limit = 255;
    return MakeEdit(item);
  }

  // The label starts empty. The text of the item stands beside it, through MakeControl, and the
  // content comes with SetText.
  QWidget* MakeText(const DialogItem& item) {
    auto* label = new QLabel(parent_);
    // Otherwise the toolkit might take a text with "<" in it for markup.
    label->setTextFormat(Qt::PlainText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    // Has to follow the line above, since allowing the mouse to select changes the focus policy.
    label->setFocusPolicy(Qt::NoFocus);
    if (item.kind == "message") label->setWordWrap(true);
    if (item.width) label->setMinimumWidth(Characters(item.width));
    return label;
  }

  QWidget* MakeButton(const DialogItem& item) {
    auto* button = new QPushButton(ToToolkit(item.text), parent_);
    button->setMinimumWidth(std::max(Characters(11), button->sizeHint().width() + 8));
    // Enter presses this button, and FocusFirst recognizes it by the same mark.
    button->setDefault(item.number == ButtonOk || item.number == ButtonYes);
    return button;
  }

  QWidget* MakeCombo(const DialogItem& item) {
    auto* combo = new QComboBox(parent_);
    combo->setMaxVisibleItems(20);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    combo->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
    if (item.width) combo->setMinimumWidth(Characters(item.width));
    for (const std::string& entry : ReadEntries(item.entries)) combo->addItem(ToToolkit(entry));
    return combo;
  }

  QWidget* MakeDrawn(const DialogItem& item) {
    QWidget* drawn = NewDrawnControl(parent_);
    // A size of 0 in the form means that none is given: 6 characters wide and one line high.
    const int width = item.width ? item.width : 6, height = item.height ? item.height : 1;
    drawn->setMinimumSize(Characters(width), height * parent_->fontMetrics().height() + 4);
    // A colour can be reached by Tab, another drawn control by a click.
    drawn->setFocusPolicy(item.kind == "colour" ? Qt::TabFocus : Qt::ClickFocus);
    return drawn;
  }

  QWidget* MakeEdit(const DialogItem& item) {
    // The width in the form comes first. Without one, a "number" gets 8 characters and a "real"
    // gets 10.
    int width = item.width;
    for (const EditKind& kind : editKinds)
      if (!width && item.kind == kind.kind) width = kind.width;
    auto* edit = new LineEdit(parent_);
    edit->setMinimumWidth(Characters(width) + 14);
    return edit;
  }

  QWidget* MakeIcon(const std::string& name) {
    // Names other than "stop" and "question" give the information sign.
    const auto which = name == "stop"       ? QStyle::SP_MessageBoxCritical
                       : name == "question" ? QStyle::SP_MessageBoxQuestion
                                            : QStyle::SP_MessageBoxInformation;
    auto* label = new QLabel(parent_);
    label->setPixmap(parent_->style()->standardIcon(which).pixmap(32, 32));
    return label;
  }

  QWidget* MakeList(const DialogItem& item) {
    auto* list = new ListView(parent_);
    GiveEntries(*list);
    // Lets the toolkit measure one entry for all, which matters in long lists.
    list->setUniformItemSizes(true);
    list->setEditTriggers(QAbstractItemView::NoEditTriggers);
    list->setMinimumWidth(Characters(item.width ? item.width : 24) + 24);
    list->setMinimumHeight((item.height ? item.height : 10) * (parent_->fontMetrics().height() + 2) + 6);
    if (item.kind == "columns") {
      list->setFlow(QListView::TopToBottom);
      // Entries run down and go on in the next column; they are arranged anew when the list
      // changes its size.
      list->setWrapping(true);
      list->setResizeMode(QListView::Adjust);
      list->setSpacing(1);
    }
    return list;
  }

  QWidget* MakePage(const DialogItem& item) {
    auto* page = new QPlainTextEdit(parent_);
    page->setReadOnly(true);
    page->setLineWrapMode(QPlainTextEdit::NoWrap);
    page->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    // Measured in the page's own font, which has to be set before; Characters would measure that
    // of the parent.
    page->setMinimumSize(page->fontMetrics().horizontalAdvance('0') * item.width + 24,
                         page->fontMetrics().height() * item.height + 8);
    return page;
  }

  Dialog::Parts& parts_;
  QWidget* parent_;
};

// Takes the letter of this button from all others: a shared one would press none of them.
void KeepLetter(int number, Dialog::Parts& parts) {
  // Does nothing when the dialog has no such button or when the button has no letter.
  const auto found = parts.controls.find(number);
  if (found == parts.controls.end()) return;
  const auto* owner = qobject_cast<QAbstractButton*>(found->second.widget);
  if (!owner || owner->shortcut().isEmpty()) return;
  // Takes out a letter in brackets as a whole, so that "放弃(&C)" becomes "放弃", and of "&Copy" just
  // the mark, which leaves "Copy".
  const QRegularExpression letter("\\(&.\\)|&");
  for (QAbstractButton* other : parts.window->findChildren<QAbstractButton*>())
    if (other != owner && other->shortcut() == owner->shortcut()) other->setText(other->text().remove(letter));
}

}  // namespace

// The letters are settled when all buttons exist, with OK before Cancel, so OK keeps a letter that
// both have. Widgets hidden explicitly stay so when the window is shown, until Expand shows them.
void BuildDialog(const DialogForm& form, Dialog::Parts& parts) {
  Builder(parts).Build(form);
  for (const int closing : {ButtonOk, ButtonCancel}) KeepLetter(closing, parts);
  for (QWidget* widget : parts.moreWidgets) widget->hide();
}

void ShowMessageText(Control& control, const std::string& text) {
  // GetText returns this text, without the break marks that are added below.
  control.text = text;
  auto* label = static_cast<QLabel*>(control.widget);
  // Long file names may break behind "/" and anywhere after 40 characters without a blank.
  QString shown;
  int run = 0;
  for (const QChar c : ToToolkit(text)) {
    shown += c == '\r' ? QChar('\n') : c;
    run = c.isSpace() ? 0 : run + 1;
    // U+200B has no width but lets a line break there. In a run of 45 characters without "/" it
    // follows the 40th and those after it. Behind the first half of a surrogate pair it would tear
    // the character apart.
    if (c == '/' || (run >= 40 && !c.isHighSurrogate())) shown += QChar(0x200B);
  }
  const QFontMetrics metrics = label->fontMetrics();
  int widest = 0;
  for (const QString& line : shown.split('\n')) widest = std::max(widest, metrics.horizontalAdvance(line));
  // With digits 8 pixels wide the label gets 192 to 528: a widest line of 300 gives 304, and one
  // of 900 is wrapped at 528.
  const int width = std::clamp(widest + 4, metrics.horizontalAdvance('0') * 24, metrics.horizontalAdvance('0') * 66);
  label->setText(shown);
  label->setFixedWidth(width);
  // The height depends on the width at which the text wraps, so it is asked for that width. It is
  // at least 32, the height of the icon.
  label->setMinimumHeight(std::max(label->heightForWidth(width), 32));
}

// A long path loses its middle, or the dialog would become wider than the screen.
void ShowLineText(Control& control, const std::string& text) {
  control.text = text;
  auto* label = static_cast<QLabel*>(control.widget);
  const QString whole = ToToolkit(text);
  // The text may take 60 digits, or more if the form gave the label a larger minimum.
  const int width = std::max(label->minimumWidth(), label->fontMetrics().horizontalAdvance('0') * 60);
  label->setText(label->fontMetrics().elidedText(whole, Qt::ElideMiddle, width));
  // The whole text appears as a hint only if it was shortened. As markup the hint can wrap, and
  // escaping keeps signs such as "<" as they are.
  label->setToolTip(label->text() == whole ? QString() : "<p>" + whole.toHtmlEscaped() + "</p>");
}

}  // namespace kdx
