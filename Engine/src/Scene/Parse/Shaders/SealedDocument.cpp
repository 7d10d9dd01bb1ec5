#include "Scene/Parse/Shaders/SealedDocument.h"

#include "Utils/Sha1.h"

namespace zadaradud {
namespace {

constexpr std::string_view kSeal = ",\"written_sha1\":\"";

std::string SealOf(std::string_view content) { return std::string(kSeal) + utils::genSha1(content) + "\"}"; }

}  // namespace

std::string Sealed(std::string object) {
  object.pop_back();
  return object + SealOf(object);
}

bool IsIntact(std::string_view sealed) {
  const std::size_t end = sealed.rfind(kSeal);
  return end != sealed.npos && sealed.substr(end) == SealOf(sealed.substr(0, end));
}

}  // namespace zadaradud
