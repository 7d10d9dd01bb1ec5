#include "TestLayer.h"

#include <chrono>
#include <map>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/Layer.h"
#include "Utils/Testing.h"

namespace {

std::map<void*, gpu::Ref<gpu::Layer>> layers;

const gpu::Ref<gpu::Screen>& Display() {
  static const auto display = gpu::makeScreen({.id = 1});
  return display;
}

}  // namespace

void* test_layer_new(uint32_t width, uint32_t height) {
  const auto layer = gpu::makeLayer(Display(), width, height, 1);
  return (layers[layer.get()] = layer).get();
}

void test_layer_free(void* layer) {
  layers.erase(layer);
  dispatch::mainQueue().pump();
}

bool test_layer_wait(bool (*holds)(void*), void* context) {
  return dispatch::mainQueue().pumpUntil([&] { return holds(context); }, zadaradud::testing::Patience());
}
