// do_command_texts.cpp: each command in the language of the outside router.
#include <cmath>
#include <initializer_list>
#include <string_view>
#include <unordered_map>

#include "common/strings.h"
#include "shaperouter/design_names.h"
#include "shaperouter/do_commands.h"

namespace kdx {

namespace {

// Halves go away from zero.
std::string FormatDoReal(double value) { return FormatFixed(std::round(value * 1e6) / 1e6, 6); }

// The options of a command by their places, from 1: F is a flag, I a whole number, N the same as text, R a real number
// as text, T a text.
class Words {
 public:
  // Keeps a reference to the options and no copy, so the command has to outlive this object.
  explicit Words(const DoCommandItem& command) : options_(command.Options) {}

  int Count() const { return int(options_.size()); }
  // Places are not checked against the count: option n has to exist, as the Options string of the
  // command's kind lays down.
  bool F(int n) const { return options_[n - 1].Number != 0; }
  // Halves go away from zero, so 2.5 becomes 3.
  int I(int n) const { return int(std::lround(options_[n - 1].Number)); }
  std::string N(int n) const { return LongToStr(I(n)); }
  std::string R(int n) const { return FormatDoReal(options_[n - 1].Number); }
  double Value(int n) const { return options_[n - 1].Number; }
  const std::string& T(int n) const { return options_[n - 1].Text; }
  // Choices count from 0. A number outside the list gives an empty word, which callers use to
  // leave out a clause or to take another way.
  std::string Choice(int n, std::initializer_list<const char*> words) const {
    return I(n) >= 0 && I(n) < int(words.size()) ? words.begin()[I(n)] : "";
  }
  // A word that ends in a blank is followed by the name of option `name`.
  std::string Named(int n, std::initializer_list<const char*> words, int name) const {
    // With "net " chosen the name is added, while a word such as "selected" leaves the name option
    // unused.
    const std::string word = Choice(n, words);
    return word.ends_with(' ') ? word + T(name) : word;
  }
  // A clause that its flag switches on.
  std::string When(int flag, const std::string& text) const { return F(flag) ? text : std::string(); }
  std::string Corners(int n) const { return " " + R(n) + " " + R(n + 1) + " " + R(n + 2) + " " + R(n + 3); }

