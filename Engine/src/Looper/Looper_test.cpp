#include "Looper/Looper.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <stdexcept>
#include <thread>
#include <vector>

#include "Platform/Dispatch/Threads.h"
#include "Utils/Testing.h"

namespace zadaradud::looper {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;

// Remembers the "cmd" of each message, and runs what the test wants done at it.
class Recorder : public Handler {
 public:
  void onMessageReceived(const std::shared_ptr<Message>& message) override {
    std::int32_t command = 0;
    message->findInt32("cmd", &command);
    if (at) at(command);
    const std::lock_guard lock(mutex_);
    commands_.push_back(command);
    changed_.notify_all();
  }

  std::vector<int> WaitFor(std::size_t count) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, testing::Patience(), [&] { return commands_.size() >= count; });
    return commands_;
  }

  std::function<void(int)> at;

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<int> commands_;
};

int Post(const std::shared_ptr<Handler>& target, int command) {
  const auto message = Message::create(0, target);
  message->setInt32("cmd", command);
  return message->post();
}

class LooperTest : public ::testing::Test {
 protected:
  testing::LogCapture log_;
  std::shared_ptr<Looper> looper_ = std::make_shared<Looper>();
  std::shared_ptr<Recorder> handler_ = std::make_shared<Recorder>();
};

TEST_F(LooperTest, DeliversInOrderOnItsThread) {
  std::string thread;
  std::uint64_t scope = 0;
  handler_->at = [&](int) {
    thread = dispatch::threadName();
    scope = ZadaradudLogScope();
  };
  const std::string name(70, 'n');
  looper_->setName(name);
  looper_->setLogScope(42);
  ASSERT_GT(looper_->registerHandler(handler_), 0);
  EXPECT_EQ(Post(handler_, 1), 0);
  EXPECT_EQ(Post(handler_, 2), 0);
  ASSERT_EQ(looper_->start(), 0);
  EXPECT_EQ(looper_->start(), Looper::kCannotStart);
  Post(handler_, 3);
  EXPECT_THAT(handler_->WaitFor(3), ElementsAre(1, 2, 3));
  looper_->stop();
  looper_->stop();
  EXPECT_EQ(thread, name.substr(0, 63));
  EXPECT_EQ(scope, 42u);
  EXPECT_THAT(log_.Take(), ElementsAre("0 looper \"" + name + "\" started", "0 looper \"" + name + "\" stopped"));
}

TEST_F(LooperTest, DeliversOnlyToTheRegistrationThatAMessageWasMadeFor) {
  EXPECT_EQ(Post(handler_, 1), Message::kNotPosted);
  const int id = looper_->registerHandler(handler_);
  const auto other = std::make_shared<Looper>();
  EXPECT_EQ(other->registerHandler(handler_), 0);
  EXPECT_EQ(handler_->getLooper().lock(), looper_);

  EXPECT_EQ(Post(handler_, 2), 0);
  looper_->unregisterHandler(id);
  EXPECT_EQ(handler_->id(), 0);
  EXPECT_NE(looper_->registerHandler(handler_), id);
  auto gone = std::make_shared<Recorder>();
  looper_->registerHandler(gone);
  EXPECT_EQ(Post(gone, 3), 0);
  gone.reset();
  Post(handler_, 4);
  looper_->start();
  EXPECT_THAT(handler_->WaitFor(1), ElementsAre(4));
}

TEST_F(LooperTest, GoesOnAfterAHandlerThatThrows) {
  handler_->at = [](int command) {
    if (command == 1) throw std::runtime_error("no such layer");
    if (command == 2) throw 2;
  };
  looper_->registerHandler(handler_);
  looper_->start();
  for (const int command : {1, 2, 3}) Post(handler_, command);
  EXPECT_THAT(handler_->WaitFor(1), ElementsAre(3));
  const auto lines = log_.Take();
  EXPECT_THAT(lines, Contains("1 looper \"unknown\": a handler failed: no such layer"));
  EXPECT_THAT(lines, Contains("1 looper \"unknown\": a handler failed"));
}

TEST_F(LooperTest, StopsFromItsOwnThreadAndKeepsTheRest) {
  handler_->at = [&](int command) {
    if (command == 1) looper_->stop();
  };
  looper_->registerHandler(handler_);
  Post(handler_, 1);
  Post(handler_, 2);
  looper_->start();
  EXPECT_THAT(handler_->WaitFor(1), ElementsAre(1));
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_THAT(handler_->WaitFor(1), ElementsAre(1));
  EXPECT_EQ(looper_->start(), 0);
  EXPECT_THAT(handler_->WaitFor(2), ElementsAre(1, 2));
}

TEST_F(LooperTest, MayBeLetGoByItsHandler) {
  handler_->at = [&](int) { looper_.reset(); };
  looper_->registerHandler(handler_);
  looper_->start();
  Post(handler_, 1);
  EXPECT_THAT(handler_->WaitFor(1), ElementsAre(1));
  while (!handler_->getLooper().expired()) std::this_thread::yield();
  EXPECT_EQ(Post(handler_, 2), Message::kNotPosted);
}

// Stops and starts lose nothing, and never let two threads deliver at once.
TEST_F(LooperTest, KeepsTheOrderOfEachSenderThroughRestarts) {
#ifdef __SANITIZE_THREAD__
  constexpr int kEach = 25000;
#else
  constexpr int kEach = 250000;
#endif
  constexpr int kSenders = 4;
  std::array<int, kSenders> last{};
  bool ordered = true;
  std::atomic<int> received = 0;
  handler_->at = [&](int command) {
    const int sender = command / kEach, number = command % kEach + 1;
    ordered = ordered && number == last[sender] + 1;
    last[sender] = number;
    if (++received % 5000 == 0) looper_->stop();
  };
  looper_->registerHandler(handler_);
  std::vector<std::thread> senders;
  for (int sender = 0; sender < kSenders; ++sender)
    senders.emplace_back([&, sender] {
      for (int i = 0; i < kEach; ++i) Post(handler_, sender * kEach + i);
    });
  const auto deadline = std::chrono::steady_clock::now() + testing::Patience();
  for (int round = 0; received < kSenders * kEach && std::chrono::steady_clock::now() < deadline; ++round) {
    looper_->start();
    if (round % 100 == 0) looper_->stop();
    std::this_thread::sleep_for(std::chrono::microseconds(50));
  }
  for (std::thread& sender : senders) sender.join();
  EXPECT_EQ(handler_->WaitFor(kSenders * kEach).size(), std::size_t{kSenders * kEach});
  EXPECT_TRUE(ordered);
}

TEST(Message, KeepsOneValueOfOneKindPerField) {
  const auto message = Message::create();
  message->setString("value", "text");
  message->setInt32("value", 7);
  message->setObject("object", std::make_shared<std::string>("shared"));
  std::string text = "untouched";
  std::int32_t number = 0;
  float real = 1;
  std::shared_ptr<std::string> object;
  EXPECT_FALSE(message->findString("value", &text));
  EXPECT_EQ(text, "untouched");
  EXPECT_FALSE(message->findFloat("value", &real));
  EXPECT_FALSE(message->findInt32("val", &number));
  EXPECT_TRUE(message->findInt32("value", &number));
  EXPECT_EQ(number, 7);
  EXPECT_FALSE(message->findObject("value", &object));
  ASSERT_TRUE(message->findObject("object", &object));
  EXPECT_EQ(*object, "shared");
}

}  // namespace
}  // namespace zadaradud::looper
