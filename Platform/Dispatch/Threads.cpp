#include "Platform/Dispatch/Threads.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

namespace dispatch {
namespace {

thread_local std::string own_name;

}  // namespace

void setThreadName(std::string_view name) {
  own_name = name.substr(0, 63);
  // Renaming the main thread would rename the whole process in every process list.
  if (!onMainThread()) pthread_setname_np(pthread_self(), own_name.substr(0, 15).c_str());
}

const std::string& threadName() { return own_name; }

bool onMainThread() { return gettid() == getpid(); }

void lowerThreadPriority() { setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 10); }

}  // namespace dispatch
