/*
 * Drives an AnalyticsService through the sender callback given to start(): tracked events wait in
 * a queue, flush() hands them over in batches, and the callback either records a batch or throws
 * to play a failing service. The tests then compare what was recorded with what is still queued.
 * Saving and loading the queue as a file stands for the change from one run to the next. The last
 * test concerns another function, which decides from a stored answer and the time zone whether
 * telemetry is wanted.
 */
#include "analytics/analytics.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <future>

#include "analytics/telemetry_choice.h"
#include "base/clock.h"
#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class AnalyticsTest : public testing::Test {
 protected:
  using Run = quorva::Run;

  AnalyticsTest() {
    analytics_.start("device", "9.1.1", [this](const auto& events, const std::string& token, const Run&) {
      // Throws before anything is recorded, so events of a failed flush can reach sent_ only by
      // coming again from the queue.
      if (is_down_) throw ProgramError("connection refused");
      for (const AnalyticsEvent& event : events) sent_.push_back(event.event_type);
      token_ = token;
      if (events.size() >= 100) has_sent_many_ = true;
    });
  }

  void track(int count) {
    for (int i = 0; i < count; ++i) analytics_.track("event-" + std::to_string(i), {});
  }

  Sandbox home_;
  AnalyticsService analytics_;
  bool is_down_ = false;
  std::vector<std::string> sent_;
  std::string token_;
  // Atomic because keep_sending() may run the callback in another thread while the test polls this
  // flag.
  std::atomic<bool> has_sent_many_ = false;
};

TEST_F(AnalyticsTest, EventsWaitInOrderUntilTheyCanBeSent) {
  is_down_ = true;
  track(2);
  analytics_.flush(Run());
  analytics_.track("later", {});
  // The two events of the failed flush were kept, and "later" stands behind them.
  EXPECT_EQ(analytics_.queue_size(), 3u);

  is_down_ = false;
  analytics_.set_token("token");
  analytics_.flush(Run());
  EXPECT_THAT(sent_, ElementsAre("event-0", "event-1", "later"));
  EXPECT_EQ(token_, "token");
  EXPECT_EQ(analytics_.queue_size(), 0u);
}

TEST_F(AnalyticsTest, WhatIsBeingSentStaysUntilItHasArrived) {
  const auto file = home_ / "event_queue.json";
  AnalyticsService slow;
  size_t saved = 0;
  // The sender calls back into the service in the middle of its flush, so track() and save_queue()
  // have to work while a batch is under way. The file then holds both "event", which has not
  // arrived yet, and "meanwhile", hence 2. Once the flush is over only "meanwhile" is left.
  slow.start("device", "9.1.1", [&](const auto&...) {
    slow.track("meanwhile", {});
    slow.save_queue(file);  // As at the end of the program.
    saved = AnalyticsService().load_queue(file);
  });
  slow.track("event", {});
  slow.flush(Run());
  EXPECT_EQ(saved, 2u);
  EXPECT_EQ(slow.queue_size(), 1u);
}

TEST_F(AnalyticsTest, EventsThatTheServiceRefusesHoldUpNoOthers) {
  std::vector<size_t> taken;
  AnalyticsService analytics;
  analytics.start("device", "9.1.1", [&](const std::vector<AnalyticsEvent>& events, const auto&...) {
    // Of the 250 events the first batch of 100 begins with "odd" and is refused. It is dropped as
    // a whole, unlike after a ProgramError, and the flush goes on with the other 150 as 100 and
    // 50.
    if (events.front().event_type == "odd") throw EventsRefused(Sentence("Unprocessable"));
    taken.push_back(events.size());
  });
  analytics.track("odd", {});
  for (int i = 0; i < 249; ++i) analytics.track("event", {});
  analytics.flush(Run());
  EXPECT_THAT(taken, ElementsAre(100, 50));
  EXPECT_EQ(analytics.queue_size(), 0u);
}

