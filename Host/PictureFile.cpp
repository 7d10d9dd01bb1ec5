#include "PictureFile.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb_image_write.h>
#pragma GCC diagnostic pop

namespace host {

bool WritePicture(const std::string& path, std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height,
                  std::string& error) {
  const std::size_t count = std::size_t(width) * height;
  std::vector<std::uint8_t> colours(count * 3);
  for (std::size_t i = 0; i < count; ++i)
    for (std::size_t c = 0; c < 3; ++c) colours[i * 3 + c] = std::to_integer<std::uint8_t>(pixels[i * 4 + 2 - c]);

  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "wb"), std::fclose);
  const auto write = [](void* out, void* bytes, int size) {
    std::fwrite(bytes, 1, static_cast<std::size_t>(size), static_cast<std::FILE*>(out));
  };
  const bool written = file &&
                       stbi_write_png_to_func(write, file.get(), static_cast<int>(width), static_cast<int>(height), 3,
                                              colours.data(), static_cast<int>(width * 3)) &&
                       std::fflush(file.get()) == 0 && !std::ferror(file.get());
  if (!written) error = "cannot write " + path + ": " + std::strerror(errno);
  return written;
}

}  // namespace host
