#include "Runtime/Texts/TextWorker.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "Platform/Dispatch/Threads.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

template <class List>
void ReplaceOrAppend(List& list, typename List::value_type entry) {
  const auto older = std::ranges::find(list, entry.layer, &List::value_type::layer);
  if (older != list.end())
    *older = std::move(entry);
  else
    list.push_back(std::move(entry));
}

}  // namespace

void TextWorker::Queue(std::string layer, TextLayerState state, bool wakes) {
  const std::lock_guard lock(mutex_);
  if (stopping_) return;
  if (!thread_.joinable())
    thread_ = std::thread([this, scope = ZadaradudLogScope()] {
      dispatch::setThreadName("text layout");
      SetZadaradudLogScope(scope);
      Run();
    });
  ReplaceOrAppend(pending_, {std::move(layer), std::move(state), wakes});
  changed_.notify_all();
}

std::vector<FinishedTextLayout> TextWorker::TakeFinished() {
  const std::lock_guard lock(mutex_);
  return std::exchange(finished_, {});
}

void TextWorker::Forget(std::string_view layer) {
  const auto ofLayer = [layer](const auto& entry) { return entry.layer == layer; };
  const std::lock_guard lock(mutex_);
  std::erase_if(pending_, ofLayer);
  std::erase_if(finished_, ofLayer);
  if (inHand_ == layer) inHandForgotten_ = true;
}

void TextWorker::WaitUntilBuilt() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return pending_.empty() && !inHand_; });
}

void TextWorker::SetWakeHandler(std::function<void()> handler) {
  const std::lock_guard lock(mutex_);
  wake_ = std::move(handler);
}

void TextWorker::Stop() {
  {
    const std::lock_guard lock(mutex_);
    stopping_ = inHandForgotten_ = true;
    pending_.clear();
  }
  changed_.notify_all();
  if (thread_.joinable()) thread_.join();
}

void TextWorker::Run() {
  while (const std::optional<Job> job = AwaitJob()) Publish(Build(*job), job->wakes);
}

std::optional<TextWorker::Job> TextWorker::AwaitJob() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return stopping_ || !pending_.empty(); });
  if (stopping_) return std::nullopt;
  Job job = std::move(pending_.front());
  pending_.pop_front();
  inHand_ = job.layer;
  inHandForgotten_ = false;
  return job;
}

FinishedTextLayout TextWorker::Build(const Job& job) const {
  FinishedTextLayout result{job.layer, job.state.cacheIdentity, job.state.revision};
  try {
    result.glyphs = build_(job.state);
  } catch (const std::exception& e) {
    ZLOG_ERROR("the text of %s could not be laid out: %s", job.layer.c_str(), e.what());
  } catch (...) {
    ZLOG_ERROR("the text of %s could not be laid out", job.layer.c_str());
  }
  return result;
}

void TextWorker::Publish(FinishedTextLayout result, bool wakes) {
  std::unique_lock lock(mutex_);
  inHand_.reset();
  if (!inHandForgotten_) ReplaceOrAppend(finished_, std::move(result));
  const std::function<void()> wake = wakes && !inHandForgotten_ ? wake_ : nullptr;
  lock.unlock();
  changed_.notify_all();
  if (wake) wake();
}

}  // namespace zadaradud
