// files.cpp: names, what is on disk, and reading and writing whole files.
#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <filesystem>

#include "platform/io_result.h"

namespace kdx {
namespace {

namespace fs = std::filesystem;

char Lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }

bool LessWhateverCase(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    return static_cast<unsigned char>(Lower(x)) < static_cast<unsigned char>(Lower(y));
  });
}

bool EqualWhateverCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && !LessWhateverCase(a, b) && !LessWhateverCase(b, a);
}

std::string DirectoryOf(const std::string& path) {
  const std::string directory = SplitFileName(path).directory;
  return directory.empty() ? "./" : directory;
}

// The code of the last failed system call. `otherwise` is for errors of the device itself.
void SetResultFromSystem(const std::string& path, int otherwise) {
  switch (errno) {
    case ENOENT:
    case ENOTDIR: return SetIoResult(DirectoryExists(DirectoryOf(path)) ? IoFileNotFound : IoPathNotFound);
    case EMFILE:
    case ENFILE: return SetIoResult(IoTooManyFiles);
    case EACCES:
    case EPERM:
    case EISDIR:
    case ETXTBSY: return SetIoResult(IoAccessDenied);
    case EROFS: return SetIoResult(IoWriteProtected);
    default: return SetIoResult(otherwise);
  }
}

std::string FreeNameBeside(const std::string& path, int attempt) {
  return SplitFileName(path).directory + ".kdx-" + std::to_string(getpid()) + "-" + std::to_string(attempt) + ".tmp";
}

void FlushDirectory(const std::string& path) {
  const int handle = open(DirectoryOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (handle < 0) return;
  fsync(handle);
  close(handle);
}

bool CopyFile(const std::string& from, const std::string& to) {
  const std::optional<std::string> bytes = ReadWholeFile(from);
  return bytes && WriteWholeFile(to, *bytes);
}

}  // namespace

std::string FollowLinks(std::string path) {
  char link[PATH_MAX];
  for (int depth = 0; depth < 40; ++depth) {
    const ssize_t length = readlink(path.c_str(), link, sizeof link);
    if (length <= 0) break;
    const std::string next(link, size_t(length));
    path = next[0] == '/' ? next : SplitFileName(path).directory + next;
  }
  return path;
}

SplitPath SplitFileName(std::string_view path) {
  SplitPath parts;
  const size_t slash = path.rfind('/');
  const std::string_view name = slash == path.npos ? path : path.substr(slash + 1);
  parts.directory = path.substr(0, path.size() - name.size());
  const size_t dot = name.rfind('.');
  parts.baseName = name.substr(0, dot);
  if (dot != name.npos) parts.extension = name.substr(dot);
  return parts;
}

std::string AbsolutePath(const std::string& path) {
  std::error_code error;
  const fs::path absolute = fs::absolute(path, error);
  return error ? path : absolute.lexically_normal().string();
}

std::string ExistingSpelling(const std::string& path) {
  struct stat status;
  if (path.empty() || lstat(path.c_str(), &status) == 0) return path;
  const std::string directory = SplitFileName(path).directory;
  const std::string name = path.substr(directory.size());
  std::string found;
  std::error_code error;
  for (fs::directory_iterator it(DirectoryOf(path), error), end; !error && it != end; it.increment(error)) {
    const std::string entry = it->path().filename().string();
    if (EqualWhateverCase(entry, name) && (found.empty() || entry < found)) found = entry;
  }
  return found.empty() ? path : directory + found;
}

std::string StoredNameBeside(std::string_view stored, const std::string& owner) {
  const size_t last = stored.find_last_of("/\\:");
  const std::string name(last == stored.npos ? stored : stored.substr(last + 1));
  return name.empty() || name == "." || name == ".." ? "" : ExistingSpelling(SplitFileName(owner).directory + name);
}

bool FileExists(const std::string& path) {
  struct stat status;
  if (path.empty()) return false;
  return stat(path.c_str(), &status) == 0 ? S_ISREG(status.st_mode) : errno == EACCES;
}

