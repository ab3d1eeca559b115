// pdif_import.h: the state that the blocks of a PDIF file share while it is read.
#pragma once

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "common/left_out.h"
#include "exchange/foreign_names.h"
#include "exchange/pdif_text.h"

namespace kdx {

// What a component consists of, before it is one.
struct PdifDrawing {
  struct PlacedVia {
    kdx::Via Via;
    int PadStack;
  };
  std::vector<Track> Tracks;
  std::vector<Arc> Arcs;
  std::vector<Fill> Fills;
  std::vector<Pad> Pads;  // with whole names
  std::vector<PlacedVia> Vias;
  std::vector<TextString> Strings;

  bool IsEmpty() const {
    return Tracks.empty() && Arcs.empty() && Fills.empty() && Pads.empty() && Vias.empty() && Strings.empty();
  }
};

struct PdifDefinition {
  std::string Pattern;
  Length X = 0, Y = 0;
  bool OnBottom = false, ShowDesignator = false;
  PdifDrawing Drawing;
};

struct PdifPadStack {
  struct Face {
    int Shape = 1;
    Length X = -1, Y = -1;
  };
  std::string Names[2];
  int FirstLayer = 1, LastLayer = 16, PadLayer = 0;
  Length HoleSize = -1;
  Face Top, Mid, Bottom;
};

inline constexpr int pdifHoleLayer = 35;  // only pads have it

// The layers of the file, and what they are here. False when the user cancelled.
struct PdifLayer {
  std::string Name;
  int MappedLayer;
};
int PdifDefaultLayer(std::string_view name);
bool RunPdifLayersDialog(std::vector<PdifLayer>& layers);

class PdifReader {
 public:
  explicit PdifReader(std::string_view text) : text_(text) {}

  bool Read();  // false when the file is not whole

 private:
  // A component being read: its drawing, and where it goes.
  struct Instance {
    PdifDrawing* Drawing;
    TextString Designator;
    Length X = 0, Y = 0, ShiftX = 0, ShiftY = 0;
    double Angle = 0, ScaleX = 1, ScaleY = 1;
    bool OnBottom = false, IsMirrored = false, ShowDesignator = false;
    std::vector<TextString> PinTexts{};
    std::vector<std::pair<int, std::string>> PadNets{};
  };

  // Blocks: `read` gets the word of each one and leaves its end to this.
  void ForEachBlock(FunctionRef<void(const std::string& word)> read);
  void ReadGroup();
  Length ReadLength();

  void ReadEnvironment();
  void ReadDetail();
  void ReadPadDefinitions();
  void ReadPadStack();
  void CompletePadStacks();
  void ReadGraphics(bool isInNet);
  void ReadNets();
  void ReadDefinition();
  void ReadSymbol();
  void ReadInstance();
  void ReadPlacement(Instance& instance);
  void ReadExtraTexts();
  void ReadPad();
  void ReadPadNets(Instance& instance);

  void ReadTextBlock(std::vector<TextString>* pinTexts);
  void ReadPolyline();
  void ReadPolygon();
  void TakeFilledOutline(const Polygon& polygon);
  static std::vector<WorldPoint> OutlineOf(const Polygon& polygon);
  void ReadVia();
  void TakeTrack(Length x1, Length y1, Length x2, Length y2);
  void TakeArc(double x, double y, double radius, Real start, Real end);
  void TakeString(TextString string);
  TextString NewText(std::string_view text, Length x, Length y) const;
  void Align(TextString& string) const;
  int LayerOfName(std::string_view name) const;

  static void ScaleAndMirror(Instance& instance);
  static void MoveIntoPlace(Instance& instance);
  void PlaceComponent(Instance& instance, const std::string& pattern);
  void PlaceVia(const PdifDrawing::PlacedVia& via, Component* owner, Net* net);
  Pad* PlacePad(Pad image, Component* owner);
  Net* FindOrCreateNet(std::string_view name);
  void SetUpNetlist(bool convert);
  void PolygonToCopper(Polygon* polygon);

  struct Attributes {
    Length Width, TextHeight;
    int Layer = TopOverlayLayer, Rotation = 0;
    bool Mirror = false;
    char Horizontal = 0, Vertical = 0;  // L, R, C and T, B, C
    Attributes();
  };

  PdifText text_;
  ForeignNames names_;
  Attributes attributes_;
  double unit_ = 1;
  std::vector<PdifLayer> layers_;
  std::array<PdifPadStack, 256> padStacks_;
  std::vector<PdifDefinition> definitions_;
  std::unordered_map<std::string, std::size_t> definitionsByName_, definitionsByPattern_;
  std::vector<Polygon*> polygons_;
  std::unordered_map<Via*, int> viaStacks_;
  std::vector<Pad*> nodePads_;      // of components, in the order of the file
  PdifDrawing* drawing_ = nullptr;  // of the component being read; null: the board
  Net* net_ = nullptr;
  LeftOut notMade_;
};

}  // namespace kdx
