// bracket_lists.h: texts made of lists in brackets, one in the other, however they are laid out in lines.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

class BracketLists {
 public:
  explicit BracketLists(std::string_view text) : text_(text) {}

  int Depth() const { return depth_; }  // how many lists are open
  bool Find();                          // goes into the next list, whatever it stands in
  bool FindWithin(int depth);           // only into one that stands directly in the list of this depth
  void Leave(int depth);                // behind the list of this depth
  std::string Next();                   // the next word; empty before a bracket and at the end

 private:
  bool IsAtEnd();  // nothing but blanks is left
  std::size_t ClosingQuote() const;

  std::string_view text_;
  std::size_t at_ = 0;
  int depth_ = 0;
  bool isQuoteNext_ = false;  // the word that comes next names the quotation mark
};

}  // namespace kdx
