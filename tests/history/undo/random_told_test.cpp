// Any history, also with things that are deleted by hand and others put in the way, undone in any order:
// after each undo the check, its result, Activity and the disk tell the same, also of all other runs.
#include <gmock/gmock.h>

#include <map>
#include <string>
#include <vector>

#include "base/paths.h"
#include "history/history_lists.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/failures.h"
#include "history/ledger/kept_names.h"
#include "history/undo/gone_files.h"
#include "os/file_manager.h"
#include "tests/history/undo/random_history.h"

namespace quorva {
namespace {

class RandomToldTest : public RandomHistoryBase {
 protected:
  struct Told {
    HistoryEntry entry;
    std::vector<SessionOperation> things;
  };
  using Activity = std::map<std::string, Told>;  // By the run.
  Activity activity() {
    Activity all;
    for (HistoryEntry& each : get_sort_history(*db, 1000, {}, {}, {}).sessions) {
      const std::string id = each.session.id;
      if (each.session.session_type == "undo" || each.session.session_type == "revert") continue;
      all[id] = {std::move(each), get_session_details(*db, id, true).operations};
    }
    return all;
  }
  // Of files and folders, by their identities.
  std::map<std::string, std::string> places() {
    std::map<std::string, std::string> places;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
      places[identity_of(entry.path()).value()] = entry.path();
    return places;
  }
  static std::string place(const std::map<std::string, std::string>& places, const SessionOperation& thing) {
    const auto found = places.find(thing.operation.identity.value_or(""));
    return found == places.end() ? "" : found->second;
  }
  static bool is_folder(const SessionOperation& thing) {
    return thing.operation.operation_type == "folder_move";
  }
  static bool keeps_name(const SessionOperation& thing) {
    return thing.why_it_stays.code == kKeepsNewName.code;
  }

  // An empty folder that went with the run that had made it. Nobody misses it, and it isn't said to be back
  // unless an undo had put it back before.
  static bool has_gone(const SessionOperation& thing) {
    return thing.why_it_stays.code == kEmptyFolderGone.code && !thing.operation.undone;
  }

  void expect_list_tells_the_same_as_details(const Told& told) {
    const auto& [entry, all] = told;
    const std::string& run = entry.session.id;
    EXPECT_EQ(entry.session.file_count, std::ssize(all)) << run;
    std::vector<SessionOperation> things = all;
    std::erase_if(things, has_gone);
    const int64_t back =
        std::ranges::count_if(things, [](const auto& each) { return each.operation.undone; });
    EXPECT_EQ(entry.ops_total, std::ssize(things)) << run;
    EXPECT_EQ(entry.ops_restored, back) << run;
    EXPECT_EQ(entry.names_kept, std::ranges::count_if(things, keeps_name)) << run;
    const int64_t later = std::ranges::count_if(
        things, [](const auto& each) { return each.why_it_stays.code == kComesBackLater.code; });
    EXPECT_EQ(entry.session.status == "undone", back + later + entry.copies_deleted == entry.ops_total)
        << run;
  }

