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
#include "sort/plan/customers.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"
#include "sort/plan/kept_names.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/plan_reply.h"
#include "sort/plan/reasons.h"
#include "sort/plan/reply_mentions.h"
#include "sort/plan/reply_words.h"
#include "sort/planners/asked_form.h"
#include "sort/planners/companions.h"
#include "sort/planners/plan_prompts.h"
#include "sort/prepare/plain_wish.h"
#include "sort/preview/change_question.h"
#include "sort/preview/folder_constraint.h"
#include "sort/preview/settled_plan.h"

namespace quorva {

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
constexpr size_t kLeastRoom = 4'000;
constexpr size_t kMostRows = 50;  // That an answer surely has room for.

bool says_filed(const std::optional<Sentence>& reason) {
  return reason && reason->code == kAlreadyFiled.code;
}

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
};

// The folders of the plan, as an answer calls them.
class PlannedFolders {
 public:
  explicit PlannedFolders(const ShownPlaces& places) : places_(places) {
    std::set<std::string> folders;
    for (const auto& [path, place] : places)
      if (!place.stays || place.is_filed) folders.emplace(without_outer_slashes(place.folder));
    folders.erase("");
    folders_ = folder_paths_with_ancestors(std::vector(folders.begin(), folders.end()));
  }

  // By its path, or by its last name alone where no other folder of the plan has it.
  std::string called(std::string_view written) const {
    return only_one([&](std::string_view path, std::string_view name) {
      return 2 * same_name_ignoring_slashes(path, written) + same_name_ignoring_slashes(name, written);
    });
  }

  // Or by words that no other has: "Recipes" is "My recipes".
  std::string meant(std::string_view written) const {
    const std::set<std::string> words = words_of(written);
    const std::string folder = called(written);
    if (!folder.empty() || words.empty()) return folder;
    return only_one([&](std::string_view, std::string_view name) {
      return int(std::ranges::includes(words_of(name), words));
    });
  }

  // "The knitting" does, "all others" doesn't.
  bool may_have(std::string_view written) const {
    const std::set<std::string> words = words_of(written);
    return std::ranges::any_of(places_, [&](const auto& file) {
      const auto& [path, place] = file;
      return std::ranges::any_of(words_of(path.substr(path.rfind('/') + 1) + " " + place.folder),
                                 [&](const std::string& word) { return words.contains(word); });
    });
  }

 private:
  static std::set<std::string> words_of(std::string_view text) {
    const std::vector<std::string> words = name_words(text);
    return {words.begin(), words.end()};
  }

  // The one that fits best. `fit`: 0 if it doesn't at all.
  std::string only_one(auto fit) const {
    std::string best;
    int most = 0;
    for (const std::string& folder : folders_) {
      const int fits = fit(folder, std::string_view(folder).substr(folder.rfind('/') + 1));
      if (fits >= std::max(most, 1)) best = fits > most ? folder : "";
      most = std::max(most, fits);
    }
    return best;
  }

  const ShownPlaces& places_;
  std::vector<std::string> folders_;
};

// What stands under the key, wherever that lies: the last one, because drafts come first. It is taken out, so
// that the reader of rows doesn't take it for one.
void take(LooseJson& value, const std::string& key, LooseJson& found) {
  std::erase_if(value.members, [&](LooseJson::Member& member) {
    const bool is_it = reply_key(member.key) == key;
    if (is_it) found = std::move(member.value);
    return is_it;
  });
  for (LooseJson::Member& member : value.members) take(member.value, key, found);
}

