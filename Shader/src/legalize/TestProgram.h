// For tests: makes programs legal, and has the shader-language library compile what comes out.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "backend/MslBackend.h"
#include "legalize/Legalize.h"

namespace xlat::legalize {

// Nothing for texts that compile.
inline std::string complaint(const LegalProgram& program) {
  for (const auto* stage : {&program.vertex, &program.fragment}) {
    if (!*stage) continue;
    const auto compiled = backend::compile_glsl((*stage)->kind, (*stage)->text);
    if (!compiled) return compiled.error().text() + (*stage)->text;
  }
  return {};
}

// A program that has to compile.
inline LegalProgram legal(const LegalizeInput& input) {
  auto program = legalize(input);
  if (!program) throw std::runtime_error(program.error().message());
  EXPECT_EQ(complaint(*program), "");
  return *std::move(program);
}

inline LegalProgram legal(std::string_view vertex, std::string_view fragment) {
  return legal({.vertex = vertex, .fragment = fragment, .high_bindings = true});
}

inline std::string refusal(const LegalizeInput& input) {
  const auto program = legalize(input);
  return program ? "" : program.error().message();
}

}  // namespace xlat::legalize
