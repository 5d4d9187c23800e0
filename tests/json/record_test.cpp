/*
 * Pins down how records, enumerations, variants and plain types are read from JSON and written
 * back. Each type has a static table of its fields, and the tests read it in two ways, straight
 * from the text and from a value parsed beforehand. Both ways must give the same result, but
 * errors differ: only those from the text name a line and column, and with several faults each way
 * may report another one. Expected texts are compared letter by letter, so the order of keys
 * matters too.
 */
#include "json/record.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <unordered_map>

namespace quorva {
namespace {

// A sort plan's row: every usual way in which a field may be absent, read and written.
struct PlanRow {
  std::string file;
  std::string target_folder;
  std::optional<std::string> rename;
  std::optional<bool> rerouted;
  std::vector<std::string> tags;
  // The initial value is the default: an absent key leaves the member as it is, here "private" and
  // 1 for `copies`.
  std::string visibility = "private";
  uint32_t copies = 1;
  static const json::Record record;
};

// The order of the fields is the order in which they are written and the order of elements when
// the record is read from a list. A name given by `also` is accepted in reading, while writing
// uses the first name.
const json::Record PlanRow::record{
    "PlanRow",
    json::field("file", &PlanRow::file),
    json::field("targetFolder", &PlanRow::target_folder).also("target_folder"),
    json::field("rename", &PlanRow::rename).also("newName").also("new_name").defaulted(),
    json::field("rerouted", &PlanRow::rerouted).defaulted().omit_empty(),
    json::field("tags", &PlanRow::tags).defaulted().omit_empty(),
    json::field("visibility", &PlanRow::visibility).defaulted(),
    json::field("copies", &PlanRow::copies).defaulted(),
};

// `note` is not in the table, so JSON neither fills nor shows it.
struct Single {
  std::string name;
  std::optional<std::string> note;
  static const json::Record record;
};
const json::Record Single::record{"Single", json::field("name", &Single::name)};

// `second` is optional without being `defaulted`: an object may leave it out, but a list must have
// an element for it.
struct TwoTexts {
  std::string first;
  std::optional<std::string> second;
  static const json::Record record;
};
const json::Record TwoTexts::record{"TwoTexts", json::field("first", &TwoTexts::first),
                                    json::field("second", &TwoTexts::second)};

// "no error", or what reading the text says; and what reading the same as a parsed value says.
template <class T>
std::string text_error(std::string_view text) {
  try {
    json::from_json<T>(text);
  } catch (const json::ReadError& error) {
    return error.what();
  }
  return "no error";
}
template <class T>
std::string value_error(std::string_view text) {
  try {
    // The parse stands inside the `try`, so a text that is not JSON is reported in the same way as
    // a wrong type.
    json::from_json<T>(json::parse(text));
  } catch (const json::ReadError& error) {
    return error.what();
  }
  return "no error";
}

TEST(Record, FillsWhatIsAbsent) {
  // `rerouted` and `tags` are missing here because they are empty and marked `omit_empty`;
  // `rename` has no such mark and is written as null.
  const std::string_view full =
      R"({"file":"a.pdf","targetFolder":"Docs","rename":null,"visibility":"private","copies":1})";
  // Four ways to the same row: keys left out, second names with unknown keys among them ("File" is
  // not "file"), a list that stops after the required fields, and a list with null or empty
  // elements.
  for (std::string_view text : {
           R"({"file":"a.pdf","targetFolder":"Docs"})",
           R"({"target_folder":"Docs","unknown":{"file":[1,{}]},"File":"x","file":"a.pdf"})",
           R"(["a.pdf","Docs"])",
           R"(["a.pdf","Docs",null,null,[],"private"])",
       }) {
    EXPECT_EQ(json::to_json_string(json::from_json<PlanRow>(text)), full) << text;
    EXPECT_EQ(json::to_json_string(json::from_json<PlanRow>(json::parse(text))), full) << text;
  }
}

TEST(Record, ComesBackAsItWasWritten) {
  // An empty text, false and 0 are values, not absences: `rerouted` is omitted only when it holds
  // nothing, and none of these falls back to its default.
  const std::string_view text =
      R"({"file":"a.pdf","targetFolder":"Docs","rename":"","rerouted":false,"tags":["x","é\n"],"visibility":"","copies":0})";
  EXPECT_EQ(json::to_json_string(json::from_json<PlanRow>(text)), text);
  // A parsed value sorts its keys, so "copies" comes first here and not last.
  EXPECT_EQ(
      json::to_json_string(json::to_json_value(json::from_json<PlanRow>(text))),
      R"({"copies":0,"file":"a.pdf","rename":"","rerouted":false,"tags":["x","é\n"],"targetFolder":"Docs","visibility":""})");
}

// The column is that of the last character read when the fault is noticed. In `{"file":5}` the
// number ends at column 9. A list or map is refused before its bracket is taken, hence 8. A
// missing field shows only at the closing brace, and a duplicate right after its key.
TEST(Record, TellsWhatIsWrong) {
  const struct {
    std::string_view text;
    std::string_view error;  // Read from the text.
    std::string_view place;  // What follows in the text's error, but not in the value's.
  } cases[] = {
      {R"({})", "missing field `file`", " at line 1 column 2"},
      {R"({"File":"a", "targetFolder":"b"})", "missing field `file`", " at line 1 column 32"},
      {"{\n  \"file\": \"a\"\n}", "missing field `targetFolder`", " at line 3 column 1"},
      {R"({"file":null,"targetFolder":"b"})", "invalid type: null, expected a string",
       " at line 1 column 12"},
      {R"({"file":5})", "invalid type: integer `5`, expected a string", " at line 1 column 9"},
      {R"({"file":-5})", "invalid type: integer `-5`, expected a string", " at line 1 column 10"},
      {R"({"file":2.50})", "invalid type: floating point `2.5`, expected a string", " at line 1 column 12"},
      {R"({"file":true})", "invalid type: boolean `true`, expected a string", " at line 1 column 12"},
      {R"({"file":[]})", "invalid type: sequence, expected a string", " at line 1 column 8"},
      {R"({"file":{}})", "invalid type: map, expected a string", " at line 1 column 8"},
      {R"({"newName":"x","new_name":"y"})", "duplicate field `rename`", " at line 1 column 25"},
      {R"({"tags":null})", "invalid type: null, expected a sequence", " at line 1 column 12"},
      {R"({"tags":["a",1]})", "invalid type: integer `1`, expected a string", " at line 1 column 14"},
      {R"({"rerouted":"yes \"no\""})", R"(invalid type: string "yes \"no\"", expected a boolean)",
       " at line 1 column 24"},
      {R"({"copies":2.0})", "invalid type: floating point `2.0`, expected u32", " at line 1 column 13"},
      {R"({"copies":-1})", "invalid value: integer `-1`, expected u32", " at line 1 column 12"},
      {R"({"copies":4294967296})", "invalid value: integer `4294967296`, expected u32",
       " at line 1 column 20"},
      {R"({"copies":"2"})", R"(invalid type: string "2", expected u32)", " at line 1 column 13"},
      {R"([])", "invalid length 0, expected struct PlanRow with 7 elements", " at line 1 column 2"},
      {R"(["a"])", "invalid length 1, expected struct PlanRow with 7 elements", " at line 1 column 5"},
      {R"("a")", R"(invalid type: string "a", expected struct PlanRow)", " at line 1 column 3"},
      {R"(null)", "invalid type: null, expected struct PlanRow", " at line 1 column 4"},
  };
  for (const auto& [text, error, place] : cases) {
    EXPECT_EQ(text_error<PlanRow>(text), std::string(error).append(place)) << text;
    EXPECT_EQ(value_error<PlanRow>(text), error) << text;
  }
  // With a single field the message says "element", not "elements".
  EXPECT_EQ(value_error<Single>("[]"), "invalid length 0, expected struct Single with 1 element");
}