  // An undo changes nothing that is told of what it hasn't touched.
  void expect_others_are_told_as_before(const std::string& undone, const Activity& before,
                                        const Activity& now,
                                        const std::map<std::string, std::string>& places_before,
                                        const std::map<std::string, std::string>& places_now,
                                        const std::map<std::string, bool>& touched) {
    for (const auto& [run, told] : before) {
      if (run == undone) continue;
      for (size_t i = 0; i < told.things.size(); ++i) {
        const SessionOperation& was = told.things[i];
        const SessionOperation& is = now.at(run).things.at(i);
        if (is.operation.undone != was.operation.undone || is.why_it_stays.text != was.why_it_stays.text)
          expect_true(is, places_now);
        if (has_gone(is)) EXPECT_FALSE(was.operation.undone) << run << ": " << was.operation.source_path;
        if (touched.contains(was.operation.identity.value_or(""))) continue;
        if (place(places_before, was) != place(places_now, is) || has_gone(is)) continue;
        const auto comes_back = [](const auto& each) {
          return each.why_it_stays.code == kComesBackLater.code;
        };
        if (comes_back(was) || comes_back(is)) continue;  // It has come, or another one had its place.
        const auto is_same = [&](const SessionOperation& each) {  // Made again since, with another identity.
          return is_folder(each) && each.operation.undone && each.current_path == is.current_path;
        };
        if (is_same(is) && std::ranges::any_of(now.at(undone).things, is_same)) continue;
        const std::string what = run + ": " + was.operation.source_path + " -> " + was.operation.target_path;
        EXPECT_EQ(was.operation.undone, is.operation.undone) << what;
        const auto is_gone = [](const auto& each) { return each.why_it_stays.code == kEmptyFolderGone.code; };
        const bool was_missing = GoneFiles::tells_that(was.why_it_stays) && is.why_it_stays.empty();
        if (was_missing || (is_gone(was) && !is_gone(is))) {  // It was made again for what came home.
          EXPECT_TRUE(fs::is_directory(is.current_path)) << what;
        } else if (was.why_it_stays.code == kStaysBesideOther.code && is.why_it_stays.empty()) {
          EXPECT_FALSE(fs::exists(fact(was.why_it_stays, "place"))) << what;  // It has gone home, too.
        } else if (is.why_it_stays.code == kStaysBesideOther.code && was.why_it_stays.empty()) {
          EXPECT_TRUE(fs::exists(fact(is.why_it_stays, "place"))) << what;  // It has come home.
        } else if (GoneFiles::tells_that(was.why_it_stays) && GoneFiles::tells_that(is.why_it_stays)) {
          expect_true(is, places_now);  // Another one has come to its place, or gone.
        } else if (!is_gone(is)) {      // Else it went after it was put back.
          EXPECT_EQ(was.why_it_stays.text, is.why_it_stays.text) << what;
        }
      }
    }
  }

  static std::string fact(const Sentence& sentence, std::string_view name) {
    const auto found = std::ranges::find(sentence.facts, name, [](const auto& each) { return each.name; });
    return found == sentence.facts.end() ? "" : std::get<std::string>(found->value);
  }

  void expect_true(const SessionOperation& thing, const std::map<std::string, std::string>& places) {
    const Sentence& why = thing.why_it_stays;
    const std::string place = this->place(places, thing);
    const std::string what = thing.operation.session_id + ": " + thing.operation.source_path + " -> " +
                             thing.operation.target_path + " lies at " + place + ": " + why.text;
    // Elsewhere Activity looks for none.
    const std::string sorted = get_session_folder_path(*db, thing.operation.session_id).value_or("");
    const bool is_named =  // Another folder may have the place of the sorted one. The reason tells enough.
        why.code == kOnlyOutside.code && fact(why, "place") == place;
    if (!thing.operation.undone && is_within(place, sorted) && !is_named)
      EXPECT_EQ(thing.current_path, place) << what;
    if (why.code == kKeepsNewName.code && !place.empty()) {  // Else an editor has saved it anew.
      EXPECT_EQ(fact(why, "file"), FileLines::name_in(thing.operation.source_path)) << what;
      EXPECT_EQ(fact(why, "name"), FileLines::name_in(place)) << what;
      EXPECT_FALSE(is_restored_name(fact(why, "name"), fact(why, "file")))
          << what;  // Nobody gave it that one.
    } else if (why.code == kGetsOldName.code) {
      EXPECT_EQ(fact(why, "file"), FileLines::name_in(place)) << what;
    } else if (why.code == kStaysBesideOther.code) {
      if (!place.empty()) EXPECT_EQ(fact(why, "file"), place) << what;  // Else it is a folder made again.
      EXPECT_TRUE(fs::exists(fact(why, "file"))) << what;
      EXPECT_TRUE(fs::exists(fact(why, "place"))) << what;
    } else if (GoneFiles::tells_that(why)) {
      EXPECT_EQ(place, "") << what;
      for (const Fact& each : why.facts) {
        const auto& path = std::get<std::string>(each.value);
        if (path.starts_with('/')) EXPECT_EQ(fs::exists(path), why.code == kOtherInPlace.code) << what;
      }
    }
  }

