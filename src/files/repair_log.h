// repair_log.h: the log of the check after loading: every repaired record with its old and its new values.
#pragma once

#include <optional>
#include <string>

#include "boarddb/records.h"
#include "platform/text_file.h"

namespace kdx {

class RepairLog {
 public:
  explicit RepairLog(bool isWanted = true) : isGivenUp_(!isWanted) {}

  // The members and texts of a component are logged under its designator. Null: on the board itself.
  void SetComponent(const Component* component);

  // `record` is what the file gave codes for that were replaced while it was read; `old` and `now` are its images.
  template <typename T>
  void Add(const T* record, const T& old, const T& now);
  void AddDuplicatePads(const std::string& name);

  const std::string& FileName() const { return fileName_; }
  bool Close();  // whether there is a log

 private:
  void Open();
  void WriteLine(const std::string& line);

  TextFile file_{TextEncoding::Utf8};
  std::string fileName_;
  std::optional<std::string> designator_;
  bool isOpen_ = false;
  bool isGivenUp_;  // not wanted, or can't be written
};

}  // namespace kdx
