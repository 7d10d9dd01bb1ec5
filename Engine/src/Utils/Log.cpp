#include "Utils/Log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <string>
#include <utility>

#include "Utils/LogAllowance.h"

namespace zadaradud {
namespace {

constexpr const char* kUnformattable = "(a log message could not be formatted)";

std::atomic<ZadaradudLogSink> host_sink{nullptr};
thread_local std::uint64_t log_scope = 0;
thread_local int* lines_left = nullptr;  // of the innermost LogAllowance

void Deliver(int level, const char* file, int line, const char* message) {
  if (level != 0 && lines_left) {
    if (*lines_left <= 0) return;
    if (--*lines_left == 0) message = "more errors of this kind are not logged";
  }
  if (const ZadaradudLogSink sink = host_sink.load(std::memory_order_acquire)) return sink(level, file, line, message);
  std::string text = "INFO ";
  if (level != 0) text = std::string("ERROR ") + (file ? file : "") + ":" + std::to_string(line) + " ";
  text += message;
  text += '\n';
  std::fwrite(text.data(), 1, text.size(), stderr);
  std::fflush(stderr);
}

}  // namespace

void ZadaradudLog(int level, const char* file, int line, const char* format, ...) {
  if (!format) return Deliver(level, file, line, kUnformattable);

  std::va_list values, again;
  va_start(values, format);
  va_copy(again, values);
  char brief[512];
  int length = std::vsnprintf(brief, sizeof brief, format, values);
  va_end(values);

  std::string whole;
  const char* message = brief;
  if (length >= static_cast<int>(sizeof brief)) {
    whole.resize(length);
    length = std::vsnprintf(whole.data(), whole.size() + 1, format, again);
    message = whole.c_str();
  }
  va_end(again);
  Deliver(level, file, line, length < 0 ? kUnformattable : message);
}

void SetZadaradudLogCallback(ZadaradudLogSink sink) { host_sink.exchange(sink, std::memory_order_acq_rel); }

LogAllowance::LogAllowance(int& linesLeft) : outer_(std::exchange(lines_left, &linesLeft)) {}
LogAllowance::~LogAllowance() { lines_left = outer_; }

void SetZadaradudLogScope(std::uint64_t scope) { log_scope = scope; }
std::uint64_t ZadaradudLogScope() { return log_scope; }

}  // namespace zadaradud
