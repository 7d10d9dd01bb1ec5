#include <cstring>
#include <stdexcept>
#include <string>
#include <vector>

#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/wpscene/TestAssets.h"
#include "SideBySide/SideBySide.h"

namespace {

using namespace zadaradud;

constexpr std::uint32_t kSide = 700;  // vertices along each side of a grid

template <typename T>
void Append(std::string& bytes, const T& value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// Skinned vertices, 80 bytes each, and two triangles between any four of them.
std::string GridModel() {
  std::string vertices, indices;
  for (std::uint32_t y = 0; y < kSide; ++y)
    for (std::uint32_t x = 0; x < kSide; ++x) {
      const auto fx = static_cast<float>(x), fy = static_cast<float>(y);
      Append(vertices, std::array<float, 10>{fx, fy, 0, 0, 0, 1, 1, 0, 0, 1});
      Append(vertices, std::array<std::uint32_t, 4>{x % 60, y % 60, 0, 0});
      Append(vertices, std::array<float, 6>{0.5f, 0.5f, 0, 0, fx / kSide, fy / kSide});
      const std::uint32_t i = y * kSide + x;
      if (x + 1 < kSide && y + 1 < kSide)
        Append(indices, std::array<std::uint32_t, 6>{i, i + 1, i + kSide, i + 1, i + kSide + 1, i + kSide});
    }
  std::string file("MDLV0015\0", 9);
  Append(file, std::array<std::uint32_t, 3>{0, 0, 1});
  file += std::string("m\0", 2);
  Append(file, std::array<std::uint32_t, 3>{0, 0x180000F, static_cast<std::uint32_t>(vertices.size())});
  file += vertices;
  Append(file, static_cast<std::uint32_t>(indices.size()));
  return file + indices;
}

}  // namespace

// A model of half a million vertices, read and made into a mesh; and its bytes alone, read and copied as often.
SIDE_BY_SIDE("models") {
  const testing::TestAssets assets({{"grid.mdl", GridModel()}});
  const auto ours = [&] {
    WPMdl model;
    if (!WPMdlParser::Parse("grid.mdl", assets.vfs(), model)) throw std::runtime_error("the model is refused");
    SceneMesh mesh(MeshUpdate::Static);
    WPMdlParser::GenPuppetMesh(mesh, model, false);
    side_by_side::keep(mesh.submeshes->front().vertexArrays.front().Data()[0]);
  };
  const auto theirs = [&] {
    std::ifstream stream(assets.folder() / "grid.mdl", std::ios::binary);
    std::vector<char> file(std::filesystem::file_size(assets.folder() / "grid.mdl"));
    stream.read(file.data(), static_cast<std::streamsize>(file.size()));
    const std::vector<char> model(file), mesh(model);
    side_by_side::keep(mesh[0]);
  };
  side_by_side::compare(ours, theirs);
}
