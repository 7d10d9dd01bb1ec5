#include "base/Sha256.h"

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

#include "SideBySide/SideBySide.h"

namespace xlat::sha256 {
namespace {

// A text as long as those of many programs.
SIDE_BY_SIDE("sha256") {
  std::string text(100 << 20, '\0');
  for (std::size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(i * i >> 7);
  std::string file = std::filesystem::temp_directory_path() / "sha256-XXXXXX";
  close(mkstemp(file.data()));
  std::ofstream(file, std::ios::binary) << text;
  side_by_side::compare(
      [&] {
        std::ifstream stream(file, std::ios::binary);
        std::string piece(1 << 16, '\0');
        Sha256 digest;
        while (stream.read(piece.data(), std::streamsize(piece.size())), stream.gcount() > 0)
          digest.update({piece.data(), std::size_t(stream.gcount())});
        side_by_side::keep(digest.finalize());
      },
      [&] {
        if (std::system(("sha256sum " + file + " > /dev/null").c_str()) != 0) throw std::runtime_error("no sha256sum");
      });
  std::filesystem::remove(file);
}

}  // namespace
}  // namespace xlat::sha256
