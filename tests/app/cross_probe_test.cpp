// cross_probe_test.cpp: the schematic program, played by the test, asks and is asked.
#include "app/cross_probe.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>

#include "app/backup_commands.h"
#include "app/defaults_file.h"
#include "app/file_commands.h"
#include "boarddb/flags.h"
#include "common/window_helpers.h"
#include "platform/dialog.h"
#include "platform/peers.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Plays the schematic program from within the board program's own process, over Unix datagram
// sockets. SetUp binds `schematic` as "dft.1" and places U1. From there a test goes one of two
// ways: it runs a board command and reads the message with Heard, or it uses Ask to send one to
// the "kdx." socket that bears this process's number. Messages carry numbers alone; names travel
// in the cross probe file. Further "kdx." sockets pose as other running board programs.
struct CrossProbe : Editing {
  int schematic = -1;
  std::string path;
  Component* u1 = nullptr;

  void SetUp() override {
    // Has to come before StartCrossProbing and OpenSocket, as both sides must meet in this test's
    // own directory.
    setenv("XDG_RUNTIME_DIR", TestPath().c_str(), 1);
    Editing::SetUp();
    StartCrossProbing();
    schematic = OpenSocket("dft.1");
    u1 = NameComponent(PlaceComponent(Mil(500), Mil(500), 2), "U1");
  }
  void TearDown() override {
    StopListeningToPeers();
    close(schematic);
    Editing::TearDown();
    unsetenv("XDG_RUNTIME_DIR");
  }

  static sockaddr_un Address(const std::string& name) {
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    std::strcpy(address.sun_path, (RuntimeDirectory() + name).c_str());
    return address;
  }
  static int OpenSocket(const std::string& name) {
    const int handle = socket(AF_UNIX, SOCK_DGRAM, 0);
    const sockaddr_un address = Address(name);
    EXPECT_EQ(bind(handle, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    return handle;
  }
  // Takes one datagram for each call and doesn't wait. If none is there, recv leaves the zeroed
  // buffer alone and the result is empty; the last byte is held back to end the text.
  std::string Heard() const {
    char line[100] = "";
    recv(schematic, line, sizeof line - 1, MSG_DONTWAIT);
    return line;
  }
  // The names must be in the file before the message goes out, because the message only tells the
  // receiver what to do with them. Settle then lets the program handle it before the test looks at
  // the result.
  void Ask(const std::string& message, const std::string& names) const {
    WriteWholeFile(GetCrossProbeFileName(), names);
    const sockaddr_un address = Address("kdx." + std::to_string(getpid()));
    sendto(schematic, message.data(), message.size(), 0, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    Settle();
  }
};

TEST_F(CrossProbe, BackupsAreOfferedOnlyWhenTheProgramThatListedThemIsGone) {
  const std::string backup = TestPath("dusk.AB0"), list = ConfigurationDirectory() + "rescued";
  WriteWholeFile(backup, "");
  // The 1 in front is the number of the program that made the list, matching the socket "kdx.1".
  // Each path ends with a null, added as a character because a literal would stop there.
  WriteWholeFile(list, "1" + backup + '\0' + TestPath("dusk.PCB") + '\0');
  const int other = OpenSocket("kdx.1"), third = OpenSocket("kdx.2");
  OfferRescuedBoards();  // nothing is asked
  EXPECT_TRUE(FileExists(list));
  // Closing leaves the socket's file in the directory, but nobody answers behind it. "kdx.2" is
  // still bound, so another running program doesn't hold the offer back.
  close(other);
  ScriptDialog("YES_NO", ButtonNo);
  OfferRescuedBoards();
  EXPECT_FALSE(FileExists(list));
  close(third);
}

TEST_F(CrossProbe, ObjectsOfTheBoardAreShownInTheSchematic) {
  PlaceNet("CLK", {PlacePad(0, 0), PlacePad(Mil(900), 0)});
  Point(500, 500);
  RunCommand(69, 0);
  EXPECT_EQ(Heard(), "12503 65288 1000");
  EXPECT_EQ(ReadBytes(GetCrossProbeFileName()), "U1\r\n");
  RunCommand(302, 0);
  EXPECT_EQ(Heard(), "12503 1035 1000") << "the running program is called, not started again";
  const int second = OpenSocket("dft.2");
  // With two schematic programs bound, the command ends in this dialog. That no script is left
  // over proves it was shown.
  ScriptDialog("OK_STOP", ButtonOk);
  RunCommand(302, 0);
  EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{});
  close(second);
}

TEST_F(CrossProbe, TheBoardShowsWhatTheSchematicAsksFor) {
  const WorldBox before = GetViewRect();
  Ask("12503 65286 1000", "u1\r\n");
  EXPECT_EQ(GetViewRect(), before) << "not from the schematic program";
  // Only the last number differs from the message before: 1200 is obeyed, 1000 is what the board
  // program itself sends. The name is found although its case differs.
  Ask("12503 65286 1200", "u1\r\n");
  EXPECT_LT(GetViewRect().X2 - GetViewRect().X1, before.X2 - before.X1);
  EXPECT_TRUE(IsInView({Mil(500), Mil(500)}));

  Pad* const near = PlacePad(Mil(100), Mil(100));
  Polygon* const polygon = PlacePolygon({Mil(100), Mil(100), Mil(500), Mil(200)}, TopLayer);
  SetNet(polygon, PlaceNet("CLK", {PlacePad(Mil(1900), Mil(100)), near}));
  // Moves the location away from both pads, so that only the jump can bring it to `near`, which is
  // the second in the net's list.
  SetLocationX(0), SetLocationY(0);
  Ask("12503 65287 1200", "clk\r\n");
  EXPECT_EQ(GetLocationXY(), (WorldPoint{near->X, near->Y}));
  EXPECT_TRUE(IsPrimitiveSelected(near) && IsPrimitiveSelected(polygon));
  ScriptDialog("OK_STOP", ButtonOk);
  Ask("12503 65291 1200", "U1\r\n77\r\n");
  EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{}) << "the part has no such pin";
}

TEST_F(CrossProbe, ASecondProgramLeavesTheBoardsToTheFirst) {
  const std::string board = TestPath("a.PCB");
  WriteWholeFile(board, ReadBytes(examplePath));
  OpenBoardFile(board);
  WriteDefaultsFile();
  CurrentBoard->Modified = false;
  FileCloseCommand();
  Settle();
  const std::size_t open = OpenBoardList.size();
  const int first = OpenSocket("kdx.1");
  ReadDefaultsFile();
  EXPECT_EQ(OpenBoardList.size(), open);
  // Written while "kdx.1" still runs and a.PCB isn't open here. The board must stay in the list
  // all the same, or the last read would find nothing to open.
  WriteDefaultsFile();  // the second one ends last
  close(first);
  ReadDefaultsFile();
  EXPECT_EQ(OpenBoardList.size(), open + 1);
}

}  // namespace
}  // namespace kdx
