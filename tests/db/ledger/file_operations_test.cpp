/*
 * Runs the functions for file_operations rows against a database that each test gets anew from its
 * fixture. Rows come from record(), which opens missing sessions and hands out the ids op1, op2
 * and so on, or from insert_file_operation() where a test chooses ids and fields itself. The rows
 * are then read back, often as a plain list of ids, so that one matcher checks both the choice and
 * the order. Direct SQL brings about states such as a wrong clock.
 */
#include "db/ledger/file_operations.h"

#include <gmock/gmock.h>

#include "db/ledger/whole_ledger.h"
#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::UnorderedElementsAre;

using FileOperations = LedgerTestBase;

std::vector<std::string> ids(const std::vector<FileOperation>& operations) {
  std::vector<std::string> ids;
  for (const FileOperation& operation : operations) ids.push_back(operation.id);
  return ids;
}

std::vector<std::string> ids(const std::vector<FoundOperation>& found) {
  std::vector<std::string> ids;
  for (const FoundOperation& each : found) ids.push_back(each.operation.id);
  return ids;
}

// One string fills the id, the name and both paths, so different ids also give different paths.
PendingFileOperation pending(const std::string& id) {
  return {.id = id, .file_name = id, .source_path = "/t/" + id, .target_path = "/t/x/" + id};
}

TEST_F(FileOperations, ComeInTheOrderOfTheirMovesAlsoWhenTheClockWasWrong) {
  for (const char* name : {"a", "b", "c"})
    record("s", "/t/" + std::string(name), "/t/x/" + std::string(name));
  const auto all = [&] {
    std::vector<FileOperation> operations;
    each_operation(db, [&](FileOperation operation) { operations.push_back(std::move(operation)); });
    return ids(operations);
  };
  const std::vector<FileOperation> stored = list_session_operations(db, "s");
  EXPECT_THAT(ids(stored), ElementsAre("op1", "op2", "op3"));
  EXPECT_LT(stored[0].created_at, stored[1].created_at);  // Or a file could not be followed through both.
  EXPECT_THAT(all(), ElementsAre("op1", "op2", "op3"));

  // op1 and op2 now claim to be later than op3. Sorting by created_at would put op3 first, so the
  // order has to come from something other than the clock.
  Connection(db).run("UPDATE file_operations SET created_at = '2099-01-01T00:00:00+00:00' WHERE id <> 'op3'");
  EXPECT_THAT(ids(list_session_operations(db, "s")), ElementsAre("op1", "op2", "op3"));
  EXPECT_THAT(all(), ElementsAre("op1", "op2", "op3"));
}

TEST_F(FileOperations, ASingleRowThatIsRefusedIsAnError) {
  // No session has been opened here. The row needs an existing one, and its refusal must reach the
  // caller as an exception.
  EXPECT_THROW(insert_file_operation(db, "no such session", "move", pending("a")), DatabaseError);
}

TEST_F(FileOperations, TellWhatLastCameToAPath) {
  EXPECT_FALSE(operations_into_path(db, "/t/a"));
  record("sort", "/t/in/a", "/t/a");
  record("undo", "/t/x/a", "/t/a", "undo_move");

  // Three rows now end at /t/a, and op3 is the newest. Once it is marked undone the answer falls
  // back to op2, the newest row that still stands, although that one is an undo_move.
  const std::string again = record("sort", "/t/new/a", "/t/a");
  EXPECT_EQ(operations_into_path(db, "/t/a")->source_path, "/t/new/a");
  mark_undone(again);
  EXPECT_EQ(operations_into_path(db, "/t/a")->source_path, "/t/x/a");
}

TEST_F(FileOperations, PathsAreEqualByTheRulesOfTheirSystem) {
  struct {
    const char* stored;
    const char* asked;
    bool equal;
  } const cases[] = {
      {"/t/a.txt", "/t/a.txt", true},
      {"/t/a.txt", "/t/A.txt", false},
      {"/t/100%_a", "/t/100%_a", true},
      {"/t/100%_a", "/t/100xxa", false},
      {"/t/a\\b", "/t/a/b", false},
      {R"(C:\A\f.txt)", R"(\\?\C:\A\f.txt)", true},
      {R"(\\?\UNC\srv\share\f)", R"(\\srv\share\f)", true},
      {R"(C:\A\f.txt)", "c:/a/F.TXT", true},
      {R"(C:\Ä)", R"(C:\ä)", false},
  };
  for (const auto& [stored, asked, equal] : cases) {
    SCOPED_TRACE(std::string(stored) + " and " + asked);
    // Without rows from earlier cases, a match can come from this case's own stored path alone.
    Connection(db).run("DELETE FROM file_operations");
    record("s", "/from", stored, "undo_move");
    EXPECT_EQ(operations_into_path(db, asked).has_value(), equal);
  }
}

