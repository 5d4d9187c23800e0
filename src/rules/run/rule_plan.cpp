/*
 * Picks the files that a rule matches, prepares its actions for each and settles where each one
 * ends up, all on a planned picture of the disk. plan_rule chooses and sorts the files, gathers
 * the values for their templates and hands them one after the other to Placing. Placing notes the
 * resulting changes in plan.disk, so that a later file meets the names that earlier ones have
 * taken; the order of the calls therefore decides who gets a contested name. A companion is placed
 * after its owner and copies the owner's way, and late companions come when the others have their
 * places. find_rename_collision judges the finished plan.
 */
#include "rules/run/rule_plan.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/text.h"
#include "base/thread.h"
#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"
#include "os/file_facts.h"
#include "rules/language/checks.h"
#include "rules/language/folders.h"
#include "rules/run/entity_values.h"
#include "rules/run/late_companions.h"
#include "rules/run/own_output.h"
#include "rules/run/run_phrases.h"
#include "rules/run/run_progress.h"
#include "rules/run/safe_folders.h"
#include "rules/run/special_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

struct Root {
  std::optional<std::string> folder;
  bool is_guessed;
};

// An absolute root of the input wins, then an absolute scope folder of the rule; a relative one of
// either kind counts as not given. What remains is the common parent of the files, which is a
// guess. keep_own_output relies on that flag to decide whether a file that has moved before may
// move again.
Root root_of(const Rule& rule, const RuleInput& input) {
  if (input.root && input.root->starts_with('/')) return {normal_path(*input.root), input.root_is_guessed};
  const std::string scope(trim(rule.scope_folder_path.value_or("")));
  if (scope.starts_with('/')) return {normal_path(scope), false};
  return {common_parent_dir(input.paths), true};
}

// Finds the place that each file gets, in the order in which they move.
class Placing {
 public:
  using OldName = std::function<std::optional<std::string>(const std::string& place)>;
  Placing(bool is_unattended, bool root_is_guessed, RulePlan& plan, std::function<void()> before_numbering,
          OldName old_name_of_output)
      : is_unattended_(is_unattended),
        root_is_guessed_(root_is_guessed),
        plan_(plan),
        before_numbering_(std::move(before_numbering)),
        old_name_of_output_(std::move(old_name_of_output)) {}

  // `own` is what the rule has made of it before, if it has.
  void place(PlannedFile& file, const ChosenFile& chosen, const OwnOutput* own) {
    // Set before the early returns, so that a file that drops out below has its own path as its
    // place.
    file.wanted = file.target = file.path;
    file.old_name = chosen.name;
    if (file.actions.failure) return;
    const auto owner = plan_.disk.groups().owner_of(file.path);
    if (owner && is_part(name_of(file.path))) {  // That one isn't the rule's.
      file.name_stays = {kBelongsTo, {{"file", owner->filename().native()}}};
      return remember(file);
    }
    // This comes before the moves are judged, since it may rewrite the folders and names to which
    // the actions lead. A file with nothing left to do then returns without being remembered: the
    // planned disk already has it in the right place.
    if (own) keep_own_output(file, chosen, *own);
    if (file.is_own_output) return;
    leave_out_impossible_moves(file);
    file.wanted = last_place(file, file.path);
    if (file.wanted != file.path) file.target = free_place(file);
    remember(file);
  }

