// damaged_files_test.cpp: a person opens damaged files of every kind: the program goes on at once, says something where
// it has taken nothing, and the board that was open is as it was. What was opened can be saved, and comes back so.
//
// Each run tries a few copies of each file. KDX_COPIES=1000 tries so many, KDX_FIRST=500 begins with that number, and
// KDX_SAMPLES names a directory with files to take instead. A copy that ends the program stays in its test directory.
#include <sys/stat.h>
#include <sys/time.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <set>

#include "app/backup_commands.h"
#include "app/cross_probe.h"
#include "app/defaults_file.h"
#include "boarddb/constructors.h"
#include "common/file_names.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/window_helpers.h"
#include "exchange/foreign_boards.h"
#include "files/binary_board.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "netlist/netlist_output.h"
#include "platform/io_result.h"
#include "shaperouter/commands/do_list_dialog.h"
#include "support/damage.h"
#include "support/own_commands.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

constexpr int ownCommand = 31, compareNetlists = 202, checkRules = 203, loadNetlist = 207, restoreBackup = 273;

// How a file is opened: by a command that asks for it, or by a button of the dialog that this command shows. Others are
// found at their places.
struct Reader {
  std::string_view extension;  // of the sample
  int command;
  const char* dialog = nullptr;
  int button = 0;
  void (*read)() = nullptr;  // what the command does if it is the test's own
  std::string (*place)() = nullptr;
};
constexpr Reader readers[] = {
    {".PCB", 111},
    {".NET", loadNetlist},
    {".NET", 202},         // compares it with another one
    {".NET", checkRules},  // and with the board
    {".ECO", 177},
    {".SES", 176},
    {".RTE", 176},
    {".PIK", 238},
    {".DXF", 140},
    {".GTL", 119},
    {".LIB", 173, "LIBRARY_BROWSE", 310},
    {".PAD", 228, "PAD_LIBRARY", 105},
    {".APT", 6, "APERTURE_LIBRARY", 105},
    {".PDL", ownCommand, "ADV_DO", 6, RunAdvDoDialog},
    {".XRF", loadNetlist, nullptr, 0, nullptr, [] { return TestPath("KDX.XRF"); }},
    {".AB0", restoreBackup, nullptr, 0, nullptr, [] { return TestPath("dusk.AB0"); }},
    {".RESCUED", ownCommand, nullptr, 0, OfferRescuedBoards, [] { return ConfigurationDirectory() + "rescued"; }},
    {".INI", ownCommand, nullptr, 0, ReadDefaultsFile, GetIniFileName},
    {".$$$", ownCommand, nullptr, 0, JumpToProbedComponent, GetCrossProbeFileName},
    {".$$$", ownCommand, nullptr, 0, JumpToProbedPin, GetCrossProbeFileName},
    {".$$$", ownCommand, nullptr, 0, JumpToProbedNet, GetCrossProbeFileName},
};
void (*ownWork)() = nullptr;

constexpr std::pair<const char*, const char*> shortSamples[] = {
    {"changes.eco",
     "*MARLIX-ECO*\r\n*REMARK* x\r\n*NET*\r\n*SIGNAL* D 12\r\nR2.2 R1.2\r\n*RENPART*\r\nR2 R1\r\nR1 R2\r\n*DELPIN*\r\n"
     "U1.1 GND\r\n*RENNET*\r\nVCC CLK\r\n*JOINNET*\r\nD CLK\r\n*SPLITNET*\r\nGND E\r\nR1.1\r\n*PART*\r\nR9 RES400\r\n"
     "*DELPART*\r\nR3 RES400\r\n*CHGPART*\r\nR9 RES400 CAP200\r\n*END*"},
    {"apertures.apt",
     "D10 ROUNDED 10.000 10.000 0.000 MULTI\r\nD11 SQUARE 60 60 0 FLASH\r\nD12 RELIEF 80 80 30 FLASH 10 10 4\r\n"},
    {"commands.pdl", "3\r\n5\r\ncenter\r\n15\r\ndo\r\n[ADDo]\r\nfile.do\r\n\r\n9\r\nclean\r\n[ADClean]\r\n2\r\n"},
    {"types.xrf", "LM358,DIP8,SO8\r\n*,X\r\n100n,CAP200\r\n"},
    {"names.$$$", "U1\r\n3\r\n"},
    {"routes.rte",
     "(routes (resolution MIL 1) (padstack v1 (shape (circle Top_Layer 50))) (Net GND "
     "(wire (path Top_Layer 10 2500 1000 2500 1500 2600 1500)) (via v1 2500 1500) "
     "(connect (terminal (pin R1-1)) (terminal (pin R2-1)))))"},
};

