/*
 * Turns the text of a model's answer into a PlanReply. The loose JSON values in it are gathered
 * under one list, WrittenPlan picks out the rows and the items that stay, and WrittenRow reads the
 * keys of one of them. Clear rows go into the plan, while the others wait as strange ones. Then
 * the files are claimed through one FileRefIndex in a fixed order: clear rows and items that stay
 * come first, strange rows last. Names are tidied at the end, when each row that is left has a
 * path.
 */
#include "sort/plan/plan_reply.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "base/text.h"
#include "llm/protocol/loose_json.h"
#include "llm/protocol/reply.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/kept_names.h"
#include "sort/plan/reasons.h"

namespace quorva {
namespace {

constexpr size_t kLongestRow = 300;
constexpr std::string_view kNoRows = R"(it has no "sortingPlan" whose rows say "file" and "targetFolder")";
constexpr std::string_view kStrangeRow = R"(this row doesn't say "file" and "targetFolder": {})";
constexpr std::string_view kNoFiles = "its rows name none of these files for sure";

std::optional<std::string> text_in(const LooseJson& value) {
  return value.is_text() ? std::optional(value.text) : std::nullopt;
}

// Empty for null, false and "N/A", but not for ".". Nothing for a list.
std::optional<std::string> folder_in(const LooseJson& value) {
  // The caller counts this as has_more. An empty list has no members and goes on to the checks of
  // its text.
  if (!value.members.empty()) return std::nullopt;
  const bool is_top = without_outer_slashes(trim(value.text)) == kTopFolder;
  const bool is_truth = !value.is_text() && (value.text == "true" || value.text == "false");
  // The top folder is asked for first, so "." keeps its text whatever says_nothing makes of it. A
  // bare false gives "", while "false" in quotes is left to says_nothing.
  return !is_top && (is_truth || value.is_null() || says_nothing(value.text)) ? "" : value.text;
}

struct WrittenRow {
  std::optional<std::string> file, source_path, folder, new_name, reason;
  bool has_more = false;  // Under keys of its own. Without a folder, that may be one.

  explicit WrittenRow(const LooseJson& row) {
    for (const auto& [written, value] : row.members) {
      const std::string key = reply_key(written);
      if (key == "file" || key == "file id") {
        file = text_in(value);
      } else if (key == "source path") {
        source_path = text_in(value);
      } else if (key == "target folder") {
        folder = folder_in(value);
        // A folder told as a list leaves the row without one. If that weren't noted, is_clear
        // would take the row for a file that stays.
        has_more |= !folder;
      } else if (key == "rename" || key == "renamed file" || key == "new name") {
        new_name = text_in(value);
      } else if (key == "reason") {
        reason = text_in(value);
      } else {
        has_more |= !value.is_null();
      }
    }
  }

  bool names_file() const { return file && !trim(*file).empty(); }
  // {"file": "a.txt"} is clear and stays where it lies. {"file": "a.txt", "group": "Bills"} isn't,
  // because "group" may mean the folder.
  bool is_clear() const { return names_file() && (folder || !has_more); }
};

// The rows of a reply, wherever they lie in it. Of several plans the last counts, because drafts come first.
struct WrittenPlan {
  // Pointers into the value that find_in was given, which must outlive the plan.
  std::vector<const LooseJson*> rows, left_in_place;
  bool is_there = false;

  void find_in(const LooseJson& value) {
    // A fresh plan for each level keeps rows and left_in_place of the same object together. Once
    // found, it replaces what earlier values gave, and nothing below it is searched.
    WrittenPlan own;
    for (const auto& [written, list] : value.members) {
      const std::string key = reply_key(written);
      if (key == "sorting plan") own.take(list, own.rows);
      if (key == "left in place") own.take(list, own.left_in_place);
    }
    const auto is_row = [](const LooseJson::Member& member) {
      const WrittenRow row(member.value);
      return row.names_file() && (row.folder || row.new_name);
    };
    // Without either key, a list is the plan if one member names a file and gives a folder or a
    // new name. All members are taken then, and those that name no file end up among the strange
    // rows.
    if (!own.is_there && std::ranges::any_of(value.members, is_row)) own.take(value, own.rows);
    if (own.is_there) {
      *this = std::move(own);
    } else {
      for (const auto& [_, part] : value.members) find_in(part);
    }
  }