  // `file` belongs to `owner`, which has its place. Of its own actions only the tags count.
  void place_along(PlannedFile& file, const PlannedFile& owner) {
    // The companion takes over the owner's prepared actions as place() has left them, so the owner
    // must have been placed first. Its own ones are kept aside for the tags.
    const ActionPlan own = std::exchange(file.actions, owner.actions);
    file.wanted = file.target = file.path;
    file.old_name = name_of(file.path);
    file.with = owner.path;
    file.is_own_output = owner.is_own_output;
    file.name_stays = owner.name_stays;
    file.impossible = owner.impossible;
    if (file.actions.failure) return;
    std::string name(name_of(file.path)), owner_name(name_of(owner.path));
    for (size_t i = 0; i < plan_.actions.size(); ++i) {
      PreparedAction& prepared = file.actions.prepared[i];
      // A companion that the rule doesn't match has no prepared actions at all. The check of the
      // size then gives it no tags and keeps the index in range.
      prepared.changes_tags = !own.failure && i < own.prepared.size() && own.prepared[i].changes_tags;
      if (plan_.actions[i].kind != ActionKind::kRename || prepared.finds_nothing) continue;
      // Both names advance together, as a second RENAME starts from what the first has made. If
      // the owner goes from a.mkv to b.mkv, the companion's name is worked out from that pair;
      // then b.mkv becomes owner_name, and the companion's new name takes its place in
      // prepared.text.
      name = name_beside(name, owner_name, prepared.text);
      owner_name = std::exchange(prepared.text, name);
    }
    const auto beside = [&](const std::string& place) {
      // Where the owner stays, the companion stays too, under exactly the name it has.
      return place == owner.path ? file.path : place_beside(file.path, owner.path, place).native();
    };
    file.wanted = beside(owner.wanted);
    file.target = beside(owner.target);
    remember(file);
  }

  // What the rule does to it is what it had done to its photo, wherever that lies by now.
  void place_late(PlannedFile& file, const std::string& place) {
    file.old_name = name_of(file.path);
    file.wanted = file.target = place;
    file.actions.failure.reset();
    // A file that the rule doesn't match comes without prepared actions, yet steps_of looks them
    // up by the index of the action. Each gets the same final folder and name, so the first MOVE
    // and the first RENAME do all the work and later ones change nothing.
    file.actions.prepared.resize(plan_.actions.size());
    for (PreparedAction& prepared : file.actions.prepared)
      prepared = {.text = std::string(name_of(place)),
                  .folder = std::string(folder_of(place)),
                  .changes_tags = prepared.changes_tags};
    remember(file);
  }

 private:
  std::vector<PlannedStep> steps(const PlannedFile& file, const std::string& from) const {
    // Reads file.impossible anew at each call. That is why leave_out_impossible_moves sees a
    // different way after each entry it adds.
    return steps_of(plan_.actions, file, from,
                    [&](size_t action) { return file.impossible.contains(action); });
  }

  std::string last_place(const PlannedFile& file, const std::string& from) const {
    const std::vector<PlannedStep> way = steps(file, from);
    return way.empty() ? from : way.back().to;
  }

  // An edited rule begins anew, also where it finds nothing in the name by now.
  void keep_own_output(PlannedFile& file, const ChosenFile& chosen, const OwnOutput& own) const {
    // An unfinished output keeps "finds nothing" only while the name by which it is judged is
    // still the one it bears. If the two differ, the flag is cleared and the RENAME counts again.
    if (!own.is_done) {
      for (PreparedAction& prepared : file.actions.prepared)
        prepared.finds_nothing &= chosen.name == name_of(file.path);
      return;
    }
    // Points the actions of one kind at where the file already is, so that they remain in the plan
    // but change nothing.
    const auto keep = [&](ActionKind kind) {
      for (size_t i = 0; i < plan_.actions.size(); ++i) {
        PreparedAction& prepared = file.actions.prepared[i];
        if (plan_.actions[i].kind != kind) continue;
        if (kind == ActionKind::kMove) prepared.folder = folder_of(file.path);
        if (kind == ActionKind::kRename) prepared = {std::string(name_of(file.path))};
      }
    };
    const bool has_new_folder = folder_of(own.before) != folder_of(file.path);
    // With a guessed root a relative destination would nest. A file moved from /a to /a/Photos
    // would have /a/Photos as its root in the next run, and go on to /a/Photos/Photos.
    if (own.was_moved_on || (has_new_folder && (is_unattended_ || root_is_guessed_))) keep(ActionKind::kMove);
    // Worked out after the MOVE may have been pinned, since the folder is part of the place whose
    // name is compared below.
    const std::string place = last_place(file, file.path);
    // The present name stays in an unattended run, when the file no longer bears the name that the
    // rule gave it, or when the rule would rename a file that hasn't changed since. In the last
    // case the new name could only come from applying the rule to its own result.
    if (is_unattended_ || name_of(file.path) != name_of(own.move.to) ||
        (name_of(place) != name_of(file.path) &&
         is_unchanged_since({&own.move, 1}, chosen.on_disk, chosen.size)))
      keep(ActionKind::kRename);
    // Tags that are still to be changed keep a file in the plan when a person has begun the run;
    // unattended, an unchanged place is enough to leave it alone.
    file.is_own_output =
        last_place(file, file.path) == file.path && (is_unattended_ || !file.actions.changes_tags());
  }

