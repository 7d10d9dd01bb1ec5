// The shader-language library behind one small wrapper: GLSL 450 text to SPIR-V, its checks, and SPIR-V to Metal
// text. Nothing else in the translator includes the library's own headers.
//
// Every function is pure and may run on any thread. The first compile of a process builds the library's tables and
// takes over 100 ms more than the later ones.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "documents/Request.h"

namespace xlat::language {

// One refusal of a GLSL text. Line and column (in bytes) count from 1; 0 means that the library named no place.
struct GlslError {
  std::string message;
  uint32_t line = 0;
  uint32_t column = 0;
  uint32_t length = 0;  // of the word that the message is about
};

// A global variable of the text. A block without a name of its own goes by the name of its type.
struct Declared {
  std::string name;
  bool has_binding = false;
};

struct Compiled {
  std::vector<uint32_t> spirv;    // empty when the text was refused
  std::vector<Declared> globals;  // in the order of the text, which the SPIR-V does not keep
  std::vector<GlslError> errors;  // empty when it was accepted
  bool missing_main = false;      // the text is legal, but defines no `main`; then there is no SPIR-V either
};

// Compiles one stage. The text is parsed as it stands; it must not nest deeper than `backend::depth` allows.
Compiled compile(request::StageKind stage, std::string_view glsl);

// The validator's complaint about a module, or an empty text for a valid one. Beyond the basics a module may use
// per-sample shading, cube-map arrays, clip distances and the draw parameters.
std::string validate(const std::vector<uint32_t>& spirv);

// Where a resource, known by its descriptor set and binding, lies in the Metal argument table of its kind.
struct MetalSlot {
  uint32_t set = 0;
  uint32_t binding = 0;
  uint32_t slot = 0;
};

struct MetalText {
  std::string source;
  std::string entry_point;
  std::string error;         // the writer's text; empty on success
  std::string without_slot;  // a resource that has none in `slots`; empty on success
};

// Writes Metal Shading Language 2.0. Every resource that the module uses must have its slot in `slots`: one that is
// missing is a failure, never an invented slot.
MetalText write_metal(request::StageKind stage, const std::vector<uint32_t>& spirv,
                      const std::vector<MetalSlot>& slots);

}  // namespace xlat::language
