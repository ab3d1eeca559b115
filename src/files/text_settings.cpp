// text_settings.cpp: the lines of the section, written and read along the same walk.
#include "files/text_settings.h"

#include <utility>

#include "boarddb/settings.h"
#include "files/settings_walk.h"
#include "files/text_fields.h"

namespace kdx {
namespace {

// Both walk the same lines: `Line` has blanks between its values, `Spaced` and `Entries` one behind each.
class SettingsWriter {
 public:
  explicit SettingsWriter(TextFile& file) : fields_(file) {}

  template <typename... Values>
  void Line(const Values&... values) {
    fields_.Line(Form(values)...);
  }

  template <typename... Values>
  void Spaced(const Values&... values) {
    (fields_.Spaced(Form(values)), ...);
    fields_.EndLine();
  }

  template <typename Table>
  void Entries(const Table& table, size_t first, size_t last) {
    for (size_t i = first; i <= last; ++i) fields_.Spaced(Form(table[i]));
    fields_.EndLine();
  }

  // Pens count from 1 to 8, and element 0 of the table isn't written. The reader expects speed
  // before thickness for each pen, so a change of this order has to be made in both classes.
  void Pens(const PlotterSettings& settings) {
    for (int pen = 1; pen <= 8; ++pen) {
      fields_.Spaced(settings.PlotterPens[pen].PenSpeed);
      fields_.Spaced(settings.PlotterPens[pen].PenThickness);
    }
    fields_.EndLine();
  }

  // The writer doesn't need the limit, but takes it so that one call in the walk fits both
  // classes.
  void Text(const std::string& text, size_t) { fields_.Text(text); }
  void RouterFiles(const RouterSettings& settings) {
    fields_.Text(settings.LogFileName);
    fields_.Text(settings.ResultsFileName);
  }

  // Red is the lowest byte: 0x00FF8001 becomes "1 128 255". Bits above the lowest 24 are not kept.
  void Colour(std::int32_t colour) { Line(colour & 255, colour >> 8 & 255, colour >> 16 & 255); }

 private:
  static FloatingReal Form(const Floating& real) { return {real.value}; }
  static int Form(const TwoFlags& flags) { return flags.Value(); }
  // A plain double keeps just three decimals in the file, so a setting that needs more must be a
  // Floating.
  static FixedReal Form(double real) { return {real, 5}; }
  template <typename Integer>
  requires std::is_integral_v<Integer>
  static Integer Form(Integer value) { return value; }

  FieldWriter fields_;
};

class SettingsReader {
 public:
  explicit SettingsReader(TextFile& file) : fields_(file) {}

  // A named parameter is an lvalue, so Read can also bind to temporaries that the walk hands over.
  // The fold reads strictly from left to right.
  template <typename... Values>
  void Line(Values&&... values) {
    (Read(values), ...);
    // Drops whatever else stands on the line, so that the next call begins on a new one.
    fields_.SkipLine();
  }

  template <typename... Values>
  void Spaced(Values&... values) {
    Line(values...);
  }

  template <typename Table>
  void Entries(Table& table, size_t first, size_t last) {
    for (size_t i = first; i <= last; ++i) Read(table[i]);
    fields_.SkipLine();
  }

  void Pens(PlotterSettings& settings) {
    for (int pen = 1; pen <= 8; ++pen) {
      Read(settings.PlotterPens[pen].PenSpeed);
      Read(settings.PlotterPens[pen].PenThickness);
    }
    fields_.SkipLine();
  }

  void Text(std::string& text, size_t length) { Store(text, fields_.Text(length)); }
  void RouterFiles(RouterSettings& settings) {
    Text(settings.LogFileName, settingsNameLength);
    Text(settings.ResultsFileName, settingsNameLength);
  }

  void Colour(std::int32_t& colour) {
    // Each part is narrowed to a byte on the way in, so 256 would become 0.
    std::uint8_t red = 0, green = 0, blue = 0;
    Line(red, green, blue);
    // Stored only after all three parts were read: a line that breaks off leaves the old colour
    // whole, not half replaced.
    Store(colour, red | green << 8 | blue << 16);
  }

 private:
  // What was there before stays when the file has no more values.
  template <typename Value, typename Read>
  void Store(Value& value, Read&& read) {
    // The argument was read before this call, so Complete already tells about that very value.
    if (fields_.Complete()) value = static_cast<Value>(std::forward<Read>(read));
  }

  void Read(double& value) { Store(value, fields_.Real()); }
  void Read(Floating& real) { Store(real.value, fields_.Real()); }
  void Read(TwoFlags& flags) {
    if (const int value = fields_.Integer(); fields_.Complete()) flags.Set(value);
  }
  // Wins over the template for bool and looks at the low byte alone: 256 reads as false, 257 as
  // true.
  void Read(bool& value) { Store(value, fields_.Flag()); }
  template <typename Integer>
  requires std::is_integral_v<Integer>
  void Read(Integer& value) { Store(value, fields_.Integer()); }

  FieldReader fields_;
};

}  // namespace

void WriteTextOptions(TextFile& file) {
  file.WriteLine("OPTIONS");
  SettingsWriter writer(file);
  WalkSettings(writer, GetSettingsBlocks());
}

void ReadTextOptions(TextFile& file) {
  SettingsReader reader(file);
  WalkSettings(reader, GetSettingsBlocks());
}

}  // namespace kdx
