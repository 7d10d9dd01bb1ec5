#include "Scene/Parse/Shaders/ThreadShaderState.h"

#include <cstddef>
#include <utility>

namespace zadaradud {

constexpr std::size_t kMaxPrograms = 128;

ThreadShaderState& ThreadShaderState::OfThisThread() {
  thread_local ThreadShaderState state;
  return state;
}

std::shared_ptr<const StoredProgram> ThreadShaderState::Recall(std::string_view request) const {
  const auto* program = Find(programs_, request);
  return program ? *program : nullptr;
}

void ThreadShaderState::Remember(std::shared_ptr<const StoredProgram> program) {
  const std::string& request = program->request;
  if (programs_.insert_or_assign(request, program).second) order_.push_back(request);
  if (order_.size() <= kMaxPrograms) return;
  programs_.erase(order_.front());
  order_.pop_front();
}

void ThreadShaderState::Clear() {
  programs_.clear();
  order_.clear();
}

}  // namespace zadaradud
