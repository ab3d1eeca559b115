// text_file.h: text files: fast reading and writing of lines and numbers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.h"

namespace kdx {

enum class TextEncoding {
  CodePage936,     // boards, libraries, exchange
  CodePageOrUtf8,  // netlists, which today's programs write in UTF-8: what the bytes say, and written as the first
  Utf8,            // reports, logs, settings
};

// A failure leaves its code in the I/O result (io_result.h). Until it is taken, reads give 0 or an empty text, though
// they pass over what they would have read, so that whoever reads up to the end gets there; writes are dropped, and a
// file with a dropped write never replaces its target.
class TextFile {
 public:
  explicit TextFile(TextEncoding encoding = TextEncoding::CodePage936) : encoding_(encoding) {}

  bool OpenForReading(const std::string& path);
  bool Create(const std::string& path,
              Replacement* replacement = nullptr);  // the target changes when `Close` has succeeded
  bool OpenForAppending(const std::string& path, std::string_view beginning = {});  // for logs, see FileWriter
  bool Close();                                                                     // whether everything was written
  void Discard();                                                                   // gives up a file being written

  // --- Reading. Lines end with LF, CR LF or, in a file without LF, CR; the file at its end or at a character 26.
  bool AtEnd() const { return position_ >= text_.size(); }
  bool AtLineEnd() const;        // also at the end of the file
  std::string ReadLine();        // the rest of the line
  std::string_view ReadBytes();  // the same, not decoded; valid until the file is closed
  void SkipLine();
  std::vector<std::string> ReadLines();  // all that are left
  bool IsLastLineWhole() const {
    return text_.ends_with('\n') || text_.ends_with('\r');
  }                      // else it may have been cut off
  char ReadCharacter();  // one byte, 0 at the end
  char PeekCharacter() const { return AtEnd() ? '\0' : text_[position_]; }
  // Numbers skip blanks and line ends before them and end at the next one. At the end of the file
  // they are 0; a word that is no number, or beyond 32 bits, sets IoBadNumber.
  int32_t ReadInteger();
  double ReadReal();
  void Rewind() { position_ = 0; }
  size_t Position() const { return position_; }   // bytes, for progress
  std::string NameLineAt(size_t position) const;  // the file and the line, for messages
  size_t Size() const { return text_.size(); }

  // --- Writing. Lines end with CR LF.
  void Write(std::string_view piece);
  void WriteLine(std::string_view line = {});

 private:
  std::string_view Word();
  void SetBadNumber(std::string_view word);

  TextEncoding encoding_;
  bool readsUtf8_ = false;
  std::string path_, text_;  // of the file being read
  size_t position_ = 0;
  FileWriter writer_;
};

// 23 characters: a blank or "-", one digit, ".", 14 digits, "E", a sign and four digits.
std::string ScientificText(double value);
// Fixed-point, with blanks in front up to `width` characters.
std::string FixedText(double value, int width, int decimals);

}  // namespace kdx
