// files.h: files and directories: names, safe writing, links, stamps, the program's places.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kdx {

// --- Names. A path is split at "/" only; an extension is what follows the last dot of the last component.

struct SplitPath {
  std::string directory;  // with its "/" at the end; empty when there is none
  std::string baseName;
  std::string extension;  // with its dot; empty when there is none
};
SplitPath SplitFileName(std::string_view path);
std::string AbsolutePath(const std::string& path);

// The spelling that a file of this name has on disk, whatever the case of its last component;
// the name as given when there is none.
std::string ExistingSpelling(const std::string& path);

// A name stored in an old file may hold a drive and "\": the file of its last component beside `owner`.
std::string StoredNameBeside(std::string_view stored, const std::string& owner);

// The file that a path leads to: symbolic links are followed, also to a file that is not there yet.
std::string FollowLinks(std::string path);

// --- What is there. None of these leaves an I/O result.

bool FileExists(const std::string& path);  // regular files; one that may not be read exists too
bool DirectoryExists(const std::string& path);
int64_t GetFileSize(const std::string& path);                        // 0 when it does not exist
bool IsSameFile(const std::string& path, const std::string& other);  // whatever links lead there
bool IsWritable(const std::string& path);  // this user may write the file, if there is one, and its directory
std::string FindReadOnlyPart(const std::string& path);  // the one of them that refuses; empty when both may be written
void DeleteFileIfExists(const std::string& path);

struct FileStamp {
  int64_t seconds = 0;  // since 1970, see clock.h
  int64_t nanoseconds = 0;
  auto operator<=>(const FileStamp&) const = default;
};
std::optional<FileStamp> GetFileStamp(const std::string& path);

// Tells the directory of a file from another one under the same name, such as the place of a disk that is gone.
std::string GetDirectoryIdentity(const std::string& path);  // empty when there is none

struct DirectoryEntry {
  std::string name;
  bool isDirectory;
};
// Sorted by name whatever the case, without hidden ones; nothing when the directory can't be read.
std::optional<std::vector<DirectoryEntry>> ListDirectory(const std::string& path);

// --- Reading and writing whole files. Failures set the I/O result.

struct Replacement {
  // The name under which the old file stays. With one the new file is not lost either: when it can't be put in place it
  // stays beside it, and the I/O result says where.
  std::string keepOldAs = {};
  std::string rightsOf = {};  // a file whose rights the new one gets, in place of those of the old one
  FileStamp stamp = {};       // of the new file, once it is in place
};

std::optional<std::string> ReadWholeFile(const std::string& path);
std::optional<std::string> ReadFileStart(const std::string& path, size_t most);  // so many bytes of it
bool WriteWholeFile(const std::string& path, std::string_view bytes,             // through a FileWriter
                    Replacement* replacement = nullptr);

// Files are written under hidden names beside their targets. This deletes what dead programs left there; whatever is
// written does it first.
void DeleteStaleTemporariesBeside(const std::string& path);

// Puts the complete file `from` in the place of `to`, also of a link. A name in `keepOldAs` keeps the old file:
// a file `to` exists at every moment. After a failure `from` is still there.
bool ReplaceFile(const std::string& from, const std::string& to, const std::string& keepOldAs = "");

// Writes a file beside its target and renames it over the target when it is complete.
// It gets the mode and group of the old file and, where allowed, its owner. A symbolic link is replaced by the file: it
// may have come with somebody's board. Files of the user's own, which he may keep elsewhere, are opened under
// FollowLinks(path).
class FileWriter {
 public:
  FileWriter() = default;
  FileWriter(const FileWriter&) = delete;
  FileWriter& operator=(const FileWriter&) = delete;
  ~FileWriter() { Discard(); }

  bool Open(const std::string& path, Replacement* replacement = nullptr);
  // Writes behind what the file holds, in place: for logs. Makes the file when there is none; follows no link.
  // Only a file that begins so is taken, or an empty one.
  bool OpenForAppending(const std::string& path, std::string_view beginning = {});
  void Write(std::string_view bytes);
  bool Sync();  // whether all that was written is on disk, though not yet in its place
  // Whether every byte is on disk and the file in its place. After a failure the old file is unchanged.
  bool Close();
  void Discard();
  bool IsOpen() const { return handle_ >= 0; }

 private:
  void Flush();
  void Put(std::string_view bytes);
  bool PutInPlace();

  int handle_ = -1;
  bool failed_ = false;
  std::string target_, temporary_, buffer_;
  Replacement* replacement_ = nullptr;
};

// For a file that several programs read, change and write: while one of them holds the lock, the others wait for it, a
// few seconds at most.
class ChangeLock {
 public:
  explicit ChangeLock(const std::string& path);
  ~ChangeLock();
  ChangeLock(const ChangeLock&) = delete;
  ChangeLock& operator=(const ChangeLock&) = delete;

 private:
  int handle_;
};

bool MakeDirectory(const std::string& path);  // with its parents; true when it is there afterwards

// --- Places. All end with "/".

std::string ProgramDirectory();
std::string DataDirectory();           // installed data of the program
std::string ConfigurationDirectory();  // made when missing
std::string RuntimeDirectory();        // this user's only, holds no files of his; made when missing
std::string DocumentsDirectory();

struct DiskSpace {
  int64_t size = 0, available = 0;  // bytes
  std::string mountPoint;
};
std::optional<DiskSpace> GetDiskSpace(const std::string& path);

}  // namespace kdx
