/*
 * Checks how a model's reply is read while it arrives: pieces go in, and events go out that show
 * pages the current file, its folder and the count. Finished rows are added to a feed that is
 * shared with earlier batches. A guarded stream also watches for the end, and stops the call once
 * the plan is complete or has far too many rows; what is usable is then salvaged from the text.
 * The run, the call and the feed belong to the fixture, and the stream works on them.
 */
#include "sort/planners/plan_stream.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "json/value.h"
#include "llm/protocol/provider.h"

namespace quorva {
namespace {

using testing::EndsWith;

// One call to a model, for the second batch of a sort. Two files are planned already.
class PlanStreamTest : public testing::Test {
 protected:
  // Because of these two, counts start at 2 and the feed's size is two more than the rows of the
  // reply.
  PlanStreamTest() {
    feed.add({"old1", "A"});
    feed.add({"old2", "A"});
  }

  // The sort has four files in all. The size of the batch sets how many rows are too many, which
  // matters just when the stream is guarded.
  PlanStream start(size_t batch_files, bool guarded) {
    return PlanStream(call, {.status = SortStatus::kBatched, .total_files = 4, .current_batch = 2}, feed,
                      batch_files, guarded);
  }

  // What the last event says.
  std::string said(std::string_view key) const {
    // The value comes back as JSON, so a text has its quotes around it and a number reads like
    // "2". There must have been an event before.
    return json::to_json_string(*json::parse(sent.back()).find(key));
  }

  std::vector<std::string> sent;
  TaskList tasks;
  // Members are made in the order they stand in, so the tasks have to come before the run, and the
  // run before the call made from it.
  const quorva::Run run =
      tasks.start("1", [this](std::string_view, std::string payload) { sent.push_back(payload); });
  // A child of the run, so the call can be stopped while the run goes on.
  const quorva::Run call = run.child();
  PlanFeed feed;
};

std::string row(int n) {
  // The row ends with a comma, ready for another one behind it.
  return R"({"file":"f)" + std::to_string(n) + R"(","targetFolder":"A"},)";
}

TEST_F(PlanStreamTest, PagesSeeNamesAsTheyAreNotAsJsonWritesThem) {
  PlanStream stream = start(2, false);
  stream.take(R"({"sortingPlan":[{"file":"the \"final\" \u00fcber.txt","targetFolder":"B\u00)");
  EXPECT_EQ(said("filesProcessed"), "2");
  stream.take(R"(fcro \"1\""}]})");
  EXPECT_EQ(said("currentFile"), R"("the \"final\" über.txt")");
  EXPECT_EQ(said("currentTarget"), R"("Büro \"1\"")");
}

