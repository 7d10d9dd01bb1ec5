#include "Scene/Parse/Materials/MaterialConstants.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "Utils/Log.h"

namespace zadaradud {
namespace {

void Write(std::span<const float> numbers, MaterialConstantWrite mode, ShaderValue& value) {
  if (mode == MaterialConstantWrite::Overlay && numbers.size() < value.size())
    std::ranges::copy(numbers, value.data());
  else
    value.Assign(numbers);
}

}  // namespace

std::vector<ResolvedConstant> ResolveConstantUniforms(const wpscene::WPMaterial& record, const WPShaderInfo& info,
                                                      std::vector<std::string>* missing) {
  std::vector<ResolvedConstant> resolved;
  const auto known = [&](const std::string& name) {
    return info.aliases.contains(name) && record.constantshadervalues.contains(name);
  };
  for (const auto& [name, value] : record.constantshadervalues) {
    if (const auto alias = info.aliases.find(name); alias != info.aliases.end())
      resolved.push_back({name, alias->second, &value});
    else if (missing && !(known(name + "Start") && known(name + "End")))
      missing->push_back(name);
  }
  std::ranges::sort(resolved, {}, &ResolvedConstant::constant);
  if (missing) std::ranges::sort(*missing);
  return resolved;
}

void LoadStaticMaterialConstants(SceneMaterial& material, const wpscene::WPMaterial& record, const WPShaderInfo& info,
                                 bool collectMissing, MaterialConstantWrite mode) {
  std::vector<std::string> missing;
  const auto resolved = ResolveConstantUniforms(record, info, collectMissing ? &missing : nullptr);
  for (const std::string& name : missing) ZLOG_ERROR("ShaderValue: %s not found in glsl", name.c_str());
  for (const ResolvedConstant& constant : resolved)
    if (!constant.value->value.empty()) Write(constant.value->value, mode, material.constants[constant.uniform]);
}

void LoadMaterialConstantShaderValues(SceneMaterial& material, const wpscene::WPMaterial& record,
                                      const WPShaderInfo& info) {
  LoadStaticMaterialConstants(material, record, info, true, MaterialConstantWrite::Replace);
}

}  // namespace zadaradud
