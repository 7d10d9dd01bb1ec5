/* Plays a small wallpaper from plain C, many times from the first call to the last, and holds the engine to what
 * it promises: each release function runs once, nothing is called after the deletion, and nothing stays behind.
 * Usage: play_from_c <folder of shared assets> [lives, a thousand] */
#include <malloc.h>
#include <stdatomic.h>
#include <stdio.h>
#include <stdlib.h>

#include "TestLayer.h"
#include "zorvane.h"

enum { kCallbacks = 5, kWarmUp = 100, kMostGrowth = 256 /* bytes a cycle */ };

typedef struct {
  atomic_int released[kCallbacks];
  atomic_int first_frames;
  atomic_int late_calls;
  atomic_bool deleted;
} Life;

typedef struct {
  Life* life;
  int index;
} Context;

static void called(void* context) {
  Life* life = ((Context*)context)->life;
  if (atomic_load(&life->deleted)) atomic_fetch_add(&life->late_calls, 1);
}
static void called_with_flag(void* context, bool flag) {
  (void)flag;
  called(context);
}
static void called_with_texts(void* context, const char* name, const char* value) {
  (void)name, (void)value;
  called(context);
}
static void first_frame(void* context) {
  called(context);
  atomic_fetch_add(&((Context*)context)->life->first_frames, 1);
}
static void release(void* context) {
  called(context);
  atomic_fetch_add(&((Context*)context)->life->released[((Context*)context)->index], 1);
}

static bool was_shown(void* life) { return atomic_load(&((Life*)life)->first_frames) > 0; }

static int check(int result, const char* step) {
  if (result != 0) fprintf(stderr, "%s: %s\n", step, tev_last_error());
  return result;
}

static int start(tev_scene_zadaradud* scene, Context* contexts, void* layer, const char* project, const char* assets) {
  return check(tev_scene_zadaradud_set_first_frame_callback(scene, first_frame, &contexts[0], release), "callback") ||
         check(tev_scene_zadaradud_init(scene), "init") ||
         check(tev_scene_zadaradud_set_pointer_input_callback(scene, called_with_flag, &contexts[1], release),
               "callback") ||
         check(tev_scene_zadaradud_set_user_shortcut_callback(scene, called_with_texts, &contexts[2], release),
               "callback") ||
         check(tev_scene_zadaradud_set_audio_requirement_callback(scene, called_with_flag, &contexts[3], release),
               "callback") ||
         check(tev_scene_zadaradud_set_render_failure_callback(scene, called, &contexts[4], release), "callback") ||
         check(tev_scene_zadaradud_init_metal(scene, layer, 16, 16, 0, 0, 1), "surface") ||
         check(tev_scene_zadaradud_apply_config(scene, project, assets, NULL, 60, false, true, false, 0, NULL),
               "configuration");
}

static int resize(tev_scene_zadaradud* scene, void* layer) {
  return check(tev_scene_zadaradud_begin_surface_reconfigure(scene), "giving the surface up") ||
         check(tev_scene_zadaradud_finish_surface_reconfigure(scene, layer, 24, 16, 0, 0, 1), "taking it again");
}

/* Every third life ends while the wallpaper may still be loading, and every third one changes its size. */
static int live(int cycle, const char* project, const char* assets) {
  Life life = {0};
  Context contexts[kCallbacks];
  for (int i = 0; i < kCallbacks; ++i) contexts[i] = (Context){&life, i};
  void* layer = test_layer_new(16, 16);
  tev_scene_zadaradud* scene = NULL;
  int failed = check(tev_scene_zadaradud_new(&scene), "new") || start(scene, contexts, layer, project, assets);
  if (!failed && cycle % 3 != 0 && !test_layer_wait(was_shown, &life)) {
    fprintf(stderr, "no first frame\n");
    failed = 1;
  }
  if (!failed && cycle % 3 == 1) failed = resize(scene, layer);
  tev_scene_zadaradud_delete(scene);
  atomic_store(&life.deleted, true);
  test_layer_free(layer);

  for (int i = 0; i < kCallbacks && !failed; ++i)
    if (atomic_load(&life.released[i]) != 1) failed = fprintf(stderr, "released %d times\n", life.released[i]);
  if (atomic_load(&life.late_calls) != 0) failed = fprintf(stderr, "called after the deletion\n");
  if (atomic_load(&life.first_frames) > 1) failed = fprintf(stderr, "more than one first frame\n");
  return failed;
}

static void write_file(const char* path, const char* text) {
  FILE* file = fopen(path, "w");
  if (!file) abort();
  fputs(text, file);
  fclose(file);
}

static void quiet(int level, const char* file, int line, const char* message) {
  (void)level, (void)file, (void)line, (void)message;
}

int main(int count, char** words) {
  if (count < 2) return 2;
  const int cycles = count > 2 ? atoi(words[2]) : 1000;
  char folder[] = "/tmp/play_from_c.XXXXXX", project[64], scene[64];
  if (!mkdtemp(folder)) return 2;
  snprintf(project, sizeof project, "%s/project.json", folder);
  snprintf(scene, sizeof scene, "%s/scene.json", folder);
  write_file(project, "{\"type\":\"scene\",\"file\":\"scene.json\",\"general\":{\"properties\":{}}}");
  write_file(scene,
             "{\"camera\":{\"center\":\"0 0 -1\",\"eye\":\"0 0 0\",\"up\":\"0 1 0\"},"
             "\"general\":{\"orthogonalprojection\":{\"width\":16,\"height\":16},\"clearcolor\":\"1 0 0\"},"
             "\"objects\":[]}");
  tev_set_log_callback(quiet);

  int failed = 0;
  size_t before = 0;
  for (int cycle = 1; cycle <= cycles && !failed; ++cycle) {
    failed = live(cycle, project, words[1]);
    if (cycle == kWarmUp) before = mallinfo2().uordblks;
  }
  const size_t after = mallinfo2().uordblks;
  if (!failed && cycles > kWarmUp && after > before + (size_t)(cycles - kWarmUp) * kMostGrowth)
    failed = fprintf(stderr, "memory grows: %zu bytes, then %zu\n", before, after);
  printf("%d lives, %zu bytes in use after %d of them and %zu at the end\n", cycles, before, kWarmUp, after);
  remove(project);
  remove(scene);
  remove(folder);
  return failed != 0;
}
