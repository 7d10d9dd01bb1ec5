// For tests that ask another program.
#pragma once

#include <array>
#include <cstdio>
#include <stdexcept>
#include <string>

namespace zadaradud::testing {

// What a shell command writes to its output. Throws when it fails.
inline std::string OutputOf(const std::string& command) {
  std::FILE* const pipe = popen(command.c_str(), "r");
  if (!pipe) throw std::runtime_error(command);
  std::string output;
  std::array<char, 65536> piece;
  while (const std::size_t count = std::fread(piece.data(), 1, piece.size(), pipe)) output.append(piece.data(), count);
  if (pclose(pipe) != 0) throw std::runtime_error("failed: " + command);
  return output;
}

}  // namespace zadaradud::testing
