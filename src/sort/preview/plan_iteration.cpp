/*
 * Changes a plan by a person's words. A wish that facts alone can fulfil is answered at once with
 * a wish for a new plan. Otherwise the plan is turned into a map of where each file ends up, a
 * model is asked what changes, and its answer is read against that map. Changing then makes rows
 * of it, has them settled by the rules of the sort, and returns only what differs from the shown
 * plan. The map is the common ground: files are known by path in it, and most lookups rely on
 * finding them.
 */
#include "sort/preview/plan_iteration.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <string_view>
#include <utility>

#include "base/log.h"
#include "base/meaning.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "llm/protocol/reply.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"
#include "sort/plan/kept_names.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/plan_reply.h"
#include "sort/plan/reasons.h"
#include "sort/planners/companions.h"
#include "sort/planners/plan_prompts.h"
#include "sort/prepare/plain_wish.h"
#include "sort/preview/change_question.h"
#include "sort/preview/folder_constraint.h"
#include "sort/preview/settled_plan.h"

namespace quorva {

// Two wishes come in under similar names: "prompt" is what the plan was made for,
// "iterationPrompt" is the change that is wanted now.
const json::Record PlanChangeRequest::record{
    "PlanChangeRequest",
    json::field("files", &PlanChangeRequest::files),
    json::field("existingPlan", &PlanChangeRequest::plan),
    json::field("iterationPrompt", &PlanChangeRequest::wish),
    json::field("contentLanguage", &PlanChangeRequest::language),
    json::field("basePath", &PlanChangeRequest::base_path).defaulted(),
    json::field("prompt", &PlanChangeRequest::plan_wish).defaulted(),
    json::field("allowedFolders", &PlanChangeRequest::allowed_folders).defaulted(),
    json::field("strictSubfolderMatch", &PlanChangeRequest::strict_subfolder_match).defaulted(),
    json::field("lastChange", &PlanChangeRequest::last_change).defaulted(),
    json::field("copies", &PlanChangeRequest::copies).defaulted(),
};

const json::Record PlanChange::record{
    "PlanChange",
    json::field("sortingPlan", &PlanChange::sorting_plan),
    json::field("leftInPlace", &PlanChange::left_in_place),
    json::field("refused", &PlanChange::refused),
    json::field("message", &PlanChange::message),
    json::field("undo", &PlanChange::undo),
    json::field("newPlan", &PlanChange::new_plan),
    json::field("untold", &PlanChange::untold),
    json::field("unmet", &PlanChange::unmet).omit_empty(),
};

namespace {

using json::Value;

// Bytes of a question. A model on this computer reads slowly, and has less room.
constexpr size_t kRoom = 96'000;
constexpr size_t kRoomNearby = 32'000;
// ask() halves the room after each question that was too large, but not below this. From 96,000 it
// goes down to 6,000, from 32,000 to exactly 4,000.
constexpr size_t kLeastRoom = 4'000;
constexpr size_t kMostRows = 50;  // That an answer surely has room for.

bool says_filed(const std::optional<Sentence>& reason) {
  return reason && reason->code == kAlreadyFiled.code;
}

// Starts with each file staying in its own folder, then lets the plan's rows overwrite that, so a
// file that the plan doesn't mention counts as staying.
ShownPlaces shown_places(ExistingPlan plan, const std::vector<InputFile>& files) {
  ShownPlaces places;
  for (const InputFile& file : files) {
    if (!file.path().empty())
      places[std::string(file.path())] = {.folder = std::string(file.relative_dir()), .stays = true};
  }
  FileRefIndex refs(files);
  claim_files(plan.sorting_plan, refs);
  for (const SortingPlan& row : plan.sorting_plan) {
    if (row.source_path)
      places[*row.source_path] = {.folder = row.target_folder, .new_name = row.rename, .reason = row.reason};
  }
  for (const LeftInPlaceItem& item : plan.left_in_place) {
    // An item that matches no file looks up the empty path, which the first loop never enters.
    const auto place = places.find(refs.claim_file_ref(item.file, item.source_path).value_or(""));
    if (place != places.end()) place->second.is_filed = says_filed(item.reason);
  }
  return places;
}

// --- What the model has said ---

// All that the plan puts into one folder goes to another, or stays where it lies if `to` is empty.
struct FolderChange {
  std::string from, to;
};

struct ChangeReply {
  PlanReply plan;
  std::vector<FolderChange> folders;
  std::string message;
  bool undo = false;
  std::optional<std::string> new_plan;  // The wish for it; empty when the model leaves that to us.
  std::vector<std::string> unmet;       // What it names, and nothing can be done for.