  // As the dialog does: only what lies in the way, or was moved on, asks for an answer.
  std::vector<ConflictResolution> answers_to(const PreflightResult& check) {
    std::vector<ConflictResolution> answers;
    for (const PreflightEntry& each : check.operations) {
      const bool can_replace = each.conflict_detail && !each.conflict_detail->must_stay;
      UndoAction action = UndoAction::kSkip;
      if (answer_ == kBeside) action = UndoAction::kRename;
      if (answer_ == kInstead && can_replace) action = UndoAction::kOverwrite;
      if (each.status == PreflightStatus::kMovedOn) action = UndoAction::kRevert;
      const bool is_asked =
          each.status == PreflightStatus::kConflict || each.status == PreflightStatus::kMovedOn;
      if (is_asked && !each.waits_for) answers.push_back({each.operation_id, action});
    }
    return answers;
  }
  static bool goes_back(const PreflightEntry& entry, const std::vector<ConflictResolution>& answers) {
    const auto answer = std::ranges::find(answers, entry.waits_for.value_or(entry.operation_id),
                                          &ConflictResolution::operation_id);
    if (answer != answers.end()) return answer->action != UndoAction::kSkip;
    return entry.status != PreflightStatus::kMissing;
  }

  static std::vector<std::string> others(const std::vector<Sentence>& told) {
    std::vector<std::string> others;
    for (const Sentence& each : told) {
      if (each.code == kGoesHomeToo.code) others.push_back(each.text);
    }
    std::ranges::sort(others);
    return others;
  }

  void undo_one(const std::string& id) override {
    UndoContext context = undo_search_roots({}, {});
    const PreflightResult check = preflight_undo_session(*db, id, context);
    const std::vector<ConflictResolution> answers = answers_to(check);
    told("undo " + id + std::exchange(answer_, ""));
    const auto places_before = places();
    const Activity before = activity();
    const auto result = let_undo(id, answers);
    expect_only_replaced_are_gone(check, answers);
    if (!result || run_.stopped()) return;
    // What another one makes room for goes home, too.
    const bool may_be_freed = std::ranges::any_of(
        answers, [](const ConflictResolution& answer) { return answer.action != UndoAction::kSkip; });
    std::set<std::string> freed;
    for (const FileOperation& row : list_session_operations(db, id)) {
      if (may_be_freed && row.undone) freed.insert(row.id);
    }
    uint32_t promised = 0;
    std::map<std::string, bool> go_back;  // Of all that the check tells, by identity.
    for (const PreflightEntry& each : check.operations) {
      const bool was_freed = each.status == PreflightStatus::kConflict && freed.contains(each.operation_id);
      const bool is_to_go = was_freed || goes_back(each, answers);
      promised += is_to_go && each.actual_location.value_or(each.recorded_target) != each.undo_destination;
      go_back[identity_of_row(id, each.operation_id)] = is_to_go;
    }
    EXPECT_EQ(promised, result->files_restored);
    if (answers.empty()) {  // Which free places.
      EXPECT_EQ(others(check.warnings), others(result->errors));
      EXPECT_EQ(check.others, result->others);
    }
    const auto places_now = places();
    const Activity now = activity();
    expect_told_of_undone(now, id, go_back, *result, places_now);
    expect_others_are_told_as_before(id, before, now, places_before, places_now, go_back);
  }
  std::string identity_of_row(const std::string& run, const std::string& row) {
    const auto rows = list_session_operations(db, run);
    return std::ranges::find(rows, row, &FileOperation::id)->identity.value_or("");
  }
  void expect_told_of_undone(const Activity& now, const std::string& run,
                             const std::map<std::string, bool>& go_back, const UndoResult& result,
                             const std::map<std::string, std::string>& places) {
    std::vector<std::string> reasons, expected = texts(result.errors);
    for (const SessionOperation& each : now.at(run).things) {
      const auto known = go_back.find(each.operation.identity.value_or(""));
      if (known == go_back.end()) continue;
      expect_true(each, places);
      const std::string now_at = place(places, each);
      const bool is_looked_for = is_within(now_at, get_session_folder_path(*db, run).value_or(""));
      if (each.operation.undone && is_looked_for && each.why_it_stays.empty())
        EXPECT_EQ(each.current_path, now_at);
      const Sentence& why = each.why_it_stays;
      // The person has just answered to what has its place, and doesn't hear of it again.
      if (!why.empty() && why.code != kStaysBesideOther.code && !has_gone(each)) reasons.push_back(why.text);
      // A person had reverted its last row here. Then those of later runs tell which name it gets back.
      const auto is_told_there = [&](const std::string& text) {
        return std::ranges::any_of(now, [&](const auto& other) {
          return std::ranges::any_of(other.second.things, [&](const SessionOperation& thing) {
            return thing.operation.identity == each.operation.identity && thing.why_it_stays.text == text;
          });
        });
      };
      if (why.empty() && each.operation.undone) std::erase_if(expected, is_told_there);
      // Nobody misses an empty folder that they have deleted, once another one is there.
      const bool was_empty_folder = !each.operation.file_size && !each.operation.file_hash;
      if (was_empty_folder && why.empty() && fs::is_directory(each.operation.source_path))
        std::erase(expected, Sentence(kFolderNotFound, {{"folder", each.current_path}}).text);
      // One that was home already may have been replaced, as the person has answered.
      const bool was_replaced = known->second && place(places, each).empty() && !is_folder(each);
      if (!has_gone(each) && why.code != kComesBackLater.code && !was_replaced)
        EXPECT_EQ(each.operation.undone, known->second) << each.operation.target_path;
    }
    for (const std::string& other : others(result.errors)) reasons.push_back(other);
    EXPECT_THAT(reasons, testing::UnorderedElementsAreArray(expected));
  }
  void expect_only_replaced_are_gone(const PreflightResult& check,
                                     const std::vector<ConflictResolution>& answers) {
    const auto replaces = [&](const PreflightEntry& each) {
      return std::ranges::any_of(answers, [&](const auto& answer) {
        return answer.operation_id == each.operation_id && answer.action == UndoAction::kOverwrite;
      });
    };
    const std::multiset<std::string> now = contents();
    std::vector<std::string> gone;
    std::ranges::set_difference(contents_, now, std::back_inserter(gone));
    EXPECT_LE(std::ssize(gone), std::ranges::count_if(check.operations, replaces));
    contents_ = now;
  }

