// files_test.cpp: a file is whole or the old one, and names are found as people and old files write them.
#include "platform/files.h"

#include <grp.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <thread>
#include <tuple>

#include "platform/io_result.h"
#include "platform/text_file.h"
#include "support/files.h"

namespace kdx {
namespace {

namespace fs = std::filesystem;

class Files : public testing::Test {
 protected:
  void SetUp() override { TakeIoResult(); }
  size_t Count() const { return size_t(std::distance(fs::directory_iterator(directory), fs::directory_iterator())); }
  const std::string directory = TestPath();
};

TEST_F(Files, SplitsAtSlashesAndTheLastDot) {
  const struct {
    const char *path, *directory, *baseName, *extension;
  } cases[] = {{"/a.b/board.v2.PCB", "/a.b/", "board.v2", ".PCB"},
               {"/a.b/board", "/a.b/", "board", ""},
               {"C:\\x.PCB", "", "C:\\x", ".PCB"},
               {"", "", "", ""}};
  for (const auto& c : cases) {
    const SplitPath parts = SplitFileName(c.path);
    EXPECT_EQ(parts.directory, c.directory);
    EXPECT_EQ(parts.baseName, c.baseName);
    EXPECT_EQ(parts.extension, c.extension);
  }
}

TEST_F(Files, FindsNamesWhateverTheirCase) {
  WriteWholeFile(directory + "Kdx.Lib", "x");
  EXPECT_EQ(ExistingSpelling(directory + "KDX.LIB"), directory + "Kdx.Lib");
  EXPECT_EQ(ExistingSpelling(directory + "KDX.PAD"), directory + "KDX.PAD");
  EXPECT_EQ(StoredNameBeside("C:\\PCB\\KDX.LIB", directory + "a.pcb"), directory + "Kdx.Lib");
  EXPECT_EQ(StoredNameBeside("..", directory + "a.pcb"), "");
}

TEST_F(Files, AnUnfinishedFileLeavesTheOldOne) {
  const std::string path = directory + "a.txt";
  ASSERT_TRUE(WriteWholeFile(path, "old"));
  chmod(path.c_str(), 04640);
  symlink("a.txt", (directory + "link").c_str());
  {
    FileWriter writer;
    ASSERT_TRUE(writer.Open(path));
    writer.Write("half");
  }
  EXPECT_EQ(ReadWholeFile(path), "old");
  {
    FileWriter writer;
    ASSERT_TRUE(writer.Open(path));
    writer.Write("half");
    SetIoResult(IoWriteError);
    writer.Write("lost");
    TakeIoResult();
    writer.Write("more");
    EXPECT_FALSE(writer.Close());
  }
  EXPECT_EQ(ReadWholeFile(path), "old");
  ASSERT_TRUE(WriteWholeFile(FollowLinks(directory + "link"), "new"));
  EXPECT_EQ(ReadWholeFile(path), "new");
  EXPECT_TRUE(fs::is_symlink(directory + "link"));
  struct stat status;
  stat(path.c_str(), &status);
  EXPECT_EQ(status.st_mode & 07777, 0640u) << "never a program that runs as its owner";
  EXPECT_EQ(Count(), 2u);
  EXPECT_TRUE(WriteWholeFile(directory + std::string(255, 'n'), "x"));
}

TEST_F(Files, ReplacingKeepsTheOldFile) {
  WriteWholeFile(directory + "a.PCB", "old");
  WriteWholeFile(directory + "a.BAK", "older");
  WriteWholeFile(directory + "new", "new");
  ASSERT_TRUE(ReplaceFile(directory + "new", directory + "a.PCB", directory + "a.BAK"));
  EXPECT_EQ(ReadWholeFile(directory + "a.PCB"), "new");
  EXPECT_EQ(ReadWholeFile(directory + "a.BAK"), "old");
  EXPECT_EQ(Count(), 2u);
}

// Somebody who may write here knows the next hidden name.
TEST_F(Files, PlantedLinksAreNotWrittenThrough) {
  WriteWholeFile(directory + "precious", "mine");
  WriteWholeFile(directory + "a.PCB", "old");
  Replacement replacement{.keepOldAs = directory + "a.BAK"};
  FileWriter writer;
  ASSERT_TRUE(writer.Open(directory + "a.PCB", &replacement));
  std::string next;
  for (const auto& entry : fs::directory_iterator(directory))
    if (entry.path().filename().string().starts_with(".kdx-")) next = entry.path();
  const size_t number = next.rfind('-') + 1, end = next.rfind('.');
  const int count = std::stoi(next.substr(number, end - number));
  for (int i = 1; i < 4; ++i)
    fs::create_symlink("precious", next.substr(0, number) + std::to_string(count + i) + next.substr(end));
  writer.Write("new");
  EXPECT_TRUE(writer.Close());
  EXPECT_EQ(ReadWholeFile(directory + "precious"), "mine");
  EXPECT_EQ(ReadWholeFile(directory + "a.BAK"), "old");
  EXPECT_EQ(ReadWholeFile(directory + "a.PCB"), "new");
  ASSERT_TRUE(WriteWholeFile(directory + "a.BAK", "newer"));
  EXPECT_EQ(ReadWholeFile(directory + "a.PCB"), "new");
}

// A designer of the group saves the file of somebody else.
TEST_F(Files, ASharedFileStaysWithItsGroup) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can play two users";
  constexpr gid_t group = 2345, other = 2346;
  const std::string path = directory + "shared.PCB";
  ASSERT_TRUE(WriteWholeFile(path, "old"));
  ASSERT_TRUE(chown(directory.c_str(), 0, group) == 0 && chown(path.c_str(), 1234, group) == 0);
  ASSERT_TRUE(chmod(directory.c_str(), 0777) == 0 && chmod(path.c_str(), 0664) == 0);
  const auto rights = [&] {
    struct stat status {};
    stat(path.c_str(), &status);
    return std::tuple(status.st_uid, status.st_gid, status.st_mode & 0777);
  };
  ASSERT_TRUE(WriteWholeFile(path, "by root"));
  EXPECT_EQ(rights(), std::tuple(1234u, group, 0664u));