  // A message doesn't count as a change. is_unreadable() asks for it separately, since an answer
  // that only explains itself is still an answer.
  bool changes_nothing() const {
    return plan.size() == 0 && folders.empty() && unmet.empty() && !undo && !new_plan;
  }
  bool is_unreadable() const { return !plan.fault.empty() && changes_nothing() && message.empty(); }
};

// The folders that a model may rename or merge: those that files go to, and those where files lie
// because they belong there. The folder of a file that merely stays isn't part of the plan.
KnownFolders planned_folders(const ShownPlaces& places) {
  KnownFolders folders;
  for (const auto& [path, place] : places)
    if (!place.stays || place.is_filed) folders.add(place.folder);
  return folders;
}

bool is_true(const Value& value) {
  const Value truth = fitted(value, json::type_of<bool>);
  return truth.get<bool>() && *truth.get<bool>();
}

// Has three results: "" when a new plan is wanted but its words are left to us, the trimmed words
// when there are some, and nothing otherwise. Text that fitted() can turn into a bool is taken as
// yes or no, not as a wish.
std::optional<std::string> new_plan_in(const Value& value) {
  if (is_true(value)) return "";
  const auto* wish = value.get<std::string>();
  const bool has_words =
      wish && !says_nothing(trim(*wish)) && !fitted(value, json::type_of<bool>).get<bool>();
  return has_words ? std::optional(std::string(trim(*wish))) : std::nullopt;
}

// [{"from":"Work","to":"Job"}]
void read_folder_changes(const Value& changes, const KnownFolders& planned, ChangeReply& reply) {
  const auto* list = changes.get<Value::Array>();
  // A single object in place of the list is read as a list of one.
  for (const Value& change : list ? *list : Value::Array{changes}) {
    const std::string_view from = without_outer_slashes(trim(text_of(change, "from")));
    const std::string_view to = without_outer_slashes(trim(text_of(change, "to")));
    // The top folder is let through by name. Other targets that say nothing are reported as unmet,
    // because an empty `to` in a FolderChange would mean that the files stay.
    if (planned.has(from) && (to == kTopFolder || !says_nothing(to)))
      reply.folders.push_back({planned.as_known(from), std::string(to)});
    else
      reply.unmet.push_back(from.empty() ? json::to_json_string(change) : std::string(from));
  }
}

// Tells whether the answer has a value under a key that it was not asked for. Null members don't
// count.
bool says_more(const Value& answer) {
  constexpr std::string_view kAsked[] = {"sortingPlan", "leftInPlace", "folderChanges", "newFolders",
                                         "undo",        "newPlan",     "message"};
  const auto* members = answer.get<Value::Object>();
  return members && std::ranges::any_of(*members, [&](const auto& member) {
           return !member.second.is_null() && std::ranges::find(kAsked, member.first) == std::end(kAsked);
         });
}

ChangeReply read_change(std::string_view text, const SortToPlan& sort, const ShownPlaces& places,
                        const std::string& wish) {
  const Value answer =
      find_in_reply(text, {"sortingPlan", "leftInPlace", "folderChanges", "undo", "newPlan", "message"});
  const auto said = [&](const char* key) {
    const Value* found = answer.find(key);
    return found ? *found : Value();
  };
  ChangeReply reply;
  const KnownFolders planned = planned_folders(places);
  if (const Value changes = said("folderChanges"); !changes.is_null())
    read_folder_changes(changes, planned, reply);
  reply.undo = is_true(said("undo"));
  reply.new_plan = new_plan_in(said("newPlan"));
  const Value message = said("message");
  const auto* words = message.get<std::string>();
  // The last check catches a model that copied the sample text of the reply format instead of
  // writing a message.
  if (words && !says_nothing(*words) && !words->starts_with("what can't be done, and why"))
    reply.message = trim(*words);

  // All that is empty was to be left out.
  const bool has_rows = answer.is_null() || answer.find("sortingPlan") || answer.find("leftInPlace");
  // The rows are read if the answer has them, or if no JSON was found at all, so that the fault
  // gets noted. An answer with only "undo" or "folderChanges" needs no rows, and a bare {} changes
  // nothing.
  if (has_rows && trim(text) != "{}") reply.plan = read_plan_reply(text, sort.files, wish);
  std::ranges::copy(reply.plan.unknown, std::back_inserter(reply.unmet));
  for (const std::string& name : reply.plan.unknown_left) {
    // A folder in "leftInPlace" stands for all files planned to go there. It becomes a folder
    // change with an empty target, which keeps them where they lie.
    if (const std::string_view folder = without_outer_slashes(trim(name)); planned.has(folder))
      reply.folders.push_back({planned.as_known(folder), ""});
    else
      reply.unmet.push_back(name);
  }
  // An answer that changes nothing but has unknown keys has probably put its changes there. With a
  // fault and no message it counts as unreadable, and the model is asked again.
  if (reply.changes_nothing() && says_more(answer)) {
    reply.plan.fault = "what it changes stands under other keys";
    reply.message.clear();  // Perhaps that it is done.
  }
  if (reply.unmet.empty()) return reply;
  reply.message.clear();  // Perhaps that it is done.
  // A name that no file has may mean any. It is told by itself.
  if (reply.plan.unclear.size() == places.size()) reply.plan.unclear.clear();
  return reply;
}

// --- What becomes of it ---

class Changing {
 public:
  // `sort` is changed on the way: its existing folders, its allowed folders and its contexts. Each
  // row that is added must have a source path that is in `places`.
  Changing(SortToPlan& sort, const ShownPlaces& places, std::string_view wish)
      : sort_(sort), places_(places), wish_(to_lower(wish)) {
    for (const std::string& folder : sort.existing_folders) known_.add(folder);
  }

