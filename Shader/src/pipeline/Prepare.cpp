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

class Preparation {
 public:
  Preparation(const request::ValidRequest& request, source::IncludeSource& includes, bool define_glsl)
      : request_(request), includes_(includes), define_glsl_(define_glsl), sources_(sources_of(request)) {
    for (const auto& [name, value] : request.combos) add_if_absent({name, value});
  }

  Result<PreparedProgram, error::ShaderError> run() {
    if (auto failure = read_annotations()) return *std::move(failure);
    if (auto failure = read_active_code()) return *std::move(failure);
    if (add_active_defaults())
      if (auto failure = read_final_code()) return *std::move(failure);
    if (auto failure = lower_geometry()) return *std::move(failure);
    return std::move(program_);
  }

 private:
  // Only the request's own combos decide here: every stage sees the same ones, whatever another one's comments say.
  Failure read_annotations() {
    for (const Source& source : sources_) {
      auto stage = preprocess(source, request_.combos, true);
      if (!stage) return std::move(stage.error());
      Failure failure = with_items(source.kind, stage->text, true, [&](const auto& items) -> Failure {
        auto all = metadata::extract(items, stage->text, request_.textures, metadata::Scope::Everything);
        if (!all) return all.error().into_shader_error();
        const auto textures = metadata::extract(items, stage->text, request_.textures, metadata::Scope::TexturesOnly);
        if (!textures) return textures.error().into_shader_error();
        for (const response::ComboEntry& combo : textures->combos) add_if_absent(combo);
        append(program_.metadata, *std::move(all));
        return std::nullopt;
      });
      if (failure) return failure;
    }
    return std::nullopt;
  }

  Failure read_active_code() {
    for (const Source& source : sources_) {
      auto stage = preprocess(source, program_.combos, false);
      if (!stage) return std::move(stage.error());
      Failure failure = with_items(source.kind, stage->text, false, [&](const auto& items) -> Failure {
        auto active = metadata::extract(items, stage->text, request_.textures, metadata::Scope::Everything);
        if (!active) return active.error().into_shader_error();
        append(active_defaults_, std::move(active->combos));
        return std::nullopt;
      });
      if (failure) return failure;
      program_.stages.push_back({source.kind, std::move(stage->text), std::move(stage->diagnostics)});
    }
    return std::nullopt;
  }

  // Unless there is a combo of this name, in whatever case. Says whether it was added.
  bool add_if_absent(const response::ComboEntry& combo) {
    const bool is_new = combo_names_.insert(names::lower_case(combo.name)).second;
    if (is_new) program_.combos.push_back({combo.name, combo.value});
    return is_new;
  }

  bool add_active_defaults() {
    bool added = false;
    for (const response::ComboEntry& combo : active_defaults_) added |= add_if_absent(combo);
    return added;
  }

  Failure read_final_code() {
    for (std::size_t i = 0; i < sources_.size(); ++i) {
      auto stage = preprocess(sources_[i], program_.combos, false);
      if (!stage) return std::move(stage.error());
      program_.stages[i].text = std::move(stage->text);
      program_.stages[i].diagnostics = std::move(stage->diagnostics);
    }
    return std::nullopt;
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

  Result<preprocess::StageOutput, error::ShaderError> preprocess(const Source& source,
                                                                 const std::vector<request::Combo>& combos,
                                                                 bool keep_inactive) {
    auto output = preprocess::preprocess_stage_with(source.kind, source.text, combos, includes_,
                                                    {.keep_inactive = keep_inactive, .define_glsl = define_glsl_});
    if (!output) return output.error().into_shader_error(request_.shader_name);
    return *std::move(output);
  }

  template <class Use>
  Failure with_items(StageKind kind, const std::string& text, bool has_conditionals, Use use) {
    const std::vector<lexer::Token> tokens = lexer::lex(text);
    const auto items = items::scan_items(tokens, text, has_conditionals);
    if (!items) return items.error().into_shader_error(kind, request_.shader_name, text);
    return use(*items);
  }

  const request::ValidRequest& request_;
  source::CachingSource includes_;
  const bool define_glsl_;
  const std::vector<Source> sources_;
  std::vector<response::ComboEntry> active_defaults_;
  PreparedProgram program_;
  std::unordered_set<std::string> combo_names_;  // of the program, in lower case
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