  // A file lies where their folder would be. That counts for the last MOVE, which has chosen the folder.
  void leave_out_impossible_moves(PlannedFile& file) const {
    // Leaving out one move can bring an earlier destination to light that is blocked as well,
    // hence the loop. Each round adds at least the move it has found to file.impossible, so the
    // way gets shorter and the loop ends.
    while (const auto obstacle = file_in_the_way(folder_of(last_place(file, file.path)), plan_.disk)) {
      const std::vector<PlannedStep> way = steps(file, file.path);
      const auto move = std::find_if(way.rbegin(), way.rend(), [&](const PlannedStep& step) {
        return plan_.actions[step.action].kind == ActionKind::kMove && step.from != step.to;
      });
      // No MOVE has chosen the blocked folder, so there is nothing to leave out. Without this
      // return the loop would go round forever.
      if (move == way.rend()) return;
      if (plan_.actions[move->action].action.continue_on_error) {
        file.impossible.emplace(move->action, *obstacle);
      } else {
        // Without continue_on_error the file gives up its whole way, including the steps before
        // the blocked one. For RENAME (0), MOVE (1), TAG (2) with a blocked MOVE, all three become
        // impossible; a TAG that stands before the first step remains.
        for (size_t i = way.front().action; i < plan_.actions.size(); ++i)
          file.impossible.emplace(i, *obstacle);
      }
    }
  }

  std::string free_place(PlannedFile& file) {
    if (plan_.disk.is_free_for(file.path, file.wanted)) return file.wanted;
    // Emptied before it is called, so the lookup of earlier moves happens once at most, and only
    // if some name is taken. It must come before free_name, which is to know of companions that
    // hold a number already.
    if (before_numbering_) std::exchange(before_numbering_, {})();
    const std::string_view name = name_of(file.path), wanted = name_of(file.wanted);
    // A file that already bears the wanted name with a number keeps that number if it can.
    // Otherwise "scan (2)" could become "scan (1)" as soon as that is free, and be renamed from
    // run to run.
    if (is_numbered_name(name, wanted)) {
      const std::string same_number = path_in(folder_of(file.wanted), name);
      if (same_number == file.path) file.name_stays = {kFileInTheWay, {{"name", wanted}}};
      if (same_number == file.path || plan_.disk.is_free_for(file.path, same_number)) return same_number;
    }
    const std::string free = plan_.disk.free_name(file.path, file.wanted);
    // Had they come together, the rule would have been refused: only their numbers would tell them apart.
    const int last = number_in(name_of(free)) - 1;
    // The one that holds the last number before the free one. If "scan (3)" is free, last is 2 and
    // "scan (2)" is asked about; if "scan (1)" is free, last is 0 and it is the plain wanted name.
    const std::string last_place =
        last > 0 ? path_in(folder_of(file.wanted), numbered_name(wanted, last)) : file.wanted;
    // A number is fine when the file merely keeps its own name in another folder, when the
    // occupant had the same old name, or when the rule hasn't put the occupant there. In that case
    // the callback gives nothing, and value_or makes the comparison true.
    if (wanted == file.old_name || old_name_of_output_(last_place).value_or(file.old_name) == file.old_name)
      return free;
    file.name_stays = {kFileInTheWay, {{"name", wanted}}};
    return file.path;
  }

