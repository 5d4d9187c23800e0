/*
 * Checks how a run is stopped, limited in time, heard and cleaned up, both for runs that a
 * TaskList starts under a name and for runs made on their own. A report goes from the run to the
 * sink given to start(), where Page keeps it as a line to compare. Handles and children share
 * state with their run, so a second thread can stop what the test waits for. Waits of an hour make
 * the cause plain: if one returns soon, a stop or a time limit ended it. Two tests set a
 * FixedClock and move it by hand.
 */
#include "base/task.h"

#include <gmock/gmock.h>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "base/clock.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// Long enough to tell "at once" from "after the whole time" on a busy computer.
constexpr auto kAnHour = std::chrono::milliseconds(1h);

// A page that writes down what it is told.
class Page {
 public:
  // The sink keeps a pointer to this page, so the page must live for as long as a run may still
  // report to it.
  Run::Sink sink() {
    return [this](std::string_view event, std::string payload) {
      // Reports can come from another thread than the one that reads them, as when a held back
      // report falls due.
      std::lock_guard hold(lock_);
      heard_.push_back(std::string(event) + " " + payload);
      changed_.notify_all();
    };
  }

  // Gives a copy, so that a test can compare the lines while more arrive.
  std::vector<std::string> heard() {
    std::lock_guard hold(lock_);
    return heard_;
  }

  // Lines that came before the call count too, as the condition is tested before the first sleep.
  // There is no time limit, so count must be a number that will be reached.
  void wait_until_heard(size_t count) {
    std::unique_lock hold(lock_);
    changed_.wait(hold, [&] { return heard_.size() >= count; });
  }

 private:
  std::mutex lock_;
  std::condition_variable changed_;
  std::vector<std::string> heard_;
};

// The function owns its copy of the payload, because a held back report calls it after report()
// has returned.
std::function<std::string()> text(std::string payload) {
  return [payload] { return payload; };
}

// The stop may come before the wait begins or during it, and both must give false. The second wait
// shows that a stopped run stays stopped and does not wait again.
TEST(RunTest, AWaitEndsWhenThePageStopsTheTask) {
  TaskList tasks;
  const auto run = tasks.start("sort-1", nullptr);
  std::thread page([&] { tasks.stop("sort-1", "user"); });

  EXPECT_FALSE(run.wait_for(kAnHour));
  page.join();
  EXPECT_EQ(run.stop_reason(), "user");
  EXPECT_FALSE(run.wait_for(kAnHour));
}

// True means that the whole time went by without a stop. A run made without a list can wait as
// well.
TEST(RunTest, AWaitThatNobodyStopsTakesItsWholeTime) {
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_TRUE(quorva::Run().wait_for(20ms));
  EXPECT_GE(std::chrono::steady_clock::now() - begin, 20ms);
}

// The child's limit is one hour and the wait is two, so the limit must end the wait. The other
// thread moves the clock by 10 minutes at a time, so six steps reach the limit and no real hour
// passes.
TEST(RunTest, WaitsAndTimeLimitsGoByTheClockThatATestSets) {
  FixedClock clock(wall_now());
  const auto child = quorva::Run().child(kAnHour);
  std::thread hour([&] {
    while (!child.stopped()) clock.advance(10min);
  });
  EXPECT_FALSE(child.wait_for(2 * kAnHour));
  hour.join();
  EXPECT_EQ(child.stop_reason(), quorva::Run::kTimeLimit);
}

// A run that goes on has no reason at all. stop() can be called on a const handle, and a second
// call changes nothing. Compare TheLastReasonOfThePageCounts, where stops through the list replace
// each other.
TEST(RunTest, TheFirstReasonToStopStays) {
  const quorva::Run run;
  EXPECT_EQ(run.stop_reason(), std::nullopt);
  run.stop("disk full");
  run.stop("too late");
  EXPECT_EQ(run.stop_reason(), "disk full");
}

