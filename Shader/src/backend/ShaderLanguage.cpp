#include "backend/ShaderLanguage.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <mutex>
#include <optional>
#include <spirv-tools/libspirv.hpp>
#include <spirv_cross/spirv_msl.hpp>

#include "backend/Hazards.h"
#include "backend/Words.h"
#include "source/Characters.h"

namespace xlat::language {
namespace {

using backend::words_of;
using characters::begins_name;
using characters::continues_name;

EShLanguage language_of(request::StageKind stage) {
  return stage == request::StageKind::Vertex ? EShLangVertex : EShLangFragment;
}

std::string_view line_of(std::string_view text, uint32_t line) {
  size_t start = 0;
  for (uint32_t i = 1; i < line; ++i) {
    const size_t end = text.find('\n', start);
    if (end == std::string_view::npos) return {};
    start = end + 1;
  }
  return text.substr(start, text.find('\n', start) - start);
}

// The library names a line and quotes the token that it stumbled over. The error is where that token stands in the
// line, else where the line's text begins.
void place_in_line(GlslError& error, std::string_view line) {
  const size_t first = line.find_first_not_of(" \t");
  error.column = first == line.npos ? 1 : static_cast<uint32_t>(first) + 1;
  const std::string_view message = error.message;
  const size_t close = message.starts_with('\'') ? message.find('\'', 1) : message.npos;
  if (close == message.npos || close == 1) return;
  const std::string_view token = message.substr(1, close - 1);
  for (size_t at = line.find(token); at != line.npos; at = line.find(token, at + 1)) {
    const size_t end = at + token.size();
    const bool starts = at == 0 || !continues_name(line[at - 1]) || !continues_name(token.front());
    const bool ends = end == line.size() || !continues_name(line[end]) || !continues_name(token.back());
    if (!starts || !ends) continue;
    error.column = static_cast<uint32_t>(at) + 1;
    error.length = static_cast<uint32_t>(token.size());
    return;
  }
}

// One line of the library's log, such as "ERROR: 0:12: 'foo' : undeclared identifier". Warnings and the closing
// counts are no errors.
std::optional<GlslError> error_of(std::string_view entry, std::string_view glsl) {
  constexpr std::string_view prefix = "ERROR: ";
  if (!entry.starts_with(prefix)) return std::nullopt;
  entry.remove_prefix(prefix.size());
  while (!entry.empty() && std::isspace(static_cast<unsigned char>(entry.back()))) entry.remove_suffix(1);
  if (entry.ends_with("compilation errors.  No code generated.") || entry.find("compilation terminated") != entry.npos)
    return std::nullopt;

  GlslError error;
  if (entry.starts_with("0:")) {
    const char* end = entry.data() + entry.size();
    const auto [after, failure] = std::from_chars(entry.data() + 2, end, error.line);
    if (failure == std::errc() && after != end && *after == ':') {
      entry.remove_prefix(static_cast<size_t>(after + 1 - entry.data()));
      while (entry.starts_with(' ')) entry.remove_prefix(1);
    } else {
      error.line = 0;
    }
  }
  error.message = entry;
  if (error.line != 0) place_in_line(error, line_of(glsl, error.line));
  return error;
}

std::vector<GlslError> errors_of(std::string_view log, std::string_view glsl, std::string_view otherwise) {
  std::vector<GlslError> errors;
  while (!log.empty()) {
    const size_t end = log.find('\n');
    if (auto error = error_of(log.substr(0, end), glsl)) errors.push_back(std::move(*error));
    log.remove_prefix(end == std::string_view::npos ? log.size() : end + 1);
  }
  if (errors.empty()) errors.push_back({std::string(otherwise)});
  return errors;
}

// The names that are declared outside of functions. A word that is none does no harm: nothing goes by its name.
std::vector<Declared> globals_of(std::string_view glsl) {
  std::vector<Declared> globals;
  std::string_view last, outermost;  // the word before, and the bracket that everything since then lies in
  bool has_binding = false;
  int depth = 0;
  for (const std::string_view word : words_of(glsl, "([{}])=,;")) {
    const auto is_one_of = [&](std::string_view marks) { return marks.find(word[0]) != marks.npos; };
    if (is_one_of("}])")) --depth;
    if (depth == 0 && is_one_of("[{=,;") && !last.empty() && begins_name(last[0]))
      globals.push_back({std::string(last), has_binding});
    if (depth == 1 && outermost == "(" && last == "binding" && word == "=") has_binding = true;
    if (depth == 0 && word == ";") has_binding = false;
    if (is_one_of("([{") && ++depth == 1) outermost = word;
    last = word;
  }
  return globals;
}

// The writer makes up a slot where none was given. This is the name of such a resource, or nothing.
std::string resource_with_invented_slot(const spirv_cross::CompilerMSL& writer, const std::vector<MetalSlot>& slots) {
  const spirv_cross::ShaderResources used = writer.get_shader_resources();
  for (const auto* list : {&used.uniform_buffers, &used.separate_images, &used.separate_samplers}) {
    for (const spirv_cross::Resource& resource : *list) {
      const uint32_t written = writer.get_automatic_msl_resource_binding(resource.id);
      constexpr uint32_t kLeftOut = ~0u;
      if (written == kLeftOut) continue;
      const uint32_t set = writer.get_decoration(resource.id, spv::DecorationDescriptorSet);
      const uint32_t binding = writer.get_decoration(resource.id, spv::DecorationBinding);
      const bool given = std::ranges::any_of(slots, [&](const MetalSlot& slot) {
        return slot.set == set && slot.binding == binding && slot.slot == written;
      });
      if (!given) return resource.name;
    }
  }
  return {};
}

void initialise_once() {
  static const bool initialised = glslang::InitializeProcess();
  (void)initialised;
}

}  // namespace

Compiled compile(request::StageKind stage, std::string_view glsl) {
  if (auto hazard = backend::find_hazard(glsl)) return {{}, {}, {{*std::move(hazard)}}};
  initialise_once();
  // Uncalled functions stay, because what they hold (a `discard`, say) still counts in what is proved of the stage. The
  // first error ends the parse: the library can go on behind it, but crashes on some of the texts that have one.
  constexpr auto messages =
      static_cast<EShMessages>(EShMsgSpvRules | EShMsgVulkanRules | EShMsgKeepUncalled | EShMsgSuppressWarnings);

  glslang::TShader shader(language_of(stage));
  const char* text = glsl.data();
  const int length = static_cast<int>(glsl.size());
  shader.setStringsWithLengths(&text, &length, 1);
  shader.setPreamble(backend::kHazardPreamble);
  shader.setEnvInput(glslang::EShSourceGlsl, language_of(stage), glslang::EShClientVulkan, 100);
  shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_1);
  shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_3);
  // Lets a resource without a binding pass, so that the slot assignment can name it.
  shader.setAutoMapBindings(true);
  if (!shader.parse(GetDefaultResources(), 450, false, messages))
    return {{}, {}, errors_of(shader.getInfoLog(), glsl, "the text is not GLSL 450")};

  glslang::TProgram program;
  program.addShader(&shader);
  if (!program.link(messages)) {
    const std::string_view log = program.getInfoLog();
    if (log.find("Missing entry point") != log.npos) return {{}, {}, {}, true};
    return {{}, {}, errors_of(log, glsl, "the stage cannot be linked")};
  }

  glslang::SpvOptions options;
  options.disableOptimizer = true;
  Compiled result;
  result.globals = globals_of(glsl);
  glslang::GlslangToSpv(*program.getIntermediate(language_of(stage)), result.spirv, &options);
  return result;
}

