#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace host {

// Writes a PNG without transparency. The pixels come top first, four bytes each: blue, green, red, and one that does
// not count. False with the reason in `error`.
bool WritePicture(const std::string& path, std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height,
                  std::string& error);

}  // namespace host
