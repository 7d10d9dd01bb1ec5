#include "Scene/Parse/Textures/SniffMagic.h"

#include <string_view>

namespace zadaradud {

using namespace std::string_view_literals;

Magic SniffMagic(std::span<const std::uint8_t> bytes) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  if (text.starts_with("\x89PNG\r\n\x1a\n")) return Magic::Png;
  if (text.starts_with("\xff\xd8\xff")) return Magic::Jpeg;
  if (text.starts_with("GIF87a") || text.starts_with("GIF89a")) return Magic::Gif;
  if (text.starts_with("BM")) return Magic::Bmp;
  if (text.starts_with("MM\0*"sv) || text.starts_with("II*\0"sv)) return Magic::Tiff;
  if (text.size() >= 12 && text.substr(4, 4) == "ftyp") return Magic::IsoMedia;
  if (text.starts_with("\x1a\x45\xdf\xa3")) return Magic::Matroska;
  return Magic::None;
}

ImageType TypeOf(Magic magic) {
  switch (magic) {
    case Magic::Png:
      return ImageType::Png;
    case Magic::Jpeg:
      return ImageType::Jpeg;
    case Magic::Gif:
      return ImageType::Gif;
    case Magic::Bmp:
      return ImageType::Bmp;
    case Magic::Tiff:
      return ImageType::Tiff;
    default:
      return ImageType::None;
  }
}

}  // namespace zadaradud
