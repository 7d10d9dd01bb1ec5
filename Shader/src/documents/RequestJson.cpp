// Reads the request document.
//
// The first fault is the one to report, so a reader remembers it and answers every later question with a default: the
// functions below read as lists of fields, in the order in which the fields are checked.
#include <charconv>
#include <cmath>
#include <limits>

#include "base/Json.h"
#include "base/Text.h"
#include "documents/ShaderRequest.h"

namespace xlat::request {
namespace {

using Fault = std::optional<RequestError>;

std::string_view kind_of(const json::Value& value) {
  constexpr std::array<std::string_view, 6> kinds = {"null",     "a boolean", "a number",
                                                     "a string", "an array",  "an object"};
  return kinds[value.kind.index()];
}

template <class Kind>
constexpr std::string_view kExpected = "";
template <>
constexpr std::string_view kExpected<bool> = "a boolean";
template <>
constexpr std::string_view kExpected<json::Number> = "a number";
template <>
constexpr std::string_view kExpected<std::string> = "a string";
template <>
constexpr std::string_view kExpected<json::Array> = "an array";
template <>
constexpr std::string_view kExpected<json::Object> = "an object";

template <class Whole>
std::optional<Whole> whole_number(std::string_view digits) {
  Whole value = 0;
  const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  if (failure != std::errc() || end != digits.data() + digits.size()) return std::nullopt;
  return value;
}

// A value of the document with the path that messages name it by. An absent one has no value.
class Node {
 public:
  Node(Fault& fault, const json::Value* value, std::string path)
      : fault_(fault), value_(value), path_(std::move(path)) {}

  const std::string& path() const { return path_; }
  bool is_present() const { return value_ && !fault_; }

  void refuse(std::string_view reason) const { refuse_whole(path_ + ": " + std::string(reason)); }
  // For a message that says itself where the fault is.
  void refuse_whole(std::string_view message) const {
    if (!fault_) fault_ = RequestError::malformed(message);
  }

  // The value if it is of this kind; an empty one of it when it is absent or refused.
  template <class Kind>
  const Kind& as() const {
    static const Kind none{};
    if (!is_present()) return none;
    if (const Kind* content = value_->get<Kind>()) return *content;
    refuse("expected " + std::string(kExpected<Kind>) + ", found " + std::string(kind_of(*value_)));
    return none;
  }

  Node optional(std::string_view key) const { return named(key, path_ + '.' + std::string(key)); }
  // Lists and objects of the document itself go by their key alone.
  Node top_level(std::string_view key) const { return named(key, std::string(key)); }

  Node required(std::string_view key) const {
    Node member = optional(key);
    if (!member.value_) refuse("missing field " + text::quote(key));
    return member;
  }

  std::string text(std::string_view key) const { return required(key).as<std::string>(); }
  bool flag(std::string_view key, bool absent) const {
    const Node member = optional(key);
    return member.is_present() ? member.as<bool>() : absent;
  }

  // Every element of an array, until one is refused.
  template <class Read>
  auto list(std::string_view name, Read read) const {
    std::vector<decltype(read(*this))> items;
    const json::Array& elements = as<json::Array>();
    for (std::size_t i = 0; i < elements.size() && !fault_; ++i) {
      const Node element(fault_, &elements[i], std::string(name) + '[' + std::to_string(i) + ']');
      items.push_back(read(element));
    }
    return items;
  }

  double number() const {
    const json::Number& number = as<json::Number>();
    if (!is_present()) return 0;
    const auto value = number.as_f64();
    if (!value) refuse("number " + text::quote(number.text) + " is out of range");
    return value.value_or(0);
  }

  template <std::size_t n>
  std::array<double, n> numbers() const {
    std::array<double, n> values{};
    const std::size_t found = as<json::Array>().size();
    if (!is_present()) return values;
    if (found != n) {
      refuse("expected " + std::to_string(n) + " numbers, found " + std::to_string(found));
      return values;
    }
    const auto read = list(path_, [](const Node& element) { return element.number(); });
    std::copy(read.begin(), read.end(), values.begin());
    return values;
  }

 private:
  Node named(std::string_view key, std::string path) const {
    const json::Value* found = nullptr;
    for (const json::Member& member : as<json::Object>()) {
      if (member.key != key) continue;
      if (found) refuse("duplicate key " + text::quote(key));
      found = &member.value;
    }
    return Node(fault_, found, std::move(path));
  }

