#include "Runtime/DynamicValue.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <iterator>
#include <limits>
#include <utility>

#include "Platform/Dispatch/Numbers.h"
#include "Project/RuntimeScalarValue.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

// Towards zero; what doesn't fit becomes the nearest number that does.
int ToInt(float x) {
  if (x > -2147483648.0f && x < 2147483648.0f) return static_cast<int>(x);
  if (std::isnan(x)) return 0;
  return x > 0 ? std::numeric_limits<int>::max() : std::numeric_limits<int>::min();
}

Vector4i ToInt(const Vector4f& v) { return {ToInt(v[0]), ToInt(v[1]), ToInt(v[2]), ToInt(v[3])}; }

template <class T>
linalg::Matrix<T, 4, 1> InAll(T x) {
  return {x, x, x, x};
}

template <class T, int N>
linalg::Matrix<T, 4, 1> Widened(const linalg::Matrix<T, N, 1>& v) {
  linalg::Matrix<T, 4, 1> wide;
  for (int i = 0; i < N; ++i) wide[i] = v[i];
  return wide;
}

template <class T, int N>
std::string Joined(const linalg::Matrix<T, N, 1>& v) {
  std::string text;
  for (int i = 0; i < N; ++i) {
    if (i > 0) text += ", ";
    if constexpr (std::is_floating_point_v<T>)
      text += dispatch::writeFixed(v[i], 6);
    else
      text += std::to_string(v[i]);
  }
  return text;
}

}  // namespace

// The listeners, in a place of their own: the functions that end a subscription may outlive the value. While listeners
// are called, nothing of them goes: one that ended its own subscription is still running.
struct DynamicValue::Hub {
  struct Slot {
    std::uint64_t id;
    std::unique_ptr<const Listener> listener;
    bool removed = false;
  };

  std::vector<Slot> slots;  // by id
  std::uint64_t nextId = 1;
  int depth = 0;  // notifications that run inside each other
  bool compactionPending = false;
  std::shared_ptr<Hub> self;  // kept from when a listener destroys the value until the notification ends

  // What a listener holds may end subscriptions as it goes, so both take it out of the list first.
  void Remove(std::uint64_t id) {
    const auto slot = std::ranges::lower_bound(slots, id, {}, &Slot::id);
    if (slot == slots.end() || slot->id != id) return;
    if (depth > 0) {
      slot->removed = compactionPending = true;
    } else {
      const Slot gone = std::move(*slot);
      slots.erase(slot);
    }
  }
  void Compact() {
    const auto firstGone = std::stable_partition(slots.begin(), slots.end(), [](const Slot& s) { return !s.removed; });
    const std::vector<Slot> gone(std::make_move_iterator(firstGone), std::make_move_iterator(slots.end()));
    slots.erase(firstGone, slots.end());
    compactionPending = false;
  }
};

DynamicValue::DynamicValue(const DynamicValue& other) : version_(1) {
  if (other.condition_) attachCondition(*other.condition_);
  takeContent(other);
}

DynamicValue& DynamicValue::operator=(const DynamicValue& other) {
  if (this == &other) return *this;
  condition_ = other.condition_ ? std::make_unique<const ConditionInfo>(*other.condition_) : nullptr;
  update(other);
  return *this;
}

DynamicValue::~DynamicValue() {
  disconnect();
  if (!hub_) return;
  for (Hub::Slot& slot : hub_->slots) slot.removed = true;
  hub_->compactionPending = true;
  if (hub_->depth > 0) hub_->self = std::move(hub_);
}

