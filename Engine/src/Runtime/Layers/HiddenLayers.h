// Layers that the scene's document hides, and that nothing needs so far. They stand in the scene by name and place
// alone, and are built when somebody first asks for more: a script, or the material of a layer that shows their
// picture.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "Utils/StringMap.h"

namespace zadaradud {

class HiddenLayers {
 public:
  using Builder = std::function<void(const std::string& layer)>;

  // Called once, when all other layers are there.
  void Expect(StringSet layers, Builder builder) {
    waiting_ = std::move(layers);
    builder_ = std::move(builder);
  }
  bool Waits(std::string_view layer) const { return !waiting_.empty() && waiting_.contains(layer); }
  // Reads files and translates shaders. A layer that can't be built stays as it is.
  void Build(std::string_view layer) {
    if (const auto entry = waiting_.extract(std::string(layer))) builder_(entry.value());
  }
  void Forget(std::string_view layer) { Erase(waiting_, layer); }  // it was destroyed

 private:
  StringSet waiting_;
  Builder builder_;
};

}  // namespace zadaradud
