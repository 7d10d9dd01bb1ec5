/* The engine's plain functions: all that a program needs to play scene wallpapers.
 *
 * A program drives one wallpaper like this; the calls between `init` and `shutdown` may come in any order:
 *
 *   tev_scene_zadaradud* scene = NULL;
 *   tev_scene_zadaradud_new(&scene);
 *   tev_scene_zadaradud_set_first_frame_callback(scene, shown, context, NULL);
 *   tev_scene_zadaradud_init(scene);
 *   tev_scene_zadaradud_init_metal(scene, layer, 1920, 1080, 0, 0, 1.0);
 *   tev_scene_zadaradud_apply_config(scene, "lake/project.json", assets, cache, 30, false, false, false, 1, NULL);
 *   ...
 *   tev_scene_zadaradud_delete(scene);
 *
 * Results. Unless a comment says otherwise a function returns 0, or 1 and leaves the reason in `tev_last_error`. A call
 * that fails changes nothing. Setters of a running wallpaper return once their message is on its way; before `init` and
 * after `shutdown` they fail with "the scene host is not initialised". Texts are UTF-8 and end with a NUL. What is
 * passed in is copied and stays the caller's.
 *
 * Threads. The calls for one wallpaper come from one thread at a time. Several wallpapers may live side by side. The
 * program's main thread calls `dispatch::mainQueue().pump()` (Platform/Dispatch/MainQueue.h) again and again: posters
 * wait there, and what a wallpaper does to its layer beside drawing. `delete`, `shutdown` and the two functions that
 * exchange a surface wait for the script that runs; one that cannot be interrupted may take three minutes. A program
 * that must not stand still calls them from a thread of its own. */
#ifndef ZORVANE_H
#define ZORVANE_H

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct tev_scene_zadaradud tev_scene_zadaradud; /* one wallpaper */

/* ---- Life ---- */

int tev_scene_zadaradud_new(tev_scene_zadaradud** out);
/* Starts the wallpaper's two threads. Again is fine. */
int tev_scene_zadaradud_init(tev_scene_zadaradud* scene);
/* A number of the caller's for `tev_current_log_scope`. Before `init` only. */
int tev_scene_zadaradud_set_log_scope(tev_scene_zadaradud* scene, uint64_t scope);
/* Stops threads and renderer, and waits for them. */
int tev_scene_zadaradud_shutdown(tev_scene_zadaradud* scene);
/* Shuts down first where that has not happened. When it returns, no callback and no release function of this wallpaper
 * runs any more. Not to be called from a callback. Always returns 0. */
int tev_scene_zadaradud_delete(tev_scene_zadaradud* scene);

/* Why this thread's last call failed; empty when it succeeded. Never null; valid until this thread's next call. */
const char* tev_last_error(void);
/* For texts that a function gave to the caller. */
void tev_free_string(void* text);

/* Level 0 is information, every other one an error. The file may be null. */
typedef void (*tev_log_callback)(int level, const char* file, int line, const char* message);
/* Takes the log of the whole process, on whichever thread writes; null gives it back to standard error. */
void tev_set_log_callback(tev_log_callback callback);
/* Within a log callback: the scope of the wallpaper that the line is about. */
uint64_t tev_current_log_scope(void);

/* ---- Surface ---- */

/* Hands over the layer that the wallpaper is drawn on: the address of a gpu::Layer (Platform/Gpu/Layer.h). Width and
 * height are in pixels, 1 to 65535, and the caller gives the layer's drawables the same size. The render size is
 * checked and has no effect on drawing: pass 0 x 0, and see `tev_scene_zadaradud_set_render_scale`. */
int tev_scene_zadaradud_init_metal(tev_scene_zadaradud* scene, void* layer, uint32_t width, uint32_t height,
                                   uint32_t render_width, uint32_t render_height, double content_scale);
/* Together these exchange the surface of a playing wallpaper. Each waits for the render thread: after the first one
 * nothing draws on the old layer; after the second all is on the new one. */
int tev_scene_zadaradud_begin_surface_reconfigure(tev_scene_zadaradud* scene);
int tev_scene_zadaradud_finish_surface_reconfigure(tev_scene_zadaradud* scene, void* layer, uint32_t width,
                                                   uint32_t height, uint32_t render_width, uint32_t render_height,
                                                   double content_scale);
