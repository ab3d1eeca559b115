// files.cpp: names, what is on disk, and reading and writing whole files.
#include "platform/files.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <functional>

#include "platform/io_result.h"
#include "platform/memory.h"

namespace kdx {
namespace {

namespace fs = std::filesystem;

// Nothing that the program reads comes near. A file with holes may be larger than its disk.
constexpr size_t largestFile = 1 << 30;

// The leading dot makes ListDirectory leave these files out; start and end together are what
// DeleteStaleTemporariesBeside knows them by, whichever host wrote them.
constexpr char temporaryStart[] = ".kdx-", temporaryEnd[] = ".tmp";

// The host counts: on a shared disk its process numbers mean nothing to others.
const std::string& TemporaryStart() {
  static const std::string start = [] {
    // The array is zeroed and its last byte withheld from the call, so a host name cut off for
    // length still ends with a zero.
    char host[256] = "";
    gethostname(host, sizeof host - 1);
    // A hash of 123456789012 leaves 56789012, which gives ".kdx-56789012-".
    return temporaryStart + std::to_string(std::hash<std::string_view>()(host) % 100'000'000) + "-";
  }();
  return start;
}

// ASCII letters alone are changed, so the bytes of longer UTF-8 characters pass through intact.
char Lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }

bool LessWhateverCase(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    // Where char is signed, bytes above 127 would otherwise sort before the letters.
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
  // Taken first, since the calls below may change errno. For the same reason callers must come
  // here before any other system call, or put the code back.
  const int error = errno;
  switch (error) {
    case ENOENT:
    case ENOTDIR:
      // The system gives the same code for both cases. For "/a/b/c.txt" the file is reported when
      // "/a/b/" is there, otherwise the directory "/a/b/".
      if (DirectoryExists(DirectoryOf(path))) return SetIoResult(IoFileNotFound, path);
      return SetIoResult(IoPathNotFound, DirectoryOf(path));
    case EMFILE:
    case ENFILE: return SetIoResult(IoTooManyFiles, path);
    case EACCES:
    case EPERM:
    case EISDIR:
    case ELOOP:
    case ETXTBSY: return SetIoResult(IoAccessDenied, path);
    case EROFS: return SetIoResult(IoWriteProtected, path);
    default: SetIoResult(otherwise, path); ExplainIoResult(std::strerror(error));
  }
}

std::string TemporaryNameBeside(const std::string& path) {
  // The process number keeps programs on one host apart, the count keeps the files of one program
  // apart: ".kdx-56789012-4711-1.tmp", then "-2.tmp". The name stays in the directory of `path`,
  // because rename can't cross from one file system to another.
  static int count = 0;
  return SplitFileName(path).directory + TemporaryStart() + std::to_string(getpid()) + "-" + std::to_string(++count) +
         temporaryEnd;
}

// A file that takes the place of another one gets its mode and group and, where that is allowed, its owner. When the
// group can't be kept, the new one may do no more than everybody. It never runs as its owner.
void TakeOverRights(int handle, const struct stat& old) {
  mode_t mode = old.st_mode & 0777;
  // Setting owner and group together mostly needs privileges, so the group alone is tried next;
  // uid_t(-1) leaves the owner as it is. When both fail, the group may still be the right one
  // already.
  if (fchown(handle, old.st_uid, old.st_gid) && fchown(handle, uid_t(-1), old.st_gid)) {
    struct stat now;
    // The group's bits are replaced by those of everybody: 0664 becomes 0604 | 0040 = 0644, and
    // 0770 becomes 0700.
    if (fstat(handle, &now) || now.st_gid != old.st_gid) mode = (mode & 0707) | (mode & 0007) << 3;
  }
  // Comes after the change of group: opening the file up earlier would show it to the wrong group.
  // Unlike the mode given to open, this one isn't reduced by the umask.
  fchmod(handle, mode);
}

// A new file beside `path`, with the rights of the old one. What that hid is hidden while the new one is written, too.
int MakeTemporaryBeside(const std::string& path, const struct stat* old, std::string& name) {
  for (int attempt = 1;; ++attempt) {
    name = TemporaryNameBeside(path);
    // O_EXCL refuses a name that is taken, links included, and the loop then tries the next count.
    // With an old file the new one starts as 0600 until TakeOverRights has settled its group.
    const int handle = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, old ? 0600 : 0666);
    if (handle >= 0 && old) TakeOverRights(handle, *old);
    if (handle >= 0 || errno != EEXIST || attempt > 1000) return handle;
  }
}

