// report_file.cpp: headings, tables and quoting.
#include "output/report_file.h"

#include <algorithm>

#include "boarddb/board.h"
#include "common/dates.h"
#include "common/strings.h"

namespace kdx {

int ColumnTitle(std::string_view title, int leastWidth) {
  return std::max(leastWidth, static_cast<int>(TextLength(title)) + 2);
}

namespace {

// Spreadsheets run it, and names can come from a stranger's board. What calls nothing, such as "+5V" and "-12.5mm",
// stays as it is for the other programs that read these files.
bool IsFormula(std::string_view cell) {
  if (cell.starts_with('=') || cell.starts_with('@')) return true;
  return (cell.starts_with('+') || cell.starts_with('-')) && cell.find_first_of("(|!") != cell.npos;
}

}  // namespace

std::string ReportFile::Quoted(const std::vector<std::string>& cells) {
  std::string line;
  for (const std::string& cell : cells) {
    line += line.empty() ? "\"" : ",\"";
    if (IsFormula(cell)) line += '\'';  // makes it a text
    for (const char c : cell) line.append(c == '"' ? 2 : 1, c);
    line += '"';
  }
  return line;
}

void ReportFile::Heading(std::string_view title) {
  const std::string lines[] = {std::string(title) + GetBoardFileName(),
                               "On " + CurrentDateText() + " at " + CurrentTimeText()};
  for (const std::string& line : lines) Line(commaSeparated_ ? Quoted({line}) : line);
}

ReportTable::ReportTable(ReportFile& report, std::vector<Column> columns)
    : report_(report), columns_(std::move(columns)) {
  std::vector<std::string> titles;
  for (const Column& column : columns_) titles.push_back(column.Title);
  if (report_.IsCommaSeparated()) {
    report_.Line(ReportFile::Quoted(titles));
    report_.Line();
    return;
  }
  const std::string line = Cells(titles);
  ruleLength_ = static_cast<int>(TextLength(line)) + 1;
  report_.Line(line);
  report_.Line(RepeatChar('-', ruleLength_));
}

std::string ReportTable::Cells(const std::vector<std::string>& cells) const {
  std::string line = " ";
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const int width = ColumnTitle(columns_[i].Title, columns_[i].LeastWidth);
    line += columns_[i].Right ? PadLeftTo(cells[i], width) : PadRightTo(cells[i], width);
  }
  return line;
}

void ReportTable::Row(const std::vector<std::string>& cells) {
  report_.Line(report_.IsCommaSeparated() ? ReportFile::Quoted(cells) : Cells(cells));
}

void ReportTable::Totals(std::vector<std::string> cells) {
  cells.insert(cells.begin(), "Total");
  if (!report_.IsCommaSeparated()) {
    report_.Line(RepeatChar('-', ruleLength_));
    report_.Line(Cells(cells));
    return;
  }
  report_.Line();
  std::string line;
  for (const std::string& cell : cells) {
    if (!line.empty()) line += ',';
    if (!cell.empty()) line += '"' + cell + '"';
  }
  report_.Line(line);
}

}  // namespace kdx
