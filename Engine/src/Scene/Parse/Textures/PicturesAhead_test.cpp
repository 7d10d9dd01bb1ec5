#include "Scene/Parse/Textures/PicturesAhead.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <stdexcept>

namespace zadaradud {
namespace {

std::shared_ptr<Image> Named(const std::string& name) {
  auto image = std::make_shared<Image>();
  image->name = name;
  return image;
}

std::vector<std::string> FiftyNames() {
  std::vector<std::string> names;
  for (int i = 0; i < 50; ++i) names.push_back(std::to_string(i));
  return names;
}

TEST(PicturesAhead, AreReadOnce) {
  std::atomic<int> read = 0;
  PicturesAhead pictures(FiftyNames(), [&](const std::string& name) {
    ++read;
    return name == "7" ? nullptr : Named(name);
  });
  for (const std::string& name : FiftyNames()) {
    const auto picture = pictures.take(name);
    if (!picture) {
      ++read;  // nobody had begun, so it is ours to read
    } else {
      EXPECT_EQ(*picture ? (*picture)->name : "7", name);
    }
  }
  EXPECT_EQ(read, 50);
  EXPECT_FALSE(pictures.take("0")) << "taken before";
  EXPECT_FALSE(pictures.take("another"));
}

TEST(PicturesAhead, DoNotFillTheMemoryWhileNobodyTakesThem) {
  std::atomic<int> read = 0;
  {
    const PicturesAhead pictures(FiftyNames(), [&](const std::string& name) {
      ++read;
      return Named(name);
    });
  }
  EXPECT_LE(read, 4);
}

TEST(PicturesAhead, LeaveWhatFailsToWhoeverAsks) {
  std::latch begun(1);
  PicturesAhead pictures({"huge"}, [&](const std::string&) -> std::shared_ptr<Image> {
    begun.count_down();
    throw std::bad_alloc();
  });
  begun.wait();
  EXPECT_FALSE(pictures.take("huge"));
}

}  // namespace
}  // namespace zadaradud
