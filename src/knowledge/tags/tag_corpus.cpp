/*
 * Walks a folder and sums up, for each tag found there, the sizes, types, name keywords and some
 * sample names of its files. build_tag_corpus() checks the folder, look_at_tags() hands each
 * tagged file to the gatherer of each of its tags, and store() replaces the folder's rows, one per
 * tag with its profile as JSON. get_tag_corpus() puts a corpus together from those rows without
 * looking at the files. The folder's path as given is the key, so both must be called with the
 * same spelling.
 */
#include "knowledge/tags/tag_corpus.h"

#include <algorithm>

#include <map>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "files/read/walk.h"
#include "os/file_tags.h"

namespace quorva {
namespace {

constexpr size_t kMostSamples = 10;
// A file's score falls with every keyword of the tag that its name lacks, so only the usual ones are kept.
constexpr size_t kMostKeywords = 8;

// Extensions stand without their dot. Several may share a type, as txt and log do, and are then
// counted together. Stored profiles keep the type names, so a change here reaches them only when
// the corpus is built again.
constexpr std::pair<std::string_view, std::string_view> kMimeTypes[] = {
    {"md", "text/markdown"},
    {"txt", "text/plain"},
    {"log", "text/plain"},
    {"csv", "text/csv"},
    {"html", "text/html"},
    {"htm", "text/html"},
    {"json", "application/json"},
    {"pdf", "application/pdf"},
    {"zip", "application/zip"},
    {"doc", "application/msword"},
    {"xls", "application/vnd.ms-excel"},
    {"docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {"xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
    {"jpg", "image/jpeg"},
    {"jpeg", "image/jpeg"},
    {"png", "image/png"},
    {"heic", "image/heic"},
    {"heif", "image/heic"},
    {"mp4", "video/mp4"},
    {"m4v", "video/mp4"},
    {"mov", "video/quicktime"},
};

using Counts = std::map<std::string, uint64_t>;

// The map hands over its entries by name, and the stable sort keeps that order among equal counts.
// So beach 2, paris 5 and rome 2, cut to two, always give paris and beach.
TagProfile::Distribution most_first(const Counts& counts, size_t most) {
  TagProfile::Distribution sorted(counts.begin(), counts.end());
  std::ranges::stable_sort(sorted, std::greater(), [](const auto& entry) { return entry.second; });
  sorted.resize(std::min(most, sorted.size()));
  return sorted;
}

// The files of one tag, as they are met.
class TaggedFiles {
 public:
  void add(const WalkEntry& file, uint64_t size) {
    auto& [smallest, largest] = profile_.size_range;
    // The range starts as 0 to 0, so the first file must set the lower end; otherwise it would
    // stay 0. This has to come before file_count is raised below.
    smallest = profile_.file_count == 0 ? size : std::min(smallest, size);
    largest = std::max(largest, size);
    bytes_ += size;
    // Compares the count before raising it: the tenth file finds 9 and is kept as a sample, the
    // eleventh finds 10 and isn't.
    if (profile_.file_count++ < kMostSamples) {
      profile_.sample_paths.push_back(file.path.native());
      profile_.sample_filenames.emplace_back(file.name());
    }
    // A file of a type not in the table still counts in file_count, so the counts of types may add
    // up to less.
    if (const auto type = office_mime_for_tags(file.name())) ++types_[std::string(*type)];
    // Each keyword comes once per name, so these are counts of files, not of words.
    for (const std::string& keyword : filename_keywords(file.name())) ++keywords_[keyword];
  }

  // Needs at least one file, as it divides by their number. look_at_tags() creates an entry only
  // while adding to it. The average is rounded down: 500 and 301 bytes give 400.
  TagProfile profile(const std::string& tag) const {
    TagProfile profile = profile_;
    profile.tag_name = tag;
    profile.avg_size = bytes_ / profile.file_count;
    profile.mime_distribution = most_first(types_, types_.size());
    profile.keyword_distribution = most_first(keywords_, kMostKeywords);
    return profile;
  }

 private:
  TagProfile profile_;
  uint64_t bytes_ = 0;
  Counts types_;
  Counts keywords_;
};

TagCorpus look_at_tags(const std::string& folder, uint32_t max_depth) {
  TagCorpus corpus;
  corpus.source_folder = folder;
  corpus.built_at = unix_seconds();
  std::map<std::string, TaggedFiles> by_tag;
  walk(folder, {.max_depth = max_depth}, [&](const WalkEntry& entry) {
    // Passed over before the count, so total_files_seen leaves out folders, entries with an error
    // and files whose names start with a dot.
    if (entry.error || entry.kind != FileKind::kFile || entry.name().starts_with('.')) return WalkStep::kOn;
    ++corpus.total_files_seen;
    const std::vector<std::string> tags = read_file_tags(entry.path);
    if (tags.empty()) return WalkStep::kOn;
    ++corpus.total_tagged_files;
    // Asked only of tagged files. One whose facts can't be had counts with size 0.
    const uint64_t size = file_facts(entry.path).value_or(FileFacts()).size;
    for (const std::string& tag : tags) by_tag[tag].add(entry, size);
    return WalkStep::kOn;
  });
  for (const auto& [tag, files] : by_tag) corpus.tags.push_back(files.profile(tag));
  return corpus;
}

void store(const Connection& db, const TagCorpus& corpus) {
  // Deleting and inserting in one transaction keeps the earlier corpus if an insert fails. A
  // folder without tags ends up with no rows, which get_tag_corpus() can't tell from one that was
  // never looked at.
  db.transaction([&] {
    db.run("DELETE FROM tag_corpus_profiles WHERE source_folder = ?", corpus.source_folder);
    for (const TagProfile& tag : corpus.tags) {
      db.run(
          "INSERT INTO tag_corpus_profiles (id, source_folder, tag_name, color, file_count, profile_json, "
          "built_at)"
          " VALUES (?, ?, ?, ?, ?, ?, ?)",
          random_uuid(), corpus.source_folder, tag.tag_name, tag.color, tag.file_count,
          json::to_json_string(tag), std::to_string(corpus.built_at));
    }
  });
}

}  // namespace

TagCorpus build_tag_corpus(Database& database, const std::string& folder, uint32_t max_depth) {
  // Follows links, so a link to a folder is accepted as one.
  const auto facts = file_facts_behind_links(folder);
  if (!facts) throw Error(kTagFolderGone, {{"folder", folder}});
  if (facts->kind != FileKind::kFolder) throw Error(kTagsOfNoFolder, {{"folder", folder}});
  TagCorpus corpus = look_at_tags(folder, max_depth);
  // The connection is made for this call alone, after the walk, which may take long.
  store(database, corpus);
  log_info("build_tag_corpus: {} tags from {} tagged files (of {} scanned)", corpus.tags.size(),
           corpus.total_tagged_files, corpus.total_files_seen);
  return corpus;
}

std::optional<TagCorpus> get_tag_corpus(const Connection& db, const std::string& folder) {
  TagCorpus corpus;
  corpus.source_folder = folder;
  db.each(
      "SELECT profile_json, CAST(built_at AS INTEGER) FROM tag_corpus_profiles WHERE source_folder = ?",
      [&](const Row& row) {
        corpus.tags.push_back(json::from_json<TagProfile>(row.text(0)));
        // store() gives all rows of a folder the same time, written as text, hence the CAST above.
        corpus.built_at = std::max(corpus.built_at, row.integer(1));
        // A file with two tags is in both counts and so adds two here, while look_at_tags() counts
        // it once.
        corpus.total_tagged_files += corpus.tags.back().file_count;
      },
      folder);
  corpus.total_files_seen = corpus.total_tagged_files;
  return corpus.tags.empty() ? std::nullopt : std::optional(corpus);
}

std::vector<std::string> filename_keywords(std::string_view name) {
  std::vector<std::string> keywords;
  for (const std::string_view word : words(name_stem(name))) {
    std::string keyword = to_lower(word);
    // Compared after lowering, so "Tax" and "tax" give one keyword. The length is in bytes: "of"
    // is dropped, "tax" stays, and so does a single character that takes three bytes in UTF-8.
    if (keyword.size() > 2 && std::ranges::count(keywords, keyword) == 0)
      keywords.push_back(std::move(keyword));
  }
  return keywords;
}

// The view points into the constant table, so it stays valid after the name is gone.
std::optional<std::string_view> office_mime_for_tags(std::string_view name) {
  for (const auto& [extension, type] : kMimeTypes) {
    if (equal_but_ascii_case(name_extension(name), extension)) return type;
  }
  return std::nullopt;
}

// These names are in the stored profile_json as well. A renamed one would no longer match rows
// written earlier.
const json::Record TagProfile::record{
    "TagProfile",
    json::field("tagName", &TagProfile::tag_name),
    json::field("color", &TagProfile::color).omit_empty(),
    json::field("fileCount", &TagProfile::file_count),
    json::field("samplePaths", &TagProfile::sample_paths).defaulted(),
    json::field("sampleFilenames", &TagProfile::sample_filenames).defaulted(),
    json::field("mimeDistribution", &TagProfile::mime_distribution).defaulted(),
    json::field("keywordDistribution", &TagProfile::keyword_distribution).defaulted(),
    json::field("avgSize", &TagProfile::avg_size).defaulted(),
    json::field("sizeRange", &TagProfile::size_range).defaulted(),
};

const json::Record TagCorpus::record{
    "TagCorpus",
    json::field("sourceFolder", &TagCorpus::source_folder),
    json::field("builtAt", &TagCorpus::built_at),
    json::field("tags", &TagCorpus::tags),
    json::field("totalTaggedFiles", &TagCorpus::total_tagged_files),
    json::field("totalFilesSeen", &TagCorpus::total_files_seen),
};

}  // namespace quorva
