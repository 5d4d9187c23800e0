// Photos and films of cameras that count alike come into a folder: raw ones, JPEGs, their edits and
// subtitles, in any order. Rules that chance wrote take them one by one, as in a watched folder, or all by
// hand. Some take edits, too, or send each kind elsewhere. No two shots get one name, edits lie beside their
// photo, what can't be told stays where it came, and all is as foretold. SEED=7 RUNS=1 repeats one.
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <ranges>
#include <set>

#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"
#include "history/undo/undo_session.h"
#include "os/file_facts.h"
#include "rules/language/folders.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/stored_rules.h"
#include "tests/documents/facts/photo.h"
#include "tests/history/folder_test_base.h"
#include "tests/rules/written.h"
#include "tests/seeds.h"

namespace quorva::rules {
namespace {

namespace fs = std::filesystem;
using Texts = std::vector<std::string>;

class Arrivals : public FolderTestBase {
 protected:
  struct File {
    int shot;
    std::string stem, extension;
  };

  Arrivals() { setenv("HOME", sandbox_.path().c_str(), 1); }

  size_t any(size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random_); }
  template <class List>
  const auto& one_of(const List& list) {
    return *std::next(list.begin(), any(list.size()));
  }

  std::map<std::string, File> files() {
    std::map<std::string, File> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
      if (entry.is_regular_file()) files.emplace(entry.path(), known_.at(file_facts(entry.path())->number));
    return files;
  }

  void write_rules() {
    for (size_t i = 0, count = 1 + any(2); i < count; ++i) {
      Rule rule = rule_of({}, {move_to(one_of(Texts{"Photos", "Photos/{file.exif.datetime.year|none}",
                                                    "By kind/{extension}", "{file.modified_year}"}))});
      const std::string kinds =
          one_of(Texts{"jpg, nef, cr2, mp4", "jpg, nef, cr2, mp4, xmp, srt", "jpg, mp4", "xmp, srt", ""});
      if (!kinds.empty()) rule.conditions.conditions.push_back({"ext", "in", kinds});
      if (any(3) == 0) rule.actions.push_back(rename_to("{file.exif.datetime.date|no date} {stem}"));
      rule.stop_on_match = any(2) == 0;
      story_ += "\n" + kinds + json::to_json_string(rule.actions) + (rule.stop_on_match ? " stops" : "");
      rules_.push_back(*create_rule(*db, rule).rule.id);
    }
  }

  void run(const Texts& paths, bool is_unattended) {
    RuleInput input{.paths = paths, .root = folder, .is_unattended = is_unattended};
    if (is_unattended) input.continued_entries = entries_;
    std::map<uint64_t, std::string> foretold;
    std::vector<Sentence> errors;
    plan_rules_in_order(*db, load_rules_in_order(*db, rules_).rules, input, {}, errors,
                        [](const auto&, const auto&, bool) {})
        .each([&](const std::string& place, const PlannedDisk::File& file) {
          foretold[file_facts(file.on_disk)->number] = place;
        });
    for (const RuleRunResult& result : run_rules_in_order(*db, rules_, input, {}).results)
      if (!result.session_id.empty() && std::ranges::count(sessions_, result.session_id) == 0)
        sessions_.push_back(entries_[result.rule_id] = result.session_id);
    for (const auto& [file, known] : files()) {
      const auto place = foretold.find(file_facts(file)->number);
      if (place != foretold.end()) EXPECT_EQ(file, place->second) << "was foretold";
    }
  }