  // What is said of a file by name wins over what is said of its folder, and then its companions follow it.
  PlanChange settle(ChangeReply reply) {
    // Must come first, because rows that only rename a file look up below where its folder has
    // gone.
    set_folder_changes(std::move(reply.folders));
    for (SortingPlan& row : reply.plan.rows) {
      const bool has_name_alone = row.target_folder.empty() && row.rename;
      // An empty folder would mean that the file stays. So "call it a.pdf" for a file on its way
      // to "Work" gets "Work", or "Job" if "Work" becomes "Job" in the same answer.
      if (has_name_alone)
        row.target_folder = changed_folder(place_of(row)).value_or(shown_folder(place_of(row)));
      add(std::move(row));
    }
    for (LeftInPlaceItem& item : reply.plan.left_in_place)
      add({item.file, "", {}, std::move(item.reason), {}, item.source_path});
    // Files whose mention is unclear get a row that repeats the shown plan. It replaces any
    // earlier row for them, keeps a folder change from moving them, and is dropped below as no
    // change.
    for (const auto& [path, why] : reply.plan.unclear)
      add({path, shown_folder(places_.find(path)->second), {}, {}, {}, path});
    // Runs before the folder changes: a companion that has a row by then is skipped there and goes
    // with its file.
    take_companions_along();
    change_folders();

    PreviewRunState plan;
    for (auto& [path, row] : rows_) {
      // Such a row says that the file shall stay. That is a change only if the plan was to move
      // it.
      if (row.target_folder.empty() && !row.rename) {
        if (!place_of(row).stays) plan.left_in_place.push_back({row.file, row.reason, path});
        continue;
      }
      // Dropped before the two calls below, so that a file which the answer merely repeats widens
      // no folder list and gets no added context.
      if (is_as_shown(row)) continue;
      allow_named_folder(row.target_folder);
      believe_person(path);
      plan.rows.push_back(row);
    }
    PlanChange change = sort_out(settle_plan(std::move(plan), sort_));
    // The name is what follows the last slash. Without one, rfind() gives npos, npos + 1 is 0, and
    // the whole path is taken.
    for (const auto& [path, why] : reply.plan.unclear)
      change.refused.push_back({path.substr(path.rfind('/') + 1), why, path});
    return change;
  }

