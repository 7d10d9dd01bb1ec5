// The live value: one typed value that tells whoever listens when it is assigned, and that can follow others.
//
// Every other reading of it is kept ready, so reading never costs more than a field. Settings, conditions, scripts and
// animations write such values; bindings pass them on to nodes, materials, texts and cameras. A value, its listeners
// and the values linked to it are used by one thread at a time, and nobody may link values in a circle.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

enum class DynamicValueType : std::int32_t {
  Null = 0,
  IVec4 = 1,
  IVec3 = 2,
  IVec2 = 3,
  Vec4 = 4,
  Vec3 = 5,
  Vec2 = 6,
  Float = 7,
  Int = 8,
  Bool = 9,
  String = 10,
};

// A user property, and the text that it must match.
struct ConditionInfo {
  std::string property;
  std::string text;
};

class DynamicValue {
 public:
  using Listener = std::function<void(const DynamicValue&)>;
  using Stop = std::function<void()>;  // may be called again, and after the value is gone

  DynamicValue() = default;
  explicit DynamicValue(const Vector4i& v) { update(v); }
  explicit DynamicValue(const Vector3i& v) { update(v); }
  explicit DynamicValue(const Vector2i& v) { update(v); }
  explicit DynamicValue(const Vector4f& v) { update(v); }
  explicit DynamicValue(const Vector3f& v) { update(v); }
  explicit DynamicValue(const Vector2f& v) { update(v); }
  explicit DynamicValue(float v) { update(v); }
  explicit DynamicValue(int v) { update(v); }
  explicit DynamicValue(bool v) { update(v); }
  explicit DynamicValue(std::string v) { update(std::move(v)); }
  // A copy has the content and the condition, but neither listeners nor anything that it follows.
  DynamicValue(const DynamicValue& other);
  DynamicValue& operator=(const DynamicValue& other);
  virtual ~DynamicValue();

  DynamicValueType getType() const { return type_; }
  std::uint64_t version() const { return version_; }  // the number of assignments so far
  float getFloat() const { return floats_[0]; }
  int getInt() const { return ints_[0]; }
  bool getBool() const { return bool_; }
  const std::string& getString() const { return string_; }  // empty unless it is a text
  Vector4i getIVec4() const { return ints_; }
  Vector3i getIVec3() const { return {ints_[0], ints_[1], ints_[2]}; }
  Vector2i getIVec2() const { return {ints_[0], ints_[1]}; }
  Vector4f getVec4() const { return floats_; }
  Vector3f getVec3() const { return {floats_[0], floats_[1], floats_[2]}; }
  Vector2f getVec2() const { return {floats_[0], floats_[1]}; }
  virtual std::string toString() const;

  // Every assignment counts and is told to the listeners, an equal value too.
  virtual void update(float v);
  virtual void update(int v);
  virtual void update(bool v);
  virtual void update(const Vector2f& v);
  virtual void update(const Vector3f& v);
  virtual void update(const Vector4f& v);
  virtual void update(const Vector2i& v);
  virtual void update(const Vector3i& v);
  virtual void update(const Vector4i& v);
  virtual void update(std::string v);
  virtual void update(const DynamicValue& other);
  virtual void update();  // to null

  // Calls the listener after every assignment, until Stop is called. Dropping Stop leaves the listener in place. While
  // it is called, a listener may assign again, stop itself or others, and destroy the value.
  Stop listen(Listener listener);

  // Takes over the content of the source at each of its assignments, and at once when immediate is set.
  void connect(DynamicValue* source, bool immediate);
  void connectVec3(DynamicValue* source, bool immediate);    // as three numbers, whatever the source holds
  void connectNumber(DynamicValue* source, bool immediate);  // of a text, as the number that it begins with
  void disconnect();

  // From now on the value is true exactly when what it follows matches the text.
  void attachCondition(ConditionInfo condition);

  // Whether a property has the value that a condition asks for: numbers compare as numbers, texts as texts.
  static bool ChoiceMatches(const DynamicValue& value, std::string_view text);

 private:
  struct Hub;
  enum class Taken { AsItIs, Vec3, Number };  // how a followed value is read

  void hold(DynamicValueType type, const Vector4f& floats, const Vector4i& ints, bool truth);
  void takeContent(const DynamicValue& other);
  void finishAssignment();
  void propagate() const;
  void track(DynamicValue* source, Taken taken, bool immediate);
  void follow(const DynamicValue& source, Taken taken);
  bool isTrue(const std::string& text) const;

  // What an assignment writes lies together, and is all that it touches while nobody listens.
  DynamicValueType type_ = DynamicValueType::Null;
  bool bool_ = false;
  std::uint64_t version_ = 0;
  std::shared_ptr<Hub> hub_;  // made for the first listener
  Vector4f floats_;           // the narrower readings are the beginning of the widest, whatever the type
  Vector4i ints_;
  std::string string_;
  std::unique_ptr<const ConditionInfo> condition_;  // few values have one
  std::vector<Stop> endings_;
};

// Reads the number that stands at the position, after white space. On success the position is behind it; a failure,
// also for what no float can hold, leaves both as they were.
bool ReadLeadingNumber(std::string_view text, std::size_t& position, float& out);

}  // namespace zadaradud
