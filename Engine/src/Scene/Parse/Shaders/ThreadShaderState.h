// The shader programs that a thread has compiled or read, and what that took. No other thread sees them.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Scene/Parse/Shaders/StoredProgram.h"
#include "Utils/StringMap.h"

namespace zadaradud {

struct ShaderStartupMetrics {
  std::uint64_t restored = 0;  // programs that a cache answered
  std::uint64_t compiled = 0;  // runs of the translator, failed ones too
  double compile_ms = 0;
  double cache_read_ms = 0;
  double cache_write_ms = 0;
};

class ThreadShaderState {
 public:
  static ThreadShaderState& OfThisThread();

  ShaderStartupMetrics metrics;
  // The shader files that were read while a wallpaper is built, by path; between wallpapers none are kept.
  std::optional<StringMap<std::optional<std::string>>> texts;

  std::shared_ptr<const StoredProgram> Recall(std::string_view request) const;  // null when it isn't there
  // Keeps the last 128 programs.
  void Remember(std::shared_ptr<const StoredProgram> program);
  void Clear();

 private:
  StringMap<std::shared_ptr<const StoredProgram>> programs_;  // by request
  std::deque<std::string> order_;                             // their requests, the oldest first
};

}  // namespace zadaradud