int FromEnvironment(const char* name, int otherwise) {
  const char* const value = std::getenv(name);
  return value ? std::atoi(value) : otherwise;
}

struct DamagedFiles : WholeProgram {
  OwnCommands commands;
  std::string samples = TestPath("samples/"), messages;
  BoardImage before;  // of the board that is open
  const Board* open_ = nullptr;

  void SetUp() override {
    WholeProgram::SetUp();
    ReplaceCommand({ownCommand, "Commands", 0, [](int) { ownWork(); }});
    RegisterForeignBoards();
    ASSERT_TRUE(LoadBoardFile(ProjectPath("examples/dusk/dusk.pcb")) == Loaded);
    SetBoardFileName(TestPath("dusk.pcb"));
    before = TakeBoardImage();
    AnswerAnything();
    whenScriptFails = [this](const std::string& message) { messages += message + "\n"; };
    const char* const given = std::getenv("KDX_SAMPLES");
    given ? void(samples = given) : MakeSamples();
  }

  // As it is saved, but for its location, which follows the pointer.
  static std::string TextOfBoard() {
    const std::string path = TestPath("text.pcb"), defaults = "\r\nDEFAULTS\r\n";
    std::string text = WriteTextBoardFile(path) ? ReadBytes(path) : "";
    const std::size_t origin = text.find(defaults) + defaults.size(), location = text.find('\n', origin) + 1;
    return text.replace(location, text.find('\n', location) - location, "0 0");
  }

  // What a board is after it was saved and opened again.
  static std::string TextOfNext(const std::string& text) {
    const std::string path = TestPath("again.pcb");
    WriteWholeFile(path, text);
    const BoardScope scope(CurrentBoard);
    Board* const board = NewBoard();
    SetBoardFileName(path);
    EXPECT_NE(LoadBoardFile(path), LoadFailed);
    const std::string next = TextOfBoard();
    FreeBoard(board);
    return next;
  }

  void MakeSamples() const {
    namespace fs = std::filesystem;
    fs::create_directory(samples);
    for (const char* directory : {"tests/exchange/samples", "tests/shaperouter/sessions"})
      fs::copy(ProjectPath(directory), samples);
    for (const char* name : {"dusk.net", "dusk.PIK", "dusk.GTL"})
      fs::copy(ProjectPath(std::string("examples/dusk/") + name), samples);
    for (const std::string& name : {OpenLibraries.front().FileName, PadTypeFile}) fs::copy(name, samples);
    WriteTextBoardFile(samples + "text.pcb");
    WriteTextBoardFile110(samples + "old.pcb");
    std::string binary;
    EncodeBinaryBoard(binary);
    for (const char* name : {"binary.pcb", "dusk.AB0"}) WriteWholeFile(samples + name, binary);
    WriteWholeFile(TestPath("rescue.AB0"), binary);
    const std::string end(1, '\0');
    WriteWholeFile(samples + "list.rescued", "7" + TestPath("rescue.AB0") + end + TestPath("rescue.pcb") + end);
    WriteDefaultsFile();
    fs::copy(GetIniFileName(), samples);
    for (const auto& [name, text] : shortSamples) WriteWholeFile(samples + name, text);
  }

  // Everything that was scripted is answered once; other dialogs close at once and leave their text.
  void Answer(const Reader& reader, const std::string& path) {
    if (reader.dialog)
      ScriptDialog(reader.dialog, [=](Dialog& dialog) {
        dialog.Click(reader.button);
        if (reader.extension == ".LIB") dialog.Click(404);  // places all its patterns
        dialog.End(ButtonCancel);
      });
    for (const std::string& file : {reader.place ? TestPath("dusk.net") : path, TestPath("dusk.net")})
      ScriptDialog("FILE_OPEN", [=](Dialog& dialog) {
        dialog.Type(100, file);
        dialog.Click(ButtonOk);
      });
    for (const char* name : {"SETUP_NETLIST_LOAD", "PADS_LAYERS", "PDIF_LAYERS", "GET_SAVE_AS_FILENAME"})
      ScriptDialog(name, ButtonOk);
    for (const char* name : {"YES_NO", "YES_NO", "YES_NO_CANCEL"}) ScriptDialog(name, ButtonYes);
  }

  // What is saved comes back. Boxes and the like may be rounded, once.
  void CloseOpened() {
    Board* const opened = OpenBoardList.front() == open_ ? OpenBoardList.back() : OpenBoardList.front();
    CurrentBoard = opened;
    const std::string saved = TextOfNext(TextOfBoard());
    EXPECT_TRUE(TextOfNext(saved) == saved) << "changed by saving";
    opened->Modified = false;
    BoardWindow::Find(opened->Window)->Close();
    Settle();
  }

