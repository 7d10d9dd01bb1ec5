// A scene made in code, for tests and measurements of the renderer: pictures that lie over each other.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Picture.frag.h"
#include "Picture.vert.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/RenderGraph/RenderGraphBuilder.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Shader/SceneMetalProgram.h"

namespace zadaradud::testing {

struct TestPicture {
  std::int32_t width = 0, height = 0;
  std::vector<std::uint8_t> rgba;  // row by row from the top

  static TestPicture Filled(std::int32_t width, std::int32_t height, std::array<std::uint8_t, 4> colour) {
    TestPicture picture{width, height, {}};
    for (std::int32_t i = 0; i < width * height; ++i)
      picture.rgba.insert(picture.rgba.end(), colour.begin(), colour.end());
    return picture;
  }
};

// Shows a texture, multiplied by "g_Color4", on a mesh that "g_ModelViewProjectionMatrix" places.
inline std::shared_ptr<const SceneMetalProgram> PictureProgram() {
  const SceneMetalBinding uniforms{.name = "GlobalUniforms", .kind = MetalSlotKind::Buffer, .slot = 0};
  auto program = std::make_shared<SceneMetalProgram>();
  program->stages = {{.source = "picture.vert", .entryPoint = "main", .bindings = {uniforms}},
                     {.fragment = true,
                      .source = "picture.frag",
                      .entryPoint = "main",
                      .bindings = {uniforms,
                                   {.name = "g_Texture0", .binding = 1, .kind = MetalSlotKind::Texture},
                                   {.name = "_we_Sampler_g_Texture0", .binding = 2, .kind = MetalSlotKind::Sampler}}}};
  program->stages[0].spirv.assign(std::begin(Picture_vert), std::end(Picture_vert));
  program->stages[1].spirv.assign(std::begin(Picture_frag), std::end(Picture_frag));
  program->reflection = R"({
    "descriptor_bindings":[
      {"name":"g_Texture0","set":0,"binding":1,"descriptor":"sampled_image","stages":["fragment"],"count":1},
      {"name":"_we_Sampler_g_Texture0","set":0,"binding":2,"descriptor":"sampler","stages":["fragment"],"count":1}],
    "uniform_blocks":[{"name":"GlobalUniforms","set":0,"binding":0,"size":80,"members":[
      {"name":"g_ModelViewProjectionMatrix","offset":0,"size":64,"element_count":16,"array_count":0,"array_stride":0},
      {"name":"g_Color4","offset":64,"size":16,"element_count":4,"array_count":0,"array_stride":0}]}],
    "vertex_inputs":[{"name":"a_Position","location":0,"format":"r32g32b32_sfloat"},
                     {"name":"a_TexCoord","location":1,"format":"r32g32_sfloat"}],
    "active_texture_slots":[0]})";
  return program;
}

class TestScene {
 public:
  explicit TestScene(std::int32_t width, std::int32_t height) {
    scene.canvasSize = {width, height};
    scene.sceneSize = {std::uint32_t(width), std::uint32_t(height)};
    scene.sceneGraph = std::make_shared<SceneNode>();
    scene.imageSource = std::make_unique<Pictures>();
    addTarget("_rt_default", width, height);
  }

  SceneRenderTarget& addTarget(const std::string& name, std::int32_t width, std::int32_t height) {
    SceneRenderTarget& target = scene.renderTargets[name];
    target.width = target.baseWidth = width;
    target.height = target.baseHeight = height;
    return target;
  }

  void addImage(const std::string& name, const TestPicture& picture) {
    static_cast<Pictures&>(*scene.imageSource).pictures[name] = picture;
    scene.textures[name] = {.name = name,
                            .sample = {.wrapS = TextureWrap::Clamp,
                                       .wrapT = TextureWrap::Clamp,
                                       .magFilter = TextureFilter::Linear,
                                       .minFilter = TextureFilter::Linear}};
  }

