// dispatcher.cpp: starts, nests and queues commands.
#include "app/dispatcher.h"

#include <memory>
#include <new>
#include <utility>
#include <vector>

#include "app/command_table.h"
#include "app/memory_monitor.h"
#include "app/modes.h"
#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "common/commands.h"
#include "common/file_viewer.h"
#include "common/progress.h"
#include "common/slots.h"
#include "netlist/eco_log.h"
#include "netlist/plane_connections.h"
#include "platform/input.h"
#include "platform/io_result.h"
#include "platform/windows.h"
#include "view/location.h"
#include "view/point_input.h"
#include "view/scrolling.h"

namespace kdx {

namespace {

DispatcherEvents events;
int depth = 0;
bool menusGreyed = false;
std::vector<std::function<void()>> deferred;

void GreyMenus(bool grey) {
  if (grey == menusGreyed) return;
  menusGreyed = grey;
  if (events.enableMenus) events.enableMenus(!grey);
}

void Guarded(const std::function<void()>& call) {
  try {
    call();
  } catch (const std::bad_alloc&) {
    MarkBoardModified();  // what was cut short may have changed it
    ReportOutOfMemory();
  }
}

// What every command starts without and leaves as it was: the outermost one nothing, a nested one its caller's.
class CommandScope {
 public:
  CommandScope() : greyed_(menusGreyed), aborted_(std::exchange(OperationAborted, false)) {
    TakeIoResult();
    if (depth++ == 0) PutModesAtRest();
  }
  ~CommandScope() {
    if (--depth == 0) PutModesAtRest();
    TakeIoResult();
    OperationAborted = depth > 0 && aborted_;
    GreyMenus(greyed_);
  }

 private:
  bool greyed_, aborted_;
};

// Where the history stands when a command begins.
class HistoryPlace {
 public:
  bool HasNewStep() const {
    const UndoGroup* const group = GetUndoGroups();
    return CurrentBoard == board_ && group && group->Changes != last_.lock();
  }

 private:
  static std::weak_ptr<UndoChanges> LastChanges() {
    const UndoGroup* const group = GetUndoGroups();
    return group ? group->Changes : nullptr;
  }
  const Board* const board_ = CurrentBoard;
  const std::weak_ptr<UndoChanges> last_ = LastChanges();
};

// A step for which memory did not suffice is taken back as a whole.
void TakeBackBrokenStep(const HistoryPlace& before) {
  if (!TakeOutOfMemory() || !before.HasNewStep()) return;
  const AbortAside whole;
  AbandonUndoGroup();
  CallRedrawViewHook();
}

void Run(const Command& command) {
  const HistoryPlace before;
  CommandScope scope;
  Guarded([&] {
    CheckMemory();
    if (OperationAborted) return;  // the answer to its warning
    if (command.flags & Interactive) GreyMenus(true);
    command.handler(command.number);
  });
  Guarded([&] { TakeBackBrokenStep(before); });
}

void EndOutermost(const Command& command, const HistoryPlace& before) {
  {
    const EcoLogGathering gathering;  // a step that is stopped is taken back pin by pin
    Guarded(CompleteLastStep);
    Guarded([&] { TakeBackBrokenStep(before); });
  }
  Guarded(WarnOfNetsOnOnePlane);
  Guarded(WriteEcoLog);
  Guarded(WarnOfEcoLog);
  ReleaseToolButtons();
  for (const auto& call : std::exchange(deferred, {})) Guarded(call);
  if (events.ended) Guarded(events.ended);
  if (!KeepFocusAfterCommand && !(command.flags & KeepsFocus)) FocusFrame();
}

bool RunOutermost(int number) {
  if (!CanCommandRun(number)) {
    ReleaseToolButtons();
    return false;
  }
  const Command& command = *FindCommand(number);
  KeepFocusAfterCommand = false;
  SetPointerHasEnteredView(false);
  LastClick = PlaceMeant();
  TakeOutOfMemory();
  ForgetNetsOnOnePlane();
  const HistoryPlace before;
  {
    const HeldInput held;
    const EcoLogGathering gathering;
    Run(command);
  }
  EndOutermost(command, before);
  return true;
}

void Post(int command) {
  PostWhenFree([command] { RunOutermost(command); });
}

void Send(int command) {
  if (depth == 0)
    RunOutermost(command);
  else if (CanCommandRun(command))
    Run(*FindCommand(command));
}

}  // namespace

bool StartCommand(int command) { return !IsInputHeld() && RunOutermost(command); }

bool IsCommandRunning() { return depth > 0; }

void AfterCommand(std::function<void()> call) {
  if (depth > 0)
    deferred.push_back(std::move(call));
  else if (IsInputHeld())  // by a repaint
    PostWhenFree(std::move(call));
  else
    call();
}

CommandPause::CommandPause() : aborted_(std::exchange(OperationAborted, false)) { ++depth; }
CommandPause::~CommandPause() {
  OperationAborted = --depth > 0 && aborted_;  // a save that failed would keep the next one from its work
  if (depth > 0) return;
  if (events.ended) Guarded(events.ended);
}

bool CanCommandRun(int number) {
  const Command* command = FindCommand(number);
  return command && command->handler && (CurrentBoard || command->flags & WithoutBoard);
}

void SetDispatcherEvents(DispatcherEvents value) {
  events = std::move(value);
  SetCommandHooks(Post, Send);
  whenPointIsAsked = [] {
    if (depth > 0) GreyMenus(true);
  };
}

}  // namespace kdx