std::string DynamicValue::toString() const {
  switch (type_) {
    case DynamicValueType::Null:
      return "null";
    case DynamicValueType::IVec4:
      return Joined(getIVec4());
    case DynamicValueType::IVec3:
      return Joined(getIVec3());
    case DynamicValueType::IVec2:
      return Joined(getIVec2());
    case DynamicValueType::Vec4:
      return Joined(getVec4());
    case DynamicValueType::Vec3:
      return Joined(getVec3());
    case DynamicValueType::Vec2:
      return Joined(getVec2());
    case DynamicValueType::Float:
      return dispatch::writeFixed(getFloat(), 6);
    case DynamicValueType::Int:
      return std::to_string(getInt());
    case DynamicValueType::Bool:
      return bool_ ? "1" : "0";
    case DynamicValueType::String:
      return string_;
  }
  return {};
}

inline void DynamicValue::hold(DynamicValueType type, const Vector4f& floats, const Vector4i& ints, bool truth) {
  if (type_ == DynamicValueType::String) string_.clear();
  type_ = type;
  bool_ = truth;
  floats_ = floats;
  ints_ = ints;
}

bool DynamicValue::isTrue(const std::string& text) const {
  return condition_ ? text == condition_->text : StringIsTrue(text);
}

void DynamicValue::takeContent(const DynamicValue& other) {
  hold(other.type_, other.floats_, other.ints_, other.bool_);
  if (type_ != DynamicValueType::String) return;
  string_ = other.string_;
  if (condition_) bool_ = isTrue(string_);
}

inline void DynamicValue::finishAssignment() {
  ++version_;
  if (hub_) propagate();
}

// A half is false as a float and true in a vector: a float is as true as the integer that it reads as.
void DynamicValue::update(float v) {
  const int whole = ToInt(v);
  hold(DynamicValueType::Float, InAll(v), InAll(whole), whole != 0);
  finishAssignment();
}

void DynamicValue::update(int v) {
  hold(DynamicValueType::Int, InAll(static_cast<float>(v)), InAll(v), v != 0);
  finishAssignment();
}

void DynamicValue::update(bool v) {
  hold(DynamicValueType::Bool, InAll(v ? 1.0f : 0.0f), InAll(v ? 1 : 0), v);
  finishAssignment();
}

void DynamicValue::update(const Vector2f& v) {
  const Vector4f wide = Widened(v);
  hold(DynamicValueType::Vec2, wide, ToInt(wide), v[0] != 0);
  finishAssignment();
}

void DynamicValue::update(const Vector3f& v) {
  const Vector4f wide = Widened(v);
  hold(DynamicValueType::Vec3, wide, ToInt(wide), v[0] != 0);
  finishAssignment();
}

void DynamicValue::update(const Vector4f& v) {
  hold(DynamicValueType::Vec4, v, ToInt(v), v[0] != 0);
  finishAssignment();
}

void DynamicValue::update(const Vector2i& v) {
  const Vector4i wide = Widened(v);
  hold(DynamicValueType::IVec2, wide.Cast<float>(), wide, v[0] != 0);
  finishAssignment();
}

void DynamicValue::update(const Vector3i& v) {
  const Vector4i wide = Widened(v);
  hold(DynamicValueType::IVec3, wide.Cast<float>(), wide, v[0] != 0);
  finishAssignment();
}

void DynamicValue::update(const Vector4i& v) {
  hold(DynamicValueType::IVec4, v.Cast<float>(), v, v[0] != 0);
  finishAssignment();
}

void DynamicValue::update(std::string v) {
  hold(DynamicValueType::String, {}, {}, isTrue(v));
  string_ = std::move(v);
  finishAssignment();
}

void DynamicValue::update(const DynamicValue& other) {
  if (this != &other) takeContent(other);
  finishAssignment();
}

void DynamicValue::update() {
  hold(DynamicValueType::Null, {}, {}, false);
  finishAssignment();
}

DynamicValue::Stop DynamicValue::listen(Listener listener) {
  if (!listener) return [] {};
  if (!hub_) hub_ = std::make_shared<Hub>();
  const std::uint64_t id = hub_->nextId++;
  hub_->slots.push_back({id, std::make_unique<const Listener>(std::move(listener))});
  return [weakHub = std::weak_ptr(hub_), id] {
    if (const std::shared_ptr<Hub> hub = weakHub.lock()) hub->Remove(id);
  };
}

