#include "SideBySide/SideBySide.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <vector>

namespace side_by_side {
namespace {

struct Measurement {
  std::string name;
  void (*measure)();
};

std::vector<Measurement>& measurements() {
  static std::vector<Measurement> all;
  return all;
}

std::string running;

double median(std::vector<double> seconds) {
  const auto middle = seconds.begin() + seconds.size() / 2;
  std::nth_element(seconds.begin(), middle, seconds.end());
  return *middle;
}

void printLine(double ours, double theirs, const char* unit) {
  std::printf("%s %.3f%s %.3f%s %.3f\n", running.c_str(), ours, unit, theirs, unit, ours / theirs);
  std::fflush(stdout);
}

int measureHere(const Measurement& measurement) {
  running = measurement.name;
  try {
    measurement.measure();
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", measurement.name.c_str(), error.what());
    return 1;
  }
}

// In a process of its own: what one measurement leaves in the heap would change the figures of the next.
bool measureApart(const Measurement& measurement) {
  const pid_t child = fork();
  if (child == 0) std::exit(measureHere(measurement));
  int status = 1;
  return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

}  // namespace

Registration::Registration(const char* name, void (*measure)()) { measurements().push_back({name, measure}); }

void compareRounds(const Round& ours, const Round& theirs, int rounds) {
  ours();
  theirs();
  std::vector<double> our_seconds, their_seconds;
  for (int round = 0; round < rounds; ++round) {
    our_seconds.push_back(ours());
    their_seconds.push_back(theirs());
  }
  printLine(median(our_seconds) * 1e3, median(their_seconds) * 1e3, "ms");
}

void compareBytes(double ours, double theirs) { printLine(ours / (1 << 20), theirs / (1 << 20), "MiB"); }

}  // namespace side_by_side

// Without arguments every measurement runs; with names only those. Ends with 3 where none has such a name.
int main(int argc, char** argv) {
  using namespace side_by_side;
  int ran = 0;
  bool failed = false;
  for (const Measurement& each : measurements()) {
    const bool wanted =
        argc < 2 || std::any_of(argv + 1, argv + argc, [&](const char* name) { return each.name == name; });
    if (!wanted) continue;
    ++ran;
    failed |= !measureApart(each);
  }
  return failed ? 1 : ran ? 0 : 3;
}
