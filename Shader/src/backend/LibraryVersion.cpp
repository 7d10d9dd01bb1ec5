#include "backend/LibraryVersion.h"

#include <glslang/build_info.h>
#include <spirv_cross/spirv_cross_c.h>

#define TEXT(x) #x
#define VERSION(major, minor, patch) TEXT(major) "." TEXT(minor) "." TEXT(patch)

namespace xlat::language {

constinit const std::string_view kLibraryVersion =
    "glslang-" VERSION(GLSLANG_VERSION_MAJOR, GLSLANG_VERSION_MINOR, GLSLANG_VERSION_PATCH) "+" VERSION(
        SPVC_C_API_VERSION_MAJOR, SPVC_C_API_VERSION_MINOR, SPVC_C_API_VERSION_PATCH);

}  // namespace xlat::language
