// cross_probe.cpp: requests to and from the schematic program: their codes, and the file with the names.
#include "app/cross_probe.h"

#include <cstdlib>
#include <initializer_list>
#include <optional>
#include <string>

#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/slots.h"
#include "boarddb/text_string.h"
#include "boarddb/walks.h"
#include "common/file_at_fault.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "common/strings.h"
#include "common/window_helpers.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "edit/prompts.h"
#include "geometry/distances.h"
#include "platform/peers.h"
#include "platform/text_file.h"
#include "view/location.h"
#include "view/zoom.h"

namespace kdx {

namespace {

// Exchanges requests with the schematic program in two parts: a peer message carries a code, and a
// shared file carries the names, one a line. Going out, a probe command lets the user pick an
// object, and Send writes its names and then broadcasts the code. Coming in, Receive filters the
// message and defers the work, and a jump function reads the names back, looks them up on the
// board and moves the view. Nothing is heard until StartCrossProbing has registered Receive.
constexpr char schematicProgram[] = "DFT.EXE";
// Margin on each side of the box that is shown; a single point thus becomes an area 300 mils
// square.
constexpr Length around = Mil(150);

// Outgoing messages carry OwnIdentity and Receive accepts SchematicIdentity alone, so another copy
// of this program ignores them.
enum Identity { OwnIdentity = 1000, SchematicIdentity = 1200 };
// Both messages bring the main window up; only ProbeMessage has its request code looked at.
enum Message { FocusMessage = 12502, ProbeMessage = 12503 };
// The Show codes and ActivateSchematic go out, the JumpTo codes come in. Both programs must agree
// on the numbers.
enum Request {
  ActivateSchematic = 1035,
  JumpToComponent = 0xFF06,
  JumpToNet = 0xFF07,
  ShowComponent = 0xFF08,
  ShowNet = 0xFF09,
  ShowPin = 0xFF0A,
  JumpToPin = 0xFF0B,
};

void Send(Request request, std::initializer_list<std::string> names) {
  TextFile file;
  if (file.Create(GetCrossProbeFileName()))
    for (const std::string& name : names) file.WriteLine(name);
  // The message follows only a successful Close, since the receiver may read the file as soon as
  // it hears of it.
  if (file.Close()) BroadcastToPeers({ProbeMessage, request, OwnIdentity});
  CheckIoError();
}

const std::string& DesignatorOf(const Component* component) { return GetStringText(GetComponentDesignator(component)); }

struct ProbedNames {
  std::string first, second;
};
// Both names stay empty if the file can't be opened. Callers that need one name ignore the second.
ProbedNames ReadProbedNames() {
  TextFile file;
  ProbedNames names;
  if (file.OpenForReading(GetCrossProbeFileName())) {
    names.first = file.ReadLine();
    names.second = file.ReadLine();
  }
  CheckIoError();
  return names;
}

Component* FindProbedComponent(const std::string& designator) {
  Component* const found = FindComponentByDesignator(designator);
  if (!found) ShowComponentNotFoundMessage();
  return found;
}

void ZoomAround(const WorldBox& box) { ZoomToArea(box.X1 - around, box.Y1 - around, box.X2 + around, box.Y2 + around); }

void Receive(const PeerMessage& message) {
  if (message.identity != SchematicIdentity) return;
  if (message.message != FocusMessage && message.message != ProbeMessage) return;
  // The message is captured by value, because the lambda may run after Receive has returned and
  // its reference has ended.
  AfterCommand([message] {
    RestoreMainWindow();
    if (message.message != ProbeMessage) return;
    if (message.code == JumpToComponent) JumpToProbedComponent();
    if (message.code == JumpToNet) JumpToProbedNet();
    if (message.code == JumpToPin) JumpToProbedPin();
  });
}

void StartSchematic(const std::string& program) {
  if (!LaunchProgram(program)) ShowFileNotFoundMessage(program);
}

}  // namespace

void StartCrossProbing() {
  ListenToPeers("kdx", Receive);
  // Ends the listening at normal program exit, so no caller has to do it.
  std::atexit(StopListeningToPeers);
}

void ProbeNetInSchematic() {
  Net* net = nullptr;
  if (!PromptSelectConnectionLoop(net) || !net) return;
  const NetNode* node = FirstNetNode(net);
  // The order is fixed: net, component of its first node, pad.
  Send(ShowNet, {net->Name, node ? DesignatorOf(node->Component) : "", GetPadName(GetNodeRealPad(node))});
}

void ProbeComponentInSchematic() {
  Component* component = nullptr;
  // A prompt can succeed without yielding a component; it is then repeated, and only a false
  // result gives up.
  while (!component)
    if (!PromptSelectComponent(component)) return;
  Send(ShowComponent, {DesignatorOf(component)});
}

void ProbePinInSchematic() {
  Pad* pad = nullptr;
  while (!pad)
    if (!PromptSelectPad(pad)) return;
  // A pad that belongs to no component sends nothing, as it has no designator to be found by.
  if (const Component* owner = GetOwnerComponent(pad)) Send(ShowPin, {DesignatorOf(owner), GetPadName(pad)});
}

void RunSchematicCommand() {
  const int running = CountPeers("dft");
  if (running == 0) {
    std::string program = schematicProgram;
    SearchOnPath(program);
    StartSchematic(program);
  } else if (running == 1) {
    BroadcastToPeers({ProbeMessage, ActivateSchematic, OwnIdentity});
  } else {
    // A broadcast can't single out one of several running copies, so none is addressed.
    ShowStopMessage("Cannot Switch To Target Application\rMultiple Copies of Application Running");
  }
}

void RunSchematicFromMenu() {
  std::string program = schematicProgram;
  // The file dialog opens only if the search on the path fails; cancelling it starts nothing.
  if (SearchOnPath(program) || AskExistingFileName("Drafton", program, "exe", 0)) StartSchematic(program);
}

void JumpToProbedComponent() {
  if (const Component* component = FindProbedComponent(ReadProbedNames().first)) ZoomAround(GetOwnBox(component));
}

void JumpToProbedPin() {
  const ProbedNames names = ReadProbedNames();
  // Checked apart from the pad, so that a missing component and a missing pad give different
  // messages.
  if (!FindProbedComponent(names.first)) return;
  if (const Pad* found = FindComponentPad(names.first, names.second).Pad)
    ZoomAround({found->X, found->Y, found->X, found->Y});
  else
    ShowPadNotFoundMessage();
}

void JumpToProbedNet() {
  const std::string name = ReadProbedNames().first;
  const Net* const exact = FindNetByWholeName(name);
  std::optional<WorldPoint> target;
  ForEachNet([&](Net* net) {
    // An exact match rules out all other nets. Without one, nets that differ only in case are
    // tried in turn until one supplies a target.
    if (target || (exact ? net != exact : UpperCase(net->Name) != UpperCase(name))) return;
    std::int64_t nearest = 0;
    ForEachNodeInList(
        [&](NetNode* node) {
          Pad* pad = GetNodePad(node);
          if (!pad) return;
          SelectPrimitive(pad);
          RedrawRecord(pad);
          const std::int64_t distance = ManhattanDistance(GetLocationX(), GetLocationY(), pad->X, pad->Y);
          // Keeps the pad nearest to the current location; on a tie the earlier one stays. With
          // distances 500, 300 and 300 the second pad wins.
          if (target && distance >= nearest) return;
          nearest = distance;
          target = {pad->X, pad->Y};
        },
        FirstNetNode(net));
    ForEachPrimitiveOfNet(net, [](PrimitiveHeader* copper) {
      const bool isPour = copper->Kind == RecordKind::Polygon || IsOfPolygon(copper);
      // Of the net's copper, tracks, vias and polygons with their parts are selected; pads were
      // handled through the nodes above.
      if (!isPour && copper->Kind != RecordKind::Track && copper->Kind != RecordKind::Via) return;
      SelectPrimitive(copper);
      RedrawRecord(copper);
    });
  });
  if (target)
    SetLocationAndScroll(target->X, target->Y);
  else
    ShowNetNameNotFoundMessage();
}

}  // namespace kdx
