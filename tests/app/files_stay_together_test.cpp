// Photos with their edits and maps with their tables, among others of the same names, while everything that
// moves or renames files does so at random: what belongs to a file lies beside it under its name, and beside
// no other's. Then all is undone. SEED=7 RUNS=1 repeats one.
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <set>

#include "duplicates/move.h"
#include "duplicates/scan.h"
#include "files/move/companions.h"
#include "files/paths/file_names.h"
#include "os/file_facts.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/stored_rules.h"
#include "sort/apply/apply_moves.h"
#include "sort/apply/apply_renames.h"
#include "sort/apply/apply_sort.h"
#include "sort/apply/final_names.h"
#include "tests/history/undo_test_base.h"
#include "tests/rules/written.h"
#include "tests/seeds.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using Texts = std::vector<std::string>;

// The files that a round starts with are recognized by their number on the disk, which stays the
// same however often a file is moved or renamed. That is how check() can compare where a file lies
// now with the group and the name it was made with. One fixture lives through all rounds, so
// play() and the test have to reset what the previous round left.
class FilesStayTogether : public UndoTestBase {
 protected:
  // One that was there at the beginning, known by its number on the disk.
  struct Known {
    // Two groups may share a stem in different folders, so this number and not the name tells them
    // apart.
    int group;
    // As it was made, not as it is now. Together with the group it is the key by which check()
    // finds an owner.
    std::string name;
    std::string owner;  // Whose name it has to follow. Empty for files of their own.
  };

