#include "backend/MslBackend.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <map>
#include <regex>
#include <string>
#include <thread>

#include "backend/Resources.h"
#include "legalize/Legalize.h"
#include "pipeline/TestExampleShaders.h"
#include "preprocess/Preprocess.h"

namespace xlat::backend {
namespace {

using request::StageKind;
using ::testing::HasSubstr;

const std::string kHeader = "#version 450\nprecision highp float;\n\n";

StageTranslation translate(StageKind kind, const std::string& text) {
  Translated translated = compile_glsl(kind, kHeader + text);
  if (!translated) throw std::runtime_error(translated.error().text());
  return *std::move(translated);
}

std::string refusal(StageKind kind, const std::string& text) {
  const Translated translated = compile_glsl(kind, kHeader + text);
  return translated ? "" : translated.error().text();
}

// The SPIR-V as the GPU layer will read it.
moduleir::Module gpu_module(const StageTranslation& stage) { return moduleir::Module(stage.payload.spirv, {}); }

TEST(MslBackend, SlotsCountEveryDeclaredResource) {
  const StageTranslation stage = translate(StageKind::Fragment, R"(
layout(set = 0, binding = 3) uniform texture2D g_Texture3;
layout(set = 0, binding = 9) uniform texture2D g_Texture9;
layout(set = 0, binding = 1) uniform texture2D unused;
layout(set = 0, binding = 12) uniform sampler first;
layout(set = 0, binding = 4) uniform sampler second;
layout(std140, set = 0, binding = 0) uniform GlobalUniforms { vec4 tint; };
layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 colour;
void main() { colour = tint * texture(sampler2D(g_Texture9, first), uv) + texture(sampler2D(g_Texture3, second), uv); }
)");
  std::map<std::string, std::uint32_t> slots;
  for (const binding::Binding& binding : stage.payload.bindings) slots[binding.name] = binding.slot;
  EXPECT_EQ(
      slots,
      (std::map<std::string, std::uint32_t>{
          {"GlobalUniforms", 0}, {"unused", 0}, {"g_Texture3", 1}, {"g_Texture9", 2}, {"second", 0}, {"first", 1}}));
  EXPECT_EQ(stage.payload.bindings.front().name, "g_Texture3");
  EXPECT_EQ(stage.payload.entry_point, "main0");
  for (const char* text : {"g_Texture3 [[texture(1)]]", "g_Texture9 [[texture(2)]]", "second [[sampler(0)]]",
                           "first [[sampler(1)]]", "[[buffer(0)]]"})
    EXPECT_THAT(stage.payload.msl_source, HasSubstr(text));

  std::map<std::string, moduleir::ResourceBinding> on_gpu;
  const moduleir::Module module = gpu_module(stage);
  for (const moduleir::Global& global : module.globals())
    if (global.binding) on_gpu[std::string(moduleir::resource_name(module, global))] = *global.binding;
  EXPECT_EQ(on_gpu, (std::map<std::string, moduleir::ResourceBinding>{{"GlobalUniforms", {1, 0}},
                                                                      {"unused", {1, 32}},
                                                                      {"g_Texture3", {1, 33}},
                                                                      {"g_Texture9", {1, 34}},
                                                                      {"second", {1, 160}},
                                                                      {"first", {1, 161}}}));
  EXPECT_EQ(language::validate(stage.payload.spirv), "");
}

// The slots that the Metal text gives to the arguments of its entry function, by name; a block goes by its type.
std::map<std::string, std::uint32_t> written_slots(const std::string& source) {
  std::map<std::string, std::uint32_t> slots;
  const std::regex argument(R"((\w+)[&>]? (\w+) \[\[(buffer|texture|sampler)\((\d+)\)\]\])");
  for (std::sregex_iterator found(source.begin(), source.end(), argument), end; found != end; ++found)
    slots[(*found)[(*found)[3] == "buffer" ? 1 : 2]] = static_cast<std::uint32_t>(std::stoul((*found)[4]));
  return slots;
}

TEST(MslBackend, TheExampleEffectsKeepTheirSlotsOnEveryThread) {
  ExampleFiles files;
  std::vector<std::pair<StageKind, std::string>> texts;
  for (const ExampleShader& example : example_shaders()) {
    std::string prepared[2];
    for (const StageKind kind : {StageKind::Vertex, StageKind::Fragment})
      prepared[static_cast<std::size_t>(kind)] =
          preprocess::preprocess_stage_with(kind, files.text(example.name, kind), example.combos, files)->text;
    const auto program = legalize::legalize({.vertex = prepared[0], .fragment = prepared[1], .high_bindings = true});
    for (const auto* stage : {&*program->vertex, &*program->fragment}) texts.emplace_back(stage->kind, stage->text);
  }

  std::vector<std::string> sources(8);
  std::vector<std::thread> threads;
  for (std::string& source : sources)
    threads.emplace_back([&] {
      for (const auto& [kind, text] : texts) source += compile_glsl(kind, text)->payload.msl_source;
    });
  for (std::thread& thread : threads) thread.join();
  for (const std::string& source : sources) EXPECT_EQ(source, sources.front());

  for (const auto& [kind, text] : texts) {
    const Translated stage = compile_glsl(kind, text);
    const auto written = written_slots(stage->payload.msl_source);
    EXPECT_FALSE(written.empty());
    for (const auto& [name, slot] : written) {
      const auto binding = std::ranges::find(stage->payload.bindings, name, &binding::Binding::name);
      ASSERT_NE(binding, stage->payload.bindings.end()) << name << stage->payload.msl_source;
      EXPECT_EQ(slot, binding->slot) << name;
    }
  }
}

TEST(MslBackend, VariablesStartAtZero) {
  const StageTranslation stage = translate(StageKind::Fragment, R"(
struct Light { vec3 position; float range[2]; };
vec4 shared_colour;
layout(location = 0) out vec4 colour;
void main() { Light light; bool lit; if (lit) light.range[1] = 1.0; colour = shared_colour * light.range[1]; }
)");
  EXPECT_EQ(language::validate(stage.payload.spirv), "");
  EXPECT_THAT(stage.payload.msl_source, HasSubstr("Light light = Light{ float3(0.0), "));
  EXPECT_THAT(stage.payload.msl_source, HasSubstr("bool lit = false;"));

  const StageTranslation vertex = translate(StageKind::Vertex, "void main() { gl_Position.x = 1.0; }");
  EXPECT_EQ(language::validate(vertex.payload.spirv), "");
}

TEST(MslBackend, ARemainderHasTheSignOfItsDividend) {
  const StageTranslation stage = translate(StageKind::Fragment, R"(
layout(location = 0) flat in ivec2 cell;
layout(location = 0) out vec4 colour;
void main() { colour = vec4(cell % 3, cell.x % cell.y, 1); }
)");
  EXPECT_EQ(language::validate(stage.payload.spirv), "");
  EXPECT_THAT(stage.payload.msl_source, HasSubstr("in.cell.x - in.cell.y * (in.cell.x / in.cell.y)"));
}

TEST(MslBackend, VaryingsBeyondTheLocationsShareThem) {
  std::string outputs;
  std::string inputs;
  std::string sum = "0.0";
  std::string writes;
  for (int i = 0; i < 40; ++i) {
    const std::string type = i % 5 == 0 ? "vec3" : i % 5 == 1 ? "int" : "float";
    const std::string name = "v" + std::to_string(i);
    const std::string place = "layout(location = " + std::to_string(i) + ") ";
    outputs += place + (type == "int" ? "flat out " : "out ") + type + " " + name + ";\n";
    inputs += place + (type == "int" ? "flat in " : "in ") + type + " " + name + ";\n";
    writes += name + " = " + type + "(" + std::to_string(i) + ");\n";
    sum += " + float(" + name + (type == "vec3" ? ".z)" : ")");
  }
  const StageTranslation vertex =
      translate(StageKind::Vertex, outputs + "layout(location = 40) out vec2 extra;\nvoid main() {\n" + writes + "}\n");
  const StageTranslation fragment =
      translate(StageKind::Fragment,
                inputs + "layout(location = 0) out vec4 colour;\nvoid main() { colour = vec4(" + sum + "); }");

  const auto places = [](const StageTranslation& stage, spv::StorageClass storage) {
    const moduleir::Module module = gpu_module(stage);
    std::map<std::string, std::pair<std::uint32_t, std::uint32_t>> places;
    for (const moduleir::Global& global : module.globals())
      if (global.storage == storage && module.decoration(global.id, spv::Decoration::Location))
        places[std::string(global.name)] = {*module.decoration(global.id, spv::Decoration::Location),
                                            module.decoration(global.id, spv::Decoration::Component).value_or(0)};
    return places;
  };
  auto written = places(vertex, spv::StorageClass::Output);
  const auto read = places(fragment, spv::StorageClass::Input);
  EXPECT_LT(written["extra"].first, 32u);
  written.erase("extra");
  EXPECT_EQ(written, read);
  for (const auto& [name, place] : read) EXPECT_LT(place.first, 32u) << name;
  EXPECT_EQ(language::validate(vertex.payload.spirv), "");
  EXPECT_EQ(language::validate(fragment.payload.spirv), "");

  std::string too_much;
  for (int i = 0; i < 34; ++i)
    too_much += "layout(location = " + std::to_string(i) + ") in vec3 v" + std::to_string(i) + ";\n";
  EXPECT_THAT(refusal(StageKind::Fragment, too_much + "void main() {}"), HasSubstr("do not fit into 32 locations"));
}

std::string repeat(const std::string& text, int times) {
  std::string result;
  for (int i = 0; i < times; ++i) result += text;
  return result;
}

TEST(MslBackend, HostileTextsAreRefusedBeforeTheyCostMuch) {
  std::string doubling = "struct S0 { float a; };\n";
  std::string laughing;
  for (int i = 1; i < 60; ++i) {
    const std::string last = "S" + std::to_string(i - 1);
    doubling += "struct S" + std::to_string(i) + " { " + last + " a, b; };\n";
    laughing += "#/**/define " + last + " S" + std::to_string(i) + "+S" + std::to_string(i) + "\n";
  }
  const struct {
    std::string text;
    const char* message;
  } cases[] = {
      {doubling + "layout(binding = 0) uniform B { S59 s; };\nvoid main() {}", "structures too large"},
      {laughing + "void main() { float S59 = 1.0; S59 = S0; }", "still defines macros"},
      {"void main() { float a[2000000000]; a[1] = 1.0; }", "variables of more than 65536 numbers"},
      {"void main() { float a[60000][60000][60000]; a[1][2][3] = 1.0; }", "variables of more than 65536 numbers"},
      {"layout(binding = 0) uniform B { vec4 a[5000]; };\nvoid main() { vec4 b = a[1]; }", "more than 65536 bytes"},
      {"layout(binding = 0) uniform B { vec4 c; mat4 a[1024]; };\nvoid main() { mat4 b = a[1]; }",
       "more than 65536 bytes"},
      {"layout(binding = 0) uniform B { float a[4097]; };\nvoid main() { float b = a[1]; }", "more than 65536 bytes"},
      {"void main() { float a" + repeat("[1]", 10000) + "; }", "rows of values too long"},
      {"void main() { float a = (1.0" + repeat(", 1.0", 15000) + "); }", "rows of values too long"},
      {"void main() { float a = 1.0; " + repeat("if (a > 0.5) a += 1.0; ", 2000) + "}", "more than 800 branches"},
      {"void main() { " + repeat(";", 200000) + "}", "too long"},
  };
  const std::clock_t start = std::clock();
  for (const auto& [text, message] : cases)
    EXPECT_THAT(refusal(StageKind::Fragment, text), HasSubstr(message)) << text.substr(0, 200);
  EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
}

TEST(MslBackend, RefusalsSayWhatIsWrongAndWhere) {
  const struct {
    std::string text;
    const char* message;
  } cases[] = {
      {"void helper() {}", "the fragment stage has no entry point: its source defines no `main` function"},
      {"void main() {\n  float a = lost;\n}\n",
       "error: GLSL parse failed: 'lost' : undeclared identifier (in generated/fragment.glsl, line 5: `float a = "
       "lost;`)\n  --> generated/fragment.glsl:5:13\n"},
      {"void main() { float a = " + std::string(44, '(') + "1.0" + std::string(44, ')') + "; }",
       "the fragment source nests brackets or chains operators too deeply to translate (depth measure 137, limit 128)"},
      {"layout(binding = 0, set = 1) uniform B { vec4 a; };\nvoid main() {}",
       "metal binding map cannot cover global `B`: it uses descriptor set 1"},
      {"uniform sampler loose;\nvoid main() {}",
       "metal binding map cannot cover global `loose`: it has no binding and no slot can be invented"},
      {"layout(binding = 0) uniform samplerCube sky;\nvoid main() {}",
       "metal binding map cannot cover global `sky`: it is a handle that is neither a texture nor a sampler, which the "
       "Metal target does not support"},
      {"layout(push_constant) uniform P { vec4 a; } pushed;\nvoid main() {}",
       "metal binding map cannot cover global `pushed`: it is immediate (push-constant) data, which the host cannot "
       "bind"},
      {"#extension GL_EXT_shader_explicit_arithmetic_types_float64 : enable\nvoid main() { double d = 1.0lf; }",
       "validation failed: the module needs capability 10"},
  };
  for (const auto& [text, message] : cases) EXPECT_THAT(refusal(StageKind::Fragment, text), HasSubstr(message)) << text;

  const auto wrong_stage = MslBackend().compile(StageKind::Vertex, {StageKind::Fragment, ""});
  EXPECT_EQ(wrong_stage.error().text(),
            "invalid shader request: a legalized fragment source cannot be compiled as the vertex stage");
}

}  // namespace
}  // namespace xlat::backend
