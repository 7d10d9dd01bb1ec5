#include "legalize/StageText.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/Names.h"
#include "dialect/Print.h"
#include "legalize/Planes.h"
#include "legalize/Rewrite.h"
#include "legalize/Unreachable.h"
#include "source/Characters.h"

namespace xlat::legalize::stage {
namespace {

using block::Member;
using dialect::ast::Item;
using dialect::ast::Stmt;
using error::LegalizeError;
using interface::Placed;
using request::StageKind;

constexpr std::string_view kHeader =
    "#version 450\n"
    "precision highp float;\n"
    "\n"
    // The library defines this name itself, and an author may have used it.
    "#undef VULKAN\n"
    // Textures are apart from their samplers; texel reads need only the texture.
    "#extension GL_EXT_samplerless_texture_functions : enable\n";

constexpr std::string_view kFragmentColour = "gl_FragColor";
constexpr std::pair<std::string_view, std::string_view> kDrawParameters[] = {{"gl_BaseVertex", "gl_BaseVertexARB"},
                                                                             {"gl_BaseInstance", "gl_BaseInstanceARB"}};

// How many components a uniform of floats has; 0 for any other.
std::uint8_t float_width(const block::UniformType& type) {
  using dialect::ty::ScalarKind;
  if (type.is_scalar(ScalarKind::Float)) return 1;
  return type.is_vector(ScalarKind::Float) ? type.width : 0;
}

// `#line` would shift the lines that errors name, and `#pragma` means nothing to the library. Their lines stay, empty.
std::string without_line_directives(std::string text) {
  for (std::size_t at = 0; at < text.size();) {
    std::size_t end = std::min(text.find('\n', at), text.size());
    const std::string_view line = std::string_view(text).substr(at, end - at);
    if (line.starts_with('#')) {
      const auto word = characters::leading_word(characters::without_leading_blanks(line.substr(1)));
      if (word == "line" || word == "pragma") {
        while (text[end - 1] == '\\' && end < text.size()) end = std::min(text.find('\n', end + 1), text.size());
        text.erase(at, end - at);
        end = at;
      }
    }
    at = end + 1;
  }
  return text;
}

class StageWriter {
 public:
  explicit StageWriter(StageInput input)
      : input_(std::move(input)), stage_(input_.decls.stage), taken_(input_.converted.glsl) {}

  Result<LegalStage, LegalizeError> run() {
    sort_items();
    drop_unreachable_functions();
    name_members();
    name_what_code_reads();
    if (auto failure = rewrite::rewrite(body_, globals_, stage_)) return *std::move(failure);
    start_with_zero_outputs();

    LegalStage legal;
    legal.text = text();
    legal.diagnostics = {diagnostic::Diagnostic::codegen_info(stage_, input_.source.size())};
    legal.sampled_planes = sampled_planes();
    legal.kind = stage_;
    legal.member_names = std::move(member_names_);
    return legal;
  }

 private:
  void sort_items() {
    std::vector<Item>& items = input_.converted.module.items;
    for (std::size_t i = 0; i < items.size(); ++i) {
      if (input_.decls.removed[i]) continue;
      const auto* directive = items[i].as<Item::Directive>();
      const bool is_extension = directive && characters::trim_start(directive->text).starts_with("#extension");
      if (is_extension)
        dialect::print::write_item(extensions_, items[i]);
      else
        body_.push_back(std::move(items[i]));
    }
  }

  void drop_unreachable_functions() {
    // That a stage may discard is a fact that others rely on, even if the function that does it was never called.
    if (drop_unreachable(body_).had_discard && stage_ == StageKind::Fragment)
      body_.push_back({Item::Raw{"void " + fresh("_we_discard", taken_) + "() { discard; }"}});
  }

  const std::optional<block::UniformType>& declared_type(const Member& member) const {
    return stage_ == StageKind::Vertex ? member.vertex_type : member.fragment_type;
  }

  // The block is the same in both stages, but a name that only the other one declares may mean something else here.
  void name_members() {
    members_ = input_.members;
    for (Member& member : members_) {
      if (!declared_type(member) && input_.decls.names.contains(member.name)) member.name = fresh(member.name, taken_);
      if (member.name != member.source_name) member_names_.emplace(member.name, member.source_name);
    }
  }

  void name_what_code_reads() {
    if (stage_ == StageKind::Fragment)
      globals_.emplace(kFragmentColour, rewrite::Renamed{fresh("_we_FragColor", taken_)});
    else
      for (const auto& [name, legal_name] : kDrawParameters)
        globals_.emplace(name, rewrite::Renamed{std::string(legal_name)});

    // Those of the other stage too: some authors declare a uniform in one stage and read it in both.
    for (const Member& member : members_) {
      if (member.is_plane) continue;
      const std::uint8_t width = float_width(declared_type(member).value_or(member.type));
      const bool is_narrower = !member.count && width != 0 && width < float_width(member.type);
      globals_.emplace(member.name, rewrite::Uniform{member.read, member.count,
                                                     is_narrower ? std::string("xyz").substr(0, width) : ""});
    }

    for (const collect::TextureDecl& texture : input_.decls.textures)
      globals_.insert_or_assign(texture.name, rewrite::Texture{texture.kind, {}});
    for (const std::uint8_t slot : input_.planes) {
      const auto global = globals_.find(names::texture_name(slot));
      auto* texture = global == globals_.end() ? nullptr : std::get_if<rewrite::Texture>(&global->second);
      if (!texture) continue;  // only the other stage has it
      const std::string number = std::to_string(slot);
      std::string function = fresh("_we_plane" + number, taken_);
      conversions_.emplace(slot, fresh("_we_nv12_convert" + number, taken_));
      texture->plane = {slot, std::move(function)};
    }
  }

