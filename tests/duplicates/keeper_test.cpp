/*
 * Checks which copy of a group stays and why. The rows of the first test give files with the
 * expected keeper in front; group_of turns them into a group, choose_keeper sets its index and
 * reason, and kept reads the path back. The other tests take folder names from a desktop's own
 * settings, and let the group that leads pull the one beside it to the same folder.
 */
#include "duplicates/keeper.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <string>
#include <vector>

#include "tests/sandbox.h"

namespace quorva {
namespace {

struct File {
  std::string path;
  std::optional<int64_t> created_ms = 0;
};

// Sizes are 0 throughout, so here the choice rests on names, places and times.
DuplicateGroup group_of(const std::vector<File>& files) {
  DuplicateGroup group;
  for (const auto& [path, created_ms] : files) {
    group.files.push_back({"/t/" + path, path, std::filesystem::path(path).filename(), 0, created_ms});
  }
  return group;
}

std::string kept(const DuplicateGroup& group) {
  return group.files[group.keeper_index].rel_path;
}

TEST(Keeper, IsTheCopyThatPeopleWouldMiss) {
  using Reason = KeeperReason;
  // Where the expected keeper has 9000 it is the youngest, so the rule of the row has to win over
  // age. A gap of 2,000 ms decides by age; one of 1,999 ms does not, and neither does a missing
  // time.
  const struct {
    std::vector<File> files;  // The first is the one that stays.
    Reason reason;
  } cases[] = {
      // Names
      {{{"b.pdf"}, {"a/b (1).pdf"}}, Reason::kCopyName},
      {{{"old/b.pdf", 9000}, {"Copy of b.pdf"}, {"b copy 2.pdf"}}, Reason::kCopyName},
      {{{"x/b.pdf", 9000}, {"b - Copy (3).pdf"}, {"b-DESKTOP-AB12CD.pdf"}}, Reason::kCopyName},
      {{{"x/b.pdf", 9000}, {"Kopie von b.pdf"}, {"Copie de b.pdf"}}, Reason::kCopyName},
      {{{"x/b.pdf", 9000}, {"b (conflicted copy).pdf"}, {"b的副本.pdf"}, {"b 복사본.pdf"}},
       Reason::kCopyName},
      {{{"x/合同.pdf", 9000},
        {"合同(1).pdf"},
        {"合同（2）.pdf"},
        {"合同 - 副本.pdf"},
        {"合同 - 副本 (2).pdf"}},
       Reason::kCopyName},
      {{{"x/执照副本.pdf", 9000}, {"执照副本(1).pdf"}}, Reason::kCopyName},
      {{{"copyedit notes.pdf"}, {"x/copyedit notes.pdf"}}, Reason::kPath},
      {{{"IMG.jpg"}, {"IMG 1234.jpg"}}, Reason::kPath},  // Too long for the number of a copy.
      {{{"x/IMG.jpg"}, {"IMG 2.jpg"}, {"img-AB-12.jpg"}}, Reason::kCopyName},
      {{{"a (1).pdf"}, {"x/a (2).pdf"}}, Reason::kPath},  // Both are copies.
      // Places
      {{{"Documents/b.pdf", 9000}, {"Downloads/b.pdf"}, {"Inbox/x/b.pdf"}}, Reason::kLocation},
      {{{"b.pdf"}, {"DESKTOP/b.pdf"}}, Reason::kLocation},
      {{{"Schreibtisch/b.pdf"}, {"My Backups/b.pdf"}}, Reason::kLocation},
      {{{"Projects/b.pdf"}, {"Projects/tmp_2/b.pdf"}, {"Schreibtisch/b.pdf"}}, Reason::kLocation},
      // Times
      {{{"x/b.pdf", -1000}, {"b.pdf", 1000}}, Reason::kOldest},
      {{{"b.pdf", 1999}, {"x/b.pdf", 0}}, Reason::kPath},
      {{{"b.pdf", {}}, {"x/b.pdf", 0}}, Reason::kPath},
      // Paths
      {{{"x/ééé.pdf"}, {"abcd.pdf"}}, Reason::kPath},  // Fewer characters, though more bytes.
      {{{"A/b.pdf"}, {"a2/b.pdf"}, {"c/b.pdf"}}, Reason::kPath},
      // A later rule chooses among what an earlier one left.
      {{{"x/b.pdf"}, {"Downloads/b.pdf"}, {"b (1).pdf"}}, Reason::kCopyName},
  };
  for (const auto& [files, reason] : cases) {
    for (const bool reversed : {false, true}) {
      std::vector<File> order = files;
      // Both orders must give the same keeper, so that its place in the list decides nothing.
      if (reversed) std::ranges::reverse(order);
      DuplicateGroup group = group_of(order);
      choose_keeper(group, {"downloads", "desktop", "inbox", "schreibtisch"});
      EXPECT_EQ(kept(group), files[0].path);
      EXPECT_EQ(group.keeper_reason, reason) << files[0].path;
    }
  }
}

TEST(Keeper, KnowsHowThisDesktopCallsItsFolders) {
  const Sandbox home;
  setenv("HOME", home.path().c_str(), 1);
  // Otherwise the settings would be looked for there and not in .config under HOME.
  unsetenv("XDG_CONFIG_HOME");
  home.write(".config/user-dirs.dirs",
             "XDG_DESKTOP_DIR=\"$HOME/\"\nXDG_DOWNLOAD_DIR=\"$HOME/Téléchargements\"\n");
  const std::vector<std::string> folders = passing_folders();
  EXPECT_THAT(folders, testing::IsSupersetOf({"downloads", "téléchargements"}));
  EXPECT_THAT(folders,
              testing::Not(testing::Contains("")));  // It would stand for the searched folder itself.
}

TEST(Keeper, WhatLiesSideBySideStaysTogether) {
  std::vector<DuplicateGroup> groups{
      group_of({{"x/film.mp4", 5000}, {"y/film.mp4", 0}}),  // Leads, because it is the largest.
      group_of({{"x/film.srt", 0}, {"y/film.srt", 5000}}),
      group_of({{"x/other.mp4", 0}, {"y/other.mp4", 5000}}),
  };
  // By age alone film.mp4 stays in y, and the subtitles and other.mp4 in x. Then the subtitles
  // follow film.mp4 to y, as they share its name and folders; other.mp4 has another name and stays
  // in x.
  for (DuplicateGroup& group : groups) choose_keeper(group, {});
  keep_companions_together(groups);
  EXPECT_EQ(kept(groups[0]), "y/film.mp4");
  EXPECT_EQ(kept(groups[1]), "y/film.srt");
  EXPECT_EQ(kept(groups[2]), "x/other.mp4");
}

}  // namespace
}  // namespace quorva