  // Nothing comes beside what is left of another shot: then no one could tell.
  void let_all_come() {
    std::vector<File> coming;
    const auto kinds_of_all = one_of(std::vector<std::vector<Texts>>{{{"jpg", "nef"}, {"jpg", "cr2"}},
                                                                     {{"jpg", "nef"}, {"jpg"}, {"nef"}},
                                                                     {{"jpg"}},
                                                                     {{"nef"}},
                                                                     {{"mp4"}}});
    for (int shot = 0, count = 2 + static_cast<int>(any(3)); shot < count; ++shot) {
      Texts kinds = one_of(kinds_of_all);
      if (any(4) > 0) kinds.push_back(kinds.front() == "mp4" ? "srt" : "xmp");
      std::ranges::shuffle(kinds, random_);
      const std::string stem = one_of(Texts{"DSC_5", "DSC_6"});
      for (const std::string& kind : kinds) coming.push_back({shot, stem, kind});
    }
    if (any(2)) std::ranges::shuffle(coming, random_);
    const bool is_by_hand = is_by_hand_ = any(3) == 0;
    waiting_.clear();
    for (const File& file : coming) {
      const auto is_in_the_way = [&](const auto& each) {
        return fs::path(each.first).parent_path() == folder && each.second.stem == file.stem &&
               each.second.shot != file.shot;
      };
      if (std::ranges::any_of(files(), is_in_the_way)) continue;
      Exif exif = holiday_exif();
      exif.photo[Exif::kTaken] = "2024:06:1" + std::to_string(file.shot) + " 10:00:00";
      const std::string name = file.stem + "." + file.extension;
      const bool is_raw = file.extension == "nef" || file.extension == "cr2";
      put(name, file.extension == "jpg" ? exif.jpeg() : is_raw ? exif.tiff() : file.extension);
      known_[file_facts(folder / name)->number] = file;
      story_ += "\n" + name + " of " + std::to_string(file.shot) + (is_by_hand ? " by hand" : "");
      waiting_.push_back(folder / name);
      // Edits wait for their photo. Should that never come, nobody could tell whose they are.
      const auto all_now = files();
      const auto is_first = [&](const std::string& path) {
        return sidecar_of(name_of(path)) && std::ranges::none_of(all_now, [&](const auto& each) {
                 return each.second.shot == all_now.at(path).shot && each.first != path;
               });
      };
      if (any(3) == 0 || std::ranges::any_of(waiting_, is_first)) continue;
      if (is_by_hand) {
        Texts all;
        for (const auto& [path, _] : files()) all.push_back(path);
        run(all, false);
      }
      std::ranges::stable_partition(waiting_, [](const std::string& path) { return !sidecar_of(path); });
      for (const std::string& each : waiting_)
        if (!is_by_hand && file_facts(each)) run({each}, true);
      waiting_.clear();
    }
  }

  void check(bool is_undone = false) {
    const auto all = files();
    std::map<std::string, std::set<int>> shots_at;
    for (const auto& [path, file] : all) {
      story_ += "\n  " + short_path(path) + " of " + std::to_string(file.shot);
      shots_at[std::string(name_stem(path))].insert(file.shot);
    }
    for (const auto& [name, shots] : shots_at) EXPECT_EQ(shots.size(), 1) << name << " is of two shots";
    if (is_undone) return;
    for (const auto& [path, file] : all) {
      // Subtitles may be sent elsewhere, and some files have met no rule.
      if (file.extension != "xmp" || std::ranges::count(waiting_, path) > 0) continue;
      const bool is_left = fs::path(path).parent_path() == folder;
      bool has_photo = false, lies_beside = false, is_unclear = false;
      for (const auto& [other, photo] : all) {
        if (photo.extension == "xmp") continue;
        lies_beside |= photo.shot == file.shot && name_stem(other) == name_stem(path);
        if (fs::path(other).parent_path() == folder) continue;
        has_photo |= photo.shot == file.shot;
        is_unclear |= photo.shot != file.shot && photo.stem == file.stem;
      }
      EXPECT_TRUE(lies_beside || !has_photo || (is_left && is_unclear)) << path << " lies alone";
    }
  }

  void undo_all() {
    // Beside what lies alone any photo may come home: what nobody could tell, and subtitles that go by
    // themselves.
    for (const auto& [path, file] : files())
      if (fs::path(path).parent_path() == folder || (file.extension == "srt" && sessions_.size() > 1))
        fs::remove(path);
    const auto before = files();
    for (const std::string& session : sessions_ | std::views::reverse) {
      story_ += "\nundo";
      UndoContext context = undo_search_roots({}, {});
      context.pause_between_reports = {};
      try {
        undo_session(*db, session, {}, context);
      } catch (const Error& error) {  // The undo of a later run has brought all home.
        EXPECT_STREQ(error.what(), "This session has already been undone.");
      }
      check(true);
    }
    EXPECT_EQ(files().size(), before.size());
  }

  std::mt19937 random_;
  bool is_by_hand_ = false;
  std::map<uint64_t, File> known_;  // By their numbers on the disk.
  Texts waiting_, rules_, sessions_;
  std::map<std::string, std::string> entries_;  // Of History, by their rules.
  std::string story_;
};

TEST_F(Arrivals, KeepTogetherWhatBelongsTogether) {
  for (const int seed : seeds(60)) {
    random_.seed(seed);
    fs::remove_all(folder);
    fs::create_directories(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    known_.clear();
    sessions_.clear();
    entries_.clear();
    story_ = "Seed " + std::to_string(seed) + ": ";
    write_rules();
    let_all_come();
    check();
    // One by one, an undo of late edits leaves them alone at home, where nobody knows them any more.
    if (!is_by_hand_) undo_all();
    for (const std::string& id : std::exchange(rules_, {})) delete_rule(*db, id);
    ASSERT_FALSE(HasFailure()) << story_;
  }
}

}  // namespace
}  // namespace quorva::rules
