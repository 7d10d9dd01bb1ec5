#include "Scene/MetalRender/Draws/DrawPreparation.h"

#include <algorithm>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/MetalRender/Draws/GeometryUpload.h"
#include "Scene/MetalRender/Draws/MetalProgramCache.h"
#include "Scene/MetalRender/Draws/ResourcePlan.h"
#include "Scene/MetalRender/Draws/VertexInputs.h"
#include "Scene/MetalRender/Textures/SmallPictures.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"
#include "Shader/FallbackProgram.h"
#include "Utils/Log.h"

namespace zadaradud::metal {
namespace {

constexpr std::size_t kMostVertexArrays = 30;

bool IsBound(const StageIndices& indices) { return indices.vertex >= 0 || indices.fragment >= 0; }

bool NeedsDepth(const ScenePassDescription& pass) {
  return pass.depthTest || pass.depthOnly || pass.writesSceneDepth || pass.keepsSharedDepth;
}

// Reads of a depth texture that compare instead of giving the depth.
constexpr TextureSample kComparison{.wrapS = TextureWrap::ClampToBorder,
                                    .wrapT = TextureWrap::ClampToBorder,
                                    .magFilter = TextureFilter::Linear,
                                    .minFilter = TextureFilter::Linear,
                                    .mipFilter = TextureFilter::Linear,
                                    .maxAnisotropy = 1,
                                    .compare = true};

// An alias names what lies behind a layer, and nothing lies beyond that.
TextureSample SampleOfAlias(const Scene& scene, std::string_view name) {
  TextureSample sample;
  if (const SceneRenderTarget* const target = scene.FindRenderTarget(name))
    sample = target->sample;
  else if (const SceneTexture* const texture = Find(scene.textures, name))
    sample = texture->sample;
  sample.wrapS = sample.wrapT = TextureWrap::ClampToBorder;
  sample.maxAnisotropy = 1;
  return sample;
}

// A layer's card and particles end where their picture does. Under another shader it may wander, and on a model repeat.
bool ShowsPictureOnce(const SceneMaterial& material, const SceneMesh::Submesh& submesh) {
  if (material.name == "genericparticle") return true;
  return material.name.starts_with("genericimage") && submesh.vertexArrays.size() == 1 &&
         submesh.vertexArrays.front().VertexCount() == 4;
}

}  // namespace

MetalPipelineKey PipelineKeyOf(const ScenePassDescription& description, gpu::Format target, std::uint64_t programId,
                               const gpu::VertexDesc& vertices) {
  return {.programId = programId,
          .vertexLayoutId = VertexLayoutId(vertices),
          .blend = ToMetalBlendState(description.blendMode, description.alphaBlendRule),
          .colorPixelFormat = description.depthOnly ? gpu::Format::Invalid : target,
          .depthPixelFormat = NeedsDepth(description) ? gpu::Format::D32F : gpu::Format::Invalid,
          .sampleCount = description.sampleCount,
          .writesAlpha = description.writesAlpha};
}

// One call of prepare().
struct DrawPreparation::Draw {
  Scene& scene;
  const ScenePassDescription& description;
  PreparedPass& pass;
  std::string& error;
  const SceneMesh* mesh = nullptr;
  const SceneMesh::Submesh* submesh = nullptr;
  const SceneMaterial* material = nullptr;
  KnownProgram* program = nullptr;

