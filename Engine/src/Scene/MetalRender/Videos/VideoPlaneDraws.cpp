#include "Scene/MetalRender/Videos/VideoPlaneDraws.h"

#include <algorithm>
#include <mutex>
#include <system_error>
#include <utility>
#include <vector>

#include "Scene/MetalRender/Draws/MetalProgramCache.h"
#include "Scene/MetalRender/Passes/PassEncoder.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraw.h"
#include "Scene/Scene.h"
#include "Scene/SceneLight.h"
#include "Utils/Log.h"

namespace zadaradud::metal {
namespace {

using Variant = std::shared_ptr<const SceneMetalVideoPlaneVariant>;

bool MayGetAVariant(const PreparedPass& pass) {
  return pass.videoPlaneState == VideoPlaneState::None && pass.program && pass.program->variantInputs;
}

std::pair<SceneMetalVariantState, Variant> VariantOf(const SceneMetalProgram& program) {
  const std::lock_guard lock(program.variantMutex);
  return {program.variantState, program.variant};
}

bool IsUsable(const Variant& variant) {
  return variant && variant->error.empty() && !variant->stages.empty() && !variant->reflection.empty();
}

// All that the building thread needs, as copies.
struct PipelineOrder {
  gpu::Ref<gpu::Device> device;
  Variant variant;
  gpu::Ref<const gpu::VertexDesc> vertices;
  std::vector<MetalPipelineKey> keys;
  std::string archiveFolder;
};

// Empty when any of them fails.
VideoPlaneDraw::Pipelines Build(const PipelineOrder& order, std::string& error) {
  VideoPlaneDraw::Pipelines pipelines;
  for (const MetalPipelineKey& key : order.keys) {
    pipelines[key.sampleCount] = MetalProgramCache::shared().pipelineFor(*order.device, key, order.variant->stages,
                                                                         order.vertices, order.archiveFolder, error);
    if (!pipelines[key.sampleCount]) return {};
  }
  return pipelines;
}

}  // namespace

struct VideoPlaneDraws::VariantPipelineMailbox {
  struct Entry {
    std::size_t row = 0;
    Variant variant;
    VideoPlaneDraw::Pipelines pipelines;
    std::string error;
  };

  void put(Entry entry) {
    const std::lock_guard lock(mutex);
    entries.push_back(std::move(entry));
  }
  std::vector<Entry> takeAll() {
    const std::lock_guard lock(mutex);
    return std::exchange(entries, {});
  }

