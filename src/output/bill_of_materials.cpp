// bill_of_materials.cpp: components by comment and pattern.
#include <algorithm>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/comparisons.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/text_string.h"
#include "boarddb/walks.h"
#include "common/lists.h"
#include "common/strings.h"
#include "output/reports.h"

namespace kdx {

namespace {

// Writes the body of the bill of materials, either as quoted comma separated rows or as padded
// columns. WriteBomBody first sorts the board's component list, so that components alike in
// comment and pattern stand together. It then goes through the list group by group: CountBomGroup
// measures the run that starts at the cursor, and ListDesignators collects the names of that run
// and moves the cursor past it. What is printed about a group must therefore be read before
// ListDesignators is called.
constexpr int designatorsWidth = 34, quotedLineWidth = 78;

const std::string& CommentOf(const Component* component) { return GetStringText(component->Comment); }

bool AreAlike(const Component* a, const Component* b) {
  return CommentOf(a) == CommentOf(b) && GetComponentPattern(a) == GetComponentPattern(b);
}

// The number of components, from this one on, that are alike.
int CountBomGroup(const Component* first) {
  // Counting stops at the first component that differs, so alike components that stand apart would
  // form two groups. For a component that isn't null the result is at least 1, which keeps the
  // loops of WriteBomBody moving.
  int count = 0;
  for (const Component* c = first; c && AreAlike(c, first); c = NextComponent(c)) ++count;
  return count;
}

void SortBillOfMaterials() {
  // The sorted list becomes the board's own, so its order stays changed after the report.
  SetFirstComponent(SortList(FirstComponent(), [](const Component* a, const Component* b) {
    // The comparisons tell only whether one comes before the other. Asking both ways finds a tie,
    // and a tie hands the decision to the next key.
    if (CompareComments(a, b) || CompareComments(b, a)) return CompareComments(a, b);
    if (ComparePatterns(a, b) || ComparePatterns(b, a)) return ComparePatterns(a, b);
    return CompareComponentDesignators(a, b);
  }));
}

// The designators of so many components, in as many lines as they need.
std::vector<std::string> ListDesignators(const Component*& component, int count, int width,
                                         const std::string& between) {
  std::vector<std::string> lines;
  int length = 0;
  for (int i = 0; i < count; ++i, component = NextComponent(component)) {
    const std::string designator = GetComponentDesignatorText(component);
    const int own = static_cast<int>(TextLength(designator));
    // For ", " the running length is the text so far plus 3. With width 34 and two-letter
    // designators it goes 5, 9, 13 up to 33 after the eighth; 33 + 2 isn't below 34, so the ninth
    // starts a new line. The test of i keeps back() off an empty list, and a designator that is
    // too long still gets a line of its own.
    if (i > 0 && length + own < width) {
      lines.back() += between + designator;
      length += own + 2;
    } else {
      lines.push_back(designator);
      length = own + 3;
    }
  }
  return lines;
}

}  // namespace

void WriteBomBody(ReportFile& report) {
  SortBillOfMaterials();
  const Component* component = FirstComponent();
  report.Line();
  if (report.IsCommaSeparated()) {
    report.Line(ReportFile::Quoted({"Comment", "Pattern", "Quantity", "Components"}));
    report.Line();
    report.Line();
    while (component) {
      const int count = CountBomGroup(component);
      std::string start = ReportFile::Quoted({CommentOf(component), GetComponentPattern(component), LongToStr(count)});
      for (const std::string& line : ListDesignators(component, count, quotedLineWidth, " ")) {
        report.Line(start + "," + ReportFile::Quoted({line}));
        // Further lines of the group leave comment, pattern and quantity empty, so the designators
        // stay in the fourth field.
        start = ",,";
      }
    }
    report.Line();
    return;
  }
  std::vector<int> widths = {ColumnTitle("Comment", 20), ColumnTitle("Pattern", 10), ColumnTitle("Quantity", 8)};
  ForEachComponent([&](const Component* c) { GrowColumns(widths, {{CommentOf(c), GetComponentPattern(c)}}); });
  const int comment = widths[0], pattern = widths[1], quantity = widths[2];
  // The 1 is the leading space of a row. Continuation lines are indented by the same sum, which
  // puts them under the first designators.
  const int indent = 1 + comment + pattern + quantity;
  const std::string header = " " + PadRightTo("Comment", comment) + PadRightTo("Pattern", pattern) +
                             PadRightTo("Quantity", quantity) + "Components";
  report.Line(header);
  report.Line(RepeatChar('-', std::max<int>(indent + designatorsWidth + 3, static_cast<int>(header.size()))));
  report.Line();
  while (component) {
    const int count = CountBomGroup(component);
    std::string start = " " + PadRightTo(CommentOf(component), comment) +
                        PadRightTo(GetComponentPattern(component), pattern) +
                        PadRightTo(PadLeftTo(LongToStr(count), 6), quantity);
    const std::vector<std::string> lines = ListDesignators(component, count, designatorsWidth, ", ");
    report.Line();
    for (const std::string& line : lines) {
      // The last line is known by its address, so the loop must go over references into lines; a
      // copy would never match, and a comma would follow the last line too.
      report.Line(start + line + (&line == &lines.back() ? "" : ","));
      start = std::string(indent, ' ');
    }
  }
  report.Line();
}

}  // namespace kdx