/* Both may be set at any time, also before `init`. */
int tev_scene_zadaradud_set_display_id(tev_scene_zadaradud* scene, uint32_t display_id);
/* Whether the picture may be brighter than white; from the next surface on. Allowed until forbidden. */
int tev_scene_zadaradud_set_display_hdr_output_allowed(tev_scene_zadaradud* scene, bool allowed);

/* ---- What is played, and how ---- */

/* The source is a wallpaper's "project.json" or its scene file. A scene is loaded when source, folders or choices
 * differ from before, or with `force_shader_refresh`. `property_override_json` holds the user's saved choices as an
 * object of names and values; null forgets them. The volume goes from 0 to 1.
 * A wallpaper that cannot be loaded is told of in the log alone, by a line that begins with "scene not loaded, ": no
 * first frame follows it, and the wallpaper before plays on. */
int tev_scene_zadaradud_apply_config(tev_scene_zadaradud* scene, const char* source, const char* assets_path,
                                     const char* cache_path, uint32_t fps, bool paused, bool muted,
                                     bool force_shader_refresh, float volume, const char* property_override_json);
int tev_scene_zadaradud_set_target_fps(tev_scene_zadaradud* scene, uint32_t fps);
int tev_scene_zadaradud_set_paused(tev_scene_zadaradud* scene, bool paused);
/* Share of the scene's size that is really drawn, kept within 0.25 and 1. */
int tev_scene_zadaradud_set_render_scale(tev_scene_zadaradud* scene, double scale);
/* Which part shows of a scene that is larger than the surface, from 0 to 1; 0.5 is the middle. */
int tev_scene_zadaradud_set_framing(tev_scene_zadaradud* scene, double pan_x, double pan_y);

typedef struct tev_scene_quality {
  uint32_t msaa;        /* samples: 0, 2, 4 or 8 */
  uint32_t shadows;     /* 0 off, to 4 */
  uint32_t volumetrics; /* 0 off, to 4 */
  bool reflection;
  uint32_t post_processing; /* 0 no bloom, 2, 4 bloom in high dynamic range, 5 output as well */
} tev_scene_quality;

int tev_scene_zadaradud_set_quality(tev_scene_zadaradud* scene, const tev_scene_quality* quality);
/* What the scene on show was built with. Returns 1 while there is none and -1 for a null; leaves no error text. */
int tev_scene_zadaradud_quality_in_force(const tev_scene_zadaradud* scene, tev_scene_quality* out);

/* Where scripts keep what they store, from the next load on; nowhere without a folder. Key: letters, digits, "-_." */
int tev_scene_zadaradud_set_storage(tev_scene_zadaradud* scene, const char* folder, const char* screen_key,
                                    bool read_only);

/* The user's own choices for every wallpaper. Sliders go from 0 to 100, and 50 changes nothing. */
typedef struct tev_user_options {
  bool color_enabled;
  float brightness, contrast, saturation, hue_shift;
  const char* image_filter; /* a colour table among the assets, without folder and extension; null for none */
  float filter_strength;
  bool flip_horizontal;
  bool mouse_parallax;
  float playback_rate; /* percent, 10 to 200 */
} tev_user_options;

int tev_scene_zadaradud_set_user_options(tev_scene_zadaradud* scene, const tev_user_options* options);

/* ---- Settings by name ---- */

/* Each takes the settings of its own kind. */
int tev_scene_zadaradud_set_property_bool(tev_scene_zadaradud* scene, const char* name, bool value);
int tev_scene_zadaradud_set_property_int32(tev_scene_zadaradud* scene, const char* name, int32_t value);
int tev_scene_zadaradud_set_property_float(tev_scene_zadaradud* scene, const char* name, float value);
int tev_scene_zadaradud_set_property_string(tev_scene_zadaradud* scene, const char* name, const char* value);

/* The names. Valid until this thread's next call of one of these. */
const char* tev_property_scaling_mode(void);    /* int32: 0 own size, 1 stretch, 2 fit, 3 fill, 4 fit over a backdrop */
const char* tev_property_scaling_factor(void);  /* float: enlarges what the mode gives */
const char* tev_property_horizontal_flip(void); /* bool */
const char* tev_property_audio_response_enabled(void);         /* bool */
const char* tev_property_media_integration_enabled(void);      /* bool */
const char* tev_property_force_shader_refresh(void);           /* bool */
const char* tev_property_project_property_override_json(void); /* string: the saved choices; loads the scene again */
const char* tev_property_project_property_reset(void);         /* bool: true forgets the saved choices */
const char* tev_property_project_property_preview_json(void);  /* string: choices to show at once, without a load */

