// pdif_layers.cpp: what the layers of a PDIF file are here: by their names, unless the user says otherwise.
#include <algorithm>

#include "common/program_dialog.h"
#include "common/text_lookups.h"
#include "exchange/pdif_import.h"

namespace kdx {

namespace {

// Proposes a board layer for each layer name of a PDIF file and lets the user change the choices.
// PdifDefaultLayer looks the name up in fixed lists when the file's layer table is read;
// RunPdifLayersDialog then shows the results in pages of this many rows. Each page is a
// PdifLayersDialog that works directly on a stretch of the caller's vector, so the vector must not
// grow or move while one is open.
constexpr int rowsOnPage = 20;

class PdifLayersDialog : public TProgramDialog {
 public:
  PdifLayersDialog(PdifLayer* layers, int count) : TProgramDialog("PDIF_LAYERS"), layers_(layers), count_(count) {
    // Rows without a layer are not bound, as there is no element behind them on a page that is not
    // full.
    for (int row = 0; row < count_; ++row) BindChoice(201 + row, layers_[row].MappedLayer, 1);
  }

 protected:
  void Opening() override {
    std::vector<std::string> names;
    // The order matters: an entry stands for a layer by its place, counted from 1, and the layer
    // for holes comes after the last real one.
    for (int layer = 1; layer <= layerCount; ++layer) names.push_back(GetLayerName(layer));
    names.push_back("Hole Layer");
    for (int row = 0; row < rowsOnPage; ++row) {
      SetText(101 + row, row < count_ ? layers_[row].Name : std::string());
      if (row < count_) SetEntries(201 + row, names);
      SetVisible(201 + row, row < count_);
    }
    // Comes last, so that the lists have their entries before the base class opens the dialog with
    // the bound values.
    TProgramDialog::Opening();
  }

 private:
  PdifLayer* layers_;
  int count_;
};

}  // namespace

int PdifDefaultLayer(std::string_view name) {
  static constexpr std::pair<int, std::string_view> names[] = {{1, " PADCOM FLCOMP COMP PINTOP "},
                                                               {2, " INT1 "},
                                                               {3, " INT2 "},
                                                               {4, " INT3 "},
                                                               {5, " INT4 "},
                                                               {6, " INT5 "},
                                                               {7, " INT6 "},
                                                               {8, " BUS1 "},
                                                               {9, " BUS2 "},
                                                               {10, " FLINT6 "},
                                                               {11, " FLINT5 "},
                                                               {12, " FLINT4 "},
                                                               {13, " FLINT3 "},
                                                               {14, " FLINT2 "},
                                                               {15, " FLINT1 "},
                                                               {16, " PADSLD FLSOLD SOLDER PINBOT "},
                                                               {17, " SLKSCR DEVICE REFDES SLKTOP DVCTOP "},
                                                               {18, " SLKBOT DVCBOT "},
                                                               {19, " MSKGTP MSKFBT PSTGTP PSTFBT "},
                                                               {20, " MSKGBT MSKFTP PSTGBT PSTFTP "},
                                                               {21, " SLDMSK "},
                                                               {22, " FLSMSK "},
                                                               {23, " GNDCON FLGCON "},
                                                               {24, " PWRCON FLPCON "},
                                                               {26, " PWRMRG "},
                                                               {27, " DRILL FLDRLL "},
                                                               {28, " CLEAR FLCLER FRAME "},
                                                               {29, " ATTR REFDTP REFDBT "},
                                                               {31, " BRDOUT FLTARG "},
                                                               {32, " ASSY "},
                                                               {33, " DRLGIN DRLFIN "},
                                                               {34, " PADINT FLINT "},
                                                               {35, " PIN "}};
  // The blanks on both sides allow only whole words to match. "INT1" is found as " INT1 " and
  // gives 2; in " FLINT1 " there is no blank before the I, so that list does not take it. Case
  // matters.
  const std::string wanted = " " + std::string(name) + " ";
  for (const auto& [layer, list] : names)
    if (list.find(wanted) != std::string_view::npos) return layer;
  // For all names that are in no list, the empty one included; the user can still choose another
  // layer in the dialog.
  return 30;
}

// Goes forward page by page and stops at the first one that is not confirmed. Choices from earlier
// pages are in the vector by then, so on false the caller must give up the import instead of using
// it.
bool RunPdifLayersDialog(std::vector<PdifLayer>& layers) {
  int first = 0;
  do {
    // 45 layers give pages of 20, 20 and 5 rows. An empty list gives one page without rows, since
    // the loop tests only afterwards.
    const int count = std::clamp(int(layers.size()) - first, 0, rowsOnPage);
    if (PdifLayersDialog(layers.data() + first, count).Run() != ButtonOk) return false;
    first += rowsOnPage;
  } while (first < int(layers.size()));
  return true;
}

}  // namespace kdx
