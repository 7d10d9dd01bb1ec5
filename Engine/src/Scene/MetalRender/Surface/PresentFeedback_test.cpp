#include "Scene/MetalRender/Surface/PresentFeedback.h"

#include <gmock/gmock.h>

#include "Utils/RendererCounters.h"

namespace zadaradud {
namespace {

TEST(PresentFeedback, SortsIntervalsByHowLateTheyAre) {
  RendererCounters::s_enabled = true;
  RendererCounters counters;
  const auto words = [&] {
    return std::vector{counters.Get(11), counters.Get(12), counters.Get(13), counters.Get(14), counters.Get(15)};
  };
  PresentFeedback feedback;
  const std::uint64_t first = feedback.Restart(&counters, 0.016666667);
  for (const double time : {1.0, 1.017, 0.0, 1.057, 1.107, 1.1, 1.124}) feedback.Record(time, first);
  EXPECT_THAT(words(), ::testing::ElementsAre(6, 1, 2, 1, 1));
  EXPECT_EQ(counters.Get(19), 16667u);

  const std::uint64_t second = feedback.Restart(&counters, 0.01);
  feedback.Record(2, first);
  feedback.Record(3, second);
  feedback.Detach();
  feedback.Record(4, second);
  EXPECT_THAT(words(), ::testing::ElementsAre(7, 1, 2, 1, 1)) << "one report, and no interval across the restart";
  RendererCounters::s_enabled = false;
}

}  // namespace
}  // namespace zadaradud
