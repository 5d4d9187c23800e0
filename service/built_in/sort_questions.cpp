/*
 * Takes a model request's text apart again and returns the question in it as a struct, by
 * searching for the fixed phrases that stand around each part. Both readers first cut the prompt
 * into large regions and then look for a phrase only in its own region, because file names and the
 * person's wish can contain the same words. The phrases must match the prompt's wording exactly: a
 * missing opening phrase gives an empty part, not an error.
 */
#include "service/built_in/sort_questions.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <string_view>
#include <utility>

#include "base/clock.h"
#include "base/patterns.h"
#include "base/text.h"
#include "sort/plan/requirements.h"

namespace quorva::service {
namespace {

constexpr size_t npos = std::string_view::npos;

// "Bill.pdf (modified: 2024-03-01, place: Lyon, folder: in), Notes.txt (folder: in)"
constinit const FixedPattern kListedFile(
    R"((?s)(?:^|\), )(.+?) \((?:modified: (\d{4}-\d\d-\d\d), )?(?:place: .+?, )?folder: (.+?)(?=\), |\)$))");

// What stands behind the first `begin`; empty when it is missing.
std::string_view behind(std::string_view text, std::string_view begin) {
  const size_t place = text.find(begin);
  return place == npos ? std::string_view() : text.substr(place + begin.size());
}

// Without `begin` the result is empty. When only `end` is missing, find gives npos and everything
// behind `begin` is returned, so a part that ends the prompt can still be read.
std::string_view between(std::string_view text, std::string_view begin, std::string_view end) {
  text = behind(text, begin);
  return text.substr(0, text.find(end));
}

// The mark stays at the head of the second part, so that a later `between` can use it as its
// opening phrase. A missing mark leaves the whole text in the first part and the second empty.
std::pair<std::string_view, std::string_view> cut_at_first(std::string_view text, std::string_view mark) {
  const size_t place = std::min(text.find(mark), text.size());
  return {text.substr(0, place), text.substr(place)};
}

// Everything up to the last place where `mark` stands, and the rest. The person's own words are in the first
// part, and may say anything, also what we write around them.
std::pair<std::string_view, std::string_view> cut_at_last(std::string_view text, std::string_view mark) {
  const size_t place = std::min(text.rfind(mark), text.size());
  return {text.substr(0, place), text.substr(place)};
}

// Lines that are no JSON object are passed over, so headings and blank lines around the entries do
// no harm.
std::vector<json::Value> read_entries(std::string_view lines) {
  std::vector<json::Value> files;
  for (const std::string_view line : split(lines, '\n')) {
    auto file = json::parse_if_json(line);
    if (file && file->get<json::Value::Object>()) files.push_back(std::move(*file));
  }
  return files;
}

std::vector<std::string> read_folders(std::string_view lines) {
  std::vector<std::string> folders;
  for (const std::string_view line : split(lines, '\n')) {
    if (const std::string_view folder = trim(line); !folder.empty()) folders.emplace_back(folder);
  }
  return folders;
}

// Anything but an array gives an empty list, and elements that are no strings are left out: ["A",
// 3, "B"] gives A and B.
std::vector<std::string> read_list(std::string_view json) {
  const auto list = json::parse_if_json(json);
  const auto* elements = list ? list->get<json::Value::Array>() : nullptr;
  std::vector<std::string> texts;
  for (size_t i = 0; elements && i < elements->size(); ++i) {
    if (const auto* text = (*elements)[i].get<std::string>()) texts.push_back(*text);
  }
  return texts;
}

// `text` holds the prompt as one line, behind its label.
Preset read_preset(std::string_view text, std::string_view label) {
  std::string_view prompt = trim(between(text, label, "\n"));
  // For "Sort by date". with its quotes and full stop, this drops the opening quote and the next
  // line cuts behind the "e". If nothing but quotes and dots is there, npos + 1 wraps to 0 and the
  // prompt is empty, which means kNone.
  prompt.remove_prefix(std::min(prompt.find_first_not_of('"'), prompt.size()));
  prompt = prompt.substr(0, prompt.find_last_not_of("\".") + 1);
  if (equal_but_ascii_case(prompt, "Sort by file type")) return Preset::kByType;
  const bool is_by_date = equal_but_ascii_case(prompt, "Sort by date") ||
                          equal_but_ascii_case(prompt, "Organize by date");  // As Drive's drawer says it.
  return is_by_date ? Preset::kByDate : Preset::kNone;
}

void read_given_folders(PlaceQuestion& question, std::string_view wish, std::string_view rules) {
  // A list in the rules wins. Only without one are the folders worked out from the person's own
  // words.
  if (const std::string_view list = between(rules, "\nAllowed folders: ", "\n"); !list.empty()) {
    question.given_folders = read_list(list);
    question.fallback = between(rules, "place it in: \"", "\"\n\n");
    return;
  }
  SortRequirements required = sort_requirements(wish);
  question.given_folders = std::move(required.roots);
  question.fallback = std::move(required.review_root);
}

}  // namespace

PlaceQuestion read_place_question(const LLMRequest& request) {
  // The order of the cuts matters. The wish may repeat the CONTEXT line, so the last one counts.
  // The entries are JSON on single lines, where a line break inside a text is escaped, so the
  // first "Sorting Prompt" line is the real end of the files.
  const auto [files_and_wish, rules] = cut_at_last(request.user_prompt, "\nCONTEXT: Batch ");
  const auto [files, wish_and_rest] = cut_at_first(files_and_wish, "\nSorting Prompt: ");
  const auto [wish, rest] = cut_at_last(wish_and_rest, requirement_prompt_text({}));

  PlaceQuestion question;
  question.files = read_entries(files);
  const std::string_view count = between(rules, " files out of ", " total.");
  // from_chars leaves all_files at 0 when the count is missing or is no number.
  std::from_chars(count.data(), count.data() + count.size(), question.all_files);
  question.language = between(request.system_prompt, "MUST be written in ", ". Translate category names");
  question.wants_names = rules.find(R"("rename":"new_name")") != npos;
  question.existing_folders =
      read_folders(between(rest, "Stay consistent across the whole sort:\n", "\n\nRules for choosing"));
  question.preset = read_preset(wish, "\nSorting Prompt: ");
  read_given_folders(question, wish, rules);
  return question;
}

TreeQuestion read_tree_question(const LLMRequest& request) {
  const auto [before, after] = cut_at_last(request.user_prompt, "\n- Write folder names in ");
  const auto [files, rest] = cut_at_first(before, "\nUser's request: ");
  TreeQuestion question;
  // "Bill.pdf (modified: 2024-03-01, place: Lyon, folder: in)" becomes fileId "Bill.pdf", path
  // "/in/Bill.pdf" and modifiedAt "2024-03-01". The listing has no ids, so the name serves as one.
  for (const PatternMatch& file : kListedFile->find_all(behind(files, "\n\nFiles: "))) {
    const std::string name(file.groups[1]), folder(file.groups[3]);
    question.files.emplace_back(json::Value::Object{
        {"fileId", name}, {"path", "/" + folder + "/" + name}, {"modifiedAt", file.groups[2]}});
  }
  question.existing_folders = read_folders(between(rest, "from the user's own filing:\n", "\n\nExtend this"));
  question.language = between(after, "names in ", ".\n\n");
  question.preset = read_preset(rest, "\nUser's request: ");
  // One tree is asked for when the request has no metadata or names no number of variants.
  if (request.task_metadata) question.trees = request.task_metadata->variants.value_or(1);
  return question;
}

std::string seconds_of_date(std::string_view date) {
  // The date is completed to midnight UTC, so the result doesn't depend on the time zone of the
  // machine: "1970-01-02" gives "86400".
  const auto time = parse_time(std::string(date) + "T00:00:00Z");
  if (!time) return "";
  return std::to_string(std::chrono::floor<std::chrono::seconds>(*time).time_since_epoch().count());
}

}  // namespace quorva::service
