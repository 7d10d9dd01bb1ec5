// Makes the script runtime, and holds it to its limits of time, stack and memory.
//
// The error that ends a late call cannot be caught by a script, but built-ins swallow it, and without memory it cannot
// be made. So a late call is also left without stack, which lets it call nothing more, and given memory for the error.
#pragma once

#include <quickjs.h>

#include <cstddef>
#include <cstdint>
#include <limits>

#include "Scripting/Engine/ScriptLimits.h"

namespace zadaradud {

class Watchdog {
 public:
  explicit Watchdog(const ScriptLimits& limits) : limits_(limits) {}  // they outlive it, and it the runtime

  JSRuntime* NewRuntime();  // once; the caller frees it. Null without memory.
  void ApplyLimits();       // after they changed
  void AdoptThreadStack();  // scripts start on one thread, run on another and end on a third

  // Whether the innermost scope was found to be late. It stays so, whatever the script does about it.
  bool interrupted() const { return interrupted_; }
  void ClearInterrupt() { SetInterrupted(false); }
  // Looks at the clock, for long work of the host's own. False when the call is late, which interrupts it.
  bool KeepGoing();

  // Gives the code inside a deadline. Scopes nest: an inner one can shorten the time that is left, never extend it. A
  // budget of 0 keeps the deadline.
  class Scope {
   public:
    struct Afresh {};  // regardless of the outer deadline: for cleaning up after it has passed

    Scope(Watchdog& watchdog, double budgetMs);
    Scope(Watchdog& watchdog, double budgetMs, Afresh);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Watchdog& watchdog_;
    const std::int64_t outerDeadlineNs_, outerBudgetNs_;
    const bool outerInterrupted_;
  };

  // The time inside does not count against any deadline, as far as the allowance of the outermost scope reaches.
  class Loading {
   public:
    explicit Loading(Watchdog& watchdog);
    ~Loading();
    Loading(const Loading&) = delete;
    Loading& operator=(const Loading&) = delete;

   private:
    Watchdog& watchdog_;
    const std::int64_t startNs_, grantedNs_, budgetNs_;
  };

 private:
  static constexpr std::int64_t kNever = std::numeric_limits<std::int64_t>::max();

  static int InterruptHandler(JSRuntime* runtime, void* watchdog);
  static void BeforeAllocating(void* watchdog, std::size_t bytes);
  bool WasHeldUp() const;
  std::int64_t ScriptTime() const { return limits_.NowNanoseconds() - excusedNs_ - heldUpNs_; }
  void Limit(double budgetMs);
  void SetInterrupted(bool interrupted);
  void TellRuntime();

  const ScriptLimits& limits_;
  JSRuntime* runtime_ = nullptr;
  std::int32_t depth_ = 0;  // of scopes
  std::int64_t deadlineNs_ = kNever;
  std::int64_t budgetNs_ = kNever;  // the shortest of the open scopes
  std::int64_t excusedNs_ = 0;      // of loading
  std::int64_t heldUpNs_ = 0;       // before the last loading, while others had the processor
  bool interrupted_ = false;
  std::size_t stackBytes_ = 0;    // that the thread can spare
  std::size_t reserveBytes_ = 0;  // above the limit of memory, for the errors that end a late call
};

}  // namespace zadaradud
