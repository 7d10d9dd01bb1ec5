#include <cstdio>

int main() {
  std::fputs("Zorvane cannot draw yet: the engine behind this program is still being built.\n", stderr);
  return 1;
}
