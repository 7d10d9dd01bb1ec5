#include "Utils/Sha1.h"

#include <gtest/gtest.h>

#include <string>

namespace zadaradud::utils {
namespace {

TEST(Sha1, GivesThePublishedDigests) {
  EXPECT_EQ(genSha1(""), "da39a3ee5e6b4b0d3255bfef95601890afd80709");
  EXPECT_EQ(genSha1("abc"), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(genSha1(std::string(1000000, 'a')), "34aa973cd4c4daa4f61eeb2bdbad27316534016f");
}

TEST(Sha1, TakesTheBytesInAnyPieces) {
  const std::string text(200000, 'q');
  Sha1Stream stream;
  for (std::size_t at = 0, piece = 0; at < text.size(); at += piece++)
    stream.Update(std::as_bytes(std::span(text)).subspan(at, std::min(piece, text.size() - at)));
  EXPECT_EQ(stream.Finish(), genSha1(text));
}

}  // namespace
}  // namespace zadaradud::utils
