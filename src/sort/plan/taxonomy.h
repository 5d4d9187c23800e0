// Trees of folders that a model has designed for a sort. Those that can't hold the files are refused.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "json/record.h"
#include "json/sentence.h"
#include "sort/plan/folder_templates.h"

namespace quorva {

// A tree shall have room for all files of a sort: a folder is full with so many. Few files fit into any.
inline constexpr uint64_t kFullFolder = 120;
inline constexpr uint64_t kFewFiles = 60;

// The folder for files that fit no other: the tree's own, or what such a folder is called.
inline constexpr std::string_view kCatchAllFolder = "Uncategorized";
std::string catch_all_folder_of(std::span<const std::string> folders);

// Its text is a word for logs and usage events: "unparseable", "too_few_folders", "too_many_folders" or
// "too_dense".
class TaxonomyRejection : public Error {
 public:
  explicit TaxonomyRejection(const char* code, std::optional<uint64_t> folders = std::nullopt)
      : Error(Sentence(code)), folders(folders) {}
  const std::optional<uint64_t> folders;  // How many it had, when it could be read.
};

// The folders of the one tree in the reply, with one for all that fits no other. `files` is how many they
// must hold; with 0 any tree is roomy enough. `years` is how many folders a date placeholder stands for.
std::vector<std::string> parse_taxonomy_folders(std::string_view reply, uint64_t files, uint64_t years,
                                                const FoldersThere& there = {});

// One of the trees among which the person chooses.
struct TaxonomyOption {
  uint64_t id = 0;
  Sentence label;  // A model's own words, or a phrase of sort/plan/reasons.h.
  std::vector<std::string> folders;
  std::vector<std::string> top_level;
  bool templated = false;  // Some folder has a date placeholder,
  bool named = false;      // or a named one.
  static const json::Record record;
};
// The good ones, each once; or the rejection of the first when there is none.
std::vector<TaxonomyOption> parse_taxonomy_options(std::string_view reply, uint64_t files, uint64_t years,
                                                   const FoldersThere& there = {});

// One that the program has drawn by itself. Throws TaxonomyRejection when it can't hold the files.
TaxonomyOption fitting_tree(Sentence label, std::vector<std::string> folders, uint64_t files, uint64_t years);

std::vector<std::string> distinct_top_level_roots(std::span<const std::string> folders);

}  // namespace quorva