// From a text the first fault wins, from a value the one whose key comes first.
TEST(Record, TellsTheFirstOfSeveralFaults) {
  // The text meets `targetFolder` first, whose 1 stands at column 17. In the value the keys are
  // sorted, so `file` and its 2 come first.
  const std::string_view two_faults = R"({"targetFolder":1,"file":2})";
  EXPECT_EQ(text_error<PlanRow>(two_faults),
            "invalid type: integer `1`, expected a string at line 1 column 17");
  EXPECT_EQ(value_error<PlanRow>(two_faults), "invalid type: integer `2`, expected a string");
  // The wrong type at column 9 is reported before the reader gets to the broken syntax behind it.
  EXPECT_EQ(text_error<PlanRow>(R"({"file":1,}}})"),
            "invalid type: integer `1`, expected a string at line 1 column 9");
  // Here the syntax breaks before the object is closed, so that is reported and not the missing
  // `file`.
  EXPECT_EQ(text_error<PlanRow>(R"({"tags":["a"],,})"), "key must be a string at line 1 column 15");
  EXPECT_EQ(text_error<PlanRow>(R"({"file":"a")"), "EOF while parsing an object at line 1 column 11");
  EXPECT_EQ(text_error<PlanRow>(R"({"file":"a","targetFolder":"b"} x)"),
            "trailing characters at line 1 column 33");
  // A value keeps one of two equal keys, so only a key and its second name can clash there.
  EXPECT_EQ(text_error<PlanRow>(R"({"file":"a","file":"b"})"), "duplicate field `file` at line 1 column 18");
  EXPECT_EQ(value_error<PlanRow>(R"({"file":"a","file":"b"})"), "missing field `targetFolder`");
}

