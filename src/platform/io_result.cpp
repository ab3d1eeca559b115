// io_result.cpp: holds the pending result.
#include "platform/io_result.h"

namespace kdx {
namespace {
int pending = 0;
}

void SetIoResult(int code) {
  if (!pending) pending = code;
}

int PendingIoResult() { return pending; }

int TakeIoResult() {
  const int code = pending;
  pending = 0;
  return code;
}

}  // namespace kdx
