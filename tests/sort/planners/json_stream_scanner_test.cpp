/*
 * Feeds replies of a model to a scanner and checks where the plan's object ends, how many rows are
 * finished, and what can be kept of the text. The scanner holds positions and counts but not the
 * reply, so the two functions that cut the text get both, and the text must be the one that was
 * fed.
 */
#include "sort/planners/json_stream_scanner.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(JsonStreamScannerTest, AReplyIsKeptUpToItsEnd) {
  const struct {
    const char* what;
    std::string reply;
    const char* kept;  // None when the reply goes on.
    // Finished objects in the reply's lists, not just those of the plan: "whole" has two planned
    // rows and one left in place, so 3, and "with comments" counts the echoed file too, so 2.
    size_t rows;
  } rows[] = {
      {"whole",
       R"({"sortingPlan":[{"file":"a"},{"file":"b"}],"leftInPlace":[{"file":"c"}]} Anything else? {)",
       R"({"sortingPlan":[{"file":"a"},{"file":"b"}],"leftInPlace":[{"file":"c"}]})", 3},
      {"explained first", R"(Sure [1], "see" below: {"sortingPlan":[]})",
       R"(Sure [1], "see" below: {"sortingPlan":[]})", 0},
      {"after other brackets", R"(I fill {Client} and {[x]}: {"sortingPlan":[{"file":"a"}]} Bye)",
       R"(I fill {Client} and {[x]}: {"sortingPlan":[{"file":"a"}]})", 1},
      {"a bare list", R"([{"file":"a"},{"file":"b"}] Bye)", R"([{"file":"a"},{"file":"b"}])", 2},
      {"brackets in texts", R"({"a":"}]\"},","sortingPlan":[{"file":"{,\"newFolders\""}]})",
       R"({"a":"}]\"},","sortingPlan":[{"file":"{,\"newFolders\""}]})", 1},
      {"with comments",
       "{ // [as] you \"wished\"\n\"files\":[{\"name\":\"a\"}],\"sortingPlan\":[{\"file\":\"a\"}]}",
       "{ // [as] you \"wished\"\n\"files\":[{\"name\":\"a\"}],\"sortingPlan\":[{\"file\":\"a\"}]}", 2},
      {"started over", R"({"newFolders":[], "sortingPlan":[{"file":"a"}] , "newFolders":["x"]})",
       R"({"newFolders":[], "sortingPlan":[{"file":"a"}] })", 1},
      {"with a key of its own", R"({"sorting_plan":[{"file":"a"}],"notes":"And )",
       R"({"sorting_plan":[{"file":"a"}]})", 1},
      {"with such a key before", R"({"thoughts":"x","sortingPlan":[{"file":"a"}],"left_in_place":[)", nullptr,
       1},
      {"with keys in its rows", R"({"sortingPlan":[{"file":"a","file":"b","notes":1},)", nullptr, 1},
      {"broken off", R"({"sortingPlan":[{"file":"a"},{"fi)", nullptr, 1},
  };
  for (const auto& row : rows) {
    JsonStreamScanner at_once, by_bytes;
    at_once.feed(row.reply);
    // The scanner takes the reply as it stands so far, not the new piece, so it gets ever longer
    // beginnings. Wherever a piece ends, even within an escape or a key, the outcome must be that
    // of a single call.
    for (size_t size = 1; size <= row.reply.size(); ++size) by_bytes.feed(row.reply.substr(0, size));
    for (const JsonStreamScanner& scanner : {at_once, by_bytes}) {
      const auto kept = salvage_reply_object(scanner, row.reply);
      EXPECT_EQ(kept, row.kept ? std::optional<std::string>(row.kept) : std::nullopt) << row.what;
      EXPECT_EQ(scanner.rows_done(), row.rows) << row.what;
    }
  }
}

TEST(JsonStreamScannerTest, WholeRowsOutliveABrokenReply) {
  const std::string reply = R"({"sortingPlan":[{"file":"a","targetFolder":"A"},{"file":"b","targ)";
  JsonStreamScanner scanner;
  // These 20 characters end inside the first row, at {"fi, so there is no finished row to keep
  // yet.
  scanner.feed(reply.substr(0, 20));
  EXPECT_EQ(keep_finished_rows(scanner, reply), std::nullopt);
  scanner.feed(reply);
  // The second row breaks off in a key. It is dropped with the comma before it, and the list and
  // the object are closed behind the first.
  EXPECT_EQ(keep_finished_rows(scanner, reply), R"({"sortingPlan":[{"file":"a","targetFolder":"A"}]})");
}

}  // namespace
}  // namespace quorva
