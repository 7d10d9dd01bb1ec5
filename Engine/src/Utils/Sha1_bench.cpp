#include "Utils/Sha1.h"

#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "SideBySide/SideBySide.h"
#include "Utils/Testing.h"

using namespace zadaradud;

// The digest of a file as long as a video clip.
SIDE_BY_SIDE("sha1") {
  const testing::TemporaryFolder folder;
  std::string clip(100 << 20, '\0');
  for (std::size_t i = 0; i < clip.size(); ++i) clip[i] = static_cast<char>(i * i >> 7);
  const std::string file = folder.Write("clip", clip);

  side_by_side::compare(
      [&] {
        std::ifstream stream(file, std::ios::binary);
        std::vector<char> piece(1 << 16);
        utils::Sha1Stream digest;
        while (stream.read(piece.data(), piece.size()), stream.gcount() > 0)
          digest.Update(std::as_bytes(std::span(piece).first(stream.gcount())));
        side_by_side::keep(digest.Finish());
      },
      [&] {
        if (std::system(("sha1sum " + file + " > /dev/null").c_str()) != 0) throw std::runtime_error("no sha1sum");
      });
}