// Whether there is a file whose place a new one takes. A link counts as none: it goes, and what it leads to stays.
bool FindOldFile(const std::string& path, struct stat& status) {
  // `status` may be used for the old file only after true: for a link it describes the link
  // itself.
  return lstat(path.c_str(), &status) == 0 && !S_ISLNK(status.st_mode);
}

bool CopyFile(const std::string& from, int to) {
  constexpr size_t most = 1 << 30;
  const int handle = open(from.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
  if (handle < 0) return false;
  ssize_t count;
  // One call may copy less than was asked for. Both file positions move on by themselves, so the
  // loop goes on until 0 at the end of the file; an error leaves -1, which makes the result false.
  while ((count = sendfile(to, handle, nullptr, most)) > 0) {
  }
  close(handle);
  return count == 0 && fsync(to) == 0;
}

// Another name for the file, or a copy where the disk knows no second names. Empty after a failure.
std::string MakeSecondNameBeside(const std::string& path, const struct stat& status) {
  std::string second;
  do {
    second = TemporaryNameBeside(path);
    // A hard link costs no copying and shares the content. EEXIST means that the name is taken and
    // asks for another; any other error leads to the copy below.
    if (link(path.c_str(), second.c_str()) == 0) return second;
  } while (errno == EEXIST);
  const int copy = MakeTemporaryBeside(path, &status, second);
  const bool isCopied = copy >= 0 && CopyFile(path, copy);
  // Stands before close and unlink, which could change errno.
  if (!isCopied) SetResultFromSystem(path, IoWriteError);
  if (copy >= 0) close(copy);
  if (isCopied) return second;
  unlink(second.c_str());
  return "";
}

void FlushDirectory(const std::string& path) {
  // A rename is an entry in the directory, so the directory must be flushed for it to outlast a
  // power failure. Errors are ignored: the new file is in place by then.
  const int handle = open(DirectoryOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (handle < 0) return;
  fsync(handle);
  close(handle);
}

// An empty file does, too. One that is no ordinary file never does, unless nothing is asked for.
bool BeginsWith(int handle, std::string_view beginning) {
  struct stat status;
  if (beginning.empty()) return true;
  if (fstat(handle, &status) || !S_ISREG(status.st_mode)) return false;
  std::string found(beginning.size(), '\0');
  // pread leaves the file position alone. A file of 5 bytes can't match a beginning of 8, since
  // the count differs.
  return status.st_size == 0 ||
         (pread(handle, found.data(), found.size(), 0) == ssize_t(found.size()) && found == beginning);
}

}  // namespace

void DeleteStaleTemporariesBeside(const std::string& path) {
  constexpr int day = 24 * 60 * 60;
  const std::string& start = TemporaryStart();
  std::error_code error;
  for (fs::directory_iterator it(DirectoryOf(path), error), end; !error && it != end; it.increment(error)) {
    const std::string name = it->path().filename().string();
    if (!name.starts_with(temporaryStart) || !name.ends_with(temporaryEnd)) continue;
    // atoi stops at the next "-": ".kdx-56789012-4711-1.tmp" gives 4711. For a file of another
    // host it stays 0, and its age alone decides.
    const int writer = name.starts_with(start) ? std::atoi(name.c_str() + start.size()) : 0;
    // Signal 0 is not delivered, it just asks whether the process exists. A failure with EPERM
    // means a living process of another user, hence the test for ESRCH.
    const bool isDead = writer > 0 && kill(writer, 0) && errno == ESRCH;
    struct stat status;
    // The age also clears leftovers whose process number has since gone to another program. The
    // change time is used because, unlike the modification time, programs can't set it at will.
    if (isDead || (lstat(it->path().c_str(), &status) == 0 && status.st_ctime < time(nullptr) - day))
      unlink(it->path().c_str());
  }
}

std::string FollowLinks(std::string path) {
  char link[PATH_MAX];
  // The limit ends circles of links. An ordinary file and a missing one both make readlink fail,
  // and the path reached so far is the answer.
  for (int depth = 0; depth < 40; ++depth) {
    const ssize_t length = readlink(path.c_str(), link, sizeof link);
    if (length <= 0) break;
    const std::string next(link, size_t(length));
    // A relative link counts from its own directory: "/home/a/x" leading to "../b/y" gives
    // "/home/a/../b/y". The length is passed above because readlink writes no closing zero.
    path = next[0] == '/' ? next : SplitFileName(path).directory + next;
  }
  return path;
}

// The three parts joined give the path again. "/a/b.tar.gz" splits into "/a/", "b.tar" and ".gz";
// ".profile" has an empty base name and is all extension.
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
  // Works on the text alone: ".." takes away the component before it even when that is a link, and
  // nothing needs to exist.
  return error ? path : absolute.lexically_normal().string();
}

