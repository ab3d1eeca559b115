// quillbay_writer.cpp: writes the current board for the earlier layout program. What that program has no layer for
// stays out.
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "files/format_losses.h"
#include "files/quillbay_board.h"
#include "files/quillbay_codes.h"
#include "files/record_numbers.h"
#include "platform/text_file.h"

namespace kdx {
namespace {

// Writes the current board as lines of numbers in whole mils: components with their primitives
// first, then the primitives that stand alone, then the nets. Each primitive passes a test of its
// layer, is turned into its lines by an overload for its type and is written under a tag of two
// letters. The helpers for arcs, angles and shapes reduce values to the few codes of the format,
// so some detail is lost: layer 6 goes out as code 2 and is read back as layer 2. The order of the
// numbers has to match the indices that the reader uses.
int LayerCode(int layer) { return QuillbayLayerCode(layer); }

// Sets a bit for each quadrant that the arc touches, so it may grow: 45 to 200 degrees gives 1 + 2
// + 4 = 7, which is read as 0 to 270. Equal angles stand for the full circle.
int QuillbayArcMask(Real start, Real end) {
  if (start == end) return 15;
  if (end == 0) end = 360;
  if (start >= 360) start -= 360;
  // An arc through 0 degrees is split there, and neither part wraps again: 300 to 45 gives 1 for
  // the part up to 45 and 8 for the part from 300, together 9, read as 270 to 90.
  if (end < start) return QuillbayArcMask(0, end) | QuillbayArcMask(start, 360);
  return (start < 90) | (start < 180 && end > 90) << 1 | (start < 270 && end > 180) << 2 | (end > 270) << 3;
}

// Inverts the angle of mirrored texts, as the reader does: mirrored at 270 degrees becomes 90 and
// code 17. Angles between quarter turns are cut down to the one below, so 135 is written as 90.
int QuillbayOrientationCode(bool mirrored, Real rotation) {
  int angle = int(std::lround(mirrored ? 360 - rotation : rotation)) % 360;
  // The remainder of a negative angle is negative in C++: -90 becomes 270.
  if (angle < 0) angle += 360;
  return angle / 90 + (mirrored ? 16 : 0);
}

// `isRound` means equal sizes. Codes 1 and 3 are read with one size for both directions, so any
// oblong pad that isn't rectangular gets 4, which keeps both; an octagonal one thereby comes back
// as round.
int ShapeCode(int shape, bool isRound) {
  if (shape == RectangularShape) return 2;
  if (!isRound) return 4;
  return shape == RoundShape ? 1 : shape == OctagonalShape ? 3 : 4;
}

class QuillbayWriter {
 public:
  explicit QuillbayWriter(TextFile& file) : file_(file) {}

  void Write() {
    file_.WriteLine("PCB FILE 4");
    ForEachComponent(UntilAborted([this](Component* component) { WriteComponent(component); }));
    const auto each = UntilAborted([this](auto* primitive) { WritePrimitive('F', primitive); });
    ForEachString(each);
    ForEachTrack(each);
    ForEachFill(each);
    ForEachArc(each);
    ForEachVia(each);
    ForEachPad(each);
    ForEachNet(UntilAborted([this](Net* net) { WriteNet(net); }));
    file_.WriteLine("ENDPCB");
  }

 private:
  template <typename... Numbers>
  static std::string Line(int first, Numbers... numbers) {
    std::string line = LongToStr(first);
    ((line += ' ' + LongToStr(numbers)), ...);
    return line;
  }
  static int Mils(Length length) { return UnitsToWholeMils(length); }
  // A line end inside would shift all that follows.
  static std::string OneLine(std::string_view text) {
    std::string line(text);
    for (char& c : line)
      if (static_cast<unsigned char>(c) < ' ') c = ' ';
    return line;
  }

  // The lines of a primitive; none when it isn't written.
  static std::string LinesOf(const Track* t) {
    // Compares the exact ends, not the rounded ones, so a track shorter than a mil may still be
    // written with both ends alike.
    if (t->X1 == t->X2 && t->Y1 == t->Y2) return {};
    return Line(Mils(t->X1), Mils(t->Y1), Mils(t->X2), Mils(t->Y2), Mils(t->Width), LayerCode(t->Layer), t->UserPlaced);
  }
  static std::string LinesOf(const Fill* f) {
    return Line(Mils(f->X1), Mils(f->Y1), Mils(f->X2), Mils(f->Y2), LayerCode(f->Layer));
  }
  static std::string LinesOf(const Arc* a) {
    return Line(Mils(a->X), Mils(a->Y), Mils(a->Radius), QuillbayArcMask(a->StartAngle, a->EndAngle), Mils(a->Width),
                LayerCode(a->Layer));
  }
  static std::string LinesOf(const Via* v) {
    return Line(Mils(v->X), Mils(v->Y), Mils(v->Diameter), Mils(v->HoleSize), v->UserPlaced);
  }
  static std::string LinesOf(const Pad* p) {
    if (IsProxyPad(p)) return {};
    // Indexed by the plane connection of the pad. A value beyond the table is written as 1, the
    // same as 0.
    constexpr std::array planeCodes = {1, 2, 3, 6, 4, 5, 7};
    const int plane = p->PlaneConnection < planeCodes.size() ? planeCodes[p->PlaneConnection] : 1;
    // The record has no number for the angle of a pad, so the sizes have to be those of the pad as
    // it lies.
    const auto [sizeX, sizeY] = GetSizeAsItLies(p);
    return Line(Mils(p->X), Mils(p->Y), Mils(sizeX), Mils(sizeY), ShapeCode(GetPadShape(p), sizeX == sizeY),
                Mils(p->HoleSize), plane, LayerCode(p->Layer)) +
           "\r\n" + OneLine(p->Name);
  }
  // The fifth number is a line width of a tenth of the height.
  static std::string PlaceOf(const TextString& s) {
    return Line(Mils(s.X), Mils(s.Y), Mils(s.Height), QuillbayOrientationCode(s.Mirrored, s.Rotation),
                Mils(s.Height / 10), LayerCode(s.Layer));
  }
  static std::string LinesOf(const TextString* s) { return PlaceOf(*s) + "\r\n" + OneLine(s->Text); }

