#include "Runtime/DynamicValue.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <stdexcept>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

constexpr int kMaxInt = std::numeric_limits<int>::max();
constexpr int kMinInt = std::numeric_limits<int>::min();

TEST(DynamicValue, ReadsAsEveryTypeWhateverItWasAssigned) {
  const struct {
    DynamicValue value;
    Vector4f floats;
    Vector4i ints;
    bool truth;
    const char* text;
  } cases[] = {
      {DynamicValue(), {}, {}, false, "null"},
      {DynamicValue(2.5f), {2.5f, 2.5f, 2.5f, 2.5f}, {2, 2, 2, 2}, true, "2.500000"},
      {DynamicValue(0.5f), {0.5f, 0.5f, 0.5f, 0.5f}, {}, false, "0.500000"},
      {DynamicValue(3e9f), {3e9f, 3e9f, 3e9f, 3e9f}, {kMaxInt, kMaxInt, kMaxInt, kMaxInt}, true, "3000000000.000000"},
      {DynamicValue(-7), {-7, -7, -7, -7}, {-7, -7, -7, -7}, true, "-7"},
      {DynamicValue(true), {1, 1, 1, 1}, {1, 1, 1, 1}, true, "1"},
      {DynamicValue(Vector2f{0.5f, -1.5f}), {0.5f, -1.5f}, {0, -1}, true, "0.500000, -1.500000"},
      {DynamicValue(Vector3f{0, 2, 3}), {0, 2, 3}, {0, 2, 3}, false, "0.000000, 2.000000, 3.000000"},
      {DynamicValue(Vector4f{1, 2, -3e9f, 4}),
       {1, 2, -3e9f, 4},
       {1, 2, kMinInt, 4},
       true,
       "1.000000, 2.000000, -3000000000.000000, 4.000000"},
      {DynamicValue(Vector2i{3, -4}), {3, -4}, {3, -4}, true, "3, -4"},
      {DynamicValue(Vector3i{0, 2, 3}), {0, 2, 3}, {0, 2, 3}, false, "0, 2, 3"},
      {DynamicValue(Vector4i{1, 2, 3, 4}), {1, 2, 3, 4}, {1, 2, 3, 4}, true, "1, 2, 3, 4"},
      {DynamicValue(std::string("TRUE")), {}, {}, true, "TRUE"},
      {DynamicValue(std::string("2")), {}, {}, false, "2"},
  };
  DynamicValue reused(std::string("what was there before"));
  for (const auto& [value, floats, ints, truth, text] : cases) {
    SCOPED_TRACE(text);
    reused.update(value);
    for (const DynamicValue* v : {&value, static_cast<const DynamicValue*>(&reused)}) {
      EXPECT_EQ(v->getFloat(), floats[0]);
      EXPECT_EQ(v->getVec2(), (Vector2f{floats[0], floats[1]}));
      EXPECT_EQ(v->getVec3(), (Vector3f{floats[0], floats[1], floats[2]}));
      EXPECT_EQ(v->getVec4(), floats);
      EXPECT_EQ(v->getInt(), ints[0]);
      EXPECT_EQ(v->getIVec2(), (Vector2i{ints[0], ints[1]}));
      EXPECT_EQ(v->getIVec3(), (Vector3i{ints[0], ints[1], ints[2]}));
      EXPECT_EQ(v->getIVec4(), ints);
      EXPECT_EQ(v->getBool(), truth);
      EXPECT_EQ(v->getString(), v->getType() == DynamicValueType::String ? text : "");
      EXPECT_EQ(v->toString(), text);
    }
  }

  const float nan = std::nanf("");
  EXPECT_FALSE(DynamicValue(nan).getBool());
  EXPECT_EQ(DynamicValue(nan).getInt(), 0);
  EXPECT_TRUE(DynamicValue(Vector3f{nan, 0, 0}).getBool());
}

TEST(DynamicValue, TellsItsListenersOfEveryAssignmentInOrder) {
  DynamicValue value(0.5f);
  std::vector<std::string> calls;
  const auto note = [&](std::string name) {
    return [&calls, name](const DynamicValue& v) { calls.push_back(name + v.toString().substr(0, 1)); };
  };
  value.listen(note("a"));
  const DynamicValue::Stop stop = value.listen(note("b"));
  value.listen(note("c"));

  value.update(0.5f);
  value.update(0.5f);
  EXPECT_EQ(value.version(), 3u);
  EXPECT_THAT(calls, ElementsAre("a0", "b0", "c0", "a0", "b0", "c0"));

  calls.clear();
  stop();
  stop();
  value.update(1);
  EXPECT_THAT(calls, ElementsAre("a1", "c1"));
}

TEST(DynamicValue, ListenersMayChangeTheListAndTheValueWhileTheyAreCalled) {
  DynamicValue value;
  std::vector<std::string> calls;
  DynamicValue::Stop stopFirst, stopThird;
  stopFirst = value.listen([&](const DynamicValue&) {
    calls.push_back("first");
    stopFirst();
    stopThird();
    value.listen([&](const DynamicValue&) { calls.push_back("late"); });
    value.update(2);  // told to the second and the late one, before the first assignment goes on to the second
  });
  value.listen([&](const DynamicValue& v) { calls.push_back("second " + v.toString()); });
  stopThird = value.listen([&](const DynamicValue&) { calls.push_back("third"); });

  value.update(1);
  EXPECT_THAT(calls, ElementsAre("first", "second 2", "late", "second 2"));
  calls.clear();
  value.update(3);
  EXPECT_THAT(calls, ElementsAre("second 3", "late"));
}

