#include "source/Items.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "pipeline/TestExampleShaders.h"
#include "preprocess/Preprocess.h"

namespace xlat::items {
namespace {

using testing::ElementsAre;

std::string described(const Item& item) {
  if (const auto* comment = std::get_if<Comment>(&item.kind)) return "comment " + std::string(comment->text);
  if (const auto* directive = std::get_if<Directive>(&item.kind)) return "directive " + std::string(directive->text);
  if (const auto* structure = std::get_if<Struct>(&item.kind))
    return "struct " + std::string(structure->name.value_or("-"));
  if (const auto* function = std::get_if<Function>(&item.kind)) {
    const FunctionItem& f = *function->item;
    return "function " + std::string(f.return_type) + " " + std::string(f.name) + "(" + std::string(f.params_text) +
           ")";
  }
  if (std::holds_alternative<Stray>(item.kind)) return "stray";
  const DeclarationItem* head = std::get<Declaration>(item.kind).head.get();
  if (!head) return "declaration";
  static const char* const kStorage[] = {"uniform", "attribute", "varying", "in", "out"};
  std::string text = kStorage[static_cast<int>(head->storage)];
  if (head->type_name) text += " " + std::string(*head->type_name);
  if (head->name) text += " " + std::string(*head->name);
  if (head->array) {
    text += std::string(head->array->text);
    if (head->array->size) text += " size " + std::to_string(*head->array->size);
    if (head->array->size_name) text += " named " + std::string(*head->array->size_name);
  }
  if (head->set) text += " set " + std::to_string(*head->set);
  if (head->binding) text += " binding " + std::to_string(*head->binding);
  return text;
}

// Each item with the text that it covers.
std::string scanned(std::string_view text, bool has_conditionals = false) {
  const std::vector<lexer::Token> tokens = lexer::lex(text);
  const auto items = scan_items(tokens, text, has_conditionals);
  if (!items)
    return "unbalanced " + std::string(text.substr(items.error().start, 1)) + " at " +
           std::to_string(items.error().start);
  std::string result;
  for (const Item& item : *items) {
    result += described(item);
    if (std::holds_alternative<Declaration>(item.kind) || std::holds_alternative<Function>(item.kind))
      result += " <" + std::string(text.substr(item.span_start, item.span_end - item.span_start)) + ">";
    result += '\n';
  }
  return result;
}

TEST(Items, Kinds) {
  const std::pair<const char*, const char*> cases[] = {
      {"uniform sampler2D g_Texture0; // {\"material\":\"x\"}",
       "uniform sampler2D g_Texture0 <uniform sampler2D g_Texture0;>\ncomment // {\"material\":\"x\"}\n"},
      {"layout(set = 1, binding = 3) uniform highp texture2D t;",
       "uniform texture2D t set 1 binding 3 <layout(set = 1, binding = 3) uniform highp texture2D t;>\n"},
      {"layout(binding = 4) flat layout(set = 2) in int v;",
       "in int v binding 4 <layout(binding = 4) flat layout(set = 2) in int v;>\n"},
      {"uniform float a[4];uniform float a[COUNT];uniform float a[2 + 2];",
       "uniform float a[4] size 4 <uniform float a[4];>\nuniform float a[COUNT] named COUNT <uniform float a[COUNT];>\n"
       "uniform float a[2 + 2] <uniform float a[2 + 2];>\n"},
      {"const float x = 1.0;", "declaration <const float x = 1.0;>\n"},
      {"float f(float a);float f(float a) { return a; }",
       "declaration <float f(float a);>\nfunction float f(float a) <float f(float a) { return a; }>\n"},
      {"struct S { float a; }; struct T; struct { int b; } u;",
       "struct S\ndeclaration <struct T;>\nstruct -\ndeclaration <u;>\n"},
      {"varying vec2 v\n#if X\n;", "varying vec2 v <varying vec2 v>\ndirective #if X\nstray\n"},
      {"uniform B { float a; }", "declaration <uniform>\ndeclaration <B>\nstray\ndeclaration <float a;>\nstray\n"},
      {"int a = f(; int b;",
       "declaration <int>\ndeclaration <a>\nstray\ndeclaration <f>\nstray\nstray\ndeclaration <int b;>\n"},
      {"uniform ; uniform float ;", "uniform <uniform ;>\nuniform float <uniform float ;>\n"},
      {"void f( {", "unbalanced ( at 6"},
      {"void f() { if (x) { }", "unbalanced { at 9"},
      {"struct S {", "unbalanced { at 9"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(scanned(text), expected) << text;
}

TEST(Items, BodiesEndOnceWhateverTheBranchesDo) {
  const std::pair<const char*, const char*> cases[] = {
      {"void f() {\n#if A\nif (a) {\n#else\nif (b) {\n#endif\n} }", "int a;"},
      {"void f() {\n#if A\na; }\n#elif B\n}\n#else\nb; }\n#endif", "int a;"},
      {"void f() {\n#if A\na;\n#endif\n}", "int a;"},
      {"#if A\nvoid f() {\n#else\nvoid f(int x) {\n#endif\n}", "int a;"},
  };
  for (const auto& [function, behind] : cases) {
    const std::string found = scanned(std::string(function) + "\n" + behind, true);
    EXPECT_TRUE(found.ends_with("}>\ndeclaration <int a;>\n") || found.ends_with("#endif>\ndeclaration <int a;>\n"))
        << found;
    EXPECT_EQ(std::ranges::count(found, '<'), 2) << found;
  }
}

TEST(Items, DirectiveRecords) {
  const DirectiveRecord include = directive_kind("# include \"a\\b.h\" // why");
  EXPECT_EQ(std::get<IncludeKind>(include.kind).path, "a/b.h");
  const DirectiveRecord define = directive_kind("#define F(x) x \\\r\n + 1");
  EXPECT_EQ(std::get<preprocess::Definition>(define.kind), (preprocess::Definition{"F", "x   + 1", true}));
  EXPECT_EQ(std::get<ConditionalKind>(directive_kind("#elif A // b").kind), ConditionalKind::Elif);
  EXPECT_TRUE(std::holds_alternative<OtherKind>(directive_kind("#define 1").kind));
}

TEST(Items, AnUnbalancedBodyIsShown) {
  const std::string text = "void f() {";
  const auto items = scan_items(lexer::lex(text), text, false);
  ASSERT_FALSE(items);
  EXPECT_EQ(text.substr(items.error().start), "{");
}

TEST(Items, ADeclarationWithoutEndIsCutIntoPieces) {
  std::string text;
  for (int i = 0; i < 3000; ++i) text += "a ";
  const auto items = scan_items(lexer::lex(text + "; uniform int b;"), text, false);
  ASSERT_TRUE(items);
  ASSERT_EQ(items->size(), 3u);
  EXPECT_EQ((*items)[0].end_token, 2049u);
  EXPECT_EQ((*items)[1].end_token, 3001u);
}

// The first reading of a shader: what it offers must not depend on what is switched on.
TEST(Items, ListEverySettingOfAnEffectInactiveBranchesIncluded) {
  ExampleFiles files;
  const auto stage = request::StageKind::Fragment;
  const auto read =
      preprocess::preprocess_stage_with(stage, files.text("tint", stage), {}, files, {.keep_inactive = true});
  ASSERT_TRUE(read);
  const std::vector<lexer::Token> tokens = lexer::lex(read->text);
  const auto items = scan_items(tokens, read->text, true);
  ASSERT_TRUE(items);
  std::vector<std::string> combos, annotated;
  for (auto item = items->begin(); item != items->end(); ++item) {
    const auto* comment = std::get_if<Comment>(&item->kind);
    if (!comment) continue;
    if (comment->text.starts_with("// [COMBO]")) {
      combos.emplace_back(comment->text.substr(0, comment->text.find(',')));
    } else {
      const DeclarationItem& uniform = *std::get<Declaration>(std::prev(item)->kind).head;
      annotated.push_back(std::string(*uniform.type_name) + ' ' + std::string(*uniform.name));
    }
  }
  EXPECT_THAT(combos, ElementsAre(R"(// [COMBO] {"material":"Blend")", R"(// [COMBO] {"material":"Invert")"));
  EXPECT_THAT(annotated, ElementsAre("sampler2D g_Texture0", "sampler2D g_Texture1", "vec3 g_Tint", "float g_Amount",
                                     "float g_Gain"));
}

}  // namespace
}  // namespace xlat::items
