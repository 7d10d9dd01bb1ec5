#include "Platform/Dispatch/Utf8.h"

#include <nlohmann/json.hpp>

namespace dispatch {

std::string asUtf8(std::string_view bytes) {
  using nlohmann::json;
  return json::parse(json(bytes).dump(-1, ' ', false, json::error_handler_t::replace));
}

}  // namespace dispatch