  // For the files and the rules that come after it.
  void remember(const PlannedFile& file) {
    // A file that neither moves nor gets tags leaves the planned disk as it was. The others must
    // pass here once their target is settled, or the next file could be given the same name.
    if (file.target == file.path && !file.actions.changes_tags()) return;
    PlannedDisk::File moved = plan_.disk.take(file.path);
    for (size_t i = 0; i < plan_.actions.size(); ++i) {
      if (plan_.actions[i].kind == ActionKind::kTag && !file.impossible.contains(i))
        moved.tags.push_back(plan_.actions[i].tags);
    }
    plan_.disk.put(std::move(moved), file.target);
    // The groups are keyed by paths too, so they have to follow each move for later lookups of
    // owners and companions.
    plan_.disk.groups().move(file.path, file.target);
  }

  const bool is_unattended_;
  const bool root_is_guessed_;
  RulePlan& plan_;
  std::function<void()> before_numbering_;  // Once.
  OldName old_name_of_output_;              // Nothing for what the rule has not put there.
};

// Subtitles that an earlier run has moved without their films, which get the same numbers.
void find_companions_gone_ahead(Database& db, const std::vector<ChosenFile>& files, FileGroups& groups) {
  // The search goes by the stem that a film and its subtitles share: a sidecar contributes the
  // name of its owner, any other file its own name without the extension. Of the moves found,
  // those of sidecars count.
  std::vector<std::string> stems;
  for (const ChosenFile& file : files) {
    const std::string_view name = name_of(file.given);
    stems.push_back(
        path_in(folder_of(file.given), sidecar_of(name) ? names_of_owner(name).back() : name_stem(name)));
  }
  for (const StandingMove& move : standing_moves_from(db, stems))
    if (sidecar_of(name_of(move.from))) groups.note_companion(move.from, move.to);
}

}  // namespace

void RuleInput::guess_missing_root() {
  // To be called while paths still holds the files of all the rules; a root that is already set,
  // even a relative one, is left as it is.
  if (root) return;
  root = common_parent_dir(paths);
  root_is_guessed = true;
}

std::vector<PlannedStep> steps_of(const std::vector<ReadyAction>& actions, const PlannedFile& file,
                                  const std::string& from, const std::function<bool(size_t)>& is_left_out,
                                  const std::optional<std::string>& place) {
  std::vector<PlannedStep> steps;
  for (size_t i = 0; i < actions.size(); ++i) {
    // Asked before the prepared action is looked up, so `file` needs an entry in `prepared` only
    // for each MOVE and RENAME that isn't left out.
    if (is_left_out(i) || (actions[i].kind != ActionKind::kMove && actions[i].kind != ActionKind::kRename))
      continue;
    // Each step starts where the one before it has ended, so the steps form an unbroken chain from
    // `from`.
    const std::string before = steps.empty() ? from : steps.back().to;
    steps.push_back({i, before, path_after_action(actions[i], file.actions.prepared[i], before)});
  }
  // Walks back from the end to fit the chain to `place`. Say a RENAME leads from /a/x to /a/y, a
  // MOVE to /a then changes nothing, and `place` is "/a/y (1)". The MOVE becomes "/a/y (1)" at
  // both ends, and the RENAME, as the last that changes something, now leads there from /a/x.
  for (auto step = steps.rbegin(); place && step != steps.rend(); ++step) {
    const bool changes = step->from != step->to;
    step->to = *place;
    if (changes) break;
    step->from = *place;
  }
  return steps;
}