// [{"from":"Work","to":"Job"}], which models also write as {"Work":"Job"}, ["Work","Job"] and "Work -> Job".
void add_folder_changes(const LooseJson& value, const KnownFolders& shown,
                        std::vector<FolderChange>& changes) {
  for (const std::string_view arrow : kArrows) {
    const size_t at = value.is_text() ? value.text.find(arrow) : std::string::npos;
    if (at == std::string::npos) continue;
    changes.push_back({std::string(trim(std::string_view(value.text).substr(0, at))),
                       std::string(trim(std::string_view(value.text).substr(at + arrow.size())))});
    return;
  }
  // {"from": ["Work", "Pay"], "to": "Job"}
  const auto to =
      std::ranges::find(value.members, "to", [](const auto& member) { return reply_key(member.key); });
  if (to != value.members.end() && to->value.is_text() &&
      value.members.front().value.kind == LooseJson::kList) {
    for (const auto& [_, from] : value.members.front().value.members)
      changes.push_back({from.text, to->value.text});
    return;
  }
  std::vector<const LooseJson::Member*> texts;
  bool is_pair = true;
  for (const LooseJson::Member& member : value.members) {
    const size_t before = changes.size();
    add_folder_changes(member.value, shown, changes);
    const std::string word = reply_key(member.key);
    const bool is_beside = says(word, ReplyWord::kReason) || says(word, ReplyWord::kAction) || word == "type";
    if (!member.value.is_text() || changes.size() > before || is_beside) continue;
    texts.push_back(&member);
    is_pair &= !shown.has(member.key);
  }
  if (is_pair && texts.size() == 2) {
    if (says(reply_key(texts[1]->key), ReplyWord::kBeside)) std::swap(texts[0], texts[1]);
    changes.push_back({texts[0]->value.text, texts[1]->value.text});
  } else {
    for (const LooseJson::Member* text : texts) changes.push_back({text->key, text->value.text});
  }
}

bool speaks_of(const std::string& wish, const std::string& text) {
  return to_lower(wish).find(to_lower(text)) != std::string::npos;
}

// "Letters" in the place of a file means all that goes there, and so does {"Letters": "Mail"} where the wish
// speaks of "Mail". That is taken out.
void take_folders(LooseJson& value, bool is_left, const FileRefIndex& files, const KnownFolders& shown,
                  const PlannedFolders& planned, const std::string& wish, ChangeReply& reply) {
  std::erase_if(value.members, [&](LooseJson::Member& member) {
    auto& [key, said] = member;
    const bool stays = is_left || reply_key(key) == "left in place" || says_it_stays(said.text);
    if (said.is_text() && !files.named(said.text) && !planned.called(key).empty()) {
      if (stays || speaks_of(wish, said.text))
        reply.folders.push_back({key, stays ? "" : said.text});
      else
        reply.unmet.push_back(key);
      return true;
    }
    std::string named = is_left && key.empty() ? said.text : "", to;
    for (const auto& [part, text] : said.members) {
      if (text.is_text() && says(reply_key(part), ReplyWord::kFile)) named = text.text;
      if (text.is_text() && says(reply_key(part), ReplyWord::kFolder)) to = text.text;
    }
    // {"op": "rename", "folder": "Letters", "new_name": "Mail"}
    std::vector<FolderChange> changes;
    if (named.empty() && !stays && (key.empty() || said.kind == LooseJson::kObject))
      add_folder_changes(said, shown, changes);
    if (changes.size() == 1 && !planned.called(changes[0].from).empty() && speaks_of(wish, changes[0].to)) {
      reply.folders.push_back(std::move(changes[0]));
      return true;
    }
    const auto holds_more = [](const LooseJson::Member& part) { return !part.value.members.empty(); };
    if (named.empty() || std::ranges::any_of(said.members, holds_more)) {
      take_folders(said, stays, files, shown, planned, wish, reply);
      return false;
    }
    if (files.named(named)) return false;
    const std::string folder = planned.called(named);
    if (!folder.empty() && (stays || !to.empty())) {
      reply.folders.push_back({folder, stays ? "" : to});
      return true;
    }
    if (!stays || planned.may_have(named)) reply.unmet.push_back(named);
    return false;
  });
}

// Folders of the plan that stand anywhere else, unless they are places of the files that it names.
void note_others(const LooseJson& value, const PlannedFolders& planned, const std::set<std::string>& places,
                 std::vector<std::string>& unmet) {
  for (const auto& [key, said] : value.members) {
    const std::string word = reply_key(key);
    if (word == "new folders" || word == "target folder") continue;
    for (std::string_view text : {std::string_view(key), std::string_view(said.text)}) {
      for (const std::string_view arrow : kArrows) text = trim(text.substr(0, text.find(arrow)));
      const std::string folder = planned.called(text);
      const bool is_place = std::ranges::any_of(places, [&](const std::string& place) {
        return same_name_ignoring_slashes(place, folder) || is_path_under(folder, place);
      });
      if (!folder.empty() && !is_place && std::ranges::find(unmet, folder) == unmet.end())
        unmet.push_back(folder);
    }
    note_others(said, planned, places, unmet);
  }
}

bool is_true(const Value& value) {
  const Value truth = fitted(value, json::type_of<bool>);
  return truth.get<bool>() && *truth.get<bool>();
}

