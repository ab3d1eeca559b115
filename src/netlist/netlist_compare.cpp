// netlist_compare.cpp: pairs the nets of two files by their nodes.
#include "netlist/netlist_compare.h"

#include <algorithm>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "common/file_at_fault.h"
#include "common/file_names.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/strings.h"
#include "netlist/netlist_file.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

struct CompareNet {
  std::string Name;
  std::vector<std::string> Nodes;  // in the order of the file, each once
  // Set when the net is matched, fully or partially. Nets without it at the end are the extra
  // ones.
  bool Paired = false;
};

struct CompareFile {
  std::string FileName;
  std::vector<CompareNet> Nets;  // the last one of the file first
};

// A blank or a comma may stand for the dash. What follows the pin doesn't count.
std::string NodeTextOf(const std::string& line) {
  // "U1,14" and "U1 14 IN" both become "U1-14", so that files of different style can be compared.
  std::string text = TrimBlanks(line);
  std::replace(text.begin(), text.end(), ',', '-');
  std::size_t end = text.find(' ');
  // Only a blank before the first dash stands for one. In "U1 14 IN" there is no dash, find gives
  // the largest number and the blank at 2 is replaced; the next blank, at 5, then ends the text.
  // In "U1-14 IN" the blank comes after the dash and ends the text at once.
  if (end < text.find('-')) {
    text[end] = '-';
    end = text.find(' ');
  }
  return text.substr(0, end);
}

std::optional<NetlistFile> ReadNetlistToCompare(std::string& fileName) {
  // LoadNetlistFile tells its own failures, so only a file that isn't found is reported here.
  if (LocateFile(fileName)) return LoadNetlistFile(fileName);
  ShowFileNotFoundMessage(fileName);
  return std::nullopt;
}

// Nets without nodes are left out, and so are missing from the totals too.
CompareFile ListNets(const std::string& fileName, const NetlistFile& netlist, const KeptNames& names) {
  CompareFile file{fileName, {}};
  for (auto block = netlist.Nets.rbegin(); block != netlist.Nets.rend(); ++block) {
    CompareNet net{names.Of(block->Name), {}};
    std::unordered_set<std::string> known;
    // The node counts are compared with the sizes of the lists later, so a node given twice must
    // not stand there twice.
    for (const std::string& line : block->Nodes)
      if (std::string text = NodeTextOf(line); known.insert(text).second) net.Nodes.push_back(std::move(text));
    if (!net.Nodes.empty()) file.Nets.push_back(std::move(net));
  }
  return file;
}

// Looks up the nodes of each first net in an index of the second file instead of comparing every
// pair of nets. It marks the nets of the caller as paired, so both files must outlive it and one
// object writes one report.
class Comparison {
 public:
  Comparison(CompareFile& first, CompareFile& second, TextFile& report)
      : first_(first), second_(second), report_(report) {
    // A node may stand in several nets of a file, hence a list of positions for each.
    for (std::size_t i = 0; i < second_.Nets.size(); ++i)
      for (const std::string& node : second_.Nets[i].Nodes) netsOfNode_[node].push_back(i);
  }

  void Write() {
    // The order matters: full matches must claim their nets before partial ones are tried, and
    // extra nets are those that neither pass has paired.
    WriteMatchedNets();
    report_.WriteLine();
    WritePartiallyMatchedNets();
    // The two calls run from left to right, so the extra nets of the first file are written before
    // those of the second.
    const int extraFirst = WriteExtraNets(first_), extraSecond = WriteExtraNets(second_);
    report_.WriteLine();
    const std::string rule = RepeatChar('-', 50);
    report_.WriteLine(rule);
    Total("Total Matched Nets          ", matched_);
    Total("Total Partially Matched Nets", partial_);
    report_.WriteLine();
    Total("Total Extra Nets in " + first_.FileName, extraFirst);
    Total("Total Extra Nets in " + second_.FileName, extraSecond);
    report_.WriteLine();
    Total("Total Nets in " + first_.FileName, int(first_.Nets.size()));
    Total("Total Nets in " + second_.FileName, int(second_.Nets.size()));
    report_.WriteLine(rule);
  }

 private:
  // The nets of the second file that share nodes with this one, in their order, and how many.
  std::map<std::size_t, std::size_t> CountCommonNodes(const CompareNet& net) const {
    // The ordered map makes the callers meet the nets in the order of the second file, which
    // decides the order of the report and which partial match is tried first.
    std::map<std::size_t, std::size_t> common;
    for (const std::string& node : net.Nodes)
      if (const auto nets = netsOfNode_.find(node); nets != netsOfNode_.end())
        for (std::size_t i : nets->second) ++common[i];
    return common;
  }