TEST(Record, TakesAnArrayOnlyWithItsNumberOfElements) {
  // Eight elements for seven fields. The text reader stops at the eighth, at column 29, where it
  // expected the closing bracket; the value knows its length and names it.
  const std::string_view more = R"(["a","b",null,null,[],"c",1,2])";
  EXPECT_EQ(text_error<PlanRow>(more), "trailing characters at line 1 column 29");
  EXPECT_EQ(value_error<PlanRow>(more), "invalid length 8, expected fewer elements in array");
  EXPECT_EQ(text_error<PlanRow>(R"(["a","b",null,null,[],"c",1,])"), "trailing comma at line 1 column 29");
  // An optional field may be null in an array, but is absent only in an object.
  EXPECT_EQ(text_error<TwoTexts>(R"({"first":"a"})"), "no error");
  EXPECT_EQ(text_error<TwoTexts>(R"(["a",null])"), "no error");
  EXPECT_EQ(value_error<TwoTexts>(R"(["a"])"), "invalid length 1, expected struct TwoTexts with 2 elements");
}

TEST(Record, SkipsUnknownValuesHoweverDeepTheyNest) {
  // A skip that called itself for each level would need a million stack frames, so this holds it
  // to constant stack use.
  const size_t levels = 1'000'000;
  std::string deep;
  // Even levels open an object and odd ones a list. The loop below runs backwards with the same
  // test, so each bracket meets its partner.
  for (size_t i = 0; i < levels; ++i) deep += i % 2 ? "[" : R"({"a":)";
  deep += "1";
  for (size_t i = levels; i-- > 0;) deep += i % 2 ? "]" : "}";
  EXPECT_EQ(json::from_json<Single>(R"({"deep":)" + deep + R"(,"name":"x"})").name, "x");
  // The text ends after the 8 characters of `{"deep":` and a million brackets, which makes column
  // 1000008.
  EXPECT_EQ(text_error<Single>(R"({"deep":)" + std::string(levels, '[')),
            "EOF while parsing a list at line 1 column 1000008");
  // It must still be JSON.
  EXPECT_EQ(text_error<Single>(R"({"deep":[{"a":tru}]})"), "invalid literal at line 1 column 18");
  // Skipping has to remember for each level whether an object or a list is open, or this bracket
  // would pass for a closing brace.
  EXPECT_EQ(text_error<Single>(R"({"deep":[{"a":1]]})"), "expected `,` or `}` at line 1 column 16");
  EXPECT_EQ(text_error<Single>(R"({"deep":[1,]})"), "trailing comma at line 1 column 12");
  EXPECT_EQ(text_error<Single>(R"({"deep":{"a":1,}})"), "trailing comma at line 1 column 16");
  // Escapes are checked in skipped texts as well; column 14 is the first character that is no
  // hexadecimal digit.
  EXPECT_EQ(text_error<Single>(R"({"deep":"\u00zz"})"), "invalid escape at line 1 column 14");
}