TEST_F(PlanStreamTest, PagesSeeEachRowAsSoonAsItsFolderIsWritten) {
  PlanStream stream = start(2, false);
  // Here "file" is the name of a new folder, not a key, so it must not start a row.
  stream.take(R"({"newFolders":["file"], "sorting)");
  EXPECT_EQ(said("currentFile"), R"("")");
  EXPECT_EQ(said("filesProcessed"), "2");

  stream.take(R"(Plan":[{"file": "a.txt","reason":"x","targetFolder":"Let)");
  // The folder is cut at "Let". Half a folder is not shown; the row counts once the closing quote
  // is there, even before its brace.
  EXPECT_EQ(said("filesProcessed"), "2");
  stream.take(R"(ters")");
  EXPECT_EQ(said("currentFile"), R"("a.txt")");
  EXPECT_EQ(said("currentTarget"), R"("Letters")");
  EXPECT_EQ(said("filesProcessed"), "3");

  // The row without a file name is not shown, "target_folder" counts like the usual key, and files
  // left in place do not enter the feed.
  stream.take(
      R"(},{"file":"","targetFolder":"B"},{"file":"b.txt","target_folder":"B"},{"file":"c","targetFolder":"C"}],)"
      R"("leftInPlace":[{"file":"d.txt"},{"file":"e.txt"}]})");
  stream.take(kStreamEnd);
  EXPECT_EQ(
      said("feed"),
      R"([{"file":"old1","target":"A"},{"file":"old2","target":"A"},)"
      R"({"file":"a.txt","target":"Letters"},{"file":"b.txt","target":"B"},{"file":"c","target":"C"}])");
  EXPECT_EQ(said("filesProcessed"), "4");  // More cannot be done.
  EXPECT_EQ(said("currentBatch"), "2");
  EXPECT_THAT(stream.text(), EndsWith("]}"));
}

TEST_F(PlanStreamTest, TheRowsAreTheSameHoweverTheReplyIsCut) {
  std::string reply = R"({"newFolders":[],"sortingPlan":[)";
  for (int n = 0; n < 40; ++n) reply += row(n);
  for (const size_t size : {1, 2, 7, 64, 5000}) {
    // Back to the two old rows, so each size of piece starts from the same feed. The pieces run
    // from single bytes to the whole reply at once.
    feed.cut(2);
    PlanStream stream = start(40, true);
    for (size_t at = 0; at < reply.size(); at += size) stream.take(std::string_view(reply).substr(at, size));
    EXPECT_EQ(feed.size(), 42u) << size;
    EXPECT_EQ(said("currentFile"), R"("f39")") << size;
  }
}

TEST_F(PlanStreamTest, OnlyRowsOfThePlanAreShown) {
  // The new folders are called like the keys of a row, but they are not in the plan's list. One
  // row is added to the two old ones, so the feed has 3.
  start(2, false).take(R"({"newFolders":["file","targetFolder","x"],"sorting_plan":[)" + row(1) + "]}");
  EXPECT_EQ(feed.size(), 3u);
  EXPECT_EQ(said("currentFile"), R"("f1")");
}

TEST_F(PlanStreamTest, ACompleteReplyIsReadNoFurther) {
  PlanStream stream = start(2, true);
  stream.take(R"({"sortingPlan":[)" + row(1));
  EXPECT_EQ(stream.end(), ReplyEnd::kOpen);
  EXPECT_FALSE(call.stopped());
  // The object is closed, but just a few words follow, which is no reason yet to stop the call.
  stream.take(R"({"file":"b","targetFolder":"B"}]} I hope that)");
  EXPECT_EQ(stream.end(), ReplyEnd::kOpen) << "It may end by itself.";
  // With this much text behind the object it is taken as complete. The call is stopped, but not
  // the run, which has more to do.
  stream.take(std::string(200, '.'));
  EXPECT_EQ(stream.end(), ReplyEnd::kComplete);
  EXPECT_TRUE(call.stopped() && !run.stopped());
  stream.take(" this helps");
  // The words behind the object are cut off, also those that came after the stop.
  EXPECT_EQ(stream.salvage("ollama"),
            R"({"sortingPlan":[)" + row(1) + R"({"file":"b","targetFolder":"B"}]})");
}

TEST_F(PlanStreamTest, ADraftInThoughtsIsNoAnswer) {
  const std::string draft = R"({"sortingPlan":[{"file":"a","targetFolder":"Draft"}]})";
  const std::string plan = R"({"sortingPlan":[{"file":"a","targetFolder":"A"}]})";
  // The second beginning has no opening tag; the closing one alone must be enough to tell that
  // what came before was thought.
  for (const char* begin : {"<think>", "The user wants "}) {
    feed.cut(2);
    PlanStream stream = start(1, true);
    // Letter by letter, so the tag has to be recognised across pieces. The words behind the draft
    // are too few to end the reply.
    for (const char letter : begin + draft + " That looks right.</think>") stream.take({&letter, 1});
    EXPECT_EQ(stream.end(), ReplyEnd::kOpen) << begin;
    stream.take(plan + " Bye" + std::string(200, '.'));
    EXPECT_EQ(stream.end(), ReplyEnd::kComplete) << begin;
    EXPECT_EQ(stream.salvage("ollama"), plan);
    // The two old rows and the one of the real plan: the draft's row is not in the feed any more.
    EXPECT_EQ(feed.size(), 3u);
  }

  PlanStream stream = start(1, true);
  // No tag for thoughts ever comes here, and words stand before the object. A long enough tail
  // must end the reply all the same.
  stream.take("Here it is: " + plan + std::string(5000, '.'));  // It runs away.
  EXPECT_EQ(stream.end(), ReplyEnd::kComplete);
}

TEST_F(PlanStreamTest, AReplyWithFarTooManyRowsIsStoppedAndKeepsThem) {
  // The spare is a quarter of the files, rounded down, but at least 4: 19 files may have 19 + 4 =
  // 23 rows, 20 may have 20 + 5 = 25, and 50 may have 50 + 12 = 62.
  const struct { size_t files, most_rows; } batches[] = {{1, 5}, {12, 16}, {19, 23}, {20, 25}, {50, 62}};
  for (const auto& [files, most_rows] : batches) {
    PlanStream stream = start(files, true);
    stream.take(R"({"files":[)");  // An echo.
    // As many echoed objects as there are files. If they counted as rows, the limit would be
    // reached too early.
    for (size_t n = 0; n < files; ++n) stream.take(R"({"name":"f"},)");
    stream.take(R"(],"sortingPlan":[)");
    for (size_t n = 0; n < most_rows; ++n) stream.take(row(n));
    EXPECT_EQ(stream.end(), ReplyEnd::kOpen) << files;
    // One row above the limit, and the start of another. The finished one is still salvaged, the
    // broken one is dropped, and list and object are closed.
    stream.take(row(99) + R"({"fi)");
    EXPECT_EQ(stream.end(), ReplyEnd::kLooped) << files;
    EXPECT_THAT(stream.salvage("ollama"), EndsWith(R"({"file":"f99","targetFolder":"A"}]})"));
  }
}

TEST_F(PlanStreamTest, AnUnguardedReplyIsReadToItsEnd) {
  PlanStream stream = start(1, false);
  // A hundred rows for one file, and then stray braces, would end a guarded reply; here neither
  // may stop the call.
  for (int n = 0; n < 100; ++n) stream.take(row(n));
  stream.take("{}}}");
  EXPECT_EQ(stream.end(), ReplyEnd::kOpen);
  EXPECT_FALSE(call.stopped());
}

}  // namespace
}  // namespace quorva
