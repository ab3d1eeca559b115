// design_library.cpp: where the components are, how each looks, and what its pads consist of.
#include <algorithm>
#include <cmath>

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/strings.h"
#include "shaperouter/design_writer.h"

namespace kdx {

// Every component has one of its own.
std::string DesignWriter::ImageName(const Component* component) const {
  return PlainName(component->Pattern) + pins_.PartName(component);
}

// The image named here must be the one that WriteImage defines for the same part, so both take the
// name from ImageName.
void DesignWriter::WritePlacement() {
  Open("(placement");
  ForEachComponent([this](Component* component) {
    Open("(component " + ImageName(component));
    // The turn is 0 for all parts, because WriteImage takes the pads as they lie on the board,
    // with the turn of the part already in them.
    Line("(place " + pins_.PartName(component) + Numbers({component->X, component->Y}) +
         (GetComponentLayer(component) == TopLayer ? " front 0)" : " back 0)"));
    Close();
  });
  Close();
}

void DesignWriter::WriteLibrary() {
  Open("(library");
  ForEachComponent([this](Component* component) { WriteImage(component); });
  RegisterLaterPadstacks();
  // The definitions come last: WriteImage and RegisterLaterPadstacks still add to the table, and a
  // stack that came after this loop would be named but not defined.
  WritePadstackDefinitions();
  Close();
}

void DesignWriter::WriteImage(Component* component) {
  const bool isOnTop = GetComponentLayer(component) == TopLayer;
  // Pads without a net are then left out of the image; WriteLonePad makes keepouts of them.
  const bool onlyPinsOfNets = GetShapeRouterSettings().MinimizePins;
  Open("(image " + ImageName(component));
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    if (!IsForRouter(pad->Layer)) continue;
    if (onlyPinsOfNets && !GetNetOnBoard(pad)) continue;
    // An image is described as seen from the top, so the layers of a part on the bottom are turned
    // over: layer 16 goes out as 17 - 16 = 1. Numbers above BottomLayer stay, and
    // FindOrAddPadstack spreads them over the whole board.
    const int side = pad->Layer <= BottomLayer && !isOnTop ? 17 - pad->Layer : pad->Layer;
    PadstackEntry stack;
    stack.IsVia = false;
    stack.FirstLayer = stack.LastLayer = side;
    const int shape = GetPadShape(pad);
    const Length x = GetPadSizeX(pad), y = GetPadSizeY(pad);
    // Where the hole takes up the pad in both directions, the hole itself goes out as the pad,
    // with the default shapes that RoundVia uses, too.
    if (pad->HoleSize >= GetPadMaxSizeX(pad) && pad->HoleSize >= GetPadMaxSizeY(pad)) {
      stack.Sizes.fill(pad->HoleSize);
    } else if (pad->Layer == MultiLayer) {
      stack.Shapes = {pad->TopShape, pad->MidShape, pad->BottomShape};
      stack.Sizes = {pad->TopSizeX, pad->TopSizeY, pad->MidSizeX, pad->MidSizeY, pad->BottomSizeX, pad->BottomSizeY};
    } else {
      stack.Shapes = {shape, shape, shape};
      stack.Sizes = {x, y, x, y, x, y};
    }
    // Widened before the subtraction, as the difference of two lengths may not fit in one. On the
    // bottom X is mirrored: a pad 300 to the right of the part's origin goes out at -300.
    const std::int64_t offset = std::int64_t{pad->X} - component->X;
    std::string line = "(pin " + padstacks_.FindOrAddPadstack(stack) + " " + pins_.PinName(pad) +
                       Numbers({isOnTop ? offset : -offset, std::int64_t{pad->Y} - component->Y});
    // Seen from below, the turn is the other way round; half a turn changes nothing.
    const Real turn = isOnTop ? pad->Rotation : std::fmod(360 - pad->Rotation, 180);
    // Whole degrees are written. On the bottom, a pad turned by 30 comes out as fmod(330, 180) =
    // 150.
    if (turn != 0 && turn != 180) line += " (rotate " + LongToStr(std::int64_t(std::nearbyint(turn))) + ")";
    Line(line + ")");
  }
  Close();
}

// What nets and copper will name, so that each has its definition.
void DesignWriter::RegisterLaterPadstacks() {
  ForEachNet([this](Net* net) {
    if (net->ViaSize == 0) return;
    padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(net->ViaSize));
    // Called for what it adds to the table; the names themselves are not needed here.
    BlindBuriedViaNames(net->ViaSize);
  });
  const auto take = [this](Via* via) {
    padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(via->Diameter, GetViaFirstLayer(via), GetViaLastLayer(via)));
  };
  ForEachVia(take);
  ForEachOwnedVia(take);
  ForEachPad([this](Pad* pad) {
    if (!IsProxyPad(pad) && IsForRouter(pad->Layer)) padstacks_.FindOrAddPadstack(StackOfBoardPad(pad));
  });
}

std::string DesignWriter::Shape(int shape, Length x, Length y, int layer) const {
  const std::string name = DesignLayerName(layer), start = Indent() + "(shape (";
  const auto rect = [&](std::int64_t x1, std::int64_t y1, std::int64_t x2, std::int64_t y2) {
    return start + "rect " + name + Numbers({x1, y1, x2, y2}) + "))";
  };
  if (shape == RectangularShape) return rect(-x / 2, -y / 2, x / 2, y / 2);
  // Any other shape gives an empty text, so that face adds nothing to the padstack.
  if (shape != RoundShape && shape != OctagonalShape) return {};
  if (x == y) return start + "circle " + name + FormatDesignNumber(x) + "))";
  // A line with round ends. Several shapes would say the same, but some routers keep only the last of them.
  const Length width = std::min(x, y), endX = (x - width) / 2, endY = (y - width) / 2;
  return start + "path " + name + Numbers({width, -endX, -endY, endX, endY}) + "))";
}

void DesignWriter::WritePadstackDefinitions() {
  for (std::size_t n = 0; n < padstacks_.All().size(); ++n) {
    const PadstackEntry& stack = padstacks_.All()[n];
    const auto face = [&](int which, int layer) {
      return Shape(stack.Shapes[which], stack.Sizes[2 * which], stack.Sizes[2 * which + 1], layer);
    };
    const auto differs = [&](int which) {
      return stack.Shapes[which] != stack.Shapes[1] || stack.Sizes[2 * which] != stack.Sizes[2] ||
             stack.Sizes[2 * which + 1] != stack.Sizes[3];
    };
    Open("(padstack " + padstacks_.PadstackName(int(n) + 1));
    // For a stack through the whole board the middle face is written once for "signal", and the
    // top and bottom get one of their own only where they differ from it. The planes are known by
    // now because WriteDesignStructure has run before.
    if (stack.FirstLayer == TopLayer && stack.LastLayer == BottomLayer) {
      if (differs(0)) text_ += face(0, TopLayer) + "\r\n";
      text_ += face(1, MultiLayer);
      if (differs(2)) text_ += "\r\n" + face(2, BottomLayer);
      for (const int plane : planes_) text_ += "\r\n" + face(1, plane);  // by which a router knows what meets it
    } else {
      for (int layer = stack.FirstLayer; layer <= stack.LastLayer; ++layer)
        if (IsWritten(layer))  // where nothing is to be routed, too: copper is in the way all the same
          text_ += face(layer == TopLayer ? 0 : layer == BottomLayer ? 2 : 1, layer);
    }
    Close();
  }
}

}  // namespace kdx
