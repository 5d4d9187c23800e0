/*
 * Collects usage events in a queue and sends them in batches from a loop that wakes every minute,
 * or sooner when many wait. Each event starts as a copy of a shared stamp, is cleaned of private
 * facts, and is queued only while the person agrees. One mutex guards the queue and stamp and is
 * released during cleaning and sending; a second one keeps flushes apart. The queue can be saved
 * to a file and loaded again later.
 */
#include "analytics/analytics.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "analytics/event_properties.h"
#include "base/bytes.h"
#include "base/clock.h"
#include "base/error.h"
#include "base/log.h"
#include "base/meaning.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

constexpr size_t kMostWaiting = 10'000;
// The pause is cut short when the queue reaches a multiple of this, such as 100 or 200.
constexpr size_t kManyWaiting = 100;
constexpr size_t kMostAtOnce = 100;  // One that the service refuses takes no more than these with it.
constexpr std::chrono::minutes kPause{1};

}  // namespace

const json::Record AnalyticsEvent::record{
    "AnalyticsEvent",
    json::field("event_type", &AnalyticsEvent::event_type),
    json::field("timestamp", &AnalyticsEvent::timestamp),
    json::field("user_id", &AnalyticsEvent::user_id).omit_empty(),
    json::field("session_id", &AnalyticsEvent::session_id),
    json::field("device_id", &AnalyticsEvent::device_id),
    json::field("app_version", &AnalyticsEvent::app_version),
    json::field("platform", &AnalyticsEvent::platform),
    json::field("processing_mode", &AnalyticsEvent::processing_mode).also("llm_strategy"),
    json::field("properties", &AnalyticsEvent::properties).defaulted(),
};

AnalyticsService::AnalyticsService() {
  stamp_.session_id = random_uuid();
  stamp_.platform = "linux";
  stamp_.processing_mode = "cloud";
}

void AnalyticsService::start(std::string device_id, std::string app_version, Send send) {
  std::lock_guard lock(mutex_);
  stamp_.device_id = std::move(device_id);
  stamp_.app_version = std::move(app_version);
  send_ = std::move(send);
}

Run::Tracker AnalyticsService::tracker() {
  // The facts arrive as JSON text and become a value again before they are cleaned.
  return [this](std::string_view name, const std::string& facts) { track(name, json::parse(facts)); };
}

void AnalyticsService::track(std::string_view name, json::Value properties) {
  std::unique_lock lock(mutex_);
  if (!opted_in_) return;
  // Copied, because the mode may change while the lock is released for cleaning.
  const std::string mode = stamp_.processing_mode;
  lock.unlock();
  clean_event_properties(name, mode, properties);
  lock.lock();
  // Asked a second time: if consent was withdrawn during cleaning, the event would otherwise land
  // in the queue that was just emptied.
  if (!opted_in_) return;
  AnalyticsEvent& event = queue_.emplace_back(stamp_);
  event.event_type = name;
  // Taken under the lock, so times are given in the order of the queue.
  event.timestamp = stored_now();
  event.properties = std::move(properties);
  keep_to_limit();
  // While nothing can be sent, the queue grows, and not every event shall try again.
  if (queue_.size() % kManyWaiting == 0) pause_.stop("many wait");
}

void AnalyticsService::set_opt_in(bool opted_in) {
  std::lock_guard lock(mutex_);
  opted_in_ = opted_in;
  if (!opted_in) drop_oldest(queue_.size());
}

void AnalyticsService::set_token(std::string token) {
  std::lock_guard lock(mutex_);
  token_ = std::move(token);
}

void AnalyticsService::set_user(std::string user_id) {
  std::lock_guard lock(mutex_);
  stamp_.user_id.reset();
  if (!user_id.empty()) stamp_.user_id = std::move(user_id);
}

void AnalyticsService::set_processing_mode(std::string_view mode) {
  std::lock_guard lock(mutex_);
  stamp_.processing_mode = mode;
}

size_t AnalyticsService::queue_size() const {
  std::lock_guard lock(mutex_);
  return queue_.size();
}

