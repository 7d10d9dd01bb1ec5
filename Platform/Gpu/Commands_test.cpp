// Command buffers from several threads, dropped, failed and finished in order.
#include <latch>
#include <random>
#include <thread>

#include "Platform/Gpu/TestDrawing.h"

namespace gpu {
namespace {

using CommandsTest = DrawingTest;

TEST_F(CommandsTest, ThreadsCommitAtOnceAndEachHearsOfItsOwnInOrder) {
  constexpr int kThreads = 4, kBuffers = 25;
  std::vector<std::thread> threads;
  std::latch start(kThreads);
  std::array<std::vector<int>, kThreads> finished;
  std::array<Pixel, kThreads> last{};
  for (int thread = 0; thread < kThreads; ++thread) {
    threads.emplace_back([&, thread] {
      const auto own = device->makeQueue();
      const auto output = target(16, 16);
      const auto picture = device->makeTexture({.format = Format::RGBA8});
      const auto pipeline = testPipeline(*device, "fullScreen", "texel", Format::RGBA8);
      start.arrive_and_wait();
      Ref<CommandBuffer> buffer;
      for (int i = 0; i < kBuffers; ++i) {
        // Written between two frames: only the later one may see it.
        const Pixel colour{uint8_t(i), uint8_t(thread), 0, 255};
        picture->write({.width = 1, .height = 1}, 0, colour.data(), 4, 0);
        buffer = own->commandBuffer();
        const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear}});
        encoder->setPipeline(pipeline);
        encoder->setTexture(Stage::Fragment, picture, 0);
        encoder->draw(Prim::Triangles, 0, 3);
        encoder->end();
        buffer->onCompleted([&, thread, i](Status status) {
          if (status == Status::Completed) finished[size_t(thread)].push_back(i);
        });
        buffer->commit();
      }
      const Pixel next{99, 99, 99, 99};
      picture->write({.width = 1, .height = 1}, 0, next.data(), 4, 0);
      buffer->wait();
      EXPECT_EQ(buffer->status(), Status::Completed);
      last[size_t(thread)] = pixels(output)[0];
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (int thread = 0; thread < kThreads; ++thread) {
    ASSERT_EQ(finished[size_t(thread)].size(), size_t(kBuffers));
    EXPECT_TRUE(std::is_sorted(finished[size_t(thread)].begin(), finished[size_t(thread)].end()));
    EXPECT_EQ(last[size_t(thread)], (Pixel{kBuffers - 1, uint8_t(thread), 0, 255}));
  }
}

TEST_F(CommandsTest, ABufferKeepsWhatItUsesAndADroppedOneLetsGo) {
  const auto output = target(4, 4);
  const auto token = std::make_shared<int>();
  bool called = false;
  std::weak_ptr<Texture> used;
  const auto record = [&] {
    const auto picture = device->makeTexture({.format = Format::RGBA8, .width = 4, .height = 4});
    const std::vector<Pixel> red(16, kRed);
    picture->write({.width = 4, .height = 4}, 0, red.data(), 16, 0);
    used = picture;
    auto buffer = queue->commandBuffer();
    const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear}});
    encoder->setPipeline(testPipeline(*device, "fullScreen", "texel", Format::RGBA8));
    encoder->setTexture(Stage::Fragment, picture, 0);
    encoder->draw(Prim::Triangles, 0, 3);
    buffer->onCompleted([&called, token](Status) { called = true; });
    return buffer;  // with its encoder ended by its destructor
  };
  record();
  EXPECT_EQ(token.use_count(), 1);
  EXPECT_FALSE(called);
  EXPECT_EQ(queue->commandBuffer()->status(), Status::Recording);

  const auto buffer = record();
  EXPECT_TRUE(used.expired()) << "nobody outside holds it";
  buffer->commit();
  buffer->commit();
  buffer->wait();
  EXPECT_TRUE(called);
  EXPECT_EQ(token.use_count(), 1);
  EXPECT_EQ(pixels(output)[7], kRed);
  EXPECT_FALSE(buffer->render({.color = {.texture = output}})) << "after the commit";
}

TEST_F(CommandsTest, AHandlerMayReadPicturesAndBeTheLastToKnowTheDevice) {
  std::latch done(1);
  Pixel seen{};
  {
    auto output = target(1, 1);
    const auto buffer = queue->commandBuffer();
    buffer->render({.color = {.texture = output, .load = Load::Clear, .clear = {0, 1, 0, 1}}})->end();
    buffer->onCompleted([&, output = std::move(output)](Status) mutable {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));  // until the test has let go
      output->read({.width = 1, .height = 1}, 0, seen.data(), 4, 0);
      output = nullptr;
      done.count_down();
    });
    buffer->commit();
    queue = nullptr;
    device = nullptr;
  }
  done.wait();
  EXPECT_EQ(seen, kGreen);
}

