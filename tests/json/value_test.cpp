/*
 * Pins down the JSON value type: what the parser accepts, what it says about faulty text, how
 * numbers and strings are stored, and how values are written back. Most cases are tables of an
 * input and its exact result, so a change in wording, position or number format shows up here.
 * Parsing and writing are often checked together, by writing what was just parsed.
 */
#include "json/value.h"

#include <gtest/gtest.h>

#include <limits>

namespace quorva::json {
namespace {

// Only ReadError is caught, so any other exception fails the calling test instead of passing as a
// message.
std::string error_of(std::string_view text) {
  try {
    parse(text);
  } catch (const ReadError& error) {
    return error.what();
  }
  return "no error";
}

TEST(Value, TellsWhatIsWrongWithATextAndWhere) {
  // The column is that of the byte at fault, or of the last byte when the text ends too early, so
  // an empty text gives column 0. In {"a" 1} the 1 is the sixth byte, hence column 6. A trailing
  // comma is noticed only at the closing bracket, so the column is the bracket's and not the
  // comma's.
  const struct {
    std::string_view text;
    std::string_view error;
  } cases[] = {
      {"", "EOF while parsing a value at line 1 column 0"},
      {" \n ", "EOF while parsing a value at line 2 column 1"},
      {"tru", "EOF while parsing a value at line 1 column 3"},
      {"trap", "invalid literal at line 1 column 3"},
      {"True", "expected value at line 1 column 1"},
      {"{", "EOF while parsing an object at line 1 column 1"},
      {"{\"a\"", "EOF while parsing an object at line 1 column 4"},
      {"{\"a\":", "EOF while parsing a value at line 1 column 5"},
      {"{\"a\":1", "EOF while parsing an object at line 1 column 6"},
      {"{\"a\" 1}", "expected `:` at line 1 column 6"},
      {"{\"a\":1 \"b\":2}", "expected `,` or `}` at line 1 column 8"},
      {"{\"a\":1,}", "trailing comma at line 1 column 8"},
      {"{a:1}", "key must be a string at line 1 column 2"},
      {"{,}", "key must be a string at line 1 column 2"},
      {"[", "EOF while parsing a list at line 1 column 1"},
      {"[1", "EOF while parsing a list at line 1 column 2"},
      {"[1,", "EOF while parsing a value at line 1 column 3"},
      {"[1\n,]", "trailing comma at line 2 column 2"},
      {"[1 2]", "expected `,` or `]` at line 1 column 4"},
      {"[1]\n\n x", "trailing characters at line 3 column 2"},
      {"[1],", "trailing characters at line 1 column 4"},
      {"\"ab", "EOF while parsing a string at line 1 column 3"},
      {"\"ab\\", "EOF while parsing a string at line 1 column 4"},
      {"\"\\x\"", "invalid escape at line 1 column 3"},
      {"\"\\u12g4\"", "invalid escape at line 1 column 6"},
      {"\"a\tb\"", "control character in a string at line 1 column 3"},
      {"-", "EOF while parsing a value at line 1 column 1"},
      {"-x", "invalid number at line 1 column 2"},
      {"01", "invalid number at line 1 column 2"},
      {"1.", "EOF while parsing a value at line 1 column 2"},
      {"1.e5", "invalid number at line 1 column 3"},
      {"1e+", "EOF while parsing a value at line 1 column 3"},
      {"+1", "expected value at line 1 column 1"},
      {".5", "expected value at line 1 column 1"},
      {"1e999", "number out of range at line 1 column 5"},
      {"\xEF\xBB\xBF{}", "expected value at line 1 column 1"},
      {"\v1", "expected value at line 1 column 1"},
  };
  for (const auto& [text, error] : cases) EXPECT_EQ(error_of(text), error) << text;
}

TEST(Value, ReadsNumbersOfEverySize) {
  // A whole number stays an integer while it fits 64 bits, signed or unsigned. One above the
  // largest unsigned value becomes a double and loses its last digits. A fraction or an exponent
  // makes a double even if the value is whole, so 2E0 is written as 2.0. Plain digits are used
  // from 0.00001 up to below 1e16, and an exponent outside that range. Too small a number becomes
  // 0.0, whereas one too large is an error.
  const struct {
    std::string_view text;
    Value value;
    std::string_view written;
  } cases[] = {
      {"0", 0, "0"},
      {"-0", 0, "0"},
      {"-9223372036854775808", std::numeric_limits<int64_t>::min(), "-9223372036854775808"},
      {"18446744073709551615", std::numeric_limits<uint64_t>::max(), "18446744073709551615"},
      {"18446744073709551616", 18446744073709551616.0, "1.8446744073709552e+19"},
      {"-9223372036854775809", -9223372036854775809.0, "-9.223372036854776e+18"},
      {"2.0", 2.0, "2.0"},
      {"2E0", 2.0, "2.0"},
      {"0.1", 0.1, "0.1"},
      {"100.0", 100.0, "100.0"},
      {"123456.789", 123456.789, "123456.789"},
      {"0.00001", 0.00001, "0.00001"},
      {"0.000001", 0.000001, "1e-6"},
      {"0.00000015", 0.00000015, "1.5e-7"},
      {"1e15", 1e15, "1000000000000000.0"},
      {"9999999999999998.0", 9999999999999998.0, "9999999999999998.0"},
      {"1e16", 1e16, "1e+16"},
      {"-1.5e300", -1.5e300, "-1.5e+300"},
      {"5e-324", 5e-324, "5e-324"},
      {"1e-999", 0.0, "0.0"},
      {"0e999", 0.0, "0.0"},
      {"1e-99999999999999999999", 0.0, "0.0"},
  };
  for (const auto& [text, value, written] : cases) {
    EXPECT_EQ(parse(text), value) << text;
    // Equality alone would not show whether the number is written in its expected form.
    EXPECT_EQ(to_json_string(parse(text)), written) << text;
  }
}

TEST(Value, HoldsOneFormOfEachNumber) {
  // Width and signedness of the C++ type must not matter, or a value built in code would differ
  // from the same value parsed.
  EXPECT_EQ(Value(uint64_t{5}), Value(5));
  EXPECT_EQ(Value(uint8_t{5}), parse("5"));
  // JSON has no way to write infinity, so it turns into null.
  EXPECT_TRUE(Value(std::numeric_limits<double>::infinity()).is_null());
  // A float is widened as it is, not rounded back to 0.7.
  EXPECT_EQ(Value(0.7f).number(), 0.699999988079071);
}

TEST(Value, FindsWhatLiesDeeper) {
  // The second choice has an empty key on purpose. In /choices/1//0 the two slashes enclose that
  // empty key, and the 0 after them is a key of the inner object, not an index, so the path ends
  // at 3.
  const Value reply = parse(R"({"choices":[{"text":"a"},{"text":"b","":{"0":3}}]})");
  EXPECT_EQ(*reply.text_at("/choices/1/text"), "b");
  EXPECT_EQ(*reply.at("/choices/1//0"), Value(3));
  // The value there is a number, so asking for text gives null instead of a converted string.
  EXPECT_EQ(reply.text_at("/choices/1//0"), nullptr);
  EXPECT_EQ(reply.count_at("/choices/1//0"), 3u);
  EXPECT_EQ(reply.count_at("/choices/1/text"), std::nullopt);
  // The whole unsigned range counts, while negative numbers and texts give nullopt.
  EXPECT_EQ(parse("[18446744073709551615]").count_at("/0"), 18'446'744'073'709'551'615u);
  EXPECT_EQ(parse("[-1]").count_at("/0"), std::nullopt);
  // The empty path means the value itself, and comparing addresses shows that no copy is returned.
  EXPECT_EQ(reply.at(""), &reply);
  // These fail in different ways: an index past the end, one that is no number, a negative one, a
  // step into a text, and a key in the wrong case. Each gives null and none throws.
  for (const char* nowhere : {"/choices/2", "/choices/x", "/choices/-1", "/choices/0/text/0", "/Choices"}) {
    EXPECT_EQ(reply.at(nowhere), nullptr) << nowhere;
  }
}

TEST(Value, ReadsEscapes) {
  const struct {
    std::string_view text;
    std::string_view value;
  } cases[] = {
      {R"("\"\\\/\b\f\n\r\t")", "\"\\/\b\f\n\r\t"},
      {R"("caf\u00e9 \u20AC \ud83d\ude00!")", "café € 😀!"},
      {R"("half \ud83d")", "half \uFFFD"},
      {R"("half \ud83d\n")", "half \uFFFD\n"},
      {R"("half \ud83d\u0041")", "half \uFFFD\u0041"},
      {R"("half \ude00")", "half \uFFFD"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(parse(text), Value(value)) << text;
  // The length is given because a plain literal would end at the zero byte.
  EXPECT_EQ(parse("\"a\\u0000b\""), Value(std::string("a\0b", 3)));
}

TEST(Value, QuotesAnyBytes) {
  // Input need not be valid UTF-8, but the output must be. A character that begins well and is cut
  // off gives one replacement, while bytes that can form no character give one each: the four
  // bytes of the last row would lie above U+10FFFF and give four.
  const struct {
    std::string_view text;
    std::string_view quoted;
  } cases[] = {
      {"a/b \"c\" \\ \x7F", "\"a/b \\\"c\\\" \\\\ \x7F\""},
      {"\b\f\n\r\t\x01\x1F", R"("\b\f\n\r\t\u0001\u001f")"},
      {"é€😀", "\"é€😀\""},
      {"\xFF", "\"\uFFFD\""},
      {"a\xC3", "\"a\uFFFD\""},
      {"\xC3(", "\"\uFFFD(\""},
      {"\xE2\x82z", "\"\uFFFDz\""},                // A cut-off character is one fault.
      {"\xC0\xAF", "\"\uFFFD\uFFFD\""},            // An overlong slash must not become a slash.
      {"\xED\xA0\x80", "\"\uFFFD\uFFFD\uFFFD\""},  // Half of a pair.
      {"\xF4\x90\x80\x80\n", "\"\uFFFD\uFFFD\uFFFD\uFFFD\\n\""},
  };
  for (const auto& [text, quoted] : cases) EXPECT_EQ(json_quote_text(text), quoted);
  EXPECT_EQ(json_quote_text(std::string_view("\0", 1)), R"("\u0000")");
}

TEST(Value, KeepsTheLaterOfTwoEqualKeysAndTheOrderOfTheirBytes) {
  // The second "a" replaces the 2 with null. Capitals sort before small letters, and é comes last
  // because its first UTF-8 byte is above all ASCII.
  EXPECT_EQ(to_json_string(parse(R"( { "name" : 1, "Type" : [ ], "a" : 2, "é" : {}, "a" : null } )")),
            R"({"Type":[],"a":null,"name":1,"é":{}})");
}

TEST(Value, IsIndentedByTwoSpaces) {
  // Empty arrays and objects stay on one line at any depth, while a list that holds only an empty
  // list is still broken up.
  EXPECT_EQ(to_json_string_indented(parse(R"({"a":[1,{"b":true}],"c":[],"d":{},"e":[[]]})")), R"({
  "a": [
    1,
    {
      "b": true
    }
  ],
  "c": [],
  "d": {},
  "e": [
    []
  ]
})");
  EXPECT_EQ(to_json_string_indented(Value::Object{}), "{}");
}

// The limit is met at the opening bracket: the 128th one is refused at column 128, before any
// closing bracket is read. In the last case the outer list and 126 inner levels make exactly 127.
TEST(Value, Nests127LevelsDeep) {
  const auto nested = [](size_t levels) { return std::string(levels, '[') + std::string(levels, ']'); };
  EXPECT_EQ(to_json_string(parse(nested(127))), nested(127));
  EXPECT_EQ(error_of(nested(128)), "recursion limit exceeded at line 1 column 128");
  // Levels beside each other don't add up.
  EXPECT_EQ(error_of("[" + nested(126) + "," + nested(126) + "]"), "no error");
}

}  // namespace
}  // namespace quorva::json
