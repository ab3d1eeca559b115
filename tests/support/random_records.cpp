// random_records.cpp: makes them.
#include "support/random_records.h"

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "geometry/angles.h"

namespace kdx {

// Each field draws from the one generator in the order written, so adding or moving a draw changes
// every later record of the same seed.
Track* RandomRecords::SomeTrack(Length x, Length y) {
  Track image;
  image.X1 = x;
  image.Y1 = y;
  // The end lies between 2,000,000 before the start and 1,990,000 after it; when both chances
  // hold, the track has zero length.
  image.X2 = Chance(30) ? x : x + Below(400) * 10'000 - 2'000'000;
  image.Y2 = Chance(30) ? y : y + Below(400) * 10'000 - 2'000'000;
  image.Width = Size();
  image.Layer = SomeLayer();
  return NewTrack(image);
}

Pad* RandomRecords::SomePad(Length x, Length y) {
  Pad image;
  image.X = x;
  image.Y = y;
  image.TopSizeX = Size();
  image.TopSizeY = Size();
  image.BottomSizeX = Size();
  image.TopShape = 1 + Below(3);
  // The second chance is drawn only if the first fails, which gives about 60 in a hundred
  // MultiLayer and 20 for each outer layer.
  image.Layer = Chance(60) ? MultiLayer : Chance(50) ? TopLayer : BottomLayer;
  image.Rotation = Chance(50) ? 0 : 45;
  image.Name = std::to_string(Below(99));
  return NewPad(image);
}

Arc* RandomRecords::SomeArc(Length x, Length y) {
  Arc image;
  image.X = x;
  image.Y = y;
  image.Radius = Size() * 4;
  image.StartAngle = Chance(20) ? 0 : SomeAngle();
  image.EndAngle = SomeAngle();
  image.Width = Size();
  image.Layer = SomeLayer();
  return NewArc(image);
}

TextString* RandomRecords::SomeText(Length x, Length y) {
  TextString image;
  image.X = x;
  image.Y = y;
  image.Text = "R" + std::to_string(Below(999));
  image.Rotation = NormaliseTurn(SomeAngle());
  image.Layer = Chance(50) ? TopOverlayLayer : SomeLayer();
  TextString* text = NewString(image);
  // The box is worked out on the new record, not on the image it was made from.
  UpdateStringBox(text);
  return text;
}

Fill* RandomRecords::SomeFill(Length x, Length y) {
  Fill image;
  image.X1 = x;
  image.Y1 = y;
  image.X2 = x + Size();
  // Size is at least 10,007, so the second corner is strictly right of and below the first.
  image.Y2 = y - Size();
  image.Layer = SomeLayer();
  return NewFill(image);
}

Via* RandomRecords::SomeVia(Length x, Length y) {
  Via image;
  image.X = x;
  image.Y = y;
  image.Diameter = Size();
  image.DrillPair = Chance(70) ? 0 : 1 + Below(8);
  return NewVia(image);
}

}  // namespace kdx
