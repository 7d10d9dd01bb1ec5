#include "source/Metadata.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "base/Names.h"
#include "base/TextMap.h"
#include "preprocess/DirectiveLine.h"
#include "source/Annotation.h"
#include "source/Characters.h"

namespace xlat::metadata {
namespace {

using annotation::AnnotationJson;
using request::RequestError;
using Failure = std::optional<RequestError>;

// The slot of a texture by its name, leading zeros and all.
std::optional<unsigned> slot_of(std::string_view uniform) {
  constexpr std::string_view prefix = "g_Texture";
  if (!uniform.starts_with(prefix) || uniform.size() == prefix.size()) return std::nullopt;
  unsigned slot = 0;
  for (const char digit : uniform.substr(prefix.size())) {
    if (!characters::is_digit(digit)) return std::nullopt;
    slot = std::min(slot * 10 + unsigned(digit - '0'), 256u);
  }
  return slot < 256 ? std::optional(slot) : std::nullopt;
}

// A later annotation of the same combo, in whatever case, takes the place of the earlier one.
class Combos {
 public:
  void merge(std::string_view name, std::string_view value) {
    const auto [place, is_new] = places_.try_emplace(names::lower_case(name), entries_.size());
    if (is_new) entries_.emplace_back();
    entries_[place->second] = {std::string(name), std::string(value)};
  }

  std::vector<response::ComboEntry> take() { return std::move(entries_); }

 private:
  std::vector<response::ComboEntry> entries_;
  TextMap<std::size_t> places_;  // by name in lower case
};

class Extraction {
 public:
  Extraction(std::string_view text, std::span<const request::TextureRecord> textures)
      : text_(text), textures_(textures) {}

  Result<Annotations, RequestError> run(std::span<const items::Item> items) {
    for (const items::Item& item : items) {
      if (const auto* comment = std::get_if<items::Comment>(&item.kind)) {
        if (auto failure = read_comment(comment->text, item.span_start)) return *std::move(failure);
        continue;
      }
      if (const auto* directive = std::get_if<items::Directive>(&item.kind)) {
        const std::string_view name = preprocess::directive_name(directive->text);
        if (name.starts_with("if")) ++conditionals_;
        if (name == "endif" && conditionals_ > 0) --conditionals_;
      }
      const auto* function = std::get_if<items::Function>(&item.kind);
      if (function && function->item->return_type == "void" && function->item->name == "main") break;
      const bool may_be_annotated =
          std::holds_alternative<items::Declaration>(item.kind) || std::holds_alternative<items::Struct>(item.kind);
      annotated_ = may_be_annotated ? &item : nullptr;
    }
    result_.combos = combos_.take();
    return Annotations{std::move(result_), texture_combos_.take(), certain_combos_.take(), std::move(uniforms_)};
  }

 private:
  Failure read_comment(std::string_view comment, std::uint32_t start) {
    const std::string_view content = comment.substr(std::min(comment.find_first_not_of("/ \t"), comment.size()));
    if (content.starts_with("[COMBO]")) return read_combo(comment);
    if (!content.starts_with('{') || !annotated_) return std::nullopt;

    const items::Item& item = *std::exchange(annotated_, nullptr);
    const std::string_view between = text_.substr(item.span_end, start - item.span_end);
    if (between.find_first_of("\n\r") != between.npos) return std::nullopt;
    const auto* declaration = std::get_if<items::Declaration>(&item.kind);
    if (!declaration || !declaration->head) return std::nullopt;
    const items::DeclarationItem& head = *declaration->head;
    if (head.storage != items::Storage::Uniform || !head.name) return std::nullopt;
    return read_uniform(*head.name, comment);
  }

  Failure read_combo(std::string_view comment) {
    const auto object = AnnotationJson::parse(comment);
    if (!object) return std::nullopt;
    const auto initial = object->default_value();
    if (!initial) return initial.error();
    const auto* number = std::get_if<annotation::NumberDefault>(&*initial);
    return add_combo(object->string("combo"), number ? number->text : "0");
  }

  Failure read_uniform(std::string_view name, std::string_view comment) {
    const auto slot = slot_of(name);
    if (slot && *slot > 31) return RequestError::slot_out_of_range(*slot);
    const auto object = AnnotationJson::parse(comment);
    if (!object) return std::nullopt;
    const auto initial = object->default_value();
    if (!initial) return initial.error();
    uniforms_.emplace(name);

    if (const auto material = object->string("material")) {
      if (material->empty()) return RequestError::invalid("material alias is empty");
      if (material->find('\0') == material->npos)
        result_.aliases.push_back(
            {std::string(*material), std::string(name), object->string("conversion") == "rad2deg"});
    }
    return slot ? read_texture(*object, *initial, std::uint8_t(*slot)) : read_plain(*object, *initial, name);
  }

  Failure read_plain(const AnnotationJson& object, const annotation::Default& initial, std::string_view name) {
    const auto starts_with = [&](response::UniformValue value) {
      result_.default_uniforms.push_back({std::string(name), std::move(value)});
    };
    if (const auto* text = std::get_if<std::string_view>(&initial)) {
      auto value = annotation::convert_default_text(*text);
      if (!value) return std::move(value.error());
      starts_with(*std::move(value));
    } else if (const auto* number = std::get_if<annotation::NumberDefault>(&initial)) {
      starts_with(number->value);
    } else if (const bool* flag = std::get_if<bool>(&initial)) {
      starts_with(*flag);
    }
    return add_combo(object.string("combo"), "1");
  }

  Failure read_texture(const AnnotationJson& object, const annotation::Default& initial, std::uint8_t slot) {
    const auto* path = std::get_if<std::string_view>(&initial);
    if (path && !path->empty() && path->find('\0') == path->npos)
      result_.default_textures.push_back({std::string(*path), slot});

    const auto bound =
        std::ranges::find_if(textures_, [&](const auto& texture) { return texture.slot == slot && texture.present; });
    const bool is_bound = bound != textures_.end();
    if (auto failure = add_combo(object.string("combo"), is_bound ? "1" : "0", true)) return failure;
    if (!is_bound || !bound->enabled) return std::nullopt;
    const auto components = object.components();
    for (std::size_t i = 0; i < std::min(components.size(), bound->components.size()); ++i)
      if (bound->components[i])
        if (auto failure = add_combo(components[i], "1", true)) return failure;
    return std::nullopt;
  }

  // No name, no combo.
  Failure add_combo(std::optional<std::string_view> name, std::string_view value, bool is_of_texture = false) {
    if (!name) return std::nullopt;
    if (name->empty()) return RequestError::empty_combo_name();
    if (!names::is_identifier(*name)) return RequestError::invalid_combo_name(*name);
    combos_.merge(*name, value);
    if (is_of_texture) texture_combos_.merge(*name, value);
    if (conditionals_ == 0) certain_combos_.merge(*name, value);
    return std::nullopt;
  }

  std::string_view text_;
  std::span<const request::TextureRecord> textures_;
  const items::Item* annotated_ = nullptr;  // what a comment on the same line speaks of
  int conditionals_ = 0;                    // that are open
  response::Metadata result_;
  Combos combos_, texture_combos_, certain_combos_;
  std::set<std::string> uniforms_;
};

}  // namespace

Result<Annotations, RequestError> extract(std::span<const items::Item> items, std::string_view text,
                                          std::span<const request::TextureRecord> textures) {
  return Extraction(text, textures).run(items);
}

}  // namespace xlat::metadata
