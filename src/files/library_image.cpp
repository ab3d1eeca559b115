// library_image.cpp: the header and the directory of a component library.
#include "files/library_image.h"

#include <algorithm>

#include "files/packed_fields.h"
#include "files/pattern_records.h"
#include "platform/code_page.h"

namespace kdx {
namespace {

// Finds, stores and removes patterns right in the bytes of the file, so these can be written out
// after any change. A directory entry holds a name of 12 bytes, then the count of primitives and
// the number of the record where the body starts, in two bytes each. StoreAt appends a body behind
// all others and points the entry at it. Replaced and removed bodies stay behind until no further
// start would fit, and then WithoutUnusedBodies drops them.
constexpr int nameLength = 12;
// Times 32 bytes, this lets the last body start at byte 2,097,088.
constexpr int highestBodyStart = 65534;  // 65535 marks a free entry
constexpr int mostPrimitives = 65535;

}  // namespace

// Room for the header and 2000 entries, 64,032 bytes, all zero and so all free. capacity_ is
// declared before bytes_ and therefore already set here.
LibraryImage::LibraryImage() : bytes_(size_t(capacity_ + 1) * libraryRecordSize, '\0') {
  PutText(bytes_, 0, 16, "MARLIX PCBLIB 22");
}

std::optional<LibraryImage> LibraryImage::Parse(std::string bytes) {
  const std::string_view signature = std::string_view(bytes).substr(0, 16);
  LibraryImage image;
  if (signature == "MARLIX PCBLIB 20" || signature == "MARLIX PCBLIB 21")
    image.capacity_ = 500;
  else if (signature != "MARLIX PCBLIB 22")
    return std::nullopt;
  // The signature is a view into these bytes, so they are moved only after it has been compared.
  image.bytes_ = std::move(bytes);
  return image;
}

int LibraryImage::BodyStartOf(int entry) const { return NumberAt(bytes_, OffsetOf(entry) + 14); }

bool LibraryImage::IsUsed(int entry) const {
  // The range is checked first, so any number may be asked for, 0 included.
  const int start = entry >= 1 && entry <= capacity_ ? BodyStartOf(entry) : 0;
  return start != 0 && start <= highestBodyStart;
}

std::string LibraryImage::NameOf(int entry) const { return TextAt(bytes_, OffsetOf(entry), nameLength); }
int LibraryImage::PrimitiveCountOf(int entry) const { return NumberAt(bytes_, OffsetOf(entry) + 12); }

std::string_view LibraryImage::BodyOf(int entry) const {
  const size_t start = size_t(BodyStartOf(entry)) * libraryRecordSize;
  // A start behind the end of the file gives an empty body. The view holds only until the bytes
  // change.
  return std::string_view(bytes_).substr(std::min(start, bytes_.size()));
}

int LibraryImage::Find(std::string_view name) const {
  // Names are compared as they are stored, in encoded bytes; one of more than 12 bytes can't be in
  // the directory.
  const std::string wanted = EncodeText(name), capitals = UpperCase(wanted), textCapitals = UpperCase(name);
  if (wanted.size() > nameLength) return 0;
  int alike = 0;
  for (int entry = 1; entry <= capacity_; ++entry) {
    if (!IsUsed(entry)) continue;
    std::string_view stored = std::string_view(bytes_).substr(OffsetOf(entry), nameLength);
    stored = stored.substr(0, stored.find('\0'));
    // An exact match wins wherever it stands. With "res" in entry 3 and "RES" in entry 7, "RES"
    // finds 7 and "Res" finds 3.
    if (stored == wanted) return entry;
    // The second byte of a Chinese character may look like a letter: only the texts tell.
    if (!alike && stored.size() == wanted.size() && UpperCase(stored) == capitals &&
        UpperCase(NameOf(entry)) == textCapitals)
      alike = entry;
  }
  return alike;
}

int LibraryImage::FindFree() const {
  for (int entry = 1; entry <= capacity_; ++entry)
    if (!IsUsed(entry)) return entry;
  return 0;
}

// A file that was cut off may end before its directory does.
size_t LibraryImage::NextBodyStart() const {
  // Rounds up to a whole record: 64,032 bytes give 2001, one byte more gives 2002.
  return std::max((bytes_.size() + libraryRecordSize - 1) / libraryRecordSize, size_t(capacity_) + 1);
}

LibraryImage LibraryImage::WithoutUnusedBodies(int dropped) const {
  LibraryImage compact = *this;
  compact.bytes_.resize(size_t(capacity_ + 1) * libraryRecordSize);
  for (int entry = 1; entry <= capacity_; ++entry) {
    // The dropped entry keeps its old start in the copy; StoreAt gives it a new one straight away.
    if (!IsUsed(entry) || entry == dropped) continue;
    const size_t start = compact.NextBodyStart();
    if (start > highestBodyStart) return *this;  // bodies lay on one another
    compact.bytes_.resize(start * libraryRecordSize);
    const std::string_view body = BodyOf(entry);
    // BodyOf runs to the end of the file, so the body's own size has to be worked out from its
    // primitives.
    compact.bytes_ += body.substr(0, PatternSize(body, PrimitiveCountOf(entry)));
    PutWord(compact.bytes_, OffsetOf(entry) + 14, static_cast<int>(start));
  }
  return compact;
}

bool LibraryImage::Store(std::string_view name, int primitiveCount, std::string_view body) {
  const int entry = Find(CutText(name, nameLength));
  return StoreAt(entry ? entry : FindFree(), name, primitiveCount, body);
}

bool LibraryImage::Add(std::string_view name, int primitiveCount, std::string_view body) {
  return StoreAt(FindFree(), name, primitiveCount, body);
}

// The body must not be a view into this library, as the resize below may move the bytes.
bool LibraryImage::StoreAt(int entry, std::string_view name, int primitiveCount, std::string_view body) {
  if (!entry || primitiveCount > mostPrimitives) return false;
  if (NextBodyStart() > highestBodyStart) {
    LibraryImage compact = WithoutUnusedBodies(entry);
    // Up to here nothing has changed, so a refusal leaves the library as it was.
    if (compact.NextBodyStart() > highestBodyStart) return false;
    *this = std::move(compact);
  }
  const size_t start = NextBodyStart();
  bytes_.resize(start * libraryRecordSize);
  bytes_ += body;
  Rename(entry, name);
  PutWord(bytes_, OffsetOf(entry) + 12, primitiveCount);
  PutWord(bytes_, OffsetOf(entry) + 14, static_cast<int>(start));
  return true;
}

// Clears the entry, and a start of 0 makes it free; the body stays where it is.
void LibraryImage::Remove(int entry) { bytes_.replace(OffsetOf(entry), libraryRecordSize, libraryRecordSize, '\0'); }

void LibraryImage::Rename(int entry, std::string_view name) {
  // Cleared first, so that nothing of a longer old name is left behind a shorter one.
  bytes_.replace(OffsetOf(entry), nameLength, nameLength, '\0');
  PutText(bytes_, OffsetOf(entry), nameLength, name);
}

}  // namespace kdx
