#include "Scene/Uniforms/WPShaderValueUpdater.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using Clock = std::chrono::system_clock;

// Keeps the last answer when the time cannot be told.
double FractionOfDay(Clock::time_point now, double last) {
  const auto second = std::chrono::floor<std::chrono::seconds>(now);
  const std::time_t time = Clock::to_time_t(second);
  std::tm local{};
  if (!localtime_r(&time, &local)) return last;
  const double beyond = std::chrono::duration<double>(now - second).count();
  return std::fmod(beyond + local.tm_hour * 3600.0 + local.tm_min * 60.0 + local.tm_sec, 86400) / 86400;
}

// How far the parallax follows the pointer in one frame, 0 to 1.
double FollowFactor(double delay, double frameTime) {
  if (delay <= 0) return 1;
  return std::clamp((1 - delay / 3) * 10 * frameTime, 0.0, 1.0);
}

}  // namespace

WPShaderValueUpdater::WPShaderValueUpdater(Scene& scene, WallClock wallClock)
    : scene_(scene), wallClock_(std::move(wallClock)), frame_(scene) {}
WPShaderValueUpdater::~WPShaderValueUpdater() = default;

void WPShaderValueUpdater::SetNodeData(SceneNode* node, std::uint32_t pass, const WPShaderValueData& data) {
  records_.SetData(node, pass, data);
}

void WPShaderValueUpdater::SetNodeShadowTargets(SceneNode* node, std::uint32_t pass, std::span<const std::size_t> slots,
                                                bool bind) {
  std::optional<WPShaderValueData>& data = records_.NodeOf(node).At(pass).data;
  if (!data) data.emplace();
  for (const std::size_t slot : slots) {
    std::erase_if(data->textureBindings, [slot](const auto& binding) { return binding.first == slot; });
    if (bind) data->textureBindings.emplace_back(slot, kShadowAtlas);
  }
}

void WPShaderValueUpdater::SetRenderTargetBinding(SceneNode* node, std::uint32_t pass, std::uint64_t slot,
                                                  std::string_view target) {
  UniformRecords::Node* const record = records_.FindNode(node);
  if (!record || !record->Find(pass)) return;
  std::optional<WPShaderValueData>& data = record->At(pass).data;
  if (!data) return;
  for (auto& [boundSlot, name] : data->textureBindings)
    if (boundSlot == slot) name = target;
}

void WPShaderValueUpdater::CopyNodeData(const SceneNode* original, SceneNode* copy) {
  const UniformRecords::Node* const record = records_.FindNode(original);
  if (!record) return;
  for (const UniformRecords::Pass& pass : record->passes)
    if (pass.data) records_.SetData(copy, pass.index, *pass.data);
}

void WPShaderValueUpdater::ForgetNode(const SceneNode* node) {
  if (!node) return;
  records_.Forget(node);
  frame_.puppets.Forget(node);
}

void WPShaderValueUpdater::RegisterPuppetAttachments(WPPuppetLayer puppet, std::vector<PuppetAttachment> attachments) {
  frame_.puppets.Attach(std::move(puppet), std::move(attachments));
}

void WPShaderValueUpdater::RefreshPuppetAttachments(const WPPuppetLayer& puppet) { frame_.puppets.Update(puppet); }
void WPShaderValueUpdater::ForgetPuppetAttachment(const SceneNode* node) { frame_.puppets.Detach(node); }

void WPShaderValueUpdater::RegisterPuppetTextureChannels(WPPuppetLayer puppet, SceneNode* source, SceneNode* painter,
                                                         std::size_t channelCount) {
  frame_.puppets.Paint(std::move(puppet), source, painter, channelCount);
}

void WPShaderValueUpdater::BeginDraw() {
  records_.BeginDraw();
  frame_.lights.BeginDraw();
  frame_.view.BeginDraw();
}

void WPShaderValueUpdater::EndDraw() {
  frame_.lights.EndDraw();
  frame_.view.EndDraw();
}

void WPShaderValueUpdater::FrameEnd() {}

void WPShaderValueUpdater::FrameBegin() {
  if (scene_.runtime) scene_.runtime->audio->BeginAudioFrame();
  if (!scene_.runtime) frame_.puppets.Update();  // otherwise the context says when
  frame_.dayFraction = FractionOfDay(wallClock_(), frame_.dayFraction);
  frame_.lastPointer = std::exchange(frame_.pointer, scene_.surface.InPicture(pointerInput_).Cast<float>());
  frame_.smoothedPointer = SmoothedPointerAfter(scene_.frameTime);
}

Vector2f WPShaderValueUpdater::SmoothedPointerAfter(double step) const {
  constexpr double kNearEnough = 2e-5;  // of the canvas: far less than a pixel, and it would take many frames more
  const double factor = FollowFactor(cameraParallaxDelay, step);
  Vector2f pointer;
  for (int i = 0; i < 2; ++i) {
    const double at = frame_.smoothedPointer[i], target = std::clamp(pointerInput_[i], 0.0f, 1.0f);
    const bool arrives = factor > 0 && std::abs(target - at) < kNearEnough;
    pointer[i] = static_cast<float>(arrives ? target : at + (target - at) * factor);
  }
  return pointer;
}

bool WPShaderValueUpdater::PointerUnderWay() const {
  if (frame_.pointer != frame_.lastPointer || frame_.buttons != frame_.lastButtons) return true;
  return FollowsPointer() && SmoothedPointerAfter(scene_.frameTime) != frame_.smoothedPointer;
}

void WPShaderValueUpdater::UpdateAttachmentsAfterPose() { frame_.puppets.Update(); }

void WPShaderValueUpdater::MouseInput(double x, double y) {
  pointerInput_ = {static_cast<float>(x), static_cast<float>(y)};
}

void WPShaderValueUpdater::MouseButtonsInput(std::uint32_t mask) {
  frame_.lastButtons = std::exchange(frame_.buttons, mask);
}

void WPShaderValueUpdater::SetTexelSize(float width, float height) {
  const auto isSize = [](float v) { return v > 0 && std::isfinite(v); };
  if (isSize(width) && isSize(height)) frame_.texelSize = {width, height};
}

void WPShaderValueUpdater::SetScreenSize(std::int32_t width, std::int32_t height) {
  if (width >= 1 && height >= 1) frame_.screenSize = {width, height};
}

void WPShaderValueUpdater::SetUserMouseParallax(bool on) { userMouseParallax_ = on; }

}  // namespace zadaradud