 private:
  const ShownPlace& place_of(const auto& row) const { return places_.find(*row.source_path)->second; }

  // As a row names it: there "" means that the file stays where it lies.
  static std::string shown_folder(const ShownPlace& place) {
    const std::string_view folder = without_outer_slashes(place.folder);
    return std::string(folder.empty() ? kTopFolder : folder);
  }

  // Stores a row under its path; a later one for the same file replaces it. A moving file that
  // gets only another folder keeps the new name it was already planned to have, as does one whose
  // given name is_kept_name() finds to be that name.
  void add(SortingPlan row) {
    const std::optional<std::string>& planned = place_of(row).new_name;
    const bool is_kept =
        !row.rename || (planned && is_kept_name(*row.rename, *planned, speaks_of_spelling(wish_)));
    if (is_kept && !row.target_folder.empty() && !place_of(row).stays) row.rename = planned;
    std::string path = *row.source_path;
    rows_.insert_or_assign(std::move(path), std::move(row));
  }

  // "The photos into Photos" names no ".xmp", but each photo's edits are lost without it.
  void take_companions_along() {
    std::vector<std::filesystem::path> files;
    for (const auto& [path, place] : places_) files.emplace_back(path);
    const auto owners = owners_of_companions(files);
    for (size_t i = 0; i < files.size(); ++i) {
      const auto file = owners[i] ? rows_.find(files[*owners[i]]) : rows_.end();
      // Skips files whose owner doesn't change, and those that the answer has named themselves.
      if (file == rows_.end() || rows_.contains(files[i])) continue;
      SortingPlan row;
      row.source_path = files[i];
      row.file = files[i].lexically_relative(sort_.folder);
      // Only a companion that was shown together with its file follows it. One that the plan had
      // already parted from it stays as planned.
      const bool are_together = place_of(row).folder == place_of(file->second).folder &&
                                place_of(row).stays == place_of(file->second).stays;
      if (!are_together) continue;
      follow(row, file->second);
      rows_.emplace(files[i], std::move(row));
    }
  }

  // Compares where the file ends up, not how the row is written: "." equals an empty folder, outer
  // slashes don't count, and names are compared as they would be after the renaming.
  bool is_as_shown(const SortingPlan& row) const {
    const ShownPlace& place = place_of(row);
    const std::string name(row.source_path->substr(row.source_path->rfind('/') + 1));
    const auto new_name = place.stays ? std::nullopt : place.new_name;
    const std::string_view folder =
        row.target_folder == kTopFolder ? std::string_view() : std::string_view(row.target_folder);
    return without_outer_slashes(folder) == without_outer_slashes(place.folder) &&
           planned_name(row.rename, name) == planned_name(new_name, name);
  }

  static bool lies_in(std::string_view folder, const std::string& other) {
    // The slash keeps "Workshop" out of "Work", while "Work/2024" is in it.
    return folder == other || folder.starts_with(other + "/");
  }

  void set_folder_changes(std::vector<FolderChange> changes) {
    folder_changes_ = std::move(changes);
    // The longest path comes first because changed_folder() takes the first that fits. With
    // changes for "Work" and "Work/2024", a file in "Work/2024" follows the second.
    std::ranges::sort(folder_changes_, std::greater(),
                      [](const FolderChange& change) { return change.from.size(); });
    // Or "work" would stay "work" when it shall be "Work".
    std::erase_if(sort_.existing_folders, [&](const std::string& folder) {
      return std::ranges::any_of(folder_changes_,
                                 [&](const auto& change) { return lies_in(folder, change.from); });
    });
  }

