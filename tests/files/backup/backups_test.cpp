/*
 * Backs up files of a sandbox, changes or removes them, and checks what a restore brings back,
 * what it refuses and what it leaves alone. The fixture points HOME into the sandbox, so that
 * creating, listing and restoring, which are given no root, all meet below root_. Many tests call
 * back_up(), change the disk and restore the session "one"; others write manifests, archives or
 * folder ages by hand.
 */
#include "files/backup/backups.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zip.h>

#include <string>
#include <vector>

#include "db/ledger/file_operations.h"
#include "db/ledger/sort_sessions.h"
#include "db/settings.h"
#include "files/backup/backup_restore.h"
#include "files/backup/presort_backup.h"
#include "files/commands.h"
#include "files/move/running_operations.h"
#include "files/read/walk.h"
#include "json/value.h"
#include "os/file_facts.h"
#include "tests/bridge/run_command.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

std::vector<std::string> texts(const std::vector<Sentence>& sentences) {
  std::vector<std::string> texts;
  for (const Sentence& sentence : sentences) texts.push_back(sentence.text);
  return texts;
}

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using State = PresortBackup::State;

class BackupsTest : public testing::Test {
 protected:
  // HOME has to be set before the first call that looks for backups, or the tests would work in
  // the home folder of whoever runs them.
  BackupsTest() { setenv("HOME", (sandbox_ / "home").c_str(), 1); }

  // Each lies where it lay first.
  PresortBackup back_up(const std::vector<std::string>& names, std::optional<uint64_t> limit = {},
                        const quorva::Run& run = {}, const BackupProgressSink& tell = {}) {
    // The session is "one" each time, so a second call within a test extends the first backup.
    std::vector<BackupSource> sources;
    for (const std::string& name : names) sources.push_back({sandbox_ / name, sandbox_ / name});
    return create_presort_backup("one", docs_, sources, limit, run, tell);
  }