enum class ScanMode : uint8_t { kAi, kAiLocal, kAutomation };
// Starts at -1, so a name cannot be found by using the number as an index.
enum class Side { kLeft = -1, kRight = 1 };

}  // namespace
// A specialization has to stand in a namespace that encloses `json`, so the unnamed one is closed
// before it and opened again after it.
template <>
inline constexpr auto json::names_of<ScanMode> = json::names<ScanMode>(
    {{ScanMode::kAi, "ai"}, {ScanMode::kAiLocal, "aiLocal"}, {ScanMode::kAutomation, "automation"}});
template <>
inline constexpr auto json::names_of<Side> = json::names<Side>({{Side::kLeft, "left"},
                                                                {Side::kRight, "right"}});
namespace {

TEST(Record, ReadsAnEnumerationByItsNames) {
  // A name may come as a text or as the single key of an object whose value is null.
  for (std::string_view text : {R"("aiLocal")", R"({"aiLocal":null})"}) {
    EXPECT_EQ(json::from_json<ScanMode>(text), ScanMode::kAiLocal);
    EXPECT_EQ(json::from_json<ScanMode>(json::parse(text)), ScanMode::kAiLocal);
  }
  EXPECT_EQ(json::from_json<std::optional<ScanMode>>("null"), std::nullopt);
  EXPECT_EQ(json::to_json_string(std::pair(Side::kLeft, Side::kRight)), R"(["left","right"])");

  const struct {
    std::string_view text;
    std::string_view error;
  } cases[] = {
      {R"("AI")", "unknown variant `AI`, expected one of `ai`, `aiLocal`, `automation`"},
      {R"({"AI":null})", "unknown variant `AI`, expected one of `ai`, `aiLocal`, `automation`"},
      {R"({})", "invalid value: map, expected map with a single key"},
      {R"({"ai":null,"b":1})", "invalid value: map, expected map with a single key"},
      {R"({"ai":1})", "invalid type: integer `1`, expected null"},
      {R"(null)", "invalid type: null, expected string or map"},
      {R"(["ai"])", "invalid type: sequence, expected string or map"},
  };
  // Names are matched with their case, so "AI" is unknown. The text's error has a place added at
  // its end, so only its beginning is compared.
  for (const auto& [text, error] : cases) {
    EXPECT_EQ(value_error<ScanMode>(text), error);
    EXPECT_TRUE(text_error<ScanMode>(text).starts_with(error)) << text;
  }
  // Two names are joined by "or", while three above are listed after "one of".
  EXPECT_EQ(value_error<Side>(R"("up")"), "unknown variant `up`, expected `left` or `right`");
}

// A member of every type that a record may hold.
struct Everything {
  bool yes = false;
  uint8_t u8 = 0;
  int32_t i32 = 0;
  uint64_t u64 = 0;
  int64_t i64 = 0;
  float confidence = 0;
  double score = 0;
  std::filesystem::path path;
  std::pair<std::string, uint64_t> pair;
  std::vector<std::pair<std::string, uint64_t>> pairs;
  std::map<std::string, std::vector<int>> lists;
  std::unordered_map<std::string, std::string> texts;
  json::Value any;
  std::optional<json::Value> maybe;
  std::optional<TwoTexts> texts_record;
  ScanMode mode = ScanMode::kAi;
  static const json::Record record;
};
// No field has a default or is omitted when empty, so the text in the test has to name all of
// them, in this order.
const json::Record Everything::record{
    "Everything",
    json::field("yes", &Everything::yes),
    json::field("u8", &Everything::u8),
    json::field("i32", &Everything::i32),
    json::field("u64", &Everything::u64),
    json::field("i64", &Everything::i64),
    json::field("confidence", &Everything::confidence),
    json::field("score", &Everything::score),
    json::field("path", &Everything::path),
    json::field("pair", &Everything::pair),
    json::field("pairs", &Everything::pairs),
    json::field("lists", &Everything::lists),
    json::field("texts", &Everything::texts),
    json::field("any", &Everything::any),
    json::field("maybe", &Everything::maybe),
    json::field("textsRecord", &Everything::texts_record),
    json::field("mode", &Everything::mode),
};

TEST(Record, HoldsEveryTypeOfMember) {
  // The integers are at the limits of their types, such as 255 for `u8` and the lowest number for
  // `i32` and `i64`. `texts` holds one entry because an unordered map promises no order for more.
  // The 1.0 in `any` must not turn into 1.
  const std::string_view text =
      R"({"yes":true,"u8":255,"i32":-2147483648,"u64":18446744073709551615,"i64":-9223372036854775808,)"
      R"("confidence":0.7,"score":0.1,"path":"/tmp/é","pair":["a",1],"pairs":[["b",2],["c",3]],)"
      R"("lists":{"x":[1,2],"y":[]},"texts":{"k":"v"},"any":{"z":[null,1.0]},"maybe":null,)"
      R"("textsRecord":{"first":"f","second":null},"mode":"automation"})";
  EXPECT_EQ(json::to_json_string(json::from_json<Everything>(text)), text);
  EXPECT_EQ(json::to_json_string(json::from_json<Everything>(json::parse(text))), text);
  // Through a value a 32-bit float gets the digits of 64 bits.
  EXPECT_EQ(*json::to_json_value(json::from_json<Everything>(text)).find("confidence"),
            json::Value(0.699999988079071));
}

// Takes the first number beyond a limit: an `int8_t` goes from -128 to 127, so -129 and 128 are
// refused while -128 is read.
TEST(Record, KeepsNumbersWithinTheirWidth) {
  EXPECT_EQ(value_error<int8_t>("-129"), "invalid value: integer `-129`, expected i8");
  EXPECT_EQ(value_error<int8_t>("128"), "invalid value: integer `128`, expected i8");
  EXPECT_EQ(value_error<uint8_t>("256"), "invalid value: integer `256`, expected u8");
  EXPECT_EQ(value_error<int64_t>("9223372036854775808"),
            "invalid value: integer `9223372036854775808`, expected i64");
  // This is 2 to the power of 64, one more than fits. The message still shows its digits as they
  // were written.
  EXPECT_EQ(text_error<uint64_t>("18446744073709551616"),
            "invalid value: integer `18446744073709551616`, expected u64 at line 1 column 20");
  // An exponent makes it a floating point number, even though 1000 is whole and would fit.
  EXPECT_EQ(text_error<uint64_t>("1e3"),
            "invalid type: floating point `1000.0`, expected u64 at line 1 column 3");
  EXPECT_EQ(json::from_json<int8_t>("-128"), -128);
  EXPECT_EQ(json::from_json<double>("2"), 2.0);
  // Minus zero equals zero in a comparison, so only the sign bit shows that the sign was kept.
  EXPECT_TRUE(std::signbit(json::from_json<double>("-0")));
  EXPECT_EQ(value_error<double>(R"("2")"), R"(invalid type: string "2", expected f64)");
}

TEST(Record, WritesWhateverItHolds) {
  // JSON has no NaN or infinity, so they become null. A whole number gets ".0" so that it is read
  // back as floating point.
  EXPECT_EQ(json::to_json_string(std::vector<double>{NAN, INFINITY, 5, 0.25}), "[null,null,5.0,0.25]");
  // A `float` is written with the digits that its own 32 bits need: 0.65, not the longer number it
  // becomes as a `double`.
  EXPECT_EQ(json::to_json_string(std::vector<float>{0.65f, 1e10f, 16777216, NAN}),
            "[0.65,10000000000.0,16777216.0,null]");
  EXPECT_EQ(json::to_json_string(std::filesystem::path("/a/\xFF")), "\"/a/\uFFFD\"");
  EXPECT_EQ(json::to_json_string(std::optional<int>()), "null");
  // No name belongs to 77, and an enumeration value without a name is written as null.
  EXPECT_EQ(json::to_json_string(static_cast<ScanMode>(77)), "null");
}

TEST(Record, RefusesPairsOfAnotherLength) {
  using Pair = std::pair<std::string, int>;
  // Too few elements and too many have messages of their own. In the text the third element is met
  // at column 8, where the list should have closed.
  EXPECT_EQ(value_error<Pair>(R"(["a"])"), "invalid length 1, expected an array of 2 elements");
  EXPECT_EQ(value_error<Pair>(R"(["a",1,2])"), "invalid length 3, expected fewer elements in array");
  EXPECT_EQ(text_error<Pair>(R"(["a",1,2])"), "trailing characters at line 1 column 8");
  EXPECT_EQ(value_error<Pair>("{}"), "invalid type: map, expected an array of 2 elements");
}

TEST(Record, KeepsTheLaterValueOfAKeyInAMap) {
  using Map = std::map<std::string, TwoTexts>;
  // The later object replaces the earlier one as a whole: "second" is null and not the "s" left
  // over from the first.
  EXPECT_EQ(
      json::to_json_string(json::from_json<Map>(R"({"a":{"first":"1","second":"s"},"a":{"first":"2"}})")),
      R"({"a":{"first":"2","second":null}})");
  EXPECT_EQ(value_error<Map>("[]"), "invalid type: sequence, expected a map");
}

struct ConditionGroup {
  std::string op = "ALL";
  std::vector<std::string> conditions;
  std::vector<ConditionGroup> children;
  static const json::Record record;
};
// `operator` has a default but no `omit_empty`, so even an empty group is written as
// `{"operator":"ALL"}`.
const json::Record ConditionGroup::record{
    "ConditionGroup",
    json::field("operator", &ConditionGroup::op).defaulted(),
    json::field("conditions", &ConditionGroup::conditions).defaulted().omit_empty(),
    json::field("children", &ConditionGroup::children).defaulted().omit_empty(),
};

// A bare list stands for a group of all its conditions.
void read_group(json::Source& in, ConditionGroup& out) {
  // Looking at the form takes nothing from the source, so either branch can still read the whole
  // value.
  if (in.form() == json::Form::kList) {
    // Only the conditions are filled, so `op` keeps its "ALL".
    in.read(out.conditions);
  } else {
    // A number or text ends up here too, and gets the record's own error about the expected
    // struct.
    in.read(out);
  }
}

void read_trigger(json::Source& in, std::optional<std::string>& out) {
  // Anything but the text "manual" leaves `out` empty without an error. When the value is no text,
  // nothing is read here, and the record passes over it.
  if (in.form() == json::Form::kText && in.read<std::string>() == "manual") out = "manual";
}

struct ScanProgress {
  uint64_t processed = 0;
  std::optional<std::string> phase;
  static const json::Record record;
};
const json::Record ScanProgress::record{"ScanProgress", json::field("processed", &ScanProgress::processed),
                                        json::field("phase", &ScanProgress::phase)};

// What the usual fields don't do.
struct Reply {
  std::string id;
  ConditionGroup conditions;
  std::optional<std::string> trigger;
  std::vector<TwoTexts> cards;
  // Starts with an entry so that the two cases can be told apart: an absent key keeps "none yet",
  // while null empties the list.
  std::vector<std::string> hints{"none yet"};
  std::string secret;
  ScanProgress progress;
  bool done = false;
  static const json::Record record;
};
// `flat` puts the fields of `progress` next to the others instead of into an object of their own.
// `id` is only written and `secret` only read.
const json::Record Reply::record{
    "Reply",
    json::field("id", &Reply::id).never_read(),
    json::field("conditions", &Reply::conditions).defaulted().null_as_empty().read_by<read_group>(),
    json::field("trigger", &Reply::trigger).defaulted().read_by<read_trigger>(),
    json::field("cards", &Reply::cards).defaulted().drop_bad(),
    json::field("hints", &Reply::hints).defaulted().null_as_empty(),
    json::field("secret", &Reply::secret).defaulted().never_written(),
    json::flat(&Reply::progress),
    json::field("done", &Reply::done).defaulted().omit_empty(),
};

TEST(Record, BendsItsRulesWhereATableSaysSo) {
  // In the second case `id` is a number and still no fault, since it is never read. Of the five
  // cards two remain: the object with "first" and the list `["b",null]`; the others are no
  // `TwoTexts` and are dropped.
  const struct {
    std::string_view text;
    std::string_view written;
  } cases[] = {
      {R"({"processed":1})",
       R"({"id":"","conditions":{"operator":"ALL"},"trigger":null,"cards":[],"hints":["none yet"],"processed":1,"phase":null})"},
      {R"({"id":5,"conditions":null,"trigger":{"a":[1]},"cards":[{"first":"a"},7,{"first":[{}]},["b",null],{}],"hints":null,"secret":"s","processed":2,"phase":"x","done":true})",
       R"({"id":"","conditions":{"operator":"ALL"},"trigger":null,"cards":[{"first":"a","second":null},{"first":"b","second":null}],"hints":[],"processed":2,"phase":"x","done":true})"},
      {R"({"conditions":["a","b"],"trigger":"manual","processed":3})",
       R"({"id":"","conditions":{"operator":"ALL","conditions":["a","b"]},"trigger":"manual","cards":[],"hints":["none yet"],"processed":3,"phase":null})"},
      {R"({"conditions":{"operator":"ANY","children":[{},["NONE",["x"]]]},"trigger":"later","processed":4})",
       R"({"id":"","conditions":{"operator":"ANY","children":[{"operator":"ALL"},{"operator":"NONE","conditions":["x"]}]},"trigger":null,"cards":[],"hints":["none yet"],"processed":4,"phase":null})"},
  };
  // `read_group` applies to the `conditions` field alone. The group's children are read by the
  // usual rules, so in `["NONE",["x"]]` the first element is the operator.
  for (const auto& [text, written] : cases) {
    EXPECT_EQ(json::to_json_string(json::from_json<Reply>(text)), written);
    EXPECT_EQ(json::to_json_string(json::from_json<Reply>(json::parse(text))), written);
  }
  // `secret` is missing from the written texts above, so it has to be checked on the record
  // itself.
  EXPECT_EQ(json::from_json<Reply>(R"({"secret":"s","processed":1})").secret, "s");
  EXPECT_EQ(text_error<Reply>(R"({"conditions":5})"),
            "invalid type: integer `5`, expected struct ConditionGroup at line 1 column 15");
  // A required field of the flat record is missed under its own name, at the closing brace in
  // column 13.
  EXPECT_EQ(text_error<Reply>(R"({"phase":"x"})"), "missing field `processed` at line 1 column 13");
  // `id` takes no element, and the five fields after it have defaults, so the list falls short at
  // `processed`, after 5. The 8 counts the table's entries, with the flat record as one.
  EXPECT_EQ(value_error<Reply>("[]"), "invalid length 5, expected struct Reply with 8 elements");
  // An element that is no JSON at all is a fault of the whole text, not of the element.
  EXPECT_EQ(text_error<Reply>(R"({"cards":[{"first":tru}]})"), "invalid literal at line 1 column 23");
}

struct NotFound {
  std::string path;
  std::string message;
  static const json::Record record;
};
struct Deleted {
  static const json::Record record;
};
const json::Record NotFound::record{"NotFound", json::field("path", &NotFound::path),
                                    json::field("message", &NotFound::message)};
// A table without fields: the record is written as an empty object.
const json::Record Deleted::record{"Deleted"};
using Outcome = std::variant<NotFound, Deleted>;

}  // namespace
// The names belong to the variant's alternatives by position, so "not_found" stands for `NotFound`
// because both come first. Reordering one means reordering the other.
template <>
inline constexpr auto json::choices_of<Outcome> = json::choices<Outcome>("Outcome", "kind",
                                                                         {"not_found", "deleted"});
