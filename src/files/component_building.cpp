// component_building.cpp: makes components from patterns, and places designator and comment.
#include "files/component_building.h"

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/templates.h"
#include "boarddb/transform.h"
#include "common/strings.h"
#include "files/board_check.h"
#include "files/component_place.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Turns the primitives of a pattern into a component with two texts, and finds places for those
// texts. BuildComponent calls MakeComponent, moves the result to its place on the shelf and only
// then adds, draws and records it. PositionComponentTexts places the comment first and then tries
// the designator around growing boxes, with PlaceTextAroundBox doing the arithmetic for both.
// Texts are changed as a copy that StorePrimitive writes back, after which their boxes must be
// computed anew.
constexpr Length textGap = Mil(20);

TextString* NewComponentText(std::string_view text) {
  TextString image = StringTemplate;
  image.Text = CutText(text, 80);
  TextString* string = NewString(image);
  InitComponentText(string);
  return string;
}

void PlaceText(const Component* component, TextString* string, const ComponentTextDefaults& defaults,
               const WorldBox& box) {
  if (!string) return;
  TextString image = *string;
  PlaceTextAroundBox(GetComponentLayer(component), defaults, image, box);
  StorePrimitive(string, image);
  UpdateStringBox(string);
}

}  // namespace

std::string CommentToOffer(std::string_view pattern) {
  return LastComponentPattern == pattern ? LastComponentComment : "";
}

Component* MakeComponent(std::string_view pattern, std::string_view designator, std::string_view comment,
                         PatternLists&& primitives) {
  Component image = ComponentTemplate;
  image.Layer = TopLayer;
  Component* component = NewComponent(image);
  TextString* commentText = component ? NewComponentText(comment) : nullptr;
  TextString* designatorText = commentText ? NewComponentText(designator) : nullptr;
  // Each step runs only if the one before succeeded, so this one test covers all three.
  if (!designatorText) {
    FreeString(commentText);
    FreeComponent(component);
    return nullptr;
  }
  SetComponentComment(component, commentText);
  SetComponentDesignator(component, designatorText);
  // Comes after the last way to fail, because until here the primitives belong to the caller.
  GiveToComponent(component, std::move(primitives));
  SetComponentPattern(component, pattern);
  LastComponentComment = CutText(comment, 80);
  LastComponentPattern = CutText(pattern, 80);
  // Must come last: the box needs the primitives, and both texts must be attached.
  PositionComponentTexts(component);
  return component;
}

Component* BuildComponent(std::string_view pattern, std::string_view designator, std::string_view comment,
                          PatternLists&& primitives, PartShelf& shelf) {
  Component* component = MakeComponent(pattern, designator, comment, std::move(primitives));
  if (!component) return nullptr;
  // The shelf is asked with the finished component.
  const WorldPoint place = shelf.PlaceFor(component);
  MoveComponentTo(component, place.X, place.Y);
  ShiftOntoBoard(component);  // it may reach farther than from here to the edge
  AddComponent(component);
  RedrawRecord(component);
  // The slot may be empty, and then nothing is logged.
  if (boardSlots.EcoLogAddPart)
    boardSlots.EcoLogAddPart(GetComponentDesignatorText(component), GetComponentPattern(component));
  RecordCreated(RecordKind::Component, component);
  MarkBoardModified();
  return component;
}

void InitComponentText(TextString* string) {
  if (!string) return;
  TextString image = *string;
  image.Height = Mil(60);
  image.LineWidth = Mil(6);
  image.Font = 1;
  image.X = image.Y = 0;
  image.Layer = TopOverlayLayer;
  image.Rotation = 0;
  image.Mirrored = false;
  image.Status = 0;
  StorePrimitive(string, image);
  UpdateStringBox(string);
}

