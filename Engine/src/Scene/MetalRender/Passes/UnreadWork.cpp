#include "Scene/MetalRender/Passes/UnreadWork.h"

#include <algorithm>
#include <numeric>

namespace zadaradud::metal {
namespace {

using Sequence = std::vector<std::size_t>;
using Readers = std::optional<std::vector<std::size_t>>;

// Empty when the order does not fit the list.
Sequence runningSequence(std::size_t count, std::span<const std::size_t> order) {
  if (order.empty()) {
    Sequence all(count);
    std::iota(all.begin(), all.end(), 0);
    return all;
  }
  if (order.size() != count) return {};
  Sequence known(order.begin(), order.end());
  std::erase_if(known, [&](std::size_t pass) { return pass >= count; });
  return known;
}

bool samples(const ScenePassDescription& pass, const std::string& name) {
  return std::find(pass.textures.begin(), pass.textures.end(), name) != pass.textures.end();
}

enum class Use { None, Shown, Copied };

// What a pass does with the content that an image had before it.
Use useOfContent(const ScenePassDescription& pass, const std::string& name) {
  if (!pass.enabled) return Use::None;
  if (pass.kind == MetalPassKind::Copy) return pass.source == name ? Use::Copied : Use::None;
  if (pass.kind != MetalPassKind::Draw) return Use::None;
  const bool drawsOver = pass.target == name && pass.loadAction != gpu::Load::Clear;
  return drawsOver || samples(pass, name) ? Use::Shown : Use::None;
}

// The passes between this clear and the next one of the same target, in this frame or at the start of the next.
template <class ClearsTarget>
Readers readersOfClear(std::span<const ScenePassDescription> passes, const Sequence& sequence, std::size_t position,
                       const ClearsTarget& clearsTarget) {
  const std::string& target = passes[sequence[position]].target;
  const auto clearsAgain = [&](std::size_t pass) { return passes[pass].target == target && clearsTarget(pass); };

  std::vector<std::size_t> readers;
  for (std::size_t i = position + 1; i < sequence.size(); ++i) {
    const std::size_t pass = sequence[i];
    if (clearsAgain(pass)) return readers;
    const Use use = useOfContent(passes[pass], target);
    if (use == Use::Copied) return std::nullopt;
    if (use == Use::Shown) readers.push_back(pass);
  }
  for (std::size_t i = 0; i < position; ++i) {
    const std::size_t pass = sequence[i];
    if (clearsAgain(pass)) return readers;
    if (useOfContent(passes[pass], target) != Use::None) return std::nullopt;
  }
  return readers;
}

Readers readersOfCopy(std::span<const ScenePassDescription> passes, const Sequence& sequence, std::size_t position) {
  const std::string& target = passes[sequence[position]].target;
  std::vector<std::size_t> readers;
  for (std::size_t i = 0; i < sequence.size(); ++i) {
    const ScenePassDescription& pass = passes[sequence[i]];
    if (i == position || !pass.enabled) continue;
    const bool copiedOn = pass.kind == MetalPassKind::Copy && pass.source == target;
    if (pass.target == target || copiedOn) return std::nullopt;
    if (!samples(pass, target)) continue;
    const bool readsLastFrame = i < position;
    if (readsLastFrame || pass.kind != MetalPassKind::Draw) return std::nullopt;
    readers.push_back(sequence[i]);
  }
  if (readers.empty()) return std::nullopt;
  return readers;
}

}  // namespace

PassReaders PlanUnreadClears(std::span<const ScenePassDescription> passes, std::span<const std::size_t> order,
                             const PassTest& acceptClear, const PassTest& drawActsAsClear) {
  const auto clearsTarget = [&](std::size_t number) {
    const ScenePassDescription& pass = passes[number];
    if (!pass.enabled || pass.loadAction != gpu::Load::Clear || pass.conditional || pass.depthOnly) return false;
    return pass.kind == MetalPassKind::Clear || (pass.kind == MetalPassKind::Draw && drawActsAsClear(number));
  };

  PassReaders plan(passes.size());
  const Sequence sequence = runningSequence(passes.size(), order);
  for (std::size_t position = 0; position < sequence.size(); ++position) {
    const std::size_t pass = sequence[position];
    if (passes[pass].target.empty() || !clearsTarget(pass) || !acceptClear(pass)) continue;
    plan[pass] = readersOfClear(passes, sequence, position, clearsTarget);
  }
  return plan;
}

PassReaders PlanUnreadCopies(std::span<const ScenePassDescription> passes, std::span<const std::size_t> order,
                             const PassTest& acceptCopy) {
  PassReaders plan(passes.size());
  const Sequence sequence = runningSequence(passes.size(), order);
  for (std::size_t position = 0; position < sequence.size(); ++position) {
    const std::size_t number = sequence[position];
    const ScenePassDescription& pass = passes[number];
    if (!pass.enabled || pass.kind != MetalPassKind::Copy || pass.target.empty() || !acceptCopy(number)) continue;
    plan[number] = readersOfCopy(passes, sequence, position);
  }
  return plan;
}

}  // namespace zadaradud::metal
