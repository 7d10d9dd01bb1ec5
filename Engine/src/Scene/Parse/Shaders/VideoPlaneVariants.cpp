#include "Scene/Parse/Shaders/VideoPlaneVariants.h"

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "Platform/Dispatch/Threads.h"
#include "Scene/Parse/Shaders/WPShaderParser.h"
#include "Scene/Scene.h"
#include "Shader/SceneMetalProgram.h"
#include "Shader/ToSceneMetalStage.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using State = SceneMetalVariantState;

struct VariantJob {
  std::shared_ptr<SceneMetalProgram> program;  // has variant inputs
  std::string cacheFolder;
};

bool IsIdle(const SceneMetalProgram& program) {
  const std::lock_guard lock(program.variantMutex);
  return program.variantState == State::Idle;
}

// False when it was in another state.
bool Change(const SceneMetalProgram& program, State from, State to) {
  const std::lock_guard lock(program.variantMutex);
  if (program.variantState != from) return false;
  program.variantState = to;
  return true;
}

SceneMetalVideoPlaneVariant CompileVariant(const SceneMetalVariantInputs& inputs, const std::string& cacheFolder) {
  SceneMetalVideoPlaneVariant variant{.stages = {}, .reflection = {}, .planeSlot = inputs.planeSlot, .error = {}};
  std::vector<shader::TranslatorShaderMetalStage> stages;
  if (WPShaderParser::CompileMslVariant(inputs, cacheFolder, stages, &variant.reflection, &variant.error)) {
    variant.stages = shader::ToSceneMetalStages(stages);
    if (stages.empty()) variant.error = "the plane variant produced no usable shader";
  } else if (variant.error.empty()) {
    variant.error = "the plane variant could not be compiled";
  }
  if (!variant.error.empty())
    ZLOG_INFO("metal video plane variant of '%s' not used: %s", inputs.shaderName.c_str(), variant.error.c_str());
  return variant;
}

void Finish(const VariantJob& job) {
  const SceneMetalProgram& program = *job.program;
  auto variant =
      std::make_shared<const SceneMetalVideoPlaneVariant>(CompileVariant(*program.variantInputs, job.cacheFolder));
  const std::lock_guard lock(program.variantMutex);
  program.variantState = variant->error.empty() ? State::Ready : State::Failed;
  program.variant = std::move(variant);
}

// Its own mutex is always taken before that of a program.
class VariantCompiler {
 public:
  std::atomic<std::uint64_t> taken = 0;

  ~VariantCompiler() { Stop(); }

  // False when there is no room for more.
  bool Request(const std::shared_ptr<SceneMetalProgram>& program, const std::string& cacheFolder) {
    const std::lock_guard lock(mutex_);
    if (jobs_.size() >= kMaxJobs) return false;
    if (!Change(*program, State::Idle, State::Queued)) return true;
    jobs_.push_back({program, cacheFolder});
    StartForJobs();
    changed_.notify_one();
    return true;
  }

  void Cancel() {
    const std::lock_guard lock(mutex_);
    DropJobs();
  }

  void Shutdown() {
    const std::lock_guard oneAtATime(shutdown_);
    Stop();
    // Another wallpaper may have asked for programs meanwhile, and will not ask again.
    const std::lock_guard lock(mutex_);
    stopping_ = false;
    StartForJobs();
  }

 private:
  static constexpr std::size_t kMaxJobs = 32;

  void Stop() {
    {
      const std::lock_guard lock(mutex_);
      DropJobs();
      stopping_ = true;
    }
    changed_.notify_all();
    if (worker_.joinable()) worker_.join();
  }

  void DropJobs() {
    for (const VariantJob& job : jobs_) Change(*job.program, State::Queued, State::Idle);
    jobs_.clear();
  }

  void StartForJobs() {
    if (!jobs_.empty() && !stopping_ && !worker_.joinable()) worker_ = std::thread([this] { Work(); });
  }

  void Work() {
    dispatch::setThreadName("video plane shaders");
    while (const auto job = Next()) {
      Finish(*job);
      ++taken;
    }
  }

  // Waits for a job. Nothing when the thread must end.
  std::optional<VariantJob> Next() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return stopping_ || !jobs_.empty(); });
    if (stopping_) return std::nullopt;
    VariantJob job = std::move(jobs_.front());
    jobs_.pop_front();
    return job;
  }

  std::mutex shutdown_;
  std::mutex mutex_;  // guards all below, but for joining the worker
  std::condition_variable changed_;
  std::deque<VariantJob> jobs_;
  std::thread worker_;
  bool stopping_ = false;
};

VariantCompiler& Compiler() {
  static VariantCompiler compiler;
  return compiler;
}

}  // namespace

void RequestSceneMetalVariants(const Scene& scene, bool wanted, const std::string& cacheFolder) {
  if (!wanted) return;
  for (const auto& program : scene.variantPrograms)
    if (program && program->variantInputs && IsIdle(*program) && !Compiler().Request(program, cacheFolder)) return;
}

void CancelSceneMetalVariants() { Compiler().Cancel(); }
void ShutdownSceneMetalVariants() { Compiler().Shutdown(); }
std::uint64_t SceneMetalVariantCompileCount() { return Compiler().taken; }

}  // namespace zadaradud
