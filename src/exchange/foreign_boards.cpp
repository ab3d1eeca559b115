// foreign_boards.cpp: which files are read by whom, and how their boards are finished.
#include "exchange/foreign_boards.h"

#include <unordered_set>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "common/messages.h"
#include "common/progress.h"
#include "exchange/foreign_records.h"
#include "files/board_formats.h"
#include "files/record_numbers.h"
#include "files/rotations.h"
#include "netlist/net_parts.h"
#include "platform/memory.h"

namespace kdx {

// Ties four foreign formats to their import functions and holds steps that importers share:
// counting records, refusing a file that brought nothing, finishing the board and completing nets.
// A failure travels in OperationAborted: RefuseEmptyBoard sets it, and FinishForeignBoard looks at
// it again after its last step, so a stop during the work also gives false.
void RegisterForeignBoards() {
  const auto read = [](bool (*import)(const std::string& fileName), bool bringsIntoRange = false) {
    return BoardReader{[import](const std::string& fileName, BoardFormat, bool&) { return import(fileName); },
                       bringsIntoRange};
  };
  SetBoardReader(TangoFormat, read(ImportTango));
  SetBoardReader(Pcb312Format, read(ImportPcb312));
  SetBoardReader(PadsFormat, read(ImportPads));
  SetBoardReader(PdifFormat, read(ImportPdif, true));
  IsPdifFile = IsPdifText;
}

void CountForeignRecord() {
  static int count = 0;
  // The count is static and runs on from one import to the next; memory is asked for at record
  // 10'000, 20'000 and so on.
  if (++count % 10'000 == 0) RequireMemory(64 << 20);
}

bool RefuseEmptyBoard() {
  if (OperationAborted || CountBoardRecords().Total() > 0) return false;
  ShowUnknownBoardFormatMessage();
  OperationAborted = true;
  return true;
}

bool FinishForeignBoard() {
  if (RefuseEmptyBoard()) return false;
  ForEachOwnedString(UpdateStringBox);
  ForEachString(UpdateStringBox);
  ForEachComponent([](Component* component) {
    UpdateStringBox(component->Designator);
    UpdateStringBox(component->Comment);
    ComputeComponentBox(component);
  });
  MoveIntoBoardArea();
  OfferRotationUpdate();
  ClearBoardModified();
  return !OperationAborted;
}

void CompleteNetConnections(Net* net) {
  NetNode* first = net->Nodes;
  if (!first) return;
  NetParts parts(net);
  std::unordered_set<int> joined{parts.Of(first->Pad)};
  for (NetNode* node = first; node; AdvanceNode(node)) {
    // Only the first node met of a part not yet joined gets a connection, and each connection
    // starts at the first node: a net in three parts gets two, a whole net none.
    if (!joined.insert(parts.Of(node->Pad)).second) continue;
    Connection* connection = NewConnection();
    if (!connection) return;
    SetConnectionNodeA(connection, first);
    SetConnectionNodeB(connection, node);
    AddConnection(connection);
    MarkConnectionRouted(connection, 1);
  }
}

}  // namespace kdx
