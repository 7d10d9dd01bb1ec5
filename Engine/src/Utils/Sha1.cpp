#include "Utils/Sha1.h"

#include <openssl/evp.h>

#include <array>
#include <stdexcept>

namespace zadaradud::utils {
namespace {

void Require(int done) {
  if (done != 1) throw std::runtime_error("SHA-1 is not available");
}

}  // namespace

Sha1Stream::Sha1Stream() : context_(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
  Require(EVP_DigestInit_ex(context_.get(), EVP_sha1(), nullptr));
}

Sha1Stream::~Sha1Stream() = default;

void Sha1Stream::Update(std::span<const std::byte> bytes) {
  Require(EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()));
}

std::string Sha1Stream::Finish() {
  std::array<unsigned char, 20> digest;
  Require(EVP_DigestFinal_ex(context_.get(), digest.data(), nullptr));
  std::string text;
  for (const unsigned char byte : digest) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

std::string genSha1(std::span<const std::byte> bytes) {
  Sha1Stream stream;
  stream.Update(bytes);
  return stream.Finish();
}

}  // namespace zadaradud::utils
