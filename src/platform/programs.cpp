// programs.cpp: starts detached processes with an argument list.
#include "platform/programs.h"

#include <QProcess>

namespace kdx {

bool StartProgram(const std::string& program, const std::vector<std::string>& arguments, const std::string& directory) {
  if (program.empty()) return false;
  QStringList list;
  for (const std::string& argument : arguments) list << QString::fromStdString(argument);
  QProcess process;
  process.setProgram(QString::fromStdString(program));
  process.setArguments(list);
  process.setStandardOutputFile(QProcess::nullDevice());
  if (!directory.empty()) process.setWorkingDirectory(QString::fromStdString(directory));
  return process.startDetached();
}

bool OpenWithDesktop(const std::string& path) {
  return StartProgram("xdg-open", {path}) || StartProgram("gio", {"open", path});
}

bool ShowFileWith(const std::string& viewer, const std::string& path) {
  return StartProgram(viewer, {path}) || OpenWithDesktop(path);
}

}  // namespace kdx
