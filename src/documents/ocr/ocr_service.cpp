/*
 * Hands files to at most two worker threads and lets callers wait for the text. A caller asks the
 * cache, then joins the task for its path in `in_flight_` or opens one, which reaches a worker
 * through `queue_`. The worker writes the cache before it marks the task done. One mutex guards
 * map, queue and task states, and one condition variable tells of all changes, so each waiter
 * tests its own condition. `life_` ends the work itself, a caller's run only its waiting.
 */
#include "documents/ocr/ocr_service.h"

#include "base/log.h"
#include "base/panic.h"
#include "base/scrubber.h"
#include "base/thread.h"
#include "db/index/reading_records.h"
#include "documents/ocr/failure_codes.h"
#include "documents/ocr/languages.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/ocr/ocr_file.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr size_t kOcrSlots = 2;
constexpr std::chrono::seconds kLongestWait{120};
// Runs from the moment a worker begins, not from the time in the queue, so a caller's 120 s may be
// over before its file has its turn.
constexpr std::chrono::seconds kHardBudget{130};

}  // namespace

struct OcrService::Task {
  OcrCacheKey key;
  std::vector<std::string> languages;
  OcrContext context;

  // Under the service's mutex.
  bool is_started = false;
  // Also set after a failure, with `text` left empty.
  bool is_done = false;
  std::optional<std::string> text = {};
};

OcrService::OcrService(Database& database, OcrPrograms programs)
    : database_(database), programs_(std::move(programs)) {}

OcrService::~OcrService() {
  // Has to come before the joins: an idle worker returns only once `life_` is stopped.
  stop();
  for (std::thread& worker : workers_) worker.join();
}

std::optional<std::string> OcrService::text_of(const fs::path& file, OcrLabel label, const Run& run) {
  const std::vector<std::string> languages = ocr_languages(database_);
  const OcrCacheKey key = ocr_cache_key(file, ocr_langs::fingerprint(languages));
  // A blank row answers as well, with nothing, and spares a second recognition.
  if (auto cached = ocr_cache_select(database_, key)) return non_blank_text(std::move(cached));

  const Run wait = run.child(kLongestWait);
  // Its callback locks `mutex_`, so it is registered before this thread holds the lock. Locals go
  // in reverse order, so the lock is also released before the registration is dropped.
  const auto wake = wake_on_stop(wait);
  std::unique_lock lock(mutex_);
  if (life_.stopped() || run.stopped()) throw Stopped();
  if (workers_.size() < kOcrSlots) workers_.push_back(start_thread("ocr", [this] { work(); }));
  // Nothing is inserted when the path is there already; `entry` is then the other caller's task,
  // and only the one who opened it puts it into the queue.
  const auto [entry, is_ours] = in_flight_.try_emplace(
      key.path, std::make_shared<Task>(Task{key, languages, {label, extension_key(file)}}));
  const std::shared_ptr<Task> task = entry->second;
  if (is_ours) queue_.push_back(task);
  changed_.notify_all();

  changed_.wait(lock, [&] { return task->is_done || wait.stopped() || life_.stopped(); });
  if (life_.stopped() || run.stopped()) throw Stopped();
  if (is_ours && task->is_done) return task->text;
  lock.unlock();
  // Somebody else's may have been for another state of the file.
  if (!is_ours) return non_blank_text(ocr_cache_select(database_, key));
  log_warn("OCR still running after {}s for {} — result will be cached when it finishes",
           kLongestWait.count(), key.path);
  return std::nullopt;
}

bool OcrService::ocr_in_flight_contains(const fs::path& file) const {
  const std::lock_guard lock(mutex_);
  return in_flight_.contains(file);
}

bool OcrService::is_ocr_queued(const fs::path& file) const {
  const std::lock_guard lock(mutex_);
  const auto entry = in_flight_.find(file);
  return entry != in_flight_.end() && !entry->second->is_started;
}

void OcrService::stop() {
  life_.stop("end");
  std::unique_lock lock(mutex_);
  changed_.notify_all();
  // Long enough for the workers to kill their children and remove the pictures of pages.
  changed_.wait_for(lock, std::chrono::milliseconds(500), [&] { return in_flight_.size() == queue_.size(); });
}

void OcrService::work() {
  std::unique_lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [&] { return !queue_.empty() || life_.stopped(); });
    if (life_.stopped()) return;
    const std::shared_ptr<Task> task = queue_.front();
    queue_.pop_front();
    task->is_started = true;
    lock.unlock();
    // Runs without the lock, so that others can ask, queue and wait in the meantime.
    std::optional<std::string> text = ocr_file_task(*task);
    lock.lock();
    task->text = std::move(text);
    task->is_done = true;
    // Leaves the map under the same lock that marks it done, so nobody joins a finished task.
    // Waiters hold their own pointer to it.
    in_flight_.erase(task->key.path);
    changed_.notify_all();
  }
}

std::optional<std::string> OcrService::ocr_file_task(const Task& task) {
  const auto fail = [&](std::string_view key, std::string_view error) {
    log_warn("OCR failed for {}: {}", task.key.path, error);
    tallies_.ocr_failure_code(task.context, key);
  };
  try {
    return recognise(task);
  } catch (const Stopped&) {
    // Stopped has two causes here: the end of the service, which is no failure of the file, and
    // the hard budget, which is counted.
    if (life_.stopped()) return std::nullopt;
    fail("hard_budget", fmt::format("OCR backend exceeded the {}s hard budget", kHardBudget.count()));
  } catch (const OcrRefusal& refusal) {  // Counted where the file was refused.
    log_debug("OCR skipped for {}: {}", task.key.path, refusal.what());
  } catch (const OcrError& error) {
    fail(error.key, error.what());
  } catch (const Error& error) {
    fail("other", error.what());
  } catch (const std::exception& fault) {
    write_panic_log();
    fail("task_panic", fmt::format("OCR task join error: {}", fault.what()));
  }
  return std::nullopt;
}

std::optional<std::string> OcrService::recognise(const Task& task) {
  // Asked again, because an earlier task for this path may have written the row after the caller's
  // own look.
  if (auto cached = ocr_cache_select(database_, task.key)) return non_blank_text(std::move(cached));
  // A child of `life_`, not of the caller's run, so recognition goes on when the caller has left.
  const OcrJob job{programs_, tallies_, task.context, life_.child(kHardBudget)};
  // Personal data is removed before the text is stored or handed out. A file without text is
  // stored as an empty one; a thrown failure skips the storing, so that file can be tried again.
  std::string text = scrub_pii(ocr_file(task.key.path, task.languages, job).value_or("")).text;
  ocr_cache_upsert(database_, task.key, text);
  clear_ingest_failures(database_, task.key.path);
  return non_blank_text(std::move(text));
}

std::shared_ptr<void> OcrService::wake_on_stop(const Run& run) {
  return run.on_stop([this] {
    const std::lock_guard lock(mutex_);
    changed_.notify_all();
  });
}

}  // namespace quorva
