// dialog_format.h: reads the files of resources/dialogs.
//
// One control a line: KIND NUMBER LABEL, with a size as KIND:WIDTH or KIND:WIDTHxHEIGHT in characters and lines.
// Lines below one another line up their labels and fields; " | " puts several controls on one line, lined up
// with those of the other lines. Two blanks deeper stands what is inside:
//   row, column, group TITLE (with a frame), more (only in the expanded form), buttons (the last row)
// In a row, "space" takes the width that is left.
// Kinds:
//   label (no number), text (written by the program), message (a text of several lines), icon,
//   edit, capitals, number, real, length, check, radio, button, combo, list, columns (a list of several columns),
//   page (a text to read, in letters of one width), drawn, colour, vertical and horizontal (scroll bars), match and
//   copy (a combo and a check of the expanded form)
// A field without a label belongs to the check or radio before it. Radios of one line form a group, else those
// inside one container.
// Combos take their entries behind " = ": texts with "; " between them, the name of a menu, or numbers of texts as
// 5276-5278. Without "buttons" the dialog has 确定 and 放弃.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kdx {

struct DialogItem {
  std::string kind;
  int width = 0, height = 0;
  int number = 0;
  std::string text = {};
  std::string entries = {};
  std::vector<DialogItem> beside = {};  // the further controls of its line
  std::vector<DialogItem> inside = {};
};

struct DialogForm {
  std::string caption;
  std::vector<DialogItem> items;
  std::vector<std::string> faults;  // lines that make no sense
};

DialogForm ReadDialogForm(std::string_view file);

}  // namespace kdx