  // All at once: two folders may change their names with each other. What is in "Work/2024" already stays
  // there when all of "Work" shall go there.
  std::optional<std::string> changed_folder(const ShownPlace& place) const {
    // A file that just stays isn't the plan's doing, so renaming a planned folder doesn't touch
    // it. One that is filed there goes along.
    if (place.stays && !place.is_filed) return std::nullopt;
    const std::string_view folder = without_outer_slashes(place.folder);
    const auto change = std::ranges::find_if(folder_changes_, [&](const FolderChange& each) {
      return lies_in(folder, each.from) && !(lies_in(each.to, each.from) && lies_in(folder, each.to));
    });
    if (change == folder_changes_.end()) return std::nullopt;
    // Puts the new path in place of the old one and keeps the rest: for "Work" to "Job",
    // "Work/2024/May" loses its first 4 characters and becomes "Job/2024/May". The result is "" if
    // the files shall stay, unlike nullopt, which means no change.
    return change->to.empty() ? "" : change->to + std::string(folder.substr(change->from.size()));
  }

  void change_folders() {
    for (const InputFile& file : sort_.files) {
      const auto place = places_.find(file.path());
      // A file that already has a row was named in the answer, or follows one that was, and this
      // goes before what is said of its folder.
      if (place == places_.end() || rows_.contains(place->first)) continue;
      const auto folder = changed_folder(place->second);
      if (!folder) continue;
      // The reason tells why the file goes to its folder, so it is dropped when the file is to
      // stay.
      const auto reason = folder->empty() ? std::nullopt : place->second.reason;
      add({relative_ref_key(file), *folder, {}, reason, {}, place->first});
    }
  }

  void allow_named_folder(std::string_view written) {
    if (!sort_.folders) return;
    const std::string folder = known_.as_known(without_outer_slashes(written));
    const std::string name = to_lower(folder.substr(folder.rfind('/') + 1));
    std::vector<std::string>& allowed = sort_.folders->folders;
    // The list of allowed folders grows only by what the person has named. "Work/Taxes" is added
    // if "taxes" occurs in the wish; a folder that only the model came up with is not.
    if (name.empty() || wish_.find(name) == std::string::npos) return;
    if (std::ranges::find(allowed, folder) == allowed.end()) allowed.push_back(folder);
  }

  // Their words tell as much about a file as what stands in it: whose it is, and where it belongs unread.
  void believe_person(const std::string& path) {
    // value_or() copies the old summary before emplace() replaces it. A file without a context
    // gets one here, which settle_plan() then sees.
    std::string& known = sort_.contexts[path].summary.emplace(sort_.contexts[path].summary.value_or(""));
    known.append("\n").append(wish_);
  }

  PlanChange sort_out(SettledPlan settled) const {
    PlanChange change;
    // Compared once more, since settling may have brought a row back to what is shown.
    std::erase_if(settled.rows, [&](const SortingPlan& row) { return is_as_shown(row); });
    change.sorting_plan = std::move(settled.rows);
    for (LeftInPlaceItem& item : settled.left_in_place) {
      // A file that shall lie in the sorted folder itself, and does, stays.
      const std::string& folder = rows_.at(*item.source_path).target_folder;
      // If the answer sent the file to a folder and settling left it in place, the wish is refused
      // and the person is told why. A file that already lies where it belongs is no refusal, and
      // one that was to stay anyway isn't mentioned.
      const bool was_to_move = !folder.empty() && folder != kTopFolder;
      if (was_to_move && !says_filed(item.reason)) {
        change.refused.push_back(std::move(item));
      } else if (!place_of(item).stays) {
        item.target_folder = place_of(item).folder;  // For whoever takes it in again.
        change.left_in_place.push_back(std::move(item));
      }
    }
    return change;
  }

