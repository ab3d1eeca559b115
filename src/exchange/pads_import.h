// pads_import.h: the state that the sections of a PADS file share while it is read.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "boarddb/records.h"
#include "common/left_out.h"
#include "exchange/foreign_names.h"
#include "exchange/pads_text.h"

namespace kdx {

// A line of the drawing or of the copper; `Arc` begins at its corner.
struct PadsArc {
  Real StartAngle, EndAngle;
  WorldBox Circle;
};
struct PadsCorner {
  WorldPoint At;
  std::optional<PadsArc> Arc;
};
enum class PadsPieceKind { Open, Closed, Circle, OpenCopper, ClosedCopper };
struct PadsPiece {
  PadsPieceKind Kind;
  Length Width;
  std::int16_t Layer;
  std::vector<PadsCorner> Corners;
};

struct PadsPadStack {
  struct Face {
    Length Size = Mil(50), OtherSize = Mil(50);
    std::string Shape = "R";
  };
  int Pin = 0;  // 0: for every pin
  std::int16_t Layer = MultiLayer;
  Face Top, Inner, Bottom;
  Length Drill = 0, FingerOffset = 0;
  int FingerAngle = 0;
};

struct PadsDecalText {
  Length X, Y, Height;
  int Rotation;
  std::int16_t Layer;
  bool Mirrored;
  std::string Text;
};

struct PadsDecal {
  std::string Name;
  Length DesignatorDX = 0, DesignatorDY = 0;
  int TextRotation = 0;
  std::vector<PadsPiece> Pieces;
  std::vector<WorldPoint> Terminals;
  std::vector<PadsPadStack> PadStacks;
  std::vector<PadsDecalText> Texts;

  const PadsPadStack& StackOf(int pin) const;  // a plain one when there is none
};

struct PadsPartType {
  std::vector<const PadsDecal*> Decals;  // null for one that was not read
  std::vector<std::string> PinNames;
};

// What its line says of a part.
struct PadsPartPlace {
  WorldPoint At;
  Real Rotation;
  bool IsLocked, IsTurnedOver;
  Length LabelDX, LabelDY;  // 0, 0: as in the decal
  int LabelRotation, Alternative;
};

class PadsReader {
 public:
  explicit PadsReader(std::string_view text) : text_(text) {}

  void Read();
  WorldPoint Origin{};
  int ViasMadeThrough = 0;
  LeftOut NotMade;  // for want of something else in the file

 private:
  using Section = std::string (PadsReader::*)();  // reads its records; answers the word that begins the next one

  void ReadFileHeader(const std::string& word);
  std::string ReadSettings();
  Length ReadTextHeight();
  Length ReadClearance();
  std::string ReadTexts();
  std::string ReadLines();
  std::string ReadDecals();
  std::string ReadPartTypes();
  std::string ReadParts();
  std::string ReadRoutes();
  std::string SkipSection();

  std::int16_t LayerOfLevel(int level) const;
  void ReadText(PadsLine first, WorldPoint origin);
  PadsPiece ReadPiece(std::int16_t (PadsReader::*layerOf)(int level) const);
  std::int16_t DecalLayerOf(int level) const;
  PadsPadStack ReadPadStack();
  void TakeRecordUnits(std::string_view word);
  const PadsDecal* FindDecal(const std::string& name) const;        // the last one of that name, or null
  const PadsPartType* FindPartType(const std::string& word) const;  // null when there is none
  PadsPartPlace ReadPartPlace();
  void PlacePart(const std::string& designator);
  static void PlaceLabels(Component* component, const PadsDecal& decal, const PadsPartPlace& place,
                          const std::string& designator, const std::string& type);
  static void PlacePiece(const PadsPiece& piece, WorldPoint origin, Net* net, Component* owner);
  void PlacePads(const PadsDecal& decal, const PadsPartType& type, Component* component, const std::string& designator);

  NetNode* NodeOf(Net* net, std::string_view componentAndPin);
  void ReadConnection(Net* net, PadsLine line, char& state);
  struct Corner {  // of a way, which goes on from it on its layer
    static constexpr int noLevel = -1;
    WorldPoint At;
    int Level = noLevel;  // of the file
    int Layer = 0;
    bool NamesVia = false, IsBuried = false;
  };
  Corner ReadCorner(PadsLine& line, Length& width) const;  // the width stays where none is given
  void ReadPath(Net* net, Connection* connection, char state);
  void PlaceTrack(const Corner& from, const Corner& to, Length width, Net* net, Connection* connection);
  void PlaceVia(WorldPoint at, Net* net, Connection* connection, bool isBuried, int layerA, int layerB);

  PadsText text_;
  ForeignNames names_;
  double headerScale_ = 1;
  bool hasRecordUnits_ = false;
  std::vector<std::unique_ptr<PadsDecal>> decals_;
  std::unordered_map<std::string, const PadsDecal*> decalsByName_;
  std::unordered_map<std::string, Pad*> pins_;  // by designator, in capitals, and pin: "U1.7"
  std::map<std::string, PadsPartType> partTypes_;
  std::map<std::pair<const Net*, const Pad*>, NetNode*> nodes_;
};

}  // namespace kdx
