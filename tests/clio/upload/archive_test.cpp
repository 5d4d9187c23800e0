/*
 * Archives files of a sandbox folder and compares either the new path or the reason for a refusal.
 * A file goes into a dated folder below the source root and keeps its subfolders. Before it moves,
 * its resolved place, its kind and its content since the upload are checked, and an undo that is
 * under way holds everything up. The fixed clock decides the name of the dated folder.
 */
#include "clio/upload/archive.h"

#include <gmock/gmock.h>

#include "base/bytes.h"
#include "base/clock.h"
#include "clio/upload/audit.h"
#include "files/move/running_operations.h"
#include "tests/sandbox.h"

namespace quorva::clio {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

class ArchiveTest : public testing::Test {
 protected:
  // The new path within the sandbox, or why not.
  std::string archive_file(const std::string& name) {
    // Both outcomes become text, so one comparison covers a move and a refusal. The source root is
    // "in" for each call.
    try {
      return fs::path(archive_uploaded_file(*db, sandbox / name, sandbox / "in", {}))
          .lexically_relative(sandbox.path());
    } catch (const Error& error) {
      return error.what();
    }
  }

  // Records the hash of what the file holds now, so it has to be called before a test changes the
  // content.
  void note_upload(const std::string& name) {
    confirm_upload(db, {hex(sha256(sandbox.read(name))), sandbox / name, 57, 9001, "uuid", "US", "1", "now"});
  }

  // In UTC this is already 04:30 on 15 March, the day that the expected folder names carry.
  FixedClock clock{*parse_time("2026-03-14T23:30:00-05:00")};
  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
};

TEST_F(ArchiveTest, AFileKeepsItsFoldersAndReplacesNothing) {
  sandbox.write("in/Smith/report.pdf", "first");
  EXPECT_EQ(archive_file("in/Smith/report.pdf"), "in/Quorva Uploaded/2026-03-15/Smith/report.pdf");
  sandbox.write("in/Smith/report.pdf", "second");
  // The taken name gets its number before the extension, and the first file keeps its content.
  EXPECT_EQ(archive_file("in/Smith/report.pdf"), "in/Quorva Uploaded/2026-03-15/Smith/report (1).pdf");
  EXPECT_EQ(sandbox.read("in/Quorva Uploaded/2026-03-15/Smith/report.pdf"), "first");
}

TEST_F(ArchiveTest, NothingMovesThatIsNoFileOfTheFolder) {
  sandbox.write("in/own.pdf", "own");
  sandbox.write("in/Smith/a.pdf", "a");
  // "in2" begins with the letters of "in", so comparing paths as mere text would take it for a
  // part of the root.
  sandbox.write("in2/other.pdf", "other");
  fs::create_symlink(sandbox / "in/own.pdf", sandbox / "in/near.pdf");
  fs::create_symlink(sandbox / "in2/other.pdf", sandbox / "in/far.pdf");
  fs::create_symlink(sandbox / "in2", sandbox / "in/door");
  const char* const kOutside = "file resolves outside source root (symlink?); refusing to archive";
  const std::pair<const char*, const char*> cases[] = {
      {"in/gone.pdf", "source missing: "}, {"in/near.pdf", "file is a link"},
      {"in/Smith", "not a regular file"},  {"in/far.pdf", kOutside},
      {"in/door/other.pdf", kOutside},     {"in/../in2/other.pdf", kOutside},
  };
  // near.pdf leads to a file within the root and is refused for being a link; far.pdf is a link as
  // well but is refused for its target, so the resolved place is judged first.
  for (const auto& [name, why] : cases) EXPECT_THAT(archive_file(name), StartsWith(why)) << name;
  EXPECT_FALSE(fs::exists(sandbox / "in/Quorva Uploaded"));

  // Now the archive folder itself is a link out of the root. Nothing may be created through it,
  // not even the dated folder.
  fs::create_symlink(sandbox / "in2", sandbox / "in/Quorva Uploaded");
  EXPECT_THAT(archive_file("in/own.pdf"), StartsWith("the archive folder leads outside"));
  EXPECT_FALSE(fs::exists(sandbox / "in2/2026-03-15"));
}

TEST_F(ArchiveTest, AFileThatChangedAfterItsUploadStays) {
  const fs::path file = sandbox.write("in/a.pdf", "as it was sent");
  note_upload("in/a.pdf");
  // Planned while the content still matches the upload. The change comes between plan and move, so
  // archive has to compare once more.
  const Archiving planned = plan_archiving(*db, file, sandbox / "in", std::nullopt, {});
  sandbox.write("in/a.pdf", "and a page more");
  EXPECT_THAT([&] { archive(*db, planned, "job", {}); },
              testing::ThrowsMessage<Error>(StartsWith("file changed")));
  EXPECT_THAT(archive_file("in/a.pdf"), StartsWith("file changed after it was uploaded"));

  // Written anew with the old content, the file may go: what counts is the content, not when it
  // was written.
  sandbox.write("in/a.pdf", "as it was sent");
  EXPECT_EQ(archive_file("in/a.pdf"), "in/Quorva Uploaded/2026-03-15/a.pdf");
}

TEST_F(ArchiveTest, NothingMovesDuringAnUndo) {
  sandbox.write("in/a.pdf", "a");
  const auto undo = begin_undo_run(*db, UndoKind::kSession, "task", std::nullopt);
  EXPECT_THAT(archive_file("in/a.pdf"), HasSubstr("Nothing was changed."));
}

}  // namespace
}  // namespace quorva::clio