// A stop goes down through all generations: the grandchild wakes with the reason given to its
// grandparent. It goes neither up nor sideways, and a child that was stopped before keeps its own
// reason.
TEST(RunTest, StoppingTheParentStopsTheChildButNotTheReverse) {
  const quorva::Run parent;
  const auto stopped_alone = parent.child();
  const auto child = parent.child();
  const auto grandchild = child.child();

  stopped_alone.stop("enough");
  EXPECT_FALSE(parent.stopped());
  EXPECT_FALSE(child.stopped());

  std::thread other([&] { parent.stop("user"); });
  EXPECT_FALSE(grandchild.wait_for(kAnHour));
  other.join();
  EXPECT_EQ(grandchild.stop_reason(), "user");
  EXPECT_EQ(stopped_alone.stop_reason(), "enough");
  // A child made from a stopped run starts out stopped, so work begun too late ends at once.
  EXPECT_EQ(parent.child().stop_reason(), "user") << "a child that comes after the stop";
}

// The child stops after 10 ms, long before its wait of an hour is over. Neither the parent nor the
// sibling with the longer limit may notice.
TEST(RunTest, TheTimeLimitStopsOnlyTheChild) {
  const quorva::Run parent;
  const auto child = parent.child(10ms);
  const auto patient = parent.child(kAnHour);

  EXPECT_FALSE(child.wait_for(kAnHour));
  EXPECT_EQ(child.stop_reason(), quorva::Run::kTimeLimit);
  EXPECT_FALSE(parent.stopped());
  EXPECT_FALSE(patient.stopped());
}

TEST(RunTest, WhoWaitsForSomethingElseIsWokenOnce) {
  const quorva::Run run;
  std::atomic<int> woken = 0;
  // The returned handle keeps the callback in place. The next line drops its handle at once, so
  // its 100 must not show up in the sum.
  const auto handle = run.on_stop([&] { ++woken; });
  run.on_stop([&] { woken += 100; }).reset();

  run.stop("user");
  run.stop("again");
  EXPECT_EQ(woken, 1);

  // A callback that comes after the stop runs inside on_stop() itself, so nobody waits for a stop
  // that has already been.
  const auto late = run.on_stop([&] { ++woken; });
  EXPECT_EQ(woken, 2) << "already stopped: woken at once";
}

// The first progress goes out at once and starts the interval. Files 2 to 1000 then replace each
// other as the one report held back, and end() sends the last. "found" is another event with an
// interval of its own, so it need not wait behind progress.
TEST(RunTest, OfFastReportsTheFirstAndTheLastArrive) {
  Page page;
  TaskList tasks;
  const auto run = tasks.start("scan", page.sink());
  int written = 0;
  for (int file = 1; file <= 1000; ++file) {
    run.report(
        "progress", [&written, file] { return ++written, std::to_string(file); }, kAnHour);
  }
  run.report("found", text("x"), kAnHour);

  // end() sends what is held back before it returns, and closes the run: the report after it is
  // dropped, so the count stays at 3.
  tasks.end(run);
  EXPECT_THAT(page.heard(), ElementsAre("progress 1", "found x", "progress 1000"));
  EXPECT_EQ(written, 2) << "payloads are made only when they are sent";

  run.report("progress", text("after the end"));
  EXPECT_EQ(page.heard().size(), 3u);
}

// Report 1 goes out at once, and 3 takes the place of 2. After the clock has moved by 30 ms the
// test calls nothing on the run, so the report has to arrive by itself, and the test must wait for
// it.
TEST(RunTest, AHeldBackReportArrivesWhenItsIntervalIsOverThoughTheWorkGoesOn) {
  FixedClock clock(wall_now());
  Page page;
  TaskList tasks;
  const auto run = tasks.start("scan", page.sink());
  run.report("progress", text("1"), 30ms);
  run.report("progress", text("2"), 30ms);
  run.report("progress", text("3"), 30ms);

  clock.advance(30ms);
  page.wait_until_heard(2);
  EXPECT_THAT(page.heard(), ElementsAre("progress 1", "progress 3"));
}

// "done" goes out at once and throws away the held "2". The inner block ends the run and then the
// list before the check, so a "2" that was still held would have shown up.
TEST(RunTest, AReportWithoutIntervalReplacesTheOneHeldBack) {
  Page page;
  {
    TaskList tasks;
    const auto run = tasks.start("scan", page.sink());
    run.report("progress", text("1"), kAnHour);
    run.report("progress", text("2"), kAnHour);
    run.report("progress", text("done"));
  }
  EXPECT_THAT(page.heard(), ElementsAre("progress 1", "progress done"));
}

