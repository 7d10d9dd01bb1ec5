// The engine's one log. Any thread may write to it. Lines go to the host's sink, or to standard error without one.
//
//   ZLOG_ERROR("can't open \"%s\": %s", path.c_str(), std::strerror(errno));
//
// Messages are lower-case phrases that name what they concern, without a newline.
#pragma once

#include <cstdint>

namespace zadaradud {

// Level 0 is information, every other level an error. The file is a base name and may be null.
[[gnu::format(printf, 4, 5)]] void ZadaradudLog(int level, const char* file, int line, const char* format, ...);

#define ZLOG_INFO(...) ::zadaradud::ZadaradudLog(0, __FILE_NAME__, __LINE__, __VA_ARGS__)
#define ZLOG_ERROR(...) ::zadaradud::ZadaradudLog(1, __FILE_NAME__, __LINE__, __VA_ARGS__)

// Called on the thread that logs, possibly on several at once.
using ZadaradudLogSink = void (*)(int level, const char* file, int line, const char* message);

// Replaces the sink of the whole process; null gives the output back to standard error.
void SetZadaradudLogCallback(ZadaradudLogSink sink);

// A number by which a sink tells apart the wallpapers of one process: each thread carries its own, 0 until set.
void SetZadaradudLogScope(std::uint64_t scope);
std::uint64_t ZadaradudLogScope();

}  // namespace zadaradud
