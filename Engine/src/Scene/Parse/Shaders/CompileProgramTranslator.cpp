#include "Scene/Parse/Shaders/CompileProgramTranslator.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <utility>

#include "Fs/VFS.h"
#include "Scene/Parse/Shaders/StoredProgram.h"
#include "Scene/Parse/Shaders/ThreadShaderState.h"
#include "Shader/CompileTranslatorShader.h"
#include "Shader/TranslatorRequestJson.h"
#include "Utils/Log.h"
#include "Utils/Sha1.h"

namespace zadaradud {
namespace {

using ProgramRef = std::shared_ptr<const StoredProgram>;

// Adds the time until it goes to one of the metrics.
class Timed {
 public:
  explicit Timed(double& milliseconds) : milliseconds_(milliseconds) {}
  ~Timed() { milliseconds_ += std::chrono::duration<double, std::milli>(Clock::now() - begin_).count(); }
  Timed(const Timed&) = delete;
  Timed& operator=(const Timed&) = delete;

 private:
  using Clock = std::chrono::steady_clock;
  double& milliseconds_;
  Clock::time_point begin_ = Clock::now();
};

bool HasCache(const fs::VFS* vfs) {
  return vfs && std::ranges::any_of(vfs->mounts(), [](const auto& mount) { return mount.name == "cache"; });
}

const char* FormatName(TextureFormat format) {
  switch (format) {
    case TextureFormat::Rgba8:
      return "rgba8";
    case TextureFormat::Rg8:
      return "rg8";
    case TextureFormat::R8:
      return "r8";
    default:
      return "unknown";
  }
}

shader::TranslatorShaderRequest AssembleRequest(const ProgramSources& sources, bool cached) {
  shader::TranslatorShaderRequest request{.shaderName = std::string(sources.shaderName),
                                          .sceneId = std::string(sources.sceneId),
                                          .cacheEnabled = cached,
                                          .stages = {},
                                          .combos = sources.info.combos,
                                          .textures = {},
                                          .properties = {},
                                          .pointGeometry = sources.info.pointGeometry};
  for (const WPShaderUnit& unit : sources.units) request.stages.push_back({unit.kind, unit.source});
  for (std::uint32_t slot = 0; slot < sources.textures.size(); ++slot) {
    const WPShaderTexInfo& texture = sources.textures[slot];
    request.textures.push_back({.slot = slot,
                                .present = texture.present,
                                .enabled = texture.enabled,
                                .format = FormatName(texture.format),
                                .compo1 = texture.components[0],
                                .compo2 = texture.components[1],
                                .compo3 = texture.components[2],
                                .compo4 = texture.components[3],
                                .videoPlanes = sources.planeSlot == slot,
                                .sampleCount = texture.sampleCount});
  }
  return request;
}

// Where the program is kept from one start to the next.
std::string FileOf(const StoredProgram& program, std::string_view sceneId) {
  return "/cache/" + StoredProgramFolder(sceneId) + "/" + utils::genSha1(program.request + '\n' + program.identity) +
         ".json";
}

// Null when no cache has the program as it would be compiled now.
ProgramRef Restore(const StoredProgram& wanted, const ProgramSources& sources, const TranslatorCompileEnv& env) {
  auto& state = ThreadShaderState::OfThisThread();
  const Timed timed(state.metrics.cache_read_ms);
  const auto holds = [&](const ProgramRef& program) {
    return program && StillHolds(*program, wanted.request, wanted.identity, sources.units.size(), env);
  };
  ProgramRef program = state.Recall(wanted.request);
  if (!holds(program)) {
    program = ReadProgramFile(*env.vfs, FileOf(wanted, sources.sceneId));
    if (!holds(program)) return nullptr;
  }
  ++state.metrics.restored;
  return program;
}

// Fills the answer into the program, and what was read for it. False when there is none.
bool Translate(const shader::TranslatorShaderRequest& request, const TranslatorCompileEnv& env,
               StoredProgram& program) {
  auto& metrics = ThreadShaderState::OfThisThread().metrics;
  const Timed timed(metrics.compile_ms);
  ++metrics.compiled;
  return shader::CompileTranslatorShaderProgram(request, program.output, [&](std::string_view name) {
    return program.includes.insert_or_assign(std::string(name), ReadInclude(env, name)).first->second;
  });
}

void Store(const StoredProgram& program, const std::string& file, const fs::VFS& vfs) {
  const Timed timed(ThreadShaderState::OfThisThread().metrics.cache_write_ms);
  if (!WriteProgramFile(vfs, file, StoredProgramToJson(program)))
    ZLOG_INFO("shader cache entry %s could not be written", file.c_str());
}

void MergeInfo(const WPShaderInfo& found, WPShaderInfo& info) {
  info.combos.insert(found.combos.begin(), found.combos.end());
  for (const auto& [name, uniform] : found.aliases) {
    if (info.aliases.try_emplace(name, uniform).first->second != uniform) continue;
    if (found.radianAliases.contains(name))
      info.radianAliases.insert(name);
    else
      info.radianAliases.erase(name);
  }
  for (const auto& [name, value] : found.defaultUniforms)
    if (!value.empty()) info.defaultUniforms.try_emplace(name, value);
  info.defaultTextures.insert(info.defaultTextures.end(), found.defaultTextures.begin(), found.defaultTextures.end());
}

void MergeResults(const shader::TranslatorShaderOutput& output, const ProgramSources& sources) {
  MergeInfo(output.info, sources.info);
  for (WPShaderUnit& unit : sources.units)
    unit.info = unit.kind == ShaderType::Vertex ? output.vertexInfo : output.fragmentInfo;
}

// Throws a std::exception for sources that can't be written as a request.
ProgramRef RestoreOrTranslate(const ProgramSources& sources, const TranslatorCompileEnv& env) {
  const bool cached = HasCache(env.vfs);
  const shader::TranslatorShaderRequest request = AssembleRequest(sources, cached);
  StoredProgram program{.request = shader::BuildTranslatorShaderRequestJson(request).dump(),
                        .identity = shader::TranslatorShaderCacheIdentity(),
                        .includes = {},
                        .output = {}};
  ProgramRef answer = cached ? Restore(program, sources, env) : nullptr;
  if (!answer) {
    if (!Translate(request, env, program)) return nullptr;
    answer = std::make_shared<const StoredProgram>(std::move(program));
    const auto& output = answer->output;
    if (!cached || output.programKey.empty() || output.stages.size() != sources.units.size()) return answer;
    Store(*answer, FileOf(*answer, sources.sceneId), *env.vfs);
  }
  if (cached) ThreadShaderState::OfThisThread().Remember(answer);
  return answer;
}

}  // namespace

std::shared_ptr<const shader::TranslatorShaderOutput> CompileProgramTranslator(const ProgramSources& sources,
                                                                               const TranslatorCompileEnv& env,
                                                                               std::string& error) {
  if (sources.planeSlot && *sources.planeSlot >= sources.textures.size()) {
    ZLOG_ERROR("shader '%s': no texture slot %u to sample as planes", std::string(sources.shaderName).c_str(),
               *sources.planeSlot);
    error = "the shader cannot sample the video as planes";
    return nullptr;
  }

  ProgramRef program;
  try {
    program = RestoreOrTranslate(sources, env);
    if (!program) error = shader::LastTranslatorShaderError();
  } catch (const std::exception& fault) {
    error = fault.what();
  }
  if (!program) return nullptr;

  if (env.record)
    for (const auto& [include, text] : program->includes) env.record->insert_or_assign(include, text);
  MergeResults(program->output, sources);
  return {program, &program->output};
}

}  // namespace zadaradud