namespace {

TEST(Record, IsOneOfSeveralToldApartByATag) {
  const Outcome outcome = NotFound{"/a", "gone"};
  // Written directly, the tag goes before the fields; through a value the keys are sorted, and
  // "message" moves ahead of "path".
  EXPECT_EQ(json::to_json_string(outcome), R"({"kind":"not_found","path":"/a","message":"gone"})");
  EXPECT_EQ(json::to_json_string(json::to_json_value(outcome)),
            R"({"kind":"not_found","message":"gone","path":"/a"})");
  EXPECT_EQ(json::to_json_string(Outcome(Deleted{})), R"({"kind":"deleted"})");
  EXPECT_EQ(json::to_json_string_indented(Outcome(Deleted{})), "{\n  \"kind\": \"deleted\"\n}");

  // The tag may come after the fields it decides about, and the "kind" inside the unknown `x` must
  // not be taken for it.
  const std::string_view tag_last =
      R"({"path":"/a","x":{"kind":"deleted"},"message":"gone","kind":"not_found"})";
  EXPECT_EQ(json::to_json_string(json::from_json<Outcome>(tag_last)), json::to_json_string(outcome));
  EXPECT_EQ(json::to_json_string(json::from_json<Outcome>(json::parse(tag_last))),
            json::to_json_string(outcome));
  EXPECT_EQ(value_error<Outcome>("{}"), "missing field `kind`");
  EXPECT_EQ(value_error<Outcome>(R"({"kind":"lost"})"),
            "unknown variant `lost`, expected `not_found` or `deleted`");
  // The tag is found, so the fault is that of the chosen record: `path` is missing at the closing
  // brace, column 20.
  EXPECT_EQ(text_error<Outcome>(R"({"kind":"not_found"})"), "missing field `path` at line 1 column 20");
}

TEST(Record, IsIndentedByTwoSpaces) {
  // The elements are taken by position: the operator, its conditions, then the children. The one
  // child is an empty list, so it has only defaults, and its empty lists are omitted.
  EXPECT_EQ(json::to_json_string_indented(json::from_json<ConditionGroup>(R"([ "ANY", ["a"], [[]] ])")), R"({
  "operator": "ANY",
  "conditions": [
    "a"
  ],
  "children": [
    {
      "operator": "ALL"
    }
  ]
})");
  // An empty object stays on one line, even in indented text.
  EXPECT_EQ(json::to_json_string_indented(std::vector<Deleted>{{}}), "[\n  {}\n]");
}

