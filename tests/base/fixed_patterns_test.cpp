#include "base/fixed_patterns.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(FixedPatternsTest, FindWhatTheyAreFor) {
  const struct {
    const FixedPattern& pattern;
    std::vector<const char*> found;
    std::vector<const char*> not_found;
  } cases[] = {
      {TEMPLATE_VARIABLE_RE, {"{file.name}", "{{x}}"}, {"{}", "file.name"}},
      {FACE_GROUPING_REQUEST_RE,
       {"group by the same person", "who's in each photo", "Look-alike"},
       {"my surface"}},
      {COPY_MARKER_RE,
       {"Copy of Report", "report copy 2", "report - Copy (3)", "photo (1)", "Notes-DESKTOP-AB12CD",
        "Plan (conflicted copy)", "Plan的副本", "Plan 복사본"},
       {"copyedit notes", "photo (1)\n"}},
      {TWIN_SUFFIX_RE, {" 2", " 123", "-AB-12"}, {" 1234", "-ab"}},
      {CUSTOMER_COLLECTION_FOLDER_RE,
       {"Clients", "02 - Customers", "Channel Partners and Distributors"},
       {"Client Letters"}},
      {CATCH_ALL_FOLDER_RE, {"Other", "General Files", "All"}, {"Allocations"}},
      {ORGANISATION_WORDS_RE, {"by customer", "Subdepartments"}, {"by date"}},
      {PREPARED_FOR_RE, {"Invoice for Ann Li"}, {"for Ann Li"}},
      {PATH_LIKE_RE, {R"(C:\Users\x)", "~/notes", "/Users/x/y", R"(\\server\share)"}, {"/users/x", "docs/x"}},
      {DOTTED_VERSION_RE, {"release 1.2.3", "10.0.19045"}, {"1.2"}},
  };
  for (const auto& [pattern, found, not_found] : cases) {
    for (const char* text : found) EXPECT_TRUE(pattern->matches(text)) << text;
    for (const char* text : not_found) EXPECT_FALSE(pattern->matches(text)) << text;
  }
}

TEST(FixedPatternsTest, TheBracketHoldsTheName) {
  EXPECT_EQ(TEMPLATE_VARIABLE_RE->find("to {{year}}")->groups[1], "year");
  EXPECT_EQ(PREPARED_FOR_RE->find("Proposal prepared for Harbor Logistics Ltd. Terms")->groups[1],
            "Harbor Logistics Ltd");
}

}  // namespace
}  // namespace quorva
