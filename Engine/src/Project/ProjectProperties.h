// The user properties of a wallpaper: its own values, and the choices that the user made over them.
#pragma once

#include <string>
#include <string_view>

#include "Project/RuntimeScalarValue.h"

namespace zadaradud {

// Both replace the output as a whole, or leave it as it was and return false: that is logged, and told in `error`
// when given.

// From "general.properties" of a project file, which may be missing.
bool ParseProjectProperties(const std::string& path, PropertyMap* output, std::string* error = nullptr);

// From a JSON object that maps names to values.
bool ParseFlatProjectPropertyOverrideJson(std::string_view document, PropertyMap* output, std::string* error = nullptr);

// The base, with every entry of the overrides in place of its own.
PropertyMap MergeProjectProperties(const PropertyMap& base, const PropertyMap& overrides);

}  // namespace zadaradud
