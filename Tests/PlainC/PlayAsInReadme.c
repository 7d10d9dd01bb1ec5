/* Runs the lines of C that README.md shows. Usage: play_as_in_readme <project file> <folder of shared assets> */
#include "Readme.inc"
#include "TestLayer.h"

static bool was_shown(void* scene) {
  tev_surface_health health;
  return tev_scene_zadaradud_surface_health(scene, &health) == 0 && health.framesPresented > 0;
}

int main(int count, char** words) {
  if (count != 3) return 2;
  void* layer = test_layer_new(1280, 720);
  tev_scene_zadaradud* scene = play(layer, words[1], words[2]);
  const bool shown = scene && test_layer_wait(was_shown, scene);
  tev_scene_zadaradud_delete(scene);
  test_layer_free(layer);
  return shown ? 0 : 1;
}
