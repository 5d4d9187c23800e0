// What the sort page asks while it plans a small sort: a plan that it can watch growing, and a tip for the
// next one.
#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <utility>

#include "llm/reply.h"
#include "service/built_in_plan.h"
#include "service/calls.h"
#include "sort/file_refs.h"
#include "sort/input_files.h"
#include "sort/plan_prompts.h"
#include "sort/plan_reply.h"

namespace quorva::service {
namespace {

namespace fs = std::filesystem;
using json::Value;

constexpr size_t kMostFilesForModel = 50;  // In one question. The program can ask several for a longer sort.

// Goes out as the plan's message when the reply turns out to be a built-in one, so that the person
// learns why their words had no effect.
constexpr const char* kNoModelUsed =
    "No language model was used. Files are grouped by type and date. Choose a provider in Settings to have "
    "your own words followed.";

// The files stay raw JSON here because input_file translates their keys later. unmatched_fallback,
// folder_notes and strict_subfolder_match have an effect only when allowed_folders is not empty.
struct PlanRequest {
  std::vector<Value> files;
  std::string sorting_prompt;
  bool rename_files = false;
  std::optional<std::string> content_language;
  std::vector<std::string> existing_folders;
  std::vector<std::string> allowed_folders;
  std::optional<std::string> unmatched_fallback;
  std::map<std::string, std::string> folder_notes;
  bool strict_subfolder_match = false;
  static const json::Record record;
};
const json::Record PlanRequest::record{
    "PlanRequest",
    json::field("files", &PlanRequest::files),
    json::field("sorting_prompt", &PlanRequest::sorting_prompt),
    json::field("rename_files", &PlanRequest::rename_files).defaulted(),
    json::field("content_language", &PlanRequest::content_language),
    json::field("existing_folders", &PlanRequest::existing_folders).defaulted(),
    json::field("allowed_folders", &PlanRequest::allowed_folders).defaulted(),
    json::field("unmatched_fallback", &PlanRequest::unmatched_fallback),
    json::field("folder_notes", &PlanRequest::folder_notes).defaulted(),
    json::field("strict_subfolder_match", &PlanRequest::strict_subfolder_match).defaulted(),
};

// The page tells about files in words of its own.
Value input_file(const Value& told, std::string_view sorted_folder) {
  // Something other than an object is treated as an empty one, so each entry of the request still
  // yields a file.
  Value::Object file = told.get<Value::Object>() ? *told.get<Value::Object>() : Value::Object();
  // Only the last part of the name is kept: "a/b.txt" becomes "b.txt". The folders come from
  // relativeDir instead.
  const fs::path name = fs::path(text_of(told, "name")).filename();
  file["name"] = name.string();
  // The page sends no full path, so one is built to tell apart files of the same name. Folder
  // "Downloads", relativeDir "2023" and name "a.pdf" give "/Downloads/2023/a.pdf". read_plan later
  // matches the plan's rows against this path.
  file["path"] = ("/" / fs::path(sorted_folder) / text_of(told, "relativeDir") / name).string();
  file["createdAt"] = seconds_of_date(text_of(told, "creationDate"));
  file["modifiedAt"] = seconds_of_date(text_of(told, "modifiedDate"));
  file["exifDatetimeOriginal"] = text_of(told, "exifDate");
  // The page's own date keys go, so that a date does not appear twice under different names.
  // lastAccessed has no counterpart and is dropped.
  for (const char* key : {"creationDate", "modifiedDate", "lastAccessed", "exifDate"}) file.erase(key);
  return file;
}

// A file with an empty relativeDir lies directly in the sorted folder, so its parentFolder names
// that folder. If there is none, the result is empty and the built paths start at relativeDir. The
// result is a view into files, which must outlive it.
std::string_view sorted_folder_of(const std::vector<Value>& files) {
  const auto loose =
      std::ranges::find(files, "", [](const Value& file) { return text_of(file, "relativeDir"); });
  return loose == files.end() ? "" : text_of(*loose, "parentFolder");
}

SortToPlan sort_of(const PlanRequest& request) {
  SortToPlan sort;
  // Looked up once over all files, since a file from a subfolder cannot tell the sorted folder by
  // itself.
  const std::string_view folder = sorted_folder_of(request.files);
  for (const Value& file : request.files) sort.files.push_back(input_file(file, folder));
  sort.prompt = request.sorting_prompt;
  sort.language = folder_language(request.content_language);
  sort.rename = request.rename_files;
  // Without allowed folders, sort.folders stays unset and the plan may choose its own. Otherwise a
  // missing fallback becomes the last allowed folder: "Work", "Home" gives "Home". back() needs
  // this check, because value_or evaluates its argument even when a fallback was given.
  if (!request.allowed_folders.empty()) {
    sort.folders = {.folders = request.allowed_folders,
                    .fallback = request.unmatched_fallback.value_or(request.allowed_folders.back()),
                    .notes = request.folder_notes,
                    .strict = request.strict_subfolder_match};
  }
  return sort;
}

// The prompt gets pointers to the local set and to sort's folders, so both have to live until
// sort_batch_prompt returns.
LLMRequest question_about(const SortToPlan& sort, const PlanRequest& request) {
  const std::set<std::string, std::less<>> existing(request.existing_folders.begin(),
                                                    request.existing_folders.end());
  LLMRequest question;
  question.task_type = TaskType::kSort;
  question.system_prompt = sort_system_prompt(sort.language);
  question.user_prompt = sort_batch_prompt(sort, {.files = sort.files,
                                                  .folders = sort.folders ? &*sort.folders : nullptr,
                                                  .existing_folders = &existing});
  // The room for the answer grows with the number of files, and by more for each when files are
  // renamed: 50 files get 6524 tokens, or 9024 with renaming.
  question.max_tokens = 1024 + sort.files.size() * (sort.rename ? 160 : 110);
  question.response_format = ResponseFormat::kJson;
  return question;
}

// Names each file as the page knows it. Throws when the plan is not about all of them, and no others: the
// program then makes one in steps, and asks again for what is missing.
SortingResult read_plan(const std::string& answer, const std::vector<Value>& files) {
  const PlanReply reply(answer);
  SortingResult plan;
  for (const Value& row : reply.rows()) plan.sorting_plan.push_back(read_plan_row(row));
  for (const Value& item : reply.left_in_place()) {
    const SortingPlan row = read_plan_row(item);
    plan.left_in_place.push_back({row.file, row.reason, row.source_path});
  }
  // Has to run before the check below, which knows a row only by its source_path.
  resolve_plan_rows(plan.sorting_plan, plan.left_in_place, files);

  // The keys are views into files, while the values are the names by which the page knows them.
  std::map<std::string_view, std::string> names;
  for (const Value& file : files) names[text_of(file, "path")] = relative_ref_key(file);
  // Each row uses up its file's entry, so a file named twice, even once in each list, fails the
  // second time just like an unknown one. With files A and B, rows A and A throw here, and a lone
  // row A throws below because B is left.
  const auto name = [&](auto& row) {
    const auto known = row.source_path ? names.find(*row.source_path) : names.end();
    if (known == names.end()) throw UnusableReply("The plan names files that nobody gave.");
    // The name is moved out before the entry is erased. The source path is cleared because it was
    // made up in input_file and means nothing to the page.
    row.file = std::move(known->second);
    row.source_path.reset();
    names.erase(known);
  };
  std::ranges::for_each(plan.sorting_plan, name);
  std::ranges::for_each(plan.left_in_place, name);
  if (!names.empty()) throw UnusableReply("The plan leaves files out.");

  // The set gives each target folder once and in sorted order, however many rows share it. Files
  // left in place add none.
  std::set<std::string> folders;
  for (const SortingPlan& row : plan.sorting_plan) folders.insert(row.target_folder);
  plan.new_folders.assign(folders.begin(), folders.end());
  if (reply.is_built_in()) plan.message = kNoModelUsed;
  return plan;
}

Reply stream_plan(Office& office, const Request& request, const EventStream& events) {
  office.account_or_device(request);
  const auto wish = request.read<PlanRequest>();
  // The limit applies only if a model is there: 50 files pass and 51 are refused, before anything
  // has been streamed.
  if (wish.files.size() > kMostFilesForModel && office.models.is_one_there(events.run))
    throw Refusal(503, "A language model plans so many files in several steps.");
  const SortToPlan sort = sort_of(wish);
  const auto show = [&](std::string_view piece) {
    // The end marker is held back, because the page learns of the end from the done event, which
    // follows only after the whole answer has been checked.
    if (piece != kStreamEnd) events.send(json::to_json_string(Value(Value::Object{{"token", piece}})));
  };
  try {
    const SortingResult plan =
        read_plan(office.models.stream(question_about(sort, wish), show, events.run), sort.files);
    events.send(
        json::to_json_string(Value(Value::Object{{"done", true}, {"result", json::to_json_value(plan)}})));
    // The body is empty because the result has already gone out as an event.
    return {};
  } catch (const LLMError& error) {
    throw Refusal(502, error.what());
  } catch (const UnusableReply& error) {
    // Pieces may have reached the page by now, so it must not take them for a plan until the done
    // event comes.
    throw Refusal(502, error.what());
  }
}

// sorting_result stays raw JSON, as only the targetFolder of its rows is read.
struct TipRequest {
  std::string sorting_prompt;
  Value sorting_result;
  std::optional<std::string> language;
  static const json::Record record;
};
const json::Record TipRequest::record{
    "TipRequest",
    json::field("sorting_prompt", &TipRequest::sorting_prompt),
    json::field("sorting_result", &TipRequest::sorting_result),
    json::field("language", &TipRequest::language),
};

// The placeholders take the request, the counts and the language, in that order. The doubled
// braces come out of the formatting as single ones.
constexpr std::string_view kTipQuestion =
    R"(Someone asked for their files to be sorted like this:
{}

The plan puts so many files into each folder:
{}

Give one short tip, of at most two sentences, how the request could bring a better result next time. If other words would be better, write the whole request anew. Write in {}.
Respond with JSON: {{"tip":"...","suggested_prompt":"..."}})";

Reply give_tip(Office& office, const Request& request, const Run& run) {
  office.account_or_device(request);
  const auto sort = request.read<TipRequest>();
  // The model gets only the number of files for each folder, not their names. Three rows for
  // "Work" and one for "Home" become {"Home":1,"Work":3}.
  std::map<std::string, uint64_t> files_in;
  const Value* rows = sort.sorting_result.find("sortingPlan");
  // A plan that is missing or not an array counts as one without rows, so the question is still
  // asked, with no folders in it.
  for (const Value& row : rows && rows->get<Value::Array>() ? *rows->get<Value::Array>() : Value::Array())
    ++files_in[std::string(text_of(row, "targetFolder"))];

  LLMRequest question;
  question.task_type = TaskType::kPromptRecommend;
  question.system_prompt =
      "You help people to say how they want their files sorted. Respond with valid JSON only.";
  question.user_prompt = fmt::format(kTipQuestion, sort.sorting_prompt, json::to_json_string(files_in),
                                     folder_language(sort.language));
  question.max_tokens = 400;
  question.response_format = ResponseFormat::kJson;
  try {
    const std::string answer = office.models.generate(question, run).content;
    const auto tip = json::parse_if_json(extract_json_object(answer));
    // Only the tip is required. The object is passed on as the model gave it, so suggested_prompt
    // may be absent.
    if (tip && tip->text_at("/tip")) return {.body = json::to_json_string(*tip)};
  } catch (const LLMError&) {
  }
  throw Refusal(502, "There is no tip for this sort.");
}

}  // namespace

// The plan is a stream call because it sends events while the model writes; the tip waits for the
// model and answers once. Both handlers hold office by reference, so it must outlive them.
void add_plan_calls(Server& server, Office& office) {
  server.post_stream("/api/sorting-plan-stream/", [&](const Request& request, const EventStream& events) {
    return stream_plan(office, request, events);
  });
  server.post_waiting("/api/sorting-retrospective/",
                      [&](const Request& request, const Run& run) { return give_tip(office, request, run); });
}

}  // namespace quorva::service
