// Bytes as text that any document can hold.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud::utils {

std::string toBase64(std::span<const std::byte> bytes);

// Nothing for a text of another form.
std::optional<std::vector<std::byte>> fromBase64(std::string_view text);

}  // namespace zadaradud::utils
