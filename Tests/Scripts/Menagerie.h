// A wallpaper with a layer of every kind; menagerie.json says which.
#pragma once

#include <string>

#include "Tests/Puppets/Stage.h"

namespace scripts {

class Menagerie : public puppets::Stage {
 public:
  Menagerie();

  // On a layer that draws nothing.
  void AddScript(const std::string& script, const std::string& layer = "script");
};

}  // namespace scripts
