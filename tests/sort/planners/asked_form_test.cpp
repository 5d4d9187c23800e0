#include "sort/planners/asked_form.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/sort/input_file.h"

namespace quorva {
namespace {

TEST(AskedForm, IsWhatCannotBeMisread) {
  const std::vector<InputFile> files = {input_file("a.txt"), input_file("b.txt"), input_file("tax 2024.pdf")};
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
      {true, R"j([{"file": "a.txt", "folder": "Home", "subfolder": "Gas"}])j"},
      {true, R"j([{"file": "a.txt", "targetFolder": "Home", "subfolder": "Gas"}])j"},
      {false, R"j([{"file": "a.txt", "year": 2024, "kind": "Bills"}])j"},
      {false,
       R"j([{"file": "a.txt", "folder": "Home"}, {"file": "a.txt", "folder": "Work", "reason": "or rather so"}])j"},
      {false,
       R"j({"first": [{"file": "a.txt", "folder": "Home"}], "last": [{"file": "b.txt", "folder": "Home"}]})j"},
      {false, R"j([{"file": "a.txt", "folder": "Home"}, {"file": "the other", "folder": "Home"}])j"},
      {false, "a.txt goes into Bills."},
      {false, R"j([{"file": "a.txt", "folder": "Gas"}])j"},
      {false, R"j([{"file": "a.txt", "folder": "Old"}])j"},
      {false, R"j({"newFolders": ["Bills"], "sortingPlan": [{"file": "a.txt", "folder": "Geen"}]})j"},
      {true, R"j({"newFolders": ["Bills"], "sortingPlan": [{"file": "a.txt", "folder": "Bill"}]})j"},
      {true, R"j([{"file": "a.txt", "folder": "Rent"}] I hope that this helps!)j"},
      {false, R"j([{"file": "a.txt", "folder": "Rent"}] On second thought: Rent -> Flat)j"},
      {false, R"j([{"file": "a.txt", "folder": "Rent"}] But tax 2024 stays.)j"},
      {false, R"j([{"file": "a.txt", "folder": "Rent"}] Correction: [{"file": "a.txt", "folder": "Flat"}])j"},
  };
  for (const auto& [is_asked, reply] : replies)
    EXPECT_EQ(has_asked_form(reply, refs, {"old papers", "Home/Gas", "Work/Gas", "Flat/Rent"}), is_asked)
        << reply;
}

}  // namespace
}  // namespace quorva