TEST(Record, LimitsTheDepthOfWhatItReads) {
  // The innermost group is `{}`, and each further level puts an object and a list around it, so 64
  // levels are 1 + 63 * 2 = 127 brackets deep.
  const auto nested = [](size_t levels) {
    std::string text = "{}";
    for (size_t i = 1; i < levels; ++i) text = R"({"children":[)" + text + "]}";
    return text;
  };
  EXPECT_EQ(text_error<ConditionGroup>(nested(64)), "no error");  // 127 brackets deep
  // `{"children":[` has 13 characters, and 64 * 13 = 832 is the place of the 128th open bracket,
  // the first one refused. Unknown values that are skipped have no such limit.
  EXPECT_EQ(text_error<ConditionGroup>(nested(65)), "recursion limit exceeded at line 1 column 832");
}

TEST(Record, TellsItsOwnForm) {
  const auto fields = Reply::record.fields();
  // Seven fields of its own and two out of `progress`. The test stops here if the count is wrong,
  // as the lines below index into the list.
  ASSERT_EQ(fields.size(), 9u);
  EXPECT_EQ(fields[6].key(), "processed");  // Out of the record that lies flat in it.
  EXPECT_FALSE(fields[0].is_read());
  EXPECT_TRUE(fields[1].has_own_reader());
  // The type of a list leads to the type of its elements, and from there to the very table that
  // `TwoTexts` uses.
  EXPECT_EQ(fields[3].type().element->record, &TwoTexts::record);
  EXPECT_FALSE(fields[5].is_written());
  // `phase` is optional, so it may be null or absent in what is read, but without `omit_empty` it
  // is written each time.
  EXPECT_TRUE(fields[7].may_be_null() && fields[7].may_be_absent() && !fields[7].may_be_omitted());
  EXPECT_TRUE(fields[8].may_be_omitted());
}

struct Twins {
  std::string first, second;
  static const json::Record record;
};
// The first names differ, so writing has no clash; it is the shared second name that makes reading
// ambiguous.
const json::Record Twins::record{
    "Twins",
    json::field("first", &Twins::first).also("name"),
    json::field("second", &Twins::second).also("name"),
};

struct Parcel {
  std::string id;
  ScanProgress progress;
  uint64_t processed = 0;
  static const json::Record record;
};
// The flat record brings a `processed` of its own. The second one is never read, so the two clash
// only in writing.
const json::Record Parcel::record{
    "Parcel",
    json::field("id", &Parcel::id),
    json::flat(&Parcel::progress),
    json::field("processed", &Parcel::processed).never_read(),
};

// The tables above are built when the program starts, yet it runs: a clash ends the process only
// when the table is used. `EXPECT_DEATH` does that in a child process and looks for the message in
// its error output.
TEST(RecordDeathTest, TwoFieldsNeverShareAKey) {
  EXPECT_DEATH(json::from_json<Twins>("{}"), "wrong at \"Twins\": two fields are read from the same key");
  EXPECT_DEATH(json::to_json_string(Parcel()),
               "wrong at \"Parcel\": two fields are written under the same key");
}

}  // namespace
}  // namespace quorva
