// The settings that a host may change by name, and the kind of value that each one takes.
#pragma once

#include <string>
#include <string_view>

namespace zadaradud::api {

enum class PropertyKind { Boolean = 1, Integer = 2, Float = 3, String = 4, Object = 5 };

// Why a value of this kind cannot be written to the setting; empty when it can. Names that are not known pass: they
// change nothing.
std::string PropertyWriteFault(std::string_view name, PropertyKind kind);

}  // namespace zadaradud::api