  // Of what can't go home the check tells the places that it will have then.
  static std::multiset<std::string> told_before_and_after(const std::vector<Sentence>& sentences) {
    std::multiset<std::string> told;
    for (const Sentence& each : sentences) {
      const bool has_places_of_then = each.code == kStaysBesideOther.code || each.code == kGoesHomeToo.code;
      // What lies in the place of a missing one may go home.
      const std::string_view code = GoneFiles::tells_that(each) ? kFileGone.code : each.code;
      told.insert(has_places_of_then ? each.text : std::string(code));
    }
    return told;
  }

  void put_everything_back() override {
    UndoContext check = undo_search_roots({}, {});
    const RestorePreview preview = preview_restore_everything_scan(*db, {}, check);
    told("put everything back: " + std::to_string(preview.files_ready) + " promised");
    std::optional<RestoreResult> result;
    let_run([&](UndoContext& running) { result = restore_everything_sweep(*db, {}, running); });
    told("  " + result->status_message);
    for (const Sentence& error : result->errors) told("  " + error.text);
    if (run_.stopped()) return;
    EXPECT_EQ(preview.files_ready, result->files_restored);
    EXPECT_EQ(preview.folders, result->folders_restored);
    EXPECT_EQ(preview.files_already_deleted, result->files_already_deleted);
    const auto places_now = places();
    const Activity now = activity();
    std::set<std::string> put_back, stay;  // Their identities.
    for (const auto& [run, told] : now) {
      for (const SessionOperation& each : told.things) {
        if (each.operation.undone) put_back.insert(each.operation.identity.value_or(""));
      }
    }
    for (const auto& [run, told] : now) {
      for (const SessionOperation& each : told.things) {
        if (each.operation.undone || has_gone(each)) continue;
        expect_true(each, places_now);
        // A later run had it from where its person had put it, and it is back there, as Activity tells.
        const std::string identity = each.operation.identity.value_or(""), &now_at = each.current_path;
        const bool is_as_person_wants = each.why_it_stays.empty() && now_at == place(places_now, each) &&
                                        put_back.contains(identity) &&
                                        touched_.contains(read(short_path(now_at)));
        // The sort that has removed this folder lacks a deleted file. Nobody counts the folder with that.
        if (is_as_person_wants || each.why_it_stays.code == kComesBackLater.code) continue;
        stay.insert(identity);
        const bool was_made_again =  // For what came home, after the person had deleted it.
            place(places_now, each).empty() && fs::is_directory(each.operation.source_path);
        const bool was_empty_folder = !each.operation.file_size && !each.operation.file_hash;
        EXPECT_TRUE(was_made_again || was_empty_folder || !each.why_it_stays.empty())
            << run << ": " << each.operation.target_path;
      }
    }
    EXPECT_EQ(std::ssize(stay), static_cast<int64_t>(result->files_skipped + result->files_failed));
    EXPECT_EQ(std::ssize(stay), static_cast<int64_t>(preview.files - preview.files_ready));
    EXPECT_EQ(told_before_and_after(result->errors), told_before_and_after(preview.errors));
    if (has_touched_) return;
    UndoContext again = undo_search_roots({}, {});
    EXPECT_EQ(preview_restore_everything_scan(*db, {}, again).files_ready, 0u) << "one press does it all";
  }

