/*
 * Checks the progress events of a sort as the JSON texts that reach the listener. A PlanFeed
 * collects changes to the plan, and emit_sort_progress sends them: the first event carries the
 * whole list, later ones just the changed stretch, given by feedAt and feedCut. The tests cover
 * which fields belong to which step, the size of events for a long plan, and whether the parts add
 * up to the plan again.
 */
#include "sort/plan/progress.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class SortProgressTest : public testing::Test {
 protected:
  std::vector<std::string> sent;
  TaskList tasks;
  // Members are initialised in the order they are declared, so sent and tasks have to stand above
  // run, which uses both.
  quorva::Run run =
      tasks.start("task-1", [this](std::string_view, std::string payload) { sent.push_back(payload); });
};

// Files are named by their index, so a row's name also tells its place.
std::vector<SortingPlan> plan_of(size_t rows) {
  std::vector<SortingPlan> plan(rows);
  for (size_t i = 0; i < rows; ++i) plan[i] = {std::to_string(i), "Letters", {}, {}, {}, {}};
  return plan;
}

TEST_F(SortProgressTest, AnEventTellsOnlyWhatBelongsToItsStep) {
  PlanFeed feed;
  SortProgress planning{
      .status = SortStatus::kStreaming, .total_files = 30, .current_file = "", .skipped = 0};
  emit_sort_progress(run, planning, feed);
  // A quiet run must send nothing: three calls are made here, but two events are expected.
  emit_sort_progress(run.quiet(), planning, feed);
  emit_sort_progress(run, {.status = SortStatus::kApplying, .total_files = 30});
  EXPECT_THAT(
      sent,
      ElementsAre(
          R"({"filesProcessed":0,"totalFiles":30,"status":"streaming","currentFile":"","feed":[],"skipped":0,)"
          R"("taskId":"task-1"})",
          R"({"filesProcessed":0,"totalFiles":30,"status":"applying","taskId":"task-1"})"));
}

TEST_F(SortProgressTest, ALongPlanIsSentOnceAndThenWhatChanges) {
  PlanFeed feed;
  feed.follow(plan_of(5000));
  emit_sort_progress(run, {.status = SortStatus::kBatched}, feed);
  feed.add({"new", "Letters"});
  emit_sort_progress(run, {.status = SortStatus::kBatched}, feed);
  // Inserting at 50 must send that one row and its position, not the 4951 rows behind it.
  feed.insert(50, plan_of(1));
  emit_sort_progress(run, {.status = SortStatus::kBatched}, feed);
  // The closing event carries the full list again. It now has 5002 rows against 5000 in the first,
  // hence the greater size.
  emit_sort_progress(run, {.status = SortStatus::kDone}, feed);
  ASSERT_EQ(sent.size(), 4u);
  EXPECT_EQ(sent[1],
            R"({"filesProcessed":0,"totalFiles":0,"status":"batched",)"
            R"("feed":[{"file":"new","target":"Letters"}],"feedAt":5000,"feedCut":0,"taskId":"task-1"})");
  EXPECT_THAT(sent[2], HasSubstr(R"("feed":[{"file":"0","target":"Letters"}],"feedAt":50,"feedCut":0,)"));
  EXPECT_GT(sent[3].size(), sent[0].size());
}

// Joins the events as the pages do, and compares after each with the plan itself.
TEST_F(SortProgressTest, WhateverHappensToThePlanItsPartsMakeTheWhole) {
  // The fixed seed makes every run take the same steps, so a failure can be repeated.
  std::mt19937 random(7);
  PlanFeed feed;
  std::vector<SortingPlan> plan;
  std::vector<json::Value> joined;
  for (int step = 0; step < 300; ++step) {
    // Cuts up to 59 rows off the end. The first known rows stay as they were, and that count is
    // passed to follow so that the feed can tell old rows from new.
    const size_t known = plan.size() - std::min<size_t>(plan.size(), random() % 60);
    plan.resize(known);
    const size_t more = random() % 70;
    for (size_t i = 0; i < more; ++i) plan.push_back({std::to_string(random()), "Letters", {}, {}, {}, {}});
    feed.follow(plan, known);
    if (random() % 2) {
      const size_t at = random() % (plan.size() + 1);
      const std::vector<SortingPlan> between = plan_of(random() % 50);
      feed.insert(at, between);
      plan.insert(plan.begin() + at, between.begin(), between.end());
    }
    if (random() % 3 == 0) continue;  // Several changes go into one event, too.

    emit_sort_progress(run, {.status = SortStatus::kBatched}, feed);
    const json::Value event = json::parse(sent.back());
    const json::Value::Array& part = *event.find("feed")->get<json::Value::Array>();
    // With feedAt, feedCut rows are removed at that position and the new ones put in their place.
    // Without it, the event holds the whole list and replaces everything joined so far.
    if (const json::Value* at = event.find("feedAt")) {
      const auto begin = joined.begin() + *at->get<int64_t>();
      joined.insert(joined.erase(begin, begin + *event.find("feedCut")->get<int64_t>()), part.begin(),
                    part.end());
    } else {
      joined = part;
    }
    ASSERT_EQ(joined.size(), plan.size());
    for (size_t i = 0; i < plan.size(); ++i)
      ASSERT_EQ(*joined[i].find("file")->get<std::string>(), plan[i].file);
  }
  // Makes sure that the random steps built a plan of some length, since short ones would prove
  // little.
  EXPECT_GT(plan.size(), 200u);
}

}  // namespace
}  // namespace quorva
