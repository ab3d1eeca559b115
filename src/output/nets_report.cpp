// nets_report.cpp: the connections of each net, and what routed them.
#include <algorithm>
#include <map>

#include "boarddb/board.h"
#include "boarddb/comparisons.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "common/progress.h"
#include "common/strings.h"
#include "netlist/net_utilities.h"
#include "output/reports.h"

namespace kdx {

namespace {

// Writes a heading line for each net, in order of name, with its plane and routed length, then a
// line for each of its connections. WriteNetsBody walks the sorted nets and gets its texts from
// the small helpers above it. The same facts come out either as quoted fields or as padded
// columns, as the report asks.
std::string NetPlaneText(const Net* net) {
  return IsPlaneLayer(net->PlaneLayer) ? "Internal Plane " + std::to_string(net->PlaneLayer - FirstPlaneLayer + 1)
                                       : "Signal Layers Only";
}

std::string NetLengthText(Net* net) {
  return LongToStr(GetNetRoutedLength(net)) + (IsDisplayImperial() ? " mils" : " mms");
}

std::string EndText(const NetNode* node) {
  // A proxy pad is not named itself: the node that it leads to takes its place.
  if (const Pad* pad = GetNodePad(node); IsProxyPad(pad)) node = GetProxyPadNode(pad);
  const std::string designator = GetComponentDesignatorText(GetNodeComponent(node));
  // A pad without a component follows "Free Pad" directly, with no hyphen.
  return (designator.empty() ? "Free Pad" : designator + "-") + GetPadName(GetNodePad(node));
}

std::string EndsText(const Connection* connection) {
  return EndText(connection->NodeA) + " to " + EndText(connection->NodeB);
}

const char* RoutePassName(int code) {
  static const std::map<int, const char*> names = {
      {0, "Manual"},     {1, "Pre-route"}, {2, "SMD Stringer"}, {3, "Memory Route"}, {4, "Line Probe"},
      {5, "Maze Route"}, {6, "Smoothing"}, {7, "Arc Replacer"}, {8, "Veltway"},      {99, "Alien Router"}};
  // A code that is not in the table gives an empty text, and WriteNetsBody then drops the third
  // quoted field.
  const auto name = names.find(code);
  return name == names.end() ? "" : name->second;
}

}  // namespace

void WriteNetsBody(ReportFile& report) {
  const bool quoted = report.IsCommaSeparated();
  SortNetsByName();
  const ProgressPhase phase("Preparing Net Report", CountList(FirstNet()));
  report.Line();
  for (Net* net = FirstNet(); net; AdvanceNet(net)) {
    StepProgress();
    report.Line(quoted ? ReportFile::Quoted({net->Name, NetPlaneText(net), NetLengthText(net)})
                       : net->Name + "    " + NetPlaneText(net) + "  Length:" + NetLengthText(net));
    // The ends are measured before a line is written: 20 characters keep the column at 28, 30
    // widen it to 31, so that a gap remains before the status.
    int endsWidth = 28;
    for (const Connection* connection = net->Connections; connection; connection = NextConnection(connection))
      endsWidth = std::max(endsWidth, static_cast<int>(TextLength(EndsText(connection))) + 1);
    for (const Connection* connection = net->Connections; connection; connection = NextConnection(connection)) {
      // Tested before IsConnectionRouted, so a connection with a proxy at either end reads Partial
      // even when it is routed.
      const bool partial = IsProxyPad(GetConnectionPadA(connection)) || IsProxyPad(GetConnectionPadB(connection));
      const std::string ends = EndsText(connection);
      const std::string status = partial ? "Partial" : IsConnectionRouted(connection) ? "Routed" : "Unrouted";
      // RoutedBy is not looked up for an unrouted connection, where a 0 would read as "Manual".
      const std::string pass = status == "Unrouted" ? "" : RoutePassName(connection->RoutedBy);
      if (!quoted)
        report.Line("   " + PadRightTo(ends, endsWidth) + PadRightTo(status, 15) + pass);
      else
        report.Line("," +
                    ReportFile::Quoted(pass.empty() ? std::vector{ends, status} : std::vector{ends, status, pass}));
    }
    report.Line();
  }
}

}  // namespace kdx