std::string ExistingSpelling(const std::string& path) {
  struct stat status;
  // The exact spelling wins without a search, also when it is a link that leads nowhere.
  if (path.empty() || lstat(path.c_str(), &status) == 0) return path;
  const std::string directory = SplitFileName(path).directory;
  const std::string name = path.substr(directory.size());
  std::string found;
  std::error_code error;
  for (fs::directory_iterator it(DirectoryOf(path), error), end; !error && it != end; it.increment(error)) {
    const std::string entry = it->path().filename().string();
    // Of several matches the smallest in byte order is taken, so the answer doesn't depend on the
    // order of the directory: "README" before "Readme".
    if (EqualWhateverCase(entry, name) && (found.empty() || entry < found)) found = entry;
  }
  return found.empty() ? path : directory + found;
}

std::string StoredNameBeside(std::string_view stored, const std::string& owner) {
  // The colon covers names such as "C:PARTS.LIB". From "C:\LIB\PARTS.LIB" with the owner
  // "/home/a/x" comes "/home/a/PARTS.LIB", or "/home/a/parts.lib" if that is what is there.
  const size_t last = stored.find_last_of("/\\:");
  const std::string name(last == stored.npos ? stored : stored.substr(last + 1));
  // These names would stand for a directory instead of a file in it, so they give an empty result.
  return name.empty() || name == "." || name == ".." ? "" : ExistingSpelling(SplitFileName(owner).directory + name);
}

bool FileExists(const std::string& path) {
  struct stat status;
  if (path.empty()) return false;
  // stat needs no right to read the file; EACCES comes from a directory on the way that may not be
  // searched.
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
  // An inode number is unique within its device only, so both are compared. A path that leads
  // nowhere equals nothing, not even itself.
  return stat(path.c_str(), &a) == 0 && stat(other.c_str(), &b) == 0 && a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

std::string FindReadOnlyPart(const std::string& path) {
  const std::string target = FollowLinks(path), directory = DirectoryOf(target);
  // Replacing a file creates and renames entries in its directory, so that one is asked first. A
  // target that doesn't exist yet refuses nothing.
  if (access(directory.c_str(), W_OK | X_OK)) return directory;
  return access(target.c_str(), F_OK) == 0 && access(target.c_str(), W_OK) ? target : "";
}

bool IsWritable(const std::string& path) { return FindReadOnlyPart(path).empty(); }

void DeleteFileIfExists(const std::string& path) {
  // The test follows links, so a link to a directory stays, while a link to a file is removed
  // itself.
  if (!DirectoryExists(path)) unlink(path.c_str());
}

std::optional<FileStamp> GetFileStamp(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status)) return std::nullopt;
  return FileStamp{status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

std::string GetDirectoryIdentity(const std::string& path) {
  struct stat status;
  if (stat(DirectoryOf(path).c_str(), &status)) return "";
  return std::to_string(status.st_dev) + ":" + std::to_string(status.st_ino);
}

std::optional<std::vector<DirectoryEntry>> ListDirectory(const std::string& path) {
  std::vector<DirectoryEntry> entries;
  std::error_code error, ignored;
  for (fs::directory_iterator it(path.empty() ? "." : path, error), end; !error && it != end; it.increment(error)) {
    std::string name = it->path().filename().string();
    if (name[0] != '.') entries.push_back({std::move(name), it->is_directory(ignored)});
  }
  // A listing that breaks off halfway gives nothing rather than a part that looks complete.
  if (error) return std::nullopt;
  std::sort(entries.begin(), entries.end(),
            [](const auto& a, const auto& b) { return LessWhateverCase(a.name, b.name); });
  return entries;
}

std::optional<std::string> ReadWholeFile(const std::string& path) { return ReadFileStart(path, SIZE_MAX); }

std::optional<std::string> ReadFileStart(const std::string& path, size_t most) {
  // O_NONBLOCK keeps the open from waiting for the other end of a named pipe; the test for an
  // ordinary file below then refuses it.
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
    SetIoResult(IoAccessDenied, path);
    return std::nullopt;
  }
  // The limit applies to what is wanted, not to the file: 4096 bytes of a 5 GB file can be read,
  // the whole of it can't.
  const size_t size = std::min(size_t(status.st_size), most);
  if (size > largestFile) {
    // SetResultFromSystem takes its reason from errno, and no system call has failed here.
    errno = EFBIG;
    SetResultFromSystem(path, IoReadError);
    return std::nullopt;
  }
  RequireMemory(int64_t(size));
  std::string bytes(size, '\0');
  size_t length = 0;
  while (length < bytes.size()) {
    const ssize_t count = read(handle, bytes.data() + length, bytes.size() - length);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) {
      SetResultFromSystem(path, IoReadError);
      return std::nullopt;
    }
    // The file has become shorter since fstat; what was read is returned. Bytes added in the
    // meantime are left out.
    if (count == 0) break;
    length += size_t(count);
  }
  bytes.resize(length);
  return bytes;
}

