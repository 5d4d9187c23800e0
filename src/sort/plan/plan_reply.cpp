#include "sort/plan/plan_reply.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <utility>

#include "base/text.h"
#include "llm/protocol/reply.h"

namespace quorva {
namespace {

using json::Value;
template <size_t N>
using Keys = std::array<std::string_view, N>;

constexpr Keys<7> kFolderKeys{"targetFolder", "target_folder", "target",  "folder",
                              "destination",  "newFolder",     "category"};
constexpr Keys<5> kNameKeys{"rename", "renamed_file", "newName", "new_name", "newFileName"};
constexpr Keys<2> kPathKeys{"sourcePath", "source_path"};
constexpr Keys<9> kFileKeys{"file",      "fileId", "file_id", "fileName", "filename",
                            "file_name", "name",   "path",    "id"};
constexpr Keys<2> kLeftKeys{"leftInPlace", "left_in_place"};
// Around rows. Any other key above a list of files is the name of their folder.
constexpr Keys<12> kWrappers{"sortingPlan", "sorting_plan", "plan", "result", "results",  "files",
                             "items",       "rows",         "data", "output", "response", "moves"};
constexpr Keys<2> kNewFolderKeys{"newFolders", "new_folders"};

template <size_t N>
bool is_one_of(const Keys<N>& keys, std::string_view key) {
  return std::ranges::find(keys, key) != keys.end();
}

// What stands at the first of the keys that is there, when it is a text.
template <size_t N>
const std::string* text_of(const Value& object, const Keys<N>& keys) {
  for (const std::string_view key : keys) {
    if (const Value* value = object.find(key); value && !value->is_null()) return value->get<std::string>();
  }
  return nullptr;
}

std::optional<std::string> copy_of(const std::string* text) {
  return text ? std::optional(*text) : std::nullopt;
}

std::optional<Sentence> words_of(const std::string* reason) {
  return reason ? std::optional(Sentence(*reason)) : std::nullopt;
}

class RowReader {
 public:
  explicit RowReader(const FileRefIndex& files) : files_(files) {}

  std::vector<SortingPlan> rows;
  std::vector<LeftInPlaceItem> left;
  std::vector<SortingPlan> only_names;

  void read(const Value& value, bool is_left = false) {
    if (const auto* elements = value.get<Value::Array>()) {
      for (const Value& element : *elements) read(element, is_left);
    } else if (const auto* text = value.get<std::string>()) {
      if (is_left && files_.contains(*text)) left.push_back({*text, std::nullopt, std::nullopt});
    } else if (const auto* members = value.get<Value::Object>()) {
      read_object(value, *members, is_left);
    }
  }

 private:
  void read_object(const Value& object, const Value::Object& members, bool is_left) {
    const auto [file, path] = file_of(object, members);
    if (is_left) {
      if (file) return leave(*file, text_of(object, Keys<1>{"reason"}), path);
    } else if (const std::string* folder = text_of(object, kFolderKeys)) {
      if (file) return add(object, *file, path, *folder);
      for (const auto& [key, member] : members) read_files(member, *folder);
      return;
    } else if (file && files_.contains(*file) && text_of(object, kNameKeys)) {
      only_names.push_back(row_of(object, *file, path, ""));
      return;
    }
    for (const auto& [key, member] : members) {
      if (is_one_of(kNewFolderKeys, key)) continue;
      if (is_one_of(kLeftKeys, key)) {
        read(member, true);
      } else if (const auto* folder = member.get<std::string>();
                 folder && !is_left && files_.has_exactly(key)) {
        rows.push_back({key, *folder, {}, {}, {}, {}});
      } else if (is_left || is_one_of(kWrappers, key) || !read_files(member, key)) {
        read(member, is_left);
      }
    }
  }

  // Which text of the object means its file: that under the key that was asked for, or any other.
  std::pair<const std::string*, std::optional<std::string>> file_of(const Value& object,
                                                                    const Value::Object& members) const {
    const std::string* named = text_of(object, kFileKeys);
    if (const std::string* path = text_of(object, kPathKeys); path && !path->empty())
      return {named && !named->empty() ? named : path, *path};
    for (const std::string_view key : kFileKeys) {
      const std::string* text = text_of(object, Keys<1>{key});
      if (text && files_.contains(*text)) return {text, std::nullopt};
    }
    for (const auto& [key, member] : members) {
      const auto* text = member.get<std::string>();
      const bool is_another = is_one_of(kFolderKeys, key) || is_one_of(kNameKeys, key) || key == "reason";
      if (text && !is_another && files_.contains(*text)) return {text, std::nullopt};
    }
    return {named && !named->empty() ? named : nullptr, std::nullopt};
  }

