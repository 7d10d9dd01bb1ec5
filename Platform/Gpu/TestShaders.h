// What the tests and measurements of the GPU layer draw with.
#pragma once
#include <cstdint>
#include <cstring>
#include <stdexcept>

#include "Colour.frag.h"
#include "Depth.frag.h"
#include "FullScreen.vert.h"
#include "Mesh.vert.h"
#include "Platform/Gpu/Gpu.h"
#include "Quad.vert.h"
#include "Sample.frag.h"
#include "Swap.comp.h"
#include "Texel.frag.h"
#include "Volume.frag.h"

namespace gpu {

template <class T>
T& mustHave(T& object, const char* what) {
  if (!object) throw std::runtime_error(what);
  return object;
}

template <size_t N>
std::vector<uint32_t> code(const uint32_t (&words)[N]) {
  return {words, words + N};
}

inline Ref<Library> testLibrary(Device& device) {
  std::string error;
  auto library = device.makeLibrary({.text = "tests",
                                     .entries = {{"fullScreen", Stage::Vertex, code(FullScreen_vert)},
                                                 {"quad", Stage::Vertex, code(Quad_vert)},
                                                 {"mesh", Stage::Vertex, code(Mesh_vert)},
                                                 {"colour", Stage::Fragment, code(Colour_frag)},
                                                 {"texel", Stage::Fragment, code(Texel_frag)},
                                                 {"sample", Stage::Fragment, code(Sample_frag)},
                                                 {"depth", Stage::Fragment, code(Depth_frag)},
                                                 {"volume", Stage::Fragment, code(Volume_frag)},
                                                 {"swap", Stage::Compute, code(Swap_comp)}}},
                                    error);
  return mustHave(library, error.c_str());
}

inline Ref<RenderPipeline> testPipeline(Device& device, const char* vertex, const char* fragment, Format color,
                                        RenderPipelineDesc desc = {}) {
  const auto library = testLibrary(device);
  desc.vertex = library->function(vertex);
  desc.fragment = library->function(fragment);
  desc.color = color;
  std::string error;
  auto pipeline = device.makePipeline(desc, error);
  return mustHave(pipeline, error.c_str());
}

// A quad from (left, top) to (right, bottom) in clip space that shows a whole texture.
inline std::array<float, 16> quadCorners(float left, float top, float right, float bottom) {
  return {left, bottom, 0, 1, left, top, 0, 0, right, bottom, 1, 1, right, top, 1, 0};
}

template <class T>
Bytes bytesOf(const T& values) {
  return std::as_bytes(std::span(values));
}

}  // namespace gpu