std::optional<std::string> new_plan_in(const Value& value) {
  if (is_true(value)) return "";
  const auto* wish = value.get<std::string>();
  const bool has_words =
      wish && !says_nothing(trim(*wish)) && !fitted(value, json::type_of<bool>).get<bool>();
  return has_words ? std::optional(std::string(trim(*wish))) : std::nullopt;
}

ChangeReply read_change(std::string_view text, const SortToPlan& sort, const ShownPlaces& places,
                        const std::string& wish) {
  std::vector<LooseJson> values = loose_values_in_reply(text);
  const auto taken_loosely = [&](const char* key) {
    LooseJson found;
    for (LooseJson& value : values) take(value, key, found);
    return found;
  };
  const auto taken = [&](const char* key) { return strictly(taken_loosely(key)); };
  ChangeReply reply;
  KnownFolders shown;
  for (const std::string& folder : sort.existing_folders) shown.add(folder);
  add_folder_changes(taken_loosely("folder changes"), shown, reply.folders);
  reply.undo = is_true(taken("undo"));
  reply.new_plan = new_plan_in(taken("new plan"));
  const Value message = taken("message");
  const auto* words = message.get<std::string>();
  if (words && !says_nothing(*words) && !words->starts_with("what can't be done, and why"))
    reply.message = trim(*words);

  FileRefIndex refs(sort.files);
  const PlannedFolders planned(places);
  for (LooseJson& value : values) take_folders(value, false, refs, shown, planned, wish, reply);
  std::erase_if(reply.folders, [&](FolderChange& change) {
    auto& [from, to] = change;
    if (from.empty() && !to.empty() && !says_nothing(to) && !says_it_stays(to))
      throw UnusableReply("its change of a folder says no folder");
    if (says_left_here(to) || (says_it_stays(to) && !speaks_of(wish, to))) to.clear();
    const std::string folder = planned.meant(from);
    const size_t slash = folder.rfind('/');
    const bool is_name = (from + to).find('/') == std::string::npos && !to.empty();
    if (is_name && slash != std::string::npos) to.insert(0, folder, 0, slash + 1);
    if (folder.empty() && !from.empty()) reply.unmet.push_back(from);
    from = folder;
    return folder.empty();
  });

  if (trim(text) == "{}") return reply;  // All that is empty was to be left out.
  KnownBefore known{.folders = sort.existing_folders, .wish = wish};
  for (const auto& [path, place] : places) known.places.emplace(path, place.folder);
  try {
    reply.plan = read_plan_reply(values, refs, known);
  } catch (const UnusableReply&) {
    // No rows are needed beside any of these.
    if (reply.folders.empty() && reply.unmet.empty() && reply.message.empty() && !reply.undo &&
        !reply.new_plan)
      throw;
  }
  std::set<std::string> used;
  const auto use = [&](const auto& rows) {
    for (const auto& row : rows) used.insert(places.find(*row.source_path)->second.folder);
  };
  use(reply.plan.rows);
  use(reply.plan.left_in_place);
  use(reply.plan.only_names);
  for (const SortingPlan& row : reply.plan.rows) used.insert(row.target_folder);
  for (const LooseJson& value : values) note_others(value, planned, used, reply.unmet);
  if (reply.unmet.empty()) return reply;
  reply.message.clear();  // Perhaps that it is done.
  // A name that no file has may mean any. It is told by itself.
  if (reply.plan.unclear.size() == places.size()) reply.plan.unclear.clear();
  return reply;
}

// --- What becomes of it ---

class Changing {
 public:
  Changing(SortToPlan& sort, const ShownPlaces& places, std::string_view wish)
      : sort_(sort), places_(places), wish_(to_lower(wish)) {
    for (const std::string& folder : sort.existing_folders) known_.add(folder);
  }

