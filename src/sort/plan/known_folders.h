// The folders that a plan may mean, and how one of them is known when somebody writes it a little otherwise:
// "taxes and fees" is "Taxes & Fees", "Mums recipes" is "Mum’s recipes", "Lucia" is "Lucía", "Insurances" is
// "Insurance". So a sort makes no second one.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

namespace quorva {

// The same for all ways to write one path: letter case, apostrophes, dashes, blanks, and "&" for "and" in the
// languages of the pages.
std::string folder_key(std::string_view path);

class KnownFolders {
 public:
  void add(std::string_view folder);  // And those above it.
  // The same, but one that is written without accents or in the plural is another: "Bills" beside "Bill".
  void add_as_written(std::string_view folder);

  bool has(std::string_view folder) const { return names_.contains(folder_key(folder)); }
  // The folder with each name as it is known. One that fits two folders, or none, stays as it is written.
  std::string as_known(std::string_view folder) const;

 private:
  using Names = std::unordered_map<std::string, std::set<std::string, std::less<>>>;
  Names names_;                  // The last ones, by the keys.
  Names names_without_accents_;  // The same, for those who write none.
  Names names_in_singular_;
};

// A list of folders of which a plan must name one. There a shortened path is the only one that it fits:
// "Bread" is "Recipes/Bread". Accents and an "s" at the end don't count either.
class ListedFolders {
 public:
  void add(const std::string& folder);
  void add_in_brief(const std::string& folder);  // "Pension" for "Pension (Czech)", unless that is one, too.

  // Also "Recipes/Bread/2024" for "Bread/2024". Nothing when it fits none, or several.
  std::optional<std::string> only_one_meant(std::string_view folder) const;

 private:
  using Paths = std::unordered_map<std::string, std::set<std::string>>;
  Paths by_end_;  // Whole paths, by the keys of their ends.
  Paths by_end_in_brief_;
};

}  // namespace quorva