 private:
  void take(const LooseJson& list, std::vector<const LooseJson*>& taken) {
    is_there = true;
    if (WrittenRow(list).names_file()) return taken.push_back(&list);  // The only one.
    for (const auto& [_, row] : list.members) taken.push_back(&row);
  }
};

// A file keeps its name where the new one is that, or the one by which the model calls the file.
void keep_names(std::vector<SortingPlan>& rows, std::string_view wish) {
  // Without a slash rfind gives npos, and npos + 1 is 0, so "a.txt" comes back whole.
  const auto name_in = [](std::string_view path) { return path.substr(path.rfind('/') + 1); };
  const bool is_about_spelling = speaks_of_spelling(wish);
  for (SortingPlan& row : rows) {
    if (!row.rename) continue;
    // match has dropped the rows without a path, so it can be read here unasked.
    const std::string_view own = name_in(*row.source_path);
    const auto is_kept = [&](std::string_view known) {
      return is_kept_name(name_in(*row.rename), known, is_about_spelling);
    };
    if (is_kept(own) || is_kept(name_in(row.file))) row.rename = own;
  }
}

// Gives each row and item its file, and drops those that have none.
void match(PlanReply& plan, FileRefIndex& files) {
  claim_files(plan.rows, files);
  for (LeftInPlaceItem& item : plan.left_in_place) {
    item.source_path = files.claim_file_ref(item.file, item.source_path);
    if (!item.source_path) plan.unknown_left.push_back(item.file);
  }
  // A set, so that a name which stands in ten rows is looked up once.
  std::set<std::string> unmatched;
  for (SortingPlan& row : plan.rows) {
    // What stays by its path leaves a bare name to the other file.
    if (row.source_path || files.claim_for(row, std::nullopt)) continue;
    if (files.contains(row.file))
      ++plan.repeated;
    else
      plan.unknown.push_back(row.file);
    unmatched.insert(row.file);
  }
  for (const std::string& file : unmatched)
    for (std::string& path : files.unclear(file)) plan.unclear.emplace(std::move(path), kUnmatched);
  const auto has_none = [](const auto& row) { return !row.source_path; };
  std::erase_if(plan.rows, has_none);
  std::erase_if(plan.left_in_place, has_none);
}

}  // namespace

void PlanReply::refuse_without_plan() const {
  // {"sortingPlan": []} leaves the fault empty and passes. A reply without any plan has kNoRows as
  // its fault and is refused.
  if (size() == 0 && !fault.empty()) throw UnusableReply("there is no plan in it");
}

PlanReply read_plan_reply(std::string_view reply, std::span<const InputFile> input, std::string_view wish) {
  if (trim(reply).empty()) throw UnusableReply("empty response");
  LooseJson whole;
  // Rows that stand side by side without brackets around them, as {…} {…}, are thus found like a
  // list of rows.
  whole.kind = LooseJson::kList;
  for (LooseJson& value : loose_values_in_reply(reply)) whole.members.push_back({"", std::move(value)});
  WrittenPlan written;
  written.find_in(whole);

  PlanReply plan;
  if (!written.is_there) plan.fault = kNoRows;
  const auto reason_of = [](const WrittenRow& row) {
    return row.reason ? std::optional(Sentence(*row.reason)) : std::nullopt;
  };
  std::vector<WrittenRow> strange;
  for (const LooseJson* said : written.rows) {
    const WrittenRow row(*said);
    if (row.is_clear()) {
      plan.rows.push_back(
          {*row.file, row.folder.value_or(""), row.new_name, reason_of(row), {}, row.source_path});
      continue;
    }
    // The first strange row stands for all of them in the fault, cut to kLongestRow characters.
    if (strange.empty())
      plan.fault =
          fmt::format(kStrangeRow, first_characters(json::to_json_string(strictly(*said)), kLongestRow));
    strange.push_back(row);
  }
  for (const LooseJson* said : written.left_in_place) {
    const WrittenRow item(*said);
    // A plain "a.txt" in the list has no "file" key, so its own text is the name.
    plan.left_in_place.push_back({item.file.value_or(said->text), reason_of(item), item.source_path});
  }

  FileRefIndex files(input);
  match(plan, files);
  // Comes after match, so that clear rows have the first claim to a file.
  for (const WrittenRow& row : strange) {
    const auto path = files.claim_file_ref(row.file.value_or(""), row.source_path, false);
    if (path) plan.unclear.emplace(*path, kNoFolderNamed);
  }
  // The fault is still empty, so all rows were clear, and yet match found no file for any of them.
  if (plan.size() == 0 && plan.fault.empty() && !written.rows.empty()) {  // "all", "*": it may mean any.
    plan.fault = kNoFiles;
    for (const InputFile& file : input) plan.unclear.emplace(file.path(), kUnmatched);
  }
  // Must run before row.file is replaced below, because it compares the new name with the one that
  // the model used.
  keep_names(plan.rows, wish);
  // People read its name as it is, not as the model wrote it.
  for (SortingPlan& row : plan.rows) row.file = files.name_of(*row.source_path);
  for (LeftInPlaceItem& item : plan.left_in_place) item.file = files.name_of(*item.source_path);
  return plan;
}

}  // namespace quorva
