// Some materials have a stage between the other two that makes several vertices of one point. There is none on the GPU
// here, so it becomes part of the vertex stage: the host draws `max_vertices` vertices per point, each runs the whole
// geometry code, and keeps only what that appends as its own vertex, which an attribute names by its number.
#pragma once

#include <string>
#include <string_view>

#include "base/Result.h"
#include "documents/ShaderRequest.h"

namespace xlat::point_geometry {

struct LoweringError {
  std::string message;
};

// Both texts are past the preprocessor. The result is the text of the combined vertex stage. Any thread.
Result<std::string, LoweringError> lower(std::string_view vertex, std::string_view geometry,
                                         const request::PointGeometry& request);

}  // namespace xlat::point_geometry
