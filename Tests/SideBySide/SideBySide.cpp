#include "SideBySide/SideBySide.h"

#include <algorithm>
#include <cstdio>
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
  const double our_median = median(our_seconds), their_median = median(their_seconds);
  std::printf("%s %.3fms %.3fms %.3f\n", running.c_str(), our_median * 1e3, their_median * 1e3,
              our_median / their_median);
  std::fflush(stdout);
}

}  // namespace side_by_side

// Without arguments every measurement runs; with names only those. Ends with 3 where none has such a name.
int main(int argc, char** argv) {
  using namespace side_by_side;
  int ran = 0;
  for (const Measurement& each : measurements()) {
    const bool wanted =
        argc < 2 || std::any_of(argv + 1, argv + argc, [&](const char* name) { return each.name == name; });
    if (!wanted) continue;
    ++ran;
    running = each.name;
    try {
      each.measure();
    } catch (const std::exception& error) {
      std::fprintf(stderr, "%s: %s\n", each.name.c_str(), error.what());
      return 1;
    }
  }
  return ran ? 0 : 3;
}
