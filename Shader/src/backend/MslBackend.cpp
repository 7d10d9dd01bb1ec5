#include "backend/MslBackend.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "backend/Depth.h"
#include "backend/Directives.h"
#include "backend/Resources.h"
#include "backend/ShaderLanguage.h"
#include "backend/Sizes.h"
#include "backend/SpirvEdits.h"
#include "base/Names.h"
#include "base/Text.h"

namespace xlat::backend {
namespace {

using diagnostic::Pass;
using diagnostic::Span;
using error::ShaderError;
using request::StageKind;

std::optional<ShaderError> check_depth(StageKind kind, std::string_view text) {
  const std::string source = "the " + std::string(request::stage_word(kind)) + " source ";
  const auto refusal = [&](std::string_view what, std::string_view measure, std::size_t found, std::size_t limit) {
    return failure(kind, Pass::GlslParse,
                   source + std::string(what) + " to translate (" + std::string(measure) + " " + std::to_string(found) +
                       ", limit " + std::to_string(limit) + ")",
                   {}, text);
  };
  if (const auto cost = depth::stack_cost(text); cost > depth::kStackLimit)
    return refusal("nests brackets or chains operators too deeply", "depth measure", cost, depth::kStackLimit);
  if (const auto structs = depth::struct_depth(text); structs > depth::kStructLimit)
    return refusal("nests structure types too deeply", "depth", structs, depth::kStructLimit);
  if (const auto size = depth::struct_size(text); size > depth::kStructSizeLimit)
    return refusal("has structures too large", "members", size, depth::kStructSizeLimit);
  if (const auto chain = depth::longest_chain(text); chain > depth::kChainLimit)
    return refusal("has rows of values too long", "values", chain, depth::kChainLimit);
  if (text.size() > depth::kTextLimit) return refusal("is too long", "bytes", text.size(), depth::kTextLimit);
  return std::nullopt;
}

// Macros of the shader were expanded long ago. One that got through could make the text grow without end, so only
// another word for a name is left to the library.
bool defines_macro(std::string_view text) {
  return std::ranges::any_of(directives_of(text), [](const Directive& directive) {
    const auto is_plain = [](char c) { return names::is_identifier({&c, 1}) || (c >= '0' && c <= '9') || c == ' '; };
    return directive.name == "define" &&
           (std::ranges::count(directive.argument, ' ') > 1 || !std::ranges::all_of(directive.argument, is_plain));
  });
}

std::optional<Span> span_of(const language::GlslError& error, std::string_view text) {
  if (error.line == 0) return std::nullopt;
  const diagnostic::LineIndex lines(text);
  if (error.line > lines.line_count()) return std::nullopt;
  const auto line_start = static_cast<std::size_t>(lines.line_text(error.line - 1).data() - text.data());
  const std::size_t start = line_start + error.column - 1;
  return Span{start, start + error.length};
}

ShaderError parse_failure(StageKind kind, const std::vector<language::GlslError>& errors, std::string_view text) {
  constexpr std::size_t kShownErrors = 8;
  std::string message = "GLSL parse failed: ";
  for (std::size_t i = 0; i < std::min(errors.size(), kShownErrors); ++i)
    message += (i == 0 ? "" : "; ") + errors[i].message;
  return failure(kind, Pass::GlslParse, std::move(message), span_of(errors.front(), text), text);
}

// The resources of the stage with the bindings that they were given, in the same order.
struct Slots {
  std::vector<moduleir::Id> variables;
  std::vector<binding::Binding> bindings;
};

// How the host binds a global; nothing for one that is no resource. The error is what it cannot bind.
Result<std::optional<binding::SlotKind>, std::string> slot_kind_of(const moduleir::ResourceClass& resource) {
  using Class = moduleir::ResourceClass::Kind;
  using binding::SlotKind;
  switch (resource.kind) {
    case Class::NotAResource:
      return std::optional<SlotKind>();
    case Class::UniformBuffer:
    case Class::StorageBuffer:
      return std::optional(SlotKind::Buffer);
    case Class::Texture:
    case Class::StorageTexture:
      return std::optional(SlotKind::Texture);
    case Class::Sampler:
      return std::optional(SlotKind::Sampler);
    case Class::ImmediateData:
      return std::string("immediate (push-constant) data, which the host cannot bind");
    case Class::Unsupported:
      break;
  }
  return std::string(resource.what) + ", which the Metal target does not support";
}

Result<Slots, ShaderError> assign_slots(StageKind kind, const moduleir::Module& module, std::string_view text) {
  Slots slots;
  std::vector<binding::StageResource> resources;
  for (const moduleir::Global& global : module.globals()) {
    const std::string name(moduleir::resource_name(module, global));
    const auto slot_kind = slot_kind_of(moduleir::classify(module, global));
    if (!slot_kind)
      return failure(kind, Pass::MslWrite,
                     "metal binding map cannot cover global " + text::quote(name) + ": it is " + slot_kind.error(), {},
                     text);
    if (!*slot_kind) continue;
    slots.variables.push_back(global.id);
    binding::StageResource& added = resources.emplace_back();
    added.name = name;
    added.kind = **slot_kind;
    if (global.binding) {
      added.binding = global.binding->binding;
      added.set = global.binding->set;
    }
  }

  auto assigned = binding::assign_stage_slots(resources);
  if (assigned) {
    slots.bindings = *std::move(assigned);
    return slots;
  }
  if (assigned.error().is_slot_over_limit) return ShaderError{error::Binding{assigned.error().message}};
  return failure(kind, Pass::MslWrite, assigned.error().message, {}, text);
}

Result<language::MetalText, ShaderError> check_and_write(StageKind kind, const spirv::Words& spirv,
                                                         const std::vector<language::MetalSlot>& slots,
                                                         std::string_view text) {
  const std::string complaint = language::validate(spirv);
  if (!complaint.empty()) return failure(kind, Pass::Validate, "validation failed: " + complaint, {}, text);

  language::MetalText metal = language::write_metal(kind, spirv, slots);
  if (!metal.error.empty()) return failure(kind, Pass::MslWrite, "the Metal writer failed: " + metal.error, {}, text);
  if (!metal.without_slot.empty())
    return failure(kind, Pass::MslWrite,
                   "the entry point reads a resource global the resource map has no record for: " + metal.without_slot,
                   {}, text);
  return metal;
}

}  // namespace

Translated MslBackend::compile(StageKind kind, const LegalSource& source) const {
  if (source.kind != kind)
    return ShaderError{
        error::Request{"invalid shader request: a legalized " + std::string(request::stage_word(source.kind)) +
                       " source cannot be compiled as the " + std::string(request::stage_word(kind)) + " stage"}};
  return compile_glsl(kind, source.text);
}

Translated compile_glsl(StageKind kind, std::string_view text) {
  if (auto refusal = check_depth(kind, text)) return *std::move(refusal);
  if (defines_macro(text))
    return failure(kind, Pass::GlslParse,
                   "the " + std::string(request::stage_word(kind)) + " source still defines macros", {}, text);
  language::Compiled compiled = language::compile(kind, text);
  if (!compiled.errors.empty()) return parse_failure(kind, compiled.errors, text);
  if (compiled.missing_main) return ShaderError{error::MissingEntryPoint{kind}};
  return translate_module(kind, moduleir::Module(std::move(compiled.spirv), compiled.globals), text);
}

Translated translate_module(StageKind kind, moduleir::Module module, std::string_view text) {
  const auto entry = std::ranges::find(module.entry_points(), kind, &moduleir::EntryPoint::stage);
  if (entry == module.entry_points().end()) return ShaderError{error::MissingEntryPoint{kind}};

  if (const auto excess = find_excess(module))
    return failure(kind, Pass::Validate,
                   "the " + std::string(request::stage_word(kind)) + " stage has " + *excess + ", which no GPU can run",
                   {}, text);

  auto slots = assign_slots(kind, module, text);
  if (!slots) return std::move(slots).error();
  std::vector<spirv::GpuBinding> moves;
  std::vector<language::MetalSlot> metal_slots;
  for (std::size_t i = 0; i < slots->variables.size(); ++i) {
    const binding::Binding& binding = slots->bindings[i];
    moves.push_back({slots->variables[i], binding::gpu_binding(binding)});
    metal_slots.push_back({spirv::descriptor_set(kind), binding::gpu_binding(binding), binding.slot});
  }
  const spirv::Words ready =
      spirv::move_bindings(spirv::sign_remainders(spirv::zero_variables(module.words())), kind, moves);

  auto metal = check_and_write(kind, ready, metal_slots, text);
  if (!metal) return std::move(metal).error();
  auto packed = spirv::pack_varyings(ready, kind);
  if (!packed)
    return failure(kind, Pass::Binding,
                   "the varyings of the " + std::string(request::stage_word(kind)) +
                       " stage do not fit into 32 locations of four components",
                   {}, text);

  response::StagePayload payload{.kind = kind,
                                 .msl_source = std::move(metal->source),
                                 .entry_point = std::move(metal->entry_point),
                                 .bindings = std::move(slots->bindings),
                                 .spirv = *std::move(packed)};
  return StageTranslation{std::move(payload), std::move(module), {}};
}

ShaderError failure(StageKind kind, Pass pass, std::string message, std::optional<Span> span, std::string_view text) {
  diagnostic::Diagnostic diagnostic{.pass = pass, .message = std::move(message)};
  diagnostic = diagnostic.in_generated_source(kind);
  if (span && diagnostic::Diagnostic{.span = Span{span->start, span->start}}.span_is_valid_for(text)) {
    diagnostic.span = Span{span->start, std::max(span->start, span->end)};
    const diagnostic::LineIndex lines(text);
    const std::size_t line = lines.position(span->start).line;
    std::string_view shown = lines.line_text(line - 1);
    constexpr std::string_view blanks = " \t\r\v\f";
    shown.remove_prefix(std::min(shown.find_first_not_of(blanks), shown.size()));
    shown = shown.substr(0, shown.find_last_not_of(blanks) + 1);
    diagnostic.message += " (in " + *diagnostic.generated_source_path + ", line " + std::to_string(line) + ": `" +
                          std::string(shown) + "`)";
  }
  return {error::Failed{{}, {{std::move(diagnostic), std::string(text)}}}};
}

}  // namespace xlat::backend