bool WriteWholeFile(const std::string& path, std::string_view bytes, Replacement* replacement) {
  FileWriter writer;
  if (!writer.Open(path, replacement)) return false;
  // A failure here is remembered by the writer and comes out of Close.
  writer.Write(bytes);
  return writer.Close();
}

bool ReplaceFile(const std::string& from, const std::string& to, const std::string& keepOldAs) {
  struct stat old;
  // A link at `to` counts as no old file, so nothing is kept under `keepOldAs` then.
  const bool exists = FindOldFile(to, old);
  if (!keepOldAs.empty() && exists) {
    // The old file first gets a second name, and that one is renamed to `keepOldAs`. Renaming `to`
    // itself would leave a moment without it.
    const std::string second = MakeSecondNameBeside(to, old);
    if (second.empty()) return false;
    if (rename(second.c_str(), keepOldAs.c_str())) {
      SetResultFromSystem(keepOldAs, IoWriteError);
      unlink(second.c_str());
      return false;
    }
    unlink(second.c_str());  // still there when both names led to the same file: an earlier replacement was cut short
  }
  if (rename(from.c_str(), to.c_str())) {
    SetResultFromSystem(to, IoWriteError);
    return false;
  }
  FlushDirectory(to);
  return true;
}

constexpr size_t bufferSize = 1 << 16;

bool FileWriter::Open(const std::string& path, Replacement* replacement) {
  Discard();
  buffer_.reserve(bufferSize);  // so that writing needs no memory: it may stand in a destructor
  // The pointer is used again in Close, so the caller's object must live until then.
  replacement_ = replacement;
  target_ = path;
  DeleteStaleTemporariesBeside(target_);
  struct stat status;
  const bool exists = FindOldFile(target_, status);
  const bool isOrdinary = exists && S_ISREG(status.st_mode);
  // Renaming over a file asks for no right to write it, so a file marked read-only has to be
  // refused here. errno is looked at only for an ordinary file, since access has run just for
  // that.
  if (exists && (!isOrdinary || access(target_.c_str(), W_OK))) {
    SetIoResult(isOrdinary && errno == EROFS ? IoWriteProtected : IoAccessDenied, target_);
    return false;
  }
  // Overwrites the status of the old file, so that MakeTemporaryBeside takes the rights from here.
  const bool hasOther =
      replacement && !replacement->rightsOf.empty() && stat(replacement->rightsOf.c_str(), &status) == 0;
  handle_ = MakeTemporaryBeside(target_, exists || hasOther ? &status : nullptr, temporary_);
  if (handle_ < 0) {
    // FindReadOnlyPart makes system calls of its own, so the code of the failed open is put aside
    // and restored for the message.
    const int error = errno;
    const std::string part = FindReadOnlyPart(target_);
    errno = error;
    SetResultFromSystem(part.empty() ? target_ : part, IoWriteError);
    return false;
  }
  failed_ = false;
  return true;
}

bool FileWriter::OpenForAppending(const std::string& path, std::string_view beginning) {
  Discard();
  buffer_.reserve(bufferSize);
  target_ = path;
  // An empty temporary name marks appending: Put, Close and Discard then work on the target itself
  // and delete nothing.
  temporary_.clear();
  // Checking the beginning needs the right to read; without one a file that may just be written
  // will do.
  const int access = beginning.empty() ? O_WRONLY : O_RDWR;
  handle_ = open(path.c_str(), access | O_CREAT | O_APPEND | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW, 0666);
  if (handle_ < 0) {
    SetResultFromSystem(path, IoWriteError);
    return false;
  }
  if (!BeginsWith(handle_, beginning)) {
    Discard();
    SetIoResult(IoAccessDenied, path);
    return false;
  }
  failed_ = false;
  return true;
}