// Everything that can be made, as long as it can be made. Answers whether all of it worked.
bool makeEverything(const Ref<Device>& device) {
  const auto queue = device->makeQueue();
  const auto buffer = device->makeBuffer(64);
  const auto texture = device->makeTexture({.format = Format::RGBA8, .usage = Read | Target});
  const auto sampler = device->makeSampler({});
  const auto depth = device->makeDepthState(Compare::Less, true);
  std::string error;
  const auto library = device->makeLibrary({.text = "full screen",
                                            .entries = {{"fullScreen", Stage::Vertex, code(FullScreen_vert)},
                                                        {"sample", Stage::Fragment, code(Sample_frag)}}},
                                           error);
  if (!queue || !buffer || !texture || !sampler || !depth) return false;
  if (!library) return error.empty();
  const auto pipeline = device->makePipeline(
      RenderPipelineDesc{
          .vertex = library->function("fullScreen"), .fragment = library->function("sample"), .color = Format::RGBA8},
      error);
  if (!pipeline) return error.empty();
  const auto commands = queue->commandBuffer();
  if (!commands) return false;
  const auto encoder = commands->render({.color = {.texture = texture}});
  if (!encoder) return false;
  encoder->setPipeline(pipeline);
  encoder->setTexture(Stage::Fragment, device->makeTexture({.format = Format::R8}), 0);
  encoder->setSampler(Stage::Fragment, sampler, 0);
  encoder->draw(Prim::Triangles, 0, 3);
  encoder->end();
  commands->commit();
  return true;
}

TEST_F(CommandsTest, AnyCreationMayFailOnceAndTheNextWorks) {
  EXPECT_TRUE(makeEverything(device));
  for (const Fail kind : {Fail::Queue, Fail::CommandBuffer, Fail::Encoder, Fail::Buffer, Fail::Texture, Fail::Sampler,
                          Fail::DepthState, Fail::Library, Fail::Pipeline}) {
    SCOPED_TRACE(int(kind));
    failNext(kind);
    EXPECT_FALSE(makeEverything(device));
    EXPECT_TRUE(makeEverything(device));
  }
  failNext(Fail::Buffer, 2);
  EXPECT_TRUE(device->makeBuffer(1));
  EXPECT_TRUE(device->makeBuffer(1));
  EXPECT_FALSE(device->makeBuffer(1));
  EXPECT_TRUE(device->makeBuffer(1));
}

TEST_F(CommandsTest, WhatTheMachineCannotMakeIsRefused) {
  EXPECT_FALSE(device->makeBuffer(0));
  EXPECT_FALSE(device->makeTexture({.format = Format::Invalid, .width = 4}));
  EXPECT_FALSE(device->makeTexture({.format = Format::RGBA8, .width = 0}));
  EXPECT_FALSE(device->makeTexture({.format = Format::RGBA8, .width = 20000}));
  EXPECT_FALSE(device->makeTexture({.format = Format::RGBA8, .width = 4, .levels = 4}));
  EXPECT_FALSE(device->makeTexture({.type = TexType::D2MS, .format = Format::RGBA8, .samples = 3, .usage = Target}));
  EXPECT_FALSE(queue->commandBuffer()->render({})) << "nothing to draw into";
  const auto picture = device->makeTexture({.format = Format::RGBA8});
  EXPECT_FALSE(queue->commandBuffer()->render({.color = {.texture = picture}})) << "no target";
}

TEST_F(CommandsTest, BuffersNeverShareTheirMemory) {
  std::mt19937 random(3);
  struct Filled {
    Ref<Buffer> buffer;
    std::byte value;
  };
  std::vector<Filled> living;
  for (int round = 0; round < 3000; ++round) {
    if (living.size() > 60 || (!living.empty() && random() % 3 == 0)) {
      std::swap(living[random() % living.size()], living.back());
      const auto [buffer, value] = living.back();
      for (const size_t at : {size_t(0), buffer->length() / 2, buffer->length() - 1})
        ASSERT_EQ(buffer->contents()[at], value) << round;
      living.pop_back();
    } else {
      const size_t length = 1 + random() % (random() % 20 ? 5000 : 3 << 20);
      const Filled filled{device->makeBuffer(length), std::byte(round)};
      ASSERT_TRUE(filled.buffer);
      for (const size_t at : {size_t(0), length / 2, length - 1})
        ASSERT_EQ(filled.buffer->contents()[at], std::byte(0)) << "must start as zeros";
      std::memset(filled.buffer->contents(), int(filled.value), length);
      living.push_back(filled);
    }
  }
}

}  // namespace
}  // namespace gpu