  void tell_activity() {
    told("    now " + testing::PrintToString(tree()));
    for (const auto& [run, all] : activity()) {
      for (const SessionOperation& each : all.things) {
        told("    " + run + ": " + short_path(each.operation.source_path) + " -> " +
             short_path(each.operation.target_path) + (each.operation.undone ? ", undone" : "") + ", now " +
             short_path(each.current_path) + ". " + each.why_it_stays.text);
      }
    }
  }

  void check_laws() override {
    if (std::getenv("ACTIVITY")) tell_activity();
    EXPECT_EQ(contents(), contents_);
    for (const std::string& file : files()) EXPECT_FALSE(file.ends_with(" (moving)")) << "left halfway";
    for (const auto& [_, told] : activity()) expect_list_tells_the_same_as_details(told);
  }
  void expect_all_as_before() override { check_laws(); }

  std::string any_answer() { return one_of(std::vector<std::string>{"", kBeside, kInstead}); }

  void take_step() override {
    answer_ = any_answer();
    RandomHistoryBase::take_step();
  }

  void play_all_told() {
    play_all(
        [&] {
          for (size_t steps = 4 + any(10); steps > 0 && !HasFailure(); --steps) {
            take_step();
            check_laws();
          }
          while (!HasFailure() && !undoable().empty() && any(8)) {
            answer_ = any_answer();
            undo_one(one_of(undoable()));
            check_laws();
          }
          if (!HasFailure()) put_everything_back();
          check_laws();
        },
        30);
  }

  static constexpr const char* kInstead = ", in place of what has theirs";
};

// What was once untrue. STORY=file plays another one, and ACTIVITY=1 prints what Activity tells.
const std::vector<std::string> kStories = {
    // A file that was put back only halfway isn't restored.
    R"({ "A/C/d: A/C/d" }
run 3
  A/C/d -> E/d
  E/d -> d
  d -> B/d
revert B/d to E/d)",
    // A folder that another run had removed has come back, and nothing says any more that it will.
    R"({ "A/C/d: A/C/d" }
run 1 moves a folder
  A/C -> B/E/C
run 2 merges B into C
  B/E/C/d -> C/E/C/d
undo run 1
undo run 2)",
    // A run goes on with another file that has come to where it had put one.
    R"({ "A/a: A/a", "C/a: C/a" }
run 1
  C/a -> a
by hand: a -> name 8
run 2
  A/a -> a
continue run 1
  a -> B/new 0
undo run 1)",
    // A file goes over to the folder that comes home, and is where it was.
    R"({ "B/b: B/b" }
