// legal_codes.cpp: the ranges of the codes, and the table of those that were replaced.
#include "files/legal_codes.h"

#include <unordered_map>
#include <vector>

namespace kdx {
namespace {

struct Replacement {
  CodeField field;
  int code;
};

// Codes are read before their record exists, so replacements wait here until KeepReplacedCodes
// names it.
std::vector<Replacement> unclaimed;
// Keyed by address, so entries have to be forgotten before other records can take over these
// addresses.
std::unordered_map<const Record*, std::vector<Replacement>> replaced;

struct Range {
  // Both ends belong to the range.
  int first, last, otherwise;
};

Range RangeOf(CodeField field) {
  switch (field) {
    case CodeField::Layer: return {1, layerCount, LastMechanicalLayer};
    case CodeField::DrillPair: return {0, 8, 0};
    case CodeField::PlaneConnection: return {0, 12, 0};
    case CodeField::Font: return {1, 3, 1};
    default: return {RoundShape, OctagonalShape, RoundShape};
  }
}

}  // namespace

int LegalCode(CodeField field, int code) {
  const Range range = RangeOf(field);
  if (code >= range.first && code <= range.last) return code;
  // This relies on the three shape fields standing last in CodeField. For other fields ProxyShape
  // has no special meaning: font 7, for instance, is remembered and becomes 1.
  if (field >= CodeField::TopShape && code == ProxyShape) return code;
  unclaimed.push_back({field, code});
  return range.otherwise;
}

void KeepReplacedCodes(const Record* record) {
  if (unclaimed.empty()) return;
  // For null the codes are dropped all the same, else the next record would inherit them. An
  // earlier entry of the same record is replaced.
  if (record) replaced[record] = unclaimed;
  unclaimed.clear();
}

bool HasReplacedCodes(const Record* record) { return !replaced.empty() && replaced.contains(record); }

std::optional<int> ReplacedCode(const Record* record, CodeField field) {
  const auto entry = replaced.find(record);
  if (entry == replaced.end()) return std::nullopt;
  // If a field was replaced twice, the first code is the answer.
  for (const Replacement& replacement : entry->second)
    if (replacement.field == field) return replacement.code;
  return std::nullopt;
}

void ForgetReplacedCodes() {
  unclaimed.clear();
  replaced.clear();
}

int LegalTopology(int code) { return code >= XBiasTopology && code <= ManualTopology ? code : ShortestTopology; }
int LegalPriority(int code) { return code >= 0 && code <= 4 ? code : 2; }
int LegalPlaneLayer(int layer) { return IsPlaneLayer(layer) ? layer : MultiLayer; }

}  // namespace kdx
