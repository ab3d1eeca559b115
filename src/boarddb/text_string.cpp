// text_string.cpp: the accessors of texts.
#include "boarddb/text_string.h"

#include "boarddb/copies.h"
#include "common/strings.h"

namespace kdx {

// Null strings reach TextOf as a null pointer on reading and are left alone on writing.
const std::string& GetStringText(const TextString* string) { return TextOf(string ? &string->Text : nullptr); }

void SetStringText(TextString* string, std::string_view text) {
  if (string) string->Text = CutText(text, 254);
}

}  // namespace kdx
