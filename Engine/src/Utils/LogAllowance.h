// For work that a wallpaper can ask for without end, and that may complain each time.
#pragma once

namespace zadaradud {

// While it lives, each error that this thread logs takes one from the lines that are left. The last one says that no
// more will follow, and the others are dropped.
class LogAllowance {
 public:
  explicit LogAllowance(int& linesLeft);
  ~LogAllowance();
  LogAllowance(const LogAllowance&) = delete;
  LogAllowance& operator=(const LogAllowance&) = delete;

 private:
  int* const outer_;
};

}  // namespace zadaradud
