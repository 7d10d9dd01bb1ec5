// Pictures that are read before somebody asks for them, several at a time on threads of their own.
#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "Scene/Image.h"

namespace zadaradud {

class PicturesAhead {
 public:
  using Read = std::function<std::shared_ptr<Image>(const std::string& name)>;  // called on several threads at once

  // Name them in the order in which they will be asked for, each once. Only a few wait at any time, for they are large.
  PicturesAhead(std::vector<std::string> names, Read read);
  // Waits for the pictures that are being read just now.
  ~PicturesAhead();
  PicturesAhead(const PicturesAhead&) = delete;
  PicturesAhead& operator=(const PicturesAhead&) = delete;

  // The picture, or null for one that cannot be read. Nothing when the caller has to read it: nobody has begun to, or
  // it was taken before. Any thread.
  std::optional<std::shared_ptr<Image>> take(std::string_view name);

 private:
  enum class State { Waiting, Reading, Ready, Gone };
  struct Picture {
    std::string name;
    State state = State::Waiting;
    std::shared_ptr<Image> image;
  };

  void work();
  Picture* nextLocked();

  const Read read_;
  std::mutex mutex_;  // guards what follows, but for the names
  std::condition_variable changed_;
  std::vector<Picture> pictures_;
  std::size_t held_ = 0;  // that are being read, or ready
  bool over_ = false;
  std::vector<std::jthread> threads_;
};

}  // namespace zadaradud