  Fault& fault_;
  const json::Value* value_;
  std::string path_;
};

void check_target(const Node& target) {
  const std::string& name = target.as<std::string>();
  if (target.is_present() && name != "metal_msl")
    target.refuse_whole("unknown target " + text::quote(name) + " (the only accepted target is `metal_msl`)");
}

std::optional<std::string> read_cache_policy(const Node& root) {
  const Node usual = root.top_level("cache_policy"), other = root.top_level("cache_strategy");
  if (usual.is_present() && other.is_present())
    root.refuse("duplicate key `cache_policy` (also given as `cache_strategy`)");
  const Node& policy = usual.is_present() ? usual : other;
  if (!policy.is_present()) return std::nullopt;

  const Node mode = policy.required("mode");
  const std::string& word = mode.as<std::string>();
  if (!mode.is_present() || word == "disabled") return std::nullopt;
  if (word != "enabled") {
    mode.refuse("unknown cache mode " + text::quote(word) + " (expected `disabled` or `enabled`)");
    return std::nullopt;
  }
  const Node scene = policy.optional("scene_id");
  if (!scene.is_present()) policy.refuse("mode `enabled` requires a `scene_id`");
  return scene.as<std::string>();
}

Stage read_stage(const Node& node) {
  const Node kind = node.required("kind");
  const std::string& word = kind.as<std::string>();
  if (kind.is_present() && word != "vertex" && word != "fragment")
    kind.refuse("unknown stage kind " + text::quote(word) + " (expected `vertex` or `fragment`)");
  return {word == "fragment" ? StageKind::Fragment : StageKind::Vertex, node.text("source")};
}

Combo read_combo(const Node& node) {
  std::string name = node.text("name");
  return {std::move(name), node.text("value")};
}

std::uint8_t read_slot(const Node& slot) {
  const json::Number& number = slot.as<json::Number>();
  const auto value = number.as_u64();
  if (value && *value <= 255) return static_cast<std::uint8_t>(*value);
  slot.refuse(text::quote(number.text) + " does not fit in a byte (0 to 255)");
  return 0;
}

std::array<bool, 4> read_components(const Node& node) {
  std::array<bool, 4> components{};
  if (!node.is_present()) return components;
  constexpr std::array<std::string_view, 4> keys = {"compo1", "compo2", "compo3", "compo4"};
  for (std::size_t i = 0; i < keys.size(); ++i) components[i] = node.flag(keys[i], false);
  return components;
}

// One of the words that `parse` knows; the default value when the member is absent.
template <class Parse>
auto read_word(const Node& node, Parse parse, std::string_view what, std::string_view expected) {
  using Value = typename decltype(parse(""))::value_type;
  const std::string& word = node.as<std::string>();
  if (!node.is_present()) return Value{};
  const auto value = parse(word);
  if (!value)
    node.refuse("unknown " + std::string(what) + ' ' + text::quote(word) + " (expected " + std::string(expected) + ')');
  return value.value_or(Value{});
}

std::optional<std::uint32_t> read_sample_count(const Node& node) {
  const json::Number& number = node.as<json::Number>();
  if (!node.is_present()) return std::nullopt;
  const auto count = number.as_u64();
  if (count && *count <= std::numeric_limits<std::uint32_t>::max()) return static_cast<std::uint32_t>(*count);
  node.refuse("expected an unsigned 32-bit integer");
  return std::nullopt;
}

TextureRecord read_texture(const Node& node) {
  TextureRecord texture;
  texture.slot = read_slot(node.required("slot"));
  texture.present = node.flag("present", true);
  texture.enabled = node.required("enabled").as<bool>();
  texture.format =
      read_word(node.optional("format"), parse_format, "texture format", "`unknown`, `r8`, `rg8` or `rgba8`");
  texture.components = read_components(node.optional("components"));
  texture.video_planes =
      read_word(node.optional("video_planes"), parse_planes, "video plane layout", "`none` or `nv12_biplanar`");
  texture.sample_count = read_sample_count(node.optional("sample_count"));
  return texture;
}

PropertyValue read_value(const Node& node) {
  const Node kind = node.required("kind");
  const std::string& word = kind.as<std::string>();
  if (!kind.is_present() || word == "none") return std::monostate();
  if (word == "string") return node.text("value");
  if (word == "number") return node.required("value").number();
  if (word == "bool") return node.required("value").as<bool>();
  if (word == "vec2") return node.required("value").numbers<2>();
  if (word == "vec3") return node.required("value").numbers<3>();
  if (word == "vec4") return node.required("value").numbers<4>();
  if (word == "matrix4") return node.required("value").numbers<16>();
  kind.refuse("unknown property kind " + text::quote(word));
  return std::monostate();
}

Property read_property(const Node& node) {
  std::string name = node.text("name");
  return {std::move(name), read_value(node.required("value"))};
}

std::optional<PointGeometry> read_point_geometry(const Node& node) {
  if (!node.is_present()) return std::nullopt;
  const Node vertices = node.required("max_vertices");
  const auto max_vertices = whole_number<std::uint32_t>(vertices.as<json::Number>().text);
  if (!max_vertices) vertices.refuse_whole(vertices.path() + " must be an unsigned integer");
  std::string source = node.text("source");
  return PointGeometry{std::move(source), node.text("output_index_attribute"), max_vertices.value_or(0)};
}

}  // namespace

Result<ShaderRequest, RequestError> ShaderRequest::from_json(std::string_view text) {
  const auto document = json::parse(text);
  if (!document) return RequestError::malformed(document.error().text());

  Fault fault;
  const Node root(fault, &*document, "request");
  ShaderRequest request;
  request.shader_name = root.text("shader_name");
  check_target(root.top_level("target"));
  request.cached_for_scene = read_cache_policy(root);
  request.stages = root.required("stages").list("stages", read_stage);
  request.combos = root.top_level("combos").list("combos", read_combo);
  request.textures = root.top_level("textures").list("textures", read_texture);
  request.properties = root.top_level("properties").list("properties", read_property);
  request.point_geometry = read_point_geometry(root.top_level("point_geometry"));
  if (fault) return *std::move(fault);
  return request;
}

}  // namespace xlat::request