// Letting go of the last handle of a child sends what it holds back, though its parent goes on.
// That is why "progress 2" stands before "done !".
TEST(RunTest, ReportsOfAChildReachThePageAtTheLatestWhenItEnds) {
  Page page;
  TaskList tasks;
  const auto run = tasks.start("scan", page.sink());
  {
    const auto child = run.child();
    child.report("progress", text("1"), kAnHour);
    child.report("progress", text("2"), kAnHour);
  }
  run.report("done", text("!"));
  EXPECT_THAT(page.heard(), ElementsAre("progress 1", "progress 2", "done !"));
}

// Only the reports are cut off, and those of its children with them. Usage added through the quiet
// handle counts in the run, and a stop by name reaches it.
TEST(RunTest, AQuietHandleReportsNothingButIsTheSameRun) {
  Page page;
  TaskList tasks;
  const auto run = tasks.start("scan", page.sink());
  const auto quiet = run.quiet();
  quiet.report("progress", text("1"));
  quiet.child().report("progress", text("2"));
  quiet.add_usage(6);
  tasks.stop("scan", "user");

  EXPECT_TRUE(page.heard().empty());
  EXPECT_TRUE(quiet.stopped());
  EXPECT_EQ(run.usage(), 6u);
}

// There is nothing to expect here but that no exception gets out. The first report meets the
// throwing sink at once. The second is held for an hour, so it can be sent only when the run ends,
// where an exception from a destructor would end the program.
TEST(RunTest, AFaultWhileReportingDoesNotEndTheWork) {
  TaskList tasks;
  const auto run =
      tasks.start("scan", [](std::string_view, std::string) { throw std::runtime_error("closed"); });
  run.report("progress", text("1"), kAnHour);
  run.report("progress", text("2"), kAnHour);
}

// The calls nest: the sink stops the run, the stop calls farewell, and farewell reports to the
// same sink. Holding a lock while calling the sink or a callback would block here for good.
TEST(RunTest, TheSinkMayStopTheWorkItHearsOf) {
  TaskList tasks;
  std::vector<std::string> heard;
  // Declared before start(), because the sink needs a name for the run that start() has yet to
  // return.
  std::optional<quorva::Run> run;
  run = tasks.start("scan", [&](std::string_view event, std::string) {
    heard.emplace_back(event);
    if (event == "progress") run->stop("seen enough");
  });
  const auto farewell = run->on_stop([&] { run->report("stopping", text("")); });
  run->report("progress", text(""));
  EXPECT_THAT(heard, ElementsAre("progress", "stopping"));
}

// Four children add 2 a thousand times each, from four threads at once: 4 * 1000 * 2 = 8000. A
// lost update would make the sum smaller.
TEST(RunTest, UsageOfAllChildrenAddsUpInTheParent) {
  const quorva::Run run;
  std::vector<std::thread> workers;
  for (int i = 0; i < 4; ++i) {
    workers.emplace_back([child = run.child()] {
      for (int call = 0; call < 1000; ++call) child.add_usage(2);
    });
  }
  for (auto& worker : workers) worker.join();
  EXPECT_EQ(run.usage(), 8000u);
}

// Writes its name into the log when it is destroyed, which shows when and in what order a run lets
// go. The log must outlive it.
struct Lamp {
  explicit Lamp(std::string name, std::vector<std::string>& log) : name(std::move(name)), log(log) {}
  ~Lamp() { log.push_back(name); }
  std::string name;
  std::vector<std::string>& log;
};

