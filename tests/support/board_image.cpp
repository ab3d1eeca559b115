// board_image.cpp: everything that a board holds, as text.
#include "support/board_image.h"

#include <concepts>
#include <iomanip>
#include <sstream>

#include "boarddb/fields.h"
#include "boarddb/primitive.h"
#include "boarddb/walks.h"

using namespace kdx;

namespace {

// "X1" of "… [with auto member = &kdx::Track::X1; …]".
std::string LastName(std::string_view function, std::string_view start) {
  // `start` must occur in the text, because the result of find is used unchecked.
  function.remove_prefix(function.find(start) + start.size());
  function = function.substr(0, function.find_first_of(";,]"));
  // Without a colon rfind gives npos, and adding 1 wraps it to 0, so an unqualified name stays
  // whole.
  return std::string(function.substr(function.rfind(':') + 1));
}

// The argument serves only to deduce `member`. The name is cut out once for each field and then
// kept.
template <auto member, FieldRole role, Length least, Length most>
std::string NameOf(Field<member, role, least, most>) {
  static const std::string name = LastName(__PRETTY_FUNCTION__, "member = ");
  return name;
}

template <typename T>
std::string NameOf() {
  static const std::string name = LastName(__PRETTY_FUNCTION__, "T = ");
  return name;
}

// Turns one record into a line of text. VisitRecord calls it with the record's own type, and the
// fields to write follow from that type at compile time.
class Writer {
 public:
  // Seventeen significant digits tell any two different doubles apart, so a tiny change in an
  // angle still shows up in a comparison.
  explicit Writer(const LinkText& link) : link_(link) { out_ << std::setprecision(17); }

  template <typename T>
  void operator()(const T& record) {
    out_ << NameOf<T>();
    ForEachField<T>([&](auto field) {
      // Fields with the role Own are left out at compile time, so no Put has to exist for their
      // types.
      if constexpr (field.role != FieldRole::Own) {
        out_ << ' ' << NameOf(field) << '=';
        if constexpr (std::is_same_v<decltype(field), FieldRoles::Value<&PrimitiveHeader::Status>>)
          Put(field(record) & (SelectedFlag | ErrorMarkFlag));  // the others are marks of sweeps
        else
          Put(field(record));
      }
    });
    if constexpr (std::is_same_v<T, Polygon>) PutVertices(record);
  }
  std::string Text() const { return out_.str(); }

 private:
  // The plus promotes small integers, so that a field of one byte is written as a number and not
  // as a character.
  void Put(const auto& value) { out_ << +value; }
  // The quotes make empty strings and spaces at the ends visible.
  void Put(const std::string& value) { out_ << '\'' << value << '\''; }
  // Takes pointers to records away from the general Put, which would write the bare address. Null
  // goes to the link function as well, and both link functions below turn it into an empty text.
  template <std::derived_from<Record> T>
  void Put(T* record) {
    out_ << link_(record);
  }
  void PutVertices(const Polygon& polygon) {
    // LastVertex is an index and not a count: with LastVertex 4, five vertices are written.
    for (int i = 0; i <= polygon.LastVertex; ++i) {
      out_ << " (" << polygon.Vertices[i].X << ',' << polygon.Vertices[i].Y << ')';
      // A corner's arc is written in full right behind its vertex, through the same operator that
      // writes whole records.
      if (polygon.CornerArcs[i]) (*this)(*polygon.CornerArcs[i]);
    }
  }

  std::ostringstream out_;
  // Only a reference, so the link function must outlive the writer.
  const LinkText& link_;
};

}  // namespace

// The record is dereferenced at once and must not be null.
std::string DescribeRecord(const Record* record, const LinkText& link) {
  Writer writer(link);
  VisitRecord(*record, writer);
  return writer.Text();
}

