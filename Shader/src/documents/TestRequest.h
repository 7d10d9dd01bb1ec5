// Requests for tests, made without a document.
#pragma once

#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "documents/ShaderRequest.h"

namespace xlat {

inline request::ValidRequest valid(request::ShaderRequest request) {
  auto result = std::move(request).validate();
  if (!result) throw std::invalid_argument(result.error().text());
  return *std::move(result);
}

inline request::ShaderRequest program_request(std::string vertex, std::string fragment,
                                              std::vector<request::Combo> combos = {}) {
  request::ShaderRequest request;
  request.shader_name = "effects\\test";
  request.stages = {{request::StageKind::Vertex, std::move(vertex)},
                    {request::StageKind::Fragment, std::move(fragment)}};
  request.combos = std::move(combos);
  return request;
}

}  // namespace xlat