  template <typename T>
  void WritePrimitive(char place, const T* primitive) {
    constexpr char letter = std::is_same_v<T, Pad>     ? 'P'
                            : std::is_same_v<T, Track> ? 'T'
                            : std::is_same_v<T, Arc>   ? 'A'
                            : std::is_same_v<T, Via>   ? 'V'
                            : std::is_same_v<T, Fill>  ? 'F'
                                                       : 'S';
    StepProgress();
    // Vias are let through whatever their layer, because their record has no number for one.
    if (!std::is_same_v<T, Via> && LayerCode(primitive->Layer) == 0) return;
    const std::string lines = LinesOf(primitive);
    if (lines.empty()) return;
    const std::string tag = {place, letter};
    // Compares the finished lines, so two primitives that differ by less than the rounding to mils
    // may count as one. Those of components are always kept.
    if (Options->RemoveDuplicatesOnOutput && place == 'F' && !written_.insert(tag + lines).second) return;
    file_.WriteLine(tag);
    file_.Write(lines + "\r\n");
  }

  void WriteComponent(Component* component) {
    StepProgress();
    if (!HasQuillbayTexts(component)) return;
    // A text that is missing is replaced by an empty one, because the reader counts on a fixed
    // number of lines before the primitives.
    const TextString designator = component->Designator ? *component->Designator : EmptyTextOf(component);
    const TextString comment = component->Comment ? *component->Comment : EmptyTextOf(component);
    file_.WriteLine("COMP");
    file_.WriteLine(designator.Text);
    file_.WriteLine(component->Pattern);
    file_.WriteLine(comment.Text);
    file_.WriteLine(PlaceOf(comment));
    file_.WriteLine(PlaceOf(designator));
    file_.WriteLine(Line(Mils(component->X), Mils(component->Y), component->ShowDesignator, component->ShowComment,
                         component->Unlocked ? 1 : 2));
    const auto each = UntilAborted([this](auto* primitive) { WritePrimitive('C', primitive); });
    ForEachComponentPrimitive(component, each, each, each, each, each, each);
    file_.WriteLine("ENDCOMP");
  }

  void WriteNet(Net* net) {
    StepProgress();
    file_.WriteLine("NETDEF");
    file_.WriteLine(net->Name);
    file_.WriteLine(AreNetConnectionsShown(net) ? "1" : "0");
    file_.WriteLine("(");
    // Numbers the nodes from 1 in the order of the lines written. A node without a pad or
    // component gets neither line nor number, so the rest stay in step with what the reader
    // counts.
    std::unordered_map<const NetNode*, int> numbers;
    ForEachNodeInList(
        [&](NetNode* node) {
          const Pad* pad = GetNodeRealPad(node);
          if (!pad || !node->Component) return;
          numbers.emplace(node, int(numbers.size()) + 1);
          file_.WriteLine(GetComponentDesignatorText(node->Component) + "-" + pad->Name);
        },
        net->Nodes);
    file_.WriteLine(")");
    file_.WriteLine("{");
    ForEachConnectionInList(
        [&](Connection* connection) {
          const auto a = numbers.find(connection->NodeA), b = numbers.find(connection->NodeB);
          // A connection to a node that wasn't written has no number to name it by and is left
          // out.
          if (a != numbers.end() && b != numbers.end())
            file_.WriteLine(Line(a->second, b->second, IsConnectionRouted(connection)));
        },
        net->Connections);
    file_.WriteLine("}");
  }

  TextFile& file_;
  std::unordered_set<std::string> written_;  // what lies on the board
};

}  // namespace

bool WriteQuillbayBoardFile(const std::string& fileName, Replacement* replacement) {
  if (!CurrentBoard || OperationAborted) return false;
  const ProgressPhase phase(SavingCaption(fileName, "Quillbay"), CountBoardRecords().Total());
  TextFile file;
  if (file.Create(fileName, replacement)) {
    QuillbayWriter(file).Write();
    // The file counts as written only once it has closed without failure; an abort or a failed
    // close discards it.
    if (!OperationAborted && file.Close()) return true;
    file.Discard();
  }
  CheckIoError();
  return false;
}

}  // namespace kdx