void DynamicValue::propagate() const {
  // The value may be gone before the last listener was called; the hub stays.
  struct Notification {
    explicit Notification(Hub& hub) : hub(hub) { ++hub.depth; }
    ~Notification() {
      if (--hub.depth > 0) return;
      const std::shared_ptr<Hub> last = std::move(hub.self);
      if (hub.compactionPending) hub.Compact();
    }
    Hub& hub;
  } const notification(*hub_);

  std::vector<Hub::Slot>& slots = notification.hub.slots;
  const std::size_t count = slots.size();  // listeners that are added meanwhile wait for the next assignment
  for (std::size_t i = 0; i < count; ++i)
    if (!slots[i].removed) (*slots[i].listener)(*this);
}

void DynamicValue::connect(DynamicValue* source, bool immediate) { track(source, Taken::AsItIs, immediate); }

void DynamicValue::connectVec3(DynamicValue* source, bool immediate) { track(source, Taken::Vec3, immediate); }

void DynamicValue::connectNumber(DynamicValue* source, bool immediate) { track(source, Taken::Number, immediate); }

void DynamicValue::track(DynamicValue* source, Taken taken, bool immediate) {
  if (!source || source == this) return;
  if (immediate) follow(*source, taken);
  endings_.push_back(source->listen([this, taken](const DynamicValue& changed) { follow(changed, taken); }));
}

void DynamicValue::follow(const DynamicValue& source, Taken taken) {
  const bool isText = source.type_ == DynamicValueType::String;
  if (source.type_ == DynamicValueType::Null) {
    update();
  } else if (taken == Taken::Vec3 && isText) {
    Vector3f numbers;
    std::size_t position = 0;
    for (int i = 0; i < 3 && ReadLeadingNumber(source.string_, position, numbers[i]);) ++i;
    update(numbers);
  } else if (taken == Taken::Vec3) {
    update(source.getVec3());
  } else if (condition_) {
    update(ChoiceMatches(source, condition_->text));
  } else if (taken == Taken::Number && isText) {
    std::size_t position = 0;
    float number = 0;
    if (ReadLeadingNumber(source.string_, position, number))
      update(number);
    else
      update(source);
  } else {
    update(source);
  }
}

void DynamicValue::disconnect() {
  for (const Stop& end : std::exchange(endings_, {})) {
    try {
      end();
    } catch (const std::exception& e) {
      ZLOG_ERROR("DynamicValue: ending a tracking failed: %s", e.what());
    } catch (...) {
      ZLOG_ERROR("DynamicValue: ending a tracking failed");
    }
  }
}

void DynamicValue::attachCondition(ConditionInfo condition) {
  condition_ = std::make_unique<const ConditionInfo>(std::move(condition));
}

bool DynamicValue::ChoiceMatches(const DynamicValue& value, std::string_view text) {
  const DynamicValueType type = value.type_;
  if (type == DynamicValueType::Float || type == DynamicValueType::Int || type == DynamicValueType::Bool) {
    std::size_t end = 0;
    float number = 0;
    if (ReadLeadingNumber(text, end, number) && text.find_first_not_of(" \t", end) == text.npos)
      return value.getFloat() == number;
  }
  return type == DynamicValueType::String ? value.string_ == text : value.toString() == text;
}

bool ReadLeadingNumber(std::string_view text, std::size_t& position, float& out) {
  if (position > text.size()) return false;
  std::string_view rest = text.substr(position);
  const std::optional<double> number = dispatch::takeNumber(rest);
  if (!number || !(std::abs(*number) <= std::numeric_limits<float>::max())) return false;
  out = static_cast<float>(*number);
  position = text.size() - rest.size();
  return true;
}

}  // namespace zadaradud
