/*
 * Walks the tree into a flat list of folders, groups them by parent and compares the names of
 * siblings pair by pair. Names are first reduced to their core words, without marks of copying,
 * and years are kept apart. Folders that are alike, directly or through others, form one cluster
 * with a suggested name. Groups hold pointers into the scanned list, and names are views into its
 * paths, so that list must not change until the clusters are made.
 */
#include "sort/tidy/folder_clusters.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <numeric>
#include <string>
#include <tuple>
#include <utility>

#include "base/characters.h"
#include "base/text.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "sort/tidy/program_folders.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Words = std::vector<std::string>;

// In small letters, because they are compared with words that lower_words() has made.
constexpr std::array<std::string_view, 6> kCopyWords = {"copy", "copie", "kopie", "copia", "kopia", "cópia"};
constexpr size_t kMostSamples = 8;
// This and the next two count characters, not bytes.
constexpr size_t kFewestForPlural = 3;
constexpr size_t kFewestForTypo = 5;
constexpr size_t kFewestForFront = 3;

// --- Words of a name ---

Words lower_words(std::string_view name) {
  const std::string lower = to_lower(name);
  const std::vector<std::string_view> found = words(lower);
  return {found.begin(), found.end()};
}

// Only the digits 0 to 9. Empty text is no number, so "()" is not cut from a name.
bool is_number(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

bool is_copy_word(std::string_view word) {
  return std::ranges::count(kCopyWords, word) > 0;
}

// Also "2023年"
bool is_year_word(std::string_view word) {
  for (const std::string_view unit : {"年", "년"}) {
    if (word.ends_with(unit)) word.remove_suffix(unit.size());
  }
  // The size is in bytes and the unit is already gone. From 1900 to 2099: "1999" is a year, "2100"
  // is not.
  return word.size() == 4 && is_number(word) && (word.starts_with("19") || word.starts_with("20"));
}

// "Photos" for "Photos (2) (3)"
std::string_view without_numbers_behind(std::string_view name) {
  name = trim(name);
  while (name.ends_with(')')) {
    const size_t begin = name.rfind('(');
    if (begin == std::string_view::npos) break;
    // The length leaves out both parentheses: in "Photos (2)", 10 bytes with "(" at 7, it is 10 -
    // 7 - 2 = 1. "Photos (old)" stays as it is.
    if (!is_number(trim(name.substr(begin + 1, name.size() - begin - 2)))) break;
    name = trim(name.substr(0, begin));
  }
  return name;
}

// "photos" for "Copy of Photos", "Photos - Copy" and "photos copy 2"
Words core_words(std::string_view name) {
  const Words all = lower_words(without_numbers_behind(name));
  Words core = all;
  while (!core.empty()) {
    // A number goes only together with the copy word before it. "Photos 2" keeps its 2.
    if (core.size() >= 2 && is_number(core.back()) && is_copy_word(core[core.size() - 2])) {
      core.resize(core.size() - 2);
    } else if (is_copy_word(core.back())) {
      core.pop_back();
    } else {
      break;
    }
  }
  // Three words at least, so that something is left once "copy of" is gone.
  if (core.size() >= 3 && is_copy_word(core[0]) && core[1] == "of")
    core.erase(core.begin(), core.begin() + 2);
  // A name of nothing but copy words, such as "Copy", keeps them, or it would have no words to
  // compare.
  return core.empty() ? all : core;
}

// --- Comparing ---

// What is asked of a name again and again.
struct ReadName {
  explicit ReadName(std::string_view name) : core(core_words(name)) {
    // From the whole name, since core_words() cuts "(2023)" off. "Photos (2022)" and "Photos
    // (2023)" have the same core and are told apart only by this.
    for (std::string& word : lower_words(name)) {
      if (is_year_word(word)) years.push_back(std::move(word));
    }
    for (const std::string& word : core) joined += word;
  }
  Words core;
  Words years;
  std::string joined;  // The core words without spaces.
};

// Most pairs have nothing in common, and a folder may have thousands of others in it.
bool may_be_typo(std::string_view one, std::string_view other) {
  constexpr size_t kTwoCharacters = 8;
  const size_t shorter = std::min(one.size(), other.size());
  const size_t front = std::ranges::mismatch(one, other).in1 - one.begin();
  const size_t back =
      std::mismatch(one.rbegin(), one.rend(), other.rbegin(), other.rend()).first - one.rbegin();
  return front + back + kTwoCharacters >= shorter;
}

// The pieces are views into the text, which must outlive them.
std::vector<std::string_view> characters(std::string_view text) {
  std::vector<std::string_view> characters;
  for (; !text.empty(); text.remove_prefix(characters.back().size())) {
    characters.push_back(first_characters(text, 1));
  }
  return characters;
}

// Not so a digit, or a character that is a word by itself: 2026年1月 and 2026年11月 are two months.
bool can_slip(std::string_view character) {
  const UChar32 letter = take_character(character);
  return is_letter(letter) && !u_hasBinaryProperty(letter, UCHAR_IDEOGRAPHIC);
}

// One letter too many, or two that changed places.
bool is_typo(std::string_view one, std::string_view other) {
  if (!may_be_typo(one, other)) return false;
  auto shorter = characters(one);
  auto longer = characters(other);
  if (shorter.size() > longer.size()) shorter.swap(longer);
  // In short words one letter often makes another word, so they have to be equal or differ by a
  // plural.
  if (shorter.size() < kFewestForTypo) return false;
  const auto [a, b] = std::ranges::mismatch(shorter, longer);
  const auto rest_is_equal = [&, a = a, b = b](int skipped, int skipped_longer) {
    return std::equal(a + skipped, shorter.end(), b + skipped_longer, longer.end());
  };
  // At the end of the longer one there is no difference at all. Otherwise *b is the first
  // character that differs, and for a length of one more it is the one too many.
  if (b == longer.end() || !can_slip(*b)) return false;
  // "invoce" and "invoice" part at "c" and "i". Without that "i" both go on with "ce".
  if (longer.size() == shorter.size() + 1) return rest_is_equal(0, 1);
  // "invoices" and "invocies" part at "ic" and "ci", and "es" follows in both. The two characters
  // left are checked first, or a[1] could lie behind the end. One letter in place of another is no
  // typo: "house" and "mouse" stay apart.
  const bool has_two_left = longer.size() == shorter.size() && shorter.end() - a >= 2;
  return has_two_left && can_slip(*a) && a[0] == b[1] && a[1] == b[0] && rest_is_equal(2, 2);
}

bool are_words_alike(std::string_view one, std::string_view other) {
  if (one == other) return true;
  // The shorter goes first, so that the plural is found whichever way round the words come.
  if (one.size() > other.size()) std::swap(one, other);
  const std::string_view rest = other.starts_with(one) ? other.substr(one.size()) : "";
  // "box" and "boxes" are alike. "id" and "ids" are not, as "id" has only two characters.
  const bool is_plural = (rest == "s" || rest == "es") && characters(one).size() >= kFewestForPlural;
  return is_plural || is_typo(one, other);
}

bool are_alike(const ReadName& one, const ReadName& other) {
  // The lists must be equal, so "Taxes" and "Taxes 2023" are apart, too.
  if (one.years != other.years) return false;
  // Finds "photo album" and "photoalbum", whose words differ in number.
  if (one.joined == other.joined) return true;
  if (one.core.size() == other.core.size()) {
    return std::ranges::equal(one.core, other.core, are_words_alike);
  }
  // With fewer words, one name must be the exact front of the other, without plurals or typos:
  // "Photos" and "Photos 2" are alike, "Photo" and "Photos 2" are not.
  const auto& [shorter, longer] =
      one.core.size() < other.core.size() ? std::tie(one, other) : std::tie(other, one);
  return std::equal(shorter.core.begin(), shorter.core.end(), longer.core.begin()) &&
         characters(shorter.joined).size() >= kFewestForFront;
}

// --- Folders ---

struct ScannedFolder {
  std::string path;
  size_t parent;                        // Its place in the list.
  std::vector<std::string> files = {};  // The names of those right in it.
  uint64_t file_count = 0;              // With all those below.

  // A view into path, valid while the folder stays in place. Without a slash, npos + 1 wraps to 0
  // and the whole path is the name.
  std::string_view name() const { return std::string_view(path).substr(path.rfind('/') + 1); }
};
using Members = std::vector<const ScannedFolder*>;

// The first is the root itself.
std::vector<ScannedFolder> scan_folders(const fs::path& root) {
  std::vector<ScannedFolder> folders{{root, 0}};
  std::vector<size_t> way{0};  // The folders above the present entry.
  walk(root, {}, [&](const WalkEntry& entry) {
    if (entry.error || to_valid_utf8(entry.name()) != entry.name()) return WalkStep::kSkip;
    // Cuts the way back to the folders above this entry. A file in root/a/b has depth 3, and the
    // way is then root, a and b. This needs a walk that gives a folder before what lies in it.
    way.resize(entry.depth);
    if (entry.kind == FileKind::kFile) folders[way.back()].files.emplace_back(entry.name());
    if (entry.kind != FileKind::kFolder) return WalkStep::kOn;
    // Such a folder isn't listed, and its files count for none of the folders above it.
    const bool stays_whole =
        classify_walk_folder(entry.path) != WalkFolder::kEnter || is_program_folder_name(entry.name());
    if (stays_whole) return WalkStep::kSkip;
    folders.push_back({entry.path, way.back()});
    way.push_back(folders.size() - 1);
    return WalkStep::kOn;
  });
  // Backwards, because a parent stands before its children and each total must be complete before
  // it is passed up. With 1 file in the root, 2 in a and 3 in a/b, the totals are 3 for a/b, 5 for
  // a and 6 for the root. The root is its own parent and must not add itself.
  for (size_t i = folders.size(); i-- > 0;) {
    folders[i].file_count += folders[i].files.size();
    if (i > 0) folders[folders[i].parent].file_count += folders[i].file_count;
  }
  return folders;
}

// Those that are alike, or have others between them that are.
std::vector<Members> join_alike(const Members& siblings) {
  std::vector<ReadName> names;
  for (const ScannedFolder* folder : siblings) names.emplace_back(folder->name());
  std::vector<size_t> joined_to(siblings.size());
  std::iota(joined_to.begin(), joined_to.end(), 0);
  // Follows the links to the one that stands for the group and shortens the way while it goes.
  const auto first_of = [&](size_t i) {
    while (joined_to[i] != i) i = joined_to[i] = joined_to[joined_to[i]];
    return i;
  };
  // "Invoice" and "Invoices Acme" are not alike, but both are like "Invoices", so all three become
  // one group. Pairs already in one group aren't compared again.
  for (size_t i = 0; i < names.size(); ++i) {
    for (size_t k = i + 1; k < names.size(); ++k) {
      if (first_of(i) != first_of(k) && are_alike(names[i], names[k])) joined_to[first_of(k)] = first_of(i);
    }
  }
  std::map<size_t, Members> groups;
  for (size_t i = 0; i < siblings.size(); ++i) groups[first_of(i)].push_back(siblings[i]);
  std::vector<Members> alike;
  for (auto& [first, members] : groups) {
    if (members.size() > 1) alike.push_back(std::move(members));
  }
  return alike;
}

FolderCluster make_cluster(const Members& members) {
  FolderCluster cluster;
  // Most files first, then the longer name in bytes.
  const auto rank = [](const ScannedFolder* folder) {
    return std::pair(folder->file_count, folder->name().size());
  };
  for (const ScannedFolder* folder : members) {
    // The index is taken before the push, so it is the place of this very folder. On a full tie
    // the later one wins. Of "Invoice" and "Invoices" with 12 files each, "Invoices" is suggested.
    if (rank(folder) >= rank(members[cluster.canonical_index]))
      cluster.canonical_index = cluster.folders.size();
    cluster.folders.push_back(folder->path);
    cluster.file_counts.push_back(folder->file_count);
    for (const std::string& file : folder->files) {
      if (cluster.sample_names.size() == kMostSamples) break;
      if (std::ranges::count(cluster.sample_names, file) == 0) cluster.sample_names.push_back(file);
    }
  }
  cluster.suggested_canonical = members[cluster.canonical_index]->name();
  return cluster;
}

// Starts from a 64-bit zero, since std::accumulate sums in the type of its start value.
uint64_t file_count(const FolderCluster& cluster) {
  return std::accumulate(cluster.file_counts.begin(), cluster.file_counts.end(), uint64_t{0});
}

}  // namespace