  void start_with_zero_outputs() {
    std::vector<Stmt> statements;
    for (const Placed& placed : input_.interface)
      if (placed.zero) statements.emplace_back(Stmt::Raw{placed.zero_statement()});
    if (statements.empty()) return;
    for (Item& item : body_) {
      auto* function = item.as<Item::Function>();
      if (!function || function->name != "main" || !function->body) continue;
      function->body->insert(function->body->begin(), std::move_iterator(statements.begin()),
                             std::move_iterator(statements.end()));
      return;
    }
  }

  const rewrite::Texture::Plane& plane(std::uint8_t slot) const {
    return *std::get<rewrite::Texture>(globals_.find(names::texture_name(slot))->second).plane;
  }

  std::vector<std::uint8_t> sampled_planes() const {
    std::vector<std::uint8_t> slots;
    for (const auto& [slot, conversion] : conversions_)
      if (plane(slot).is_sampled) slots.push_back(slot);
    return slots;
  }

  bool uses(std::string_view builtin) const {
    const auto found = globals_.find(builtin);
    return found != globals_.end() && std::get<rewrite::Renamed>(found->second).is_used;
  }

  std::string text() const {
    const std::vector<std::uint8_t> planes = sampled_planes();
    std::string text(kHeader);
    if (std::ranges::any_of(kDrawParameters, [&](const auto& parameter) { return uses(parameter.first); }))
      text += "#extension GL_ARB_shader_draw_parameters : enable\n";
    text += extensions_;
    for (const std::string& part : {resources(planes), block(), interface()}) {
      text += part;
      if (!part.empty()) text += '\n';
    }
    for (const std::uint8_t slot : planes)
      text += planes::helper_source(slot, names::texture_name(slot), plane(slot).function, conversions_.at(slot));
    std::string body;
    for (const Item& item : body_) dialect::print::write_item(body, item);
    return text + without_line_directives(std::move(body));
  }

  std::string resources(const std::vector<std::uint8_t>& planes) const {
    std::string textures, samplers;
    const auto declare = [](std::string& text, std::uint32_t binding, std::string_view type, std::string_view name) {
      text += "layout(set = 0, binding = " + std::to_string(binding) + ") uniform ";
      text.append(type).append(" ").append(name).append(";\n");
    };
    std::unordered_set<std::string_view> declared;
    for (const collect::TextureDecl& texture : input_.decls.textures) {
      if (!declared.insert(texture.name).second) continue;
      const bindings::TextureBinding& binding = input_.bindings.textures.find(texture.name)->second;
      declare(textures, binding.texture, collect::texture_type(texture.kind), texture.name);
      declare(samplers, binding.sampler, collect::sampler_type(texture.kind), names::sampler_name(texture.name));
    }
    std::string text = textures + samplers;
    for (const std::uint8_t slot : planes) text += planes::chroma_declarations(slot, input_.bindings.planes.at(slot));
    return text;
  }

  std::string block() const {
    if (members_.empty() || !input_.bindings.block) return {};
    return block::block_declaration(members_, *input_.bindings.block);
  }

  std::string interface() const {
    std::string text;
    for (const Placed& placed : input_.interface) text += placed.declaration();
    if (stage_ == StageKind::Fragment && uses(kFragmentColour))
      text += "layout(location = 0) out vec4 " +
              std::get<rewrite::Renamed>(globals_.find(kFragmentColour)->second).name + ";\n";
    return text;
  }

  StageInput input_;
  const StageKind stage_;
  TakenNames taken_;
  std::string extensions_;
  std::vector<Item> body_;
  std::vector<Member> members_;
  dialect::convert::Renames member_names_;
  rewrite::Globals globals_;
  std::map<std::uint8_t, std::string> conversions_;  // the functions that convert colours, by slot
};

}  // namespace

TakenNames::TakenNames(std::string_view text) {
  names_.reserve(text.size() / 8);
  while (!text.empty()) {
    const std::string_view word = characters::leading_word(text);
    if (!word.empty()) names_.insert(word);
    text.remove_prefix(std::max<std::size_t>(word.size(), 1));
  }
}

std::string fresh(std::string base, TakenNames& taken) {
  std::string name = base;
  for (std::uint32_t n = 1; taken.contains(name); ++n) name = base + '_' + std::to_string(n);
  taken.insert(name);
  return name;
}

Result<LegalStage, LegalizeError> finish(StageInput input) { return StageWriter(std::move(input)).run(); }

}  // namespace xlat::legalize::stage
