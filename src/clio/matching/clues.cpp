/*
 * Draws clues to a file's client and matter from its path, name, subject, summary and entities: a
 * text of search words, and pairs of an initial and a surname. Both use the same folders: the
 * outer ones are cut off, generic names dropped, and the nearest put first. Finding a subject
 * works apart from this, on the lines of an excerpt alone.
 */
#include "clio/matching/clues.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <array>

#include "base/patterns.h"
#include "base/text.h"
#include "clio/matching/names.h"
#include "files/paths/file_names.h"

namespace quorva::clio {

const json::Record EntityRef::record{
    "EntityRef",
    json::field("kind", &EntityRef::kind),
    json::field("value", &EntityRef::value),
};

// `summary`, which the functions below also read, is no field here, so this record does not carry
// it.
const json::Record FileForMatching::record{
    "FileForMatching",
    json::field("file_id", &FileForMatching::file_id),
    json::field("name", &FileForMatching::name),
    json::field("path", &FileForMatching::path),
    json::field("doc_type", &FileForMatching::doc_type).defaulted(),
    json::field("entities", &FileForMatching::entities).defaulted(),
    json::field("subject", &FileForMatching::subject).defaulted(),
    json::field("root", &FileForMatching::root).defaulted(),
};

namespace {

using Names = std::vector<std::string_view>;

constexpr size_t kMostSubjectCharacters = 200;
// The outermost folder that is left is kept besides these, which makes four at most.
constexpr size_t kNearestFolders = 3;

constexpr auto kSubjectPrefixes =
    std::to_array<std::string_view>({"re:", "re :", "subject:", "in re:", "regarding:"});

// Each has the name of an account or a volume below it.
constexpr auto kFoldersOfSystems = std::to_array<std::string_view>({"users", "home", "volumes"});

// They say nothing about a client or a matter.
constexpr auto kGenericFolders = std::to_array<std::string_view>({"users",        "home",
                                                                  "volumes",      "documents",
                                                                  "document",     "desktop",
                                                                  "downloads",    "dropbox",
                                                                  "google drive", "my drive",
                                                                  "onedrive",     "icloud drive",
                                                                  "box",          "box sync",
                                                                  "shared",       "shared folder",
                                                                  "files",        "file",
                                                                  "scans",        "scanned",
                                                                  "scan",         "temp",
                                                                  "tmp",          "inbox",
                                                                  "outbox",       "to sort",
                                                                  "to file",      "to review",
                                                                  "unsorted",     "unfiled",
                                                                  "misc",         "miscellaneous",
                                                                  "new folder",   "untitled folder",
                                                                  "archive",      "archives",
                                                                  "backup",       "backups",
                                                                  "old",          "quorva uploaded",
                                                                  "clients",      "client",
                                                                  "matters",      "matter",
                                                                  "cases",        "case",
                                                                  "customers",    "customer",
                                                                  "projects",     "project",
                                                                  "firm",         "practice",
                                                                  "legal",        "law",
                                                                  "work",         "active",
                                                                  "closed",       "current",
                                                                  "open",         "archived"});

// "S. Hartley", "J. R. Smith" and "S O'Brien"; "Hartley, S." But an "a" is an article, and "Hartley v
// Hartley" a case.
constinit const FixedPattern kLetterBefore(
    R"((?<![\p{L}\p{N}'’])(?![av][^\p{L}])(\p{L})[.\s_-]+(?:\p{L}[.\s_-]+)*(?:\p{L}['’])?(\p{L}{2,}))");
// Here the name is group 1 and the letter group 2, the reverse of the pattern above. The letter
// must stand alone: no letter, digit or apostrophe may follow, so "Smith O'Brien" does not give
// "O" as an initial of Smith.
constinit const FixedPattern kLetterBehind(
    R"((?<!\p{L})(\p{L}{2,})[,\s_]+(?![av](?!\p{L}))(\p{L})(?![\p{L}\p{N}'’]))");

// Short words lead to any matter.
std::string telling_words(std::string_view text) {
  constexpr size_t kShort = 3;  // Bytes: those of other scripts are longer.
  std::string telling;
  for (const std::string_view word : words(text)) {
    // "the" is dropped and "deed" kept. Each word brings its own leading space, so the result can
    // be appended to other text as it is.
    if (word.size() > kShort) telling.append(" ").append(word);
  }
  return telling;
}

// Prefixes count only at the start of the line, which the caller has trimmed. That is why "in re:"
// needs an entry besides "re:".
std::optional<std::string> subject_in_line(std::string_view line) {
  for (const std::string_view prefix : kSubjectPrefixes) {
    // A line shorter than the prefix gives a shorter piece and so cannot be equal. After a match,
    // cutting off the prefix is within range.
    if (!equal_but_ascii_case(line.substr(0, prefix.size()), prefix)) continue;
    const std::string_view subject = trim(line.substr(prefix.size()));
    // The cut to 200 characters comes before the spaces are joined, so doubled spaces use up part
    // of it.
    if (!subject.empty()) return single_spaced(first_characters(subject, kMostSubjectCharacters));
  }
  return std::nullopt;
}

// Empty names are dropped, so "/a//b/" gives a and b. ".." is dropped too, not resolved. The names
// are views into `path`, which must outlive them.
Names names_in(std::string_view path) {
  Names names = split(path, '/');
  std::erase_if(names, [](std::string_view name) { return name.empty() || name == "." || name == ".."; });
  return names;
}

// The entries of `known` must be in lower case, as only the name is lowered.
bool is_among(const auto& known, std::string_view name) {
  return std::ranges::count(known, to_lower(trim(name))) > 0;
}

// How many of the outer folders tell nothing. Below a root "Home" is a folder like any other.
size_t count_outer_folders(const Names& folders, const std::optional<std::string>& root) {
  if (root) {
    const Names outer = names_in(*root);
    // True when the root's names are the first of the folders, compared whole and with their case.
    // The root /Users/ann/Work and a file in /Users/ann/Work/Hartley give 3, which leaves Hartley.
    // A root that does not fit falls through to the folders of systems.
    if (std::ranges::mismatch(outer, folders).in1 == outer.end()) return outer.size();
  }
  const auto found =
      std::ranges::find_if(folders, [](auto name) { return is_among(kFoldersOfSystems, name); });
  // The 2 covers the system's folder and the account or volume below it, besides what stands
  // before them: /Users/ann/Hartley gives 2. The minimum is for a path that ends at the system's
  // folder, where /Volumes alone gives 1.
  return found == folders.end() ? 0 : std::min<size_t>(found - folders.begin() + 2, folders.size());
}

}  // namespace

// The first line with a subject wins. A bare "Re:" has none, so the search goes on with the next
// line.
std::optional<std::string> subject_in(std::string_view excerpt) {
  for (const std::string_view line : split(excerpt, '\n')) {
    if (auto subject = subject_in_line(trim(line))) return subject;
  }
  return std::nullopt;
}

std::vector<std::string> folder_context_names(const FileForMatching& file) {
  Names folders = names_in(file.path);
  // The last name is the file's own.
  if (!folders.empty()) folders.pop_back();
  // The count is never more than the number of folders, so the range is valid.
  folders.erase(folders.begin(), folders.begin() + count_outer_folders(folders, file.root));
  // Must follow the cut above: "users" is generic too, and if it were gone already, the account's
  // name below it would no longer be recognised and would stay as a clue.
  std::erase_if(folders, [](auto name) { return trim(name).empty() || is_among(kGenericFolders, name); });

  // Reversed, so that the folder nearest to the file comes first. The names are copied into
  // strings here and no longer depend on the path.
  std::vector<std::string> context(folders.rbegin(), folders.rend());
  // Keeps the three nearest and the outermost: f, e, d, c, b, a becomes f, e, d, a. With four
  // names the range is empty and all stay.
  if (context.size() > kNearestFolders) context.erase(context.begin() + kNearestFolders, context.end() - 1);
  return context;
}

// The order counts for a reader that stops early, as clio_matters_fts_query does after 64 words:
// the file's name comes first, the entities last. Only the summary is rid of its short words.
std::string matter_search_text(const FileForMatching& file) {
  std::string text =
      fmt::format("{} {} {} {}", name_stem(file.name), fmt::join(folder_context_names(file), " "),
                  file.subject.value_or(""), file.doc_type.value_or(""));
  text += telling_words(file.summary.value_or(""));
  for (const EntityRef& entity : file.entities) text += " " + entity.value;
  return text;
}

// Takes the summary whole, since telling_words would drop the single letters that are looked for
// here.
std::vector<ShortName> short_names(const FileForMatching& file) {
  std::vector<std::string> texts = folder_context_names(file);
  texts.emplace_back(name_stem(file.name));
  texts.push_back(file.subject.value_or(""));
  texts.push_back(file.summary.value_or(""));
  for (const EntityRef& entity : file.entities) texts.push_back(entity.value);
  std::vector<ShortName> names;
  const auto add = [&](std::string_view letter, std::string_view name) {
    // Lowered before the comparison, so "S. Hartley" and "s hartley" make one entry.
    ShortName found{to_lower(letter), to_lower(name)};
    if (std::ranges::count(names, found) == 0) names.push_back(std::move(found));
  };
  // Each text is searched by itself, so a letter at the end of one cannot be paired with a name at
  // the start of the next.
  for (const std::string& text : texts) {
    // "J. R. Smith" gives j and smith, as further initials are skipped. "S O'Brien" gives s and
    // brien, because the pattern leaves the "O'" out of the name.
    for (const PatternMatch& found : kLetterBefore->find_all(text)) add(found.groups[1], found.groups[2]);
    // The groups are swapped to match this pattern: "Hartley, S." also gives s and hartley.
    for (const PatternMatch& found : kLetterBehind->find_all(text)) add(found.groups[2], found.groups[1]);
  }
  return names;
}

}  // namespace quorva::clio
