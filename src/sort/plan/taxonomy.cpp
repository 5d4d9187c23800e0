/*
 * Reads the folder trees in a model's reply and refuses those that can't hold the files. Both
 * parsers find the list in the reply, normalize its folders and drop repeated ones; then
 * accept_folders checks their number and room, and adds a catch-all folder. A refusal is thrown as
 * TaxonomyRejection: the parser of a single tree lets it through, the one of several options goes
 * on with the next. Trees that come through fitting_tree directly pass the same checks.
 */
#include "sort/plan/taxonomy.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "llm/protocol/reply.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

// At 120 files a folder, one such placeholder makes room for 120,000 files.
constexpr uint64_t kFoldersOfNamedPlaceholder = 1000;

bool is_catch_all(std::string_view folder) {
  return equal_but_ascii_case(folder, kCatchAllFolder);
}

// The result lies inside `object`, which must outlive it. A missing key and a value that is no
// list are refused alike.
const json::Value::Array& list_in(const json::Value& object, std::string_view key) {
  const json::Value* value = object.find(key);
  const auto* list = value ? value->get<json::Value::Array>() : nullptr;
  if (!list) throw TaxonomyRejection("unparseable");
  return *list;
}

std::vector<std::string> read_folders(const json::Value::Array& list, const FoldersThere& there) {
  std::vector<std::string> folders;
  std::set<std::string_view> known;
  folders.reserve(list.size());  // `known` looks into it.
  for (const json::Value& element : list) {
    const auto* text = element.get<std::string>();
    const std::string_view folder = text ? without_outer_slashes(trim(*text)) : std::string_view();
    if (folder.empty()) continue;
    // Compared only after this, so two spellings that become the same path count once.
    folders.push_back(normalize_folder_template(folder, there));
    if (!known.insert(folders.back()).second) folders.pop_back();
  }
  return folders;
}

// A folder with both kinds of placeholder counts as a named one. With 3 years, a plain folder, a
// dated and a named one make 1 + 3 + 1000 = 1004.
uint64_t capacity_of(std::span<const std::string> folders, uint64_t years) {
  uint64_t capacity = 0;
  for (const std::string& folder : folders) {
    capacity += path_has_brace_segment(folder)      ? kFoldersOfNamedPlaceholder
                : path_has_template_segment(folder) ? std::max<uint64_t>(years, 1)
                                                    : 1;
  }
  return capacity;
}

std::vector<std::string> accept_folders(std::vector<std::string> folders, uint64_t files, uint64_t years) {
  // One folder for every 50 files begun, but the limit is never below 100 or above 400: 1,000
  // files allow 100 folders, 6,001 allow 121.
  const uint64_t most = std::min<uint64_t>(400, std::max<uint64_t>(100, (files + 49) / 50));
  if (folders.size() < 2) throw TaxonomyRejection("too_few_folders", folders.size());
  if (folders.size() > most) throw TaxonomyRejection("too_many_folders", folders.size());

  const uint64_t capacity = capacity_of(folders, years);
  // Two plain folders have room for 240 files, so 241 are refused.
  if (files > kFewFiles && files > capacity * kFullFolder) {
    log_warn(
        "planned sort: rejecting degenerate taxonomy ({} folders, capacity {} for {} files, over {} "
        "files/folder) — falling back to the serial engine",
        folders.size(), capacity, files, kFullFolder);
    throw TaxonomyRejection("too_dense", folders.size());
  }
  // Added behind the checks, so it neither saves a tree of one folder nor counts as room. Only a
  // whole path matches: "Misc/Uncategorized" isn't enough.
  if (std::ranges::none_of(folders, is_catch_all)) folders.emplace_back(kCatchAllFolder);
  return folders;
}

TaxonomyOption read_option(const json::Value& option, uint64_t files, uint64_t years,
                           const FoldersThere& there) {
  const std::string* label = option.text_at("/label");
  return fitting_tree(Sentence(label && !trim(*label).empty() ? std::string(trim(*label)) : "Option"),
                      read_folders(list_in(option, "folders"), there), files, years);
}

}  // namespace

const json::Record TaxonomyOption::record{
    "TaxonomyOption",
    json::field("id", &TaxonomyOption::id),
    json::field("label", &TaxonomyOption::label),
    json::phrase_field("labelPhrase", &TaxonomyOption::label),
    json::field("folders", &TaxonomyOption::folders),
    json::field("top_level", &TaxonomyOption::top_level),
    json::field("templated", &TaxonomyOption::templated),
    json::field("named", &TaxonomyOption::named),
};

std::string catch_all_folder_of(std::span<const std::string> folders) {
  const auto found = std::ranges::find_if(folders, is_catch_all);
  return found == folders.end() ? std::string(kCatchAllFolder) : *found;
}

std::vector<std::string> parse_taxonomy_folders(std::string_view reply, uint64_t files, uint64_t years,
                                                const FoldersThere& there) {
  return accept_folders(read_folders(list_in(find_in_reply(reply, {"folders"}), "folders"), there), files,
                        years);
}

TaxonomyOption fitting_tree(Sentence label, std::vector<std::string> folders, uint64_t files,
                            uint64_t years) {
  TaxonomyOption tree;
  tree.label = std::move(label);
  tree.folders = accept_folders(std::move(folders), files, years);
  // Taken from the accepted folders, so an added catch-all is among them.
  tree.top_level = distinct_top_level_roots(tree.folders);
  tree.templated = std::ranges::any_of(tree.folders, path_has_template_segment);
  tree.named = std::ranges::any_of(tree.folders, path_has_brace_segment);
  return tree;
}

std::vector<TaxonomyOption> parse_taxonomy_options(std::string_view reply, uint64_t files, uint64_t years,
                                                   const FoldersThere& there) {
  // Kept in a variable because `list` refers into it.
  const json::Value object = find_in_reply(reply, {"options"});
  const json::Value::Array& list = list_in(object, "options");
  std::vector<TaxonomyOption> options;
  // Sets, so the same folders in another order are the same tree.
  std::set<std::set<std::string>> known;
  std::optional<TaxonomyRejection> first;
  for (size_t i = 0; i < list.size(); ++i) {
    try {
      TaxonomyOption option = read_option(list[i], files, years, there);
      if (!known.emplace(option.folders.begin(), option.folders.end()).second) continue;
      // Counts accepted options only: when the second of three is refused, the third gets id 1,
      // its place in `options`.
      option.id = options.size();
      options.push_back(std::move(option));
    } catch (const TaxonomyRejection& rejection) {
      log_warn("taxonomy option {} rejected ({})", i, rejection.what());
      if (!first) first.emplace(rejection);
    }
  }
  if (options.empty()) throw first.value_or(TaxonomyRejection("unparseable"));
  return options;
}

std::vector<std::string> distinct_top_level_roots(std::span<const std::string> folders) {
  std::vector<std::string> roots;
  // The empty name counts as known, so a folder that is empty or begins with "/" adds no root.
  std::set<std::string_view> known{""};
  for (const std::string& folder : folders) {
    const std::string_view root = std::string_view(folder).substr(0, folder.find('/'));
    if (known.insert(root).second) roots.emplace_back(root);
  }
  return roots;
}

}  // namespace quorva
