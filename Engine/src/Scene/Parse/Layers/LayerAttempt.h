#pragma once

#include <memory>
#include <string>
#include <utility>

#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"

namespace zadaradud {

// Takes back what the run-time build of one layer registered, unless it is kept.
class LayerAttempt {
 public:
  LayerAttempt(ParseContext& ctx, const std::string& name)
      : ctx_(ctx), name_(name), before_(ctx.scene->runtime->registration->CaptureNodeRegistration(name)) {}
  LayerAttempt(const LayerAttempt&) = delete;
  LayerAttempt& operator=(const LayerAttempt&) = delete;

  ~LayerAttempt() {
    if (kept_ || ctx_.layers.empty()) return;
    const std::shared_ptr<SceneNode>& node = ctx_.layers.back().node;
    ctx_.scene->runtime->registration->RollbackNodeRegistration(name_, node.get(), std::move(before_));
    ctx_.scene->runtime->runtimeLayers->RetireLayer(node);
  }
  void Keep() { kept_ = true; }

 private:
  ParseContext& ctx_;
  const std::string& name_;
  std::shared_ptr<const LayerRegistrationMemo> before_;
  bool kept_ = false;
};

}  // namespace zadaradud
