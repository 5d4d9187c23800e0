/*
 * Checks what a tool answer may say: a path shrinks to space and file name, and a JSON result is
 * filtered in place. The helper sanitized puts properties where the filter finds them, under nodes
 * in a list, and reads them back from the same spot. The filter changes its argument, so the
 * helper works on a value of its own.
 */
#include "relay/tools/sanitize.h"

#include <gtest/gtest.h>

#include <vector>

namespace quorva::relay {
namespace {

using Object = json::Value::Object;

TEST(Sanitize, AFileIsNamedByItsInnermostSpace) {
  // Clients lies inside Work, so the innermost folder decides; of two spaces on one folder the
  // earlier gives the name. /w/Workshop shares just letters with /w/Work and gets no space.
  const std::vector<SpaceLite> spaces{
      {"1", "Clients", "/w/Work/Clients/"}, {"2", "Work", "/w/Work"}, {"3", "Again", "/w/Work"}};
  const char* const cases[][2] = {
      {"/w/Work/Clients/A/letter.pdf", "Clients/letter.pdf"},
      {"/w/Work/B/letter.pdf", "Work/letter.pdf"},
      {"/w/Workshop/x.txt", "x.txt"},
      {"/w/WORK/x.txt", "x.txt"},
      {R"(/w/Work/a\b.txt)", R"(Work/a\b.txt)"},
      {R"(C:\Users\Ann\x.txt)", "x.txt"},  // As another computer has stored it.
  };
  for (const auto& [path, name] : cases) EXPECT_EQ(space_relative_name(path, spaces), name);
}

json::Value sanitized(json::Value properties) {
  json::Value result = json::Value::Array{Object{{"nodes", Object{{"properties", std::move(properties)}}}}};
  sanitize_tool_value(result, {});
  return *result.at("/0/nodes/properties");
}

TEST(Sanitize, OnlyKnownPropertiesWithPlainValuesLeave) {
  EXPECT_EQ(sanitized(json::parse(R"({"amount":1.5,"status":true,"role":"boss","Role":"x","ssn":"1",
                                      "address":{"street":"x"},"email":["x"],"phone":null})")),
            json::parse(R"({"amount":1.5,"status":true,"role":"boss"})"));
  EXPECT_EQ(sanitized("a whole letter"), json::parse("{}"));
}

TEST(Sanitize, ALongTextIsCutByCharacters) {
  std::string longest;
  // An ü is two bytes, so 400 bytes pass uncut as 200 characters; what comes after the 200th gives
  // way to the ellipsis.
  for (int count = 0; count < 200; ++count) longest += "ü";
  EXPECT_EQ(sanitized(Object{{"title", longest}, {"description", longest + "x"}}),
            json::Value(Object{{"title", longest}, {"description", longest + "…"}}));
}

}  // namespace
}  // namespace quorva::relay