  // From 0 to count - 1, so any(4) == 0 is true one time in four. A count of 0 would wrap round to
  // the largest size_t, so lists must not be empty.
  size_t any(size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random_); }
  template <class List>
  const auto& one_of(const List& list) {
    // The reference points into the list. When the list is a temporary one, the caller has to copy
    // the element within the same statement.
    return *std::next(list.begin(), any(list.size()));
  }
  std::string any_folder() { return one_of(Texts{"", "A", "B", "A/B", "Photos"}); }

  static bool is_set_aside(const std::string& file) { return file.find("/_Duplicates/") != file.npos; }
  Texts files() {
    Texts files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
      if (entry.is_regular_file()) files.push_back(entry.path());
    // A directory is listed in no certain order. Unsorted, the same seed could pick other files,
    // and play() could not compare two listings.
    std::ranges::sort(files);
    return files;
  }
  Texts some_files() {
    Texts some;
    // Two files in three, each drawn for itself: a companion may be asked for with its owner,
    // without it, or not at all.
    for (const std::string& file : files())
      if (any(3) > 0 && !is_set_aside(file)) some.push_back(file);
    // So that a companion can stand before its owner in a request.
    std::ranges::shuffle(some, random_);
    return some;
  }

  void make_files() {
    // First the ending of the owner, then those of its companions. The .jpg beside a .cr2 is the
    // exception: it gets no owner below and may go its own way, while the .xmp has to stay with
    // the .cr2.
    const std::vector<std::pair<std::string, Texts>> kinds{{".jpg", {".xmp"}},
                                                           {".jpg", {".jpg.xmp"}},
                                                           {".jpg", {".xmp", ".jpg.xmp"}},
                                                           {".cr2", {".jpg", ".xmp"}},
                                                           {".shp", {".dbf", ".prj", ".shx"}},
                                                           {".jpg", {}},
                                                           {".txt", {}},
                                                           {".heic", {".aae"}},
                                                           {".tif", {".tfw", ".tif.aux.xml"}}};
    std::set<std::string> taken;
    for (int group = 0, groups = 2 + any(8); group < groups; ++group) {
      const std::string stem = one_of(Texts{"IMG_5", "IMG_6", "IMG_5 (1)", "2024.05 sea"});
      const std::string place = any_folder();
      // A stem occurs once in a folder, or the second group would write over the first. The group
      // is then dropped, so there can be fewer groups than drawn, though the first is always made.
      if (!taken.insert(place + "/" + stem).second) continue;
      const auto& [kind, companions] = one_of(kinds);
      // One group in four has the content that makes it a copy of others, for set_copies_aside()
      // to find.
      const std::string content = any(4) == 0 ? "same" : std::to_string(group);
      add(place, stem + kind, group, "", content);
      for (const std::string& ending : companions)
        add(place, stem + ending, group, ending == ".jpg" ? "" : stem + kind, any(2) ? "same" : content);
    }
  }
  void add(const std::string& place, const std::string& name, int group, const std::string& owner,
           const std::string& content) {
    const std::string file = (fs::path(place) / name).native();
    // The ending is part of the content, so a photo is no copy of its own .xmp.
    put(file, content + name_extension(name).data());
    known_[file_facts(folder / file)->number] = {group, name, owner};
    story_ += file + ", ";
  }

  // Beside the file that it belongs to, named after it, and after no other. That one may come home, though.
  void check(const std::string& step, bool is_undo = false) {
    story_ += "\n" + step + "\n  ";
    // Where each file lies now, by group and first name. It has to be complete before the loop
    // below, which looks up owners in it.
    std::map<std::pair<int, std::string>, fs::path> places;
    for (const std::string& file : files()) {
      story_ += short_path(file) + ", ";
      // Throws for a number that was never added, so a file that was copied instead of moved does
      // not pass.
      const Known& known = known_.at(file_facts(file)->number);
      places[{known.group, known.name}] = file;
    }
    for (const auto& [who, place] : places) {
      const Known& known = known_.at(file_facts(place)->number);
      if (known.owner.empty()) continue;
      const fs::path& owner = places.at({known.group, known.owner});
      // What follows the owner's stem is kept through every renaming. "IMG_5.jpg.xmp" of
      // "IMG_5.jpg" leaves ".jpg.xmp", so once the photo is "sea.jpg" it must be "sea.jpg.xmp".
      const std::string ending = known.name.substr(name_stem(known.owner).size());
      EXPECT_EQ(place, owner.parent_path() / (std::string(name_stem(owner.filename().native())) + ending));
      for (const auto& [other, there] : places) {
        // While things are being undone, another group's file may return to its old place beside
        // this one, so only the place beside the owner is checked.
        if (is_undo) break;
        if (other.first == who.first || there.parent_path() != place.parent_path()) continue;
        const bool is_map = known.owner.ends_with(".shp");
        // A .dbf can belong to a map only and an .xmp only to something else, so "sea.shp" and
        // "sea.jpg" of two groups may share a folder. Texts own nothing.
        const bool may_own = known_.at(file_facts(there)->number).owner.empty() &&
                             there.extension() != ".txt" && (there.extension() == ".shp") == is_map;
        EXPECT_FALSE(may_own && there.stem() == owner.stem()) << place << " seems to belong to " << there;
      }
    }
  }

  std::string sort_some() {
    SortRequest request{.plan = {}, .folder = folder, .prompt = {}, .session_id = {}};
    for (const std::string& file : some_files()) {
      SortingPlan& row = request.plan.emplace_back();
      row.file = fs::path(file).filename();
      row.source_path = file;
      row.target_folder = one_of(Texts{"A", "Photos", "New/Deep"});
      // The same new name for one row in five, so that rows compete for it and final_names() has
      // to settle who gets which.
      if (any(5) == 0) row.rename = "IMG_6" + fs::path(file).extension().native();
    }
    std::map<std::string, std::string> foretold;
    for (const FinalName& name : final_names(request.plan, folder, {})) foretold[name.file] = name.name;
    std::map<uint64_t, std::string> names;
    // Numbers are read before the run, since afterwards the source paths may lead nowhere. A row
    // that final_names() does not mention is expected to keep its name.
    for (const SortingPlan& row : request.plan) {
      const auto name = foretold.find(*row.source_path);
      names[file_facts(*row.source_path)->number] = name == foretold.end() ? row.file : name->second;
    }
    const auto session = run_apply_sort(*db, request, {}).session_id;
    for (const std::string& file : files()) {
      const auto name = names.find(file_facts(file)->number);
      if (name != names.end()) EXPECT_EQ(fs::path(file).filename(), name->second) << "was foretold";
    }
    return session.value_or("");
  }

  std::string move_some() {
    std::vector<MoveRequest> moves;
    std::vector<MeantMove> meant;
    for (const std::string& file : some_files()) {
      moves.push_back({file, one_of(Texts{"A", "Photos", "New"}), any(4) > 0});
      meant.push_back({file, folder / moves.back().target_folder / fs::path(file).filename()});
    }
    // Starts with all files and loses those that are to move, by request or as companions. What is
    // left must still be at its path with its number, so a different file in its place does not
    // pass either.
    std::map<uint64_t, std::string> staying;
    for (const std::string& file : files()) staying[file_facts(file)->number] = file;
    for (const MeantMove& move : meant) staying.erase(file_facts(move.from)->number);
    for (const Companion& companion : find_companions(meant))
      staying.erase(file_facts(companion.path)->number);
    const auto session = run_apply_moves(*db, {}, folder, moves, {}, {}).session_id;
    for (const auto& [number, file] : staying)
      EXPECT_TRUE(file_facts(file) && file_facts(file)->number == number) << file << " was to stay";
    return session.value_or("");
  }

  std::string rename_some() {
    std::vector<RenameRequest> renames;
    for (const std::string& file : some_files())
      renames.push_back({file, one_of(Texts{"IMG_5", "IMG_6", "IMG_7", "sea", "sky"})});
    return run_apply_renames(*db, {}, folder, renames, {}, {}).session_id.value_or("");
  }

  std::string run_rules() {
    using namespace rules;
    Texts ids;
    for (size_t i = 0, count = 1 + any(3); i < count; ++i) {
      std::vector<Action> actions;
      if (any(3) > 0) actions.push_back(move_to(one_of(Texts{"Photos", "A", "By kind/{extension}"})));
      // A rule always gets at least one action: the renaming is added when no move was drawn.
      if (any(3) == 0 || actions.empty()) actions.push_back(rename_to("my {stem}"));
      std::vector<Condition> conditions;
      if (any(4) > 0)
        conditions.push_back({"ext", "is", one_of(Texts{"jpg", "xmp", "cr2", "shp", "dbf", "tif"})});
      const Rule rule = rule_of(conditions, actions);
      story_ += "\n" + json::to_json_string(rule.conditions) + json::to_json_string(rule.actions);
      ids.push_back(*create_rule(*db, rule).rule.id);
    }
    RuleInput input{files(), folder};
    std::erase_if(input.paths, is_set_aside);
    std::map<uint64_t, std::string> foretold;
    std::vector<Sentence> errors;
    // The plan works on a copy, so the run further down starts from the input as it was gathered.
    RuleInput planned = input;
    plan_rules_in_order(*db, load_rules_in_order(*db, ids).rules, planned, {}, errors,
                        [&](const Rule&, const RulePlan& plan, bool) {
                          for (const PlannedFile& file : plan.files)
                            if (file.path != file.target)
                              story_ += "\n  " + short_path(file.path) + " > " + short_path(file.target);
                        })
        .each([&](const std::string& place, const PlannedDisk::File& file) {
          // Nothing has moved yet, so on_disk still leads to the file, and its number ties the
          // foretold place to what the run makes of it.
          foretold[file_facts(file.on_disk)->number] = place;
        });
    std::string session;
    for (const RuleRunResult& result : run_rules_in_order(*db, ids, input, {}).results)
      if (!result.session_id.empty()) session = result.session_id;
    for (const std::string& file : files()) {
      const auto place = foretold.find(file_facts(file)->number);
      if (place != foretold.end()) EXPECT_EQ(file, place->second) << "was foretold";
    }
    // play() empties the history but not the rules, so they are removed here.
    for (const std::string& id : ids) delete_rule(*db, id);
    return session;
  }

  std::string set_copies_aside() {
    const DuplicateScanResult found = scan_duplicate_files(folder, 10, {});
    std::vector<DuplicateSelection> selections;
    for (const DuplicateGroup& group : found.groups)
      selections.push_back({group.id, any(2) ? group.keeper_index : any(group.files.size()), {}});
    return move_duplicates(*db, found, selections, {}, {}).session_id.value_or("");
  }

  // The undo of a later run can have brought all home. Now and then the person stops one.
  void undo_unless_home(const std::string& session) {
    try {
      // Taken from the length of the story, so it is repeated with the seed and uses up no draw. A
      // length of 1000 leaves 4, and the fourth report stops the run; 0 lets it finish.
      size_t left = story_.size() % 12;
      quorva::TaskList tasks;
      const quorva::Run run = tasks.start("undo", [&](std::string_view, std::string) {
        if (left > 0 && --left == 0) tasks.stop("undo", "enough");
      });
      UndoContext context = undo_search_roots(run, {});
      context.pause_between_reports = {};
      undo_session(*db, session, {}, context);
      if (!run.stopped()) return;
      // Companions have to be with their owners even halfway. The second undo then has to bring
      // home the rest.
      check("stopped undo", true);
      undo(session);
    } catch (const Error& error) {
      EXPECT_STREQ(error.what(), "This session has already been undone.");
    }
  }

  // Photos of another camera, which has begun to count anew.
  void newcomers_take(const Texts& places) {
    for (const std::string& place : places) {
      // Of the old places that are free now, about one in three is taken.
      if (file_facts(place) || any(3)) continue;
      // Beyond the numbers of make_files(), which end at 8, and different for each newcomer
      // because known_ grows with every one.
      const int group = static_cast<int>(100 + known_.size());
      add(short_path(fs::path(place).parent_path()), fs::path(place).filename(), group, "", place);
    }
  }

  // Beginning with the last one.
  void play(bool has_newcomers) {
    fs::remove_all(folder);
    fs::create_directories(folder);
    known_.clear();
    // New files may get the numbers of old ones, and be as old as the system's clock can tell.
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    make_files();
    const Texts before = files();
    Texts sessions;
    // Ends at the first failure, so the last step in the story is the one that failed.
    for (size_t step = 0, steps = 1 + any(3); step < steps && !HasFailure(); ++step) {
      const size_t way = any(5);
      sessions.push_back(way == 0   ? sort_some()
                         : way == 1 ? move_some()
                         : way == 2 ? rename_some()
                         : way == 3 ? run_rules()
                                    : set_copies_aside());
      // The names stand in the order of the numbers tested above.
      check(Texts{"sort", "moves", "renames", "rules", "copies"}[way]);
    }
    // After the runs and before their undo, which then finds old places occupied.
    if (has_newcomers) newcomers_take(before);
    for (auto session = sessions.rbegin(); session != sessions.rend() && !HasFailure(); ++session) {
      if (!session->empty()) undo_unless_home(*session);
      if (has_newcomers) check("undo", true);
    }
    // With newcomers not everything can return to its path, so only the companions are checked
    // above. Without them the listing must be the one from the start.
    if (!has_newcomers) EXPECT_EQ(files(), before);
  }

  // The engine gives the same numbers everywhere, but uniform_int_distribution may differ between
  // standard libraries, so a seed repeats a round only with the same one.
  std::mt19937 random_;
  std::map<uint64_t, Known> known_;
  // Printed on failure. Its length also decides when an undo is stopped, so writing more or less
  // into it changes the rounds.
  std::string story_;
};

TEST_F(FilesStayTogether, WhateverMovesThem) {
  for (const int seed : seeds(40)) {
    for (const bool has_newcomers : {false, true}) {
      // Seeded anew for both, so they make the same files and begin with the same steps, and
      // differ only by the newcomers.
      random_.seed(seed);
      story_ = "Seed " + std::to_string(seed) + ": ";
      play(has_newcomers);
      ASSERT_FALSE(HasFailure()) << story_;
    }
  }
}

}  // namespace
}  // namespace quorva
