// io_result.h: the one pending result of file operations.
#pragma once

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

// The first code that is set stays until it is taken.
void SetIoResult(int code);
int PendingIoResult();
int TakeIoResult();

}  // namespace kdx
