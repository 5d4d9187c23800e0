#include "sort/planners/asked_form.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/sort/input_file.h"

namespace quorva {
namespace {

// Two files, a.txt and b.txt; the folder "old papers" is there.
TEST(AskedForm, IsWhatCannotBeMisread) {
  const std::vector<InputFile> files = {input_file("a.txt"), input_file("b.txt")};
  const FileRefIndex refs(files);
  const struct {
    bool is_asked;
    const char* reply;
  } replies[] = {
      {true,
       R"j({"newFolders": ["Bills"], "sortingPlan": [{"file": "a.txt", "targetFolder": "Bills", "reason": "one"}],
                 "leftInPlace": [{"file": "b.txt", "reason": "unclear"}]})j"},
      {true, R"j([{"file": "a.txt", "folder": "old papers"}, {"file": "b", "folder": "2024/Bills"}])j"},
      {true,
       R"j({"newFolders": ["Bills (2024)"], "sortingPlan": [{"file": "a.txt", "targetFolder": "Bills (2024)"}]})j"},
      {true,
       R"j({"sortingPlan": [{"file": "a.txt", "targetFolder": "(lasciare qui)"}],"leftInPlace": [{"file": "all others"}]})j"},
      {true, R"j({"sortingPlan": [{"file": "a.txt", "targetFolder": "Bills"}],"leftInPlace": ["b.txt"]})j"},
      {false, R"j({"Bills": ["a.txt", "b.txt"]})j"},
      {false, R"j({"a.txt": "Bills"})j"},
      {false, R"j([{"file": "a.txt", "folder": "Bills (3)"}])j"},
      {false, R"j([{"file": "a.txt", "folder": "nobody in the house"}])j"},
      {false, R"j([{"file": "a.txt", "folder": "Bills → Gas"}])j"},
      {false, R"j([{"file": "a.txt", "folder": "Bills/a.txt"}])j"},
      {false, R"j([{"file": "a.txt", "folder": "Home", "subfolder": "Gas"}])j"},
      {false, R"j([{"file": "a.txt", "year": 2024, "kind": "Bills"}])j"},
      {false,
       R"j([{"file": "a.txt", "folder": "Home"}, {"file": "a.txt", "folder": "Work", "reason": "or rather so"}])j"},
      {false,
       R"j({"first": [{"file": "a.txt", "folder": "Home"}], "last": [{"file": "b.txt", "folder": "Home"}]})j"},
      {false, R"j([{"file": "a.txt", "folder": "Home"}, {"file": "the other", "folder": "Home"}])j"},
      {false, "a.txt goes into Bills."},
  };
  for (const auto& [is_asked, reply] : replies)
    EXPECT_EQ(has_asked_form(reply, refs, {"old papers"}), is_asked) << reply;
}

}  // namespace
}  // namespace quorva
