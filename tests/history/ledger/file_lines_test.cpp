/*
 * Checks how recorded moves are joined into the way that each file has taken through sorts, moved
 * folders and undos. A case is a short table of rows, the oldest first. read() turns it into
 * FileLines, and told() sums up one row as text, which is compared with the expected one.
 * follow_marks() is called once all rows are added and before anything is asked.
 */
#include "history/ledger/file_lines.h"

#include <gmock/gmock.h>

namespace quorva {
namespace {

using By = FileLines::By;

struct Row {
  const char* from;
  const char* to;
  By by = By::kRun;
  bool is_folder = false;
  bool undone = false;
  // The size is the same for all rows and so is the hash, unless a case sets it. The case with two
  // mixed-up names does, because there only the hashes tell which file went where.
  const char* hash = "h";
};

// Each row has its number for an id: "1" is the first one.
FileLines read(const std::vector<Row>& rows) {
  FileLines lines;
  for (size_t i = 0; i < rows.size(); ++i) {
    const Row& row = rows[i];
    lines.add({.id = std::to_string(i + 1),
               .session = "run " + std::to_string(i + 1),
               .by = row.by,
               .from = row.from,
               .to = row.to,
               .is_folder = row.is_folder,
               .undone = row.undone,
               .size = 1,
               .hash = row.hash});
  }
  lines.follow_marks();
  return lines;
}

// "now, home, later ones" of a row: "/y/a, /a, 2 3"
std::string told(const FileLines& lines, const char* id) {
  const int step = lines.find(id).value();
  // now() has no value when the file is lost, for example after another file has replaced it.
  std::string told = lines.now(lines.at(step).item).value_or("lost") + ", " + lines.home(step) + ",";
  for (const int later : lines.later(step)) told += " " + lines.at(later).id;
  return told;
}

TEST(FileLines, TellWhereAFileIsWhereItBelongsAndWhatAnUndoSettles) {
  constexpr bool kFolder = true, kUndone = true;
  const struct {
    const char* what;
    std::vector<Row> rows;
    const char* id;
    // For "its folder has moved" the file stays at /x/a, but its home follows the folder from /P
    // to /Q/P and becomes /Q/P/a. No later row moves the file, so the text ends with the comma.
    std::string told;
  } cases[] = {
      {"sorted three times", {{"/a", "/x/a"}, {"/x/a", "/y/a"}, {"/y/a", "/z/a"}}, "1", "/z/a, /a, 2 3"},
      {"the middle one", {{"/a", "/x/a"}, {"/x/a", "/y/a"}, {"/y/a", "/z/a"}}, "2", "/z/a, /x/a, 3"},
      {"its folder has moved", {{"/P/a", "/x/a"}, {"/P", "/Q/P", By::kRun, kFolder}}, "1", "/x/a, /Q/P/a,"},
      {"its folder has moved and come back",
       {{"/P/a", "/x/a"}, {"/P", "/Q", By::kRun, kFolder, kUndone}, {"/Q", "/P", By::kUndo, kFolder}},
       "1",
       "/x/a, /P/a,"},
      {"taken along by a folder", {{"/a", "/P/a"}, {"/P", "/Q", By::kRun, kFolder}}, "1", "/Q/a, /a,"},
      {"sorted out of a moved folder that went back",
       {{"/P", "/Q/P", By::kRun, kFolder, kUndone}, {"/Q/P/a", "/x/a"}, {"/Q/P", "/P", By::kUndo, kFolder}},
       "2",
       "/x/a, /P/a,"},
      {"another folder has the old name",
       {{"/P/a", "/x/a"}, {"/P", "/Q", By::kRun, kFolder}, {"/b", "/P/b"}, {"/P", "/R", By::kRun, kFolder}},
       "1",
       "/x/a, /Q/a,"},
      {"put back, then sorted anew",
       {{"/a", "/x/a", By::kRun, false, kUndone}, {"/x/a", "/a", By::kUndo}, {"/a", "/y/a"}},
       "3",
       "/y/a, /a,"},
      {"replaced by another file", {{"/a", "/x/a"}, {"/b", "/x/a"}}, "1", "lost, /a,"},
      {"taken back by hand, so its row stands again",
       {{"/a", "/x/a"}, {"/x/a", "/a", By::kUndo}},
       "1",
       "/x/a, /a,"},
      {"two names changed places", {{"/a", "/t"}, {"/b", "/a"}, {"/t", "/b"}}, "1", "/b, /a, 3"},
      {"a person had mixed up two names, and each went home",
       {{"/a", "/x/a", By::kRun, false, kUndone, "a"},
        {"/b", "/x/b", By::kRun, false, kUndone, "b"},
        {"/x/a", "/b", By::kUndo, false, false, "b"},
        {"/x/b", "/a", By::kUndo, false, false, "a"}},
       "1",
       "/a, /a,"},
      {"a path of another system", {{R"(C:\a)", R"(D:\x\a)"}}, "1", R"(D:\x\a, C:\a,)"},
  };
  for (const auto& [what, rows, id, expected] : cases) EXPECT_EQ(told(read(rows), id), expected) << what;
}

TEST(FileLines, KnowWhatAnUndoHasSettledWhenItsMarksAreMissing) {
  const FileLines lines =
      read({{"/a", "/x/a"}, {"/x/a", "/y/a"}, {"/y/a", "/z/a"}, {"/z/a", "/x/a", By::kUndo}});
  // Steps count from 0, so the undo is step 3. It brings the file from /z/a back to /x/a, which
  // settles steps 2 and 1, the newest first. Step 0 stands, since /x/a is where it had put the
  // file.
  EXPECT_THAT(lines.settled_by(3), testing::ElementsAre(2, 1));
}

}  // namespace
}  // namespace quorva
