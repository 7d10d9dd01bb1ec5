// SHA-1 digests as 40 lower-case hexadecimal digits: the keys of cached shader programs and video clips.
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>

struct evp_md_ctx_st;

namespace zadaradud::utils {

class Sha1Stream {
 public:
  Sha1Stream();
  ~Sha1Stream();
  void Update(std::span<const std::byte> bytes);
  std::string Finish();  // once

 private:
  std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> context_;
};

std::string genSha1(std::span<const std::byte> bytes);
inline std::string genSha1(std::string_view text) { return genSha1(std::as_bytes(std::span(text))); }

}  // namespace zadaradud::utils
