// Damages good texts at random and holds the ways of reading against each other. The seed is fixed, and no
// text gets a number too large for a double: only whoever wants the number notices that one.
#include <gtest/gtest.h>

#include <random>

#include "json/members.h"
#include "json/record.h"

namespace quorva {
namespace {

// Each field has a default, so damage that loses a key still leaves a readable record. The type
// nests in itself, which brings lists and objects of records into play.
struct Node {
  std::string name;
  std::optional<double> weight;
  std::map<std::string, int> counts;
  std::pair<bool, float> pair;
  json::Value any;
  std::vector<Node> children;
  static const json::Record record;
};
const json::Record Node::record{
    "Node",
    json::field("name", &Node::name).defaulted(),
    json::field("weight", &Node::weight).defaulted(),
    json::field("counts", &Node::counts).defaulted(),
    json::field("pair", &Node::pair).defaulted(),
    json::field("any", &Node::any).defaulted(),
    json::field("children", &Node::children).defaulted().drop_bad(),
};

// The first text is an object with unknown keys and bad children, which are dropped. The second
// gives the fields by position, with the largest 64-bit unsigned number as `any`.
constexpr std::string_view kGood[] = {
    R"({"name":"a\u00e9\ud83d\ude00","weight":-0.00000015,"counts":{"x":1,"y":-2},"pair":[true,0.7],"any":{"z":[null,1.0,""]},)"
    R"("children":[{"name":"b","children":[[],["c",2]]},null,7],"unknown":[{"deep":[[],{}]},"\\\"\/"]})",
    R"( [ "a" , null , { } , [ false , 1.5 ] , 18446744073709551615 , [ [ "b" ] , { "weight" : 0 } ] ] )",
};
constexpr std::string_view kPieces[] = {"{",       "}",        "[",     "]",      ",",
                                        ":",       "\"",       "\\",    "0",      "-",
                                        ".",       "null",     "true",  "1e-999", "99999999999999999999",
                                        "\n",      "\\u1",     "\"a\"", "\"\":",  "\"name\"",
                                        "\\udead", "[[[[[[[[", "\x01"};

std::string damaged(std::mt19937& random) {
  std::string text(kGood[random() % std::size(kGood)]);
  // One to three times, cuts 0 to 4 characters and in two of three cases puts a piece in their
  // place.
  for (size_t times = random() % 3 + 1; times > 0; --times) {
    const size_t place = random() % text.size();
    const std::string_view piece = kPieces[random() % std::size(kPieces)];
    text.replace(place, random() % 5, random() % 3 ? piece : "");
    // An empty text would make the next round's `% text.size()` divide by zero.
    if (text.empty()) text = " ";
  }
  return text;
}

// Only a `ReadError` counts as a refusal; another exception leaves the function and fails the
// test.
template <class Read>
bool works(Read read) {
  try {
    read();
    return true;
  } catch (const json::ReadError&) {
    return false;
  }
}

TEST(Json, ReadsDamagedTextsTheSameInEveryWay) {
  std::mt19937 random(20240817);
  size_t records = 0;
  for (int round = 0; round < 20'000; ++round) {
    const std::string text = damaged(random);
    json::Value value;
    const bool is_json = works([&] { value = json::parse(text); });
    EXPECT_EQ(works([&] { json::Members members(text); }), is_json) << text;

    Node node;
    // Valid JSON need not be a `Node`, so a refusal here proves nothing and the round ends.
    if (!works([&] { node = json::from_json<Node>(text); })) continue;
    ++records;
    // The reverse must hold: what gave a record was JSON, and `value` below is filled only then.
    ASSERT_TRUE(is_json) << text;
    const std::string written = json::to_json_string(node);
    EXPECT_EQ(json::to_json_string(json::from_json<Node>(value)), written) << text;
    EXPECT_EQ(json::to_json_string(json::from_json<Node>(written)), written) << text;
    EXPECT_EQ(json::to_json_string(json::from_json<Node>(json::to_json_string_indented(node))), written)
        << text;
  }
  // Without this the test would also pass if nearly every round ended at the `continue`.
  EXPECT_GT(records, 1000u);
}

}  // namespace
}  // namespace quorva