void PlaceTextAroundBox(int side, const ComponentTextDefaults& defaults, TextString& image, const WorldBox& box) {
  const bool isBottom = side == BottomLayer;
  image.Height = defaults.Height;
  image.Font = static_cast<std::int16_t>(defaults.Font);
  // The text is measured upright and unmirrored at the origin, so width runs along the writing and
  // height across it, whatever its earlier position was.
  image.X = image.Y = 0;
  image.Rotation = 0;
  image.Mirrored = false;
  HoldMemberToRange(image);
  ComputeStringBox(image);
  // Sums are made in 64 bits, so that a box near the limits doesn't overflow; ToLength converts
  // them at the end.
  const std::int64_t width = std::int64_t{image.BoxX2} - image.BoxX1;
  const std::int64_t height = std::int64_t{image.BoxY2} - image.BoxY1;

  // Halving before adding keeps the sum in range: 100 and 300 give 50 + 150 = 200. Two odd edges
  // lose one unit.
  std::int64_t x = box.X1 / 2 + box.X2 / 2;
  std::int64_t y = box.Y1 / 2 + box.Y2 / 2;
  if (!defaults.Vertical) {
    // Left and right align with the edges inside the box, top and bottom lie outside it. For X
    // from 0 to 100 and a width of 40, x is 0, 60 or, centred, 30.
    x = defaults.HorizontalAlign == AlignLeft    ? box.X1
        : defaults.HorizontalAlign == AlignRight ? box.X2 - width
                                                 : x - width / 2;
    y = defaults.VerticalAlign == AlignTop      ? std::int64_t{box.Y2} + textGap
        : defaults.VerticalAlign == AlignBottom ? box.Y1 - textGap - height
                                                : y - height / 2;
  } else {  // it runs upward and lies to the left of its position
    // Here left and right lie outside the box. For X from 0 to 100, a height of 10 and a gap of
    // 20, x is -20 or 130, and the text covers -30 to -20 or 120 to 130.
    x = defaults.HorizontalAlign == AlignLeft    ? std::int64_t{box.X1} - textGap
        : defaults.HorizontalAlign == AlignRight ? box.X2 + height + textGap
                                                 : x + height / 2;
    y = defaults.VerticalAlign == AlignTop      ? box.Y2 - width
        : defaults.VerticalAlign == AlignBottom ? box.Y1
                                                : y - width / 2;
    image.Rotation = 90;
  }
  // Moves the start to the other end, so the same place is covered: a text of width 40 meant for 0
  // to 40 starts at 40.
  if (isBottom) (defaults.Vertical ? y : x) += width;  // mirrored text runs the other way
  image.X = ToLength(x);
  image.Y = ToLength(y);
  image.Mirrored = isBottom;
  image.Layer =
      defaults.OnCopperLayer ? (isBottom ? BottomLayer : TopLayer) : (isBottom ? BottomOverlayLayer : TopOverlayLayer);
}

void PositionComponentTexts(Component* component) {
  if (!component) return;
  ComputeComponentBox(component);
  component->ShowDesignator = Options->DesignatorTextDefaults.Visible;
  component->ShowComment = Options->CommentTextDefaults.Visible;

  const WorldBox own = GetOwnBox(component);
  PlaceText(component, component->Comment, Options->CommentTextDefaults, own);
  // Without a comment both boxes are the same, so nothing widens the box for the designator.
  const WorldBox comment = component->Comment ? GetOwnBox(component->Comment) : own;
  const WorldBox both = UnionBox(own, comment);
  // The boxes are tried from the nearest outward: the component alone, stretched in Y past the
  // comment, stretched in X, then both. If the component ends at Y 100 and a comment above covers
  // 120 to 180, a designator above goes first to 120, overlaps, and then goes to 200.
  for (const WorldBox& box : {own, {own.X1, both.Y1, own.X2, both.Y2}, {both.X1, own.Y1, both.X2, own.Y2}, both}) {
    PlaceText(component, component->Designator, Options->DesignatorTextDefaults, box);
    // Shrinking both boxes by 1 lets texts touch at their edges. If no try is free of overlap, the
    // last one stays.
    if (!component->Designator || !component->Comment ||
        !BoxesOverlap(GrowBox(GetOwnBox(component->Designator), -1), GrowBox(comment, -1)))
      return;
  }
}

}  // namespace kdx
