// What all objects of the Vulkan side have in common.
#pragma once
#include <atomic>
#include <memory>
#include <string>

#include "Platform/Gpu/Resources.h"

namespace gpu {

uint64_t nextObjectId();

template <class Interface>
class Labelled : public Interface {
 public:
  uint64_t id() const override { return id_; }
  void setLabel(std::string_view text) override { label_ = text; }
  std::string_view label() const override { return label_; }

 private:
  const uint64_t id_ = nextObjectId();
  std::string label_;
};

// Something that recorded commands use. Such objects know their device without owning it: VulkanDevice::handOut ties
// the two together for everybody outside, while recorders, which the device owns, keep the object alone.
class Recordable : public std::enable_shared_from_this<Recordable> {
 public:
  virtual ~Recordable() = default;
  std::atomic<uint64_t> keptBy{0};  // the last recording that took a reference
};

}  // namespace gpu
