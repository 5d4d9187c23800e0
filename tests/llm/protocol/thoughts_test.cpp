/*
 * Checks that a model's reasoning is cut out of its reply, whatever marks enclose it, while
 * brackets and tags that merely resemble marks stay. The whole-text function serves as the measure
 * for ThoughtFilter, which gets the same reply in random pieces.
 */
#include "llm/protocol/thoughts.h"

#include <gtest/gtest.h>

#include <random>

namespace quorva {
namespace {

TEST(ThoughtsTest, OnlyWhatWasSaidIsLeft) {
  const struct {
    const char* reply;
    const char* said;
  } rows[] = {
      {"<think>Hm.</think>Hello", "Hello"},
      {"[THINK]Hm.[/THINK]Hello", "Hello"},
      {"<|begin_of_thought|>a < b<|end_of_thought|>Hello", "Hello"},
      {"<reasoning>Hm.</reasoning>Hello<thinking>Once more</thinking>!", "Hello!"},
      {"Hm.</think>Hello", "Hello"},
      {"Hello<think>cut", "Hello"},
      {"<seed:think>cut", ""},
      {"Moved.\n[Reason]: they are bills [1], <b>all</b>",
       "Moved.\n[Reason]: they are bills [1], <b>all</b>"},
      {"[Reason]: bills", "[Reason]: bills"},
      {R"({"file":"[Thoughts].txt","reason":"<reason>"})",
       R"({"file":"[Thoughts].txt","reason":"<reason>"})"},
      {"2 < 3, [I think so], and <", "2 < 3, [I think so], and <"},
  };
  for (const auto& [reply, said] : rows) EXPECT_EQ(without_thoughts(reply), said) << reply;
}

TEST(ThoughtsTest, InPiecesItIsTheSame) {
  // Marks, lookalikes and lone beginnings are mixed, so that the filter has to hold back a "<"
  // until it knows what follows.
  const std::string parts[] = {"<think>",   "</think>", "[THINK]", "[/THINK]",     "<|end_of_thought|>",
                               "Hello ",    "<b>",      "[1] ",    "\"<reason>\"", "<",
                               "[Reason] ", "\n"};
  std::mt19937 random(1);
  for (int run = 0; run < 2'000; ++run) {
    std::string reply = "So: ";
    for (size_t count = random() % 8; count > 0; --count) reply += parts[random() % std::size(parts)];
    const auto first = next_thought_mark(reply);
    if (first && first->closes) continue;  // What was shown can't be taken back.
    ThoughtFilter filter;
    std::string said;
    for (size_t place = 0, length; place < reply.size(); place += length) {
      // With at most 9 characters a piece, the 18 of <|end_of_thought|> always span several calls.
      // The last step may go past the end, where substr just returns what is left.
      length = 1 + random() % 9;
      said += filter.take(std::string_view(reply).substr(place, length));
    }
    // finish() must come last: it hands out what the filter was still holding back, such as a
    // final "<".
    EXPECT_EQ(said + filter.finish(), without_thoughts(reply)) << reply;
  }
}

}  // namespace
}  // namespace quorva