TEST_F(FileOperations, AreFoundByPartOfANameOrPath) {
  create_in_progress_session(db, "s", "/t", "Tidy up");
  const auto add = [&](const std::string& id, const std::string& name, const std::string& target,
                       std::optional<std::string> new_name) {
    insert_file_operation(db, "s", "move",
                          {.id = id,
                           .file_name = name,
                           .source_path = "/t/" + name,
                           .target_path = target,
                           .rename_to = std::move(new_name)});
  };
  add("literal", "50%_off.pdf", "/t/x/50%_off.pdf", {});
  // Read as a LIKE pattern, 50%_off would fit this name too, so the search has to escape its
  // wildcards to find "literal" alone.
  add("similar", "50 x off.pdf", "/t/x/50 x off.pdf", {});
  add("renamed", "scan.pdf", "/t/x/Offer.pdf", "Offer.pdf");
  add("folder", "scan.pdf", "/t/OFFICE/scan.pdf", {});

  EXPECT_THAT(ids(find_file_moves_rows(db, "50%_off", 10)), ElementsAre("literal"));
  // All four rows contain "off" in a name or target path once case is ignored. The newest come
  // first, so the limit of 3 cuts off "literal".
  EXPECT_THAT(ids(find_file_moves_rows(db, "off", 3)), ElementsAre("folder", "renamed", "similar"));
  // An empty search fits every row, and a limit of -1 sets no bound.
  EXPECT_EQ(find_file_moves_rows(db, "", -1).size(), 4u);
  // This lookup wants the whole original name with its case, so a later rename to Offer.pdf
  // doesn't hide "renamed".
  EXPECT_THAT(ids(find_operations_by_file_name(db, "scan.pdf")), ElementsAre("folder", "renamed"));
  EXPECT_THAT(find_operations_by_file_name(db, "Scan.pdf"), IsEmpty());
  EXPECT_EQ(find_file_moves_rows(db, "office", 1)[0].prompt, "Tidy up");
}

TEST_F(FileOperations, ARunWhoseLastFileIsBackHasBeenUndone) {
  const std::string one = record("a", "/t/1", "/t/x/1");
  const std::string two = record("a", "/t/2", "/t/x/2");
  const std::string other = record("b", "/t/x/1", "/t/y/1");
  for (const char* run : {"a", "b"}) add_session_counts(db, run, 1, 0, {});
  const auto key = [&](const char* run, size_t i) { return list_session_operations(db, run).at(i).key(); };
  // Run a still has op2 standing after op1 is settled, so it isn't named. Run b loses its single
  // operation and is.
  EXPECT_THAT(settle_file_operations(db, {key("a", 0), key("b", 0)}), ElementsAre("b"));
  EXPECT_THAT(settle_file_operations(db, {key("a", 1)}), ElementsAre("a"));
  EXPECT_EQ(get_session_status(db, "a"), "undone");

  // One standing file is enough to turn the run from undone back to completed. This call takes
  // operation ids, not the keys used for settling, and op2 keeps its mark.
  let_file_operations_stand(db, {one});
  EXPECT_EQ(get_session_status(db, "a"), "completed");
  EXPECT_FALSE(list_session_operations(db, "a")[0].undone);
  EXPECT_TRUE(list_session_operations(db, "a")[1].undone);
}

TEST_F(FileOperations, OneThatWasTakenBackIsntTakenForTheNext) {
  record("a", "/t/1", "/t/x/1");
  const std::string two = record("a", "/t/2", "/t/x/2");
  const std::vector<FileOperation> before = list_session_operations(db, "a");
  take_back_file_operations(db, {two});
  record("a", "/t/3", "/t/x/3");
  // The new row must have inherited the number of the one taken back, or the check below would
  // prove nothing. The old key then agrees with op3 in session and number but not in id, and
  // mustn't mark it.
  ASSERT_EQ(list_session_operations(db, "a").at(1).number, before.at(1).number);
  settle_file_operations(db, {before.at(0).key(), before.at(1).key()});
  EXPECT_TRUE(list_session_operations(db, "a").at(0).undone);
  EXPECT_FALSE(list_session_operations(db, "a").at(1).undone);
}

TEST_F(FileOperations, KeepTheFingerprintsOfCopiesSetAside) {
  create_in_progress_session(db, "s", "/t", {});
  const auto set_aside = [&](const char* kind, std::optional<int64_t> size, std::optional<std::string> hash) {
    // The counter outlives the single call and so keeps the ids unique, from copy1 to copy6.
    static int count = 0;
    PendingFileOperation operation = pending("copy" + std::to_string(++count));
    operation.file_size = size;
    operation.file_hash = std::move(hash);
    insert_file_operation(db, "s", kind, operation);
  };
  set_aside("duplicate_move", 5, "h5");
  set_aside("duplicate_move", 5, "h5");
  set_aside("duplicate_move", 6, "h6");
  set_aside("duplicate_move", 0, "empty");
  set_aside("duplicate_move", 7, {});
  set_aside("move", 8, "h8");
  mark_session_undone(db, "s");
  // Equal fingerprints are reported once. Empty files, rows without a hash and ordinary moves are
  // left out, while undoing the session doesn't remove any.
  EXPECT_THAT(set_aside_duplicate_fingerprints(db), UnorderedElementsAre(Pair(5, "h5"), Pair(6, "h6")));
}

}  // namespace
}  // namespace quorva
