#include "legalize/Legalize.h"

#include <algorithm>
#include <string>

#include "base/Error.h"
#include "base/Names.h"
#include "base/TextMap.h"
#include "dialect/Stage.h"
#include "legalize/Bindings.h"
#include "legalize/Reconcile.h"
#include "legalize/StageText.h"

namespace xlat::legalize {
namespace {

using collect::StageDecls;
using collect::TextureDecl;
using collect::TextureKind;
using error::LegalizeError;
using request::StageKind;
using Failure = std::optional<LegalizeError>;

struct Parsed {
  StageKind kind;
  std::string_view source;
  dialect::ParsedStage stage;
};

struct Converted {
  std::string_view source;
  dialect::ConvertedStage stage;
  StageDecls decls;
};

Result<Parsed, LegalizeError> parse(StageKind kind, std::string_view source) {
  auto parsed = dialect::parse_stage(kind, source);
  if (!parsed) return LegalizeError{error::Diagnostics{std::move(parsed).error()}};
  collect::normalize(parsed->module);
  return Parsed{kind, source, *std::move(parsed)};
}

// One program on its way. The steps run in the order in which they stand here.
class Legalizer {
 public:
  explicit Legalizer(const LegalizeInput& input) : input_(input) {}

  Result<LegalProgram, LegalizeError> run() {
    for (const auto step :
         {&Legalizer::parse_stages, &Legalizer::check_interfaces, &Legalizer::convert_stages, &Legalizer::plan_block,
          &Legalizer::allocate_bindings, &Legalizer::assign_interfaces, &Legalizer::finish_stages})
      if (auto failure = (this->*step)()) return *std::move(failure);
    lay_out();
    return std::move(program_);
  }

 private:
  Failure parse_stages() {
    for (const auto& [kind, source] :
         {std::pair(StageKind::Vertex, input_.vertex), {StageKind::Fragment, input_.fragment}}) {
      if (!source) continue;
      auto parsed = parse(kind, *source);
      if (!parsed) return std::move(parsed).error();
      parsed_.push_back(*std::move(parsed));
    }
    return parsed_.empty() ? Failure(LegalizeError::request("no stage to legalize")) : std::nullopt;
  }

  // On the parsed modules, because the conversion depends on the types that the stages agree on.
  Failure check_interfaces() {
    if (parsed_.size() == 2)
      return interface::reconcile(parsed_[0].stage.module, parsed_[1].stage.module, parsed_[0].source,
                                  parsed_[1].source);
    const auto decls = collect::collect(parsed_[0].stage.module, parsed_[0].kind);
    return decls ? decls->check_interface_bounds(parsed_[0].source) : decls.error();
  }

  Failure convert_stages() {
    for (Parsed& parsed : parsed_) {
      auto converted = dialect::convert_parsed(parsed.kind, std::move(parsed.stage), input_.back_buffer_ms, false);
      if (!converted) return LegalizeError{error::Diagnostics{std::move(converted).error()}};
      collect::normalize(converted->module);
      auto decls = collect::collect(converted->module, parsed.kind);
      if (!decls) return std::move(decls).error();
      for (TextureDecl& texture : decls->textures)
        if (texture.kind == TextureKind::Multisampled && has_single_samples(texture)) texture.kind = TextureKind::D2;
      (parsed.kind == StageKind::Vertex ? vertex_ : fragment_) =
          Converted{parsed.source, *std::move(converted), *std::move(decls)};
    }
    for (const std::uint8_t slot : input_.planar_slots)
      if (declares(vertex_, slot) || declares(fragment_, slot))
        if (std::ranges::find(planes_, slot) == planes_.end()) planes_.push_back(slot);
    return std::nullopt;
  }

  bool has_single_samples(const TextureDecl& texture) const {
    const auto slot = texture.encoded();
    return slot && std::ranges::find(input_.single_sample_slots, *slot) != input_.single_sample_slots.end();
  }

  static bool declares(const std::optional<Converted>& stage, std::uint8_t slot) {
    return stage && std::ranges::find(stage->decls.textures, names::texture_name(slot), &TextureDecl::name) !=
                        stage->decls.textures.end();
  }

  Failure plan_block() {
    block::ExtraMembers extra;
    for (const std::uint8_t slot : planes_)
      for (auto& member : planes::plane_members(slot)) extra.push_back(std::move(member));
    auto members = block::plan_block(decls(vertex_), decls(fragment_), extra);
    if (!members) return std::move(members).error();
    members_ = *std::move(members);
    for (block::Member& member : members_)
      member.source_name = source_name(member.vertex_type ? vertex_ : fragment_, member.name);
    return std::nullopt;
  }

  static const StageDecls* decls(const std::optional<Converted>& stage) { return stage ? &stage->decls : nullptr; }

  // As the author wrote it, where GLSL reserves that name.
  static std::string source_name(const std::optional<Converted>& stage, const std::string& name) {
    if (!stage) return name;
    const auto renamed = stage->stage.renames.find(name);
    return renamed == stage->stage.renames.end() ? name : renamed->second;
  }

