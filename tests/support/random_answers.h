// random_answers.h: somebody who answers dialogs without any sense.
#pragma once

#include <algorithm>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "platform/dialog.h"
#include "support/files.h"

namespace kdx {

// Answers dialogs with random choices, texts and buttons. AnswerDialogs leaves three scripts for
// each dialog name found in the resources, and each script calls Answer, which works through the
// controls and then sees to it that the dialog ends. The choices come from one seeded generator,
// and the listener hears of entries and texts before they are given, so a log shows the last one
// even if it brings the program down.
struct RandomAnswers {
  std::mt19937 random;
  std::function<void(const std::string&)> listener;  // is told what was answered

  explicit RandomAnswers(unsigned seed = 1) : random(seed) {
    for (const auto& file : std::filesystem::directory_iterator(ProjectPath("resources/dialogs")))
      dialogs_.push_back(file.path().stem());
    // A directory is listed in no fixed order. Sorted names keep the scripts in the same order
    // everywhere.
    std::ranges::sort(dialogs_);
  }

  // The limit must be above zero, as it is the divisor. The result runs from 0 to limit - 1.
  int Below(int limit) { return int(random() % unsigned(limit)); }
  bool Chance(int inHundred) { return Below(100) < inHundred; }
  template <class T>
  const T& OneOf(const std::vector<T>& all) {
    return all[std::size_t(Below(int(all.size())))];
  }

  // Whatever comes until TakeUnusedScripts.
  void AnswerDialogs() {
    // The scripts keep a pointer to this object, so it has to outlive them.
    for (const std::string& name : dialogs_)
      for (int times = 0; times < 3; ++times) ScriptDialog(name, [this](Dialog& dialog) { Answer(dialog); });
  }

  void Answer(Dialog& dialog) {
    const std::string name = dialog.GetName();
    Tell(name);
    const bool namesFile = name == "FILE_OPEN" || name == "GET_SAVE_AS_FILENAME" || name == "SAVE_PCB_FILE_AS";
    // Any answer may close the dialog, so it is asked before every control whether it is still
    // open.
    for (int id = 1; id < 700 && dialog.IsOpen(); ++id) {
      // In the dialogs for file names the chance is 0, which leaves their controls alone here;
      // elsewhere about one usable control in eight is answered.
      if (id < 8 || !dialog.HasControl(id) || !dialog.IsEnabled(id) || !Chance(namesFile ? 0 : 12)) continue;
      if (const int entries = int(dialog.GetEntries(id).size())) {
        const int entry = Below(entries);
        Tell(std::to_string(id) + ": entry " + std::to_string(entry));
        dialog.Choose(id, entry);
      } else {
        // A control without entries gets both a text and a click, whatever its kind.
        const std::string text = SomeText();
        Tell(std::to_string(id) + ": " + text);
        dialog.Type(id, text);
        dialog.Click(id);
      }
    }
    if (dialog.IsOpen() && name == "FILE_OPEN")
      if (const int files = int(dialog.GetEntries(102).size())) dialog.Choose(102, Below(files));
    // Each button may close the dialog, hence the question before each of the following steps.
    if (dialog.IsOpen() && dialog.HasControl(ButtonYes)) dialog.Click(Chance(70) ? ButtonYes : ButtonNo);
    if (dialog.IsOpen() && Chance(80) && dialog.HasControl(ButtonOk)) dialog.Click(ButtonOk);
    // Whatever is still open is cancelled, so the script never leaves the dialog waiting.
    if (dialog.IsOpen()) dialog.End(ButtonCancel);
  }

 private:
  std::string SomeText() {
    static const char* const texts[] = {"0",    "-1", "10",   "25", "100", "1mm", "3000",
                                        "9000", "R1", "中文", "",   "*",   "a.b"};
    return texts[Below(std::size(texts))];
  }

  void Tell(const std::string& text) const {
    if (listener) listener(text);
  }

  std::vector<std::string> dialogs_;
};

}  // namespace kdx
