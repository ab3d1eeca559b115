// stroke_text.cpp: reads the stroke fonts and lays out texts with them.
#include "geometry/stroke_text.h"

#include <algorithm>
#include <array>
#include <vector>

#include "geometry/angles.h"
#include "platform/resources.h"

namespace kdx {

namespace {

// Turns text into lines. LoadFont reads a font into glyphs made of strokes; SelectStrokeFont loads
// all fonts on its first call and keeps them for later ones. DrawStrokeText walks through the
// text, scales and places the strokes and hands each line to its callback. MeasureStrokeText runs
// the same drawing with a callback that gathers a box, so both share one layout.
struct Stroke {
  int X, Y;   // font units, from the start of the baseline
  bool draw;  // a line from the point before; else the pen only moves there
};

struct Glyph {
  std::vector<Stroke> strokes;
  int width = 0;
};

struct StrokeFont {
  double unitsPerHeight;
  double spacing;
  std::array<Glyph, 256> glyphs;
};

StrokeFont LoadFont(const char* name, double unitsPerHeight, double spacing) {
  StrokeFont font{unitsPerHeight, spacing, {}};
  const std::string_view data = FindResource(name).value_or("");
  // Beyond the end all bytes read as 0, which also ends a glyph, so a font that is absent or cut
  // short gives empty glyphs.
  const auto byte = [&](std::size_t at) { return at < data.size() ? static_cast<unsigned char>(data[at]) : 0; };
  // Seven bits with a sign: 0x3F is 63 and 0x7F is -1. The eighth is a flag and is dropped here.
  const auto coordinate = [](int code) { return (code & 0x40) ? (code & 0x7F) - 0x80 : code & 0x7F; };
  const int count = byte(0x81) | byte(0x82) << 8, first = byte(0x84);
  // Two bytes of offset for each glyph, then one byte of width for each, then the strokes, from
  // whose start the offsets count.
  const std::size_t offsets = 0x90, widths = offsets + 2 * count, strokes = widths + count;
  for (int i = 0; i < count && first + i < 256; ++i) {
    Glyph& glyph = font.glyphs[first + i];
    glyph.width = byte(widths + i);
    for (std::size_t at = strokes + (byte(offsets + 2 * i) | byte(offsets + 2 * i + 1) << 8);; at += 2) {
      const int x = byte(at), y = byte(at + 1);
      // A pair without either flag ends the glyph. The flag of y asks for a line; that of x alone
      // moves the pen.
      if (!((x | y) & 0x80)) break;
      glyph.strokes.push_back({coordinate(x), coordinate(y), (y & 0x80) != 0});
    }
  }
  for (Glyph& glyph : font.glyphs)  // a blank, and codes that the font lacks
    if (glyph.strokes.empty()) glyph.width = font.glyphs['E'].width;
  return font;
}

// The length of the character that a text begins with.
std::size_t CharacterLength(std::string_view text) {
  // Starts at 1, so that even a stray continuation byte is consumed and the loop over a text comes
  // to its end.
  std::size_t length = 1;
  while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
  return length;
}

// The fonts have the shapes of ASCII, and a frame for all others.
unsigned char GlyphCode(std::string_view character) {
  constexpr unsigned char frame = 0x7F;
  if (character == "\u00B5" || character == "\u03BC") return 'u';  // the micro sign and the letter mu
  // Compared as unsigned, so the first byte of a longer character, such as 0xC3, is held to the
  // frame. The character must not be empty.
  return std::min<unsigned char>(character[0], frame);
}

const StrokeFont& SelectStrokeFont(int number) {
  static const StrokeFont fonts[] = {LoadFont("fonts/default.fnt", 6.00194, 1),
                                     LoadFont("fonts/sans.fnt", 21.0045, 1.1),
                                     LoadFont("fonts/serif.fnt", 21.0045, 0.9)};
  return fonts[number == 2 || number == 3 ? number - 1 : 0];
}

}  // namespace

void DrawStrokeText(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                    bool mirrored, int fontNumber, StrokeLine line) {
  const StrokeFont& font = SelectStrokeFont(fontNumber);
  const double scale = height / font.unitsPerHeight;
  const auto place = [&](std::int64_t textX, std::int64_t textY) {
    const WorldPoint turned = MirrorThenRotatePoint(ToLength(textX), ToLength(textY), rotation, mirrored);
    // Shifted after turning, so that (x, y) is the point the text turns about.
    return WorldPoint{ToLength(std::int64_t{turned.X} + x), ToLength(std::int64_t{turned.Y} + y)};
  };
  std::int64_t pen = 0;
  for (; !text.empty(); text.remove_prefix(CharacterLength(text))) {
    const Glyph& glyph = font.glyphs[GlyphCode(text.substr(0, CharacterLength(text)))];
    WorldPoint from;
    for (const Stroke& stroke : glyph.strokes) {
      const WorldPoint to = place(pen + ToLength(scale * stroke.X), ToLength(scale * stroke.Y));
      if (stroke.draw) line(from.X, from.Y, to.X, to.Y, lineWidth);
      from = to;
    }
    pen += ToLength(scale * font.spacing * glyph.width);
  }
}

WorldBox MeasureStrokeText(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                           bool mirrored, int font) {
  bool found = false;
  WorldBox box = {x, y, x, y};
  const auto extend = [&](Length px, Length py) {
    const WorldBox point{px, py, px, py};
    // The first point replaces the box, so (x, y) itself need not lie in the result.
    box = found ? UnionBox(box, point) : point;
    found = true;
  };
  DrawStrokeText(text, x, y, height, lineWidth, rotation, mirrored, font,
                 [&](Length x1, Length y1, Length x2, Length y2, Length) {
                   extend(x1, y1);
                   extend(x2, y2);
                 });
  // A text without lines gives just the point (x, y). The division is whole: a width of 7 counts
  // as 6.
  return found ? GrowBox(box, std::int64_t{lineWidth} / 2 * 2) : box;
}

Length StringStrokeWidth(Length height) {
  const Length tenth = ToLength(height * 0.1);
  if (tenth <= 3 * unitsPerMil) return 6 * unitsPerMil;
  // Rises from 6 to 8 mil and meets its neighbours at both ends: a height of 45 mil has a tenth of
  // 4.5 and gets 1.5 * 2 / 3 + 6 = 7.
  if (tenth < 6 * unitsPerMil) return ToLength((tenth - 3 * unitsPerMil) * 2 / 3.0) + 6 * unitsPerMil;
  return std::max(tenth, 8 * unitsPerMil);
}

}  // namespace kdx