int tev_scene_zadaradud_set_audio_volume(tev_scene_zadaradud* scene, float volume);
int tev_scene_zadaradud_set_audio_muted(tev_scene_zadaradud* scene, bool muted);

/* What other programs play: JSON with the name of the scripts' handler as "type" ("mediaPropertiesChanged") and what it
 * reads ("title"), and the cover picture with four bytes per pixel. 0, 0, null, 0 clears the picture. */
int tev_scene_zadaradud_submit_media_event_json(tev_scene_zadaradud* scene, const char* event);
int tev_scene_zadaradud_apply_system_media_artwork(tev_scene_zadaradud* scene, uint32_t width, uint32_t height,
                                                   const uint8_t* pixels, size_t length);

/* ---- Pointer ---- */

/* In the unit square of the surface, from its top left. */
int tev_scene_zadaradud_mouse_input(tev_scene_zadaradud* scene, double x, double y);
int tev_scene_zadaradud_mouse_button(tev_scene_zadaradud* scene, uint32_t button, bool pressed); /* 0 to 31 */
/* The buttons that are down already, bit n for button n; no press is reported for them. */
int tev_scene_zadaradud_set_mouse_button_baseline(tev_scene_zadaradud* scene, uint32_t held);
int tev_scene_zadaradud_mouse_enter(tev_scene_zadaradud* scene, bool inside);

/* ---- Callbacks ---- */

/* Called on a thread of the wallpaper. `release` is called once for every registration that was accepted: when another
 * one has taken its place or the wallpaper is deleted. Both functions may be null. All but the first-frame callback can
 * be set after `init` only. */
typedef void (*tev_release)(void* user_data);

/* Once per scene: it is on the screen, or never will be (see `tev_scene_zadaradud_backend_failure`). */
int tev_scene_zadaradud_set_first_frame_callback(tev_scene_zadaradud* scene, void (*function)(void* user_data),
                                                 void* user_data, tev_release release);
int tev_scene_zadaradud_set_pointer_input_callback(tev_scene_zadaradud* scene,
                                                   void (*function)(void* user_data, bool accepts), void* user_data,
                                                   tev_release release);
/* A script asks for a change of a user property. The texts are valid during the call. */
int tev_scene_zadaradud_set_user_shortcut_callback(tev_scene_zadaradud* scene,
                                                   void (*function)(void* user_data, const char* name,
                                                                    const char* value),
                                                   void* user_data, tev_release release);
/* Whether the scene wants to hear what the machine plays; see `tev_audio_submit_frames`. */
int tev_scene_zadaradud_set_audio_requirement_callback(tev_scene_zadaradud* scene,
                                                       void (*function)(void* user_data, bool needed), void* user_data,
                                                       tev_release release);
/* A scene that was on the screen cannot go on. */
int tev_scene_zadaradud_set_render_failure_callback(tev_scene_zadaradud* scene, void (*function)(void* user_data),
                                                    void* user_data, tev_release release);

/* ---- How a wallpaper fares. None of these touches the error text. ---- */

typedef struct tev_surface_health {
  uint64_t framesDrawn;
  uint64_t framesPresented;
  uint64_t framesFailed;
  uint64_t msSinceLastPresent; /* all bits set: never */
  uint32_t state;              /* 0 well, 1 a frame failed and no more are drawn, 2 stopped for another reason */
} tev_surface_health;