  std::mutex mutex;
  std::vector<Entry> entries;
};

void VideoPlaneDraws::pumpVideoPlaneVariants(const Scene& scene, bool sampling) {
  if (videos_.empty()) return;
  const bool installed = mailbox_ && collectPipelines(scene);
  for (std::size_t row = 0; sampling && row < graph_.prepared.size(); ++row) {
    if (MayGetAVariant(graph_.prepared[row])) graph_.prepared[row].videoPlaneState = requestPipelines(row);
  }
  if (installed || demandedWithSampling_ != sampling) updateVideoDemand(scene, sampling);
  tellWhichAreRead();
}

VideoPlaneState VideoPlaneDraws::requestPipelines(std::size_t row) {
  const ScenePassDescription& description = graph_.passes[row];
  const PreparedPass& pass = graph_.prepared[row];
  const auto [state, variant] = VariantOf(*pass.program);
  if (state == SceneMetalVariantState::Idle || state == SceneMetalVariantState::Queued) return VideoPlaneState::None;
  const auto& target = targets_.texture(description.target);
  if (!IsUsable(variant) || variant->planeSlot >= description.textures.size() ||
      !videos_.owns(description.textures[variant->planeSlot]) || !target || !pass.vertices)
    return VideoPlaneState::Unavailable;

  PipelineOrder order{gpu_.device, variant, pass.vertices, {}, draws_.pipelineArchive()};
  for (const auto& [samples, pipeline] : pass.pipelinesBySampleCount) {
    order.keys.push_back(
        PipelineKeyOf(description, target->desc().format, ProgramContentId(variant->stages), *pass.vertices));
    order.keys.back().sampleCount = samples;
  }
  try {
    if (!queue_) queue_.emplace("tev.metal.optional-variant", dispatch::Priority::Low);
  } catch (const std::system_error&) {
    return VideoPlaneState::Unavailable;
  }
  if (!mailbox_) mailbox_ = std::make_shared<VariantPipelineMailbox>();
  queue_->post([order = std::move(order), row, address = std::weak_ptr(mailbox_)] {
    if (address.expired()) return;
    VariantPipelineMailbox::Entry entry{row, order.variant};
    entry.pipelines = Build(order, entry.error);
    if (const auto mailbox = address.lock()) mailbox->put(std::move(entry));
  });
  return VideoPlaneState::Requested;
}

// True when a draw was installed.
bool VideoPlaneDraws::collectPipelines(const Scene& scene) {
  bool installed = false;
  for (auto& [row, variant, pipelines, error] : mailbox_->takeAll()) {
    PreparedPass& pass = graph_.prepared[row];
    pass.videoPlaneState = VideoPlaneState::Unavailable;
    if (pipelines.empty()) {
      ZLOG_INFO("metal video plane variant pipeline not built: %s", error.c_str());
      continue;
    }
    auto draw = std::make_shared<VideoPlaneDraw>(VideoPlaneDraw{variant->planeSlot, std::move(pipelines)});
    if (const std::string refusal = fill(*draw, scene, graph_.passes[row], *variant); !refusal.empty()) {
      ZLOG_INFO("metal video plane variant unused for pass %zu: %s", row, refusal.c_str());
      continue;
    }
    pass.videoPlane = std::move(draw);
    pass.videoPlaneState = VideoPlaneState::Installed;
    installed = true;
  }
  return installed;
}

// Answers why the variant is of no use, or nothing.
std::string VideoPlaneDraws::fill(VideoPlaneDraw& draw, const Scene& scene, const ScenePassDescription& description,
                                  const SceneMetalVideoPlaneVariant& variant) {
  if (std::string error;
      !ParseMetalShaderReflection(variant.reflection, draw.reflection, &error) ||
      !BuildMetalResourcePlan(variant.stages, draw.reflection, description.textures.size(), draw.resources, error))
    return error;
  if (draw.resources.videoPlaneSlot != draw.slot)
    return "the variant declares no chroma plane for the slot it was built for";
  const StageIndices& luma = draw.resources.slots[draw.slot].texture;
  if (luma.vertex < 0 && luma.fragment < 0) return "the variant does not bind the luma plane";

  const std::pair<std::string*, const char*> uniforms[] = {{&draw.rangeUniformName, "_we_VideoRange"},
                                                           {&draw.matrixUniformName, "_we_VideoMatrix"},
                                                           {&draw.uvTransformUniformName, "_we_VideoUvTransform"},
                                                           {&draw.uvOffsetUniformName, "_we_VideoUvOffset"}};
  for (const auto& [name, stem] : uniforms) {
    *name = stem + std::to_string(draw.slot);
    if (!draw.reflection.member(*name))
      return "the variant carries incomplete colour or display constants for the plane it samples";
  }

  const SceneTexture* const texture = Find(scene.textures, description.textures[draw.slot]);
  draw.chromaSampler = textures_.chromaSamplerFor(texture ? texture->sample : TextureSample{});
  if (!draw.chromaSampler) return "a chroma sampler could not be created";
  for (auto& buffer : draw.uniformBuffers) {
    buffer = gpu_.device->makeBuffer(draw.reflection.uniformBlocks.front().size);
    if (!buffer) return "the variant's uniform storage could not be created";
  }
  return "";
}

void VideoPlaneDraws::updateVideoDemand(const Scene& scene, bool sampling) {
  demandedWithSampling_ = sampling;
  readers_.clear();
  MetalVideoTextures::Demands demands;
  const auto read = [&](const std::string& name, std::size_t row) -> VideoConsumerDemand& {
    readers_[name].push_back(row);
    return demands.try_emplace(name, VideoConsumerDemand{false, false}).first->second;
  };
  for (std::size_t row = 0; row < graph_.passes.size(); ++row) {
    if (graph_.passes[row].kind != MetalPassKind::Draw) continue;
    const std::vector<std::string>& names = graph_.passes[row].textures;
    const VideoPlaneDraw* const draw = sampling ? graph_.prepared[row].videoPlane.get() : nullptr;
    for (std::size_t slot = 0; slot < names.size(); ++slot) {
      if (!videos_.owns(names[slot])) continue;
      VideoConsumerDemand& demand = read(names[slot], row);
      (draw && draw->slot == slot ? demand.planes : demand.converted) = true;
    }
    if (graph_.passes[row].lightCookieSlots == 0) continue;
    for (const auto& light : scene.lights)
      if (videos_.owns(light->cookie)) {
        VideoConsumerDemand& demand = read(light->cookie, row);
        demand.converted = demand.thrown = true;
      }
  }
  videos_.setDemand(std::move(demands));
}

// A pass whose picture was kept so far is among the readers: the video's next picture is what makes it draw again.
void VideoPlaneDraws::tellWhichAreRead() {
  for (const auto& [video, passes] : readers_)
    videos_.setRead(video, std::ranges::any_of(passes, [this](std::size_t row) { return PassDraws(graph_, row); }));
}

void VideoPlaneDraws::selectVideoPlaneDraws(bool sampling, std::size_t frameSlot) {
  for (std::size_t row = 0; mailbox_ && row < graph_.prepared.size(); ++row) {
    PreparedPass& pass = graph_.prepared[row];
    if (!pass.videoPlane) continue;
    VideoPlaneDraw& draw = *pass.videoPlane;
    const ScenePassDescription& description = graph_.passes[row];
    const bool usable = sampling && draw.pipelinesBySampleCount.contains(description.sampleCount);
    draw.planes = usable ? videos_.planes(description.textures[draw.slot]) : nullptr;
    draw.uniforms = draw.uniformBuffers[frameSlot]->contents();
    pass.drawsVideoPlanes = draw.planes != nullptr;
  }
}

VideoImportPath VideoPlaneDraws::framePathReport(bool sampling) const {
  const auto isOnItsWay = [](const PreparedPass& pass) {
    if (!MayGetAVariant(pass)) return pass.videoPlaneState == VideoPlaneState::Requested;
    const SceneMetalVariantState state = VariantOf(*pass.program).first;
    return state == SceneMetalVariantState::Queued || state == SceneMetalVariantState::Ready;
  };
  const VideoImportPath path = videos_.path();
  const bool coming =
      sampling && path == VideoImportPath::Converted && std::ranges::any_of(graph_.prepared, isOnItsWay);
  return coming ? VideoImportPath::PlanesComing : path;
}

void VideoPlaneDraws::release() {
  mailbox_.reset();
  demandedWithSampling_.reset();
  readers_.clear();
}

}  // namespace zadaradud::metal