  SortToPlan& sort_;
  const ShownPlaces& places_;
  // In lower case, because allow_named_folder() looks for lower-case folder names in it.
  const std::string wish_;
  KnownFolders known_;
  std::vector<FolderChange> folder_changes_;  // The longest paths first.
  std::map<std::string, SortingPlan> rows_;   // By path. Without a folder the file stays where it lies.
};

SortToPlan sort_of(Database& db, PlanChangeRequest& request, const Run& run) {
  SortToPlan sort;
  sort.files = as_input_files(std::move(request.files));
  add_relative_dirs(sort.files, request.base_path);
  sort.contexts = prepare_files_for_models(db, sort.files, run);
  sort.prompt = request.plan_wish;  // Applying the plan is held to it.
  sort.folder = request.base_path;
  sort.change = request.wish;
  sort.rename = true;
  sort.existing_folders = folders_in(request.base_path);
  PreviewRequest list;
  list.allowed_folders = request.allowed_folders;
  // Files that fit none of the allowed folders then have kNoMatchingFolder as their fallback,
  // instead of one folder of the list being chosen for them.
  list.leave_unmatched = true;
  list.strict_subfolder_match = request.strict_subfolder_match;
  sort.folders = constraint_of_request(list, sort.existing_folders);
  // Added only after the constraint is made, which must know the folders that are really there,
  // not those that the plan would create.
  std::ranges::copy(request.plan.new_folders, std::back_inserter(sort.existing_folders));
  return sort;
}

struct Answer {
  ChangeReply reply;
  size_t told = 0;
};

constexpr std::string_view kOnceMore = R"(

You have answered so:
{}

That isn't the format: {}. Write the same answer once more in it, and change no decision.)";

// Names that match nothing go before a fault in the format, as the model can correct them when it
// sees them listed.
std::string fault_in(const ChangeReply& reply) {
  if (reply.unmet.empty()) return reply.plan.fault;
  return R"("sortingPlan" names single files, "folderChanges" names folders with their whole path, and these )"
         "are none: " +
         json::to_json_string(reply.unmet);
}

ChangeReply read_or_ask_once_more(LLMService& models, LLMRequest question, const SortToPlan& sort,
                                  const ShownPlaces& places, const std::string& wish, const Run& run) {
  // Stands outside the try block: if the first call fails, ask() decides whether to try with less.
  // A failure of the second call only means that the first answer is used.
  const std::string answer = models.llm_generate(question, run).content;
  ChangeReply reply = read_change(answer, sort, places, wish);
  const std::string fault = fault_in(reply);
  if (fault.empty()) return reply;
  question.user_prompt += fmt::format(kOnceMore, answer, fault);
  try {
    ChangeReply again = read_change(models.llm_generate(question, run).content, sort, places, wish);
    // The second answer replaces the first if it can be read at all, even if it still names things
    // that aren't there. There is no third question.
    if (!again.is_unreadable()) return again;
  } catch (const LLMError& error) {
    log_warn("The answer about a plan's change is read as it is: {}", loggable_text(error));
  } catch (const UnusableReply&) {  // It is empty.
  }
  return reply;
}

std::vector<std::string> unfinished_in(const std::filesystem::path& folder) {
  constexpr size_t kMost = 5;
  std::vector<std::string> names;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    const std::string_view name = entry.name();
    // Of the names that count as hidden or junk, those with a leading dot and the system's own
    // files are taken out. What remains is told as unfinished downloads, five at most.
    const bool is_unfinished = entry.kind == FileKind::kFile && is_hidden_or_junk_name(name) &&
                               !name.starts_with('.') && !is_system_junk_file(name);
    if (is_unfinished) names.emplace_back(name);
    return names.size() < kMost ? WalkStep::kOn : WalkStep::kStop;
  });
  return names;
}

