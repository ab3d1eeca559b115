// design_file.cpp: the design is written as a whole, or not at all.
#include "shaperouter/design_file.h"

#include "common/messages.h"
#include "platform/text_file.h"
#include "shaperouter/design_writer.h"

namespace kdx {

bool WriteDesignFile(const std::string& fileName) {
  DesignWriter writer;
  writer.Write();
  if (writer.HasTooManyPadstacks()) {
    ShowStopMessage("The board has more than 500 kinds of pads and vias, which the router can't take");
    return false;
  }
  TextFile file;
  if (file.Create(fileName)) file.Write(writer.Text());
  return CloseWrittenFile(file);
}

}  // namespace kdx
