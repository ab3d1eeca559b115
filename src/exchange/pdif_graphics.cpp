// pdif_graphics.cpp: texts, lines, arcs, polygons and vias, on the board or in a component, and the library of pads.
#include <algorithm>

#include "boarddb/extents.h"
#include "boarddb/templates.h"
#include "common/options.h"
#include "common/value_scope.h"
#include "exchange/foreign_records.h"
#include "exchange/outline_to_fills.h"
#include "exchange/pdif_import.h"
#include "geometry/angles.h"

namespace kdx {

// Reads graphics, texts, polygons and pads, and builds the library of pad stacks. The Read methods
// parse blocks and pass results to the Take methods, which share one switch: while drawing_ is
// set, primitives are collected there for a component, otherwise they go onto the board, with net_
// where one applies. Layer, width and text style come from attributes_ as it stands at that
// moment. Pad stacks must be read and completed before ReadPad uses them, as it copies their
// values.
TextString PdifReader::NewText(std::string_view text, Length x, Length y) const {
  TextString string = StringTemplate;
  string.Text = CutText(text, 254);
  string.X = x;
  string.Y = y;
  string.Height = std::max(attributes_.TextHeight, 1);
  string.Rotation = NormaliseTurn(attributes_.Rotation);
  string.Mirrored = attributes_.Mirror;
  string.Layer = LegalLayer(attributes_.Layer);
  string.Font = 2;
  string.LineWidth = StringStrokeWidth(string.Height);
  return string;
}

// Moves it so that its box lies at its place as the attributes say.
void PdifReader::Align(TextString& string) const {
  ComputeStringBox(string);
  const Length width = string.BoxX2 - string.BoxX1, height = string.BoxY2 - string.BoxY1;
  // The sums are made in doubles and limited to the board at the end. For a centred text 300 wide,
  // X moves by -150; if it is also turned, the full width is added back, which gives +150.
  double x = string.X, y = string.Y;
  if (attributes_.Horizontal == 'R') x -= width;
  if (attributes_.Horizontal == 'C') x -= width / 2;
  if (string.Rotation != 0) x += width;
  if (attributes_.Vertical == 'T') y -= height;
  if (attributes_.Vertical == 'C') y -= height / 2;
  string.X = HoldToBoard(x);
  string.Y = HoldToBoard(y);
}

void PdifReader::TakeString(TextString string) {
  Align(string);
  if (drawing_)
    drawing_->Strings.push_back(string);
  else if (TextString* made = PlaceForeign(NewString, string))
    SetNet(made, net_);
}

void PdifReader::TakeTrack(Length x1, Length y1, Length x2, Length y2) {
  Track track = TrackTemplate;
  track.X1 = x1;
  track.Y1 = y1;
  track.X2 = x2;
  track.Y2 = y2;
  // The width in force may be 0, so a track gets at least one unit.
  track.Width = std::max(attributes_.Width, 1);
  track.Layer = LegalLayer(attributes_.Layer);
  track.UserPlaced = true;
  if (drawing_)
    drawing_->Tracks.push_back(track);
  else if (Track* made = PlaceForeign(NewTrack, track))
    SetNet(made, net_);
}

void PdifReader::TakeArc(double x, double y, double radius, Real start, Real end) {
  Arc arc = ArcTemplate;
  arc.X = HoldToBoard(x);
  arc.Y = HoldToBoard(y);
  arc.Radius = HoldToBoard(std::abs(radius));
  // Equal angles mean a full circle, not an empty arc: 90 and 90 become 0 and 360.
  arc.StartAngle = start == end ? 0 : NormaliseAngle(start);
  arc.EndAngle = start == end ? 360 : NormaliseAngle(end);
  arc.Width = std::max(attributes_.Width, 1);
  arc.Layer = LegalLayer(attributes_.Layer);
  if (drawing_)
    drawing_->Arcs.push_back(arc);
  else if (Arc* made = PlaceForeign(NewArc, arc))
    SetNet(made, net_);
}

void PdifReader::ReadGraphics(bool isInNet) {
  ForEachBlock([&](const std::string& word) {
    if (word == "T") return ReadTextBlock(nullptr);
    if (word == "POLY") return ReadPolygon();
    // Outside nets and components a via is passed over.
    if (word == "V" && (isInNet || drawing_)) return ReadVia();
    // The same list of points is called W within a net and L elsewhere; the other word is ignored
    // in each case.
    if (word == (isInNet ? "W" : "L")) return ReadPolyline();
    if (word == "NN" && isInNet && net_) {
      // The name of the net is written once at each of the points listed.
      while (text_.HasValue()) {
        const Length x = ReadLength();
        TakeString(NewText(net_->Name, x, ReadLength()));
      }
    }
    // Rectangles, circles and arcs are taken only outside nets.
    if (isInNet) return;
    if (word == "R" || word == "FR") {
      // Declarators of one statement are initialised from left to right, so the numbers are read
      // in the order of the file.
      const Length x1 = ReadLength(), y1 = ReadLength(), x2 = ReadLength(), y2 = ReadLength();
      if (word == "R") {
        TakeTrack(x1, y1, x1, y2);
        TakeTrack(x1, y2, x2, y2);
        TakeTrack(x2, y2, x2, y1);
        return TakeTrack(x2, y1, x1, y1);
      }
      Fill fill = FillTemplate;
      fill.X1 = x1;
      fill.Y1 = y1;
      fill.X2 = x2;
      fill.Y2 = y2;
      fill.Layer = LegalLayer(attributes_.Layer);
      drawing_ ? drawing_->Fills.push_back(fill) : void(PlaceForeign(NewFill, fill));
    }
    if (word == "A" || word == "C") {
      const Length x = ReadLength(), y = ReadLength(), radius = ReadLength();
      const int start = word == "A" ? text_.Integer() : 0;
      TakeArc(x, y, radius, start, word == "A" ? text_.Integer() : 360);
    }
    if (word == "ARC") {
      const Length x = ReadLength(), y = ReadLength(), x1 = ReadLength(), y1 = ReadLength(), x2 = ReadLength();
      const Length y2 = ReadLength();
      // The radius is the distance from the centre to the first point; the second point only
      // supplies an angle. With the centre at 0,0 and the first point at 300,400 the radius is
      // 500.
      TakeArc(x, y, std::hypot(double(x1) - x, double(y1) - y), AngleOfPoint(x1, y1, x, y), AngleOfPoint(x2, y2, x, y));
    }
  });
}

// Words that stand where the place is expected belong to the text.
void PdifReader::ReadTextBlock(std::vector<TextString>* pinTexts) {
  std::string text(CutText(text_.String(), 32));
  std::vector<double> place;
  // A word that is no number is added to the text and the search for the place starts over: in A B
  // 100 200, the word B joins the text and the place is 100,200.
  while (place.size() < 2 && text_.HasValue()) {
    if (const auto number = text_.Number()) {
      place.push_back(*number);
    } else {
      text += "\" " + text_.LastToken;
      place.clear();
    }
  }
  // Without a complete place there is no text at all.
  if (place.size() < 2) return;
  TextString string = NewText(text, HoldToBoard(place[0] * unit_), HoldToBoard(place[1] * unit_));
  // Texts of pins are aligned now but held back, since MoveIntoPlace treats them differently from
  // the rest of the drawing.
  if (pinTexts) {
    Align(string);
    return pinTexts->push_back(string);
  }
  // An ordinary text inside a net's block must not belong to the net, unlike the texts that repeat
  // its name, so net_ is set aside while it is taken.
  Net* const net = std::exchange(net_, nullptr);
  TakeString(string);
  net_ = net;
}

void PdifReader::ReadPolyline() {
  Length x = ReadLength(), y = ReadLength();
  // Each further point makes one track from the point before it, so four points give three tracks
  // and a lone point gives none.
  while (text_.HasValue()) {
    const Length nextX = ReadLength(), nextY = ReadLength();
    TakeTrack(x, y, nextX, nextY);
    x = nextX;
    y = nextY;
  }
}

void PdifReader::ReadPolygon() {
  Polygon image;
  image.Net = nullptr;
  image.Layer = LegalLayer(attributes_.Layer);
  image.VerticalHatch = false;
  image.PourOverSameNet = true;
  image.Grid = image.TrackWidth = 10;
  int vertices = 0;
  ForEachBlock([&](const std::string& word) {
    if (word == "POLYAP") {
      image.Grid = image.TrackWidth = ReadLength();
      if (image.Grid <= 0) image.Grid = image.TrackWidth = Mil(10);
    }
    if (word != "OL") return;
    // The number in front of the points is read only to get past it; otherwise it would be taken
    // for the first X.
    text_.Integer();
    while (text_.HasValue()) {
      const Length x = ReadLength(), y = ReadLength();
      // Points beyond the limit are still read but dropped. The limit leaves room in the array for
      // the closing vertex that is added below. Several OL blocks run on into one outline.
      if (vertices < maxVertices - 2) image.Vertices[vertices++] = {x, y};
    }
  });
  while (vertices > 1 && image.Vertices[vertices - 1] == image.Vertices[0]) --vertices;  // it is closed here
  if (vertices < 3) return;
  // The first vertex is repeated at the end: a square given with five points is cut to four, and
  // LastVertex is then 4, the index of the repeat.
  image.Vertices[vertices] = image.Vertices[0];
  image.LastVertex = static_cast<std::int16_t>(vertices);
  if (drawing_) return TakeFilledOutline(image);
  Polygon* polygon = NewPolygon(image);
  if (!polygon) return;
  SetNet(polygon, net_);
  polygons_.push_back(polygon);
}

// Components own no polygons, but the copper that one stands for.
void PdifReader::TakeFilledOutline(const Polygon& polygon) {
  const std::vector<WorldPoint> outline = OutlineOf(polygon);
  // A slanted outline is also drawn edge by edge, with the last edge leading back to the first
  // point. TakeTrack takes its width from attributes_, so that is replaced for the time being.
  if (!IsRectangularOutline(outline)) {
    const ValueScope width(attributes_.Width, polygon.Grid);
    for (std::size_t n = 0; n < outline.size(); ++n) {
      const WorldPoint &from = outline[n], &to = outline[(n + 1) % outline.size()];
      TakeTrack(from.X, from.Y, to.X, to.Y);
    }
  }
  // OutlineToFills is given only the outline, so the layer and the track width are set beforehand
  // as current values.
  SetCurrentLayer(polygon.Layer);
  const ValueScope width(Options->CurrentTrackWidth, ToLength(double(polygon.Grid) + 4));
  for (PrimitiveHeader* made : OutlineToFills(outline)) {
    // The results are records of their own, so each is copied into the drawing first, then removed
    // and freed; after that the pointer must not be used.
    if (made->Kind == RecordKind::Fill)
      drawing_->Fills.push_back(*static_cast<Fill*>(made));
    else
      drawing_->Tracks.push_back(*static_cast<Track*>(made));
    RemoveRecord(made);
    FreeRecord(made);
  }
}

void PdifReader::ReadVia() {
  PdifDrawing::PlacedVia via{ViaTemplate, 0};
  via.Via.X = ReadLength();
  via.Via.Y = ReadLength();
  via.Via.DrillPair = 0;
  // A missing number becomes -1, which cannot be mistaken for the stack with number 0.
  via.PadStack = text_.Integer(-1);
  drawing_ ? drawing_->Vias.push_back(via) : PlaceVia(via, nullptr, net_);
}

void PdifReader::ReadPad() {
  Pad pad = PadTemplate;
  pad.Name = text_.Name();
  pad.X = pad.Y = pad.HoleSize = 0;
  pad.PlaneConnection = 0;
  pad.TopShape = pad.MidShape = pad.BottomShape = RoundShape;
  // A round pad of 50 mils without a hole is the fallback; it remains when PT is absent or names a
  // number outside the library.
  pad.TopSizeX = pad.TopSizeY = pad.MidSizeX = pad.MidSizeY = pad.BottomSizeX = pad.BottomSizeY = Mil(50);
  pad.Layer = LegalLayer(attributes_.Layer);
  ForEachBlock([&](const std::string& word) {
    if (word == "PLOC") {
      pad.X = ReadLength();
      pad.Y = ReadLength();
    }
    if (word != "PT") return;
    const int number = text_.Integer(-1);
    if (number < 0 || number >= int(padStacks_.size())) return;
    const PdifPadStack& stack = padStacks_[number];
    const auto take = [](const PdifPadStack::Face& face, std::int16_t& shape, Length& x, Length& y) {
      shape = static_cast<std::int16_t>(face.Shape);
      x = std::max(face.X, 0);
      y = std::max(face.Y, 0);
    };
    take(stack.Top, pad.TopShape, pad.TopSizeX, pad.TopSizeY);
    take(stack.Mid, pad.MidShape, pad.MidSizeX, pad.MidSizeY);
    take(stack.Bottom, pad.BottomShape, pad.BottomSizeX, pad.BottomSizeY);
    pad.HoleSize = std::max(stack.HoleSize, 0);
    // The sizes were limited to 0 or more above, so joining their bits tells whether at least one
    // of them is not 0. A pad without any size goes on the top layer, whatever its stack says.
    const bool hasSize = pad.TopSizeX | pad.TopSizeY | pad.MidSizeX | pad.MidSizeY | pad.BottomSizeX | pad.BottomSizeY;
    pad.Layer = hasSize ? LegalLayer(stack.PadLayer) : std::int16_t{TopLayer};
  });
  if (drawing_)
    drawing_->Pads.push_back(pad);
  else
    SetNet(PlacePad(pad, nullptr), net_);
}

// PAD gives names to a numbered stack and PAD_STACK looks stacks up by those names, so a PAD must
// come before the PAD_STACK that refers to it. Completion waits until the end because a stack's
// faces may come from several blocks.
void PdifReader::ReadPadDefinitions() {
  ForEachBlock([&](const std::string& word) {
    if (word == "PAD_STACK") return ReadPadStack();
    if (word != "PAD") return;
    const int number = text_.Integer(-1);
    if (number < 0 || number >= int(padStacks_.size())) return;
    for (std::string& name : padStacks_[number].Names) name = text_.String();
  });
  CompletePadStacks();
}

void PdifReader::ReadPadStack() {
  const std::string name = text_.Name();
  std::vector<PdifPadStack*> selected;
  // Several numbers can share a name, and the shapes then go to all of them. An empty name selects
  // none, but the block is still read through.
  for (PdifPadStack& stack : padStacks_)
    if (!name.empty() && (stack.Names[0] == name || stack.Names[1] == name)) selected.push_back(&stack);
  const auto readShape = [&](const std::string& word) {
    const int layer = attributes_.Layer, width = attributes_.Width;
    PdifPadStack::Face face;
    if (word == "R" || word == "FR") {
      const Length x1 = ReadLength(), y1 = ReadLength(), x2 = ReadLength(), y2 = ReadLength();
      // The stroke adds half its width on either side: corners at 0 and 60 drawn with width 10
      // give a size of 70. A circle works likewise: radius 25 with width 10 gives 60.
      face = {RectangularShape, HoldToBoard(std::abs(double(x2) - x1) + width),
              HoldToBoard(std::abs(double(y2) - y1) + width)};
    } else if (word == "C") {
      // The centre is read only to reach the radius; a face keeps no offset.
      ReadLength();
      ReadLength();
      const Length size = HoldToBoard(2.0 * ReadLength() + width);
      face = {RoundShape, size, size};
    } else if (word == "T" && layer == DrillGuideLayer) {
      const auto number = ParseNumber(text_.String());
      for (PdifPadStack* stack : selected) stack->HoleSize = HoldToBoard(number.value_or(0) + width);
      return;
    } else {
      return;
    }
    for (PdifPadStack* stack : selected) {
      // The layer in force says which face the shape belongs to. A circle on pdifHoleLayer gives
      // the hole its diameter instead.
      if (layer == TopLayer) stack->Top = face;
      if (layer == BottomLayer) stack->Bottom = face;
      if (layer == MultiLayer) stack->Mid = face;
      if (layer == pdifHoleLayer && word == "C") stack->HoleSize = face.X;
    }
  };
  ForEachBlock([&](const std::string& word) {
    if (word == "PIC") ForEachBlock(readShape);
  });
}

// Fills in the faces that the file left out and derives the layer. It must not run twice over the
// same stacks: a pad on the top has its bottom filled in here, and a second run would take that
// for a pad through the board.
void PdifReader::CompletePadStacks() {
  for (PdifPadStack& stack : padStacks_) {
    if (stack.Top.X > 0) {
      // A hole or a bottom face makes the pad go through the board; its missing faces are copied
      // from the top. Otherwise the top face is copied to all three, even over a middle face that
      // was read.
      const bool isThrough = stack.HoleSize > 0 || stack.Bottom.X > 0;
      stack.PadLayer = isThrough ? MultiLayer : TopLayer;
      if (!isThrough || stack.Mid.X <= 0) stack.Mid = stack.Top;
      if (!isThrough || stack.Bottom.X <= 0) stack.Bottom = stack.Top;
    } else if (stack.Bottom.X > 0) {
      stack.PadLayer = BottomLayer;
      stack.Top = stack.Mid = stack.Bottom;
    } else {
      // With neither top nor bottom given, the middle face serves for all. It may be empty too,
      // which ReadPad then handles through its test for a size.
      stack.PadLayer = MultiLayer;
      stack.Top = stack.Bottom = stack.Mid;
    }
  }
}

}  // namespace kdx