TEST(DynamicValue, AListenerMayDestroyTheValueOrThrow) {
  auto value = std::make_unique<DynamicValue>();
  bool calledAfterwards = false;
  value->listen([&](const DynamicValue&) { value.reset(); });
  const DynamicValue::Stop stop = value->listen([&](const DynamicValue&) { calledAfterwards = true; });
  value->update(1);
  EXPECT_FALSE(calledAfterwards);
  stop();

  DynamicValue other;
  const DynamicValue::Stop stopThrowing = other.listen([](const DynamicValue&) { throw std::runtime_error("no"); });
  other.listen([&](const DynamicValue&) { calledAfterwards = true; });
  EXPECT_THROW(other.update(1), std::runtime_error);
  EXPECT_EQ(other.getInt(), 1);
  EXPECT_FALSE(calledAfterwards);
  stopThrowing();
  other.update(2);
  EXPECT_TRUE(calledAfterwards);
}

TEST(DynamicValue, FollowsOthersUntilEitherIsGone) {
  auto source = std::make_unique<DynamicValue>(7);
  auto follower = std::make_unique<DynamicValue>(0.25f);
  DynamicValue vector, later(0.25f);
  int told = 0;
  follower->listen([&](const DynamicValue&) { ++told; });

  follower->connect(source.get(), true);
  later.connect(source.get(), false);
  vector.connectVec3(source.get(), true);
  follower->connect(nullptr, true);
  follower->connect(follower.get(), true);
  EXPECT_EQ(follower->getType(), DynamicValueType::Int);
  EXPECT_EQ(told, 1);
  EXPECT_EQ(later.getFloat(), 0.25f);
  EXPECT_EQ(vector.getVec3(), (Vector3f{7, 7, 7}));

  source->update(std::string("0.5 -1e2 7xyz"));
  EXPECT_EQ(follower->getString(), "0.5 -1e2 7xyz");
  EXPECT_EQ(later.getString(), "0.5 -1e2 7xyz");
  EXPECT_EQ(vector.getVec3(), (Vector3f{0.5f, -100, 7}));
  source->update(std::string("1,2,3"));
  EXPECT_EQ(vector.getVec3(), (Vector3f{1, 0, 0}));
  source->update();
  EXPECT_EQ(vector.getType(), DynamicValueType::Null);

  later.disconnect();
  follower.reset();
  source->update(3);
  EXPECT_EQ(later.getType(), DynamicValueType::Null);
  EXPECT_EQ(vector.getVec3(), (Vector3f{3, 3, 3}));
  source.reset();
  vector.disconnect();
}

TEST(DynamicValue, AConditionTurnsWhatItFollowsIntoATruth) {
  DynamicValue season(2), summer(false);
  summer.attachCondition({"season", "2"});
  summer.connect(&season, true);
  EXPECT_EQ(summer.getType(), DynamicValueType::Bool);
  EXPECT_TRUE(summer.getBool());
  season.update(3);
  EXPECT_FALSE(summer.getBool());
  season.update(std::string("2"));
  EXPECT_TRUE(summer.getBool());

  // The condition goes with a copy, and judges texts that are assigned.
  DynamicValue copy(summer);
  copy.update(std::string("true"));
  EXPECT_FALSE(copy.getBool());
  copy.update(std::string("2"));
  EXPECT_TRUE(copy.getBool());
}

TEST(DynamicValue, ChoicesMatchAsNumbersOrAsTexts) {
  const struct {
    DynamicValue value;
    const char* text;
    bool matches;
  } cases[] = {
      {DynamicValue(3), "3", true},
      {DynamicValue(3), " 3.0\t", true},
      {DynamicValue(3), "3x", false},
      {DynamicValue(5), "5 apples", false},
      {DynamicValue(0.5f), " 0.50 ", true},
      {DynamicValue(true), "1.0", true},
      {DynamicValue(true), "true", false},
      {DynamicValue(std::string("3")), "3", true},
      {DynamicValue(std::string("3")), "3.0", false},
      {DynamicValue(std::string("Red")), "red", false},
      {DynamicValue(Vector2f{1, 2}), "1.000000, 2.000000", true},
      {DynamicValue(), "null", true},
      {DynamicValue(), "", false},
  };
  for (const auto& [value, text, matches] : cases)
    EXPECT_EQ(DynamicValue::ChoiceMatches(value, text), matches) << value.toString() << " with " << text;
}

TEST(DynamicValue, ReadsTheNumberThatStandsAtAPosition) {
  const struct {
    const char* text;
    std::size_t start;
    std::optional<float> number;
    std::size_t end;
  } cases[] = {
      {"  -12.5e1x", 0, -125.0f, 9},
      {"1e", 0, 1.0f, 1},
      {"1e+x", 0, 1.0f, 1},
      {"+.5", 0, 0.5f, 3},
      {"5.", 0, 5.0f, 2},
      {"1 \n2", 1, 2.0f, 4},
      {"1", 1, {}, 1},
      {"1", 9, {}, 9},
      {"", 0, {}, 0},
      {"+", 0, {}, 0},
      {"+-1", 0, {}, 0},
      {".", 0, {}, 0},
      {"1e39", 0, {}, 0},
      {"1e999", 0, {}, 0},
      {"inf", 0, {}, 0},
      {"nan", 0, {}, 0},
  };
  for (const auto& [text, start, number, end] : cases) {
    SCOPED_TRACE(text);
    std::size_t position = start;
    float out = 42;
    EXPECT_EQ(ReadLeadingNumber(text, position, out), number.has_value());
    EXPECT_EQ(out, number.value_or(42));
    EXPECT_EQ(position, end);
  }
}

}  // namespace
}  // namespace zadaradud