// Goes through four ways out: the last handle goes, an exception unwinds, end() is called, and
// something is held after the end. What was held last is let go first, so a thing may rely on
// those held before it.
TEST(RunTest, WhatIsHeldIsLetGoOnEveryWayOut) {
  std::vector<std::string> let_go;
  TaskList tasks;
  const auto work = [&](const quorva::Run& run) {
    run.hold(std::make_shared<Lamp>("folder", let_go));
    run.hold(std::make_shared<Lamp>("backup", let_go));
  };

  work(quorva::Run());
  EXPECT_THAT(let_go, ElementsAre("backup", "folder")) << "the last handle went";

  let_go.clear();
  try {
    const auto run = tasks.start("a", nullptr);
    work(run);
    throw std::runtime_error("fault");
  } catch (const std::runtime_error&) {
  }
  EXPECT_EQ(let_go.size(), 2u) << "an exception ended the work";

  let_go.clear();
  const auto run = tasks.start("b", nullptr);
  // This second handle keeps the run alive, so here it is end() that lets go and not the last
  // handle.
  const auto forgotten_handle = run;
  work(run);
  tasks.end(run);
  EXPECT_EQ(let_go.size(), 2u) << "the end was told";
  // An ended run keeps nothing: what it is given now is let go at once.
  run.hold(std::make_shared<Lamp>("late", let_go));
  EXPECT_EQ(let_go.back(), "late");
}

// A stop for a name that is not running is kept for the next start of that name, and a later stop
// replaces the reason. When that run has ended, a new one of the same name starts afresh.
TEST(TaskListTest, AStopBeforeTheStartCountsAndIsForgottenWithTheEnd) {
  TaskList tasks;
  tasks.stop("sort", "first");
  tasks.stop("sort", "second");
  {
    const auto run = tasks.start("sort", nullptr);
    EXPECT_EQ(run.stop_reason(), "second");
    EXPECT_FALSE(tasks.start("Sort", nullptr).stopped()) << "another letter case is another task";
  }
  EXPECT_FALSE(tasks.start("sort", nullptr).stopped());
}

// Through the list the last reason replaces the one before, unlike two calls of stop() on the run
// itself.
TEST(TaskListTest, TheLastReasonOfThePageCounts) {
  TaskList tasks;
  const auto run = tasks.start("sort", nullptr);
  tasks.stop("sort", "user");
  tasks.stop("sort", "");
  EXPECT_EQ(run.stop_reason(), "");
}

TEST(TaskListTest, AnEmptyNameNamesNoTask) {
  TaskList tasks;
  const auto run = tasks.start("", nullptr);
  tasks.stop("", "user");
  EXPECT_FALSE(run.stopped());
  EXPECT_FALSE(tasks.start("", nullptr).stopped());
}

// The last handle goes after the list has gone, so the end of a run must not reach into its list.
TEST(TaskListTest, RunsMayOutliveTheList) {
  std::optional<quorva::Run> run;
  {
    TaskList tasks;
    run = tasks.start("sort", nullptr);
  }
  run.reset();
}

// Everything at once, for the thread sanitizer: stops, reports, limits, children and ends from many threads.
TEST(TaskListTest, WorkersPagesAndTimersMeetWithoutHarm) {
  TaskList tasks;
  Page page;
  std::atomic<int> released = 0;
  constexpr int kRounds = 200;
  for (int round = 0; round < kRounds; ++round) {
    auto run = tasks.start("t", page.sink());
    // A shared_ptr calls its deleter even for a null pointer, so this counts how often a run lets
    // go without needing an object.
    run.hold(std::shared_ptr<void>(nullptr, [&](void*) { ++released; }));
    std::vector<std::thread> workers;
    for (int i = 0; i < 3; ++i) {
      // The limits are 0, 1 and 2 ms, so a worker may be ended by its own limit or by the stopper,
      // in changing order.
      workers.emplace_back([child = run.child(std::chrono::milliseconds(i))] {
        const auto wake = child.on_stop([] {});
        for (int step = 0; step < 20; ++step)
          child.report(
              "progress", [] { return std::string(); }, 1ms);
        child.wait_for(kAnHour);
      });
    }
    std::thread stopper([&] { tasks.stop("t", "user"); });
    run.wait_for(kAnHour);
    // Odd rounds end by call, while workers may still report. Even rounds end when the last handle
    // goes.
    if (round % 2) tasks.end(run);
    for (auto& worker : workers) worker.join();
    stopper.join();
    // The stop may have come after the end, and then waits for a task of that name.
    tasks.end(tasks.start("t", nullptr));
  }
  // Each round must let go exactly once, whichever way it ended.
  EXPECT_EQ(released, kRounds);
}

}  // namespace
}  // namespace quorva
