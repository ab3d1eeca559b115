// report_file.h: a report as text, in columns for people or as comma-separated values for spreadsheets.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/text_file.h"

namespace kdx {

// The width of a column is that of its title and 2 more, at least the given one.
int ColumnTitle(std::string_view title, int leastWidth);

// Lets columns of these widths grow so that each shows its longest cell whole and a blank. A name that is cut may read
// like another.
void GrowColumns(std::vector<int>& widths, const std::vector<std::vector<std::string>>& rows);

class ReportFile {
 public:
  ReportFile(TextFile& file, bool commaSeparated) : file_(file), commaSeparated_(commaSeparated) {}

  bool IsCommaSeparated() const { return commaSeparated_; }
  void Write(std::string_view text) { file_.Write(text); }
  void Line(std::string_view text = {}) { file_.WriteLine(text); }
  void Heading(std::string_view title);  // the board's file name behind it, and when

  // Between double quotes with commas between them. A quote inside is doubled, or spreadsheets end the cell there; an
  // apostrophe stands before what they would take for a formula.
  static std::string Quoted(const std::vector<std::string>& cells);

 private:
  TextFile& file_;
  const bool commaSeparated_;
};

// A table of a first column of texts and others of numbers.
class ReportTable {
 public:
  struct Column {
    std::string Title;
    int LeastWidth;
    bool Right = true;  // its cells
  };
  ReportTable(ReportFile& report, std::vector<Column> columns) : report_(report), columns_(std::move(columns)) {}

  void Row(std::vector<std::string> cells) { rows_.push_back(std::move(cells)); }
  // Writes all of it, with these behind "Total"; empty ones stay blank.
  void WriteWithTotals(std::vector<std::string> totals);

 private:
  void WriteCommaSeparated(const std::vector<std::string>& titles, const std::vector<std::string>& totals);

  ReportFile& report_;
  std::vector<Column> columns_;
  std::vector<std::vector<std::string>> rows_;
};

}  // namespace kdx