run 3 moves a folder
  B -> E/B
continue run 3
  E/B/b -> B/b
undo run 3)",
    // A folder went with its run, and another one has its place.
    R"({ "B/C/d: B/C/d", "B/E/" }
run 1 moves a folder
  B/E -> B/C/E
run 2
  B/C/d -> B/E/new 1
run 3 moves a folder
  B/E -> A/D/E
run 4
  A/D/E/new 1 -> B/E/new 1
run 5 moves a folder
  B/E -> A/D/E/E
undo run 2
undo run 3
undo run 5
undo run 1)",
    // A removed folder comes home though a file of the run that had removed it is missing.
    R"({ "A/a: A/a", "B/C/e: B/C/e" }
run 1 moves a folder
  A -> B/A
run 2 merges B into E
  B/A/a -> E/A/a
  B/C/e -> E/C/e
deletes E/C/e
put everything back)",
    // A run has made another one in its place.
    R"({ "A/a: A/a" }
run 1 moves a folder
  A -> B/A
run 2 merges B into E
  B/A/a -> E/A/a
run 5
  E/A/a -> A/a
undo run 1)",
    // Something else has the name at home that a person has given.
    R"({ "A/a: A/a", "A/b: A/b" }
run 1
  A/a -> B/a
by hand: B/a -> B/b
undo run 1)",
    // A person has taken back the name that a run had given. Nothing is left to undo of that one.
    R"({ "B/C/e: B/C/e", "D/C/d: D/C/d" }
run 2
  B/C/e -> B/e
run 3
  B/e -> B/new 3
by hand: B/new 3 -> D/e
undo run 2
put everything back)",
    // What had its place is told of where the file lies by now.
    R"({ "a: a" }
run 1
  a -> new 3
puts a
undo run 1
run 2
  new 3 -> B/C/new 3
undo run 1)",
    // A removed folder was put back after that, and has gone again.
    R"({ "B/a: B/a" }
run 1 moves a folder
  B -> A/B
run 4 merges A/B into E
  A/B/a -> E/a
undo run 4
  (to be stopped at step 2)
undo run 1)",
    // So it has when the file of another one can't go home.
    R"({ "A/a: A/a", "C/a: C/a" }
run 1 moves a folder
  C -> E/C
run 2
  A/a -> B/a
  B/a -> C/a
run 3 merges E/C into B/E
  E/C/a -> B/E/a
puts A/a
put everything back)",
    // Another one has the place of a removed folder, but goes with the same undo.
    R"({ "A/c: A/c", "C/A/d: C/A/d" }
run 1 moves a folder
  C -> B/E/C
continue run 1
  A/c -> C/A/new 3
run 2 merges B into A
  B/E/C/A/d -> A/E/C/A/d
undo run 1)",
    // A run has put another folder where one had been that a person has deleted. That one is still missing.
    R"({ "A/a: A/a", "B/b: B/b" }
run 1 moves a folder
  A -> C/A
run 2
  C/A/a -> a
deletes C/A
run 3 moves a folder
  B -> A
undo run 1)",
    // A folder stays where its person has dragged it, and a later run has made another one in its old place.
    R"({ "A/a: A/a", "B/C/d: B/C/d", "E/" }
run 1 moves a folder
  E -> A/E
by hand: A -> B/A
run 2 moves a folder
  B/C -> A/E/C
makes E
undo run 1
undo run 2)",
    // An undo had taken back a later run alone. What has removed the folder since brings it home.
    R"({ "A/a: A/a" }
run 1 moves a folder
  A -> B/A
run 2 moves a folder
  B/A -> A
undo run 2
run 3 merges B/A into E
  B/A/a -> E/a
undo run 1)",
};

TEST_F(RandomToldTest, WhatWasOnceUntrue) {
  is_hard_ = only_takes_new_ones_ = true;
  play_stories(kStories);
}

TEST_F(RandomToldTest, CheckResultActivityAndDiskTellTheSame) {
  is_hard_ = only_takes_new_ones_ = touches_things_ = keeps_identities_ = true;
  play_all_told();
}

}  // namespace
}  // namespace quorva
