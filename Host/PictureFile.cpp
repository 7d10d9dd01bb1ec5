#include "PictureFile.h"

#include <png.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

namespace host {

bool WritePicture(const std::string& path, std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height,
                  std::string& error) {
  const std::size_t count = std::size_t(width) * height;
  std::vector<std::byte> colours(count * 3);
  for (std::size_t i = 0; i < count; ++i) std::memcpy(&colours[i * 3], &pixels[i * 4], 3);

  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = PNG_FORMAT_BGR;
  image.flags = PNG_IMAGE_FLAG_FAST;  // somebody waits for the picture; the smallest file would take five times as long
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "wb"), std::fclose);
  const bool written = file && png_image_write_to_stdio(&image, file.get(), 0, colours.data(), 0, nullptr) &&
                       std::fflush(file.get()) == 0 && !std::ferror(file.get());
  if (!written) error = "cannot write " + path + ": " + std::strerror(errno);
  return written;
}

}  // namespace host
