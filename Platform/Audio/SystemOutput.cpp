#include <dlfcn.h>
#include <miniaudio.h>

#include <iterator>
#include <mutex>
#include <utility>

#include "Platform/Audio/Output.h"

namespace speaker {
namespace {

constexpr ma_uint32 kPeriodMilliseconds = 25;  // few wake-ups, and a change is still heard within a tenth of a second

// Without a card ALSA prints dozens of lines. It stays loaded, or it would forget the handler.
void HushAlsa() {
  using Handler = void (*)(const char*, int, const char*, int, const char*, ...);
  struct Nobody {
    static void listens(const char*, int, const char*, int, const char*, ...) {}
  };
  void* const alsa = dlopen("libasound.so.2", RTLD_NOW);
  if (void* const set = alsa ? dlsym(alsa, "snd_lib_error_set_handler") : nullptr)
    reinterpret_cast<int (*)(Handler)>(set)(Nobody::listens);
}

class SystemOutput final : public Output {
 public:
  ~SystemOutput() override { stop(); }

  void start(Pull pull) override {
    static std::once_flag hushed;
    std::call_once(hushed, HushAlsa);
    stop();
    pull_ = std::move(pull);

    ma_context_config context = ma_context_config_init();
    context.pulse.pApplicationName = "Zorvane";
    ma_device_config config = ma_device_config_init(ma_device_type_playback);
    config.playback.format = ma_format_f32;
    config.playback.channels = kChannels;
    config.sampleRate = kRate;
    config.periodSizeInMilliseconds = kPeriodMilliseconds;
    config.pUserData = this;
    config.dataCallback = [](ma_device* device, void* samples, const void*, ma_uint32 frames) {
      static_cast<SystemOutput*>(device->pUserData)->pull_({static_cast<float*>(samples), frames * kChannels});
    };
    const ma_backend backends[] = {ma_backend_pulseaudio, ma_backend_alsa};
    auto device = std::make_unique<ma_device>();
    if (ma_device_init_ex(backends, std::size(backends), &context, &config, device.get()) != MA_SUCCESS) return;
    device_ = std::move(device);
    if (ma_device_start(device_.get()) != MA_SUCCESS) stop();
  }

  void stop() override {
    if (device_) ma_device_uninit(device_.get());
    device_.reset();
  }

 private:
  Pull pull_;
  std::unique_ptr<ma_device> device_;
};

std::function<std::unique_ptr<Output>()> replacement;

}  // namespace

std::unique_ptr<Output> makeSystemOutput() { return replacement ? replacement() : std::make_unique<SystemOutput>(); }

void replaceSystemOutput(std::function<std::unique_ptr<Output>()> make) { replacement = std::move(make); }

}  // namespace speaker
