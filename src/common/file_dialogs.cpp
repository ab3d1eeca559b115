// file_dialogs.cpp: the file dialogs: what they list and which name they take.
#include "common/file_dialogs.h"

#include <cstdlib>
#include <utility>

#include "common/file_at_fault.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/strings.h"
#include "platform/input.h"
#include "platform/programs.h"

namespace kdx {

std::string FromHome(const std::string& path) {
  const char* home = std::getenv("HOME");
  return home && (path == "~" || path.starts_with("~/")) ? home + path.substr(1) : path;
}

namespace {

std::string dialogDirectory;

bool HasWildcards(std::string_view name) { return name.find_first_of("*?") != name.npos; }

// Both in capitals. Each "?" at the end may stand for nothing: *.G?? lists .G1, too. A ";" parts several masks.
bool Matches(std::string_view name, std::string_view mask) {
  if (const size_t end = mask.find(';'); end != mask.npos)
    return Matches(name, mask.substr(0, end)) || Matches(name, mask.substr(end + 1));
  size_t n = 0, m = 0, star = mask.npos, mark = 0;
  while (n < name.size()) {
    if (m < mask.size() && mask[m] == '*') {
      star = m++;
      mark = n;
    } else if (m < mask.size() && (mask[m] == '?' || mask[m] == name[n])) {
      ++m, ++n;
    } else if (star != mask.npos) {
      m = star + 1;
      n = ++mark;
    } else {
      return false;
    }
  }
  return mask.find_first_not_of("*?", m) == mask.npos;
}

class TFileDialog : public TProgramDialog {
 public:
  using Filter = bool (*)(const std::string& path);
  TFileDialog(std::string_view resource, const std::string& start, std::string_view prompt, Filter filter = nullptr)
      : TProgramDialog(resource), filter_(filter), directory_(GetFileDialogDirectory()) {
    if (!prompt.empty()) SetCaption(prompt);
    SetTextLimit(100, longestText);
    OnChange(100, [this] { SetEnabled(ButtonOk, !GetText(100).empty()); });
    if (listsFiles_) {
      OnChange(102, [this] { ShowName(GetText(102)); });
      OnDoubleClick(102, [this] { End(ButtonOk); });
    }
    OnChange(103, [this] {
      if (const std::string typed = GetText(100); typed.find('/') == typed.npos) saveName_ = typed;
      ShowName(GetText(103) + "/" + OfferedName());
    });
    OnDoubleClick(103, [this] { GoToChosen(); });

    const std::string name = ExtractFileName(start);
    extension_ = SplitFileName(name).extension;
    if (HasWildcards(extension_)) extension_.clear();
    if (HasWildcards(name))
      mask_ = name;
    else if (!extension_.empty())
      mask_ = "*" + extension_;
    saveName_ = name;
    if (!GoTo(PathOf(SplitFileName(start).directory))) GoTo(directory_);
    if (!name.empty()) ShowName(name);
    SetFocus(100);
  }

  std::string chosen;
  bool addsExtension = true;  // that of the name offered, to a name without one

 protected:
  // A mask or a directory is gone to; any other name ends the dialog.
  bool Accept(int) override {
    if (HasFocus(103) && !GetText(103).empty()) return GoToChosen() ? false : Refuse(100);
    const std::string typed = FromHome(TrimBlanks(GetText(100)));
    if (typed.empty()) return false;
    const std::string path = PathOf(typed), name = ExtractFileName(path);
    if (HasWildcards(name)) {
      const std::string old = std::exchange(mask_, name);
      if (GoTo(path.substr(0, path.size() - name.size()))) return false;
      mask_ = old;
      return Refuse(100);
    }
    if (DirectoryExists(path)) return GoTo(path + (path.ends_with('/') ? "" : "/")) ? false : Refuse(100);
    const SplitPath parts = SplitFileName(path);
    const bool isNamed = !(listsFiles_ ? name : parts.baseName).empty();  // ".PCB" alone would save a hidden file
    if (!isNamed) return Refuse(100);
    if (!DirectoryExists(parts.directory)) {
      ShowPathNotFoundMessage(parts.directory);
      return Refuse(100);
    }
    chosen = HasExtension(path) || !addsExtension ? path : path + extension_;
    dialogDirectory = parts.directory;
    return true;
  }

 private:
  std::string PathOf(const std::string& name) const {
    return AbsolutePath(name.starts_with('/') ? name : directory_ + name);
  }

  // What stands in the edit after a change of the directory: the mask of the files listed, or the name to save.
  const std::string& OfferedName() const { return listsFiles_ ? mask_ : saveName_; }

  void ShowName(const std::string& name) {
    SetText(100, name);
    SetEnabled(ButtonOk, !name.empty());
  }

  bool GoToChosen() { return GoTo(directory_ + GetText(103) + "/"); }

  // Lists a directory, given with "/" at its end.
  bool GoTo(const std::string& path) {
    const auto entries = ListDirectory(path);
    if (!entries) return false;
    directory_ = AbsolutePath(path);
    const std::string capitals = mask_ == "*.*" ? "*" : UpperCase(mask_);
    std::vector<std::string> files, directories;
    if (directory_ != "/") directories.push_back("..");
    for (const DirectoryEntry& entry : *entries) {
      if (entry.isDirectory)
        directories.push_back(entry.name);
      else if (Matches(UpperCase(entry.name), capitals) && (!filter_ || filter_(directory_ + entry.name)))
        files.push_back(entry.name);
    }
    if (listsFiles_) SetEntries(102, files);
    SetEntries(103, directories);
    SetText(101, directory_);
    ShowName(OfferedName());
    SetFocus(100);
    return true;
  }

