// Sends random shader texts through the front half of the translator, which must refuse what it can't read without
// crashing, hanging or filling the memory. Not part of ./check. For ten minutes on two cores:
//
//   Tests/Fuzz/run TranslateShader -max_total_time=600 -fork=2
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "dialect/Parse.h"
#include "dialect/Print.h"
#include "dialect/Stage.h"
#include "preprocess/Preprocess.h"
#include "source/Lexer.h"

namespace {

using namespace xlat;

// Every file has the same text: what follows the first zero byte of the input.
class OneFile : public source::IncludeSource {
 public:
  explicit OneFile(std::string_view text) : text_(std::make_shared<const std::string>(text)) {}
  source::ReadResult read(std::string_view) override { return text_; }

 private:
  source::FileText text_;
};

std::string without_blanks(std::string text) {
  std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
  return text;
}

// Legalization prints trees that are parsed again: they must come back as they were. What the parser could not read may
// change its blanks, a string or a stray # in it may come back as anything, and a cast gains parentheses.
void check_printer(const dialect::ast::Item& item) {
  using dialect::ast::Item;
  if (!item.as<Item::Struct>() && !item.as<Item::Var>() && !item.as<Item::Block>() && !item.as<Item::Function>())
    return;
  std::string text;
  dialect::print::write_item(text, item);
  if (text.find_first_of("\"#") != text.npos || text.find(")(") != text.npos) return;

  const std::vector<lexer::Token> tokens = lexer::lex(text);
  const auto parsed = dialect::parse::parse(tokens);
  const std::string again = parsed ? dialect::print::module_to_string(*parsed) : parsed.error().message;
  if (without_blanks(text) == without_blanks(again)) return;
  std::fprintf(stderr, "printed:\n%s\nand again:\n%s\n", text.c_str(), again.c_str());
  std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view input(reinterpret_cast<const char*>(data), size);
  const std::string_view text = input.substr(0, input.find('\0'));
  OneFile file(text.size() < size ? input.substr(text.size() + 1) : "");

  const auto stage = size % 2 == 0 ? request::StageKind::Vertex : request::StageKind::Fragment;
  const bool accept_glsl = size / 2 % 2 == 0;
  const request::Combo combos[] = {{"LIGHTING", "1"}, {"LIGHTS_POINT", "2"}, {"LIGHTS_SPOT_SHADOW", "1"}};

  static_cast<void>(preprocess::preprocess_stage_with(stage, text, combos, file, {.keep_inactive = true}));
  const auto preprocessed = preprocess::preprocess_stage_with(stage, text, combos, file);
  if (!preprocessed) return 0;
  auto parsed = dialect::parse_stage(stage, preprocessed->text);
  if (!parsed) return 0;
  for (const auto& item : parsed->module.items) check_printer(item);
  static_cast<void>(dialect::convert_parsed(stage, *std::move(parsed), accept_glsl, accept_glsl));
  return 0;
}