TEST_F(AnalyticsTest, OfVeryManyTheOldestGo) {
  // The queue holds 10,000 events, so the first five, event-0 to event-4, give way.
  track(10'005);
  analytics_.flush(Run());
  EXPECT_EQ(sent_.size(), 10'000u);
  EXPECT_EQ(sent_.front(), "event-5");
}

TEST_F(AnalyticsTest, WhoDoesNotAgreeIsNotHeard) {
  track(2);
  // Opting out empties the queue of the two events before it and keeps out the two after it.
  analytics_.set_opt_in(false);
  track(2);
  EXPECT_EQ(analytics_.queue_size(), 0u);
}

TEST_F(AnalyticsTest, AHundredEventsDoNotWaitForTheMinute) {
  FixedClock clock(wall_now());  // The minute never passes.
  const Run run;
  auto sender = std::async(std::launch::async, [&] { analytics_.keep_sending(run); });
  // With the clock standing still, only the number of waiting events can make the sender act. The
  // loop adds more until a batch of at least 100 has gone. Stopping the run afterwards lets
  // keep_sending() return, which get() waits for.
  while (!has_sent_many_) {
    track(100);
    std::this_thread::yield();
  }
  run.stop("end");
  sender.get();
}

TEST_F(AnalyticsTest, WhatWaitsIsThereInTheNextRun) {
  const auto file = home_ / "event_queue.json";
  analytics_.set_user("ann@example.com");
  analytics_.set_processing_mode("ollama");
  analytics_.track("sort_started", json::Value::Object{{"engine", "a"}});
  analytics_.save_queue(file);
  EXPECT_THAT(home_.read("event_queue.json"),
              AllOf(StartsWith(R"([{"event_type":"sort_started","timestamp":"20)"),
                    HasSubstr(R"(+00:00","user_id":"ann@example.com","session_id":")"),
                    HasSubstr(R"("device_id":"device","app_version":"9.1.1","platform":"linux",)"
                              R"("processing_mode":"ollama","properties":{"engine":"a"}}])")));

  AnalyticsService next;
  EXPECT_EQ(next.load_queue(file), 1u);
  // Loading takes the file away, so the same events cannot be loaded, and sent, a second time.
  EXPECT_FALSE(std::filesystem::exists(file));
  EXPECT_EQ(next.load_queue(file), 0u);
  next.set_opt_in(false);
  next.save_queue(file);  // Nothing waits, so there is no file.
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(AnalyticsTest, AQueueOfAnOlderRunIsReadWholeOrLeftAlone) {
  const std::string old_one =
      R"({"event_type":"a","timestamp":"t","user_id":null,"session_id":"s","device_id":"d",)"
      R"("app_version":"1","platform":"p","llm_strategy":"cloud"})";
  const auto file = home_.write("event_queue.json", "[" + old_one + "]");
  EXPECT_EQ(analytics_.load_queue(file), 1u);

  // The second entry lacks its other fields. The load throws without taking the good first entry,
  // so the queue keeps its one event and the file stays.
  home_.write("event_queue.json", "[" + old_one + R"(,{"event_type":"b"}])");
  EXPECT_THROW(analytics_.load_queue(file), Error);
  EXPECT_TRUE(std::filesystem::exists(file));
  EXPECT_EQ(analytics_.queue_size(), 1u);
}

TEST(TelemetryChoice, WhoWasNeverAskedHasAgreedButInEurope) {
  // Without an answer the zone decides, and Reykjavik counts as Europe despite its prefix. A
  // stored answer outweighs the zone.
  const std::pair<const char*, bool> zones[] = {{"Europe/Paris", false},
                                                {"Atlantic/Reykjavik", false},
                                                {"Atlantic/Bermuda", true},
                                                {"America/Lima", true}};
  const char* given = getenv("TZ");
  // Copied, because setenv() may invalidate the text that getenv() points to. The old value is put
  // back at the end, or the variable removed if there was none, so that later tests in this
  // process see the same zone.
  const std::string before = given ? given : "";
  for (const auto& [zone, is_wanted] : zones) {
    setenv("TZ", zone, 1);
    EXPECT_EQ(is_telemetry_wanted(std::nullopt), is_wanted) << zone;
    EXPECT_TRUE(is_telemetry_wanted("true|2026-03-01T09:30:00Z"));
    EXPECT_FALSE(is_telemetry_wanted("false|2026-03-01T09:30:00Z"));
    EXPECT_TRUE(is_telemetry_wanted("False"));
  }
  given ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
}

}  // namespace
}  // namespace quorva