  void Open(const Reader& reader, const std::string& path) {
    open_ = CurrentBoard;
    const OptionsRecord options = *Options;
    ownWork = reader.read;
    const std::clock_t start = std::clock();
    Answer(reader, path);
    StartCommand(reader.command);
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    Settle();
    TakeUnusedScripts();
    *Options = options;
    EXPECT_LT(seconds, 3);  // with the sanitizers
    EXPECT_FALSE(OperationAborted || Options->WorkInProgress || PendingIoResult());
    const bool changesNoBoard = reader.dialog || reader.place || reader.command == compareNetlists;
    EXPECT_TRUE(changesNoBoard || OpenBoardList.size() > 1 || !IsUndoStackEmpty() || !messages.empty()) << "silence";
    while (OpenBoardList.size() > 1) CloseOpened();
    while (!IsUndoStackEmpty()) Undo();
    ClearRedoStack();
    // What can't be undone comes back from the backup that was made before.
    const bool isBackup = reader.command == restoreBackup;
    if (isBackup) {
      std::filesystem::remove_all(path);
      WriteWholeFile(path, ReadBytes(TestPath("rescue.AB0")));
    }
    const bool isRestored = isBackup || messages.find("INFO_NETS_LOADED") != messages.npos;
    if (isRestored) {
      ScriptDialog("YES_NO", ButtonYes);
      StartCommand(restoreBackup);
      Settle();
    }
    const BoardImage now = TakeBoardImage();
    const bool isMarked = reader.command == checkRules;
    EXPECT_EQ(isRestored || isMarked ? "" : CompareBoards(before, now), "") << "the board is another one";
    EXPECT_EQ(now.size(), before.size());
    before = now;
  }
};

TEST_F(DamagedFiles, LeaveTheProgramAndItsBoardWhole) {
  const int first = FromEnvironment("KDX_FIRST", 0), copies = FromEnvironment("KDX_COPIES", 2);
  std::setvbuf(stdout, nullptr, _IOLBF, 0);          // what was found so far is seen when the program ends
  const itimerval mostTime{{}, {30, 0}}, noLimit{};  // of the processor, for one copy: the program ends then
  const std::filesystem::directory_iterator files(samples);
  for (const std::filesystem::path& sample : std::set(begin(files), end(files))) {
    const std::string whole = ReadBytes(sample), extension = UpperCase(sample.extension().string());
    for (const Reader& reader : readers) {
      if (reader.extension != extension) continue;
      for (int number = first; number < first + copies; ++number) {
        SCOPED_TRACE(sample.filename().string() + " by " + std::to_string(reader.command) + ", copy " +
                     std::to_string(number));
        std::mt19937 random(static_cast<unsigned>(number));
        std::string bytes = whole;
        for (int damages = number ? 1 + int(random() % 4) : 0; damages > 0; --damages) DamageOnce(bytes, random);
        const std::string path =
            reader.place ? reader.place() : TestPath("damaged" + std::to_string(number) + extension);
        WriteWholeFile(path, bytes);
        messages.clear();
        setitimer(ITIMER_PROF, &mostTime, nullptr);
        Open(reader, path);
        DeleteFileIfExists(path);
        setitimer(ITIMER_PROF, &noLimit, nullptr);
        if (HasFailure()) std::fprintf(stderr, "%s\n", messages.c_str());
      }
    }
  }
}

// What stands in the place of a file: nobody waits for it.
TEST_F(DamagedFiles, MayBeNoFilesAtAll) {
  const std::function<void(const std::string& path)> strangers[] = {
      [](const std::string& path) { std::filesystem::create_directory(path); },
      [](const std::string& path) { mkfifo(path.c_str(), 0600); },
      [](const std::string& path) { std::filesystem::create_symlink(path, path); },
      [](const std::string& path) { std::filesystem::create_symlink("/dev/zero", path); },
      [](const std::string& path) { WriteWholeFile(path, ""); },
      [](const std::string& path) {
        constexpr std::uintmax_t terabyte = std::uintmax_t{1} << 40;  // all of it a hole
        WriteWholeFile(path, "");
        std::filesystem::resize_file(path, terabyte);
      },
  };
  for (const Reader& reader : readers)
    for (const auto& make : strangers) {
      const std::string path = reader.place ? reader.place() : TestPath("stranger" + std::string(reader.extension));
      SCOPED_TRACE(path + " by " + std::to_string(reader.command) + ", " + std::to_string(&make - strangers));
      std::filesystem::remove_all(path);
      make(path);
      messages.clear();
      Open(reader, path);
      std::filesystem::remove_all(path);
    }
}

}  // namespace
}  // namespace kdx