void AnalyticsService::flush(const Run& run) {
  // Held for the whole flush. Two at once would copy the same events from the front and send them
  // twice.
  std::lock_guard sending(sending_);
  std::unique_lock lock(mutex_);
  if (!send_) return;
  // Events are numbered by how many left before them. With 40 dropped and 250 waiting, `last` is
  // 290, and batches of 100, 100 and 50 follow. Events tracked meanwhile are left for the next
  // flush, so this one comes to an end.
  const uint64_t last = dropped_ + queue_.size();
  while (dropped_ < last) {
    const size_t count = std::min<uint64_t>(last - dropped_, kMostAtOnce);
    // A copy, since tracking or opting out may change the queue while the lock is released.
    const std::vector<AnalyticsEvent> events{queue_.begin(),
                                             queue_.begin() + static_cast<std::ptrdiff_t>(count)};
    const std::string token = token_;
    const uint64_t end = dropped_ + count;
    lock.unlock();
    try {
      // Arrived and refused batches both go on to be removed below. After any other Error, or a
      // stop, the function returns and the batch stays queued.
      send_(events, token, run);
    } catch (const EventsRefused& refusal) {
      log_warn("{} usage events are dropped, because the service refuses them: {}", count, refusal.what());
    } catch (const Error& error) {
      return log_warn("Usage events wait, because they could not be sent: {}", error.what());
    } catch (const Stopped&) {
      return;
    }
    lock.lock();
    // The front may have gone during sending, through the limit or an opt-out. If the batch ends
    // at 140 and `dropped_` has risen from 40 to 65, only 75 are left to remove; taking 100 would
    // lose 25 that were never sent.
    if (end > dropped_) drop_oldest(end - dropped_);
  }
}

void AnalyticsService::keep_sending(const Run& run) {
  Run pause = begin_pause(run);
  while (true) {
    // Waits before the first flush, too.
    pause.wait_for(kPause);
    if (run.stopped()) return;
    pause = begin_pause(run);  // Many events may come while others are sent.
    flush(run);
  }
}

Run AnalyticsService::begin_pause(const Run& run) {
  std::lock_guard lock(mutex_);
  // The loop waits on the returned pause, while track() ends the wait through the one kept here.
  return pause_ = run.child();
}

// The caller holds `mutex_` and asks for no more than the queue has. The count must move with the
// queue, because flush() finds its place by it.
void AnalyticsService::drop_oldest(size_t count) {
  queue_.erase(queue_.begin(), queue_.begin() + static_cast<std::ptrdiff_t>(count));
  dropped_ += count;
}

void AnalyticsService::keep_to_limit() {
  // The oldest give way: of 10,003 events the first three go.
  if (queue_.size() > kMostWaiting) drop_oldest(queue_.size() - kMostWaiting);
}

void AnalyticsService::save_queue(const std::filesystem::path& file) const {
  std::vector<AnalyticsEvent> events;
  {
    std::lock_guard lock(mutex_);
    events = {queue_.begin(), queue_.end()};
  }
  if (events.empty()) {
    // A file from an earlier save would otherwise bring back events that are no longer waiting.
    remove_file(file);
  } else {
    write_file(file, json::to_json_string(events));
  }
}

size_t AnalyticsService::load_queue(const std::filesystem::path& file) {
  const auto text = read_file(file);
  if (!text) return 0;
  auto events = json::from_json<std::vector<AnalyticsEvent>>(*text);
  // Removed only once the text was read as events, so a text that fails to parse throws and leaves
  // the file. It goes even when the person has opted out.
  remove_file(file);
  std::lock_guard lock(mutex_);
  if (!opted_in_) return 0;
  // They keep the stamp of the run that tracked them and line up behind newer events. The answer
  // counts those that the limit then drops, too.
  std::ranges::move(events, std::back_inserter(queue_));
  keep_to_limit();
  return events.size();
}

std::filesystem::path event_queue_file() {
  try {
    return data_folder() / "event_queue.json";
  } catch (const Error& error) {
    throw Error(meaning(error.sentence(), std::string("Failed to resolve app data dir: ") + error.what()));
  }
}

std::string processing_mode_label(std::string_view strategy, std::string_view byok_provider) {
  if (strategy == "byok") {
    const bool is_known = byok_provider == "anthropic" || byok_provider == "openrouter";
    // An unknown provider counts as "openai", so "byok" with "mistral" gives "byok_openai".
    return "byok_" + std::string(is_known ? byok_provider : "openai");
  }
  if (strategy == "local" || strategy == "ollama") return "ollama";
  if (strategy == "lmstudio" || strategy == "org_hosted") return std::string(strategy);
  return "cloud";
}

}  // namespace quorva