  void leave(const std::string& file, const std::string* reason, const std::optional<std::string>& path) {
    left.push_back({file, words_of(reason), path});
  }

  void add(const Value& object, const std::string& file, const std::optional<std::string>& path,
           const std::string& folder) {
    rows.push_back(row_of(object, file, path, folder));
  }

  static SortingPlan row_of(const Value& object, const std::string& file,
                            const std::optional<std::string>& path, const std::string& folder) {
    return {.file = file,
            .target_folder = folder,
            .rename = copy_of(text_of(object, kNameKeys)),
            .reason = words_of(text_of(object, Keys<1>{"reason"})),
            .fallback_routed = std::nullopt,
            .source_path = path};
  }

  // A list of files that all go into one folder. False when it is none.
  bool read_files(const Value& list, const std::string& folder) {
    const auto* elements = list.get<Value::Array>();
    if (!elements || elements->empty()) return false;
    const auto names_file = [&](const Value& element) {
      if (const auto* text = element.get<std::string>()) return files_.contains(*text);
      const auto* members = element.get<Value::Object>();
      return members && !text_of(element, kFolderKeys) && file_of(element, *members).first;
    };
    if (std::ranges::none_of(*elements, names_file)) return false;
    for (const Value& element : *elements) {
      if (const auto* text = element.get<std::string>()) {
        rows.push_back({*text, folder, {}, {}, {}, {}});
      } else if (const auto* members = element.get<Value::Object>()) {
        const auto [file, path] = file_of(element, *members);
        if (file) add(element, *file, path, folder);
      }
    }
    return true;
  }

  const FileRefIndex& files_;
};

}  // namespace

PlanReply read_plan_reply(std::string_view reply, FileRefIndex& files) {
  if (trim(reply).empty()) throw UnusableReply("empty response");
  const std::vector<Value> values = values_in_reply(reply);
  if (values.empty()) throw UnusableReply("parse: there is no JSON in it");

  PlanReply plan;
  // The last one first: what stands before it may be a draft, and a file has one row.
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    RowReader found(files);
    found.read(*value);
    claim_files(found.rows, files);
    for (SortingPlan& row : found.rows) {
      if (row.source_path) continue;
      ++(files.contains(row.file) ? plan.repeated : plan.unknown);
      for (std::string& path : files.unclear(row.file)) plan.unclear.insert(std::move(path));
    }
    std::erase_if(found.rows, [](const SortingPlan& row) { return !row.source_path; });
    for (LeftInPlaceItem& item : found.left)
      item.source_path = files.claim_file_ref(item.file, item.source_path);
    std::erase_if(found.left, [](const LeftInPlaceItem& item) { return !item.source_path; });
    claim_files(found.only_names, files);
    std::erase_if(found.only_names, [](const SortingPlan& row) { return !row.source_path; });
    // People read its name as it is, not as the model wrote it.
    for (SortingPlan& row : found.only_names) row.file = files.name_of(*row.source_path);
    for (SortingPlan& row : found.rows) row.file = files.name_of(*row.source_path);
    for (LeftInPlaceItem& item : found.left) item.file = files.name_of(*item.source_path);
    const auto prepend = [](auto& all, auto& some) {
      all.insert(all.begin(), std::move_iterator(some.begin()), std::move_iterator(some.end()));
    };
    prepend(plan.rows, found.rows);
    prepend(plan.left_in_place, found.left);
    prepend(plan.only_names, found.only_names);
  }
  const auto names_plan = [&] {
    return !find_in_reply(reply, {"sortingPlan", "sorting_plan", "leftInPlace", "left_in_place"}).is_null();
  };
  if (plan.is_empty() && plan.only_names.empty() && plan.unknown == 0 && !names_plan())
    throw UnusableReply("there is no plan in it");
  return plan;
}

}  // namespace quorva
