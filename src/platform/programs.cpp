// programs.cpp: starts detached processes with an argument list.
#include "platform/programs.h"

#include <unistd.h>

#include <QProcess>

#include "platform/files.h"

namespace kdx {
namespace {

// An opener that finds no program for the file ends at once with an error; one that goes on has found it.
bool StartOpener(const char* opener, QStringList arguments, const std::string& path) {
  constexpr int patience = 1000;  // ms
  auto* const process = new QProcess;
  QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
  process->setStandardOutputFile(QProcess::nullDevice());
  process->setStandardErrorFile(QProcess::nullDevice());
  process->start(opener, arguments << QString::fromStdString(path));
  if (!process->waitForStarted()) {
    delete process;
    return false;
  }
  return !process->waitForFinished(patience) || process->exitCode() == 0;
}

}  // namespace

bool IsProgram(const std::string& path) { return FileExists(path) && access(path.c_str(), X_OK) == 0; }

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

std::string FileOfArgument(const std::string& argument) {
  constexpr std::string_view scheme = "file://";
  const size_t path = argument.find('/', scheme.size());  // a name of this machine may stand before it
  if (!argument.starts_with(scheme) || path == argument.npos) return argument;
  return QByteArray::fromPercentEncoding(QByteArray::fromStdString(argument.substr(path))).toStdString();
}

bool OpenWithDesktop(const std::string& path) {
  return StartOpener("xdg-open", {}, path) || StartOpener("gio", {"open"}, path);
}

bool ShowFileWith(const std::string& viewer, const std::string& path) {
  return StartProgram(viewer, {path}) || OpenWithDesktop(path);
}

}  // namespace kdx
