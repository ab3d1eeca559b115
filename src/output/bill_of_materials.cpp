// bill_of_materials.cpp: components by comment and pattern.
#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/comparisons.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "common/lists.h"
#include "common/strings.h"
#include "output/reports.h"

namespace kdx {

namespace {

constexpr int lineWidth = 75, quotedLineWidth = 78;

std::string CommentOf(const Component* component) { return component->Comment ? component->Comment->Text : ""; }

bool AreAlike(const Component* a, const Component* b) {
  return CommentOf(a) == CommentOf(b) && GetComponentPattern(a) == GetComponentPattern(b);
}

// The number of components, from this one on, that are alike.
int CountBomGroup(const Component* first) {
  int count = 0;
  for (const Component* c = first; c && AreAlike(c, first); c = NextComponent(c)) ++count;
  return count;
}

void SortBillOfMaterials() {
  SetFirstComponent(SortList(FirstComponent(), [](const Component* a, const Component* b) {
    if (CompareComments(a, b) || CompareComments(b, a)) return CompareComments(a, b);
    if (ComparePatterns(a, b) || ComparePatterns(b, a)) return ComparePatterns(a, b);
    return CompareComponentDesignators(a, b);
  }));
}

// Designators with a separator between them, in as many lines as they need.
void WriteDesignators(ReportFile& report, const Component*& component, int count, int width, const std::string& between,
                      const std::string& lineEnd, const std::string& lineStart) {
  int length = 0;
  for (int i = 0; i < count; ++i, component = NextComponent(component)) {
    const std::string designator = GetComponentDesignatorText(component);
    const int own = static_cast<int>(TextLength(designator));
    if (i > 0 && length + own < width) {
      report.Write(between + designator);
      length += own + 2;
      continue;
    }
    if (i > 0) {
      report.Line(lineEnd);
      report.Write(lineStart);
    }
    report.Write(designator);
    length = own + 3;
  }
}

}  // namespace

void WriteBomBody(ReportFile& report) {
  SortBillOfMaterials();
  const Component* component = FirstComponent();
  report.Line();
  if (report.IsCommaSeparated()) {
    report.Line(ReportFile::Quoted({"Comment", "Pattern", "Quantity", "Components"}));
    for (bool first = true; component; first = false) {
      if (first) report.Line();
      report.Line(first ? "" : "\"");
      const int count = CountBomGroup(component);
      report.Write(ReportFile::Quoted({CommentOf(component), GetComponentPattern(component), LongToStr(count)}) +
                   ",\"");
      WriteDesignators(report, component, count, quotedLineWidth, " ", "\"", ",,,\"");
    }
    report.Line("\"");
    report.Line();
    return;
  }
  const int comment = ColumnTitle("Comment", 20), pattern = ColumnTitle("Pattern", 10),
            quantity = ColumnTitle("Quantity", 8);
  const int indent = 1 + comment + pattern + quantity;
  const std::string header = " " + PadRightTo("Comment", comment) + PadRightTo("Pattern", pattern) +
                             PadRightTo("Quantity", quantity) + "Components";
  report.Line(header);
  report.Line(RepeatChar('-', std::max<int>(78, static_cast<int>(header.size()))));
  while (component) {
    const int count = CountBomGroup(component);
    report.Line();
    report.Line();
    report.Write(" " + PadTo(CommentOf(component), comment) + PadRightTo(GetComponentPattern(component), pattern) +
                 PadRightTo(PadLeftTo(LongToStr(count), 6), quantity));
    WriteDesignators(report, component, count, lineWidth - indent, ", ", ",", std::string(indent, ' '));
  }
  report.Line();
  report.Line();
}

}  // namespace kdx