  const auto saveAs = [&](gid_t member, std::string_view bytes) {
    return setgroups(1, &member) == 0 && setegid(other) == 0 && seteuid(1000) == 0 && WriteWholeFile(path, bytes);
  };
  EXPECT_TRUE(saveAs(group, "by a member"));
  EXPECT_EQ(seteuid(0) | setegid(0), 0);
  EXPECT_EQ(rights(), std::tuple(1000u, group, 0664u));
  ASSERT_EQ(chmod(path.c_str(), 0660), 0);
  EXPECT_TRUE(saveAs(other, "by its owner, who has left the group"));
  EXPECT_EQ(seteuid(0) | setegid(0) | setgroups(0, nullptr), 0);
  EXPECT_EQ(rights(), std::tuple(1000u, other, 0600u)) << "another group gets no rights";
}

TEST_F(Files, ProgramsThatWriteTheSameFileDoNotMeet) {
  const std::string path = directory + "a.PCB";
  Replacement first{.keepOldAs = directory + "a.BAK"}, second = first;
  FileWriter one, two;
  ASSERT_TRUE(one.Open(path, &first) && two.Open(path, &second));
  const pid_t killed = fork();
  if (killed == 0) {
    FileWriter writer;
    writer.Open(path);
    _exit(0);
  }
  waitpid(killed, nullptr, 0);
  EXPECT_EQ(Count(), 3u);
  DeleteStaleTemporariesBeside(path);
  EXPECT_EQ(Count(), 2u);
  one.Write("one");
  two.Write("two");
  EXPECT_TRUE(one.Close() && two.Close());
  EXPECT_EQ(ReadWholeFile(path), "two");
  EXPECT_EQ(ReadWholeFile(directory + "a.BAK"), "one");
  EXPECT_TRUE(GetFileStamp(path) == second.stamp && second.stamp != first.stamp);
}

TEST_F(Files, FailuresHaveTheirCodes) {
  EXPECT_FALSE(ReadWholeFile(directory + "none"));
  EXPECT_EQ(TakeIoResult(), IoFileNotFound);
  EXPECT_FALSE(WriteWholeFile(directory + "none/none", "x"));
  EXPECT_EQ(TakeIoResult(), IoPathNotFound);
  EXPECT_FALSE(ReadWholeFile(directory));
  EXPECT_EQ(TakeIoResult(), IoAccessDenied);
  const std::string pipe = directory + "pipe";  // a device would be lost if this went wrong
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_FALSE(WriteWholeFile(pipe, "x"));
  EXPECT_EQ(TakeIoResult(), IoAccessDenied);
  TextFile full;
  ASSERT_TRUE(full.OpenForAppending("/dev/full"));
  full.Write("x");
  EXPECT_FALSE(full.Close());
  EXPECT_EQ(TakeIoResult(), IoWriteError);
}

TEST_F(Files, TextFilesHoldLinesAndNumbers) {
  const std::string path = directory + "board.txt";
  TextFile out;
  ASSERT_TRUE(out.Create(path));
  out.WriteLine("顶层");
  out.Write("-32768");
  out.Write(" ");
  out.Write("90.000");
  out.Write(ScientificText(20));
  out.Write(ScientificText(-1));
  out.WriteLine();
  ASSERT_TRUE(out.Close());
  EXPECT_EQ(ReadWholeFile(path), "\xB6\xA5\xB2\xE3\r\n-32768 90.000 2.00000000000000E+0001-1.00000000000000E+0000\r\n");

  WriteWholeFile(path, "\xB6\xA5\xB2\xE3\n 12\r\n+7 2.5E+0001 rest of line\r\nx 99999999999\r\nlast\x1Aignored");
  TextFile in;
  ASSERT_TRUE(in.OpenForReading(path));
  EXPECT_EQ(in.ReadLine(), "顶层");
  EXPECT_EQ(in.ReadInteger(), 12);
  EXPECT_TRUE(in.AtLineEnd());
  EXPECT_EQ(in.ReadInteger(), 7);
  EXPECT_EQ(in.ReadReal(), 25.0);
  EXPECT_EQ(in.ReadLine(), " rest of line");
  EXPECT_EQ(in.ReadInteger(), 0);
  EXPECT_EQ(TakeIoResult(), IoBadNumber);
  EXPECT_EQ(in.ReadInteger(), 0);
  EXPECT_EQ(in.ReadLine(), "");  // the code waits, and what would have been read is passed over
  EXPECT_EQ(TakeIoResult(), IoBadNumber);
  EXPECT_EQ(in.ReadLine(), "last");
  EXPECT_TRUE(in.AtEnd());
  EXPECT_EQ(in.ReadReal(), 0);
  EXPECT_EQ(TakeIoResult(), 0);
  ASSERT_TRUE(out.Create(path));
  out.WriteLine("a name\r\n)\x1A\tb");
  ASSERT_TRUE(out.Close());
  EXPECT_EQ(ReadWholeFile(path), "a name  ) \tb\r\n") << "one line, whatever it holds";
  for (const char* text : {"a\rb\r", "a\r\r\nb\r\r\n"}) {
    WriteWholeFile(path, text);
    ASSERT_TRUE(in.OpenForReading(path));
    EXPECT_EQ(in.ReadLines(), (std::vector<std::string>{"a", "b"}));
  }
}

TEST_F(Files, OneProgramAtATimeChangesAFile) {
  std::atomic<bool> isReleased = false, hasWaited = false;
  std::thread other;
  {
    const ChangeLock lock(directory + "a.LIB");
    other = std::thread([&] {
      const ChangeLock second(directory + "a.LIB");
      hasWaited = isReleased.load();
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    isReleased = true;
  }
  other.join();
  EXPECT_TRUE(hasWaited);
}

}  // namespace
}  // namespace kdx
