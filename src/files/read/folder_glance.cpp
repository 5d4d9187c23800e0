/*
 * Looks over folders by names, sizes and tags, without reading what the files hold: it counts the
 * files directly in one, finds files below it by words in their names, or collects the tags that
 * files carry. For the search, the words and the file names both go through `plain`, so case and
 * accents don't matter. Each word then has to match through has_word or, if it names a month,
 * through another name of that month. Limits on depth, entries and results bound the search.
 */
#include "files/read/folder_glance.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>
#include <set>

#include "base/paths.h"
#include "base/text.h"
#include "base/written_dates.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "os/file_facts.h"
#include "os/file_tags.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

bool is_shown(std::string_view name) {
  return !name.starts_with('.') && !is_system_junk_file(name);
}

constexpr uint32_t kDeepestNamed = 10;
// Counts each entry the search meets, also folders and what it skips.
constexpr uint64_t kMostNamesRead = 300'000;
constexpr size_t kShortWord =
    4;  // Bytes. "tax" is no part of "syntax", but "vertrag" is one of "Mietvertrag".

std::string plain(std::string_view text) {
  return to_lower(without_accents(text));
}

// In Korean, whose letters stand apart here, and in Chinese: whoever looks for 전세계약서 finds "전세
// 계약서.txt".
bool needs_no_blanks(std::string_view word) {
  // The cast matters where char is signed, since such bytes would be negative there. In UTF-8,
  // characters from U+1000 on begin with 0xE1 or more, among them the separate Korean letters;
  // plain Latin, Greek and Cyrillic begin lower. The word must not be empty.
  return static_cast<unsigned char>(word.front()) >= 0xE1;
}

bool has_word(const std::string& name, const std::string& word) {
  if (needs_no_blanks(word))
    return fmt::format("{}", fmt::join(words(name), "")).find(word) != std::string::npos;
  // A longer word may stand anywhere in the name, a short one only at the start of a word: "tax"
  // finds "taxes.pdf".
  if (word.size() > kShortWord) return name.find(word) != std::string::npos;
  return std::ranges::any_of(words(name), [&](std::string_view part) { return part.starts_with(word); });
}

// "Gas bill dec.pdf" is that of December. None for a word that is no month.
std::vector<std::string> other_names_of_month(const std::string& word) {
  for (int month = 1; month <= 12; ++month) {
    std::vector<std::string> names = names_of_month(month);
    if (std::ranges::find(names, word) != names.end()) return names;
  }
  return {};
}

// Compares whole words, so "dec" is found in "gas bill dec" but not in "decor".
bool has_one_of(const std::string& name, const std::vector<std::string>& months) {
  if (months.empty()) return false;
  const std::vector<std::string_view> parts = words(name);
  return std::ranges::find_first_of(parts, months) != parts.end();
}

}  // namespace

DirectoryScanResult scan_directory_fast(const fs::path& folder, uint64_t max_files) {
  DirectoryScanResult result;
  const auto count = [&](const fs::path& file) {
    const auto facts = file_facts(file);
    // Empty files don't count, but one whose facts can't be read does.
    if (facts && facts->size == 0) return;
    // Counting goes on past the limit: with a max_files of 2 and three files, total_count becomes
    // 3 while `files` holds 2.
    if (result.total_count++ < max_files) result.files.push_back(file.native());
  };
  if (!is_shown(last_name(folder.native()).value_or(""))) return result;
  // The path may name a file instead of a folder; then that file itself is counted.
  if (const auto facts = file_facts(folder); facts && facts->kind == FileKind::kFile) count(folder);
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    if (!entry.error && entry.kind == FileKind::kFile && is_shown(entry.name())) count(entry.path);
    return WalkStep::kOn;
  });
  return result;
}

std::vector<std::string> find_by_name(const fs::path& folder, std::string_view text, uint64_t max_files) {
  std::vector<std::string> found;
  std::map<std::string, std::vector<std::string>> wanted;
  for (const std::string& word : distinct_lowercase_words(plain(text)))
    wanted.emplace(word, other_names_of_month(word));
  // Without this, a text with no words would match every file, as all_of is true for an empty map.
  if (wanted.empty()) return found;
  uint64_t read = 0;
  walk(folder, {.max_depth = kDeepestNamed, .one_volume = true}, [&](const WalkEntry& entry) {
    if (found.size() >= max_files || ++read > kMostNamesRead) return WalkStep::kStop;
    const std::string_view called = entry.name();
    // Comes before the test for files, so that hidden, program and system folders are skipped as
    // well.
    if (!is_shown(called) || is_program_folder_name(called) || is_protected_system_folder(called))
      return WalkStep::kSkip;
    if (entry.error || entry.kind != FileKind::kFile) return WalkStep::kOn;
    const std::string name = plain(called);
    const auto has = [&](const auto& word) {
      return has_word(name, word.first) || has_one_of(name, word.second);
    };
    // Every word has to match, in any order: "december gas" finds "Gas bill dec.pdf", the first
    // word through the other names of its month.
    if (std::ranges::all_of(wanted, has)) found.push_back(entry.path.native());
    return WalkStep::kOn;
  });
  return found;
}

std::vector<std::string> list_known_finder_tags(const fs::path& folder, uint32_t max_depth,
                                                bool include_hidden) {
  check_folder_exists(folder);
  // The set keeps each tag once and sorts them by their bytes.
  std::set<std::string> known;
  walk(folder, {.max_depth = max_depth}, [&](const WalkEntry& entry) {
    if (!include_hidden && entry.name().starts_with('.')) return WalkStep::kSkip;
    if (entry.kind != FileKind::kFile) return WalkStep::kOn;
    for (std::string& tag : read_file_tags(entry.path)) known.insert(std::move(tag));
    return WalkStep::kOn;
  });
  return {known.begin(), known.end()};
}

const json::Record DirectoryScanResult::record{
    "DirectoryScanResult",
    json::field("files", &DirectoryScanResult::files),
    json::field("totalCount", &DirectoryScanResult::total_count),
};

}  // namespace quorva