// A model that can't take so much at once is told less.
Answer ask(LLMService& models, const PlanChangeRequest& request, const SortToPlan& sort,
           const ShownPlaces& places, const Run& run) {
  const LLMStrategy strategy = models.current_llm_strategy();
  const bool is_far_away = strategy == LLMStrategy::kByok || is_cloud_model(strategy);
  // Holds views into `request`, which therefore must stay unchanged while questions are written
  // from it.
  const ChangeWish wish{request.wish, request.plan_wish, request.last_change, request.copies,
                        unfinished_in(request.base_path)};
  for (size_t room = is_far_away ? kRoom : kRoomNearby;; room /= 2) {
    ChangeQuestion question = change_question(sort, places, wish, room);
    LLMRequest asked;
    asked.task_type = TaskType::kSortIterate;
    asked.system_prompt = sort_system_prompt(folder_language(request.language));
    asked.user_prompt = std::move(question.text);
    // The length of the answer is planned for 50 rows at most, even if thousands of files are
    // told, because the model is to name only what changes.
    asked.max_tokens = longest_plan(std::min(question.told, kMostRows), true);
    asked.response_format = ResponseFormat::kJson;
    try {
      return {read_or_ask_once_more(models, std::move(asked), sort, places, request.wish, run),
              question.told};
    } catch (const LLMError& error) {
      // Only a question that was too large is written anew, with half the room and so fewer files.
      // Any other failure, or too little room left, ends the loop with an error.
      if (is_too_much_at_once(error, question.told) && room / 2 >= kLeastRoom) continue;
      throw Error(meaning(error.sentence(), fmt::format("LLM request failed: {}", error.what())));
    }
  }
}

// "By year instead", of a plan by type: that is known without a model, as such a plan is.
std::optional<std::string> wish_for_facts(const PlanChangeRequest& request) {
  if (!request.allowed_folders.empty()) return std::nullopt;
  const std::string_view folder = last_name(request.base_path).value_or("");
  const auto needs_facts_alone = [&](const std::string& words) {
    const auto wish = without_model::read_wish(words, folder);
    return wish && wish->needs_facts_alone();
  };
  const std::string whole = request.plan_wish + "\n" + request.wish;
  // The new words must do without a model both alone and together with the plan's wish. The joined
  // text is what the new plan will be made for.
  return needs_facts_alone(request.wish) && needs_facts_alone(whole) ? std::optional(whole) : std::nullopt;
}

}  // namespace

PlanChange iterate_sort(Database& db, LLMService& models, PlanChangeRequest request, const Run& run) {
  if (auto wish = wish_for_facts(request)) {
    PlanChange change;
    change.new_plan = std::move(wish);
    return change;
  }
  SortToPlan sort = sort_of(db, request, run);
  // Comes after sort_of(), which still needs the plan's new folders; here the plan is moved away.
  const ShownPlaces places = shown_places(std::move(request.plan), sort.files);
  std::set<std::string> folders(sort.existing_folders.begin(), sort.existing_folders.end());
  for (const auto& [path, place] : places)
    if (!place.stays && !place.folder.empty()) folders.insert(place.folder);
  // Folders that files are planned to go to count as existing from here on, so Changing also
  // brings a model's spelling of them to the planned one. The set removes those that are in both.
  sort.existing_folders.assign(folders.begin(), folders.end());
  try {
    auto [reply, told] = ask(models, request, sort, places, run);
    if (reply.is_unreadable()) reply.plan.refuse_without_plan();
    const std::string message = std::move(reply.message);
    // An undo is believed only if there is a change to take back, which is also the only case in
    // which the question offers it.
    const bool undo = reply.undo && !request.last_change.empty();
    std::optional<std::string> new_plan = std::move(reply.new_plan);
    // A model that was told only the beginning of a long wish knows only that.
    if (new_plan && (new_plan->empty() || request.plan_wish.size() > kLongestWish))
      new_plan = trim(request.plan_wish + "\n" + request.wish);
    // Taken out, like the values above, before settle() gets the rest of the reply.
    std::vector<std::string> unmet = std::move(reply.unmet);
    PlanChange change = Changing(sort, places, request.wish).settle(std::move(reply));
    change.unmet = std::move(unmet);
    change.undo = undo;
    change.new_plan = std::move(new_plan);
    if (!message.empty()) change.message = message;
    // This can count below zero only if files were told that have no place, and in_order() leaves
    // those out.
    change.untold = places.size() - told;
    return change;
  } catch (const UnusableReply& error) {
    throw Error(meaning(Sentence(kModelUnreadable, {{"words", error.what()}}),
                        fmt::format("Failed to parse iteration response: {}", error.what())));
  }
}

}  // namespace quorva