 private:
  const std::vector<DoOption>& options_;
};

// Terms 1 to 16 are the layers and 17 to 32 the same layers again, so 17 names layer 1 as term 1
// does. Terms 33 to 39 take the other words, from "way" to "squeeze".
std::string TermWord(int term) {
  constexpr const char* others[] = {"way", "cross", "via", "off_grid", "off_center", "side_exit", "squeeze"};
  return term <= 32 ? "layer " + DesignLayerName((term - 1) % 16 + 1) : others[term - 33];
}

// Options 1 to 39 hold the levels and 40 to 78 the flags that switch the terms on. Term 17 with
// level 1 and flag 56 set gives a line for layer 1 with "high" and "(type way)".
std::vector<std::string> CostLines(const Words& w) {
  std::vector<std::string> lines;
  for (int term = 1; term <= 39; ++term) {
    if (!w.F(39 + term)) continue;
    // Level 5, with which a new command starts, lies just past the list and so becomes "default".
    const std::string level = w.Choice(term, {"forbidden", "high", "medium", "low", "free"});
    lines.push_back("cost " + TermWord(term) + " " + (level.empty() ? "default" : level) + " " +
                    (term <= 16   ? "(type length)"
                     : term <= 32 ? "(type way)"
                                  : ""));
  }
  return lines;
}

// Laid out as for cost, but with a number for each term. Terms 17 to 32 are passed over even when
// flagged: a tax line has no type to tell them from 1 to 16, so they would name the same layers
// twice.
std::vector<std::string> TaxLines(const Words& w) {
  std::vector<std::string> lines;
  for (int term = 1; term <= 39; ++term)
    if (w.F(39 + term) && (term <= 16 || term > 32)) lines.push_back("tax " + TermWord(term) + " " + w.R(term));
  return lines;
}

// ---- What stands behind the word of a command

std::string Selection(const Words& w) {
  // This choice takes its name from option 8, not from option 2 as the named ones below do.
  if (w.I(1) == 14) return " layer_wires " + w.T(8);
  // The blank words keep the areas at choices 11 to 13. Choices 0 to 10 come out empty here and go
  // on to the list below. An area takes its corners from options 3 to 6 and the toggle from 7.
  const std::string area =
      w.Choice(1, {"", "", "", "", "", "", "", "", "", "", "", "area net", "area component", "area wire"});
  if (!area.empty()) return " " + area + w.Corners(3) + (w.F(7) ? " toggle" : "");
  return " " + w.Named(1,
                       {"all nets", "all wires", "all components", "all vias", "all layers", "net ", "class ", "group ",
                        "component ", "layer ", "via "},
                       2);
}

// Option 3 picks the rule and option 4 is the value most rules use. Option 7 switches a rule off
// where it has such a form, and 8 to 10 are the gap, threshold and weight of the noise rules.
std::string RuleClause(const Words& w) {
  const std::string value = w.R(4);
  // The segment rules use the common value as their limit and take just the gap from option 8.
  const auto segment = [&] { return w.F(7) ? std::string(" off") : " (gap " + w.R(8) + ") (limit " + value + ")"; };
  const auto noise = [&] {
    return w.F(7) ? std::string(" off") : " (gap " + w.R(8) + ") (threshold " + w.R(9) + ") (weight " + w.R(10) + ")";
  };
  switch (w.I(3)) {
    case 0: return "width " + value;
    case 1: {
      const std::string kind =
          w.Choice(5, {"wire_pin", "wire_smd", "wire_via", "wire_wire", "wire_area", "via_pin", "via_SMD", "via_via",
                       "via_wire", "via_area", "smd_via_same_net", "via_via_same_net", "buried_via_gap", "antipad_gap",
                       "pad_to_turn_gap", "smd_to_turn_gap", "drill_gap"});
      // A kind outside the list leaves the type out, and the clearance stands without one.
      return "clearance " + value + (kind.empty() ? "" : "(type " + kind + ")");
    }
    case 2: return w.F(7) ? "tjunction off" : "tjunction on";
    case 3: return w.I(6) == 0 ? "junction_type all" : "junction_type term_only";
    case 4: return "parallel_segment" + segment();
    case 5: return "parallel_noise" + noise();
    case 6: return "tandem_segment" + segment();
    case 7: return "tandem_noise" + noise();
    case 8:
      return w.I(12) == 0 ? std::string("reorder starburst")
                          : std::string("reorder daisy (type") + (w.I(13) == 0 ? " mid_driven" : " balanced") + ")";
    case 17: return "via_at_smd " + w.Choice(11, {"off", "on", "fit"});
    default: {
      // The blanks hold places 0 to 8, so that 9 gives "max_stagger" and 16 "max_noise". Any other
      // number gives an empty clause, for which Rule writes no brackets.
      const std::string word =
          w.Choice(3, {"", "", "", "", "", "", "", "", "", "max_stagger", "max_stub", "limit_bends", "limit_crossing",
                       "limit_vias", "limit_way", "track_id", "max_noise"});
      return word.empty() ? word : word + " " + value;
    }
  }
}

// The scope comes from options 1 and 2, the clause from option 3 onwards.
std::string Rule(const Words& w) {
  const std::string clause = RuleClause(w);
  return " " + w.Named(1, {"pcb", "layer ", "net ", "class ", "group ", "selected"}, 2) +
         (clause.empty() ? "" : " (" + clause + ")");
}

std::string Spread(const Words& w) {
  std::string text;
  // The general pair is written only when no typed pair is switched on and neither of its numbers
  // is 0. It shares options 2 and 3 with the first typed pair, so the two must not appear
  // together.
  if (!w.F(1) && !w.F(4) && !w.F(7) && w.Value(2) != 0 && w.Value(3) != 0)
    text += " (extra " + w.R(2) + " " + w.R(3) + ")";
  const char* types[] = {"wire_wire", "wire_smd", "wire_pin"};
  // Three options a type, flag first: for n = 1 these are flag 4 and numbers 5 and 6, for
  // "wire_smd".
  for (int n = 0; n < 3; ++n)
    text += w.When(3 * n + 1, " (extra " + w.R(3 * n + 2) + " " + w.R(3 * n + 3) + " (type " + types[n] + "))");
  return text;
}

// Serves both protect and unprotect. Attribute 0, like one outside the list, adds nothing.
std::string Protect(const Words& w) {
  return " " + w.Named(1, {"all wires", "all vias", "selected", "net ", "class ", "group "}, 2) +
         w.Choice(3, {"", " (attr test)", " (attr bus)", " (attr fanout)"});
}

std::string Highlight(const Words& w) {
  // Option 3 counts only with choice 6, "off_grid"; for the others it is ignored.
  return " " + w.Named(1, {"bend 90", "bend 45", "component ", "net ", "no_fanout", "no_force_via", "off_grid"}, 2) +
         (w.I(1) == 6 ? " " + w.Choice(3, {"all", "pin", "wire", "via"}) : "") + (w.F(4) ? " off" : "");
}

// Each clause has a flag of its own before its values, so they may come in any mix: flag 11 with 5
// in option 12 adds "(priority 5)".
std::string Circuit(const Words& w) {
  return " " + w.Named(1, {"net ", "class ", "group ", "selected"}, 2) + (w.I(1) == 3 ? " " : "") +
         w.When(3, " (length " + w.R(4) + " " + w.R(5) + " (gap " + w.R(6) + "))") +
         w.When(7, " (use_via " + w.T(8) + ")") + w.When(9, " (use_layer " + w.T(10) + ")") +
         w.When(11, " (priority " + w.N(12) + ")");
}

std::string Define(const Words& w) {
  // A net takes its order from option 4 and skips it when empty, while classes and groups use
  // option 3 for the text behind the name.
  if (w.I(1) == 1) return " (net " + w.T(2) + (w.T(4).empty() ? "" : " (order " + w.T(4) + ")") + ")";
  const std::string kind = w.Choice(1, {" (class", "", " (group"});
  return kind.empty() ? kind : kind + " " + w.T(2) + " " + w.T(3) + ")";
}

std::string Report(const Words& w) {
  return " " +
         w.Named(1,
                 {"class", "conflicts", "corners", "crosstalk", "force_via", "group", "length", "padstack", "placement",
                  "rules", "status", "unconnect", "vias", "component ", "net "},
                 2) +
         " " + w.T(3);
}

// The name behind the size comes from option 3 for vias and from option 4 for wires; a via keepout
// has none. An empty name adds no blank, and a choice outside the three leaves out the size too.
std::string Grid(const Words& w) {
  const std::string size = w.R(2);
  const auto named = [](const std::string& name) { return name.empty() ? name : " " + name; };
  return w.Choice(1, {" via ", " wire ", " via_keepout "}) + (w.I(1) >= 0 && w.I(1) < 3 ? size : "") +
         (w.I(1) == 0   ? named(w.T(3))
          : w.I(1) == 1 ? named(w.T(4))
                        : "");
}

std::string Limit(const Words& w) {
  const std::string what = w.Choice(1, {"via ", "cross ", "bend ", "way "});
  const double limit = w.Value(2);
  return " " + what + (what.empty() ? what : w.I(1) == 3 ? w.R(2) : FormatFixed(std::nearbyint(limit), 0));
}

// The caller sets the brackets: miter puts each pair in its own, recorner writes them bare.
std::string Setbacks(const Words& w, const std::string& open, const char* close) {
  std::string text;
  const char* names[] = {"pin ", "slant ", "bend ", "tjunction "};
  // The bound is needed because the text is built before When looks at the flag, so both options
  // must exist. Recorner has six options and stops after "bend "; miter has eight and goes on to
  // "tjunction ".
  for (int n = 0; 2 * n < w.Count(); ++n) text += w.When(2 * n + 1, open + names[n] + w.R(2 * n + 2) + close);
  return text;
}

// Flag 3 brings in the pins of option 4, and flag 5 the composite made of options 6 to 9.
std::string AssignPin(const Words& w) {
  return w.Choice(1, {" source", " load", " terminator"}) + " " + w.T(2) + w.When(3, " (pins " + w.T(4) + ")") +
         w.When(5, " (composite " + w.T(6) + " " + w.N(7) + " " + w.N(8) + " " + w.N(9) + ")");
}

// Here the flags choose between on and off, and each clause is written either way.
std::string Fanout(const Words& w) {
  return " " + w.N(1) + " (direction " + w.Choice(2, {"in", "out", "in_out"}) + ") (pin_share " +
         (w.F(3) ? "on)" : "off)") + " (via_share " + (w.F(4) ? "on)" : "off)") + " (pin_type " +
         w.Choice(5, {"active", "signal", "power", "unused", "all", "single"}) + ") (max_len " + w.R(6) + ")";
}

// The first three clauses depend on their flags; pin_allow is written in both states.
std::string ForceVia(const Words& w) {
  return w.When(1, " (layer " + w.T(2) + ")") + w.When(3, " (grid " + w.R(4) + ")") +
         w.When(5, " (use_via " + w.T(6) + ")") + (w.F(7) ? " (pin_allow on)" : " (pin_allow off)");
}

std::string Order(const Words& w) {
  // The type in option 2 belongs to daisy alone and is not written for starburst.
  return w.Choice(1, {" starburst", " daisy"}) +
         (w.I(1) == 1 ? w.Choice(2, {" (type mid_driven)", " (type balanced)"}) : "") +
         w.Named(4, {" all Nets", " selected", " net "}, 3);
}

// Four filters that may be joined, each a flag followed by its numbers: flags 1, 6, 11 and 14.
std::string SelectFromTo(const Words& w) {
  return w.When(1, " (area " + w.Corners(2) + ")") + w.When(6, " (cross " + w.Corners(7) + ")") +
         w.When(11, " (degree  " + w.R(12) + " " + w.R(13) + ")") +
         w.When(14, " (length  " + w.R(15) + " " + w.R(16) + ")");
}

std::string Sort(const Words& w) {
  // A direction is written only for "length" and "area", choices 2 and 3.
  return " " + w.Choice(1, {"smart", "random", "length", "area"}) +
         (w.I(1) == 2 || w.I(1) == 3 ? (w.F(2) ? " up" : " down") : "");
}

std::string Write(const Words& w) {
  return " " + w.Choice(1, {"wire", "network", "placement", "images", "padstacks", "conflict", "corner", "routes"}) +
         " " + w.T(2);
}

std::string FirstText(const Words& w) { return " " + w.T(1); }
std::string FirstNumber(const Words& w) { return " " + w.N(1); }
// Switched off, the file name is dropped, whereas NamedSwitch below keeps the name in both states.
std::string NamedFile(const Words& w) { return w.F(1) ? " on " + w.T(2) : " off"; }
std::string NamedSwitch(const Words& w) { return " " + w.T(2) + (w.F(1) ? " on" : " off"); }
// The words bring their own leading blank, so a choice outside the list leaves nothing behind the
// command.
std::string Fixed(const Words& w) { return w.Named(1, {" selected", " net ", " class "}, 2); }

using Text = std::string (*)(const Words&);

// By the word of the command; those that are missing here are a word alone.
const std::unordered_map<std::string_view, Text> texts = {
    {"assign_pin", AssignPin},
    {"autosave", NamedFile},
    {"bestsave", NamedFile},
    {"bus", [](const Words& w) -> std::string { return w.F(1) ? " diagonal" : " orthogonal"; }},
    {"change", [](const Words& w) { return " smd_escape " + w.R(1); }},
    {"circuit", Circuit},
    {"clean", FirstNumber},
    {"define", Define},
    {"delete",
     [](const Words& w) {
       return w.Named(1, {" all wires", " selected", " fence", " net ", " conflicts", " wirebond"}, 2);
     }},
    {"direction",
     [](const Words& w) {
       return " " + w.T(1) + " " + w.Choice(2, {"vertical", "horizontal", "orthogonal", "off"});
     }},
    {"do", FirstText},
    {"fanout", Fanout},
    {"fence", [](const Words& w) { return w.Corners(1); }},
    {"filter", FirstNumber},
    {"fix", Fixed},
    {"force_via", ForceVia},
    {"forget",
     [](const Words& w) {
       return w.Named(1, {" class ", " net ", " group "}, 2);
     }},
    {"grid", Grid},
    {"highlight", Highlight},
    {"limit", Limit},
    {"miter", [](const Words& w) { return Setbacks(w, " (", ")"); }},
    {"order", Order},
    {"protect", Protect},
    {"read_wire", FirstText},
    {"recorner", [](const Words& w) { return Setbacks(w, " ", ""); }},
    {"report", Report},
    {"route",
     [](const Words& w) { return " " + w.N(1) + (w.I(2) != 0 ? " " + w.N(2) : "") + (w.F(3) ? " -remove" : ""); }},
    {"rule", Rule},
    {"seedvia", [](const Words& w) { return " " + w.R(1) + (w.F(2) ? " -force" : ""); }},
    {"select", Selection},
    {"select fromto", SelectFromTo},
    {"sort", Sort},
    {"spread", Spread},
    {"status_file", FirstText},
    {"unfix", Fixed},
    {"unit",
     [](const Words& w) {
       return " " + w.Choice(1, {"inch", "mil", "Cm", "mm", "um"});
     }},
    {"unprotect", Protect},
    {"unselect", Selection},
    {"via_at_smd",
     [](const Words& w) {
       return w.Choice(1, {" off", " on", " fit"});
     }},
    {"view", NamedSwitch},
    {"vset", NamedSwitch},
    {"wirebond", [](const Words& w) { return " " + w.T(1) + " (bond " + w.T(2) + " " + w.R(3) + ")"; }},
    {"write", Write},
};

}  // namespace

// Gives the lines of one command in file order. Cost and tax give one for each flagged term, and
// none when no flag is set. The kind must be in the table, since GetDoKind throws otherwise.
std::vector<std::string> CommandLines(const DoCommandItem& command) {
  const Words w(command);
  const std::string_view word = GetDoKind(command.Kind).Word;
  if (word == "cost") return CostLines(w);
  if (word == "tax") return TaxLines(w);
  // Choice 0 sets the interval; any other sets graphing and needs a second line, "repaint".
  if (word == "set" && w.I(1) == 0) return {"set update_interval " + w.N(2)};
  if (word == "set") return {"set graphing " + w.N(2), "repaint"};
  const auto text = texts.find(word);
  // The table's word goes out as it is, except that read_wire is written with a blank. A word
  // missing from texts, such as "quit", stands alone.
  return {(word == "read_wire" ? "read wire" : std::string(word)) + (text == texts.end() ? "" : text->second(w))};
}

}  // namespace kdx
