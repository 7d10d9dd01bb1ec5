#include "pipeline/Prepare.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "base/Names.h"
#include "point_geometry/PointGeometry.h"
#include "preprocess/Preprocess.h"
#include "source/Items.h"
#include "source/Lexer.h"
#include "source/Metadata.h"

namespace xlat::prepare {
namespace {

using request::StageKind;
using Failure = std::optional<error::ShaderError>;

struct Source {
  StageKind kind;
  std::string_view text;
};

// The stages as they are written, the geometry stage behind the vertex stage that feeds it.
std::vector<Source> sources_of(const request::ValidRequest& request) {
  std::vector<Source> sources;
  for (const request::Stage& stage : request.stages) {
    sources.push_back({stage.kind, stage.source});
    if (stage.kind == StageKind::Vertex && request.point_geometry)
      sources.push_back({StageKind::Vertex, request.point_geometry->source});
  }
  return sources;
}

template <class T>
void append(std::vector<T>& all, std::vector<T> more) {
  all.insert(all.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
}

void append(response::Metadata& all, response::Metadata more) {
  append(all.combos, std::move(more.combos));
  append(all.aliases, std::move(more.aliases));
  append(all.default_uniforms, std::move(more.default_uniforms));
  append(all.default_textures, std::move(more.default_textures));
}

void append(metadata::Annotations& all, metadata::Annotations more) {
  append(all.metadata, std::move(more.metadata));
  append(all.texture_combos, std::move(more.texture_combos));
  append(all.certain_combos, std::move(more.certain_combos));
  all.uniforms.merge(more.uniforms);
}

// Adds what only switched-off code declares. Where both speak of a setting or a uniform, the active code alone counts.
response::Metadata with_inactive(metadata::Annotations active, response::Metadata offered) {
  std::unordered_set<std::string> combos, settings;
  for (const auto& combo : active.metadata.combos) combos.insert(names::lower_case(combo.name));
  for (const auto& alias : active.metadata.aliases) settings.insert(alias.material);
  const auto speaks_of = [&](const std::string& uniform) { return active.uniforms.contains(uniform); };

  std::erase_if(offered.combos, [&](const auto& combo) { return combos.contains(names::lower_case(combo.name)); });
  std::erase_if(offered.aliases,
                [&](const auto& alias) { return settings.contains(alias.material) || speaks_of(alias.uniform); });
  std::erase_if(offered.default_uniforms, [&](const auto& initial) { return speaks_of(initial.name); });
  std::erase_if(offered.default_textures,
                [&](const auto& initial) { return speaks_of(names::texture_name(initial.slot)); });
  append(active.metadata, std::move(offered));
  return std::move(active.metadata);
}

class Preparation {
 public:
  Preparation(const request::ValidRequest& request, source::IncludeSource& includes, bool define_glsl)
      : request_(request), includes_(includes), define_glsl_(define_glsl), sources_(sources_of(request)) {
    for (const auto& [name, value] : request.combos) add_if_absent({name, value});
  }

  Result<PreparedProgram, error::ShaderError> run() {
    if (auto failure = read_all_branches()) return *std::move(failure);
    if (auto failure = read_active_code()) return *std::move(failure);
    if (auto failure = lower_geometry()) return *std::move(failure);
    return std::move(program_);
  }

 private:
  // What the shader offers under any settings, and the combos that are in force whatever the active code says.
  Failure read_all_branches() {
    auto found = read(true);
    if (!found) return std::move(found.error());
    add_if_absent(found->texture_combos);
    add_if_absent(found->certain_combos);
    offered_ = std::move(found->metadata);
    return std::nullopt;
  }

  // A combo that only some settings bring along may switch on other code, which then has to be read again. That ends
  // soon but for shaders that mean harm.
  Failure read_active_code() {
    constexpr int kMostReadings = 4;
    for (int reading = 1;; ++reading) {
      auto found = read(false);
      if (!found) return std::move(found.error());
      if (reading < kMostReadings && add_if_absent(found->certain_combos)) continue;
      if (unjudged_) return unjudged_->into_shader_error(request_.shader_name);
      program_.metadata = with_inactive(*std::move(found), std::move(offered_));
      return std::nullopt;
    }
  }

  // Says whether one was added: there may be a combo of its name already, in whatever case.
  bool add_if_absent(const response::ComboEntry& combo) {
    const bool is_new = combo_names_.insert(names::lower_case(combo.name)).second;
    if (is_new) program_.combos.push_back({combo.name, combo.value});
    return is_new;
  }

  bool add_if_absent(const std::vector<response::ComboEntry>& combos) {
    bool added = false;
    for (const response::ComboEntry& combo : combos) added |= add_if_absent(combo);
    return added;
  }

  // Reads every stage with the combos known so far, which are the same for all.
  Result<metadata::Annotations, error::ShaderError> read(bool all_branches) {
    const preprocess::Options options{.keep_inactive = all_branches, .define_glsl = define_glsl_, .fault = {}};
    metadata::Annotations found;
    program_.stages.clear();
    unjudged_.reset();
    for (const Source& source : sources_) {
      auto stage = preprocess(source, options);
      if (!stage) return stage.error().into_shader_error(request_.shader_name);
      const std::vector<lexer::Token> tokens = lexer::lex(stage->text);
      const auto items = items::scan_items(tokens, stage->text, all_branches);
      if (!items) return place_of(items.error(), source, options);
      auto annotations = metadata::extract(*items, stage->text, request_.textures);
      if (!annotations) return annotations.error().into_shader_error();
      append(found, *std::move(annotations));
      if (!unjudged_) unjudged_ = std::move(stage->unjudged);
      program_.stages.push_back({source.kind, std::move(stage->text), std::move(stage->diagnostics)});
    }
    return found;
  }

  Result<preprocess::StageOutput, preprocess::PreprocessError> preprocess(const Source& source,
                                                                          const preprocess::Options& options) {
    return preprocess::preprocess_stage_with(source.kind, source.text, program_.combos, includes_, options);
  }

  // The author has never seen the text that holds the fault.
  error::ShaderError place_of(const items::ScanError& fault, const Source& source, preprocess::Options options) {
    options.fault = {fault.start, fault.text()};
    const auto again = preprocess(source, options);
    error::expect(!again, "a stage is read the same way twice");
    return again.error().into_shader_error(request_.shader_name);
  }

  Failure lower_geometry() {
    if (!request_.point_geometry) return std::nullopt;
    const auto vertex = std::ranges::find(program_.stages, StageKind::Vertex, &PreparedStage::kind);
    const auto geometry = std::next(vertex);
    auto lowered = point_geometry::lower(vertex->text, geometry->text, *request_.point_geometry);
    if (!lowered) return request::RequestError::invalid(lowered.error().message).into_shader_error();
    vertex->text = *std::move(lowered);
    append(vertex->diagnostics, std::move(geometry->diagnostics));
    program_.stages.erase(geometry);
    return std::nullopt;
  }

  const request::ValidRequest& request_;
  source::CachingSource includes_;
  const bool define_glsl_;
  const std::vector<Source> sources_;
  PreparedProgram program_;
  response::Metadata offered_;                           // by the branches of all stages
  std::optional<preprocess::PreprocessError> unjudged_;  // of the last reading
  std::unordered_set<std::string> combo_names_;          // of the program, in lower case
};

}  // namespace

const PreparedStage& PreparedProgram::stage(StageKind kind) const {
  const auto found = std::ranges::find(stages, kind, &PreparedStage::kind);
  error::expect(found != stages.end(), "both stages are prepared");
  return *found;
}

Result<PreparedProgram, error::ShaderError> prepare_program(const request::ValidRequest& request,
                                                            source::IncludeSource& includes, bool define_glsl) {
  return Preparation(request, includes, define_glsl).run();
}

}  // namespace xlat::prepare
