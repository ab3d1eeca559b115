// print_colours.cpp: the layers of a composite sheet and their colours or greys.
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "common/program_dialog.h"
#include "output/commands/print_commands.h"
#include "view/colour_dialog.h"

namespace kdx {

namespace {

// Lets the user pick which layers a composite sheet shows and the colour or grey of each. The
// checks are bound straight to the settings, while colours are changed in the copy colours_ and
// written back through Bind. A click on a swatch opens the colour dialog or GreyDialog, depending
// on inColour; ShowPrintLayerColours picks the table to match.
constexpr int displayLayers = 42;

// A layer's number is added to FirstCheck and FirstColour: layer 5 has check 105 and swatch 205.
// GreyMap belongs to the other dialog and so does not clash with the check of layer 1.
enum Control { GreyMap = 101, FirstCheck = 100, FirstColour = 200, AllOff = 301, AllOn, UsedOn, CurrentOn };

// 8 by 8 greys, darkest at the upper left.
class GreyDialog : public Dialog {
 public:
  GreyDialog() : Dialog("GRAY_MAP") {
    SetPainter(GreyMap, [this](Canvas& canvas) {
      // Kept for the click, which has to divide the same area into the same cells.
      size_ = {canvas.Width(), canvas.Height()};
      for (int row = 0; row < cells; ++row)
        for (int column = 0; column < cells; ++column) {
          canvas.SetColour(GreyOf(column, row));
          // Multiplying before dividing spreads the remainder, so no gap is left: at a width of
          // 100, column 1 runs from 12 to 24 and column 2 starts at 25.
          canvas.Box(column * size_.x / cells, row * size_.y / cells, (column + 1) * size_.x / cells - 1,
                     (row + 1) * size_.y / cells - 1);
        }
    });
    OnClick(GreyMap, [this] {
      const Pixel at = GetClickedPixel(GreyMap);
      // Before the first painting the size is zero and nothing can be divided by it.
      if (!size_.x || !size_.y) return;
      chosen =
          GreyOf(std::clamp(at.x * cells / size_.x, 0, cells - 1), std::clamp(at.y * cells / size_.y, 0, cells - 1));
      End(ButtonOk);
    });
  }
  Colour chosen = 0;

 private:
  void Opening() override { MoveToPointer(); }

  static constexpr int cells = 8;
  static Colour GreyOf(int column, int row) {
    // Columns step by 32 and rows by 4: column 2, row 3 gives 76, and the last cell 252.
    const int level = 32 * column + 4 * row;
    return Rgb(level, level, level);
  }
  Pixel size_;
};

void ChooseGreyLevel(Colour& colour) {
  GreyDialog dialog;
  if (dialog.Run() == ButtonOk) colour = dialog.chosen;
}

class PrintColoursDialog : public TProgramDialog {
 public:
  PrintColoursDialog(LayerColours& colours, bool inColour) : TProgramDialog("SETUP_GRAY") {
    PlotterSettings& settings = GetPlotterSettings();
    for (int layer = 1; layer <= displayLayers; ++layer) {
      const int swatch = FirstColour + layer;
      if (HasControl(swatch)) {
        SetColour(swatch, static_cast<Colour>(colours[layer]));
        OnClick(swatch, [this, layer, swatch, inColour] {
          Colour colour = static_cast<Colour>(colours_[layer]);
          inColour ? ChooseColour(colour) : ChooseGreyLevel(colour);
          colours_[layer] = static_cast<std::int32_t>(colour);
          SetColour(swatch, colour);
        });
      }
      if (HasControl(FirstCheck + layer)) BindCheck(FirstCheck + layer, settings.PrintLayerIncluded[layer]);
    }
    colours_ = colours;
    // There is nothing to load; the second function is the one way by which changed colours reach
    // the settings.
    Bind([] {}, [this, &colours] { colours = colours_; });
    OnClick(AllOff, [this] { CheckWhere([](int) { return false; }); });
    OnClick(AllOn, [this] { CheckWhere([](int) { return true; }); });
    OnClick(UsedOn, [this] {
      SurveyLayerUse();
      // Layers that are not board layers keep their check as it is, as the survey is not asked
      // about them.
      CheckWhere(
          [this](int layer) { return IsBoardLayer(layer) ? IsLayerUsed(layer) : IsChecked(FirstCheck + layer); });
    });
    OnClick(CurrentOn, [this] {
      // Adds the current layer and leaves the other checks alone.
      if (HasControl(FirstCheck + GetCurrentLayer())) SetChecked(FirstCheck + GetCurrentLayer(), true);
    });
  }

 private:
  template <class Wanted>
  void CheckWhere(Wanted wanted) {
    for (int layer = 1; layer <= displayLayers; ++layer)
      if (HasControl(FirstCheck + layer)) SetChecked(FirstCheck + layer, wanted(layer));
  }

  LayerColours colours_{};
};

}  // namespace

void ShowPrintLayerColours(bool inColour) {
  PlotterSettings& settings = GetPlotterSettings();
  PrintColoursDialog(inColour ? settings.PrintColours : settings.PrintGreyColours, inColour).Run();
}

}  // namespace kdx
