// damaged_words.cpp: opens a text board with each of its words replaced, one at a time, by each of eight others, and
// names the copies that take long or are refused without a word about the line.
//   bench_damaged_words FILE [ONLY EVERY SO MANIETH WORD]
#include <unistd.h>

#include <cstdlib>
#include <iterator>
#include <string>

#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/progress.h"
#include "exchange/foreign_boards.h"
#include "files/board_files.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "platform/io_result.h"
#include "support/measure.h"

using namespace kdx;

int main(int argc, char** argv) {
  if (argc < 2) return 2;
  StartApplication(argc, argv);
  RegisterForeignBoards();
  const std::string original = ReadWholeFile(argv[1]).value_or("");
  const std::string path = RuntimeDirectory() + "words" + std::to_string(getpid()) + ".pcb";
  const size_t stride = argc > 2 ? size_t(std::max(1, std::atoi(argv[2]))) : 1;
  constexpr const char* values[] = {"l", "-1", "99999999999", "", "1 1", "\"", "0.5x", "ENDPCB"};
  std::string messages;
  whenScriptFails = [&](const std::string& message) { messages += message + '\n'; };  // dialogs close at once
  int copies = 0, refused = 0, reported = 0, late = 0, nameless = 0;
  double longest = 0;
  size_t word = 0;
  for (size_t start = 0, end; (start = original.find_first_not_of(" \r\n", start)) != original.npos; start = end) {
    end = std::min(original.find_first_of(" \r\n", start), original.size());
    if (word++ % stride) continue;
    for (const char* value : values) {
      WriteWholeFile(path, original.substr(0, start) + value + original.substr(end));
      Board* const board = NewBoard();
      SetBoardFileName(path);
      alarm(30);  // whoever waits for ever is ended: the last copy that was named is the one before
      LoadResult result = LoadFailed;
      const double seconds = SecondsOf([&] { result = LoadBoardFile(path); });
      alarm(0);
      const bool isNameless = result == LoadFailed && messages.find("Line ") == messages.npos;
      ++copies;
      refused += result == LoadFailed;
      reported += !messages.empty();
      late += seconds > 2;
      nameless += isNameless;
      longest = std::max(longest, seconds);
      if (seconds > 2 || isNameless)
        std::printf("byte %zu, \"%s\" for \"%s\": %.2f s, %s\n", start, value,
                    original.substr(start, end - start).c_str(), seconds, messages.c_str());
      messages.clear();
      OperationAborted = false;
      TakeIoResult();
      FreeBoard(board);
    }
  }
  std::printf("%d copies: %d refused, %d with a message; %d late, %d refused without a line; longest %.3f s\n", copies,
              refused, reported, late, nameless, longest);
  DeleteFileIfExists(path);
  return late || nameless ? 1 : 0;
}
