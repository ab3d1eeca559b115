// report_file.cpp: headings, tables and quoting.
#include "output/report_file.h"

#include <algorithm>

#include "boarddb/board.h"
#include "common/dates.h"
#include "common/strings.h"

namespace kdx {

// Writes reports either in padded columns or as comma-separated values, by the flag that the
// report file was made with. A table keeps its rows until WriteWithTotals, because the widths
// depend on the longest cells; rows have to be added before that call. Titles give the first
// widths and GrowColumns widens them, while the comma-separated way needs no widths and sends
// titles and rows through Quoted.
int ColumnTitle(std::string_view title, int leastWidth) {
  return std::max(leastWidth, static_cast<int>(TextLength(title)) + 2);
}

void GrowColumns(std::vector<int>& widths, const std::vector<std::vector<std::string>>& rows) {
  for (const std::vector<std::string>& row : rows)
    for (std::size_t i = 0; i < widths.size() && i < row.size(); ++i)
      widths[i] = std::max(widths[i], static_cast<int>(TextLength(row[i])) + 1);
}

namespace {

// Spreadsheets run it, and names can come from a stranger's board. What calls nothing, such as "+5V" and "-12.5mm",
// stays as it is for the other programs that read these files.
bool IsFormula(std::string_view cell) {
  // So "+A1(2)" counts as one, and an empty cell does not.
  if (cell.starts_with('=') || cell.starts_with('@')) return true;
  return (cell.starts_with('+') || cell.starts_with('-')) && cell.find_first_of("(|!") != cell.npos;
}

}  // namespace

std::string ReportFile::Quoted(const std::vector<std::string>& cells) {
  std::string line;
  for (const std::string& cell : cells) {
    // After the first cell the line holds at least two quotes, so an empty line means the first
    // cell, even if that cell is empty itself.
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
  // One cell for the whole line, so that a comma in the file name does not split it.
  for (const std::string& line : lines) Line(commaSeparated_ ? Quoted({line}) : line);
}

void ReportTable::WriteWithTotals(std::vector<std::string> totals) {
  // The totals handed in thus begin at the second column.
  totals.insert(totals.begin(), "Total");
  std::vector<std::string> titles;
  std::vector<int> widths;
  for (const Column& column : columns_) {
    titles.push_back(column.Title);
    widths.push_back(ColumnTitle(column.Title, column.LeastWidth));
  }
  if (report_.IsCommaSeparated()) return WriteCommaSeparated(titles, totals);
  // A title of 5 characters starts with a width of 7; a cell of 9 then makes it 10.
  GrowColumns(widths, rows_);
  // Neither a row nor the totals may have more cells than there are columns, as both columns_ and
  // widths are indexed by the cell.
  const auto inColumns = [&](const std::vector<std::string>& cells) {
    std::string line = " ";
    for (std::size_t i = 0; i < cells.size(); ++i)
      line += columns_[i].Right ? PadLeftTo(cells[i], widths[i]) : PadRightTo(cells[i], widths[i]);
    return line;
  };
  const std::string header = inColumns(titles), rule = RepeatChar('-', static_cast<int>(TextLength(header)) + 1);
  report_.Line(header);
  report_.Line(rule);
  for (const std::vector<std::string>& row : rows_) report_.Line(inColumns(row));
  report_.Line(rule);
  report_.Line(inColumns(totals));
}

void ReportTable::WriteCommaSeparated(const std::vector<std::string>& titles, const std::vector<std::string>& totals) {
  report_.Line(ReportFile::Quoted(titles));
  report_.Line();
  for (const std::vector<std::string>& row : rows_) report_.Line(ReportFile::Quoted(row));
  report_.Line();
  std::string line;
  for (const std::string& cell : totals) {
    if (!line.empty()) line += ',';
    // An empty total leaves just its comma, as in "Total",,"12".
    if (!cell.empty()) line += '"' + cell + '"';
  }
  report_.Line(line);
}

}  // namespace kdx
