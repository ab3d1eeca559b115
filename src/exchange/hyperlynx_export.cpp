// hyperlynx_export.cpp: sections in braces: outline, layer stack, devices, and the copper of each net. Lengths are
// inches.
#include "exchange/hyperlynx_export.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "platform/text_file.h"
#include "shaperouter/design_names.h"

namespace kdx {

namespace {

// How the layers are built up, where the board doesn't say.
struct HyperLynxStackup {
  // This only picks the word in the UNITS record; the thicknesses below are written as lengths
  // either way.
  bool UnitsByWeight = false;
  Length ConductorThickness = Mil(10), ConductorPlating = 0;
  double ConductorResistivity = 1.724e-8;
  const char* ConductorMaterial = "COPPER";
  Length PlaneThickness = Mil(10);
  double PlaneResistivity = 1.724e-8;
  const char* PlaneMaterial = "COPPER";
  Length DielectricThickness = Mil(100);
  double DielectricConstant = 4.8;
  const char* DielectricMaterial = "FR4";
};
constexpr HyperLynxStackup stackup;

constexpr std::string_view separators = " ,";

// Four decimals of an inch keep a tenth of a mil: Mil(10) gives 0.0100, and anything finer is
// rounded.
std::string HyperLynxNumber(Length units) { return FormatFixed(UnitsToMils(units) / 1000, 4); }

// The n-th word, from 1.
std::string CommentWord(std::string_view text, int n) {
  // Each round skips separators and then measures a word; min turns "not found" into the end of
  // the text. Several separators in a row count as one, so "HYPERLYNX, IC 7400" has IC as word 2.
  // Past the last word the result is empty.
  while (true) {
    text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
    const std::size_t end = std::min(text.find_first_of(separators), text.size());
    if (--n == 0) return UpperCase(text.substr(0, end));
    if (text.empty()) return {};
    text.remove_prefix(end);
  }
}

// Only the end is stripped: "R12" and "r_12" give "R", but "R1A" stays whole because its last
// character is a letter.
std::string LetterPrefix(std::string_view text) {
  while (!text.empty() && (text.back() == ' ' || text.back() == '_' || IsDigit(text.back()))) text.remove_suffix(1);
  return UpperCase(text);
}

// The number that a value begins with, and the letter behind it, which may stand in place of the point: "4k7".
std::pair<double, char> ParseValue(std::string_view text) {
  // Cuts the leading run of these characters off the text and returns it. Since it shortens the
  // shared view, the order of the calls below is the grammar of a value.
  const auto take = [&](std::string_view characters) {
    const std::size_t length = std::min(text.find_first_not_of(characters), text.size());
    const std::string taken(text.substr(0, length));
    text.remove_prefix(length);
    return taken;
  };
  take(" ");
  std::string number = take(".,0123456789");
  std::replace(number.begin(), number.end(), ',', '.');
  take(" ");
  // The micro sign and the Greek mu look alike but are two characters; each has two bytes in
  // UTF-8, and so two are removed below.
  const bool isMicro = text.starts_with("\u00B5") || text.starts_with("\u03BC");
  const std::string letter = isMicro ? "U" : UpperCase(text.substr(0, 1));
  text.remove_prefix(std::min<std::size_t>(isMicro ? 2 : 1, text.size()));
  // Without a point so far, the digits behind the letter are the decimals: "4k7" has taken "4",
  // then K, and becomes 4.7. In "4.7k" the point is there already and nothing is added.
  if (number.find('.') == number.npos) number += "." + take("0123456789");
  return {ParseNumber(number).value_or(0), letter.empty() ? ' ' : letter[0]};
}

// "4k7" gives 4700.000. ParseValue returns the letter in upper case, so "m" and "M" both mean a
// million here, while ParseSmallValue takes both for a thousandth.
std::string ParseResistance(std::string_view comment) {
  const auto [number, letter] = ParseValue(comment);
  return FormatFixed(number * (letter == 'K' ? 1e3 : letter == 'M' ? 1e6 : 1), 3);
}

// Twelve decimals are needed to show the smallest unit: "1p" gives 0.000000000001 and "100n" gives
// 0.000000100000. An unknown letter leaves the number as it is.
std::string ParseSmallValue(std::string_view comment) {
  const auto [number, letter] = ParseValue(comment);
  return FormatFixed(number / (letter == 'M'   ? 1e3
                               : letter == 'U' ? 1e6
                               : letter == 'N' ? 1e9
                               : letter == 'P' ? 1e12
                                               : 1),
                     12);
}

// WritePad passes the sizes as they lie after its turn. Unequal sizes matter only to a round pad;
// an octagon is ROUND whatever its sizes.
std::string PadShapeName(int shape, Length sizeX, Length sizeY) {
  if (shape == RoundShape) return sizeX == sizeY ? "ROUND" : "OVAL";
  return shape == OctagonalShape ? "ROUND" : "RECT";
}

// A component as the tests of the device passes see it.
struct Device {
  Component* component;
  // Code is empty unless the comment begins with the word HYPERLYNX, and Letters is the designator
  // without its trailing number. DeviceKind tests use Code first and mostly fall back on Letters.
  std::string Comment, Code, Letters;
  int Pads = 0;
  bool HasNoPlane = false, JoinsPlanes = false;  // its first two pads

