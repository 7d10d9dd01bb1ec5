// What reaches the GPU for each draw and frame, beside plain copies of the same bytes.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <stdexcept>

#include "Scene/MetalRender/Draws/DrawPreparation.h"
#include "Scene/MetalRender/Draws/GeometryUpload.h"
#include "Scene/MetalRender/Draws/UniformWriting.h"
#include "Scene/MetalRender/TestScene.h"
#include "Scene/MetalRender/Textures/SharedImageCache.h"
#include "SideBySide/SideBySide.h"

namespace zadaradud::metal {
namespace {

using side_by_side::compare;
using side_by_side::keep;

constexpr std::size_t kDraws = 300;

void check(bool fine, const std::string& why) {
  if (!fine) throw std::runtime_error(why);
}

SIDE_BY_SIDE("uniform-writing") {
  const GpuContext gpu{gpu::systemDevice(), nullptr};
  SceneTargets targets(gpu);
  const MetalVideoTextures videos;
  SceneTextures textures(gpu, targets, videos);
  DrawPreparation draws(gpu, targets, textures);
  testing::TestScene scene(64, 64);
  scene.addImage("picture", testing::TestPicture::Filled(1, 1, {}));
  ScenePassDescription description;
  description.node = &scene.addLayer("picture", 0, 0, 64, 64);
  description.textures = {"picture"};
  description.target = "_rt_default";
  PreparedPass pass;
  std::string error;
  check(targets.allocate(scene.scene, std::array{description}, {}, error), error);
  check(draws.prepare(scene.scene, description, pass, error), error);

  const std::vector<std::byte> values(pass.uniformLength);
  std::vector<std::byte> blocks(kDraws * 256);
  compare(
      [&] {
        for (std::size_t draw = 0; draw < kDraws; ++draw)
          WriteUniforms(scene.scene, description, pass, textures, videos, blocks.data() + 256 * draw, error);
        keep(blocks);
      },
      [&] {
        for (std::size_t draw = 0; draw < kDraws; ++draw)
          std::memcpy(blocks.data() + 256 * draw, values.data(), values.size());
        keep(blocks);
      },
      99);
}

SIDE_BY_SIDE("particle-upload") {
  constexpr std::size_t room = 20000, living = 8000;
  const auto device = gpu::systemDevice();
  SceneNode node;
  node.mesh = std::make_shared<SceneMesh>(MeshUpdate::Growing);
  auto& submesh = node.mesh->submeshes->emplace_back();
  submesh.AddVertexArray(
      SceneVertexArray({{"a_Position", VertexType::Float3}, {"a_TexCoordVec4", VertexType::Float4}}, 4 * room));
  submesh.AddIndexArray(SceneIndexArray(room, SceneIndexWidth::Bits32));
  auto& vertices = submesh.vertexArrays[0];
  auto& indices = submesh.indexArrays[0];
  ScenePassDescription description;
  description.node = &node;
  PreparedPass pass;
  pass.wideIndices = true;
  std::string error;
  pass.geometry = MakeDrawGeometry(*device, *node.mesh, submesh, error);
  check(pass.geometry != nullptr, error);

  compare(
      [&] {
        vertices.SetUsed(4 * living * vertices.Stride());
        indices.SetUsed(6 * living, false);
        node.mesh->MarkChanged();
        check(UploadDynamicMesh(*device, description, pass, 0, error), error);
      },
      [&] {
        std::memcpy(pass.geometry->vertices[0][1]->contents(), vertices.Data().data(), vertices.Data().size_bytes());
        std::memcpy(pass.geometry->indices[1]->contents(), indices.Data().data(), indices.Data().size_bytes());
      },
      99);
}

SIDE_BY_SIDE("picture-reuse") {
  constexpr std::int32_t width = 3840, height = 2160;
  constexpr std::size_t bytes = std::size_t{4} * width * height;
  const auto device = gpu::systemDevice();
  Image::Slot picture;
  picture.width = width;
  picture.height = height;
  auto& level = picture.levels.emplace_back();
  level.width = width;
  level.height = height;
  level.byteSize = bytes;
  level.pixels.reset(new std::uint8_t[bytes]);
  for (std::size_t i = 0; i < bytes; ++i) level.pixels[i] = std::uint8_t(i * 7 >> 3);

  SharedImageCache cache;
  const SharedImageRequest request{device, "picture", 0, PixelFormatOf(TextureFormat::Rgba8, *device), &picture};
  const auto texture = cache.import(request);
  check(texture != nullptr, "the picture has no texture");

  char folder[] = "/tmp/picture-reuse-XXXXXX";
  check(mkdtemp(folder) != nullptr, "there is no room for files");
  const std::string one = std::string(folder) + "/one", other = std::string(folder) + "/other";
  for (const std::string& file : {one, other})
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(level.pixels.get()), bytes);
  const std::string command = "cmp " + one + " " + other;
  compare([&] { check(cache.import(request) == texture, "the texture was made again"); },
          [&] { check(std::system(command.c_str()) == 0, "the files differ"); });
  for (const std::string& file : {one, other}) std::remove(file.c_str());
  std::remove(folder);
}

}  // namespace
}  // namespace zadaradud::metal
