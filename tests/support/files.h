// files.h: the files that tests read and write.
#pragma once

#include <sys/resource.h>

#include <csignal>
#include <string>

#include "platform/files.h"

namespace kdx {

// A path in a directory that only the running test has. It is gone when the test ends.
std::string TestPath(const std::string& name = "");
void RemoveTestDirectory();

inline std::string ReadBytes(const std::string& path) { return ReadWholeFile(path).value_or("no file"); }

// While it lives, no file can grow beyond so many bytes, as on a disk that is full.
class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes) : handler_(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit small{bytes, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, handler_);
  }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  void (*handler_)(int);
  rlimit before_;
};

std::string ProjectPath(const std::string& name);  // of a file that belongs to the project

inline const std::string examplePath = ProjectPath("examples/sensor.pcb");

}  // namespace kdx
