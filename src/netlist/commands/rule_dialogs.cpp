// rule_dialogs.cpp: clearances, and what the check of the whole board looks for.
#include "netlist/commands/rule_dialogs.h"

#include <algorithm>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "boarddb/view_lengths.h"
#include "common/commands.h"
#include "common/program_dialog.h"
#include "netlist/clearance_check.h"

namespace kdx {

namespace {

// Posted by RunSetupDrcDialog once its choices are accepted.
constexpr int runDesignRuleCheck = 203;

class TDesignRulesDialog : public TProgramDialog {
 public:
  explicit TDesignRulesDialog(DesignRuleSettings& rules) : TProgramDialog("SETUP_DESIGN_RULES") {
    int id = 101;
    // The fields are numbered from 101 in the order of this list, so the order must match the
    // dialog's: arcs have 101 and vias 106.
    for (Length* const clearance : {&rules.ArcClearance, &rules.FillClearance, &rules.PadClearance,
                                    &rules.TextClearance, &rules.TrackClearance, &rules.ViaClearance})
      BindClearance(id++, *clearance);
    // The distances take 201 to 206, which leaves 207 for this note: between different kinds the
    // two values are added, so 10 and 8 keep 18 apart.
    Bind([this] { SetText(207, "不同种类的间距为两值之和"); }, [] {});
  }

 private:
  // Beside it stands what two things of the kind keep between them: both have it.
  void BindClearance(int id, Length& clearance) {
    // The clearance is captured by reference, as it belongs to the rules and outlives this call;
    // the id is copied, since the parameter does not.
    const auto showDistance = [=, this, &clearance] {
      const Length typed = GetLengthEditValue(*this, id, clearance, IsDisplayImperial());
      // Half-typed values can be out of range, so the value is held between 0 and 1000 mil before
      // it is doubled. A clearance of 8 mil shows 16.
      SetText(id + 100, FormatViewLength(ToLength(2 * std::int64_t{std::clamp(typed, 0, Mil(1000))})));
    };
    BindLength(id, clearance, IsDisplayImperial(), 0, Mil(1000));
    OnChange(id, showDistance);
    Bind(showDistance, [] {});
  }
};

class TDrcSetupDialog : public TProgramDialog {
 public:
  explicit TDrcSetupDialog(DesignRuleSettings& rules) : TProgramDialog("SETUP_DRC") {
    // Each pair holds a reference to its rule, so the box changes the rule itself. The ids stand
    // beside the rules, so the order of the rows is free.
    for (const auto& [id, choice] : std::initializer_list<std::pair<int, bool&>>{
             {301, rules.WriteReport},
             {302, rules.MarkComponentClearanceErrors},
             {101, rules.MissingComponentErrors},
             {102, rules.MissingPinErrors},
             {103, rules.ExtraPinErrors},
             {104, rules.ExtraUnnamedPinErrors},
             {105, rules.ExtraNetErrors},
             {106, rules.ExtraComponentErrors},
             {107, rules.SplitNetErrors},
             {112, rules.SplitNetDetails},
             {108, rules.ClearanceErrors},
             {111, rules.ComponentClearances},
             {109, rules.ComponentPatternErrors},
             {110, rules.ComponentValueErrors},
         })
      BindCheck(id, choice);
  }
};

// The dialog works on the board's settings directly, and the copy serves only to tell whether they
// changed. The result is false on Cancel alone: accepting without a change gives true, but does
// not mark the board as modified.
template <class RulesDialog>
bool EditRules() {
  DesignRuleSettings& rules = GetDesignRuleSettings();
  const DesignRuleSettings before = rules;
  if (RulesDialog(rules).Run() == ButtonCancel) return false;
  if (rules != before) MarkBoardModified();
  return true;
}

}  // namespace

void RunSetupDesignRulesDialog() {
  BeginUndoGroup("Clearance Check");
  // A second copy is needed here, because EditRules returns true for unchanged rules too.
  const DesignRuleSettings before = GetDesignRuleSettings();
  if (!EditRules<TDesignRulesDialog>()) return;
  // Only changed clearances make an earlier check void. The new check is offered in either case.
  if (GetDesignRuleSettings() != before) NoteBoardChecked(false);
  AskAndRunClearanceCheck();
}

void RunSetupDrcDialog() {
  // The check is posted as a command and not called from here, and Cancel posts nothing.
  if (EditRules<TDrcSetupDialog>()) PostCommand(runDesignRuleCheck);
}

}  // namespace kdx