namespace {

// Leaves out the files that can't be read: whether they have a date, nobody knows. They would go to
// "Undated".
void add_dates_in_texts(std::vector<ChosenFile>& files, const ReadScan& read_scan, const Run& run,
                        FileEntityValues& entities, FileChoice& choice) {
  std::vector<EntityValues*> values;
  // Makes the entry of each file before the threads start. They then write through these pointers
  // and never insert into the shared map.
  for (const ChosenFile& file : files) values.push_back(&entities[file.on_disk]);
  std::atomic<size_t> read = 0;  // Recognising a scan takes seconds.
  share_work("rule-dates", files.size(), [&](size_t i) {
    const std::string& file = files[i].on_disk;
    // A date that is already known spares the reading of the file.
    if (run.stopped() || values[i]->contains("date")) return;
    try {
      // Thrown to land in the handler below, which treats the file like one that can't be read.
      if (is_cloud_placeholder(file)) throw Error(kFileClosed);  // Reading it would fetch it.
      const auto text = load_rule_file_content(file, files[i].size, read_scan, run);
      add_date_in_text(text.value_or(""), *values[i]);
    } catch (const Error&) {  // It is damaged or locked, or its drive stumbles.
      // Just a mark for the caller's thread, which alone erases entries from the map once the work
      // is done.
      values[i] = nullptr;
    } catch (const Stopped&) {  // Thrown again below, on the caller's thread.
    }
    report_progress(run, RunPhase::kChecking, ++read, files.size());
  });
  if (run.stopped()) throw Stopped();
  for (size_t i = 0; i < files.size(); ++i)
    if (!values[i]) entities.erase(files[i].on_disk);
  // Every file had an entry above, so one without it now is one that couldn't be read. An empty
  // entry means the opposite: the file was read, and had no date.
  std::erase_if(files, [&](const ChosenFile& file) {
    const bool is_unread = !entities.contains(file.on_disk);
    if (is_unread) leave_unread_file(file.given, choice);
    return is_unread;
  });
}

}  // namespace

json::Value::Object step_details(const ReadyAction& action, const PlannedStep& step) {
  if (action.kind == ActionKind::kMove) return {{"from", step.from}, {"to", step.to}};
  return {{"from", name_of(step.from)}, {"to", name_of(step.to)}};
}