  // What is said of a file by name wins over what is said of its folder, and then its companions follow it.
  PlanChange settle(ChangeReply reply) {
    set_folder_changes(std::move(reply.folders));
    for (SortingPlan& row : reply.plan.only_names) {
      row.target_folder = changed_folder(place_of(row)).value_or(shown_folder(place_of(row)));
      add(std::move(row));
    }
    for (SortingPlan& row : reply.plan.rows) add(std::move(row));
    for (LeftInPlaceItem& item : reply.plan.left_in_place)
      add({item.file, "", {}, std::move(item.reason), {}, item.source_path});
    for (const auto& [path, why] : reply.plan.unclear)
      add({path, shown_folder(places_.find(path)->second), {}, {}, {}, path});
    take_companions_along();
    change_folders();

    PreviewRunState plan;
    for (auto& [path, row] : rows_) {
      if (row.target_folder.empty() && !row.rename) {
        if (!place_of(row).stays) plan.left_in_place.push_back({row.file, row.reason, path});
        continue;
      }
      if (is_as_shown(row)) continue;
      allow_named_folder(row.target_folder);
      believe_person(path);
      plan.rows.push_back(row);
    }
    PlanChange change = sort_out(settle_plan(std::move(plan), sort_));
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
      if (file == rows_.end() || rows_.contains(files[i])) continue;
      SortingPlan row;
      row.source_path = files[i];
      row.file = files[i].lexically_relative(sort_.folder);
      const bool are_together = place_of(row).folder == place_of(file->second).folder &&
                                place_of(row).stays == place_of(file->second).stays;
      if (!are_together) continue;
      follow(row, file->second);
      rows_.emplace(files[i], std::move(row));
    }
  }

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
    return folder == other || folder.starts_with(other + "/");
  }

  void set_folder_changes(std::vector<FolderChange> changes) {
    folder_changes_ = std::move(changes);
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
    if (place.stays && !place.is_filed) return std::nullopt;
    const std::string_view folder = without_outer_slashes(place.folder);
    const auto change = std::ranges::find_if(folder_changes_, [&](const FolderChange& each) {
      return lies_in(folder, each.from) && !(lies_in(each.to, each.from) && lies_in(folder, each.to));
    });
    if (change == folder_changes_.end()) return std::nullopt;
    return change->to.empty() ? "" : change->to + std::string(folder.substr(change->from.size()));
  }

  void change_folders() {
    for (const InputFile& file : sort_.files) {
      const auto place = places_.find(file.path());
      if (place == places_.end() || rows_.contains(place->first)) continue;
      const auto folder = changed_folder(place->second);
      if (!folder) continue;
      const auto reason = folder->empty() ? std::nullopt : place->second.reason;
      add({relative_ref_key(file), *folder, {}, reason, {}, place->first});
    }
  }

  void allow_named_folder(std::string_view written) {
    if (!sort_.folders) return;
    const std::string folder = known_.as_known(without_outer_slashes(written));
    const std::string name = to_lower(folder.substr(folder.rfind('/') + 1));
    std::vector<std::string>& allowed = sort_.folders->folders;
    if (name.empty() || wish_.find(name) == std::string::npos) return;
    if (std::ranges::find(allowed, folder) == allowed.end()) allowed.push_back(folder);
  }

  // Their words tell as much about a file as what stands in it: whose it is, and where it belongs unread.
  void believe_person(const std::string& path) {
    std::string& known = sort_.contexts[path].summary.emplace(sort_.contexts[path].summary.value_or(""));
    known.append("\n").append(wish_);
  }

  PlanChange sort_out(SettledPlan settled) const {
    PlanChange change;
    std::erase_if(settled.rows, [&](const SortingPlan& row) { return is_as_shown(row); });
    change.sorting_plan = std::move(settled.rows);
    for (LeftInPlaceItem& item : settled.left_in_place) {
      // A file that shall lie in the sorted folder itself, and does, stays.
      const std::string& folder = rows_.at(*item.source_path).target_folder;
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
  list.leave_unmatched = true;
  list.strict_subfolder_match = request.strict_subfolder_match;
  sort.folders = constraint_of_request(list, sort.existing_folders);
  std::ranges::copy(request.plan.new_folders, std::back_inserter(sort.existing_folders));
  return sort;
}

struct Answer {
  std::string text;
  size_t told = 0;
};

constexpr std::string_view kOnceMore = R"(

You have answered so:
{}

That isn't the format{}. Write the same answer once more in it, and change no decision.)";

// Else the model may mean something else by it than we read; see planners/asked_form.h.
bool is_as_asked(const std::string& answer, const SortToPlan& sort) {
  std::vector<LooseJson> values = loose_values_in_reply(answer);
  if (values.size() != 1) return false;
  LooseJson& value = values.front();
  LooseJson folders, others;
  take(value, "folder changes", folders);
  for (const char* key : {"undo", "new plan", "message"}) take(value, key, others);
  const auto is_change = [](const LooseJson::Member& change) {
    const auto& members = change.value.members;
    return members.size() == 2 && reply_key(members[0].key) == "from" && reply_key(members[1].key) == "to";
  };
  const auto is_empty = [](const LooseJson::Member& member) {
    return member.value.members.empty() && says_nothing(member.value.text);
  };
  return std::ranges::all_of(folders.members, is_change) &&
         (std::ranges::all_of(value.members, is_empty) ||
          has_asked_form(values, FileRefIndex(sort.files), sort.existing_folders));
}

std::vector<std::string> unmet_in(const std::string& answer, const SortToPlan& sort,
                                  const ShownPlaces& places, const std::string& wish) {
  try {
    return read_change(answer, sort, places, wish).unmet;
  } catch (const UnusableReply&) {  // Which is no answer as it was asked for.
    return {};
  }
}

std::string ask_once_more(LLMService& models, LLMRequest question, const std::string& answer,
                          const std::vector<std::string>& unmet, const Run& run) {
  const std::string names =
      unmet.empty() ? ""
                    : ", and these are no files or folders of the plan, or it isn't clear where they go: " +
                          json::to_json_string(unmet);
  question.user_prompt += fmt::format(kOnceMore, answer, names);
  try {
    const std::string again = models.llm_generate(question, run).content;
    const json::Value change =
        find_in_reply(again, {"sortingPlan", "leftInPlace", "folderChanges", "newPlan", "undo", "message"});
    return change.is_null() ? answer : again;
  } catch (const LLMError& error) {
    log_warn("The answer about a plan's change is read as it is: {}", loggable_text(error));
    return answer;
  }
}

std::vector<std::string> unfinished_in(const std::filesystem::path& folder) {
  constexpr size_t kMost = 5;
  std::vector<std::string> names;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    const std::string_view name = entry.name();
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
  const ChangeWish wish{request.wish, request.plan_wish, request.last_change, request.copies,
                        unfinished_in(request.base_path)};
  for (size_t room = is_far_away ? kRoom : kRoomNearby;; room /= 2) {
    ChangeQuestion question = change_question(sort, places, wish, room);
    LLMRequest asked;
    asked.task_type = TaskType::kSortIterate;
    asked.system_prompt = sort_system_prompt(folder_language(request.language));
    asked.user_prompt = std::move(question.text);
    asked.max_tokens = longest_plan(std::min(question.told, kMostRows), true);
    asked.response_format = ResponseFormat::kJson;
    try {
      std::string answer = models.llm_generate(asked, run).content;
      const std::vector<std::string> unmet = unmet_in(answer, sort, places, request.wish);
      if (!unmet.empty() || !is_as_asked(answer, sort))
        answer = ask_once_more(models, std::move(asked), answer, unmet, run);
      return {std::move(answer), question.told};
    } catch (const LLMError& error) {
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
  const ShownPlaces places = shown_places(std::move(request.plan), sort.files);
  std::set<std::string> folders(sort.existing_folders.begin(), sort.existing_folders.end());
  for (const auto& [path, place] : places)
    if (!place.stays && !place.folder.empty()) folders.insert(place.folder);
  sort.existing_folders.assign(folders.begin(), folders.end());
  const Answer answer = ask(models, request, sort, places, run);
  try {
    ChangeReply reply = read_change(answer.text, sort, places, request.wish);
    const std::string message = std::move(reply.message);
    const bool undo = reply.undo && !request.last_change.empty();
    std::optional<std::string> new_plan = std::move(reply.new_plan);
    // A model that was told only the beginning of a long wish knows only that.
    if (new_plan && (new_plan->empty() || request.plan_wish.size() > kLongestWish))
      new_plan = trim(request.plan_wish + "\n" + request.wish);
    std::vector<std::string> unmet = std::move(reply.unmet);
    PlanChange change = Changing(sort, places, request.wish).settle(std::move(reply));
    change.unmet = std::move(unmet);
    change.undo = undo;
    change.new_plan = std::move(new_plan);
    if (!message.empty()) change.message = message;
    change.untold = places.size() - answer.told;
    return change;
  } catch (const UnusableReply& error) {
    throw Error(meaning(Sentence(kModelUnreadable, {{"words", error.what()}}),
                        fmt::format("Failed to parse iteration response: {}", error.what())));
  }
}

}  // namespace quorva
