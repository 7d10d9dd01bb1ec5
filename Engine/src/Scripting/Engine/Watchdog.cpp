#include "Scripting/Engine/Watchdog.h"

#include <malloc.h>
#include <pthread.h>
#include <time.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace zadaradud {
namespace {

// The lowest address of the calling thread's stack, which grows towards it; 0 when it is not known.
std::uintptr_t StackFloorOfThisThread() {
  thread_local const std::uintptr_t floor = [] {
    pthread_attr_t attributes;
    void* lowest = nullptr;
    std::size_t size = 0;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return std::uintptr_t(0);
    pthread_attr_getstack(&attributes, &lowest, &size);
    pthread_attr_destroy(&attributes);
    return reinterpret_cast<std::uintptr_t>(lowest);
  }();
  return floor;
}

// Tells for how long this thread did not run, say because the machine is busy. To ask the system takes as long as a
// small script does, so the count may begin a little before the call that it is for.
class Pauses {
 public:
  void Begin(std::int64_t now) {
    if (now - begin_ > 5'000'000) Restart(now);
  }
  void Restart(std::int64_t now) { begin_ = now, ran_ = Ran(); }
  std::int64_t Until(std::int64_t now) const { return std::max<std::int64_t>((now - begin_) - (Ran() - ran_), 0); }

 private:
  static std::int64_t Ran() {
    timespec ran;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &ran);
    return ran.tv_sec * 1'000'000'000 + ran.tv_nsec;
  }

  std::int64_t begin_ = 0, ran_ = 0;
};
thread_local Pauses t_pauses;

// 0 for what is no time, and at most days, so that it can be added to a clock.
std::int64_t Nanoseconds(double milliseconds) {
  return milliseconds > 0 ? static_cast<std::int64_t>(std::min(milliseconds, 1e9) * 1e6) : 0;
}

}  // namespace

JSRuntime* Watchdog::NewRuntime() {
  static constexpr JSMallocFunctions kAllocator = {
      .js_calloc =
          [](void* watchdog, std::size_t count, std::size_t size) {
            BeforeAllocating(watchdog, count * size);
            return std::calloc(count, size);
          },
      .js_malloc =
          [](void* watchdog, std::size_t size) {
            BeforeAllocating(watchdog, size);
            return std::malloc(size);
          },
      .js_free = [](void*, void* block) { std::free(block); },
      .js_realloc =
          [](void* watchdog, void* block, std::size_t size) {
            BeforeAllocating(watchdog, size);
            return std::realloc(block, size);
          },
      .js_malloc_usable_size = [](const void* block) { return malloc_usable_size(const_cast<void*>(block)); }};
  runtime_ = JS_NewRuntime2(&kAllocator, this);
  if (!runtime_) return nullptr;
  JS_SetInterruptHandler(runtime_, InterruptHandler, this);
  ApplyLimits();
  return runtime_;
}

// The runtime asks after every 10,000 steps, however long they take. Those that take long mostly make something large.
void Watchdog::BeforeAllocating(void* watchdog, std::size_t bytes) {
  if (bytes >= (64 << 10)) static_cast<Watchdog*>(watchdog)->KeepGoing();
}

int Watchdog::InterruptHandler(JSRuntime*, void* opaque) {
  Watchdog& watchdog = *static_cast<Watchdog*>(opaque);
  if (watchdog.KeepGoing()) return 0;
  watchdog.reserveBytes_ += 1 << 20;  // anew each time: a script that swallowed the last error may have used it up
  watchdog.TellRuntime();
  return 1;
}

bool Watchdog::KeepGoing() {
  if (deadlineNs_ != kNever && !interrupted_ && ScriptTime() >= deadlineNs_ && !WasHeldUp()) SetInterrupted(true);
  return !interrupted_;
}

// A late call that did not have its time for itself may go on.
bool Watchdog::WasHeldUp() const {
  if (limits_.nanosecondClock) return false;
  return ScriptTime() - t_pauses.Until(limits_.NowNanoseconds()) < deadlineNs_;
}

