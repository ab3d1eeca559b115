// colour_dialog.cpp: the colour table, the three components and the user's own colours.
#include "view/colour_dialog.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "common/program_dialog.h"
#include "view/layer_colours.h"

namespace kdx {
namespace {

enum Control {
  colourList = 101,
  storeCustom = 103,
  takeCustom = 104,
  firstComponent = 105,
  swatch = 304,
  firstCustom = 401
};

class ColourSelectDialog : public TProgramDialog {
 public:
  explicit ColourSelectDialog(Colour colour) : TProgramDialog("COLOR_SELECT"), colour(colour) {
    std::vector<std::string> numbers;
    for (std::size_t i = 0; i < ColourTable.size(); ++i) numbers.push_back(std::to_string(i + 1));
    SetEntries(colourList, numbers);
    SetEntryColours(colourList, {ColourTable.begin(), ColourTable.end()});
    for (std::size_t i = 0; i < CustomColours.size(); ++i) ShowCustom(int(i));
    TakeColour(colour);
    ChooseInList();

    const auto fromList = [this] {
      if (const int row = GetChoice(colourList); row >= 0) TakeColour(ColourTable[row]);
    };
    OnChange(colourList, fromList);
    OnDoubleClick(colourList, fromList);
    for (int i = 0; i < 3; ++i) OnChange(firstComponent + i, [this] { ReadComponents(); });
    for (int i = 0; i < int(CustomColours.size()); ++i) {
      OnClick(firstCustom + i, [this, i] { SelectCustom(i); });
      OnDoubleClick(firstCustom + i, [this, i] {
        SelectCustom(i);
        TakeColour(CustomColours[i]);
      });
    }
    OnClick(storeCustom, [this] {
      if (custom < 0) return;
      CustomColours[custom] = this->colour;
      ShowCustom(custom);
    });
    OnClick(takeCustom, [this] {
      if (custom >= 0) TakeColour(CustomColours[custom]);
    });
  }

  Colour GetChosen() const { return colour; }

 private:
  void TakeColour(Colour value) {
    colour = value;
    SetColour(swatch, colour);
    for (int i = 0; i < 3; ++i) SetIntEditValue(*this, firstComponent + i, colour >> 8 * i & 255);
  }

  // Only the low 8 bits of each count; what is no number leaves its component.
  void ReadComponents() {
    Colour read = 0;
    for (int i = 0; i < 3; ++i)
      read |= Colour(GetIntEditValue(*this, firstComponent + i, colour >> 8 * i & 255) & 255) << 8 * i;
    colour = read;
    SetColour(swatch, colour);
    ChooseInList();
  }

  void ChooseInList() {
    const auto row = std::find(ColourTable.begin(), ColourTable.end(), colour);
    if (row != ColourTable.end()) SetChoice(colourList, int(row - ColourTable.begin()));
  }

  void SelectCustom(int slot) {
    const int before = std::exchange(custom, slot);
    if (before >= 0) ShowCustom(before);
    ShowCustom(slot);
  }

  void ShowCustom(int slot) { SetColour(firstCustom + slot, CustomColours[slot], slot == custom); }

  Colour colour;
  int custom = -1;
};

}  // namespace

void ChooseColour(Colour& colour) {
  ColourSelectDialog dialog(colour);
  if (dialog.Run() == ButtonOk) colour = dialog.GetChosen();
}

}  // namespace kdx
