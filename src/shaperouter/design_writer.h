// design_writer.h: writes the sections of the design file, lists in brackets.
#pragma once

#include <string>
#include <unordered_set>

#include "shaperouter/design_names.h"

namespace kdx {

class DesignWriter {
 public:
  DesignWriter();
  void Write();
  const std::string& Text() const { return text_; }
  bool HasTooManyPadstacks() const { return padstacks_.IsFull(); }

 private:
  using N = Length;
  static std::string Numbers(std::initializer_list<std::int64_t> lengths);

  // A line at the present depth; Open and Close go one deeper and back.
  void Line(const std::string& text);
  void Open(const std::string& text);
  void Close(const char* brackets = ")");
  std::string Indent() const { return std::string(2 * depth_, ' '); }

  void WriteDesignStructure();
  void WriteViaLine();
  std::string BlindBuriedViaNames(Length size);
  std::string SpareVias();
  void WriteBoundary(const char* kind);
  void WriteKeepouts();
  void WriteLayers();
  void WritePlanes();

  void WritePlacement();
  void WriteLibrary();
  void WriteImage(Component* component);
  void RegisterLaterPadstacks();
  void WritePadstackDefinitions();
  std::string Shape(int shape, Length x, Length y, int layer) const;
  void WriteNetwork();
  void WriteNet(Net* net);

  void WriteWiring();
  void WriteTrack(Track* track);
  void WriteVia(Via* via);
  void WriteBoardPad(Pad* pad);
  void WriteRectangle(const PrimitiveHeader* primitive, std::initializer_list<std::int64_t> corners);
  void WriteLonePad(const Pad* pad);
  std::string NetPart(const PrimitiveHeader* primitive) const;
  std::string TypePart(const PrimitiveHeader* primitive, const Connection* connection) const;
  static PadstackEntry StackOfBoardPad(const Pad* pad);
  std::string ImageName(const Component* component) const;

  std::string text_;
  int depth_ = 0;
  PadstackTable padstacks_;
  const PinReferences pins_;
  std::unordered_set<const Net*> nets_;  // with two nodes at least
  bool protectAll_ = false;
};

}  // namespace kdx
