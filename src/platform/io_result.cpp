// io_result.cpp: holds the pending result.
#include "platform/io_result.h"

#include <utility>

namespace kdx {
namespace {
// Keeps one result code and its text for the whole program; IoResultAside swaps both out and back,
// so that work in between starts with none pending.
int pending = 0;
std::string pendingAbout;
}  // namespace

void SetIoResult(int code, std::string_view about) {
  if (pending) return;
  pending = code;
  pendingAbout = about;
}

int PendingIoResult() { return pending; }
const std::string& WhatIoResultIsAbout() { return pendingAbout; }

void ExplainIoResult(std::string_view line) {
  if (!pending) return;
  if (!pendingAbout.empty()) pendingAbout += '\r';
  pendingAbout += line;
}

int TakeIoResult() {
  pendingAbout.clear();
  return std::exchange(pending, 0);
}

IoResultAside::IoResultAside() : code_(std::exchange(pending, 0)), about_(std::exchange(pendingAbout, {})) {}

// Overwrites whatever was set in the meantime, so a result from within must be taken before this
// runs.
IoResultAside::~IoResultAside() {
  pending = code_;
  pendingAbout = std::move(about_);
}

}  // namespace kdx
