// Writes the errors of scripts into the log, so that one that fails in every frame fills neither memory nor terminal:
// the first few of each source in full, then a count now and then. Nothing that a script writes begins a line of the
// log, or steers the terminal.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "Scripting/Engine/ScriptLimits.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class ErrorReports {
 public:
  explicit ErrorReports(const ScriptLimits& limits) : limits_(limits) {}

  // Gives the message when it was logged in full.
  std::optional<std::string> Report(std::string_view source, std::string_view text, std::string_view stack);

 private:
  struct LogRecord {
    std::int32_t fullReports = 0;
    std::uint32_t suppressed = 0;  // since the last summary
    std::optional<double> lastSummarySeconds;
  };

  const ScriptLimits& limits_;
  StringMap<LogRecord> logRecords_;  // by source
};

// With a blank for each control character.
std::string Printable(std::string_view text);

}  // namespace zadaradud