std::string validate(const std::vector<uint32_t>& spirv) {
  std::string complaint;
  spvtools::SpirvTools tools(SPV_ENV_VULKAN_1_1);
  tools.SetMessageConsumer([&](spv_message_level_t level, const char*, const spv_position_t&, const char* message) {
    if (level <= SPV_MSG_ERROR && complaint.empty()) complaint = message;
  });
  if (!tools.Validate(spirv)) return complaint.empty() ? "the module is not valid" : complaint;

  for (size_t at = 5; at < spirv.size(); at += spirv[at] >> 16) {
    if ((spirv[at] & 0xffff) != spv::OpCapability) break;
    switch (spirv[at + 1]) {
      case spv::CapabilityShader:
      case spv::CapabilityMatrix:
      case spv::CapabilitySampled1D:
      case spv::CapabilityImage1D:
      case spv::CapabilityImageQuery:
      case spv::CapabilityDerivativeControl:
      case spv::CapabilityClipDistance:
      case spv::CapabilityCullDistance:
      case spv::CapabilityDrawParameters:
      case spv::CapabilitySampleRateShading:
      case spv::CapabilitySampledCubeArray:
        break;
      default:
        return "the module needs capability " + std::to_string(spirv[at + 1]) + ", which is not available";
    }
  }
  return {};
}

MetalText write_metal(request::StageKind stage, const std::vector<uint32_t>& spirv,
                      const std::vector<MetalSlot>& slots) {
  const auto model = stage == request::StageKind::Vertex ? spv::ExecutionModelVertex : spv::ExecutionModelFragment;
  try {
    // The writer fills its word lists when it first runs. All threads wait for that here, where sanitizers can see it.
    static std::once_flag filled;
    std::call_once(filled, [&] { spirv_cross::CompilerMSL(spirv).compile(); });

    spirv_cross::CompilerMSL writer(spirv);
    spirv_cross::CompilerMSL::Options options = writer.get_msl_options();
    options.platform = spirv_cross::CompilerMSL::Options::macOS;
    options.set_msl_version(2, 0);
    writer.set_msl_options(options);
    for (const MetalSlot& slot : slots) {
      spirv_cross::MSLResourceBinding binding;
      binding.stage = model;
      binding.desc_set = slot.set;
      binding.binding = slot.binding;
      binding.msl_buffer = binding.msl_texture = binding.msl_sampler = slot.slot;
      writer.add_msl_resource_binding(binding);
    }
    MetalText text;
    text.source = writer.compile();
    text.entry_point = writer.get_cleansed_entry_point_name("main", model);
    text.without_slot = resource_with_invented_slot(writer, slots);
    return text;
  } catch (const spirv_cross::CompilerError& error) {
    return {.error = error.what()};
  }
}

}  // namespace xlat::language