  bool fail(std::string text) {
    error = std::move(text);
    return false;
  }
};

bool DrawPreparation::prepare(Scene& scene, const ScenePassDescription& description, PreparedPass& pass,
                              std::string& error) {
  Draw draw{scene, description, pass, error};
  if (!findProgram(draw) || !placeResources(draw) || !findTextures(draw) || !uploadGeometry(draw) ||
      !describeVertices(draw) || !makePipelines(draw) || !makeDepthState(draw))
    return false;
  pass.camera = description.camera;
  playheads_.resume(pass);
  if (!pass.dynamicGeometry) pass.quad = PlacedQuad::Prepare(*pass.reflection, *draw.submesh);
  if (pass.quad) pass.overwriteProof = OverwriteProof::Prepare(description, *pass.reflection, *pass.quad);
  pass.noopProof = NoopProof::Prepare(description, *pass.reflection);
  if (scene.shaderValueUpdater)
    scene.shaderValueUpdater->InitUniforms(description.node, description.materialIndex, draw.program->uniforms);
  return true;
}

bool DrawPreparation::findProgram(Draw& draw) {
  const ScenePassDescription& description = draw.description;
  draw.mesh = description.node ? description.node->mesh.get() : nullptr;
  if (!draw.mesh) return draw.fail("a draw step lost its mesh");
  if (description.submeshIndex >= draw.mesh->submeshes->size())
    return draw.fail("a draw step names a submesh that does not exist");
  draw.submesh = &(*draw.mesh->submeshes)[description.submeshIndex];
  if (description.materialIndex < draw.mesh->materials.size())
    draw.material = draw.mesh->materials[description.materialIndex].get();
  if (!draw.material || !draw.material->shader) return draw.fail("a draw step lost its material");
  draw.pass.material = draw.mesh->materials[description.materialIndex];

  const auto& program = draw.material->shader->metalProgram;
  if (!program || !program->error.empty() || program->stages.empty() || program->reflection.empty())
    return draw.fail("a shader could not be translated to Metal");
  draw.pass.program = program;
  if (!programs_.contains(program) && !compiles(program->stages, draw.error)) {
    draw.pass.program = shader::FallbackMetalProgram();
    if (!draw.pass.program) return false;
    ZLOG_ERROR("%s; %s is drawn with the fallback shader", draw.error.c_str(), draw.material->name.c_str());
    draw.error.clear();
  }
  return learnProgram(draw);
}

bool DrawPreparation::learnProgram(Draw& draw) {
  const std::shared_ptr<const SceneMetalProgram>& program = draw.pass.program;
  auto known = programs_.find(program);
  if (known == programs_.end()) {
    auto reflection = std::make_shared<MetalShaderReflection>();
    if (!ParseMetalShaderReflection(program->reflection, *reflection, &draw.error)) return false;
    const WPUniformInfo uniforms = UniformInfoOf([&](std::string_view name) { return reflection->readsMember(name); });
    known = programs_.emplace(program, KnownProgram{reflection, ProgramContentId(program->stages), uniforms, nullptr})
                .first;
  }
  draw.pass.reflection = known->second.reflection;
  draw.program = &known->second;
  return true;
}

bool DrawPreparation::compiles(const std::vector<SceneMetalStage>& stages, std::string& error) const {
  return std::ranges::all_of(stages, [&](const SceneMetalStage& stage) {
    return MetalProgramCache::shared().libraryFor(*gpu_.device, stage, error) != nullptr;
  });
}

bool DrawPreparation::placeResources(Draw& draw) {
  PreparedPass& pass = draw.pass;
  const MetalShaderReflection& reflection = *pass.reflection;
  if (!reflection.uniformBlocks.empty()) pass.uniformLength = reflection.uniformBlocks.front().size;
  if (draw.scene.shadows.enabled && reflection.member("g_LFeature_ShadowProjection")) readsShadowProjection_ = true;

  MetalResourcePlan plan;
  if (!BuildMetalResourcePlan(pass.program->stages, reflection, draw.description.textures.size(), plan, draw.error))
    return draw.fail(draw.error + " (" + draw.material->name + ")");
  for (const auto& [name, indices] : plan.unknownTextures) {
    const std::string& shader = draw.material->name;
    if (unknownTextures_.insert(shader + ' ' + name).second)
      ZLOG_ERROR("%s samples %s, which is none of g_Texture0 to g_Texture12 and reads as black", shader.c_str(),
                 name.c_str());
  }
  if (plan.videoPlaneSlot) return draw.fail("a shader binds a video plane the ordinary program has no use for");
  pass.uniformBuffer = plan.uniformBuffer;
  pass.textureSlots = std::move(plan.slots);
  pass.unknownTextures = std::move(plan.unknownTextures);
  return true;
}

bool DrawPreparation::findTextures(Draw& draw) {
  const ScenePassDescription& description = draw.description;
  PreparedPass& pass = draw.pass;
  pass.samplers.resize(pass.textureSlots.size());

  for (std::size_t slot = 0; slot < pass.textureSlots.size(); ++slot) {
    const std::string& name = description.textures[slot];
    const SceneTexture* const texture = Find(draw.scene.textures, name);
    if (texture && texture->spriteAnimated && !texture->sprite.frames.empty())
      pass.spriteAnimations[slot] = texture->sprite;
    const bool readsCookie = slot < 32 && (description.lightCookieSlots >> slot & 1);
    if (readsCookie && IsBound(pass.textureSlots[slot].texture) && !textures_.lightCookiesPrepared())
      textures_.prepareLightCookies(draw.scene);
  }
  for (std::size_t slot = 0; slot < pass.textureSlots.size(); ++slot) {
    if (IsBound(pass.textureSlots[slot].texture) && !findTexture(draw, slot)) return false;
  }
  return true;
}

bool DrawPreparation::findTexture(Draw& draw, std::size_t slot) {
  const std::string& name = draw.description.textures[slot];
  PreparedPass& pass = draw.pass;
  if (name.empty()) {
    if (!pass.skipsUnproducedSlot)
      ZLOG_INFO("metal render: %s samples slot %zu, which nothing in the scene produces; the step is skipped",
                draw.material->name.c_str(), slot);
    pass.skipsUnproducedSlot = true;
    return true;
  }

  gpu::Ref<gpu::Sampler>& sampler = pass.samplers[slot];
  const bool missing =
      !textures_.resolve(draw.scene, name, &sampler, -1, ShowsTexture(draw.scene, draw.description, slot)) &&
      !textures_.mayComeLater(name);
  if (missing) {
    std::string text = "an image a layer needs could not be loaded: slot " + std::to_string(slot) + " (" +
                       draw.material->name + "): " + name;
    if (NamesRenderTarget(name)) return draw.fail(std::move(text));
    // A picture that is lost or damaged shows as nothing, and the rest of the wallpaper as ever.
    ZLOG_ERROR("%s", text.c_str());
    sampler = textures_.doWithout(name);
  }
  const std::vector<bool>& aliases = draw.description.aliasSlots;
  if (pass.textureSlots[slot].comparison)
    sampler = textures_.samplerFor(kComparison);
  else if (slot < aliases.size() && aliases[slot])
    sampler = textures_.samplerFor(SampleOfAlias(draw.scene, name));
  if (slot == 0 && draw.description.hardPixels) sampler = textures_.withHardPixels(sampler);
  if (slot == 0 && ShowsPictureOnce(*draw.material, *draw.submesh)) sampler = textures_.withinEdges(sampler);

  const auto sprite = pass.spriteAnimations.find(slot);
  if (missing || sprite == pass.spriteAnimations.end()) return true;
  std::int32_t last = 0;
  for (const SpriteFrame& frame : sprite->second.frames) last = std::max(last, frame.imageIndex);
  if (textures_.pictureCount(name) > static_cast<std::size_t>(last)) return true;
  return draw.fail("a sprite sheet is missing one of its images: " + name);
}

bool DrawPreparation::uploadGeometry(Draw& draw) {
  const SceneMesh& mesh = *draw.mesh;
  const SceneMesh::Submesh& submesh = *draw.submesh;
  PreparedPass& pass = draw.pass;
  if (submesh.vertexArrays.empty()) return draw.fail("a draw step has no vertices");
  if (submesh.vertexArrays.size() > kMostVertexArrays)
    return draw.fail("a draw step needs more vertex buffers than Metal can bind");

  // Meshes that share their submeshes share them in GPU memory too, and a reflected mesh is drawn twice.
  std::shared_ptr<const void> owner;
  SharedMesh key{nullptr, draw.description.submeshIndex, HasDynamicVertices(mesh, submesh),
                 HasDynamicIndices(mesh, submesh)};
  if (mesh.sharedRevision) {
    owner = mesh.submeshes;
    key.mesh = mesh.submeshes.get();
  } else if (draw.scene.reflectionEnabled && draw.scene.reflection.active) {
    owner = draw.scene.sceneGraph;
    key.mesh = &mesh;
  }
  pass.dynamicGeometry = key.dynamicVertices || key.dynamicIndices;
  std::optional<std::uint64_t> contentHash;
  if (!key.mesh && !pass.dynamicGeometry) contentHash = StaticGeometryHash(submesh);
  held_.handOn(draw.description, contentHash, pass);
  if (key.mesh) pass.geometry = sharedGeometries_[key].lock();
  if (!pass.geometry) {
    pass.geometry = MakeDrawGeometry(*gpu_.device, mesh, submesh, draw.error);
    if (!pass.geometry) return false;
    pass.geometry->contentHash = contentHash;
    if (key.mesh) {
      pass.geometry->owner = std::move(owner);
      sharedGeometries_[key] = pass.geometry;
    }
  }
  pass.wideIndices = !submesh.indexArrays.empty() && submesh.indexArrays.front().Width() == SceneIndexWidth::Bits32;
  return CountDrawn(submesh, pass) || draw.fail("an index buffer is larger than a draw can address");
}

bool DrawPreparation::describeVertices(Draw& draw) {
  PreparedPass& pass = draw.pass;
  gpu::VertexDesc vertices;
  if (!DescribeVertices(draw.submesh->vertexArrays, pass.reflection->vertexInputs, vertices, draw.error)) return false;
  gpu::Ref<const gpu::VertexDesc>& last = draw.program->lastVertices;
  if (!last || *last != vertices) last = std::make_shared<gpu::VertexDesc>(std::move(vertices));
  pass.vertices = last;
  for (const gpu::VertexLayout& layout : pass.vertices->layouts) {
    if (pass.uniformBuffer.vertex == static_cast<std::int32_t>(layout.buffer))
      return draw.fail("a shader binds a uniform block where a vertex buffer has to go");
  }
  return true;
}

bool DrawPreparation::makePipelines(Draw& draw) {
  const ScenePassDescription& description = draw.description;
  const SceneTargets::Texture& target = targets_.texture(description.target);
  if (!target) return draw.fail("a draw step targets an image that does not exist");
  const gpu::Format format = target->desc().format;
  if (description.depthOnly && format != gpu::Format::D32F)
    return draw.fail("a depth-only draw targets an image that holds no depth");

  PreparedPass& pass = draw.pass;
  MetalPipelineKey key = PipelineKeyOf(description, format, draw.program->contentId, *pass.vertices);
  pass.pipeline = pipelineFor(draw, key);
  if (!pass.pipeline) return false;
  pass.pipelinesBySampleCount[key.sampleCount] = pass.pipeline;

  // Sorting the layers anew may change the count, and that must not wait for a compiler.
  if (!description.owner || description.singleSampleOnly || !targets_.sampleCountMaySwitch(description.target))
    return true;
  for (const std::uint32_t samples : {1u, targets_.sampleCount(description.target)}) {
    auto& pipeline = pass.pipelinesBySampleCount[samples];
    key.sampleCount = samples;
    if (!pipeline) pipeline = pipelineFor(draw, key);
    if (!pipeline) return draw.fail("a sorted draw's sample-count pipeline could not be created");
  }
  return true;
}

gpu::Ref<gpu::RenderPipeline> DrawPreparation::pipelineFor(Draw& draw, const MetalPipelineKey& key) {
  return MetalProgramCache::shared().pipelineFor(*gpu_.device, key, draw.pass.program->stages, draw.pass.vertices,
                                                 archiveFolder_, draw.error);
}

bool DrawPreparation::makeDepthState(Draw& draw) {
  const ScenePassDescription& description = draw.description;
  PreparedPass& pass = draw.pass;
  pass.depthTest = description.depthTest;
  if (!NeedsDepth(description)) return true;
  if (!description.depthTest) {
    pass.depthState = depthStateFor(gpu::Compare::Always, false);
    return pass.depthState || draw.fail("the disabled depth state could not be prepared");
  }
  pass.depthState = depthStateFor(description.depthCompare, description.depthWrite);
  if (!pass.depthState) return draw.fail("a depth-stencil state could not be created");
  if (!description.depthOnly && !targets_.depth(description.target, description.sampleCount))
    return draw.fail("a depth-tested pass has no depth attachment");
  return true;
}

gpu::Ref<gpu::DepthState> DrawPreparation::depthStateFor(gpu::Compare compare, bool write) {
  auto& state = depthStates_[{compare, write}];
  if (!state) state = gpu_.device->makeDepthState(compare, write);
  return state;
}

void DrawPreparation::release(std::span<const PreparedPass> passes) {
  playheads_.keep(passes);
  std::erase_if(programs_, [](const auto& known) { return known.first.expired(); });
  readsShadowProjection_ = false;
  sharedGeometries_.clear();
  depthStates_.clear();
}

}  // namespace zadaradud::metal
