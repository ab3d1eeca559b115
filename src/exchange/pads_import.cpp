// pads_import.cpp: reads a PADS file section by section: settings, texts, lines and copper.
#include "exchange/pads_import.h"

#include <algorithm>

#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "boarddb/transform.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/text_lookups.h"
#include "common/texts.h"
#include "common/value_scope.h"
#include "exchange/foreign_boards.h"
#include "exchange/foreign_records.h"
#include "exchange/outline_to_fills.h"
#include "geometry/angles.h"
#include "platform/files.h"
#include "platform/input.h"

namespace kdx {

namespace {

// Turns the text of a PADS file into records on the current board. ImportPads asks for the layer
// table, reads the file whole and runs PadsReader, whose Read hands each section to a method; that
// method returns the word which ended its section, and this is the next header. Scale and origin
// are kept in the reader and set by the settings section, so they hold for what follows it. Pieces
// of lines and copper are read completely before they are placed as tracks, arcs or fills. At the
// end the board is moved out of negative coordinates.
bool Contains(std::string_view text, std::string_view key) { return text.find(key) != std::string_view::npos; }

class PadsLayersDialog : public TProgramDialog {
 public:
  PadsLayersDialog() : TProgramDialog("PADS_LAYERS") {
    // Field 200 + n belongs to PADS level n, and the choice goes straight into the option table
    // that LayerOfLevel reads.
    for (int n = 1; n <= 30; ++n) BindChoice(200 + n, Options->PadsLoaderLayers[n], 1);
    OnClick(101, [this] { End(ButtonOk); });
  }