  void WriteMatchedNets() {
    for (CompareNet& a : first_.Nets)
      for (const auto& [i, common] : CountCommonNodes(a)) {
        CompareNet& b = second_.Nets[i];
        // As each node is listed once, equal counts mean equal nodes. Three nodes against four
        // with three in common is no full match.
        if (common != a.Nodes.size() || common != b.Nodes.size()) continue;
        report_.WriteLine("Matched Nets " + PadLeftTo(a.Name, 15) + " and " + b.Name);
        a.Paired = b.Paired = true;
        ++matched_;
      }
  }

  void WritePartiallyMatchedNets() {
    for (CompareNet& a : first_.Nets)
      for (const auto& [i, common] : CountCommonNodes(a)) {
        CompareNet& b = second_.Nets[i];
        // More than half of the nodes of either net must be shared. With 4 and 10 nodes, 3 in
        // common are enough, as 3 > 2; 2 are not, as neither 2 nor 5 is exceeded. The first net
        // over the limit is taken, even when a later one shares more.
        if (a.Paired || b.Paired || (common <= a.Nodes.size() / 2 && common <= b.Nodes.size() / 2)) continue;
        report_.WriteLine();
        report_.WriteLine("Partially Matched Nets " + PadLeftTo(a.Name, 20) + " and " + b.Name);
        a.Paired = b.Paired = true;
        ++partial_;
        // Called both ways round, so that each file shows what the other lacks. The heading is
        // written even when there are no such nodes.
        WriteExtraNodes(first_.FileName, a, b);
        WriteExtraNodes(second_.FileName, b, a);
      }
  }

  void WriteExtraNodes(const std::string& fileName, const CompareNet& net, const CompareNet& other) {
    constexpr int perLine = 5;
    const std::unordered_set<std::string> known(other.Nodes.begin(), other.Nodes.end());
    report_.WriteLine("Extra Nodes in " + fileName + " Net " + net.Name);
    int written = 0;
    for (const std::string& node : net.Nodes) {
      if (known.count(node)) continue;
      report_.Write(PadLeftTo(" " + node, 16));
      // Ends each full row of five. The check after the loop ends a last row that isn't full,
      // without adding an empty line after a full one.
      if (++written % perLine == 0) report_.WriteLine();
    }
    if (written % perLine) report_.WriteLine();
  }

  int WriteExtraNets(const CompareFile& file) {
    int count = 0;
    for (const CompareNet& net : file.Nets) {
      if (net.Paired) continue;
      report_.WriteLine("Extra Net " + net.Name + " In " + file.FileName);
      ++count;
    }
    return count;
  }

  void Total(const std::string& label, int number) {
    report_.WriteLine(PadRightTo(label, 40) + " = " + LongToStr(number));
  }

  CompareFile &first_, &second_;
  TextFile& report_;
  std::unordered_map<std::string, std::vector<std::size_t>> netsOfNode_;  // of the second file
  int matched_ = 0, partial_ = 0;
};

}  // namespace

bool CompareNetlistFiles(const std::string& firstFile, const std::string& secondFile, const std::string& reportFile) {
  std::string firstName = firstFile, secondName = secondFile;
  // The second file is read first, and the first one only if that went well. An empty first
  // therefore stands for either failure, and the user gets the message for one file only.
  const std::optional<NetlistFile> second = ReadNetlistToCompare(secondName);
  const std::optional<NetlistFile> first = second ? ReadNetlistToCompare(firstName) : std::nullopt;
  if (!first) return false;
  KeptNames names(netNameLength);
  // The names of both files go into one KeptNames before ListNets asks it for any.
  for (const NetlistFile* file : {&*first, &*second})
    for (const NetlistFile::NetBlock& net : file->Nets) names.Add(net.Name);
  CompareFile firstNets = ListNets(firstName, *first, names), secondNets = ListNets(secondName, *second, names);
  TextFile report(TextEncoding::Utf8);
  // When the report can't be created nothing is compared; CloseWrittenFile gives the result in
  // both cases.
  if (report.Create(reportFile)) Comparison(firstNets, secondNets, report).Write();
  return CloseWrittenFile(report);
}

}  // namespace kdx
