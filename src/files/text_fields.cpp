// text_fields.cpp: values as texts and back.
#include "files/text_fields.h"

#include "platform/code_page.h"
#include "platform/io_result.h"

namespace kdx {

void FieldWriter::EndLine() {
  file_.WriteLine(line_);
  line_.clear();
}

void FieldWriter::Text(std::string_view text) {
  line_ = text;
  EndLine();
}

// A complete file ends with a line of its own, so whoever reads a value up to the end reads a file that was cut off.
int FieldReader::Integer() {
  const int value = file_.ReadInteger();
  if (file_.AtEnd()) ended_ = true;
  return ended_ ? 0 : value;
}

double FieldReader::Real() {
  const double value = file_.ReadReal();
  if (file_.AtEnd()) ended_ = true;
  return ended_ ? 0 : value;
}

std::string FieldReader::Text(size_t length) {
  std::string text = file_.ReadLine();
  if (file_.AtEnd()) ended_ = true;
  if (ended_) return {};
  if (text.size() > length) text.resize(CutText(text, length).size());
  return text;
}

bool FieldReader::Complete() const { return !ended_ && !PendingIoResult(); }

}  // namespace kdx