bool DirectoryExists(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

int64_t GetFileSize(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 ? status.st_size : 0;
}

bool IsSameFile(const std::string& path, const std::string& other) {
  struct stat a, b;
  return stat(path.c_str(), &a) == 0 && stat(other.c_str(), &b) == 0 && a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

bool IsWritable(const std::string& path) {
  const std::string target = FollowLinks(path);
  if (access(DirectoryOf(target).c_str(), W_OK | X_OK)) return false;
  return access(target.c_str(), F_OK) != 0 || access(target.c_str(), W_OK) == 0;
}

void DeleteFileIfExists(const std::string& path) {
  if (!DirectoryExists(path)) unlink(path.c_str());
}

std::optional<FileStamp> GetFileStamp(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status)) return std::nullopt;
  return FileStamp{status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

std::optional<std::vector<DirectoryEntry>> ListDirectory(const std::string& path) {
  std::vector<DirectoryEntry> entries;
  std::error_code error, ignored;
  for (fs::directory_iterator it(path.empty() ? "." : path, error), end; !error && it != end; it.increment(error)) {
    std::string name = it->path().filename().string();
    if (name[0] != '.') entries.push_back({std::move(name), it->is_directory(ignored)});
  }
  if (error) return std::nullopt;
  std::sort(entries.begin(), entries.end(),
            [](const auto& a, const auto& b) { return LessWhateverCase(a.name, b.name); });
  return entries;
}

std::optional<std::string> ReadWholeFile(const std::string& path) {
  const int handle = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (handle < 0) {
    SetResultFromSystem(path, IoReadError);
    return std::nullopt;
  }
  struct Closer {
    int handle;
    ~Closer() { close(handle); }
  } closer{handle};
  struct stat status;
  if (fstat(handle, &status) || !S_ISREG(status.st_mode)) {
    SetIoResult(IoAccessDenied);
    return std::nullopt;
  }
  std::string bytes(size_t(status.st_size), '\0');
  size_t length = 0;
  while (length < bytes.size()) {
    const ssize_t count = read(handle, bytes.data() + length, bytes.size() - length);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) {
      SetIoResult(IoReadError);
      return std::nullopt;
    }
    if (count == 0) break;
    length += size_t(count);
  }
  bytes.resize(length);
  return bytes;
}

bool WriteWholeFile(const std::string& path, std::string_view bytes) {
  FileWriter writer;
  if (!writer.Open(path)) return false;
  writer.Write(bytes);
  return writer.Close();
}

bool ReplaceFile(const std::string& from, const std::string& to, const std::string& keepOldAs) {
  const std::string target = FollowLinks(to);
  if (!keepOldAs.empty() && FileExists(target)) {
    const std::string second = FreeNameBeside(target, 0);
    unlink(second.c_str());
    if (link(target.c_str(), second.c_str()) && !CopyFile(target, second)) return false;
    if (rename(second.c_str(), keepOldAs.c_str())) {
      SetResultFromSystem(keepOldAs, IoWriteError);
      unlink(second.c_str());
      return false;
    }
    unlink(second.c_str());  // still there when both names led to the same file: an earlier replacement was cut short
  }
  struct stat status;
  if (stat(target.c_str(), &status) == 0) chmod(from.c_str(), status.st_mode & 07777);
  if (rename(from.c_str(), target.c_str())) {
    SetResultFromSystem(target, IoWriteError);
    return false;
  }
  FlushDirectory(target);
  return true;
}

bool FileWriter::Open(const std::string& path) {
  Discard();
  target_ = FollowLinks(path);
  struct stat status;
  const bool exists = stat(target_.c_str(), &status) == 0;
  if ((exists && !S_ISREG(status.st_mode)) || (exists && access(target_.c_str(), W_OK))) {
    SetIoResult(exists && S_ISREG(status.st_mode) && errno == EROFS ? IoWriteProtected : IoAccessDenied);
    return false;
  }
  for (int attempt = 1; handle_ < 0; ++attempt) {
    temporary_ = FreeNameBeside(target_, attempt);
    handle_ = open(temporary_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (handle_ < 0 && (errno != EEXIST || attempt > 1000)) {
      SetResultFromSystem(target_, IoWriteError);
      return false;
    }
  }
  if (exists) fchmod(handle_, status.st_mode & 07777);
  failed_ = false;
  return true;
}

bool FileWriter::OpenForAppending(const std::string& path) {
  Discard();
  target_ = path;
  temporary_.clear();
  handle_ = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC | O_NONBLOCK, 0666);
  if (handle_ < 0) {
    SetResultFromSystem(path, IoWriteError);
    return false;
  }
  failed_ = false;
  return true;
}

void FileWriter::Write(std::string_view bytes) {
  if (handle_ < 0) return SetIoResult(IoNotOpen);
  if (PendingIoResult()) failed_ = true;
  if (failed_) return;
  buffer_.append(bytes);
  if (buffer_.size() >= 1 << 16) Flush();
}

void FileWriter::Flush() {
  for (size_t done = 0; done < buffer_.size() && !failed_;) {
    const ssize_t count = write(handle_, buffer_.data() + done, buffer_.size() - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) {
      SetIoResult(IoWriteError);
      failed_ = true;
      break;
    }
    done += size_t(count);
  }
  buffer_.clear();
}

bool FileWriter::Close() {
  if (handle_ < 0) return false;
  Flush();
  if (!failed_ && !temporary_.empty() && fsync(handle_)) {
    SetIoResult(IoWriteError);
    failed_ = true;
  }
  if (close(handle_) && !failed_) {
    SetIoResult(IoWriteError);
    failed_ = true;
  }
  handle_ = -1;
  if (temporary_.empty()) return !failed_;
  if (!failed_ && ReplaceFile(temporary_, target_)) return true;
  unlink(temporary_.c_str());
  return false;
}

void FileWriter::Discard() {
  buffer_.clear();
  if (handle_ < 0) return;
  close(handle_);
  handle_ = -1;
  if (!temporary_.empty()) unlink(temporary_.c_str());
}

bool MakeDirectory(const std::string& path) {
  std::error_code error;
  fs::create_directories(path, error);
  return DirectoryExists(path);
}

}  // namespace kdx