// Links are written as addresses, so two images can only match while the same records stay in the
// same places in memory, as before and after a change on one board.
BoardImage TakeBoardImage() {
  BoardImage image;
  const LinkText address = [](const Record* record) {
    return record ? std::to_string(reinterpret_cast<std::uintptr_t>(record)) : std::string();
  };
  // Shared with `take` by reference: each walk sets it first, and a stale value would report
  // records in the wrong list.
  std::string place;
  const auto take = [&](Record* record) {
    const std::string text = place + DescribeRecord(record, address);
    // A record that turns up again keeps its first text and gets a remark, so a double entry shows
    // as a difference.
    const bool twice = !image.emplace(record, text).second;
    if (twice) image[record] += " in two lists";
  };
  for (int layer = 1; layer <= layerCount; ++layer) {
    place = "on layer " + std::to_string(layer) + ':';
    ForEachTrackOnLayer(take, layer);
    ForEachPadOnLayer(take, layer);
    ForEachArcOnLayer(take, layer);
    ForEachFillOnLayer(take, layer);
    ForEachStringOnLayer(take, layer);
    ForEachPolygonOnLayer(take, layer);
  }
  place = "on the board:";
  ForEachVia(take);
  ForEachComponent([&](Component* component) {
    // Set anew for each component, because the one before left its own name here.
    place = "on the board:";
    take(component);
    place = "in component " + address(component) + ':';
    for (TextString* text : {component->Designator, component->Comment})
      if (text) take(text);
    ForEachComponentPrimitive(component, take);
  });
  ForEachNet([&](Net* net) {
    place = "on the board:";
    take(net);
    place = "in net " + address(net) + ':';
    ForEachNodeInList(take, net->Nodes);
    ForEachConnectionInList(take, net->Connections);
    // A record that no walk above has met gets an entry here that holds nothing but the net.
    // Copper that hangs on a net without lying in a list of the board is thus noticed, too.
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* copper) { image[copper] += " of net " + address(net); });
  });
  // Tracks and vias of the board must also be found where they lie.
  for (auto& [record, text] : image) {
    if (record->Kind != RecordKind::Track && record->Kind != RecordKind::Via) continue;
    if (static_cast<const PrimitiveHeader*>(record)->Owner) continue;
    bool found = false;
    // The hits are gathered with |=, so a later neighbour doesn't wipe out an earlier find.
    const auto look = [&found, record = record](const Record* near) { found |= near == record; };
    const auto search = [&](Length x, Length y, int layer) {
      // The box is a single point on the record, taken from its present coordinates. A record that
      // was moved without being filed again is then missed.
      CurrentBoard->Pools.Boxes.Search(record->Kind, layer, {x, y, x, y}, look);
    };
    if (record->Kind == RecordKind::Track) {
      const auto& track = static_cast<const Track&>(*record);
      search(track.X1, track.Y1, track.Layer);
    } else {
      const auto& via = static_cast<const Via&>(*record);
      // Vias are looked up under layer 0, tracks under their own layer.
      search(via.X, via.Y, 0);
    }
    if (!found) text += " in the wrong bucket";
  }
  return image;
}

std::string CompareBoards(const BoardImage& expected, const BoardImage& found) {
  std::string report;
  int lines = 0;
  const auto add = [&](const std::string& line) {
    // Six differences are written and the rest only counted. One that shows both texts takes two
    // lines.
    if (++lines <= 6) report += line + '\n';
  };
  for (const auto& [record, text] : expected) {
    const auto other = found.find(record);
    if (other == found.end())
      add("missing: " + text);
    else if (other->second != text)
      add("expected: " + text + "\n   found: " + other->second);
  }
  // The loop above goes through `expected` only, so records that are new in `found` need a pass of
  // their own.
  for (const auto& [record, text] : found)
    if (!expected.contains(record)) add("too much: " + text);
  return report;
}

// Goes over the board twice: first it numbers the records that others may link to, then it writes
// them. A single pass couldn't name a record that comes later in the lists.
std::string DescribeBoardInOrder() {
  std::map<const Record*, std::string> names;
  const auto name = [&names](const char* kind) {
    // Each call of `name` makes a counter of its own, so the numbers start at 1 for each kind:
    // "net 1", "net 2", "node 1".
    return [&names, kind, number = 0](Record* record) mutable { names[record] = kind + std::to_string(++number); };
  };
  ForEachComponent(name("component "));
  ForEachNet(name("net "));
  ForEachPolygon(name("polygon "));
  ForEachNode(name("node "));
  ForEachConnection(name("connection "));
  ForEachPad(name("pad "));
  ForEachOwnedPad(name("member pad "));
  const LinkText link = [&](const Record* record) {
    const auto found = names.find(record);
    // Null and records of kinds without a number, such as tracks, come out empty.
    return found == names.end() ? std::string() : found->second;
  };
  std::string text;
  const auto put = [&](Record* record) { text += DescribeRecord(record, link) + '\n'; };
  ForEachComponent([&](Component* component) {
    put(component);
    for (TextString* string : {component->Designator, component->Comment})
      if (string) put(string);
    ForEachComponentPrimitive(component, put);
  });
  ForEachPolygon(put);
  ForEachString(put);
  ForEachTrack(put);
  ForEachFill(put);
  ForEachArc(put);
  ForEachVia(put);
  ForEachPad(put);
  ForEachNet([&](Net* net) {
    put(net);
    ForEachNodeInList(put, net->Nodes);
    ForEachConnectionInList(put, net->Connections);
  });
  return text;
}
