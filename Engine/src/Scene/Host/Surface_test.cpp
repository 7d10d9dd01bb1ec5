#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <thread>

#include "Platform/Dispatch/MainQueue.h"
#include "Scene/Host/PointerInput.h"
#include "Scene/Host/PosterMailbox.h"
#include "Scene/Host/PreviewImage.h"
#include "Scene/Host/StillPreview.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using std::chrono::seconds;

TEST(PosterMailbox, AnswersTheLatestRequestWithItsContext) {
  const auto layer = gpu::makeLayer(gpu::makeScreen({.id = 5}), 4, 4, 1);
  PosterMailbox::Clock::time_point now{seconds(100)};
  const auto mailbox = std::make_shared<PosterMailbox>(layer, [&now] { return now; });
  mailbox->start();
  int triggered = 0;
  mailbox->setTrigger([&] { ++triggered; });
  std::vector<std::string> answers;
  const auto observation =
      dispatch::notificationCentre().observe(std::string(kDesktopPosterReady), layer.get(), [&](const auto& answer) {
        EXPECT_EQ(std::get<std::vector<std::byte>>(answer.info.find("pixels")->second).size(), 4u);
        answers.push_back(std::get<std::string>(answer.info.find("context")->second));
      });
  const auto deliver = [&] {
    mailbox->ready(std::vector<std::byte>(4), 1, 1, true);
    dispatch::mainQueue().pump();
  };

  EXPECT_TRUE(mailbox->wanted()) << "a new surface answers by itself";
  deliver();
  EXPECT_FALSE(mailbox->wanted());
  std::thread([&] {
    for (const char* context : {"first", "second"})
      dispatch::notificationCentre().post(kRequestDesktopPoster, layer.get(), {{"context", std::string(context)}});
  }).join();
  EXPECT_EQ(triggered, 2);
  EXPECT_TRUE(mailbox->wanted());
  EXPECT_FALSE(mailbox->wanted()) << "one attempt at a time";
  now += seconds(2);
  EXPECT_TRUE(mailbox->wanted()) << "the first attempt never came back";
  deliver();
  deliver();
  EXPECT_EQ(answers, (std::vector<std::string>{"", "second"}));

  mailbox->setTrigger([&] { mailbox->setTrigger({}); });  // as a renderer does that goes at that moment
  dispatch::notificationCentre().post(kRequestDesktopPoster, layer.get());
}

// A wallpaper at rest draws no frame that could ask.
TEST(PosterMailbox, AsksAgainForWhatACaptureLeftUnanswered) {
  const auto layer = gpu::makeLayer(nullptr, 4, 4, 1);
  PosterMailbox::Clock::time_point now{seconds(100)};
  std::atomic<int> triggered = 0;
  const auto mailbox = std::make_shared<PosterMailbox>(layer, [&now] { return now; });
  mailbox->start();
  mailbox->setTrigger([&] { ++triggered; });
  const std::vector<std::byte> pixels(4);

  ASSERT_TRUE(mailbox->wanted());
  dispatch::notificationCentre().post(kRequestDesktopPoster, layer.get());
  mailbox->ready(pixels, 1, 1, true);
  mailbox->askAgainIfWaiting();
  EXPECT_EQ(triggered, 2) << "at once, for the request that met a capture on its way";

  ASSERT_TRUE(mailbox->wanted());
  now += std::chrono::milliseconds(1950);
  const auto stale = PosterMailbox::Clock::now();
  mailbox->askAgainIfWaiting();
  ASSERT_TRUE(dispatch::mainQueue().pumpUntil([&] { return triggered == 3; }, testing::Patience()));
  EXPECT_GE(PosterMailbox::Clock::now() - stale, std::chrono::milliseconds(50)) << "when the two seconds are over";

  mailbox->ready(pixels, 1, 1, true);
  mailbox->askAgainIfWaiting();
  EXPECT_EQ(triggered, 3) << "nobody waits";
}

TEST(PosterMailbox, TakesAPictureWithItThatTheMainThreadNeverFetched) {
  const auto layer = gpu::makeLayer(nullptr, 4, 4, 1);
  auto mailbox = std::make_shared<PosterMailbox>(layer);
  mailbox->start();
  int answers = 0;
  const auto observation = dispatch::notificationCentre().observe(std::string(kDesktopPosterReady), layer.get(),
                                                                  [&](const auto&) { ++answers; });
  ASSERT_TRUE(mailbox->wanted());
  mailbox->ready(std::vector<std::byte>(4), 1, 1, true);
  const std::weak_ptr<PosterMailbox> gone = mailbox;
  mailbox.reset();
  EXPECT_TRUE(gone.expired()) << "nothing in the queue keeps it";
  dispatch::mainQueue().pump();
  EXPECT_EQ(answers, 0);
}