void FileWriter::Write(std::string_view bytes) {
  if (handle_ < 0) return SetIoResult(IoNotOpen);
  // A result already pending counts as a failure of this file, too: Close then deletes the
  // temporary instead of putting it in place.
  if (PendingIoResult()) failed_ = true;
  if (failed_) return;
  // With 60000 bytes waiting, 10000 more would make 70000, over 65536, so the buffer goes out
  // first. Larger pieces bypass it after that flush, which keeps the order, and the buffer stays
  // within what was reserved.
  if (buffer_.size() + bytes.size() > bufferSize) Flush();
  bytes.size() > bufferSize ? Put(bytes) : void(buffer_.append(bytes));
}

void FileWriter::Flush() {
  Put(buffer_);
  buffer_.clear();
}

void FileWriter::Put(std::string_view bytes) {
  for (size_t done = 0; done < bytes.size() && !failed_;) {
    const ssize_t count = write(handle_, bytes.data() + done, bytes.size() - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) {
      SetResultFromSystem(target_, IoWriteError);
      failed_ = true;
      // What is appended to a log comes whole or not at all.
      const off_t end = temporary_.empty() && done ? lseek(handle_, 0, SEEK_END) : 0;
      // If 300 of 1000 bytes got into a log that now ends at 5300, it is cut back to 5000. A
      // temporary needs no such care, as Close deletes it.
      if (end > 0 && ftruncate(handle_, end - off_t(done))) return;
      break;
    }
    done += size_t(count);
  }
}

bool FileWriter::Sync() {
  if (handle_ < 0) return false;
  Flush();
  // Must come before the rename: after a power failure the target's name could otherwise stand for
  // content that hadn't reached the disk.
  if (!failed_ && !temporary_.empty() && fsync(handle_)) {
    SetResultFromSystem(target_, IoWriteError);
    failed_ = true;
  }
  return !failed_;
}

bool FileWriter::Close() {
  if (handle_ < 0) return false;
  Sync();
  // Some file systems, such as network ones, report a failed write only here.
  if (close(handle_) && !failed_) {
    SetResultFromSystem(target_, IoWriteError);
    failed_ = true;
  }
  // Set even when close failed, since the number may soon belong to another file. It also makes
  // the later Discard in the destructor do nothing.
  handle_ = -1;
  if (temporary_.empty()) return !failed_;
  if (!failed_ && PutInPlace()) return true;
  // If PutInPlace has kept the new file under another name, the temporary name is gone already and
  // this does nothing.
  unlink(temporary_.c_str());
  return false;
}

bool FileWriter::PutInPlace() {
  if (!replacement_) return ReplaceFile(temporary_, target_);
  // Read before the rename, which leaves the modification time alone. Read afterwards, it could be
  // that of a change by another program.
  const FileStamp stamp = GetFileStamp(temporary_).value_or(FileStamp());
  if (ReplaceFile(temporary_, target_, replacement_->keepOldAs)) {
    replacement_->stamp = stamp;
    return true;
  }
  if (replacement_->keepOldAs.empty()) return false;
  const SplitPath parts = SplitFileName(target_);
  struct stat status;
  // For "board.x" the names tried are "board.$$$", "board-2.$$$" and so on up to 99.
  std::string kept = parts.directory + parts.baseName + ".$$$";
  for (int i = 2; i < 100 && lstat(kept.c_str(), &status) == 0; ++i)
    kept = parts.directory + parts.baseName + "-" + std::to_string(i) + ".$$$";
  if (rename(temporary_.c_str(), kept.c_str()) == 0) ExplainIoResult("The new file is kept as " + kept);
  return false;
}

// What is still in the buffer is dropped, not written. A FileWriter that goes away without Close
// thus leaves the old target as it was.
void FileWriter::Discard() {
  buffer_.clear();
  if (handle_ < 0) return;
  close(handle_);
  handle_ = -1;
  if (!temporary_.empty()) unlink(temporary_.c_str());
}

// The directory is locked: the file itself is replaced.
ChangeLock::ChangeLock(const std::string& path)
    : handle_(open(DirectoryOf(FollowLinks(path)).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  // 300 tries with 10 ms between them make 3 seconds. Any error other than a lock held elsewhere
  // ends the waiting at once, and the constructor returns in each case. flock binds only programs
  // that ask for it as well.
  for (int tries = 0; tries < 300 && handle_ >= 0 && flock(handle_, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK; ++tries)
    usleep(10'000);
}

ChangeLock::~ChangeLock() {
  // Closing the directory releases the lock.
  if (handle_ >= 0) close(handle_);
}

bool MakeDirectory(const std::string& path) {
  std::error_code error;
  fs::create_directories(path, error);
  // Looks at the outcome instead of the error, so a directory that was there before or that
  // another program has just made counts as success.
  return DirectoryExists(path);
}

}  // namespace kdx
