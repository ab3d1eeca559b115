// io_result.h: the one pending result of file operations.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

// 0 is success. While another code waits, text files read nothing and drop what is written.
enum IoCode : int {
  IoFileNotFound = 2,
  IoPathNotFound = 3,
  IoTooManyFiles = 4,
  IoAccessDenied = 5,
  IoReadError = 100,
  IoWriteError = 101,
  IoNotOpen = 103,
  IoBadNumber = 106,
  IoWriteProtected = 150,
};

// The first code that is set stays until it is taken. `about` says what failed: a path, or more in lines.
void SetIoResult(int code, std::string_view about = {});
int PendingIoResult();
const std::string& WhatIoResultIsAbout();
void ExplainIoResult(std::string_view line);  // adds one to what the pending result is about
int TakeIoResult();

// While it lives, the result of others is put aside.
class IoResultAside {
 public:
  IoResultAside();
  ~IoResultAside();
  IoResultAside(const IoResultAside&) = delete;
  IoResultAside& operator=(const IoResultAside&) = delete;

 private:
  int code_;
  std::string about_;
};

}  // namespace kdx
