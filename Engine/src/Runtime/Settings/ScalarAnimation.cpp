#include "Runtime/Settings/ScalarAnimation.h"

#include <algorithm>
#include <cmath>

namespace zadaradud {
namespace {

// The curve parameter s at which 3 x1 s (1-s)^2 + 3 x2 s^2 (1-s) + s^3 reaches t. There is one between 0 and 1.
double ParameterAt(double t, double x1, double x2) {
  const double a = 3 * x1, b = 3 * x2 - 2 * a, c = 1 - a - b;
  const auto off = [=](double s) { return ((c * s + b) * s + a) * s - t; };
  const auto slope = [=](double s) { return (3 * c * s + 2 * b) * s + a; };

  // Newton's steps double the digits that are right. Three or four do for any curve that isn't nearly flat or steep.
  double s = t;
  for (int pass = 0; pass < 8; ++pass) {
    const double step = off(s) / slope(s);
    s -= step;
    if (std::abs(step) < 1e-8 && s >= 0 && s <= 1) return s;
  }
  double low = 0, high = 1;
  while (high - low > 1e-12) {
    s = (low + high) / 2;
    (off(s) < 0 ? low : high) = s;
  }
  return s;
}

// Between two keyframes, `span` frames apart, at the fraction t of the way.
double ValueBetween(const ScalarAnimationKeyframe& from, const ScalarAnimationKeyframe& to, double span, double t) {
  const double v0 = from.value, v3 = to.value;
  if (!from.front.enabled && !to.back.enabled) return v0 + (v3 - v0) * t;

  double x1 = 1.0 / 3, v1 = v0 + (v3 - v0) / 3;
  if (from.front.enabled) {
    x1 = std::clamp(from.front.x / span, 0.0, 1.0);
    v1 = v0 + from.front.y;
  }
  double x2 = 2.0 / 3, v2 = v3 - (v3 - v0) / 3;
  if (to.back.enabled) {
    x2 = std::clamp(to.back.x / span + 1, x1, 1.0);  // time never runs backwards
    v2 = v3 + to.back.y;
  }
  const double s = ParameterAt(t, x1, x2), r = 1 - s;
  return v0 * r * r * r + 3 * v1 * s * r * r + 3 * v2 * s * s * r + v3 * s * s * s;
}

// The remainder that a circle of that length has: never below 0.
double Wrapped(double x, double length) {
  if (x >= 0 && x < length) return x;
  const double rest = std::fmod(x, length);
  return rest < 0 ? rest + length : rest;
}

// On a wrapping curve each event is passed at most once per advance, and once on each way of a mirrored one.
void CollectEventsOfCycle(const ScalarAnimation& curve, double from, double delta, double length,
                          std::vector<ScalarAnimationEvent>& out) {
  const bool mirror = curve.mode == ScalarAnimationMode::Mirror;
  const double period = mirror ? 2 * length : length;
  const double start = Wrapped(from, period), travelled = std::abs(delta);

  struct Crossing {
    double distance;
    const ScalarAnimationEvent* event;
  };
  std::vector<Crossing> crossings;
  const auto passAt = [&](double position, const ScalarAnimationEvent& event) {
    double distance = Wrapped(delta > 0 ? position - start : start - position, period);
    if (distance == 0 && travelled >= period) distance = period;
    if (distance > 0 && distance <= travelled) crossings.push_back({distance, &event});
  };
  for (const ScalarAnimationEvent& event : curve.events) {
    if (event.name.empty() || (mirror && (event.frame < 0 || event.frame > length))) continue;
    passAt(event.frame, event);
    if (mirror && event.frame > 0 && event.frame < length) passAt(period - event.frame, event);
  }
  std::ranges::stable_sort(crossings, {}, &Crossing::distance);
  for (const Crossing& crossing : crossings) out.push_back(*crossing.event);
}

void CollectCrossedEvents(const ScalarAnimation& curve, double from, double to, double length,
                          std::vector<ScalarAnimationEvent>& out) {
  if (curve.events.empty() || from == to) return;
  if (curve.Wraps()) return CollectEventsOfCycle(curve, from, to - from, length, out);

  const double end = std::clamp(to, 0.0, std::max(length, 0.0));
  if (to > from) {
    for (const ScalarAnimationEvent& event : curve.events)
      if (!event.name.empty() && event.frame > from && event.frame <= end) out.push_back(event);
  } else {
    for (auto event = curve.events.rbegin(); event != curve.events.rend(); ++event)
      if (!event->name.empty() && event->frame < from && event->frame >= end) out.push_back(*event);
  }
}

}  // namespace

double ScalarAnimation::FrameCount() const {
  if (length > 0) return length;
  return keyframes.empty() ? 0 : keyframes.back().frame;
}

float ScalarAnimation::Evaluate(double seconds) const {
  if (keyframes.empty() || !(fps > 0) || !(seconds >= 0) || std::isinf(seconds)) return baseValue;

  double at = fps * seconds;
  const bool wraps = Wraps();
  if (wraps) {
    const double end = FrameCount();
    at = Wrapped(at, mode == ScalarAnimationMode::Mirror ? 2 * end : end);
    if (at > end) at = 2 * end - at;
  }
  if (std::isnan(at)) return baseValue;
  if (at < keyframes.front().frame) return wraps ? keyframes.front().value : baseValue;

  const auto next = std::ranges::upper_bound(keyframes, at, {}, &ScalarAnimationKeyframe::frame);
  const ScalarAnimationKeyframe& last = next[-1];
  if (next == keyframes.end() || at == last.frame) return last.value;
  const double span = next->frame - last.frame;
  return static_cast<float>(ValueBetween(last, *next, span, (at - last.frame) / span));
}

void ScalarAnimationPlayback::Advance(double dt) {
  if (!playing || !(dt > 0) || !(animation.fps > 0)) return;

  // A mirrored curve is a loop of twice the length, whose second half lies folded back onto the first.
  const double length = animation.FrameCount();
  const bool wraps = animation.Wraps(), mirror = wraps && animation.mode == ScalarAnimationMode::Mirror;
  const double from = mirror && reversed ? 2 * length - frame : frame;
  const double to = from + animation.fps * dt * rate;
  if (!std::isfinite(to)) return;  // a script's rate can't move a curve to where it never comes back from

  if (!wraps) {
    frame = std::clamp(to, 0.0, std::max(length, 0.0));
    if ((rate > 0 && to >= length) || (rate < 0 && to <= 0)) playing = false;
  } else if (!mirror) {
    frame = Wrapped(to, length);
  } else {
    const double position = Wrapped(to, 2 * length);
    reversed = position > length;
    frame = reversed ? 2 * length - position : position;
  }
  // The way that was really gone, rounded as the position is: no event falls between two steps.
  CollectCrossedEvents(animation, from, to, length, pendingEvents);
}

void ScalarAnimationPlayback::Play() {
  if (animation.mode == ScalarAnimationMode::Single && !playing) {
    const double length = animation.FrameCount();
    if (rate >= 0 && frame >= length) frame = 0;
    if (rate < 0 && frame <= 0) frame = length;
  }
  playing = true;
}

void ScalarAnimationPlayback::Stop() {
  playing = false;
  reversed = false;
  frame = 0;
}

void ScalarAnimationPlayback::SetFrame(double newFrame) {
  if (std::isfinite(newFrame)) frame = std::clamp(newFrame, 0.0, std::max(animation.FrameCount(), 0.0));
}

float ScalarAnimationPlayback::Value() const { return animation.EvaluateFrame(frame); }

}  // namespace zadaradud
