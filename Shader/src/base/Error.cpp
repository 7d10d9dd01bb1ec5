#include "base/Error.h"

#include "base/Text.h"

namespace xlat::error {
namespace {

std::string text_of(const Request& error) { return error.message; }
std::string text_of(const Include& error) { return error.text(); }
std::string text_of(const Uniform& error) { return error.message; }
std::string text_of(const Binding& error) { return error.message; }
std::string text_of(const Reflection& error) { return error.message; }

std::string text_of(const Failed& error) {
  if (error.diagnostics.empty()) return "shader failed without a diagnostic";
  std::string text;
  for (const FailedDiagnostic& failed : error.diagnostics) {
    if (!text.empty()) text += '\n';
    text += failed.diagnostic.render(error.shader_name, failed.source);
  }
  return text;
}

std::string text_of(const MissingEntryPoint& error) {
  return "the " + std::string(request::stage_word(error.stage)) +
         " stage has no entry point: its source defines no `main` function";
}

std::string text_of(const NonFiniteDefault& error) {
  return "the default value of uniform " + text::quote(error.uniform) + " is not a finite number";
}

std::string text_of(const Internal& error) {
  return "the shader layer failed internally" + (error.fault ? ": " + *error.fault : "");
}

}  // namespace

ShaderError ShaderError::from_panic(std::exception_ptr fault) {
  try {
    std::rethrow_exception(fault);
  } catch (const std::exception& standard) {
    return {Internal{standard.what()}};
  } catch (...) {
    return {Internal{}};
  }
}

ShaderError ShaderError::source_failure(std::string shader_name, std::vector<FailedDiagnostic> diagnostics) {
  return {Failed{std::move(shader_name), std::move(diagnostics)}};
}

ShaderError ShaderError::named(std::string_view shader_name) const {
  ShaderError result = *this;
  if (auto* failed = std::get_if<Failed>(&result.kind); failed && !failed->shader_name)
    failed->shader_name = shader_name;
  return result;
}

std::string ShaderError::text() const {
  return text::sanitize(std::visit([](const auto& error) { return text_of(error); }, kind));
}

}  // namespace xlat::error