  explicit Device(kdx::Component* c) : component(c), Letters(LetterPrefix(GetComponentDesignatorText(c))) {
    if (c->Comment) Comment = c->Comment->Text;
    // The comment "HYPERLYNX IC 7400 DIP" sets Code to IC; WriteDevice takes words 3 and 4 from
    // the same comment. A longer second word is cut to two characters.
    if (CommentWord(Comment, 1) == "HYPERLYNX") Code = CommentWord(Comment, 2).substr(0, 2);
    const Pad* first = FirstComponentPad(c);
    for (const Pad* pad = first; pad; pad = NextPad(pad)) ++Pads;
    // Below two pads both flags stay false, and the line after this one can count on a second pad.
    if (Pads < 2) return;
    const int one = GetPadPlaneConnection(first), other = GetPadPlaneConnection(NextPad(first));
    HasNoPlane = one == 0 && other == 0;
    JoinsPlanes = one != 0 && other != 0 && one != other;
  }

  bool Is(const char* code) const { return Code == code; }
  bool IsByLetters(const char* letters) const { return Code.empty() && Letters == letters; }
};

struct DeviceKind {
  // The head brings its opening bracket, and Line adds the closing one.
  const char* Record;
  bool (*Accepts)(const Device&);
  const char* Field;                               // NAME or VAL
  std::string (*Value)(std::string_view comment);  // without a class code
  bool HasPackage = false;
};

std::string SafeComment(std::string_view comment) { return MakeSafeName(comment); }

// Unlike IsByLetters, this accepts the letter J beside a class code as well.
constexpr auto isConnector = [](const Device& d) { return d.Is("J") || d.Letters == "J"; };

// The order decides, because a component goes to the first kind that accepts it. Without a class
// code, R1 with eight pads is an (IC; with two pads off the planes it is an (R; with its pads on
// two different planes it falls through to (C. The last entry accepts everything, so no component
// that reaches it is left over.
constexpr std::array<DeviceKind, 8> deviceKinds = {{
    {"(IC", [](const Device& d) { return (d.Is("IC") || (d.Code.empty() && d.Pads > 3)) && !isConnector(d); }, "NAME",
     SafeComment, true},
    {"(R", [](const Device& d) { return d.Is("R") || (d.IsByLetters("R") && d.Pads == 2 && d.HasNoPlane); }, "VAL",
     ParseResistance},
    {"(C",
     [](const Device& d) {
       return d.Is("C") || d.IsByLetters("C") || (d.Code.empty() && d.Pads == 2 && d.JoinsPlanes);
     },
     "VAL", ParseSmallValue},
    {"(J", isConnector, "NAME", SafeComment},
    {"(L", [](const Device& d) { return d.Is("L"); }, "VAL",
     [](std::string_view comment) { return std::string(comment); }},
    {"(CR", [](const Device& d) { return d.Is("D"); }, "NAME", SafeComment},
    {"(BD", [](const Device& d) { return d.Is("BD"); }, "NAME", SafeComment},
    {"(?", [](const Device&) { return true; }, "NAME", SafeComment, true},
}};

class HyperLynxWriter {
 public:
  explicit HyperLynxWriter(TextFile& file) : file_(file) {}

  void Write() {
    file_.WriteLine("{VERSION=1.04}");
    file_.WriteLine(std::string("{UNITS=ENGLISH ") + (stackup.UnitsByWeight ? "WEIGHT" : "LENGTH") + "}");
    WriteBoardOutline();
    WriteStackup();
    WriteDeviceRecords();
    // After a stop the end mark is still written, which does no harm because WriteHyperLynxFile
    // then discards the file.
    ForEachNet(UntilAborted([this](Net* net) { WriteNetRecord(net); }));
    file_.WriteLine("{END}");
  }