TEST(PosterMailbox, AnswersWithoutAContextThatIsNoText) {
  const auto layer = gpu::makeLayer(nullptr, 4, 4, 1);
  const auto mailbox = std::make_shared<PosterMailbox>(layer);
  mailbox->start();
  std::string answer;
  const auto observation = dispatch::notificationCentre().observe(
      std::string(kDesktopPosterReady), layer.get(),
      [&](const auto& ready) { answer = std::get<std::string>(ready.info.at("context")); });
  const std::pair<std::string, bool> cases[] = {{"K\xc3\xbc \xe2\x82\xac \xf0\x9f\x9a\x82", true},
                                                {"cut \xe2\x82", false},
                                                {"\x80", false},
                                                {"\xc0\xaf", false},
                                                {"\xed\xa0\x80", false},
                                                {"\xf4\x90\x80\x80", false}};
  for (const auto& [context, valid] : cases) {
    answer = "none";
    dispatch::notificationCentre().post(kRequestDesktopPoster, layer.get(), {{"context", context}});
    ASSERT_TRUE(mailbox->wanted());
    mailbox->ready(std::vector<std::byte>(4), 1, 1, true);
    dispatch::mainQueue().pump();
    EXPECT_EQ(answer, valid ? context : "");
  }
}

TEST(PreviewImage, ComesFromTheWallpapersFolderOnly) {
  const testing::TemporaryFolder folder;
  folder.Write("outside.png", "x");
  folder.Write("paper/preview.png", "x");
  folder.Write("paper/own.jpg", "x");
  std::filesystem::create_symlink("../outside.png", folder.path() / "paper/link.png");
  const std::filesystem::path paper = folder.path() / "paper";
  const auto preview = [&](const std::string& declared) {
    folder.Write("paper/project.json", R"({"preview":")" + declared + "\"}");
    return std::filesystem::path(surface::FindPreviewImage((paper / "project.json").string())).filename();
  };
  EXPECT_EQ(preview("own.jpg"), "own.jpg");
  for (const char* refused : {"../outside.png", "link.png", "/etc/hostname", "missing.png"})
    EXPECT_EQ(preview(refused), "preview.png") << refused;
  folder.Write("paper/preview.jpg", "x");
  EXPECT_EQ(preview(""), "preview.jpg");
  EXPECT_EQ(surface::FindPreviewImage(""), "");
}

TEST(StillPreview, FillsTheSurfaceWithAnUprightPicture) {
  const testing::TemporaryFolder folder;
  const std::string path = folder.path() / "preview.jpg";
  // Stored on its side: red is on top once it is turned.
  ASSERT_EQ(std::system(("convert -size 2000x4000 xc:red xc:blue +append -quality 95 " + path).c_str()), 0);
  std::string jpeg = testing::ReadFile(path);
  const std::string exif(
      "\xFF\xE1\x00\x22"
      "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0",
      36);
  jpeg.insert(2, exif);
  std::ofstream(path, std::ios::binary) << jpeg;

  const auto screen = gpu::makeScreen({.id = 6});
  const auto layer = gpu::makeLayer(screen, 20, 20, 1);
  surface::StillPreview still;
  std::string error;
  ASSERT_TRUE(still.Show(layer, path, error)) << error;
  EXPECT_EQ(still.pictureSize(), (std::array<std::uint32_t, 2>{4000, 4000}));
  std::uint32_t width = 0, height = 0;
  std::vector<std::byte> picture;
  ASSERT_TRUE(dispatch::mainQueue().pumpUntil(
      [&] { return !(picture = screen->picture(*layer, width, height)).empty(); }, testing::Patience()));
  EXPECT_GT(std::to_integer<int>(picture[2]), 240) << "red on top";
  EXPECT_GT(std::to_integer<int>(picture[picture.size() - 4]), 240) << "blue below";

  // As a scene in extended range leaves the layer. Half floats near 1 begin with 0x3B or 0x3C.
  layer->setOutput({gpu::Format::RGBA16F, gpu::ColorSpace::ExtendedLinearSRGB, true});
  const std::string small = folder.path() / "red.png";
  ASSERT_EQ(std::system(("convert -size 2x2 xc:red " + small).c_str()), 0);
  ASSERT_TRUE(still.Show(layer, small, error)) << error;
  ASSERT_TRUE(dispatch::mainQueue().pumpUntil(
      [&] { return (picture = screen->picture(*layer, width, height)).size() == 20 * 20 * 8; }, testing::Patience()));
  EXPECT_GE(std::to_integer<int>(picture[1]), 0x3B);

  EXPECT_FALSE(still.Show(layer, "/nowhere.png", error));
  EXPECT_EQ(error, "the preview picture cannot be read: /nowhere.png");
  EXPECT_TRUE(still.shown());
}

TEST(PointerInput, KeepsWhatHappenedBetweenTwoFrames) {
  PointerInput pointer;
  pointer.move(0.25, std::nan(""));
  pointer.enter(true);
  const PointerInput::State entered = pointer.take();
  EXPECT_EQ(entered.x, 0.25f);
  EXPECT_EQ(entered.y, 0.5f);
  EXPECT_TRUE(entered.inside);
  pointer.move(3, -1);
  EXPECT_TRUE(pointer.press(3, true));
  EXPECT_FALSE(pointer.press(3, true));
  EXPECT_TRUE(pointer.press(3, false));
  for (const int none : {-1, 32}) EXPECT_FALSE(pointer.press(none, true));
  pointer.setHeld(0b101);
  EXPECT_TRUE(pointer.press(0, false));
  const PointerInput::State now = pointer.take();
  EXPECT_EQ(now.x, 1);
  EXPECT_EQ(now.held, 0b100u);
  EXPECT_EQ(now.pressed, 0b1000u);
  EXPECT_EQ(now.released, 0b1001u);
  EXPECT_EQ(pointer.take().released, 0u);
}

}  // namespace
}  // namespace zadaradud