void Watchdog::ApplyLimits() {
  if (depth_ == 0) AdoptThreadStack();
  TellRuntime();
}

void Watchdog::AdoptThreadStack() {
  if (!runtime_) return;
  constexpr std::size_t kForTheHost = 128 << 10, kLeast = 16 << 10;
  const auto here = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0));
  const std::size_t left = here - std::min(here, StackFloorOfThisThread());
  stackBytes_ = std::min<std::size_t>(left > kForTheHost + kLeast ? left - kForTheHost : kLeast, limits_.stackBytes);
  JS_SetMaxStackSize(runtime_, stackBytes_);
  JS_UpdateStackTop(runtime_);
}

void Watchdog::SetInterrupted(bool interrupted) {
  if (interrupted == interrupted_) return;
  interrupted_ = interrupted;
  reserveBytes_ = interrupted ? 1 << 20 : 0;
  TellRuntime();
}

void Watchdog::TellRuntime() {
  if (!runtime_) return;
  JS_SetMaxStackSize(runtime_, interrupted_ ? 1 : stackBytes_);
  JS_SetMemoryLimit(runtime_, static_cast<std::size_t>(limits_.memoryBytes) + reserveBytes_);
}

void Watchdog::Limit(double budgetMs) {
  // An open scope with no larger budget ends sooner, which saves most calls a look at the clock.
  const std::int64_t budgetNs = Nanoseconds(budgetMs);
  if (budgetNs == 0 || budgetNs >= budgetNs_) return;
  budgetNs_ = budgetNs;
  const std::int64_t now = ScriptTime();
  deadlineNs_ = std::min(deadlineNs_, now + budgetNs);
  if (!limits_.nanosecondClock) t_pauses.Begin(now + excusedNs_ + heldUpNs_);
}

Watchdog::Scope::Scope(Watchdog& watchdog, double budgetMs)
    : watchdog_(watchdog),
      outerDeadlineNs_(watchdog.deadlineNs_),
      outerBudgetNs_(watchdog.budgetNs_),
      outerInterrupted_(watchdog.interrupted_) {
  if (watchdog.depth_++ == 0) {
    watchdog.excusedNs_ = watchdog.heldUpNs_ = 0;
    watchdog.AdoptThreadStack();
  }
  watchdog.SetInterrupted(false);
  watchdog.Limit(budgetMs);
}

Watchdog::Scope::Scope(Watchdog& watchdog, double budgetMs, Afresh) : Scope(watchdog, 0) {
  watchdog.deadlineNs_ = watchdog.budgetNs_ = kNever;
  watchdog.Limit(budgetMs);
}

Watchdog::Scope::~Scope() {
  --watchdog_.depth_;
  watchdog_.deadlineNs_ = outerDeadlineNs_;
  watchdog_.budgetNs_ = outerBudgetNs_;
  watchdog_.SetInterrupted(outerInterrupted_);
}

// All that is left of the allowance is granted at once, since what is loaded may bring scripts of its own, which start
// meanwhile. They get their own budgets.
Watchdog::Loading::Loading(Watchdog& watchdog)
    : watchdog_(watchdog),
      startNs_(watchdog.limits_.NowNanoseconds()),
      grantedNs_(std::max<std::int64_t>(Nanoseconds(watchdog.limits_.loadingAllowanceMs) - watchdog.excusedNs_, 0)),
      budgetNs_(std::exchange(watchdog.budgetNs_, kNever)) {
  watchdog.excusedNs_ += grantedNs_;
  if (watchdog.limits_.nanosecondClock) return;
  watchdog.heldUpNs_ += t_pauses.Until(startNs_);
  t_pauses.Restart(startNs_);
}

Watchdog::Loading::~Loading() {
  watchdog_.excusedNs_ -= grantedNs_ - std::min(grantedNs_, watchdog_.limits_.NowNanoseconds() - startNs_);
  watchdog_.budgetNs_ = budgetNs_;
  if (!watchdog_.limits_.nanosecondClock) t_pauses.Restart(watchdog_.limits_.NowNanoseconds());
}

}  // namespace zadaradud
