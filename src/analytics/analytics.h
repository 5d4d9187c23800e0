// What the program tells its makers about how it is used, as far as the person agrees.
// Work tells its events through analytics/track.h; here they wait in a queue until they can be sent. Tracking
// never fails, and never waits for anything.
#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/task.h"
#include "json/record.h"
#include "json/value.h"

namespace quorva {

// An event as it is stored and sent.
struct AnalyticsEvent {
  std::string event_type;
  std::string timestamp;  // No two of one device have the same.
  std::optional<std::string> user_id;
  std::string session_id;
  std::string device_id;
  std::string app_version;
  std::string platform;
  std::string processing_mode;
  json::Value properties;
  static const json::Record record;
};

// The service has looked at these events and will never take them.
class EventsRefused : public Error {
 public:
  using Error::Error;
};

class AnalyticsService {
 public:
  // Takes events to the service with this token, which may be empty. Throws EventsRefused, or Error when they
  // did not arrive.
  using Send = std::function<void(const std::vector<AnalyticsEvent>& events, const std::string& token,
                                  const Run& run)>;

  AnalyticsService();  // Keeps events, and sends none before start().
  void start(std::string device_id, std::string app_version, Send send);

  void track(std::string_view name, json::Value properties);
  Run::Tracker tracker();          // For runs whose events shall come here. Valid as long as this service.
  void set_opt_in(bool opted_in);  // Off also drops what waits.
  void set_token(std::string token);
  void set_user(std::string user_id);               // Empty when nobody is signed in.
  void set_processing_mode(std::string_view mode);  // Where models run.
  size_t queue_size() const;

  void flush(const Run& run);         // Returns when all that waited was sent, or could not be.
  void keep_sending(const Run& run);  // Every minute, and sooner when many wait.

  // For the time between two runs. These throw Error.
  void save_queue(const std::filesystem::path& file) const;
  size_t load_queue(
      const std::filesystem::path& file);  // Answers how many there were. The file is gone then.

 private:
  Run begin_pause(const Run& run);
  void drop_oldest(size_t count);
  void keep_to_limit();

  std::mutex sending_;  // One batch at a time. Taken before `mutex_`.
  mutable std::mutex mutex_;
  // What is being sent stays until it has arrived: the program may end before.
  std::deque<AnalyticsEvent> queue_;
  uint64_t dropped_ = 0;  // How many have left it so far.
  AnalyticsEvent stamp_;  // What all events of this run have in common.
  bool opted_in_ = true;
  std::string token_;
  Send send_;
  Run pause_;  // Between two batches.
};

std::filesystem::path event_queue_file();  // Throws Error.

inline void analytics_set_processing_mode(AnalyticsService& analytics, std::string_view mode) {
  analytics.set_processing_mode(mode);
}

// The mode for the person's choice of models: `strategy` as it is stored, and whose key is used with "byok".
std::string processing_mode_label(std::string_view strategy, std::string_view byok_provider);

}  // namespace quorva
