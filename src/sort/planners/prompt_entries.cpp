/*
 * Turns single files into the text that prompts hold: a JSON entry, a short line, a digest of
 * names and a token estimate. Both kinds of entry go through entry_of(), which copies the facts of
 * a file, changes the copy step by step and writes it out. The order of those steps matters,
 * because later ones count on the dates that show_date() has made. Raw seconds are parsed in one
 * place, moment_of(), so what is no time for one caller is none for the others. Nothing is kept
 * between calls.
 */
#include "sort/planners/prompt_entries.h"

#include <fmt/chrono.h>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "base/scrubber.h"
#include "base/text.h"
#include "sort/plan/input_files.h"

namespace quorva {
namespace {

using json::Value;

constexpr size_t kSnippet = 300;  // Characters.
constexpr size_t kLongSnippet = 1000;

// Between the pages and the core. A model would read something about the file out of it, and make folders for
// those above the sorted one.
constexpr const char* kNotForModels[] = {"accessedAt", "allowFilenameOnly", "contentRequired",
                                         "hasContent", "parentFolder",      "path",
                                         "readiness",  "readinessReason"};

// The whole text must be one positive number: "12.5", "" and "0" give nothing. The plus sign goes
// first because from_chars() takes none, and the check of `end` refuses digits with something
// behind them.
std::optional<std::chrono::sys_seconds> moment_of(std::string_view seconds) {
  if (seconds.starts_with('+')) seconds.remove_prefix(1);
  int64_t time = 0;
  const auto [end, failure] = std::from_chars(seconds.data(), seconds.data() + seconds.size(), time);
  if (failure != std::errc() || end != seconds.data() + seconds.size() || time <= 0) return std::nullopt;
  return std::chrono::sys_seconds(std::chrono::seconds(time));
}

// Leaves either a date as text or no key at all. drop_day_of_copy() and add_time() dereference the
// string without a check, so they may run only after this.
void show_date(Value::Object& entry, const char* key) {
  const auto time = entry.find(key);
  if (time == entry.end()) return;
  const auto* text = time->second.get<std::string>();
  if (auto date = text ? unix_secs_to_date(*text) : std::nullopt) {
    time->second = std::move(*date);
  } else {
    entry.erase(time);
  }
}

// Nothing is created after its last change: that is a copy, and the day when it came to this disk.
void drop_day_of_copy(Value::Object& entry) {
  const auto created = entry.find("createdAt"), modified = entry.find("modifiedAt");
  if (created == entry.end() || modified == entry.end()) return;
  // Padded dates compare as text in the order of time. Equal days count as a copy, too, since only
  // the day is left to compare.
  if (*created->second.get<std::string>() >= *modified->second.get<std::string>()) entry.erase(created);
}

// Nothing else tells the order of scans that were made on one day.
void add_time(Value::Object& entry, std::string_view seconds) {
  const auto modified = entry.find("modifiedAt");
  const auto moment = moment_of(seconds);
  if (modified == entry.end() || !moment) return;
  // The time since midnight in UTC: 1700000000 is 80000 seconds past it, so "2023-11-14" becomes
  // "2023-11-14 22:13:20". Were this done before drop_day_of_copy(), a creation on the same day
  // would compare as earlier and stay.
  const auto time = *moment - std::chrono::floor<std::chrono::days>(*moment);
  modified->second = fmt::format("{} {:%T}", *modified->second.get<std::string>(), time);
}

// The name tells it, too, if it has an ending.
void drop_known_type(Value::Object& entry) {
  // The extension goes in any case, the MIME type only when the extension is a text that isn't
  // empty. The extracted node owns the string that `text` points to, so it has to live as long.
  const auto ending = entry.extract("extension");
  const auto* text = ending ? ending.mapped().get<std::string>() : nullptr;
  if (text && !text->empty()) entry.erase("mimeType");
}

void drop_coordinates_of_known_place(Value::Object& entry) {
  if (!entry.contains("exifLocationCity") && !entry.contains("exifLocationCountry")) return;
  entry.erase("exifGpsLatitude");
  entry.erase("exifGpsLongitude");
}

// Cameras write "2023:05:17 14:02:11".
void show_date_taken(Value::Object& entry, bool with_time) {
  const auto time = entry.find("exifDatetimeOriginal");
  auto* text = time == entry.end() ? nullptr : time->second.get<std::string>();
  // The length is checked first, which makes the two indexes and both cuts valid. Text of another
  // shape stays as it is.
  if (!text || text->size() < 10 || (*text)[4] != ':' || (*text)[7] != ':') return;
  const std::string_view date = std::string_view(*text).substr(0, 10);
  // The cut after ten bytes may halve a character, and then nothing is changed. Only the colons of
  // the date are replaced: "2023:05:17 14:02:11" becomes "2023-05-17 14:02:11", or "2023-05-17"
  // without the time.
  if (to_valid_utf8(date) == date)
    *text = replace_each(date, ':', '-') + (with_time ? to_valid_utf8(text->substr(10)) : "");
}

Value entities_of(const FilePromptContext& context) {
  Value::Array entities;
  for (const PromptEntityRef& entity : context.entities)
    entities.emplace_back(Value::Object{{"kind", entity.kind}, {"name", entity.name}});
  return entities;
}

// What the file says, as the index has it, or else the page.
std::string take_words(Value::Object& entry, const FilePromptContext* context) {
  // The summary of the context wins, then the first key with more than blanks in it. All three
  // keys are taken out even when the words are found already, so that none of these raw texts
  // stays in the entry beside the scrubbed snippet.
  std::string words = context ? context->summary.value_or("") : "";
  for (const char* key : {"summary", "contentPreview", "content_preview"}) {
    const auto told = entry.extract(key);
    const auto* text = told ? told.mapped().get<std::string>() : nullptr;
    if (text && trim(words).empty()) words = *text;
  }
  return words;
}

std::string entry_of(const InputFile& file, const FilePromptContext* context, bool is_for_name) {
  // Works on a copy, so the facts of the file stay whole for other callers. `is_for_name` adds the
  // time of day and allows the longer snippet.
  const auto* facts = file.facts().get<Value::Object>();
  if (!facts) return json::to_json_string(file.facts());
  Value::Object entry = *facts;
  // Set after the copy, so it replaces a "fileId" that the facts may hold.
  entry["fileId"] = relative_ref_key(file);
  for (const char* key : kNotForModels) entry.erase(key);
  show_date(entry, "createdAt");
  show_date(entry, "modifiedAt");
  drop_day_of_copy(entry);
  if (is_for_name) add_time(entry, file.modified_at());
  drop_known_type(entry);
  drop_coordinates_of_known_place(entry);
  show_date_taken(entry, is_for_name);
  if (context && !context->entities.empty()) entry["entities"] = entities_of(*context);
  const std::string words = scrub_pii(take_words(entry, context)).text;  // A cut could halve a number.
  // The blanks go after the cut, so a snippet can be shorter than its limit, and one of blanks
  // alone adds no key.
  std::string snippet(trim(first_characters(words, is_for_name ? kLongSnippet : kSnippet)));
  if (!snippet.empty()) entry["contentSnippet"] = std::move(snippet);
  return json::to_json_string(entry);
}

// The names that most files mention, at most so many.
std::string most_mentioned(const std::map<std::string_view, size_t>& files_by_name, size_t most) {
  // The map yields the names in sorted order and the stable sort keeps it among equal counts, so
  // the same files give the same text. With A in 2 files, B in 5 and C in 2, and `most` 2, it is
  // "B (5 files), A (2 files)".
  std::vector<std::pair<std::string_view, size_t>> names(files_by_name.begin(), files_by_name.end());
  std::ranges::stable_sort(names, std::greater(), &std::pair<std::string_view, size_t>::second);
  names.resize(std::min(names.size(), most));
  std::vector<std::string> words;
  for (const auto& [name, files] : names) words.push_back(fmt::format("{} ({} files)", name, files));
  return fmt::format("{}", fmt::join(words, ", "));
}

}  // namespace

std::string file_prompt_entry(const InputFile& file, const FilePromptContext* context) {
  return entry_of(file, context, false);
}

std::string file_prompt_entry_with_preview(const InputFile& file, const FilePromptContext* context) {
  return entry_of(file, context, true);
}

// The facts come in a fixed order, and a missing one leaves no gap: "a.jpg (modified: 2024-03-01,
// place: Lyon, France, folder: Trip)". Without facts the bare name is left, with no brackets.
std::string compact_file_line(const InputFile& file) {
  std::vector<std::string> facts;
  if (const auto date = unix_secs_to_date(file.modified_at())) facts.push_back("modified: " + *date);

  std::vector<std::string_view> place;
  for (const char* key : {"exifLocationCity", "exifLocationCountry"}) {
    const Value* name = file.facts().find(key);
    if (name && name->get<std::string>()) place.push_back(*name->get<std::string>());
  }
  if (!place.empty()) facts.push_back(fmt::format("place: {}", fmt::join(place, ", ")));

  const std::vector<std::string_view> folders = folders_of(file.path());
  if (!folders.empty()) facts.push_back(fmt::format("folder: {}", folders.back()));

  const std::string_view name = file.name();
  return facts.empty() ? std::string(name) : fmt::format("{} ({})", name, fmt::join(facts, ", "));
}

std::optional<std::string> content_digest_text(const FileContexts& contexts) {
  std::map<std::string_view, std::map<std::string_view, size_t>> files_by_kind;
  for (const auto& [path, context] : contexts) {
    // The set lets a file count once for a name, however often it mentions it. The pair is turned
    // round, to kind before name, as the map of counts is nested that way.
    std::set<std::pair<std::string_view, std::string_view>> mentioned;
    for (const auto& [name, kind] : context.entities) mentioned.emplace(kind, name);
    for (const auto& [kind, name] : mentioned) ++files_by_kind[kind][name];
  }

  std::string digest;
  const auto add = [&](const char* title, std::string_view kind, size_t most) {
    if (const auto files = files_by_kind.find(kind); files != files_by_kind.end())
      digest += fmt::format("\n- {}: {}", title, most_mentioned(files->second, most));
  };
  add("Organizations", "organization", 15);
  add("People", "person", 10);
  add("Document types", "document", 10);
  if (digest.empty()) return std::nullopt;
  return "Content digest (entities extracted from the files' contents, with how many files mention each):" +
         digest;
}

// Builds each short entry in full just to measure it, so it costs as much as writing the entries.
// Four bytes count as a token: 1000 bytes give 250.
size_t estimate_prompt_tokens(std::span<const InputFile> files, const FileContexts& contexts) {
  size_t bytes = 0;
  for (const InputFile& file : files) bytes += file_prompt_entry(file, context_of(file, contexts)).size();
  return bytes / 4;
}

std::optional<std::string> unix_secs_to_date(std::string_view seconds) {
  const auto moment = moment_of(seconds);
  if (!moment) return std::nullopt;
  // The day is the one in UTC. The parts are padded with zeros, which drop_day_of_copy() needs for
  // comparing dates as text, and collect_modified_years() for cutting the year from the first four
  // characters.
  const std::chrono::year_month_day date(std::chrono::floor<std::chrono::days>(*moment));
  return fmt::format("{:04}-{:02}-{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

}  // namespace quorva
