// The constants of a material ("constantshadervalues"), which the program knows under names of its own.
#pragma once

#include <string>
#include <vector>

#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/SceneMaterial.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

struct ResolvedConstant {
  std::string constant;  // its name in the record
  std::string uniform;
  const wpscene::WPConstantShaderValue* value = nullptr;  // the record's
};

// The constants that the program knows, by name. The others' names go to `missing`, but for those that stand for a pair
// of constants, such as "size" for "sizeStart" and "sizeEnd".
std::vector<ResolvedConstant> ResolveConstantUniforms(const wpscene::WPMaterial& record, const WPShaderInfo& info,
                                                      std::vector<std::string>* missing = nullptr);

enum class MaterialConstantWrite : int {
  Replace = 0,
  Overlay = 1,  // a constant with fewer components leaves the others as they are
};

// Writes the numbers that the record gives. Constants without numbers are left to RegisterDrivenMaterialConstants. With
// collectMissing the log tells of those that the program doesn't know.
void LoadStaticMaterialConstants(SceneMaterial& material, const wpscene::WPMaterial& record, const WPShaderInfo& info,
                                 bool collectMissing, MaterialConstantWrite mode);
// The same for a material that is being loaded: it replaces what is there, and tells what is missing.
void LoadMaterialConstantShaderValues(SceneMaterial& material, const wpscene::WPMaterial& record,
                                      const WPShaderInfo& info);

}  // namespace zadaradud
