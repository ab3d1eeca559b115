// gerber_import_apertures.h: the apertures of a film that is read, by their D-codes.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "geometry/types.h"
#include "output/aperture_table.h"

namespace kdx {

// What a macro leaves at a flash: a pad, or areas where no pad looks like them.
struct MacroFlash {
  WorldPoint centre;  // of the pad, from the point of the flash
  Real rotation = 0;
  std::vector<std::vector<WorldPoint>> areas;
  bool hasClearAreas = false;  // among these, which are left out
};

class FilmApertures {
 public:
  // Those of a list beside the film; what the film defines itself goes before them.
  explicit FilmApertures(const std::vector<ApertureEntry>& list);

  // The texts must outlive the apertures.
  void KeepMacro(std::string_view name, std::string_view text) { macros_[name] = text; }
  // From what stands behind "AD". The program's table takes it, too, when it lacks the D-code.
  void Define(std::string_view text, bool inInches);
  void DefineBlank(std::int64_t dCode);  // its flashes show nothing

  // That of the film, else that of the table; null when there is none.
  const ApertureEntry* Find(std::int64_t dCode) const;
  const MacroFlash* FindMacroFlash(std::int64_t dCode) const;  // null for an aperture without a macro

 private:
  struct Definition {
    std::int64_t dCode;
    std::string_view shape;  // a letter, or the name of a macro
    std::vector<double> numbers;
    bool isOld;
  };
  static std::optional<Definition> Parse(std::string_view text);
  void SetShape(ApertureEntry& entry, const Definition& definition, bool inInches);

  std::map<std::string_view, std::string_view> macros_;
  std::map<std::int64_t, ApertureEntry> entries_;
  std::map<std::int64_t, MacroFlash> macroFlashes_;
};

}  // namespace kdx
