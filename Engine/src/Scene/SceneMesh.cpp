#include "Scene/SceneMesh.h"

namespace zadaradud {

void SceneMesh::MarkChanged() {
  revision_.fetch_add(1, std::memory_order_release);
  if (sharedRevision) sharedRevision->fetch_add(1, std::memory_order_release);
}

std::uint64_t SceneMesh::Revision() const {
  return (sharedRevision ? *sharedRevision : revision_).load(std::memory_order_acquire);
}

}  // namespace zadaradud
