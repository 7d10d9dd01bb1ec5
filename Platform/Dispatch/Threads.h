// What the system calls a thread, and what a debugger sees of it.
#pragma once

#include <string>
#include <string_view>

namespace dispatch {

// Names the calling thread. Up to 63 bytes are kept; the operating system sees the first 15.
void setThreadName(std::string_view name);

// The name that the calling thread was given, whole; empty for a thread that nobody named.
const std::string& threadName();

// True on the thread that runs main().
bool onMainThread();

// Lets the calling thread yield to every other one that has work.
void lowerThreadPriority();

}  // namespace dispatch
