// design_writer.h: writes the sections of the design file, lists in brackets.
#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "common/function_ref.h"
#include "shaperouter/copper_strokes.h"
#include "shaperouter/design_names.h"

namespace kdx {

// Builds the text of a design file in memory: Write fills text_, and Text lends it out. Sections
// are nested brackets, and depth_ follows the nesting, so each Open needs its Close. Padstacks are
// gathered in padstacks_ while sections are written, so HasTooManyPadstacks has its full answer
// only after Write.
class DesignWriter {
 public:
  DesignWriter();
  void Write();
  // The reference is good only as long as the writer lives.
  const std::string& Text() const { return text_; }
  bool HasTooManyPadstacks() const { return padstacks_.IsFull(); }

 private:
  using N = Length;
  static std::string Numbers(std::initializer_list<std::int64_t> lengths);

  // A line at the present depth; Open and Close go one deeper and back.
  void Line(const std::string& text);
  void Open(const std::string& text);
  // Takes other brackets than the usual one, for places where more has to be closed at once or in
  // another form.
  void Close(const char* brackets = ")");
  // Two blanks a level: depth 3 gives six.
  std::string Indent() const { return std::string(2 * depth_, ' '); }

  static bool IsWritten(int layer);  // a signal layer
  void WriteDesignStructure();
  void WriteClearances();
  void WriteViaLine();
  std::string BlindBuriedViaNames(Length size);
  std::string SpareVias();
  void WriteBoundary(const char* kind);
  void WriteKeepout(int layer, const WorldBox& box);
  void WriteKeepouts();
  static void ForEachCopperText(FunctionRef<void(TextString*)> visit);
  void WriteCopperKeepouts();
  void WriteLonePad(const Pad* pad);
  void WriteLayers();
  void WriteSignalLayer(int layer);
  void WritePowerLayer(int layer);
  void WritePlanes();
  void WritePlaneEdges(const Polygon* polygon);
  void WritePlane(int layer, const Net* net, const Polygon* polygon, const std::vector<const Polygon*>& windows);

  void WritePlacement();
  void WriteLibrary();
  void WriteImage(Component* component);
  void RegisterLaterPadstacks();
  void WritePadstackDefinitions();
  std::string Shape(int shape, Length x, Length y, int layer) const;
  void WriteNetwork();
  void WriteNet(Net* net);

  void WriteWiring();
  // The text in end is put inside the wire's bracket, after its path: the net, if there is one,
  // and the type.
  void WriteWire(int layer, const CopperStroke& stroke, const std::string& end);
  void WriteTrack(Track* track);
  void WriteVia(Via* via);
  void WriteBoardPad(Pad* pad);
  void WriteArc(Arc* arc);
  void WriteFill(Fill* fill);
  void WriteText(const TextString* text);
  // Null when neither the fill nor a pad it touches gives a net of nets_.
  const Net* NetOfFill(const Fill* fill) const;
  std::string NetPart(const Net* net) const;
  static std::string TypePart(const PrimitiveHeader* primitive);
  static PadstackEntry StackOfBoardPad(const Pad* pad);
  std::string ImageName(const Component* component) const;

  std::string text_;
  int depth_ = 0;
  // Shared by the sections: asking for a padstack by its shape may add it.
  PadstackTable padstacks_;
  const PinReferences pins_;
  std::unordered_set<const Net*> nets_;  // with two nodes at least
  std::vector<int> planes_;              // that have nets
};

}  // namespace kdx