 protected:
  void Opening() override {
    std::vector<std::string> names;
    for (int layer = 1; layer <= layerCount; ++layer) names.push_back(GetLayerName(layer));
    for (int n = 1; n <= 30; ++n) SetEntries(200 + n, names);
    TProgramDialog::Opening();
  }
};

}  // namespace

std::int16_t PadsReader::LayerOfLevel(int level) const {
  if (level == 0) return MultiLayer;
  // The range is tested before the table is indexed. Levels outside 1 to 30 are passed on as 0,
  // which is no layer, and LegalLayer replaces it.
  return level > 0 && level <= 30 ? LegalLayer(Options->PadsLoaderLayers[level]) : LegalLayer(0);
}

void PadsReader::Read() {
  // A header only has to contain one of these keys, and the first that fits wins. The parts need
  // their fourth letter or star, as "*PART" alone would fit decals, part types and parts alike.
  static constexpr std::pair<const char*, Section> sections[] = {
      {"*PCB*", &PadsReader::ReadSettings}, {"*MAT", &PadsReader::SkipSection},  {"*TEX", &PadsReader::ReadTexts},
      {"*LIN", &PadsReader::ReadLines},     {"*PARTD", &PadsReader::ReadDecals}, {"*PARTT", &PadsReader::ReadPartTypes},
      {"*PART*", &PadsReader::ReadParts},   {"*CON", &PadsReader::SkipSection},  {"*NET*", &PadsReader::SkipSection},
      {"*ROU", &PadsReader::ReadRoutes}};
  std::string header;
  while (text_.GoesOn() && !Contains(header = UpperCase(header), "*END*")) {
    if (Contains(header, "*PADS") || Contains(header, "*SCHEMA")) {
      text_.Line();
      ReadFileHeader(header);
      header = text_.Word();
      continue;
    }
    const auto section = std::find_if(std::begin(sections), std::end(sections),
                                      [&](const auto& known) { return Contains(header, known.first); });
    if (section == std::end(sections)) {
      // An unknown word is passed over, and the search goes on word by word until a known header
      // turns up.
      header = text_.Word();
      continue;
    }
    text_.Line();
    header = (this->*section->second)();
  }
  names_.TellApart();
  if (!OperationAborted && !Contains(header, "*END*")) ShowFileCorruptionMessage();  // it was cut off
}

void PadsReader::ReadFileHeader(const std::string& word) {
  hasRecordUnits_ = !word.starts_with("*PADS-PCB") && !word.starts_with("*SCHEMA-PCB");
  // This factor enters text_.Scale when UNITS is read. With -INCHES* and imperial units, a value
  // of 1 counts as 1000 mils; with -BASIC* it takes 38100 to make one mil.
  headerScale_ = !hasRecordUnits_ ? 1 : Contains(word, "-BASIC*") ? 1.0 / 38100 : Contains(word, "-INCHES*") ? 1000 : 1;
}

std::string PadsReader::SkipSection() {
  std::string word;
  // The loop needs no body: NextRecord moves on by itself and leaves the header of the next
  // section in the word.
  while (text_.NextRecord(word)) {
  }
  return word;
}

std::string PadsReader::ReadSettings() {
  // Keys are searched for inside the word, and the first match wins. Each function reads its own
  // values from the text, so the order of its reads is the order in the file.
  static constexpr std::pair<std::string_view, void (*)(PadsReader&)> settings[] = {
      {"USERGRID", [](PadsReader& r) { SetSnapGrid(r.text_.Distance()); }},
      {"WORKLEVEL", [](PadsReader& r) { SetCurrentLayer(r.LayerOfLevel(r.text_.Integer())); }},
      {"VIAMODE",
       [](PadsReader& r) {
         RouterSettings& router = GetRouterSettings();
         // The comparison gives 1 for B and 0 for anything else, and the blind via options follow
         // it.
         router.ViaType = UpperCase(r.text_.Word()) == "B";
         Options->BlindVias = router.BlindBuriedVias = router.ViaType != 0;
       }},
      // The width only holds while the file is read.
      {"LINEWIDTH", [](PadsReader& r) { Options->CurrentTrackWidth = std::max(r.text_.Distance(), 1); }},
      {"TEXTSIZE", [](PadsReader& r) { Options->CurrentStringHeight = r.ReadTextHeight(); }},
      {"DOTGRID",
       [](PadsReader& r) {
         const Length grid = r.text_.Distance();
         SetVisibleGrid1(grid);
         SetVisibleGrid2(grid);
       }},
      {"ORIGIN",
       [](PadsReader& r) {
         r.Origin.X = r.text_.Distance();
         r.Origin.Y = r.text_.Distance();
       }},
      {"REFNAMESIZE",
       [](PadsReader& r) {
         Options->CommentTextDefaults.Height = Options->DesignatorTextDefaults.Height = r.ReadTextHeight();
       }},
      {"PADTOPAD",
       [](PadsReader& r) {
         DesignRuleSettings& rules = GetDesignRuleSettings();
         rules.PadClearance = rules.ViaClearance = r.ReadClearance();
       }},
      {"TRACKTOTRACK",
       [](PadsReader& r) {
         DesignRuleSettings& rules = GetDesignRuleSettings();
         rules.TrackClearance = rules.ArcClearance = rules.FillClearance = rules.TextClearance = r.ReadClearance();
       }},
      {"UNITS",
       [](PadsReader& r) {
         const int units = r.text_.Integer();
         if (units < 0 || units > 2) return;
         SetDisplayImperial(units != 1);
         // One millimetre is 1 / 0.0254 = 39.37 mils. Distances read before this line were taken
         // at the old scale, and a unit outside 0 to 2 leaves that scale in force.
         r.text_.Scale = (units == 1 ? unitsPerMil / 0.0254 : unitsPerMil) * r.headerScale_;
       }},
      {"SROUTGRID", [](PadsReader& r) { GetRouterSettings().TrackWidth = std::max(r.text_.Distance(), 1); }},
  };
  // Indexed by level from 1, with -1 for a level the file doesn't mention. They are applied after
  // the loop in the order of the levels, so where two levels share a layer the higher one wins.
  std::array<int, 31> directions;
  directions.fill(-1);
  std::string word;
  while (text_.NextRecord(word)) {
    const std::string key = UpperCase(word);
    const auto known =
        std::ranges::find_if(settings, [&](const auto& setting) { return Contains(key, setting.first); });
    if (known != std::end(settings)) {
      known->second(*this);
      continue;
    }
    // The key has ten letters and one more character before the number, which therefore begins at
    // index 11.
    const auto level =
        key.starts_with("ROUTLYRDIR") && key.size() > 11 ? ParseWholeNumber(key.substr(11)) : std::nullopt;
    if (level && *level >= 1 && *level <= 30) directions[*level] = std::clamp(text_.Integer(), 0, 3);
    text_.Line();
  }
  for (int level = 1; level <= 30; ++level) {
    const int layer = LayerOfLevel(level);
    // Levels mapped to anything beyond the bottom layer are passed over, as only layers up to
    // there are given a direction here.
    if (directions[level] >= 0 && layer <= BottomLayer)
      GetRouterSettings().LayerDirection[layer] = static_cast<std::uint8_t>(directions[level]);
  }
  return word;
}

// The width of the lines stands behind it.
Length PadsReader::ReadTextHeight() {
  const Length height = std::max(PadsTextHeight(text_.Distance()), Mil(1));
  text_.Distance();
  return height;
}

// Each of the two that keep it has half.
Length PadsReader::ReadClearance() { return Length((std::int64_t{text_.Distance()} + 1) / 2); }

// The line with the place, whose first word may be read already, and the line with the text.
void PadsReader::ReadText(PadsLine first, WorldPoint origin) {
  TextString text = StringTemplate;
  // The sum is made in double and then held to the board, so that a far place plus the origin
  // can't overflow.
  text.X = HoldToBoard(double(first.Distance()) + origin.X);
  text.Y = HoldToBoard(double(first.Distance()) + origin.Y);
  text.Rotation = NormaliseTurn(first.Integer());
  text.Layer = LayerOfLevel(first.Integer());
  text.Height = std::max(PadsTextHeight(first.Distance()), Mil(1));
  text.Font = 2;
  text.LineWidth = StringStrokeWidth(text.Height);
  first.Integer();
  text.Mirrored = Contains(UpperCase(first.Rest()), "M");
  // The text itself is on the next line, of which at most 80 characters are kept. It is read even
  // after a stop; only the placing is left out.
  text.Text = CutText(text_.Line().Rest(), 80);
  if (!OperationAborted) PlaceForeign(NewString, text);
}

std::string PadsReader::ReadTexts() {
  std::string word;
  while (text_.NextRecord(word)) {
    // NextRecord has already taken the first word, so it is put back in front of the rest to give
    // ReadText a whole line.
    const std::string line = word + " " + text_.Line().Rest();
    ReadText({line, text_.Scale}, Origin);
  }
  return word;
}

PadsPiece PadsReader::ReadPiece(std::int16_t (PadsReader::*layerOf)(int level) const) {
  const std::string kind = UpperCase(text_.Word());
  PadsPiece piece;
  // Any word not listed here counts as closed copper.
  piece.Kind = kind == "OPEN"                         ? PadsPieceKind::Open
               : kind == "CLOSED"                     ? PadsPieceKind::Closed
               : kind == "CIRCLE" || kind == "CIRCUT" ? PadsPieceKind::Circle
               : kind == "COPOPN"                     ? PadsPieceKind::OpenCopper
                                                      : PadsPieceKind::ClosedCopper;
  PadsLine line = text_.Line();
  const int corners = line.Integer();
  piece.Width = line.Distance();
  piece.Layer = (this->*layerOf)(line.Integer());
  for (int n = 0; n < corners && text_.GoesOn(); ++n) {
    PadsLine at = text_.Line();
    PadsCorner corner;
    corner.At.X = at.Distance();
    corner.At.Y = at.Distance();
    if (at.HasMore()) {
      // Tenths of a degree, and the square around the circle.
      const int start = (at.Integer() + 5) / 10, sweep = (at.Integer() + 5) / 10;
      // A negative sweep runs clockwise, so the ends are exchanged to make it counter-clockwise:
      // start 90 with sweep -90 becomes 360 to 90, which PlaceArc folds to 0 to 90.
      corner.Arc = sweep < 0 ? PadsArc{Real(start + sweep + 360), Real(start), {}}
                             : PadsArc{Real(start), Real(start + sweep), {}};
      at.Integer();
      corner.Arc->Circle.X1 = at.Distance();
      corner.Arc->Circle.Y1 = at.Distance();
      corner.Arc->Circle.X2 = at.Distance();
      corner.Arc->Circle.Y2 = at.Distance();
    }
    piece.Corners.push_back(corner);
  }
  return piece;
}

namespace {

// Where the corners of a piece lie on the board, and whose its copper is.
struct PiecePlace {
  WorldPoint Origin;
  kdx::Net* Net;
  Component* Owner;

