#include <dlfcn.h>
#include <miniaudio.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "Platform/Audio/Output.h"

namespace speaker {
namespace {

constexpr ma_uint32 kPeriodMilliseconds = 25;  // few wake-ups, and a change is still heard within a tenth of a second
constexpr std::chrono::seconds kLook{1};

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

// A device of PulseAudio goes on waiting for a server that has gone, or that ended its stream with the last card.
bool StreamIsGone(const ma_device& device) {
  constexpr int kContextFailed = 5, kStreamFailed = 3;  // later states come after the end
  if (device.pContext->backend != ma_backend_pulseaudio) return false;
  const auto& pulse = device.pContext->pulse;
  const auto state = [](ma_proc ask, const void* of) { return reinterpret_cast<int (*)(const void*)>(ask)(of); };
  return state(pulse.pa_context_get_state, device.pulse.pPulseContext) >= kContextFailed ||
         state(pulse.pa_stream_get_state, device.pulse.pStreamPlayback) >= kStreamFailed;
}

// A sound server that restarts takes the device with it, and a thread opens that again.
class SystemOutput final : public Output {
 public:
  ~SystemOutput() override { stop(); }

  void start(Pull pull) override {
    static std::once_flag hushed;
    std::call_once(hushed, HushAlsa);
    stop();
    pull_ = std::move(pull);
    over_ = false;
    if (open({ma_backend_pulseaudio, ma_backend_alsa})) keeper_ = std::thread([this] { keepOpen(); });
  }

  void stop() override {
    {
      const std::lock_guard lock(mutex_);
      over_ = true;
    }
    changed_.notify_one();
    if (keeper_.joinable()) keeper_.join();
    close();
  }

 private:
  bool open(const std::vector<ma_backend>& backends) {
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
    config.notificationCallback = [](const ma_device_notification* news) {
      if (news->type == ma_device_notification_type_stopped)
        static_cast<SystemOutput*>(news->pDevice->pUserData)->deviceStopped();
    };
    auto device = std::make_unique<ma_device>();
    if (ma_device_init_ex(backends.data(), ma_uint32(backends.size()), &context, &config, device.get()) != MA_SUCCESS)
      return false;
    device_ = std::move(device);
    backend_ = device_->pContext->backend;
    if (ma_device_start(device_.get()) == MA_SUCCESS) return true;
    close();
    return false;
  }

  void close() {
    if (device_) {
      ma_device_stop(device_.get());  // else it would wait for a server that has gone
      ma_device_uninit(device_.get());
      device_.reset();
    }
    const std::lock_guard lock(mutex_);
    stopped_ = false;  // that was us
  }

  void deviceStopped() {
    {
      const std::lock_guard lock(mutex_);
      stopped_ = true;
    }
    changed_.notify_one();
  }

  void keepOpen() {
    std::unique_lock lock(mutex_);
    while (!over_) {
      changed_.wait_for(lock, kLook, [&] { return over_ || stopped_; });
      if (over_ || (device_ && !stopped_ && !StreamIsGone(*device_))) continue;
      lock.unlock();
      close();
      open({backend_});
      lock.lock();
    }
  }

  Pull pull_;
  std::unique_ptr<ma_device> device_;  // the keeper's, while there is one
  ma_backend backend_{};               // stays: whoever takes the card itself keeps a server from it
  std::thread keeper_;

  std::mutex mutex_;
  std::condition_variable changed_;
  bool over_ = false, stopped_ = false;
};

std::function<std::unique_ptr<Output>()> replacement;

}  // namespace

std::unique_ptr<Output> makeSystemOutput() { return replacement ? replacement() : std::make_unique<SystemOutput>(); }

void replaceSystemOutput(std::function<std::unique_ptr<Output>()> make) { replacement = std::move(make); }

}  // namespace speaker