int tev_scene_zadaradud_surface_health(const tev_scene_zadaradud* scene, tev_surface_health* out);
int tev_scene_zadaradud_update_mode(const tev_scene_zadaradud* scene); /* 0 draws on, 1 rests, 2 wakes later; -1 null */
uint32_t tev_scene_zadaradud_demand_reasons(const tev_scene_zadaradud* scene); /* why it draws, as bits */
#define TEV_PICTURE_UNFINISHED 0x4000u                             /* one of them: the screen does not show all yet */
int tev_scene_zadaradud_backend(const tev_scene_zadaradud* scene); /* 1 when a scene is drawn, else -1 */
/* 0 none, 1 the scene cannot be drawn at all, 2 no renderer, 3 no render graph, 4 a frame failed, 5 the surface. */
int tev_scene_zadaradud_backend_failure(const tev_scene_zadaradud* scene);
/* The length of the reason; as much of it as fits is written with a NUL. */
size_t tev_scene_zadaradud_backend_failure_reason(const tev_scene_zadaradud* scene, char* buffer, size_t capacity);
int tev_scene_zadaradud_video_path(const tev_scene_zadaradud* scene); /* how videos reach the GPU; 0 there are none */
/* Whether the last change of `tev_set_scene_optimization_enabled` has taken effect; -1 for a null. */
int tev_scene_zadaradud_scene_optimization_applied(const tev_scene_zadaradud* scene);

/* ---- Switches for all wallpapers of the process. Any thread; none touches the error text. ---- */

/* A scene in which nothing moves stops drawing. Off until set. */
void tev_set_scene_on_demand_enabled(bool enabled);
int tev_scene_on_demand_enabled(void);
/* Passes whose result is already there are left out. */
void tev_set_scene_optimization_enabled(bool enabled);
int tev_scene_optimization_enabled(void);
/* What that saved so far. Every pointer may be null. */
void tev_scene_optimization_stats(uint64_t* passes_planned, uint64_t* passes_skipped, uint64_t* copies_elided,
                                  uint64_t* pinned_bytes);
/* 1 draws new scenes at the size of the screen, 0 at their own. */
void tev_set_scene_resolution(int32_t resolution);
int tev_current_scene_resolution(void);
/* Videos are drawn from their decoded planes, without a copy. */
void tev_set_scene_video_plane_sampling_enabled(bool enabled);
int tev_scene_video_plane_sampling_enabled(void);
void tev_set_scene_display_framing_enabled(bool enabled);
int tev_scene_display_framing_enabled(void);
void tev_set_metalfx_upscaling_enabled(bool enabled);
int tev_metalfx_upscaling_enabled(void);

/* ---- Counters, for whoever looks for the cause of a stutter ---- */

int tev_renderer_counters_set_enabled(bool enabled);
int tev_renderer_counters_enabled(void);
/* Up to 32 values of one wallpaper; their meaning is in Utils/RendererCounters.h. `count` may be null. */
int tev_scene_zadaradud_counters(const tev_scene_zadaradud* scene, uint64_t* values, size_t capacity, size_t* count);
/* Up to 2 values of the process: the sound analysis that is current, and the sound frames handed in so far. */
int tev_renderer_shared_counters(uint64_t* values, size_t capacity, size_t* count);

/* ---- What the machine plays, for scenes that move to it. Any thread. ---- */

/* 48000 frames a second only; one float per frame, or two, the left one first. */
int tev_audio_submit_mono_frames(uint32_t sample_rate, uint32_t frame_count, const float* samples);
int tev_audio_submit_frames(uint32_t sample_rate, uint32_t frame_count, const float* samples);
/* 64 bands of the left side and 64 of the right one, each from 0 to 1. `sequence` may be null. */
int tev_audio_current_spectrum_128(float* bands, size_t capacity, uint64_t* sequence);
int tev_audio_spectrum_is_stereo(void); /* -1 before the first analysis */

/* ---- Without a wallpaper. Any thread; the work is done when these return. ---- */

/* Loads a wallpaper without drawing it, and tells whether it could be drawn and which files it misses:
 *   {"failure_reason":"","failure_stage":"","missing_files":[{"layer":"...","object_id":7,"path":"..."}],"read_error":""}
 * The caller releases the answer with `tev_free_string`. Cache folder and saved choices may be null. */
int tev_scene_capability_probe(const char* project_file, const char* assets_folder, const char* cache_folder,
                               const char* saved_choices_json, char** out);

typedef struct tev_scene_traits {
  bool pointer_parallax; /* the camera follows the pointer */
} tev_scene_traits;

int tev_read_scene_traits(const char* project_path, tev_scene_traits* out);

/* Reads a colour table, a cube in a .tex file: its edge with a null buffer, then edge * edge * edge * 4 bytes. */
int tev_lut_load_rgba8(const char* path, uint32_t* edge, uint8_t* buffer, size_t capacity);

#ifdef __cplusplus
}
#endif

#endif
