/*
 * Checks how JSON is recovered from what a model writes: wrapped in prose, fenced, quoted as text,
 * cut short or with misspelled keys. Searches by key come first, then reading into the records
 * Verdict and Whole, then lists and loose values. A randomized test bends a correct record in ways
 * that must not change its meaning, and compares the result with a plain reading of the original.
 * The last test feeds very long runs of unbalanced brackets.
 */
#include "llm/protocol/reply.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <random>

namespace quorva {
namespace {

// The last object that has the asked key wins, so a draft gives way to its correction, but objects
// inside thoughts don't count. A lone closing mark turns everything before it into thought, which
// leaves {"b":2} and so null. Where a reply breaks off, the unfinished element is dropped and the
// open brackets are closed: {"a":[{"b":1},{"b": becomes {"a":[{"b":1}]}. Keys come back as they
// were asked for, "A" as "a".
TEST(ReplyTest, WhatWasAskedForIsFoundInWhateverIsAroundIt) {
  const struct {
    const char* reply;
    const char* found;
  } rows[] = {
      {R"(Sure! {"a":{"b":"}"}} Anything else? {})", R"({"a":{"b":"}"}})"},
      {"```json\n{\"a\":[1]}\n```", R"({"a":[1]})"},
      {R"(For "{Client}" and [sic] I take {"a":1}.)", R"({"a":1})"},
      {R"({"result":[{"b":1},{"a":2}]})", R"({"a":2})"},
      {R"(A draft: {"a":1}. No, better: {"a":2})", R"({"a":2})"},
      {R"(<think>{"a":1}</think> {"a":2} <think>{"a":3})", R"({"a":2})"},
      {R"(Perhaps {"a":1}?</think>{"b":2})", "null"},
      {R"({"a":[1,2,],,"b":{"c":3,},})", R"({"a":[1,2],"b":{"c":3}})"},
      {"{\"a\":\"two\nlines\\_\"}", R"({"a":"two\nlines_"})"},
      {R"("{\"a\":[1]}")", R"({"a":[1]})"},
      {R"({"output":"{\"A\":[1,],}"})", R"({"a":[1]})"},
      {R"({"a":[{"b":1},{"b":)", R"({"a":[{"b":1}]})"},
      {R"({"a":[{"b":1}],"c":"cut off\)", R"({"a":[{"b":1}]})"},
      {R"({"a":[{"b":1},{"b":2})", R"({"a":[{"b":1},{"b":2}]})"},
      {R"({"a":[{"b":[1}],"c":2})", R"({"a":[{"b":[1]}],"c":2})"},
      {"I cannot do that.", "null"},
      {"", "null"},
      {R"({"a")", "null"},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(json::to_json_string(find_in_reply(row.reply, {"a"})), row.found) << row.reply;
  }
}

struct Verdict {
  // The default is the opposite of what the tests expect, so a flag that was silently skipped
  // would show up as true.
  bool valid = true;
  std::optional<std::string> reason;
  std::optional<uint64_t> count;
  static const json::Record record;
};
const json::Record Verdict::record{"Verdict", json::field("valid", &Verdict::valid).defaulted(),
                                   json::field("reason", &Verdict::reason),
                                   json::field("count", &Verdict::count)};

TEST(ReplyTest, KeysAndFlagsAreKnownHoweverTheyAreWritten) {
  for (const char* reply : {R"({"Valid":"no","Count":3})", R"({"VALID":"nein", /* so */ "count":"3",})",
                            R"([{"Answer":{"valid":"아니오","COUNT":3}}])", R"({"_valid":0,"count":3})"}) {
    // Besides case and a leading underscore, the flag itself varies: "no", "nein", its Korean
    // counterpart and 0 must all read as false, and the text "3" as the number 3.
    const auto verdict = read_reply<Verdict>(reply, {"valid"});
    ASSERT_TRUE(verdict) << reply;
    EXPECT_FALSE(verdict->valid) << reply;
    EXPECT_EQ(verdict->count, 3u) << reply;
  }
}

TEST(ReplyTest, OneSlipDoesNotSpoilTheRest) {
  // A list or an object where a text belongs costs only that optional field; the fields before and
  // after it are still read.
  for (const char* reply :
       {R"({"valid":false,"reason":["no"],"count":3})", R"({"reason":{},"valid":"False","count":3})"}) {
    const auto verdict = read_reply<Verdict>(reply, {"valid"});
    ASSERT_TRUE(verdict) << reply;
    EXPECT_FALSE(verdict->valid) << reply;
    EXPECT_EQ(verdict->count, 3u) << reply;
  }
  // The default of `valid` stands in for a missing flag, not for one that can't be understood:
  // "perhaps" yields no record at all. The same goes for a reply whose only field is unreadable.
  EXPECT_FALSE(read_reply<Verdict>(R"({"valid":"perhaps","count":3})", {"valid"}));
  EXPECT_FALSE(read_reply<Verdict>(R"({"count":"many"})"));
}

struct Part {
  std::string file_name;
  int64_t size = 0;
  static const json::Record record;
};
const json::Record Part::record{"Part", json::field("fileName", &Part::file_name),
                                json::field("size", &Part::size)};

struct Whole {
  std::string name;
  bool is_new = false;
  double share = 0;
  std::optional<std::vector<std::string>> tags;
  std::vector<Part> parts;
  // Having no fixed type, this field gives the reader no hint whether "12" was meant as text or
  // number, so it has to come through untouched.
  json::Value as_written;
  static const json::Record record;
};
const json::Record Whole::record{"Whole",
                                 json::field("name", &Whole::name),
                                 json::field("is_new", &Whole::is_new),
                                 json::field("share", &Whole::share),
                                 json::field("tags", &Whole::tags),
                                 json::field("parts", &Whole::parts),
                                 json::field("asWritten", &Whole::as_written)};

// As models write it. A text in `asWritten` must stay one.
json::Value bent(json::Value value, std::mt19937& chance, bool is_kept = false) {
  // For a kept value this is false without drawing a number, so nothing is changed at that level.
  const auto perhaps = [&] { return !is_kept && chance() % 2 == 0; };
  if (auto* list = value.get<json::Value::Array>()) {
    for (json::Value& element : *list) element = bent(std::move(element), chance);
    // A list of one may lose its brackets, as in ["a"] becoming "a"; the type of the field must
    // tell the reader to put them back.
    if (list->size() == 1 && perhaps()) return json::Value(std::move(list->front()));
    // A whole list may also turn into text that holds its JSON, so that [] becomes "[]".
    return perhaps() ? json::Value(json::to_json_string(value)) : value;
  }
  if (const auto* members = value.get<json::Value::Object>()) {
    json::Value::Object others;
    for (const auto& [key, member] : *members) {
      std::string other = key;
      // Case and underscores change independently: is_new can end up as IS_NEW, "is new" or "IS
      // NEW". The unsigned char matters because toupper is undefined for negative values.
      if (perhaps())
        std::ranges::transform(other, other.begin(), [](unsigned char c) { return std::toupper(c); });
      if (perhaps()) std::ranges::replace(other, '_', ' ');
      // The test is on the original key, as `other` may be in capitals by now.
      others[other] = bent(member, chance, key == "asWritten");
    }
    return others;
  }
  const auto* text = value.get<std::string>();
  // Text made up of digits can lose its quotes, so the name "17" arrives as the number 17 and must
  // be read back as text.
  if (text && text->find_first_not_of("0123456789") == text->npos && perhaps()) return json::parse(*text);
  // Numbers and flags go the other way and gain quotes: 0.5 becomes "0.5" and true becomes "true".
  // Other texts stay as they are.
  return !text && perhaps() ? json::Value(json::to_json_string(value)) : value;
}

TEST(ReplyTest, ABentRecordMeansTheSame) {
  const std::string records[] = {
      R"({"name":"17","is_new":true,"share":0.5,"tags":["a"],"parts":[{"fileName":"b","size":12}],"asWritten":"12"})",
      R"({"name":"x","is_new":false,"share":3,"tags":["1","2"],"parts":[],"asWritten":["true"]})"};
  for (const std::string& meant : records) {
    for (int seed = 0; seed < 500; ++seed) {
      // Seeding by the loop counter makes a failure repeatable; the seed is printed with it.
      std::mt19937 chance(seed);
      const json::Value written = bent(json::parse(meant), chance);
      // fitted() undoes the bending with the help of the field types; read_record() then reads the
      // result.
      const auto read = read_record<Whole>(fitted(written, json::type_of<Whole>));
      ASSERT_TRUE(read) << seed << json::to_json_string(written);
      EXPECT_EQ(json::to_json_string(*read), json::to_json_string(json::from_json<Whole>(meant)))
          << seed << json::to_json_string(written);
    }
  }
}

TEST(ReplyTest, TheElementsOfAListAreFoundWithoutIt) {
  for (const char* reply :
       {R"({"files":[{"file":1},{"file":2}]})", R"([{"file":1},{"file":2}])", "{\"file\":1}\n{\"File\":2}",
        R"({"Files":[{"file":1},{"file":2}]})", R"({"cards":{"x":{"file":1},"y":{"file":2}}})"}) {
    const auto list = find_list_in_reply(reply, "files", "file");
    EXPECT_EQ(json::to_json_string(list.value_or(json::Value::Array())), R"([{"file":1},{"file":2}])")
        << reply;
  }
  // Text in place of the list gives nullopt rather than an empty list, so callers can tell the two
  // apart.
  EXPECT_EQ(find_list_in_reply(R"({"files":"none"})", "files", "file"), std::nullopt);
}

TEST(ReplyTest, WhereAPartWouldMeanSomethingElseItIsRefused) {
  // The same kind of cut that find_in_reply repairs gives nothing here, not even the finished list
  // under "a".
  EXPECT_TRUE(loose_values_in_reply(R"({"a":[{"b":1}],"c)", CutShort::kRefuse).empty());
  EXPECT_EQ(loose_values_in_reply(R"({"a":[{"b":1}]})", CutShort::kRefuse).size(), 1u);
}

// Nobody waits for a model that has gone mad.
TEST(ReplyTest, AMillionBracketsAreReadInNoTime) {
  // None of these pieces balances when repeated. A reader that started afresh at each of a million
  // brackets would take on the order of 10^12 steps.
  for (const char* piece : {"{", "[", "{\"", "[{\"a\":", "[[1,", "{\"a\":{", "}", "\\\"{"}) {
    std::string reply;
    while (reply.size() < 1'000'000) reply += piece;
    EXPECT_TRUE(find_in_reply(reply, {"nothing"}).is_null());
  }
}

}  // namespace
}  // namespace quorva
