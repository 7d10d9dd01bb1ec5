#include <cstring>
#include <filesystem>
#include <memory>

#include "Api/LastError.h"
#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Scene/Image.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"

using namespace zadaradud;
using namespace zadaradud::api;

// No file holds a larger cube, and its size in bytes would not fit a number.
constexpr std::uint64_t kLargestEdge = 65535;

int tev_lut_load_rgba8(const char* path, uint32_t* edge, uint8_t* buffer, size_t capacity) {
  return Report([&] {
    if (IsEmpty(path)) return Fail("the LUT path is NULL or empty");
    if (!edge) return Fail("the LUT size output is NULL");
    const std::filesystem::path file(path);
    if (file.extension() != ".tex") return Fail("the LUT is not a .tex file");
    fs::VFS files;
    const std::filesystem::path folder = file.has_parent_path() ? file.parent_path() : ".";
    auto beside = fs::CreatePhysicalFs(folder.string(), false);
    if (!beside || !files.Mount("/assets/materials/lut", std::move(beside)))
      return Fail("the LUT's folder cannot be opened");

    const std::shared_ptr<Image> image = WPTexImageParser(&files).Parse("lut/" + file.stem().string());
    if (!image || image->slots.empty()) return Fail("the LUT cannot be decoded");
    const Image::Slot& picture = image->slots.front();
    if (picture.width < 1 || picture.height < 1 || picture.levels.empty()) return Fail("the LUT cannot be decoded");
    if (image->header.format != TextureFormat::Rgba8 || picture.width != picture.height ||
        picture.width != picture.depth)
      return Fail("the LUT is not an RGBA8 cube");

    const auto side = static_cast<std::uint64_t>(picture.width);
    if (side > kLargestEdge) return Fail("the LUT is cut short");
    const std::uint64_t length = side * side * side * 4;
    const ImageData& level = picture.levels.front();
    if (!level.pixels || level.byteSize < 0 || static_cast<std::uint64_t>(level.byteSize) < length)
      return Fail("the LUT is cut short");
    *edge = static_cast<std::uint32_t>(side);
    if (buffer && capacity < length) return Fail("the LUT buffer is too small");
    if (buffer) std::memcpy(buffer, level.pixels.get(), length);
    return 0;
  });
}