RulePlan plan_rule(Database& db, const Rule& rule, const RuleInput& input, const Run& run,
                   const ConditionListener& listener, const PlannedDisk& disk) {
  PatternBudget budget;
  // Read from `disk` as earlier rules leave it, before this plan changes its own copy in
  // plan.disk.
  const OwnOutputs own = own_outputs(db, rule, input, disk);
  const auto read_scan = [&](const std::string& file) { return text_of_scan(db, input.ocr, file, run); };
  RulePlan plan{.mark = mark_of(rule),
                .actions = {rule.actions.begin(), rule.actions.end()},
                .choice = choose_files(rule, input.paths, budget, run, listener, own, disk, read_scan),
                .files = {},
                .disk = disk};
  plan.disk.groups().read_by(input.listings);
  std::vector<ChosenFile> matched = std::exchange(plan.choice.matched, {});
  // Where "scan" and "scan (1)" want one name, it is for the first.
  std::ranges::stable_sort(matched, {},
                           [](const ChosenFile& file) { return number_in(name_of(file.given)); });

  const Root root = root_of(rule, input);
  const Places places{root.folder, special_folders()};
  FileEntityValues entities;
  const bool needs_entities = uses_entity_variables(rule.actions);
  const bool needs_dates = uses_written_dates(rule.actions);
  if (needs_entities || needs_dates) {
    std::vector<std::string> paths;
    for (const ChosenFile& file : matched) paths.push_back(file.on_disk);
    // `found` is kept apart from `entities`, since add_dates_in_texts makes an entry for each file
    // there. Counting in that map would find no file without entities.
    const FileEntityValues found = entity_values_for_files(db, paths);
    entities = found;
    if (needs_dates) add_dates_in_texts(matched, read_scan, run, entities, plan.choice);
    const auto is_without = [&](const ChosenFile& file) { return !found.contains(file.on_disk); };
    if (needs_entities) plan.without_entities = std::ranges::count_if(matched, is_without);
  }

  SafeDestinations destinations;
  const auto check_folder = [&](const std::string& folder) {
    destinations.validate_move_destination(folder);
  };
  const EntityValues none;
  Placing placing(
      input.is_unattended, root.is_guessed, plan,
      [&] { find_companions_gone_ahead(db, matched, plan.disk.groups()); },
      [&](const std::string& place) -> std::optional<std::string> {
        // Asks `disk`, not plan.disk, in which files of this very run already stand at their
        // targets. For those and for what the rule hasn't finished, there is no old name to tell.
        if (!disk.kind_at(place)) return std::nullopt;  // This run has yet to put it there.
        RuleInput output = input;
        output.paths = {place};
        const OwnOutputs its = own_outputs(db, rule, output, disk);
        if (its.empty() || !its.begin()->second.is_done) return std::nullopt;
        return std::string(name_of(its.begin()->second.before));
      });
  for (const auto& [file, origin] : input.came_from) plan.disk.groups().note_origin(file, origin);
  plan.disk.groups().ask_for_past(past_in_history(db));

  // Keys and pointers refer into `matched`, which must not be changed or sorted from here on. The
  // files without readable dates have been taken out before.
  std::unordered_map<std::string_view, const ChosenFile*> by_path;
  for (const ChosenFile& file : matched) by_path.emplace(file.given, &file);
  const auto prepare = [&](const ChosenFile& file) {
    const auto mentioned = entities.find(file.on_disk);
    const TemplateValues values{
        .file = file, .entities = mentioned == entities.end() ? none : mentioned->second, .places = places};
    PlannedFile planned{.path = file.given, .old_name = {}};
    planned.actions = plan_rule_actions(plan.actions, values, budget, check_folder);
    return planned;
  };
  const std::unordered_set<std::string_view> looked_at(input.paths.begin(), input.paths.end());
  std::map<std::string, LateCompanion> late = late_companions(db, input.paths, plan.disk);
  // What is erased here is no longer late and is treated like any other file. Parts and unclear
  // cases stay, and so do companions whose owner was moved by this very rule.
  std::erase_if(late, [&](const auto& each) {  // Subtitles may be sent elsewhere than their film.
    const auto& [file, owner] = each;
    return !is_part(name_of(file)) && !owner.is_unclear && !was_made_by(owner.left, rule.id.value_or(""));
  });
  std::unordered_set<std::string_view> placed;
  const auto place_with_companions = [&](const ChosenFile& file) {
    placed.insert(file.given);
    // Fetched before the owner is placed: that moves it within the groups, and file.given would no
    // longer be where they know it.
    const std::vector<std::filesystem::path> companions = plan.disk.groups().companions_of(file.given);
    PlannedFile owner = prepare(file);
    const auto output = own.find(file.given);
    placing.place(owner, file, output == own.end() ? nullptr : &output->second);
    // A copy, because the companions below still need the owner and the vector may move its
    // elements as it grows.
    plan.files.push_back(owner);
    for (const std::string companion : companions) {
      const auto chosen = by_path.find(companion);
      // A companion that the rule doesn't match has no reason to be in the plan while its owner
      // stays.
      if (chosen == by_path.end() && owner.target == owner.path) continue;
      const bool is_only_along = chosen == by_path.end();
      PlannedFile planned =
          is_only_along ? PlannedFile{.path = companion, .old_name = {}} : prepare(*chosen->second);
      planned.is_only_along = is_only_along;
      // Companions from outside the input haven't been counted by choose_files, so they are added
      // to the evaluated files here.
      plan.choice.evaluated += !looked_at.contains(planned.path);
      placing.place_along(planned, owner);
      plan.files.push_back(std::move(planned));
      // Takes the key from by_path, which lasts; a view of `companion` would dangle after this
      // round of the loop.
      if (!is_only_along) placed.insert(chosen->first);
    }
  };
  for (const ChosenFile& file : matched) {
    if (run.stopped()) throw Stopped();
    if (placed.contains(file.given) || late.contains(file.given)) continue;
    const auto owner = plan.disk.groups().owner_of(file.given);
    const auto with = owner ? by_path.find(owner->native()) : by_path.end();
    // If "film.srt" comes up before "film.mkv" and both match, the film is placed now and brings
    // its subtitles along. The film's own turn is then skipped, as it is in `placed`.
    place_with_companions(with == by_path.end() ? file : *with->second);
  }
  // Runs last, because it looks up the targets of photos that are in the same plan.
  for (const auto& [file, owner] : late) {
    const auto chosen = by_path.find(file);
    const bool is_matched = chosen != by_path.end();
    const bool has_moved_it = was_made_by(owner.left, rule.id.value_or(""));
    const bool is_own = has_moved_it && !owner.is_unclear;
    // Another rule that has taken its photo brings it, too.
    if (!is_own && (!is_matched || (owner.left.rule_mark && !has_moved_it))) continue;
    PlannedFile planned = is_matched ? prepare(*chosen->second) : PlannedFile{.path = file, .old_name = {}};
    planned.is_only_along = !is_matched;
    if (!is_own) planned.name_stays = {kBelongsTo, {{"file", name_of(owner.left.from)}}};
    // Each rule takes it as far as it had taken the photo, so that an undo finds both in one entry.
    const bool goes_on = owner.last.rule_mark && !was_made_by(owner.last, rule.id.value_or(""));
    const auto photo = std::ranges::find(plan.files, owner.last.to, &PlannedFile::path);
    const std::string place = goes_on                     ? owner.left.to
                              : photo == plan.files.end() ? owner.last.to
                                                          : photo->target;
    // A file that isn't the rule's own gets its present path, so it appears in the plan with its
    // reason and stays put.
    const std::string beside = is_own ? place_beside(file, owner.left.from, place).native() : file;
    if (beside != file && plan.disk.kind_at(beside)) {  // The photo has its own there.
      if (is_matched) place_with_companions(*chosen->second);
      continue;
    }
    placing.place_late(planned, beside);
    plan.files.push_back(std::move(planned));
  }
  return plan;
}

