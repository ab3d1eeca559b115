// bracket_lists.cpp: words may stand in quotation marks, whole or in parts.
#include "shaperouter/bracket_lists.h"

#include "common/progress.h"

namespace kdx {

namespace {

// Reads nested lists in one pass forwards: at_ is the place in the text, and depth_ counts the
// open brackets. Find and FindWithin step into a list, Next takes its words, and Leave goes on
// behind it.
bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

}  // namespace

bool BracketLists::IsAtEnd() {
  for (; at_ < text_.size() && IsBlank(text_[at_]); ++at_)
    if (text_[at_] == '\n') StepProgress();
  return at_ >= text_.size();
}

bool BracketLists::Find() {
  while (!IsAtEnd()) {
    if (text_[at_] == '(') {
      ++at_;
      ++depth_;
      return true;
    }
    if (text_[at_] == ')') {
      ++at_;
      // A closing bracket too many leaves the depth at 0.
      if (depth_ > 0) --depth_;
    } else {
      Next();
    }
  }
  return false;
}

bool BracketLists::FindWithin(int depth) {
  // Closes what an earlier call left open further in. The bracket that ends the list itself is not
  // passed, so asking again still gives false.
  Leave(depth + 1);
  while (!IsAtEnd() && text_[at_] != ')') {
    if (text_[at_] == '(') return Find();
    Next();
  }
  return false;
}

// Leave(2) at depth 3 passes two closing brackets and ends at depth 1.
void BracketLists::Leave(int depth) {
  while (depth_ >= depth && !IsAtEnd()) {
    if (text_[at_] == '(' || text_[at_] == ')')
      depth_ += text_[at_++] == '(' ? 1 : -1;
    else
      Next();
  }
}

// On the same line; a mark without one is a character like any other.
std::size_t BracketLists::ClosingQuote() const {
  const std::size_t end = text_.find_first_of("\"\n", at_ + 1);
  return end == text_.npos || text_[end] == '\n' ? text_.npos : end;
}

std::string BracketLists::Next() {
  std::string word;
  if (IsAtEnd()) return word;
  const bool isPlain = std::exchange(isQuoteNext_, false);
  while (at_ < text_.size() && !IsBlank(text_[at_]) && text_[at_] != '(' && text_[at_] != ')') {
    // A mark opens a quotation only at the start of a word or after a hyphen: U1-"A 3" becomes the
    // one word U1-A 3.
    const bool isQuote = text_[at_] == '"' && !isPlain && (word.empty() || word.back() == '-');
    if (const std::size_t end = isQuote ? ClosingQuote() : text_.npos; end != text_.npos) {
      word += text_.substr(at_ + 1, end - at_ - 1);
      at_ = end + 1;
    } else {
      word += text_[at_++];
    }
  }
  isQuoteNext_ = word == "string_quote";
  return word;
}

}  // namespace kdx
