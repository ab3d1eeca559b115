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

// Lets the user pick a colour from a table, by three numbers or from stored slots. All three ways
// end in colour_, which ChooseColour hands out only after OK. CustomColours outlives the dialog
// and is changed at once by StoreCustom, so a stored colour remains after Cancel. Components and
// slots are runs of successive control numbers, reached by adding an index to the first.
enum Control {
  ColourList = 101,
  StoreCustom = 103,
  TakeCustom = 104,
  FirstComponent = 105,
  Swatch = 304,
  FirstCustom = 401
};

class ColourSelectDialog : public TProgramDialog {
 public:
  explicit ColourSelectDialog(Colour colour) : TProgramDialog("COLOR_SELECT"), colour_(colour) {
    std::vector<std::string> numbers;
    for (std::size_t i = 0; i < ColourTable.size(); ++i) numbers.push_back(std::to_string(i + 1));
    SetEntries(ColourList, numbers);
    SetEntryColours(ColourList, {ColourTable.begin(), ColourTable.end()});
    for (std::size_t i = 0; i < CustomColours.size(); ++i) ShowCustom(int(i));
    TakeColour(colour);
    ChooseInList();

    const auto fromList = [this] {
      // A negative row means that nothing is chosen.
      if (const int row = GetChoice(ColourList); row >= 0) TakeColour(ColourTable[row]);
    };
    OnChange(ColourList, fromList);
    OnDoubleClick(ColourList, fromList);
    for (int i = 0; i < 3; ++i) OnChange(FirstComponent + i, [this] { ReadComponents(); });
    for (int i = 0; i < int(CustomColours.size()); ++i) {
      // A single click only marks the slot for the two buttons; a double click also takes its
      // colour. The index is captured by value because the handlers run after the loop.
      OnClick(FirstCustom + i, [this, i] { SelectCustom(i); });
      OnDoubleClick(FirstCustom + i, [this, i] {
        SelectCustom(i);
        TakeColour(CustomColours[i]);
      });
    }
    OnClick(StoreCustom, [this] {
      if (custom_ < 0) return;
      CustomColours[custom_] = this->colour_;
      ShowCustom(custom_);
    });
    OnClick(TakeCustom, [this] {
      if (custom_ >= 0) TakeColour(CustomColours[custom_]);
    });
  }

  Colour GetChosen() const { return colour_; }

 private:
  // The lowest byte is the first component: 0x0080FF shows as 255, 128 and 0.
  void TakeColour(Colour value) {
    colour_ = value;
    SetColour(Swatch, colour_);
    for (int i = 0; i < 3; ++i) SetIntEditValue(*this, FirstComponent + i, colour_ >> 8 * i & 255);
  }

  // Only the low 8 bits of each count; what is no number leaves its component.
  void ReadComponents() {
    // Built from all three fields before colour_ changes, as colour_ supplies the fallback for
    // each. A typed 300 counts as 300 & 255 = 44.
    Colour read = 0;
    for (int i = 0; i < 3; ++i)
      read |= Colour(GetIntEditValue(*this, FirstComponent + i, colour_ >> 8 * i & 255) & 255) << 8 * i;
    colour_ = read;
    SetColour(Swatch, colour_);
    ChooseInList();
  }

  // A colour that is not in the table leaves the list's choice as it was; of equal entries the
  // first is chosen.
  void ChooseInList() {
    const auto row = std::find(ColourTable.begin(), ColourTable.end(), colour_);
    if (row != ColourTable.end()) SetChoice(ColourList, int(row - ColourTable.begin()));
  }

  void SelectCustom(int slot) {
    // custom_ has to change first: ShowCustom compares with it, and the old slot would otherwise
    // be drawn as marked again.
    const int before = std::exchange(custom_, slot);
    if (before >= 0) ShowCustom(before);
    ShowCustom(slot);
  }

  void ShowCustom(int slot) { SetColour(FirstCustom + slot, CustomColours[slot], slot == custom_); }

  Colour colour_;
  // -1 until a slot is clicked; the store and take buttons do nothing until then.
  int custom_ = -1;
};

}  // namespace

void ChooseColour(Colour& colour) {
  ColourSelectDialog dialog(colour);
  if (dialog.Run() == ButtonOk) colour = dialog.GetChosen();
}

}  // namespace kdx
