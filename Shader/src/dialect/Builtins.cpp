#include "dialect/Builtins.h"

#include <array>

#include "base/NameTable.h"

namespace xlat::dialect::builtins {
namespace {

struct Name {
  std::string_view name;
};

constexpr auto kDialectCalls = NameTable(std::to_array<Name>({
    {"mul"},
    {"ddx"},
    {"ddy"},
    {"frac"},
    {"lerp"},
    {"fmod"},
    {"clip"},
    {"atan2"},
    {"log10"},
    {"rsqrt"},
    {"saturate"},
    {"asint"},
    {"asuint"},
    {"asfloat"},
    {"countbits"},
    {"firstbitlow"},
    {"firstbithigh"},
    {"CAST2"},
    {"CAST3"},
    {"CAST4"},
    {"CASTU"},
    {"CASTF"},
    {"CASTI"},
    {"CAST4U"},
    {"CAST3X3"},
    {"tex2D"},
    {"tex2DLod"},
    {"texture2D"},
    {"texture2DLod"},
    {"texLoad2D"},
    {"texSample2D"},
    {"texSample3D"},
    {"texSample2DLod"},
    {"texSample2DCompare"},
    {"texSample2DBackBuffer"},
    {"MAKE_SAMPLER2D_ARGUMENT"},
    {"MAKE_SAMPLER2D_COMPARE_ARGUMENT"},
}));

struct Refusal {
  std::string_view name;
  std::string_view replacement = {};
};

constexpr auto kRefused = NameTable(std::to_array<Refusal>({
    {"texture", "texSample2D"},
    {"texture2D", "texSample2D"},
    {"tex2D", "texSample2D"},
    {"textureLod", "texSample2DLod"},
    {"texture2DLod", "texSample2DLod"},
    {"tex2DLod", "texSample2DLod"},
    {"texelFetch", "texLoad2D"},
    {"textureSize"},
    {"fract", "frac"},
    {"inversesqrt", "rsqrt"},
    {"atan", "atan2"},
    {"roundEven"},
    {"asinh"},
    {"acosh"},
    {"atanh"},
    {"dFdx", "ddx"},
    {"dFdy", "ddy"},
    {"dFdxFine"},
    {"dFdyFine"},
    {"dFdxCoarse"},
    {"dFdyCoarse"},
    {"fwidthFine"},
    {"fwidthCoarse"},
    {"inverse"},
    {"outerProduct"},
    {"matrixCompMult"},
    {"lessThan"},
    {"lessThanEqual"},
    {"greaterThan"},
    {"greaterThanEqual"},
    {"equal"},
    {"notEqual"},
    {"not"},
    {"fma"},
    {"floatBitsToInt", "asint"},
    {"floatBitsToUint", "asuint"},
    {"intBitsToFloat", "asfloat"},
    {"uintBitsToFloat", "asfloat"},
    {"packHalf2x16"},
    {"unpackHalf2x16"},
    {"bitCount", "countbits"},
    {"findLSB", "firstbitlow"},
    {"findMSB", "firstbithigh"},
    {"interpolateAtCentroid"},
}));

// The other functions of GLSL that a shader may define for itself. The shader-language library keeps those of its
// extensions as well, asked for or not, and many authors have a `max3` of their own.
constexpr auto kOtherFunctions = NameTable(std::to_array<Name>({
    {"absoluteDifference"},
    {"addSaturate"},
    {"average"},
    {"averageRounded"},
    {"bitfieldExtract"},
    {"bitfieldInsert"},
    {"bitfieldReverse"},
    {"countLeadingZeros"},
    {"countTrailingZeros"},
    {"imulExtended"},
    {"interpolateAtOffset"},
    {"interpolateAtSample"},
    {"max3"},
    {"mid3"},
    {"min3"},
    {"multiply32x16"},
    {"pack16"},
    {"pack32"},
    {"packSnorm2x16"},
    {"packSnorm4x8"},
    {"packUnorm2x16"},
    {"packUnorm4x8"},
    {"subtractSaturate"},
    {"uaddCarry"},
    {"umulExtended"},
    {"unpack16"},
    {"unpack8"},
    {"unpackSnorm2x16"},
    {"unpackSnorm4x8"},
    {"unpackUnorm2x16"},
    {"unpackUnorm4x8"},
    {"usubBorrow"},
}));

struct Variable {
  std::string_view name;
  std::string_view type;
};

constexpr auto kVariables = NameTable(std::to_array<Variable>({
    {"gl_Position", "vec4"},
    {"gl_FragCoord", "vec4"},
    {"gl_FragColor", "vec4"},
    {"gl_PointCoord", "vec2"},
    {"gl_PointSize", "float"},
    {"gl_FragDepth", "float"},
    {"gl_FrontFacing", "bool"},
    {"gl_VertexID", "uint"},
    {"gl_InstanceID", "uint"},
    {"gl_VertexIndex", "uint"},
    {"gl_InstanceIndex", "uint"},
}));

struct Classed {
  std::string_view name;
  Class value;
};

constexpr auto kClasses = NameTable(std::to_array<Classed>({
    {"sin", Class::OneFloating},
    {"cos", Class::OneFloating},
    {"tan", Class::OneFloating},
    {"exp", Class::OneFloating},
    {"log", Class::OneFloating},
    {"asin", Class::OneFloating},
    {"acos", Class::OneFloating},
    {"sinh", Class::OneFloating},
    {"cosh", Class::OneFloating},
    {"tanh", Class::OneFloating},
    {"exp2", Class::OneFloating},
    {"log2", Class::OneFloating},
    {"sqrt", Class::OneFloating},
    {"ceil", Class::OneFloating},
    {"dFdx", Class::OneFloating},
    {"dFdy", Class::OneFloating},
    {"floor", Class::OneFloating},
    {"fract", Class::OneFloating},
    {"trunc", Class::OneFloating},
    {"round", Class::OneFloating},
    {"fwidth", Class::OneFloating},
    {"radians", Class::OneFloating},
    {"degrees", Class::OneFloating},
    {"normalize", Class::OneFloating},
    {"inversesqrt", Class::OneFloating},
    {"abs", Class::OneSigned},
    {"sign", Class::OneSigned},
    {"pow", Class::TwoAlike},
    {"atan", Class::TwoAlike},
    {"reflect", Class::TwoAlike},
    {"min", Class::MinMax},
    {"max", Class::MinMax},
    {"mod", Class::Mod},
    {"step", Class::Step},
    {"smoothstep", Class::Smoothstep},
    {"clamp", Class::Clamp},
    {"mix", Class::Mix},
    {"dot", Class::Measure},
    {"length", Class::Measure},
    {"distance", Class::Measure},
    {"cross", Class::Cross},
    {"transpose", Class::MatrixFunction},
    {"determinant", Class::MatrixFunction},
    {"any", Class::Test},
    {"all", Class::Test},
    {"isnan", Class::Test},
    {"isinf", Class::Test},
    {"texture", Class::Texture},
    {"textureLod", Class::Texture},
    {"texelFetch", Class::Texture},
    {"textureSize", Class::Texture},
    {"textureGrad", Class::Texture},
    {"textureProj", Class::Texture},
    {"textureOffset", Class::Texture},
    {"textureGather", Class::Texture},
    {"textureProjLod", Class::Texture},
    {"textureQueryLod", Class::Texture},
    {"textureLodOffset", Class::Texture},
    {"textureQueryLevels", Class::Texture},
    {"modf", Class::AsWritten},
    {"frexp", Class::AsWritten},
    {"ldexp", Class::AsWritten},
    {"refract", Class::AsWritten},
    {"faceforward", Class::AsWritten},
}));

}  // namespace

bool is_dialect_call(std::string_view name) { return kDialectCalls.find(name) != nullptr; }

std::optional<std::string> we_refused_call(std::string_view name, std::size_t argument_count) {
  const Refusal* refusal = kRefused.find(name);
  // atan(x) is the dialect's own; only the form with two arguments has another name there.
  if (!refusal || (name == "atan" && argument_count != 2)) return std::nullopt;

  std::string text = "a GLSL built-in Zirevavev Ozaraz's HLSL dialect does not have; it refuses the stage";
  if (!refusal->replacement.empty()) text.append("; the dialect writes `").append(refusal->replacement).append("`");
  return text;
}

bool is_glsl_function(std::string_view name) {
  return kClasses.find(name) || kOtherFunctions.find(name) || (kRefused.find(name) && !kDialectCalls.find(name));
}

std::optional<ty::Ty> builtin_variable(std::string_view name) {
  const Variable* variable = kVariables.find(name);
  if (!variable) return std::nullopt;
  return ty::builtin_type(variable->type);
}

std::optional<Class> class_of(std::string_view name) {
  const Classed* classed = kClasses.find(name);
  if (!classed) return std::nullopt;
  return classed->value;
}

}  // namespace xlat::dialect::builtins