std::optional<Sentence> find_rename_collision(const RulePlan& plan) {
  if (std::ranges::count(plan.actions, ActionKind::kRename, &ReadyAction::kind) == 0) return std::nullopt;
  struct Group {
    std::string_view old_name;  // Of the first file.
    int files = 0;
    bool loses_names = false;
  };
  std::unordered_map<std::string_view, Group> groups;  // By the name that they would all get.
  const Group* largest = nullptr;
  std::string_view name;
  for (const PlannedFile& file : plan.files) {
    // Files that stay and files that keep their old name lose nothing, so they don't count towards
    // a collision.
    if (file.target == file.path || name_of(file.wanted) == file.old_name) continue;
    // The key is the whole wanted path, so equal names in different folders don't collide.
    // `largest` may point into the map, as its elements stay where they are when it grows.
    Group& group = groups[file.wanted];
    if (++group.files == 1) group.old_name = file.old_name;
    group.loses_names |= file.old_name != group.old_name;
    // With a.pdf, b.pdf and c.pdf all wanting scan.pdf, the second file sets loses_names and makes
    // the group the largest with 2. The third raises the count through the same object, so the
    // sentence says 3.
    if (group.loses_names && (!largest || group.files > largest->files))
      std::tie(largest, name) = std::pair(&group, name_of(file.wanted));
  }
  if (!largest) return std::nullopt;
  const bool replaces = std::ranges::any_of(
      plan.actions, [](const ReadyAction& action) { return action.find_replace.has_value(); });
  return Sentence(replaces ? kReplacedNamesCollide : kNamesCollide,
                  {{"files", largest->files}, {"name", name}});
}

RefusedPlan::RefusedPlan(Sentence why, const RulePlan& plan) : Error(std::move(why)) {
  for (const PlannedFile& file : plan.files) matched_paths.push_back(file.path);
}

}  // namespace quorva::rules