  const bool listsFiles_ = HasControl(102);  // to open one of them; else for saving
  const Filter filter_;
  std::string directory_, mask_ = "*.*", saveName_, extension_;
};

bool Run(TFileDialog& dialog, std::string& name) {
  if (dialog.Run() != ButtonOk) return false;
  name = dialog.chosen;
  return true;
}

// The directory that the user has set for this kind of file.
std::string StartDirectory(const std::string& extension) {
  const struct {
    const char* extension;
    const std::string& directory;
  } kinds[] = {{"PCB", Options->PcbDirectory},     {"LIB", Options->LibraryDirectory},
               {"NET", Options->NetlistDirectory}, {"REP", Options->ReportDirectory},
               {"DRC", Options->ReportDirectory},  {"BOM", Options->ReportDirectory},
               {"DMP", Options->ReportDirectory}};
  for (const auto& kind : kinds)
    if (extension == kind.extension && !kind.directory.empty() && DirectoryExists(FromHome(kind.directory)))
      return AbsolutePath(FromHome(kind.directory) + "/");
  return "";
}

std::string Caption(int promptId, std::string_view label, const std::string& extension) {
  const std::string text = LoadResourceText(promptId);
  if (!text.empty()) return text;
  return label.empty() ? UpperCase(extension) + " File Name" : std::string(label);
}

// Whether the file is new or may go. No value: ask for another name.
std::optional<bool> MayOverwrite(const std::string& name, const std::string& changedFile) {
  if (!FileExists(name)) return true;
  const int answer = IsSameFile(name, changedFile) ? AskOverwriteChangedFile(name) : AskOverwriteFile(name);
  if (answer == ButtonNo) return std::nullopt;
  return answer == ButtonYes;
}

}  // namespace

const std::string& GetFileDialogDirectory() {
  if (!DirectoryExists(dialogDirectory)) {
    dialogDirectory = AbsolutePath("./");
    if (dialogDirectory == "/") dialogDirectory = DocumentsDirectory();  // some desktops start programs there
  }
  return dialogDirectory;
}
void SetFileDialogDirectory(const std::string& directory) { dialogDirectory = directory; }

bool ExecFileOpenDialog(std::string& name, std::string_view prompt) {
  TFileDialog dialog("FILE_OPEN", name, prompt);
  return Run(dialog, name);
}

bool AskExistingFileName(std::string_view label, std::string& name, const std::string& extension, int promptId) {
  std::string path = name;
  if (path.empty()) path = StartDirectory(extension) + "*." + (extension.empty() ? "*" : extension);
  while (ExecFileOpenDialog(path, Caption(promptId, label, extension))) {
    path = ExistingSpelling(path);
    if (const std::string longer = ExistingSpelling(path + "." + extension);
        !extension.empty() && !FileExists(path) && (!HasExtension(path) || FileExists(longer)))
      path = longer;
    if (FileExists(path)) {
      name = path;
      return true;
    }
    ShowFileNotFoundMessage(path);
  }
  return false;
}

bool AskProgramToRun(std::string& name) {
  for (std::string path = "*";;) {
    TFileDialog dialog("FILE_OPEN", path, LoadResourceText(1113), IsProgram);
    if (!Run(dialog, path)) return false;
    if (FileExists(path)) return name = path, true;
    ShowFileNotFoundMessage(path);
  }
}

namespace {

// A name that the user left as it was offered gets its extension as this program writes it; a typed one stays, and so
// does that of a file that is there: of a.pcb and a.PCB in one directory, each is itself.
std::string NameToSave(const std::string& offered, const std::string& chosen, const std::string& extension) {
  const std::string name = GiveExtension(chosen, extension);
  if (extension.empty() || FileExists(name)) return name;
  return ExistingSpelling(chosen == offered ? ChangeFileExtension(name, extension) : name);
}

// Offers `path` until a name is accepted, which may be that of a file to overwrite.
template <class Prepare>
bool AskSaveName(std::string& name, std::string path, const std::string& extension, std::string_view resource,
                 std::string_view prompt, const std::string& changedFile, Prepare prepare) {
  for (;;) {
    const std::string offered = AbsolutePath(path);
    TFileDialog dialog(resource, path, prompt);
    dialog.addsExtension = false;
    prepare(dialog);
    if (!Run(dialog, path)) return false;
    path = NameToSave(offered, path, extension);
    if (const std::optional<bool> answer = MayOverwrite(path, changedFile)) {
      if (*answer) name = path;
      return *answer;
    }
  }
}

}  // namespace

bool AskSaveFileName(std::string& name, const std::string& extension, int promptId, const std::string& changedFile) {
  std::string path = name.empty() ? StartDirectory(extension) : name;
  if (!extension.empty() && !ExtractFileName(path).empty()) path = NameToSave(path, path, extension);
  return AskSaveName(name, path, extension, "GET_SAVE_AS_FILENAME", Caption(promptId, "", extension), changedFile,
                     [](TFileDialog&) {});
}

bool AskSavePcbFileName(std::string& name, SaveType& type, const std::string& changedFile) {
  return AskSaveName(name, name.empty() ? StartDirectory("PCB") : name, "PCB", "SAVE_PCB_FILE_AS", "", changedFile,
                     [&](TFileDialog& dialog) {
                       dialog.BindRadio({111, 112, 113, 114}, type);
                     });
}

}  // namespace kdx
