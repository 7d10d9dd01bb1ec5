#include <lz4.h>
#include <stb_image.h>

#include <stdexcept>
#include <string>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"
#include "Scene/Parse/wpscene/TestAssets.h"
#include "SideBySide/SideBySide.h"

namespace {

using namespace zadaradud;

constexpr int kSide = 2048;

void ReadTexture(WPTexImageParser& parser) {
  const auto image = parser.Parse("t");
  if (!image) throw std::runtime_error("the texture is refused");
  side_by_side::keep(image->slots[0].levels[0].pixels[0]);
}

std::string MakePicture(const std::string& format) {
  const std::string side = std::to_string(kSide / 4);
  return testing::OutputOf("convert -seed 1 -size " + side + "x" + side + " plasma:red-blue -scale 400% -depth 8 " +
                           format + ":-");
}

}  // namespace

// Compressed levels: from the .tex file, and out of a file of their blocks by the lz4 program.
SIDE_BY_SIDE("texture-lz4") {
  constexpr int kBytes = 4 << 20;  // what one block of that program holds at most
  const std::string pixels = MakePicture("rgba");
  std::string frame("\x04\x22\x4d\x18\x60\x70\x73", 7);
  testing::TexFile file;
  file.body = 2;
  file.pictures.emplace_back();
  for (int start = 0; start < kSide * kSide * 4; start += kBytes) {
    std::string block(LZ4_compressBound(kBytes), 0);
    block.resize(LZ4_compress_default(pixels.data() + start, block.data(), kBytes, static_cast<int>(block.size())));
    frame += testing::Words({static_cast<std::int32_t>(block.size())}) + block;
    file.pictures[0].push_back({1024, 1024, std::move(block), kBytes});
  }
  testing::TestAssets assets({{"materials/t.tex", file.Bytes()}, {"t.lz4", frame + testing::Words({0})}});
  WPTexImageParser parser(&assets.vfs());
  const std::string theirs =
      "lz4 -dqf " + (assets.folder() / "t.lz4").string() + " " + (assets.folder() / "t.rgba").string();
  side_by_side::compare([&] { ReadTexture(parser); }, [&] { testing::OutputOf(theirs); });
}

// A picture inside of a .tex file, and the decoder alone on the same bytes.
static void CompareEmbedded(const char* format) {
  testing::TexFile file;
  file.pictureType = format[0] == 'p' ? 13 : 2;
  file.pictures = {{{kSide, kSide, MakePicture(format)}}};
  testing::TestAssets assets({{"materials/t.tex", file.Bytes()}});
  WPTexImageParser parser(&assets.vfs());
  side_by_side::compare([&] { ReadTexture(parser); },
                        [&] {
                          const std::string& bytes = file.pictures[0][0].bytes;
                          int width, height, channels;
                          stbi_uc* const decoded =
                              stbi_load_from_memory(reinterpret_cast<const stbi_uc*>(bytes.data()),
                                                    static_cast<int>(bytes.size()), &width, &height, &channels, 4);
                          side_by_side::keep(decoded[0]);
                          stbi_image_free(decoded);
                        });
}

SIDE_BY_SIDE("texture-png") { CompareEmbedded("png"); }
SIDE_BY_SIDE("texture-jpeg") { CompareEmbedded("jpeg"); }
