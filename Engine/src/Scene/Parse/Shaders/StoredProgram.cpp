#include "Scene/Parse/Shaders/StoredProgram.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <exception>
#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <span>
#include <stdexcept>
#include <utility>
#include <vector>

#include "Fs/VFS.h"
#include "Scene/Parse/Shaders/SealedDocument.h"
#include "Shader/TranslatorDocuments.h"
#include "Utils/Base64.h"
#include "Utils/Json.h"

namespace zadaradud {
namespace {

using nlohmann::json;

constexpr std::int64_t kMaxFileSize = 16 << 20;

std::string Compact(const json& document) { return document.dump(-1, ' ', false, json::error_handler_t::replace); }

// Takes the text out of a document that is not needed any more.
std::string Taken(json& text) { return std::move(text.get_ref<std::string&>()); }

std::string MetalStageToJson(const shader::TranslatorShaderMetalStage& stage) {
  constexpr const char* kSlotKinds[] = {"buffer", "texture", "sampler"};
  json bindings = json::array();
  for (const auto& [name, set, binding, slotKind, slot] : stage.bindings)
    bindings.push_back({{"name", name},
                        {"set", set},
                        {"binding", binding},
                        {"slot_kind", kSlotKinds[slotKind < 3 ? slotKind : 0]},
                        {"slot", slot}});
  return Compact({{"entry_point", stage.entryPoint},
                  {"language_version", stage.languageVersion},
                  {"bindings", std::move(bindings)},
                  {"conventions",
                   {{"clip_space_y_flipped", stage.clipSpaceYFlipped},
                    {"clip_space_depth_remapped", stage.clipSpaceDepthRemapped},
                    {"texture_origin_flipped", stage.textureOriginFlipped}}}});
}

std::vector<std::uint32_t> WordsFromBase64(std::string_view text) {
  const auto bytes = utils::fromBase64(text);
  if (!bytes || bytes->empty() || bytes->size() % sizeof(std::uint32_t) != 0)
    throw std::runtime_error("a stage without code");
  std::vector<std::uint32_t> words(bytes->size() / sizeof(std::uint32_t));
  std::memcpy(words.data(), bytes->data(), bytes->size());
  return words;
}

shader::TranslatorShaderMetalStage MetalStageFromJson(json& entry) {
  const auto kind = entry.at("kind").get<std::int32_t>();
  if (kind != static_cast<int>(ShaderType::Vertex) && kind != static_cast<int>(ShaderType::Fragment))
    throw std::runtime_error("a stage of unknown kind");
  shader::TranslatorShaderMetalStage stage;
  shader::ApplyTranslatorShaderMetalStageJson(Taken(entry.at("metal")), Taken(entry.at("source")),
                                              static_cast<ShaderType>(kind), stage);
  if (stage.source.empty()) throw std::runtime_error("a stage without source");
  stage.spirv = WordsFromBase64(entry.at("spirv").get_ref<const std::string&>());
  return stage;
}

json InfoToJson(const WPPreprocessorInfo& info) {
  return {{"input", info.input}, {"output", info.output}, {"active", info.active}};
}

WPPreprocessorInfo InfoFromJson(const json& info) {
  return {info.at("input").get<ShaderTextMap>(), info.at("output").get<ShaderTextMap>(),
          info.at("active").get<std::set<std::uint32_t>>()};
}

StoredProgram ProgramFromJson(json& entry) {
  StoredProgram program{
      .request = Taken(entry.at("request")), .identity = Taken(entry.at("identity")), .includes = {}, .output = {}};
  for (json& include : entry.at("includes")) {
    const auto text = include.find("text");
    program.includes[Taken(include.at("path"))] =
        text == include.end() ? std::nullopt : std::optional<std::string>(Taken(*text));
  }
  shader::TranslatorShaderOutput& output = program.output;
  for (json& stage : entry.at("stages")) output.stages.push_back(MetalStageFromJson(stage));
  output.metadata = Taken(entry.at("metadata"));
  output.reflection = Taken(entry.at("reflection"));
  output.programKey = Taken(entry.at("program_key"));
  shader::ApplyTranslatorShaderMetadataJson(output.metadata, output);
  shader::ApplyTranslatorShaderReflectionJson(output.reflection, output);
  output.vertexInfo = InfoFromJson(entry.at("vertex_info"));
  output.fragmentInfo = InfoFromJson(entry.at("fragment_info"));
  return program;
}

bool WriteWhole(const fs::VFS& vfs, const std::string& path, std::string_view text) {
  const auto file = vfs.OpenW(path);
  return file && (text.empty() || file->Write(text.data(), text.size()));
}

}  // namespace

std::string StoredProgramFolder(std::string_view sceneId) { return std::string(sceneId) + "/programs01"; }

bool StillHolds(const StoredProgram& program, std::string_view request, std::string_view identity,
                std::size_t unitCount, const TranslatorCompileEnv& env) {
  return program.request == request && program.identity == identity && program.output.stages.size() == unitCount &&
         std::ranges::all_of(program.includes,
                             [&](const auto& include) { return ReadInclude(env, include.first) == include.second; });
}

std::string StoredProgramToJson(const StoredProgram& program) {
  const shader::TranslatorShaderOutput& output = program.output;
  json includes = json::array(), stages = json::array();
  for (const auto& [path, text] : program.includes) {
    includes.push_back({{"path", path}});
    if (text) includes.back()["text"] = *text;
  }
  for (const auto& stage : output.stages)
    stages.push_back({{"kind", static_cast<int>(stage.kind)},
                      {"source", stage.source},
                      {"metal", MetalStageToJson(stage)},
                      {"spirv", utils::toBase64(std::as_bytes(std::span(stage.spirv)))}});
  return Sealed(Compact({{"request", program.request},
                         {"identity", program.identity},
                         {"includes", std::move(includes)},
                         {"stages", std::move(stages)},
                         {"metadata", output.metadata},
                         {"reflection", output.reflection},
                         {"program_key", output.programKey},
                         {"vertex_info", InfoToJson(output.vertexInfo)},
                         {"fragment_info", InfoToJson(output.fragmentInfo)}}));
}

bool WriteProgramFile(const fs::VFS& vfs, const std::string& path, std::string_view text) {
  static std::atomic<std::uint64_t> written = 0;
  const std::string temporary = path + ".tmp-" + std::to_string(getpid()) + "-" + std::to_string(written++);
  const bool isWhole = WriteWhole(vfs, temporary, text);
  // One that a full disk cut short takes the program's place as well: nobody reads it, and no remains pile up.
  const bool isInPlace = vfs.Rename(temporary, path);
  return (isWhole && isInPlace) || WriteWhole(vfs, path, text);
}

std::shared_ptr<const StoredProgram> ReadProgramFile(const fs::VFS& vfs, const std::string& path) {
  const auto file = vfs.Locate(path) ? vfs.Open(path) : nullptr;
  if (!file || file->Size() < 1 || file->Size() > kMaxFileSize) return nullptr;
  const std::string text = file->ReadAllStr();
  json entry;
  if (!IsIntact(text) || !ParseJsonStrictly(text, entry).empty()) return nullptr;
  try {
    return std::make_shared<const StoredProgram>(ProgramFromJson(entry));
  } catch (const std::exception&) {
    return nullptr;
  }
}

}  // namespace zadaradud
