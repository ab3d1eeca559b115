// places.cpp: where the program, its data and the user's files are.
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QStandardPaths>
#include <QStorageInfo>
#include <cstdlib>
#include <filesystem>

#include "platform/files.h"

namespace kdx {
namespace {

std::string FromEnvironment(const char* name) {
  const char* value = std::getenv(name);
  return value && value[0] == '/' ? value : "";  // a relative one counts as missing
}

// Programs that the system starts itself often get no HOME.
std::string HomeDirectory() {
  const std::string home = FromEnvironment("HOME");
  const passwd* const user = home.empty() ? getpwuid(getuid()) : nullptr;
  return user ? user->pw_dir : home;
}

// Makes the directory when it is missing. Whether it is this user's and nobody else may write there.
bool IsOwnDirectory(const std::string& path) {
  mkdir(path.c_str(), 0700);
  struct stat status;
  return lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == getuid() &&
         !(status.st_mode & 022);
}

}  // namespace

std::string ProgramDirectory() {
  std::error_code error;
  const std::string program = std::filesystem::read_symlink("/proc/self/exe", error).string();
  return error ? "./" : SplitFileName(program).directory;
}

std::string DataDirectory() { return AbsolutePath(ProgramDirectory() + "../share/kdx/"); }

std::string ConfigurationDirectory() {
  std::string base = FromEnvironment("XDG_CONFIG_HOME");
  if (base.empty()) base = HomeDirectory() + "/.config";
  MakeDirectory(base + "/kdx");
  return base + "/kdx/";
}

std::string RuntimeDirectory() {
  std::string base = FromEnvironment("XDG_RUNTIME_DIR");
  if (base.empty()) base = "/tmp/kdx-" + std::to_string(getuid());
  if (IsOwnDirectory(base) && IsOwnDirectory(base + "/kdx")) return base + "/kdx/";
  const std::string instead = ConfigurationDirectory() + "run/";
  MakeDirectory(instead);
  return instead;
}

std::string DocumentsDirectory() {
  const std::string path = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation).toStdString();
  return DirectoryExists(path) ? path + "/" : HomeDirectory() + "/";
}

std::optional<DiskSpace> GetDiskSpace(const std::string& path) {
  const QStorageInfo disk(QString::fromStdString(path.empty() ? "." : path));
  if (!disk.isValid()) return std::nullopt;
  return DiskSpace{disk.bytesTotal(), disk.bytesAvailable(), disk.rootPath().toStdString()};
}

}  // namespace kdx