  std::string refusal(const std::function<void()>& call) {
    try {
      call();
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  }

  json::Value manifest() { return json::parse(sandbox_.read("home/.quorva/backups/one/manifest.json")); }

  // Gives paths relative to the folder, in the order of walk(). Folders are not listed, so an
  // empty one shows only with fs::exists().
  std::vector<std::string> files_below(const fs::path& folder) {
    std::vector<std::string> files;
    walk(folder, {}, [&](const WalkEntry& entry) {
      if (entry.kind == FileKind::kFile) files.push_back(entry.path.lexically_relative(folder));
      return WalkStep::kOn;
    });
    return files;
  }

  // libzip reads the contents only in zip_close(), and the last 0 of zip_source_buffer() leaves
  // their memory with the caller, so entries must live until then. Names go in as given, even
  // "../../b".
  void write_zip(const std::string& name, const std::vector<std::pair<std::string, std::string>>& entries) {
    const fs::path file = root_ / name;
    fs::create_directories(file.parent_path());
    zip_t* const archive = zip_open(file.c_str(), ZIP_CREATE, nullptr);
    for (const auto& [entry, content] : entries) {
      zip_file_add(archive, entry.c_str(), zip_source_buffer(archive, content.data(), content.size(), 0), 0);
    }
    ASSERT_EQ(zip_close(archive), 0);
  }

  Sandbox sandbox_;
  const fs::path docs_ = sandbox_ / "docs";
  const fs::path root_ = sandbox_ / "home/.quorva/backups";
};

TEST_F(BackupsTest, FilesComeBackAsTheyWere) {
  sandbox_.write("docs/a.txt", "first");
  sandbox_.write("docs/sub/b\nc.txt", "second");
  fs::permissions(sandbox_ / "docs/a.txt", fs::perms(0444));
  const auto before = file_facts(sandbox_ / "docs/a.txt");

  std::vector<uint64_t> told;
  const auto tell = [&](const BackupProgress& progress) {
    EXPECT_EQ(progress.total_files, 2u);
    EXPECT_EQ(progress.total_bytes, 11u);
    told.push_back(progress.bytes_processed);
  };
  // The limit of 11 is just the size of both files, 5 + 6 bytes, and does not shut them out.
  // docs/gone does not exist and is left out of the totals without failing the backup.
  const PresortBackup backup = back_up({"docs/a.txt", "docs/sub/b\nc.txt", "docs/gone"}, 11, {}, tell);
  EXPECT_EQ(backup.state, State::kCreated);
  EXPECT_THAT(told, ElementsAre(0, 5, 11));

  fs::remove_all(docs_);
  const BackupRestoreReport report = restore_from_backup("one");
  EXPECT_EQ(report.status_message, "Successfully restored 2 files from backup");
  EXPECT_THAT(files_below(docs_), ElementsAre("a.txt", "sub/b\nc.txt"));
  EXPECT_EQ(sandbox_.read("docs/sub/b\nc.txt"), "second");
  EXPECT_EQ(file_facts(sandbox_ / "docs/a.txt")->modified, before->modified);
  EXPECT_EQ(fs::status(sandbox_ / "docs/a.txt").permissions(), fs::perms(0444));

  EXPECT_EQ(restore_from_backup("one").status_message,
            "Successfully restored 0 files from backup, 2 already in place");
}

TEST_F(BackupsTest, AStoppedRestoreKeepsWhatIsBackAndCanGoOn) {
  sandbox_.write("docs/a.txt", "a");
  back_up({"docs/a.txt"});
  fs::remove_all(docs_);
  // A run stopped beforehand is no error: the report is merely empty, and the same backup can be
  // restored afterwards.
  const quorva::Run stopped;
  stopped.stop("stop");
  const BackupRestoreReport report = restore_from_backup("one", stopped);
  EXPECT_EQ(report.files_restored, 0u);
  EXPECT_THAT(report.errors, IsEmpty());
  EXPECT_EQ(restore_from_backup("one").files_restored, 1u);
}

TEST_F(BackupsTest, NothingIsRestoredToADriveThatIsAway) {
  sandbox_.write("docs/a.txt", "a");
  sandbox_.write("docs/stick/b.txt", "b");
  back_up({"docs/a.txt", "docs/stick/b.txt"});
  fs::remove_all(docs_);
  // The third argument tells whether a folder is on a drive that is away; here one chosen folder
  // is.
  const auto restore = [&](const fs::path& away) {
    return restore_from_backup("one", {}, [&](const fs::path& folder) { return folder == away; });
  };
  // With the backup's own folder away, the whole restore throws and creates nothing. With only
  // stick away, its file becomes an error in the report and a.txt still comes back.
  EXPECT_THAT(refusal([&] { restore(docs_); }), HasSubstr("is not connected"));
  EXPECT_FALSE(fs::exists(docs_));
  EXPECT_THAT(texts(restore(docs_ / "stick").errors), ElementsAre(HasSubstr("is not connected")));
  EXPECT_THAT(files_below(docs_), ElementsAre("a.txt"));
  EXPECT_FALSE(fs::exists(docs_ / "stick"));
}

TEST_F(BackupsTest, NothingIsReplacedByARestore) {
  sandbox_.write("docs/a.txt", "old");
  sandbox_.write("docs/b", "old");
  sandbox_.write("docs/c", "old");
  back_up({"docs/a.txt", "docs/b", "docs/c"});
  // Three cases: a.txt has new text and the first name beside it is taken too, so the copy goes on
  // to "2"; b has become a folder; c is unchanged.
  sandbox_.write("docs/a.txt", "new");
  sandbox_.write("docs/a (from backup).txt", "other");
  fs::remove(sandbox_ / "docs/b");
  sandbox_.write("docs/b/file", "in a folder");

  const BackupRestoreReport report = restore_from_backup("one");
  EXPECT_EQ(sandbox_.read("docs/a.txt"), "new");
  EXPECT_EQ(sandbox_.read("docs/a (from backup).txt"), "other");
  EXPECT_EQ(sandbox_.read("docs/a (from backup 2).txt"), "old");
  EXPECT_EQ(report.files_restored, 1u);
  EXPECT_EQ(report.files_kept_alongside, 1u);
  EXPECT_EQ(report.files_identical, 1u);
  EXPECT_THAT(texts(report.errors), ElementsAre("Failed to write " + (sandbox_ / "docs/b").native() +
                                                ": a folder occupies the file's original location"));

  // Pressed again, it finds what lies there.
  const BackupRestoreReport again = restore_from_backup("one");
  // The two are c and "a (from backup 2).txt". If the names beside a.txt were not looked at, each
  // press would add one more copy.
  EXPECT_EQ(again.files_restored, 0u);
  EXPECT_EQ(again.files_identical, 2u);
}

TEST_F(BackupsTest, ADamagedCopyIsNotTakenForTheFile) {
  sandbox_.write("docs/a", "text");
  back_up({"docs/a"});
  fs::remove(sandbox_ / "docs/a");
  fs::resize_file(root_ / "one/files/a", 0);  // As after a loss of power.
  // The copy has 0 of its 4 bytes. Restoring it would leave an empty file under the old name, so
  // it is reported and nothing is written.
  EXPECT_THAT(texts(restore_from_backup("one").errors),
              ElementsAre("Failed to read a from backup: the copy is damaged"));
  EXPECT_FALSE(fs::exists(sandbox_ / "docs/a"));
}

TEST_F(BackupsTest, ABackupGrowsWithItsRun) {
  const auto database = Database::open(sandbox_ / "db", std::nullopt);
  create_in_progress_session(*database, "one", docs_.native(), std::nullopt);
  sandbox_.write("docs/a", "a");
  sandbox_.write("docs/b", "b");
  EXPECT_TRUE(backup_with_history(*database, "one", docs_, {docs_ / "a"}, {}).is_new);

  // The sort moves both, one of them twice.
  const auto move = [&](const char* id, const char* from, const char* to) {
    fs::create_directories((docs_ / to).parent_path());
    fs::rename(docs_ / from, docs_ / to);
    insert_file_operation(*database, "one", "move", {id, from, docs_ / from, docs_ / to, {}, {}, {}});
  };
  move("1", "a", "x/a");
  move("2", "b", "x/b");
  move("3", "x/b", "y/b");
  sandbox_.write("docs/c", "c");
  // b is in neither list of files, yet comes back below: it is found through the recorded moves b,
  // x/b, y/b and kept under its first place. x/a is known as a, so no x/a appears after the
  // restore.
  EXPECT_FALSE(backup_with_history(*database, "one", docs_, {docs_ / "c", docs_ / "x/a"}, {}).is_new);

  fs::remove_all(docs_);
  restore_from_backup("one");
  EXPECT_THAT(files_below(docs_), ElementsAre("a", "b", "c"));
}

TEST_F(BackupsTest, FilesFromElsewhereKeepApart) {
  sandbox_.write("x/a.txt", "1");
  sandbox_.write("y/a.txt", "2");
  sandbox_.write("z/sub", "3");
  sandbox_.write("docs/sub/d", "4");  // Where this one needs a folder, that one has a file.
  // The first three lie outside docs_ and are stored by their bare names, so a.txt comes twice and
  // sub collides with the folder of sub/d. Only the stored name gets a number; path keeps the old
  // one.
  back_up({"x/a.txt", "y/a.txt", "z/sub", "docs/sub/d"});
  std::vector<std::string> kept;
  for (const std::string& file : files_below(root_ / "one/files")) {
    kept.push_back(sandbox_.read("home/.quorva/backups/one/files/" + file));
  }
  EXPECT_THAT(kept, UnorderedElementsAre("1", "2", "3", "4"));
  EXPECT_EQ(*manifest().at("/files/1/stored"), json::Value("a (2).txt"));
  EXPECT_EQ(*manifest().at("/files/1/path"), json::Value("a.txt"));
}

TEST_F(BackupsTest, WhatCannotBeBackedUp) {
  EXPECT_EQ(back_up({"docs/missing"}).state, State::kNothingBackedUp);
  EXPECT_FALSE(fs::exists(root_ / "one"));
  sandbox_.write("docs/a", "12345");
  const PresortBackup large = back_up({"docs/a"}, 4);
  EXPECT_EQ(large.state, State::kSkippedTooLarge);
  EXPECT_EQ(large.total_bytes, 5u);
  EXPECT_FALSE(fs::exists(root_ / "one"));
  EXPECT_EQ(refusal([&] { create_presort_backup("../one", docs_, {}, {}); }), "Invalid backup session id");

  // Each text is right in one more point than the one before, and still lacks something. The
  // manifest must be the only file after each refusal: no copy may stay that it does not list.
  const std::pair<std::string, const char*> manifests[] = {
      {"{", "Cannot extend unreadable backup manifest"},
      {"{}", "Cannot extend backup with no original folder"},
      {R"({"folder_path":"/elsewhere","files":[]})", "Cannot extend a backup for a different folder"},
      {R"({"folder_path":")" + docs_.native() + R"("})", "Cannot extend backup with an unreadable file list"},
  };
  for (const auto& [text, reason] : manifests) {
    sandbox_.write("home/.quorva/backups/one/manifest.json", text);
    EXPECT_THAT(refusal([&] { back_up({"docs/a"}); }), HasSubstr(reason));
    EXPECT_THAT(files_below(root_ / "one"), ElementsAre("manifest.json"));
  }
}

TEST_F(BackupsTest, AStopLeavesWhatWasThereBefore) {
  sandbox_.write("docs/a", "a");
  sandbox_.write("docs/b", "b");
  sandbox_.write("docs/c", "c");
  const auto stopped_midway = [&](const std::vector<std::string>& names) {
    quorva::Run run;
    return back_up(names, {}, run, [&](const BackupProgress& progress) {
      if (progress.files_processed == 1) run.stop("enough");
    });
  };
  EXPECT_EQ(stopped_midway({"docs/a", "docs/b"}).state, State::kNothingBackedUp);
  EXPECT_FALSE(fs::exists(root_ / "one"));

  back_up({"docs/a"});
  // The backup of a was there before, so only what this run added goes away again. The state stays
  // kCreated although neither b nor c is kept.
  EXPECT_EQ(stopped_midway({"docs/b", "docs/c"}).state, State::kCreated);
  EXPECT_THAT(files_below(root_ / "one"), ElementsAre("files/a", "manifest.json"));
}

TEST_F(BackupsTest, ManyFilesAreCopiedSideBySide) {
  std::vector<std::string> names;
  for (int i = 0; i < 300; ++i) {
    names.push_back("docs/" + std::to_string(i % 7) + "/" + std::to_string(i));
    sandbox_.write(names.back(), names.back());
  }
  const quorva::Run stopped;
  EXPECT_EQ(back_up(names, {}, stopped,
                    [&](const BackupProgress& now) {
                      // The stop comes with half the files done, and none of these 150 may stay in
                      // root_.
                      if (now.files_processed == 150) stopped.stop("user");
                    })
                .state,
            State::kNothingBackedUp);
  EXPECT_THAT(files_below(root_), ElementsAre());

  BackupProgress last;
  back_up(names, {}, {}, [&](const BackupProgress& now) {
    // However the copies interleave, the count must not go back. last is written without a lock,
    // so these calls have to come one at a time.
    EXPECT_LE(last.files_processed, now.files_processed);
    last = now;
  });
  EXPECT_EQ(last.files_processed, 300);
  EXPECT_EQ(last.bytes_processed, last.total_bytes);
  fs::remove_all(docs_);
  EXPECT_EQ(restore_from_backup("one").files_restored, 300);
  for (const std::string& name : names) EXPECT_EQ(sandbox_.read(name), name);
}

TEST_F(BackupsTest, RoomForBackups) {
  const auto database = Database::open(sandbox_ / "db", std::nullopt);
  constexpr uint64_t kMega = 1 << 20;
  EXPECT_EQ(backup_size_limit(*database), 1024 * kMega);
  // Spaces around the number and a plus sign are accepted, and 0 means no limit. What is not a
  // whole number from 0 up falls back to 1024 MB.
  const std::pair<const char*, std::optional<uint64_t>> limits[] = {{" +20 ", 20 * kMega},
                                                                    {"0", std::nullopt},
                                                                    {"-1", 1024 * kMega},
                                                                    {"2.5", 1024 * kMega},
                                                                    {"", 1024 * kMega}};
  for (const auto& [setting, limit] : limits) {
    write_setting(*database, "backup_size_limit_mb", setting);
    EXPECT_EQ(backup_size_limit(*database), limit) << setting;
  }

  constexpr uint64_t kGiga = 1024 * kMega;
  // 60 GiB is too slow even with plenty of room. For 10 GiB, 11 free are too few and 12 are
  // enough, so some room is wanted beyond the size itself. std::nullopt as a verdict means no
  // objection.
  EXPECT_EQ(backup_preflight_verdict(60 * kGiga, 900 * kGiga), "too_slow");
  EXPECT_EQ(backup_preflight_verdict(10 * kGiga, std::nullopt), "unknown_space");
  EXPECT_EQ(backup_preflight_verdict(10 * kGiga, 11 * kGiga), "no_space");
  EXPECT_EQ(backup_preflight_verdict(10 * kGiga, 12 * kGiga), std::nullopt);
  EXPECT_GT(backup_free_space(), 0u);
}

TEST_F(BackupsTest, TheTenNewestOfEachKindStay) {
  // The age is the folder's own time. It has to be set after the manifest is written, since a new
  // file in a folder renews that time.
  const auto add = [&](const std::string& name, int age) {
    sandbox_.write("home/.quorva/backups/" + name + "/manifest.json", "{}");
    fs::last_write_time(root_ / name, fs::file_time_type::clock::now() - std::chrono::hours(age));
  };
  for (int i = 0; i < 12; ++i) {
    add("sort" + std::to_string(i), i);
    add("rule_" + std::to_string(i), i);
    add("automations/" + std::to_string(i), i);
    add("auto_" + std::to_string(i), i);
  }
  // sort11 is the oldest of its kind but named as the one to keep: sort0 to sort9 and sort11 stay,
  // sort10 goes. The other three kinds lose 10 and 11. Each kind is counted apart; otherwise 48
  // backups would share ten places.
  prune_backup_root(root_, root_ / "sort11");
  for (int i = 0; i < 12; ++i) {
    EXPECT_EQ(fs::exists(root_ / ("sort" + std::to_string(i))), i < 10 || i == 11) << i;
    EXPECT_EQ(fs::exists(root_ / ("rule_" + std::to_string(i))), i < 10) << i;
    EXPECT_EQ(fs::exists(root_ / ("auto_" + std::to_string(i))), i < 10) << i;
    EXPECT_EQ(fs::exists(root_ / "automations" / std::to_string(i)), i < 10) << i;
  }
}

TEST_F(BackupsTest, TheOldestIsNotPushedOutWhileItIsBeingRestored) {
  sandbox_.write("docs/a.txt", "a");
  back_up({"docs/a.txt"});
  fs::last_write_time(root_ / "one", fs::file_time_type::clock::now() - std::chrono::hours(1));
  for (int i = 0; i < 10; ++i) {
    sandbox_.write("home/.quorva/backups/newer" + std::to_string(i) + "/manifest.json", "{}");
  }
  // With ten newer ones, this backup is the eleventh and would have to go. The prune runs after
  // the restore has returned, so the protection has to outlast that call.
  restore_from_backup("one");
  prune_backup_root(root_);
  EXPECT_TRUE(fs::exists(root_ / "one"));
}

TEST_F(BackupsTest, ArchivesAreListedAndRestored) {
  const std::string folder = R"({"folder_path":")" + docs_.native() + R"(","timestamp":)";
  // "sub/" is a folder entry. "../../b" loses its steps up and lands as b inside docs_; of ".." no
  // name is left, so it is skipped with an error.
  write_zip("automations/rule.zip", {{"manifest.json", folder + R"("2026-01-02","file_count":2})"},
                                     {"sub/", ""},
                                     {"sub/a.txt", "from the archive"},
                                     {"../../b", "no way out"},
                                     {"..", "nowhere"}});
  sandbox_.write("home/.quorva/backups/one/manifest.json", folder + R"("2026-01-03","total_size_bytes":7})");
  sandbox_.write("home/.quorva/backups/broken.zip", "no archive");
  sandbox_.write("home/.quorva/backups/half/files/a", "");
  sandbox_.write("home/.quorva/backups/other.ZIP", "");

  const BackupList list = list_backups();
  // Newest first. half has no manifest and other.ZIP has its ending in capitals, so neither is
  // listed; broken.zip is, although it cannot be restored.
  ASSERT_EQ(list.backups.size(), 3u);
  EXPECT_EQ(list.backups[0].session_id, "broken");  // Of today.
  EXPECT_EQ(list.backups[0].folder_path, "unknown");
  EXPECT_EQ(list.backups[1].session_id, "one");
  EXPECT_EQ(list.backups[1].zip_size_bytes, 7u);
  EXPECT_EQ(list.backups[2].kind, "automation");
  EXPECT_EQ(list.backups[2].file_count, 2u);

  const BackupRestoreReport report = restore_from_backup("rule");
  EXPECT_THAT(files_below(docs_), ElementsAre("b", "sub/a.txt"));
  EXPECT_EQ(sandbox_.read("docs/sub/a.txt"), "from the archive");
  EXPECT_THAT(texts(report.errors), ElementsAre("Skipped zip entry with unsafe name: .."));
  EXPECT_EQ(restore_from_backup("rule").files_identical, 2u);
  EXPECT_THAT(refusal([&] { restore_from_backup("broken"); }), HasSubstr("Failed to read backup zip: "));
}

TEST_F(BackupsTest, ARestoreStaysInItsFolder) {
  fs::create_directories(docs_);
  fs::create_directories(sandbox_ / "elsewhere");
  fs::create_directory_symlink(sandbox_ / "elsewhere", docs_ / "link");
  const auto restore = [&](const std::string& folder, const std::string& file) {
    sandbox_.write("home/.quorva/backups/one/files/a", "text");
    sandbox_.write("home/.quorva/backups/one/manifest.json",
                   R"({"folder_path":")" + folder + R"(","files":[)" + file + "]}");
    const auto errors = restore_from_backup("one").errors;
    return errors.empty() ? "" : errors.front().text;
  };
  // The name looks harmless, but link leads out of docs_. A check of the text alone would let this
  // write into elsewhere.
  EXPECT_EQ(restore(docs_, R"({"path":"link/a","stored":"a"})"),
            "Skipped backup entry escaping backup root: link/a");
  EXPECT_EQ(restore(docs_, R"({"path":"../.."})"), "Skipped backup entry with unsafe name: ../..");
  // An absolute path is taken as one below the folder, and the stored name "../a" still leads to
  // files/a, so this entry is restored without an error.
  EXPECT_EQ(restore(docs_, R"({"path":"/new/folder/a","stored":"../a"})"), "");
  EXPECT_THAT(files_below(sandbox_ / "elsewhere"), ElementsAre());
  EXPECT_THAT(files_below(docs_), ElementsAre("new/folder/a"));
  EXPECT_EQ(refusal([&] { restore("/etc", ""); }),
            "Refusing to restore into /etc: a protected system folder");
}

TEST_F(BackupsTest, PagesRestoreUnlessAnUndoRuns) {
  const auto database = Database::open(sandbox_ / "db", std::nullopt);
  NoEvents events;
  CommandTable table(events);
  table.manage(*database);
  add_file_commands(table);
  table.open();
  EXPECT_EQ(run_command(table, "list_backups"), R"({"backups":[]})");
  const auto restore = [&](const std::string& id) {
    return run_command(table, "restore_from_backup", R"({"sessionId":")" + id + R"("})");
  };
  // These end in nothing or in "..", so no name is left. "../one" has one, passes as an id and is
  // merely not found.
  for (const char* id : {"", "..", "a/.."}) {
    EXPECT_EQ(restore(id), R"(refused: "Invalid backup session id")") << id;
  }
  EXPECT_EQ(restore("../one"), R"(refused: "Backup not found for session ../one")");
  const auto undo = begin_undo_run(*database, UndoKind::kSession, "", std::nullopt);
  // This sandbox holds no backup "one", so the check for a running undo has to come before the
  // search; otherwise the answer would be "Backup not found".
  EXPECT_THAT(restore("one"), HasSubstr("An undo is still putting files back."));
}

}  // namespace
}  // namespace quorva