 private:
  // A record is a line: its head, what it says, and a bracket.
  struct Line {
    // Collects the fields of one record, and the destructor writes them. A temporary Line is
    // therefore written at the end of its statement, while a named one, as in WriteDevice, waits
    // for the end of its scope.
    HyperLynxWriter& writer;
    std::string text;
    Line(HyperLynxWriter& w, std::string_view head) : writer(w), text("    ") { text += head; }
    ~Line() { writer.file_.WriteLine(text + ")"); }
    // The type needs its namespace here, as the bare name is this method inside Line.
    Line& Length(const char* name, kdx::Length value) { return Field(name, HyperLynxNumber(value)); }
    // Counter-clockwise; the same point twice is a full circle.
    Line& Curve(const Arc& arc) {
      // The start point is written twice for a full circle, so that rounding in the stored end
      // point can't make the two differ and turn the circle into an arc.
      const bool isFull = arc.EndAngle - arc.StartAngle == 360;
      return Length("X1", arc.StartX)
          .Length("Y1", arc.StartY)
          .Length("X2", isFull ? arc.StartX : arc.EndX)
          .Length("Y2", isFull ? arc.StartY : arc.EndY)
          .Length("XC", arc.X)
          .Length("YC", arc.Y)
          .Length("R", arc.Radius);
    }
    Line& Layer(const char* name, int layer) { return Field(name, DesignLayerName(layer)); }
    Line& Field(const char* name, std::string_view value) {
      text.append(" ").append(name).append("=").append(value);
      return *this;
    }
    // Nothing for an empty value.
    Line& Attribute(const char* name, std::string_view value) {
      // Leading blanks go first, so a value of blanks alone counts as empty too.
      value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
      return value.empty() ? *this : Field(name, value);
    }
  };

  // The edge of the board is whatever tracks and arcs lie on the keep-out layer; their widths are
  // not written.
  void WriteBoardOutline() {
    file_.WriteLine("{BOARD " + GetBoardFileName());
    ForEachTrackOnLayer(
        [this](Track* t) {
          Line(*this, "(PERIMETER_SEGMENT")
              .Length("X1", t->X1)
              .Length("Y1", t->Y1)
              .Length("X2", t->X2)
              .Length("Y2", t->Y2);
        },
        KeepOutLayer);
    ForEachArcOnLayer([this](Arc* arc) { Line(*this, "(PERIMETER_ARC").Curve(*arc); }, KeepOutLayer);
    file_.WriteLine("}");
  }

  // The prefix keeps the name of the dielectric apart from that of the copper layer it is written
  // for.
  void WriteDielectric(int layer) {
    Line(*this, "(DIELECTRIC")
        .Length("T", stackup.DielectricThickness)
        .Field("C", ScientificText(stackup.DielectricConstant))
        .Field("L", "DE_" + DesignLayerName(layer))
        .Field("M", stackup.DielectricMaterial);
  }