  Failure allocate_bindings() {
    const auto has_uniforms = [](const std::optional<Converted>& stage) {
      return stage && !stage->decls.uniforms.empty();
    };
    const bindings::Needs needs{.block = !members_.empty(),
                                .loose_uniforms = has_uniforms(vertex_) || has_uniforms(fragment_),
                                .planes = planes_,
                                .allow_high = input_.high_bindings && is_program()};
    auto allocated = is_program() ? bindings::allocate_program(vertex_->decls, fragment_->decls, needs)
                                  : bindings::allocate_standalone(only_stage().decls, needs);
    if (!allocated) return std::move(allocated).error();
    bindings_ = *std::move(allocated);
    return std::nullopt;
  }

  bool is_program() const { return vertex_ && fragment_; }
  const Converted& only_stage() const { return vertex_ ? *vertex_ : *fragment_; }

  Failure assign_interfaces() {
    if (is_program()) {
      auto assigned = interface::assign_program(vertex_->decls, fragment_->decls);
      if (!assigned) return std::move(assigned).error();
      interfaces_ = *std::move(assigned);
    } else {
      auto assigned = interface::assign_standalone(only_stage().decls);
      if (!assigned) return std::move(assigned).error();
      (vertex_ ? interfaces_.vertex : interfaces_.fragment) = *std::move(assigned);
    }
    program_.layout.inputs = interface::input_plans(interfaces_.vertex);
    for (interface::InterfacePlan& input : program_.layout.inputs) input.name = source_name(vertex_, input.name);
    return std::nullopt;
  }

  Failure finish_stages() {
    if (auto failure = finish(vertex_, interfaces_.vertex, program_.vertex)) return failure;
    return finish(fragment_, interfaces_.fragment, program_.fragment);
  }

  Failure finish(std::optional<Converted>& stage, const interface::StageInterface& interface,
                 std::optional<stage::LegalStage>& result) {
    if (!stage) return std::nullopt;
    auto finished = stage::finish({.converted = std::move(stage->stage),
                                   .decls = stage->decls,
                                   .interface = interface,
                                   .members = members_,
                                   .bindings = bindings_,
                                   .planes = planes_,
                                   .source = stage->source});
    if (!finished) return std::move(finished).error();
    result = *std::move(finished);
    return std::nullopt;
  }

  void lay_out() {
    ProgramLayout& layout = program_.layout;
    for (const auto* stage : {&vertex_, &fragment_}) {
      if (!*stage) continue;
      add_textures((*stage)->decls);
      layout.kept.insert(layout.kept.end(), (*stage)->decls.kept.begin(), (*stage)->decls.kept.end());
    }
    for (const std::uint8_t slot : planes_) layout.planes.push_back(plane_plan(slot));
    layout.outputs = interface::output_plans(interfaces_.fragment);
    layout.varyings = std::move(interfaces_.varyings);
    if (!bindings_.block || members_.empty()) return;
    layout.block = BlockPlan{{}, *bindings_.block};
    for (block::Member& member : members_)
      layout.block->members.push_back(
          {std::move(member.name), std::move(member.block_type), member.count, member.is_plane, member.type});
  }

  void add_textures(const StageDecls& decls) {
    std::vector<TexturePlan>& plans = program_.layout.textures;
    for (const TextureDecl& texture : decls.textures) {
      const auto [place, is_new] = texture_places_.try_emplace(texture.name, plans.size());
      if (is_new)
        plans.push_back({.name = texture.name,
                         .sampler = names::sampler_name(texture.name),
                         .binding = bindings_.textures.find(texture.name)->second,
                         .kind = texture.kind});
      TexturePlan& plan = plans[place->second];
      (decls.stage == StageKind::Vertex ? plan.vertex : plan.fragment) = true;
    }
  }

  PlanePlan plane_plan(std::uint8_t slot) const {
    const auto samples = [&](const std::optional<stage::LegalStage>& stage) {
      return stage && std::ranges::binary_search(stage->sampled_planes, slot);
    };
    const std::string chroma = names::video_chroma_name(slot);
    return {.luma = names::texture_name(slot),
            .chroma = chroma,
            .chroma_sampler = names::sampler_name(chroma),
            .chroma_binding = bindings_.planes.at(slot),
            .vertex = samples(program_.vertex),
            .fragment = samples(program_.fragment),
            .slot = slot};
  }

  const LegalizeInput& input_;
  std::vector<Parsed> parsed_;
  std::optional<Converted> vertex_, fragment_;
  std::vector<std::uint8_t> planes_;  // the slots with a video in two planes that a stage declares
  std::vector<block::Member> members_;
  bindings::Bindings bindings_;
  interface::ProgramInterfaces interfaces_;
  LegalProgram program_;
  TextMap<std::size_t> texture_places_;  // in the layout
};

}  // namespace

Result<LegalProgram, LegalizeError> legalize(const LegalizeInput& input) { return Legalizer(input).run(); }

Result<std::pair<stage::LegalStage, ProgramLayout>, LegalizeError> legalize_stage(StageKind kind,
                                                                                  std::string_view source) {
  LegalizeInput input;
  (kind == StageKind::Vertex ? input.vertex : input.fragment) = source;
  auto program = legalize(input);
  if (!program) return std::move(program).error();
  auto& stage = kind == StageKind::Vertex ? program->vertex : program->fragment;
  return std::pair(*std::move(stage), std::move(program->layout));
}

}  // namespace xlat::legalize
