// Describes a translated stage: its resources, its block layouts, its vertex inputs and what is proved about it.
#pragma once

#include <cstdint>
#include <string>

#include "backend/Module.h"
#include "backend/MslBackend.h"
#include "base/Error.h"
#include "base/Result.h"
#include "documents/Reflection.h"
#include "documents/Request.h"
#include "reflect/InputNames.h"

namespace xlat::reflect {

// The pipeline's view of a reflector.
class StageReflector {
 public:
  virtual ~StageReflector() = default;
  virtual Result<reflection::Reflection, error::ShaderError> reflect(request::StageKind kind,
                                                                     const backend::StageTranslation& stage,
                                                                     const InputNames& names) const = 0;
};

class ModuleReflector : public StageReflector {
 public:
  Result<reflection::Reflection, error::ShaderError> reflect(request::StageKind kind,
                                                             const backend::StageTranslation& stage,
                                                             const InputNames& names) const override;
};

Result<reflection::Reflection, reflection::ReflectionError> reflect_module(request::StageKind kind,
                                                                           const moduleir::Module& module,
                                                                           const InputNames& names);

// The same for a module that nobody has checked yet.
Result<reflection::Reflection, reflection::ReflectionError> reflect_untranslated(request::StageKind kind,
                                                                                 const moduleir::Module& module,
                                                                                 const InputNames& names);

// A type as messages name it, such as "floatvec3" or "array of floatmat4x4".
std::string describe(const moduleir::Module& module, moduleir::Id type);

// The numbers in one element of the type, looking through arrays; 0 for a structure.
std::uint32_t element_count(const moduleir::Module& module, moduleir::Id type);

}  // namespace xlat::reflect
