#include "legalize/Bindings.h"

#include <string>
#include <unordered_set>
#include <utility>

#include "base/Names.h"

namespace xlat::legalize::bindings {
namespace {

using collect::KeptDecl;
using collect::StageDecls;
using collect::TextureDecl;
using error::LegalizeError;
using Failure = std::optional<LegalizeError>;
using Stages = std::vector<const StageDecls*>;

constexpr std::uint32_t kHighestBinding = 31;

// What occupies a binding.
struct Res {
  enum class Kind : std::uint8_t { Block, Texture, SamplerOf, SamplerUniform };
  Kind kind = Kind::Block;
  std::string name;

  bool operator==(const Res&) const = default;

  std::string describe() const {
    switch (kind) {
      case Kind::Block:
        return "the uniform block `GlobalUniforms`";
      case Kind::Texture:
        return "texture `" + name + '`';
      case Kind::SamplerOf:
        return "the sampler of `" + name + '`';
      case Kind::SamplerUniform:
        break;
    }
    return "sampler uniform `" + name + '`';
  }
};

class Table {
 public:
  explicit Table(bool allow_high) : allow_high_(allow_high) {}

  Failure reserve(std::uint32_t binding, Res res) {
    if (binding > kHighestBinding && !allow_high_)
      return LegalizeError::request("descriptor binding " + std::to_string(binding) + " of " + res.describe() +
                                    " is above the highest binding " + std::to_string(kHighestBinding));
    const auto [held, is_new] = entries_.try_emplace(binding, res);
    if (is_new || held->second == res) return std::nullopt;
    return LegalizeError::request("descriptor binding " + std::to_string(binding) +
                                  ": two incompatible resources claim it, " + held->second.describe() + " and " +
                                  res.describe());
  }

  // Takes the lowest free binding. None is ever given back, so that the search goes on where the last one ended.
  Failure reserve_free(Res res, std::uint32_t& binding) {
    while (entries_.contains(lowest_free_)) ++lowest_free_;
    binding = lowest_free_;
    return reserve(binding, std::move(res));
  }

 private:
  std::map<std::uint32_t, Res> entries_;
  std::uint32_t lowest_free_ = 0;
  const bool allow_high_;
};

Failure reserve_known(Table& table, const Stages& stages) {
  for (const StageDecls* stage : stages) {
    std::map<std::uint32_t, std::string_view> encoded;
    for (const TextureDecl& texture : stage->textures) {
      const auto binding = texture.encoded();
      if (!binding) continue;
      const auto [held, is_new] = encoded.emplace(*binding, texture.name);
      if (held->second != texture.name)
        return LegalizeError::stage_local(stage->stage, texture.span,
                                          "textures `" + std::string(held->second) + "` and `" + texture.name +
                                              "` both encode descriptor binding " + std::to_string(*binding));
      if (auto failure = table.reserve(*binding, {Res::Kind::Texture, texture.name})) return failure;
    }
  }
  for (const StageDecls* stage : stages)
    for (const KeptDecl& kept : stage->kept)
      if (kept.binding && kept.set == 0)
        if (auto failure = table.reserve(*kept.binding, {Res::Kind::SamplerUniform, kept.name})) return failure;
  return std::nullopt;
}

Result<std::optional<std::uint32_t>, LegalizeError> requested_block_binding(const Stages& stages) {
  const std::pair<std::uint32_t, std::string>* first = nullptr;
  for (const StageDecls* stage : stages) {
    for (const auto& request : stage->requested_bindings) {
      if (!first) first = &request;
      if (request.first != first->first)
        return LegalizeError::request("conflicting explicit GlobalUniforms descriptor bindings: `" + first->second +
                                      "` asks for " + std::to_string(first->first) + " and `" + request.second +
                                      "` for " + std::to_string(request.first));
    }
  }
  return first ? std::optional(first->first) : std::nullopt;
}

std::vector<const TextureDecl*> distinct_textures(const Stages& stages) {
  std::vector<const TextureDecl*> textures;
  std::unordered_set<std::string_view> seen;
  for (const StageDecls* stage : stages)
    for (const TextureDecl& texture : stage->textures)
      if (seen.insert(texture.name).second) textures.push_back(&texture);
  return textures;
}

class Allocation {
 public:
  Allocation(Stages stages, const Needs& needs) : stages_(std::move(stages)), needs_(needs), table_(needs.allow_high) {}

  Result<Bindings, LegalizeError> run(bool samplers_last) {
    if (auto failure = reserve_known(table_, stages_)) return *std::move(failure);
    const auto requested = requested_block_binding(stages_);
    if (!requested) return requested.error();
    requested_ = *requested;
    if (needs_.loose_uniforms)
      if (auto failure = place_block()) return *std::move(failure);
    if (auto failure = place_textures(samplers_last)) return *std::move(failure);
    // A block of video members alone comes behind the textures.
    if (auto failure = place_block()) return *std::move(failure);
    if (auto failure = place_planes()) return *std::move(failure);
    return std::move(bindings_);
  }

 private:
  Failure place_block() {
    if (!needs_.block || bindings_.block) return std::nullopt;
    std::uint32_t binding = requested_.value_or(0);
    if (auto failure = requested_ ? table_.reserve(binding, {}) : table_.reserve_free({}, binding)) return failure;
    bindings_.block = binding;
    return std::nullopt;
  }

  Failure place_textures(bool samplers_last) {
    const std::vector<const TextureDecl*> textures = distinct_textures(stages_);
    for (const TextureDecl* texture : textures) {
      TextureBinding& binding = bindings_.textures[texture->name];
      if (const auto encoded = texture->encoded())
        binding.texture = *encoded;
      else if (auto failure = table_.reserve_free({Res::Kind::Texture, texture->name}, binding.texture))
        return failure;
      if (!samplers_last)
        if (auto failure = place_sampler(texture->name, binding)) return failure;
    }
    if (samplers_last)
      for (const TextureDecl* texture : textures)
        if (auto failure = place_sampler(texture->name, bindings_.textures[texture->name])) return failure;
    return std::nullopt;
  }

  Failure place_sampler(const std::string& texture, TextureBinding& binding) {
    return table_.reserve_free({Res::Kind::SamplerOf, texture}, binding.sampler);
  }

  Failure place_planes() {
    for (const std::uint8_t slot : needs_.planes) {
      const std::string chroma = names::video_chroma_name(slot);
      TextureBinding& binding = bindings_.planes[slot];
      if (auto failure = table_.reserve_free({Res::Kind::Texture, chroma}, binding.texture)) return failure;
      if (auto failure = place_sampler(chroma, binding)) return failure;
    }
    return std::nullopt;
  }

  const Stages stages_;
  const Needs& needs_;
  Table table_;
  std::optional<std::uint32_t> requested_;
  Bindings bindings_;
};

}  // namespace

Result<Bindings, LegalizeError> allocate_standalone(const StageDecls& stage, const Needs& needs) {
  return Allocation({&stage}, needs).run(true);
}

Result<Bindings, LegalizeError> allocate_program(const StageDecls& vertex, const StageDecls& fragment,
                                                 const Needs& needs) {
  return Allocation({&vertex, &fragment}, needs).run(false);
}

}  // namespace xlat::legalize::bindings