std::vector<FolderCluster> find_folder_clusters(const fs::path& root) {
  const std::vector<ScannedFolder> folders = scan_folders(root);
  std::map<size_t, Members> siblings;  // By the folder that they lie in.
  for (size_t i = 1; i < folders.size(); ++i) {
    const std::string_view name = folders[i].name();
    // A name without words would have an empty core and so be equal to any other such name.
    if (name.size() >= 2 && !words(name).empty()) siblings[folders[i].parent].push_back(&folders[i]);
  }
  std::vector<FolderCluster> clusters;
  for (const auto& [parent, members] : siblings) {
    for (const Members& alike : join_alike(members)) {
      const auto is_bound = [](const ScannedFolder* folder) { return must_stay_together(folder->path); };
      // One folder that must stay together drops its whole group, not just itself.
      if (std::ranges::none_of(alike, is_bound)) clusters.push_back(make_cluster(alike));
    }
  }
  // Stable, so clusters with equally many files keep the order of their parents in the scan.
  std::ranges::stable_sort(clusters, std::greater(), file_count);
  return clusters;
}

// Compares the two directly. Names that find_folder_clusters() joins only through a third are not
// alike here.
bool are_folder_names_alike(std::string_view one, std::string_view other) {
  return are_alike(ReadName(one), ReadName(other));
}

}  // namespace quorva
