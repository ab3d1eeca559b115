// rotations.cpp: compares the direction between two pads on the board with that in the pattern.
#include "files/rotations.h"

#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/text_string.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "files/pattern_cache.h"
#include "geometry/angles.h"

namespace kdx {
namespace {

// Works out how components are turned by comparing the direction between two pads on the board
// with that between the pads of the same names in the library pattern. Run walks the components
// and has RotationRun find the pattern, measure, record the change for undo and set it. The
// commands open an undo group before that, so that all changes form one step. Where no rotation is
// found the component gets 0 and stays selected, and one message follows at the end.
struct PadPair {
  const Pad* A = nullptr;
  const Pad* B = nullptr;
};

bool IsPadNameUnique(const Pad* first, const std::string& name) {
  int count = 0;
  for (const Pad* pad = first; pad; pad = NextPad(pad)) count += pad->Name == name;
  return count == 1;
}

const Pad* FindPadByName(const Pad* first, const std::string& name) {
  const Pad* pad = first;
  while (pad && pad->Name != name) pad = NextPad(pad);
  return pad;
}

// The first two pads, or the next two, whose names tell them from all others.
std::optional<PadPair> FindReferencePads(const Pad* first) {
  // Pairs don't overlap: with pads named 1, 1, 2, 3 the first pair fails and the second gives 2
  // and 3. Pads 2 and 3 in the list are never tried together, and the last of an odd number is
  // never tried.
  for (const Pad *a = first, *b = NextPad(a); a && b; a = NextPad(b), b = NextPad(a))
    if (IsPadNameUnique(first, a->Name) && IsPadNameUnique(first, b->Name)) return PadPair{a, b};
  return std::nullopt;
}

// Mirroring turns a direction of 30 degrees into 150, and 180 - 150 gives 30 again. Both pairs
// must be measured from the same pad to the other, or the difference is off by half a turn.
Real PadPairAngle(bool mirrored, const PadPair& pair) {
  const Real angle = AngleOfPoint(pair.B->X, pair.B->Y, pair.A->X, pair.A->Y);
  return mirrored ? 180 - angle : angle;
}

class RotationRun {
 public:
  void Recalculate(Component* component);
  bool NoPatternFound = false;

 private:
  std::optional<Real> RotationOf(const Component* component);

  PatternCache patterns_;
};

// Nothing without a pattern that has the reference pads.
std::optional<Real> RotationRun::RotationOf(const Component* component) {
  const PatternLists* pattern = patterns_.Find(component->Pattern);
  OperationAborted |= patterns_.AnyLost;
  if (!pattern) return std::nullopt;
  const std::optional<PadPair> onBoard = FindReferencePads(component->Pads);
  // Without two uniquely named pads there is nothing to measure, so the rotation of the designator
  // text stands in.
  if (!onBoard) return FieldOf(component->Designator, &TextString::Rotation);
  const PadPair inPattern{FindPadByName(pattern->Pads, onBoard->A->Name),
                          FindPadByName(pattern->Pads, onBoard->B->Name)};
  if (!inPattern.A || !inPattern.B) return std::nullopt;
  // The pattern is measured unmirrored: 120 degrees on the top side against 30 in the pattern
  // means a rotation of 90.
  return PadPairAngle(GetComponentLayer(component) != TopLayer, *onBoard) - PadPairAngle(false, inPattern);
}

// Clears the selection first, so that those selected afterwards are the ones without a match. An
// abort leaves before the rotation is recorded or set. Rounding makes 89.9996 into 90, and the
// remainder turns 359.9996, rounded to 360, into 0.
void RotationRun::Recalculate(Component* component) {
  StepProgress();
  SetComponentSelected(component, false);
  const std::optional<Real> found = RotationOf(component);
  if (OperationAborted) return;
  if (!found) {
    NoPatternFound = true;
    SetComponentSelected(component, true);
  }
  // Pads lie on whole units, so the last digits mean nothing.
  const Real rotation = std::fmod(NormaliseAngle(std::nearbyint(found.value_or(0) * 1000) / 1000), 360);
  // Has to come before the new rotation is set, as it reads the old one from the component.
  RecordAngleChange(RecordKind::Component, component, rotation, component->Rotation);
  SetComponentRotation(component, rotation);
}

// An end halfway, by Escape or a library that can't be read, is not one of the load or command that this belongs to.
void Run(std::string_view caption, bool selectedOnly) {
  const AbortAside aside;
  RotationRun run;
  {
    int count = 0;
    ForEachComponent([&](Component*) { ++count; });
    // Sized for all components, also when only selected ones are worked on, because those passed
    // over make a step too. The block ends the phase before the message is shown.
    const ProgressPhase phase(caption, count);
    ForEachComponent(UntilAborted([&](Component* component) {
      if (!selectedOnly || IsPrimitiveSelected(component))
        run.Recalculate(component);
      else
        StepProgress();
    }));
  }
  if (run.NoPatternFound) ShowUnmatchedComponentsMessage();
  CallRedrawViewHook();
}

}  // namespace

void OfferRotationUpdate() {
  if (!OperationAborted && FirstComponent() && AskUpdateRotations()) RecalculateAllRotations();
}

void RecalculateAllRotations() {
  BeginUndoGroup("Recalculate Rotations");
  Run("Calculating Component Rotations From Current Libraries", false);
}

void RecalculateSelectedRotations() {
  if (!FirstComponent()) return;
  BeginUndoGroup("Recalculate Rotations");
  // Asks only when something is selected.
  if (TakeSelectedComponents().empty() || !AskRecalculateRotations()) return;
  Run("Calculating Selected Component Rotations From Current Libraries", true);
  // The board counts as modified only if the step really changed something.
  if (HasStepChanges()) MarkBoardModified();
}

}  // namespace kdx