  WorldPoint At(double x, double y) const { return {HoldToBoard(x + Origin.X), HoldToBoard(y + Origin.Y)}; }
  WorldPoint At(const PadsCorner& corner) const { return At(corner.At.X, corner.At.Y); }
};

void PlaceArc(const PadsPiece& piece, const PiecePlace& place, WorldPoint centre, double radius, Real start, Real end) {
  Arc image = ArcTemplate;
  image.X = centre.X;
  image.Y = centre.Y;
  image.Radius = HoldToBoard(radius);
  image.Width = std::max(piece.Width, 1);
  image.Layer = piece.Layer;
  // Adding two turns first keeps fmod from giving a negative angle: -90 becomes 630 and then 270.
  image.StartAngle = std::fmod(start + 720, 360);
  image.EndAngle = end - start >= 360 ? image.StartAngle + 360 : std::fmod(end + 720, 360);
  // A full circle that starts at 90 would end at 450; as the start of a circle doesn't matter, it
  // becomes 0 to 360.
  if (image.EndAngle > 360) image.StartAngle = 0, image.EndAngle = 360;
  if (Arc* made = PlaceForeign(NewArc, image, place.Owner)) SetNet(made, place.Net);
}

void PlaceTrack(const PadsPiece& piece, const PiecePlace& place, WorldPoint from, WorldPoint to) {
  Track image = TrackTemplate;
  image.X1 = from.X;
  image.Y1 = from.Y;
  image.X2 = to.X;
  image.Y2 = to.Y;
  image.Width = std::max(piece.Width, 1);
  image.Layer = piece.Layer;
  image.UserPlaced = true;
  if (Track* made = PlaceForeign(NewTrack, image, place.Owner)) SetNet(made, place.Net);
}

void PlaceEdges(const PadsPiece& piece, const PiecePlace& place) {
  // Corner n closes the edge from corner n - 1, so the first corner places nothing unless it
  // carries an arc.
  for (std::size_t n = 0; n < piece.Corners.size() && !OperationAborted; ++n) {
    const PadsCorner& to = piece.Corners[n];
    if (to.Arc) {
      const WorldBox& c = to.Arc->Circle;
      const double radius = std::max((double(c.X2) - c.X1) / 2, (double(c.Y2) - c.Y1) / 2);
      PlaceArc(piece, place, place.At(c.X1 + radius, c.Y1 + radius), radius, to.Arc->StartAngle, to.Arc->EndAngle);
    }
    // The arc of the previous corner already covers the way to this one, and a track would cut
    // across it.
    if (n == 0 || piece.Corners[n - 1].Arc) continue;
    const PadsCorner& from = piece.Corners[n - 1];
    if (piece.Kind != PadsPieceKind::Circle) {
      PlaceTrack(piece, place, place.At(from), place.At(to));
      continue;
    }
    // The two corners of a circle are the ends of a diameter: (0, 0) and (100, 0) give the centre
    // (50, 0) and the radius 50.
    const double width = std::abs(double(to.At.X) - from.At.X), height = std::abs(double(to.At.Y) - from.At.Y);
    const WorldPoint centre = place.At((double(to.At.X) + from.At.X) / 2, (double(to.At.Y) + from.At.Y) / 2);
    PlaceArc(piece, place, centre, std::max(width, height) / 2, 0, 360);
  }
}

void FillPiece(const PadsPiece& piece, const PiecePlace& place) {
  std::vector<WorldPoint> outline;
  for (const PadsCorner& corner : piece.Corners) outline.push_back(place.At(corner));
  // FillOutline lays its copper on the current layer, so that has to be set first; ImportPads puts
  // the old one back after reading.
  SetCurrentLayer(piece.Layer);
  // Tracks are laid 4 units closer than they are wide. Copper of a component is widened by that
  // much, which makes the spacing equal to the width of the piece.
  FillOutline(outline, piece.Width + (place.Owner ? 4 : 0), place.Net, place.Owner);
}

}  // namespace

void PadsReader::PlacePiece(const PadsPiece& piece, WorldPoint origin, Net* net, Component* owner) {
  const bool isFilled = piece.Kind == PadsPieceKind::ClosedCopper;
  const PiecePlace place{origin, net, owner};
  // Closed copper on the board gets its edges drawn as well as its inside filled; in a component
  // only the filling is made.
  if (!isFilled || !owner) PlaceEdges(piece, place);
  if (isFilled) FillPiece(piece, place);
}

std::string PadsReader::ReadLines() {
  std::string word;
  while (text_.NextRecord(word)) {
    PadsLine line = text_.Line();
    line.Word();
    // Values in braces are evaluated from left to right, so X is read before Y; arguments in
    // parentheses wouldn't promise that.
    const WorldPoint origin{HoldToBoard(double(line.Distance()) + Origin.X),
                            HoldToBoard(double(line.Distance()) + Origin.Y)};
    const int pieces = line.Integer();
    std::string signal = DecodeText(line.Word());
    int texts = 0;
    // A number of up to four characters is the count of texts, and the signal follows it: "2 GND"
    // means two texts and the net GND, while "GND" alone means no texts.
    if (const auto count = signal.size() <= 4 ? ParseWholeNumber(signal) : std::nullopt; count && !signal.empty()) {
      texts = *count;
      signal = DecodeText(line.Word());
    }
    for (int n = 0; n < pieces && text_.GoesOn(); ++n) {
      const PadsPiece piece = ReadPiece(&PadsReader::LayerOfLevel);
      const bool isCopper = piece.Kind == PadsPieceKind::OpenCopper || piece.Kind == PadsPieceKind::ClosedCopper;
      PlacePiece(piece, origin, isCopper && !signal.empty() ? names_.NetOf(signal) : nullptr, nullptr);
    }
    for (int n = 0; n < texts && text_.GoesOn(); ++n) ReadText(text_.Line(), origin);
  }
  return word;
}

void MoveIntoBoardArea() {
  ComputeBoardExtents();
  const WorldBox area = CurrentBoard->BoardArea;
  const auto isWide = [](Length from, Length to) { return std::int64_t{to} - from >= maxCoordinate; };
  // Nothing is moved when no coordinate is negative, or when the board is as wide or high as the
  // whole range and no shift could make it fit.
  if ((area.X1 >= 0 && area.Y1 >= 0) || isWide(area.X1, area.X2) || isWide(area.Y1, area.Y2)) return;
  const auto shift = [](Length from, Length to) {
    // The lower edge is to come to 100 mils: from -250 the shift is 350, from 300 it is 0. It is
    // cut back where the upper edge would pass the largest coordinate, and stays in whole mils so
    // that places on a mil grid remain on it.
    const double wanted = std::nearbyint(std::max(0.0, double(Mil(100)) - from) / unitsPerMil);
    return Length(std::min(wanted, std::floor((double(maxCoordinate) - to) / unitsPerMil)) * unitsPerMil);
  };
  SetTransformOffset(shift(area.X1, area.X2), shift(area.Y1, area.Y2));
  SetTransformCenter(0, 0);
  SetTransformRotation(0, false);
  RelocateBoard();
}

bool ImportPads(const std::string& fileName) {
  if (PadsLayersDialog().Run() != ButtonOk) {
    OperationAborted = true;
    return false;
  }
  const std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) {
    ReportUnreadableFile();
    return false;
  }
  // Progress is estimated at one step for 30 bytes, and the size is capped so that it fits an int.
  const ProgressPhase phase(GetLoadingCaption() + fileName + " (PADS-PCB)",
                            int(std::min<std::size_t>(text->size(), 1 << 30) / 30));
  PadsReader reader(*text);
  {
    // Reading changes the track width and the current layer. The scope restores the width, and the
    // layer is put back by hand.
    const ValueScope width(Options->CurrentTrackWidth);
    const int layer = GetCurrentLayer();
    reader.Read();
    SetCurrentLayer(layer);
  }
  if (!OperationAborted && !reader.NotMade.IsEmpty()) ShowStopMessage(reader.NotMade.Text());
  // RefuseEmptyBoard has an effect besides its answer: it reports an empty board and sets
  // OperationAborted.
  const bool isWhole = !OperationAborted && !RefuseEmptyBoard();
  if (isWhole) {
    // The boxes of the components are computed before the extents of the board.
    ForEachComponent(ComputeComponentBox);
    ComputeBoardExtentsByMembers();
    for (int layer = 1; layer <= layerCount; ++layer) SetLayerVisible(layer, IsLayerUsed(layer));
    SetOrigin(reader.Origin.X, reader.Origin.Y);
  }
  SetSnapGrid(Mil(20));
  MoveIntoBoardArea();
  ClearBoardModified();
  if (reader.ViasMadeThrough > 0) {
    Beep();
    ShowStopMessage(LoadResourceText(324) + "\r" + LongToStr(reader.ViasMadeThrough) + LoadResourceText(325));
  }
  return isWhole;
}

}  // namespace kdx