  void WriteStackup() {
    file_.WriteLine("{STACKUP");
    SurveyLayerUse();
    for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
      if (!IsLayerUsed(layer)) continue;
      Line(*this, "(SIGNAL")
          .Length("T", stackup.ConductorThickness)
          .Length("P", stackup.ConductorPlating)
          .Field("C", ScientificText(stackup.ConductorResistivity))
          .Layer("L", layer)
          .Field("M", stackup.ConductorMaterial);
      if (layer != BottomLayer) WriteDielectric(layer);
    }
    file_.WriteLine();
    bool anyPlane = false;
    // When no plane is used, the first plane layer is written all the same, so the stackup has at
    // least one. Each plane brings a dielectric ahead of it, which parts it from the copper above.
    for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer) anyPlane |= IsLayerUsed(layer);
    for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer) {
      if (!IsLayerUsed(layer) && (anyPlane || layer != FirstPlaneLayer)) continue;
      WriteDielectric(layer);
      Line(*this, "(PLANE")
          .Length("T", stackup.PlaneThickness)
          .Field("C", ScientificText(stackup.PlaneResistivity))
          .Layer("L", layer)
          .Field("M", stackup.PlaneMaterial);
    }
    file_.WriteLine("}");
  }

  void WriteDeviceRecords() {
    file_.WriteLine("{DEVICES");
    std::vector<Device> devices;
    ForEachComponent([&](Component* component) {
      // Number serves as a mark during this export: 0 is not yet written, 1 is written. Whatever
      // it held before is lost.
      component->Number = 0;
      devices.emplace_back(component);
    });
    // The kinds are the outer loop, so the records come grouped by kind, and the mark keeps a
    // component that an earlier kind took from being written again.
    for (const DeviceKind& kind : deviceKinds)
      for (const Device& device : devices) {
        StepProgress();
        if (device.component->Number != 0 || !kind.Accepts(device)) continue;
        device.component->Number = 1;
        WriteDevice(kind, device);
      }
    file_.WriteLine("}");
  }

  void WriteDevice(const DeviceKind& kind, const Device& device) {
    // With a class code the value is word 3 as it stands, in upper case: "HYPERLYNX R 4k7" gives
    // VAL=4K7, whereas a plain comment "4k7" goes through ParseResistance and gives VAL=4700.000.
    const bool hasCode = !device.Code.empty();
    Line line(*this, kind.Record);
    line.Attribute("REF", names_.PartName(device.component))
        .Attribute(kind.Field, hasCode ? CommentWord(device.Comment, 3) : kind.Value(device.Comment))
        .Attribute("L", DesignLayerName(device.component->Layer));
    if (kind.HasPackage) line.Attribute("PKG", hasCode ? CommentWord(device.Comment, 4) : PackageOf(device.component));
  }

  static std::string PackageOf(const Component* component) {
    // "DIP14" becomes DIP and is known. "SO-8" becomes "SO-", which is not, and the empty result
    // makes Attribute leave PKG out.
    const std::string letters = LetterPrefix(component->Pattern);
    for (const char* known : {"DIP", "SO", "PLCC", "LCC", "PGA", "QFP", "BGA"})
      if (letters == known) return letters;
    return {};
  }

  void WriteNetRecord(Net* net) {
    StepProgress();
    file_.WriteLine("{NET=" + names_.NetName(net));
    // The walk meets the kinds mixed, while the records are written kind by kind. Tracks, arcs and
    // vias that belong to a component are left out; of the pads both sorts are kept, free ones
    // first.
    std::vector<Track*> tracks;
    std::vector<Arc*> arcs;
    std::vector<Via*> vias;
    std::vector<Pad*> pads, ownedPads;
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* p) {
      if (p->Kind == RecordKind::Track && !p->Owner) tracks.push_back(static_cast<Track*>(p));
      if (p->Kind == RecordKind::Arc && !p->Owner) arcs.push_back(static_cast<Arc*>(p));
      if (p->Kind == RecordKind::Via && !p->Owner) vias.push_back(static_cast<Via*>(p));
      if (p->Kind == RecordKind::Pad) (p->Owner ? ownedPads : pads).push_back(static_cast<Pad*>(p));
    });
    for (const Track* t : tracks)
      Line(*this, "(SEG")
          .Length("X1", t->X1)
          .Length("Y1", t->Y1)
          .Length("X2", t->X2)
          .Length("Y2", t->Y2)
          .Length("W", t->Width)
          .Layer("L", t->Layer);
    for (const Arc* arc : arcs) Line(*this, "(ARC").Curve(*arc).Length("W", arc->Width).Layer("L", arc->Layer);
    StepProgress();
    for (const Via* via : vias)
      Line(*this, "(VIA")
          .Length("X", via->X)
          .Length("Y", via->Y)
          .Length("D", via->Diameter)
          .Layer("L1", GetViaFirstLayer(via))
          .Layer("L2", GetViaLastLayer(via));
    StepProgress();
    for (const Pad* pad : pads) WritePad(pad);
    for (const Pad* pad : ownedPads) WritePad(pad);
    StepProgress();
    for (const NetNode* node = net->Nodes; node; node = NextNode(node)) WritePin(node);
    file_.WriteLine("}");
  }

  void WritePad(const Pad* pad) {
    if (pad->Layer > BottomLayer || IsProxyPad(pad)) return;
    Length sizeX = GetPadSizeX(pad), sizeY = GetPadSizeY(pad);
    // An odd number of quarter turns exchanges the sizes: 90 and 270 do, 180 does not, and 45 is
    // rounded up to one turn and does.
    if (std::lround(pad->Rotation / 90) % 2) std::swap(sizeX, sizeY);  // the file has no angles
    Line(*this, "(PAD")
        .Length("X", pad->X)
        .Length("Y", pad->Y)
        .Layer("L", pad->Layer)
        .Field("S", PadShapeName(GetPadShape(pad), sizeX, sizeY))
        .Length("SX", sizeX)
        .Length("SY", sizeY);
  }

  void WritePin(const NetNode* node) {
    const Pad* const pad = GetNodeRealPad(node);
    // A node may have no real pad, and only pads on the multi-layer get a pin record.
    if (!pad || pad->Layer != MultiLayer || IsProxyPad(pad)) return;
    const std::string pin = names_.PinName(pad);
    Line(*this, "(PIN")
        .Length("X", pad->X)
        .Length("Y", pad->Y)
        .Field("R", names_.PartName(node->Component) + "." + (pin.starts_with("_z") ? MakeSafeName(pad->Name) : pin));
  }

  TextFile& file_;
  // One object names parts for both the device and the pin records, so that the R of a pin matches
  // the REF of its device.
  const PinReferences names_{PinReferences::Any};
};

}  // namespace

bool WriteHyperLynxFile(const std::string& fileName) {
  TextFile file;
  if (file.Create(fileName)) HyperLynxWriter(file).Write();
  if (OperationAborted) file.Discard();
  // After a stop Close isn't called any more, since the file has been discarded. CheckIoError
  // comes last so that errors from closing are noticed too.
  const bool written = !OperationAborted && file.Close();
  CheckIoError();
  return written;
}

}  // namespace kdx
