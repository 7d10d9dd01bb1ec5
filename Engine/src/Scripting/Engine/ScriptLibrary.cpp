#include "Scripting/Engine/ScriptLibrary.h"

namespace zadaradud {

const std::string_view kVectorBootstrap =
#include "Vectors.js.inc"
    ;

const std::string_view kScriptLibrary =
#include "Library.js.inc"
    ;

}  // namespace zadaradud
