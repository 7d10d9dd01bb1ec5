#include "Scripting/Engine/ErrorReports.h"

#include <algorithm>

#include "Scripting/Engine/ScriptValue.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

std::string Indented(std::string_view lines) {
  std::string indented;
  while (!lines.empty()) {
    const std::size_t end = std::min(lines.find('\n'), lines.size());
    const std::string line = Printable(lines.substr(0, end));
    if (const std::size_t start = line.find_first_not_of(' '); start != line.npos)
      indented.append(indented.empty() ? "    " : "\n    ").append(line, start);
    lines.remove_prefix(std::min(end + 1, lines.size()));
  }
  return indented;
}

}  // namespace

std::string Printable(std::string_view text) {
  std::string printable;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto byte = static_cast<unsigned char>(text[i]);
    const bool twoByteControl = byte == 0xC2 && i + 1 < text.size() && static_cast<unsigned char>(text[i + 1]) < 0xA0;
    printable += byte < 0x20 || byte == 0x7F || twoByteControl ? ' ' : text[i];
    if (twoByteControl) ++i;
  }
  return printable;
}

std::optional<std::string> ErrorReports::Report(std::string_view source, std::string_view text,
                                                std::string_view stack) {
  const std::string name = Printable(source);
  const auto message = [&] { return name + ": " + Printable(CutText(text, limits_.errorTextBytes)); };
  LogRecord& record = logRecords_[name];

  if (record.fullReports < limits_.fullReportsPerSource) {
    ++record.fullReports;
    std::string full = message();
    ZLOG_ERROR("script error in %s", full.c_str());
    if (const std::string lines = Indented(CutText(stack, limits_.errorTextBytes)); !lines.empty())
      ZLOG_ERROR("%s", lines.c_str());
    return full;
  }

  ++record.suppressed;
  const double now = limits_.LogSeconds();
  if (record.lastSummarySeconds && now - *record.lastSummarySeconds < limits_.reportIntervalSeconds)
    return std::nullopt;
  ZLOG_ERROR("script errors in %s: %u more since the last report, latest: %s", name.c_str(), record.suppressed,
             message().c_str());
  record.lastSummarySeconds = now;
  record.suppressed = 0;
  return std::nullopt;
}

}  // namespace zadaradud