  // A node that shows the texture in a rectangle of the canvas, in pixels from its top left corner.
  SceneNode& addLayer(const std::string& texture, float x, float y, float width, float height,
                      BlendMode blend = BlendMode::Translucent, float alpha = 1) {
    const auto node = std::make_shared<SceneNode>();
    node->name = texture;
    node->id = ++layers_;
    const float left = 2 * x / float(scene.canvasSize[0]) - 1, right = left + 2 * width / float(scene.canvasSize[0]);
    const float top = 1 - 2 * y / float(scene.canvasSize[1]), bottom = top - 2 * height / float(scene.canvasSize[1]);

    SceneVertexArray vertices({{"a_Position", VertexType::Float3}, {"a_TexCoord", VertexType::Float2}}, 4);
    for (const auto& corner : {std::array{left, bottom, 0.f, 0.f, 1.f}, std::array{left, top, 0.f, 0.f, 0.f},
                               std::array{right, bottom, 0.f, 1.f, 1.f}, std::array{right, top, 0.f, 1.f, 0.f}})
      vertices.AddVertex(corner.data());
    auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
    mesh->submeshes->emplace_back().AddVertexArray(std::move(vertices));

    SceneMaterial material;
    material.name = "picture";
    material.textures = {texture};
    material.blendMode = blend;
    material.shader = std::make_shared<SceneShader>();
    material.shader->metalProgram = PictureProgram();
    material.constants["g_ModelViewProjectionMatrix"] = ShaderValue::fromMatrix(Matrix4d::Identity());
    material.constants["g_Color4"] = {1, 1, 1, alpha};
    mesh->AddMaterial(std::move(material));
    node->AddMesh(std::move(mesh));
    scene.sceneGraph->AppendChild(node);
    return *node;
  }

  // Steps of the graph, in the order in which they are recorded.
  void draw(SceneNode& node, const std::string& target = "_rt_default") {
    rg::DrawPass::Desc desc;
    desc.owner = desc.node = &node;
    const std::vector<std::string>& textures = node.mesh->materials[0]->textures;
    desc.textures = textures;
    desc.target = target;
    const bool first = written_.insert(target).second;
    desc.clearsTarget = first;
    desc.loadsTarget = !first;
    record(rg::PassNode::Type::Draw, textures, target, std::make_unique<rg::DrawPass>(std::move(desc)));
  }
  void copy(const std::string& source, const std::string& target) {
    written_.insert(target);
    rg::CopyPass::Desc desc;
    desc.source = source;
    desc.destination = target;
    record(rg::PassNode::Type::Copy, {source}, target, std::make_unique<rg::CopyPass>(std::move(desc)));
  }
  void drawAll() {
    for (const auto& node : scene.sceneGraph->Children()) draw(*node);
  }
  void startGraph() {
    graph = {};
    written_.clear();
  }

  Scene scene;
  rg::RenderGraph graph;

 private:
  struct Pictures : IImageParser {
    std::shared_ptr<Image> Parse(std::string_view name) override {
      const TestPicture* picture = Find(pictures, name);
      if (!picture) return nullptr;
      auto image = std::make_shared<Image>();
      image->name = name;
      image->header = ParseHeader(name);
      ImageData level;
      level.width = picture->width;
      level.height = picture->height;
      level.byteSize = static_cast<std::int64_t>(picture->rgba.size());
      level.pixels.reset(new std::uint8_t[picture->rgba.size()]);
      std::memcpy(level.pixels.get(), picture->rgba.data(), picture->rgba.size());
      auto& slot = image->slots.emplace_back();
      slot.width = picture->width;
      slot.height = picture->height;
      slot.levels.push_back(std::move(level));
      return image;
    }
    ImageHeader ParseHeader(std::string_view name) override {
      ImageHeader header;
      if (const TestPicture* picture = Find(pictures, name)) {
        header.textureWidth = header.imageWidth = picture->width;
        header.textureHeight = header.imageHeight = picture->height;
        header.pictureCount = 1;
      }
      return header;
    }
    StringMap<TestPicture> pictures;
  };

  void record(rg::PassNode::Type type, const std::vector<std::string>& reads, const std::string& target,
              std::unique_ptr<rg::Pass> pass) {
    rg::PassNode* const node = graph.createPassNode("pass", type);
    rg::RenderGraphBuilder builder(graph);
    builder.setWorkPassNode(node);
    for (const std::string& name : reads) {
      const bool isTarget = name.starts_with("_rt_");
      builder.read(builder.createTexNode(
          {name, name, isTarget ? rg::TexNode::Type::RenderTarget : rg::TexNode::Type::Texture}, false));
    }
    builder.write(builder.createTexNode({target, target}, true));
    graph.attachPayload(node->id, std::move(pass));
  }

  std::int32_t layers_ = 0;
  StringSet written_;
};

}  // namespace zadaradud::testing
