// What the sort page asks while it plans a small sort: a plan that it can watch growing, and a tip for the
// next one.
#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <utility>

#include "llm/protocol/reply.h"
#include "llm/protocol/thoughts.h"
#include "service/models/calls.h"
#include "sort/plan/input_files.h"
#include "sort/planners/plan_prompts.h"
#include "sort/preview/folder_constraint.h"
#include "sort/preview/settled_plan.h"

namespace quorva::service {
namespace {

namespace fs = std::filesystem;
using json::Value;

struct PlanRequest {
  std::vector<Value> files;
  std::string sorting_prompt;
  bool rename_files = false;
  std::optional<std::string> content_language;
  std::vector<std::string> existing_folders;
  std::vector<std::string> allowed_folders;
  std::optional<std::string> unmatched_fallback;
  bool leave_unmatched = false;
  std::map<std::string, std::string> folder_notes;
  bool strict_subfolder_match = false;
  bool scoped = false;  // The wish is about some of the files only.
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
    json::field("leave_unmatched", &PlanRequest::leave_unmatched).defaulted(),
    json::field("folder_notes", &PlanRequest::folder_notes).defaulted(),
    json::field("strict_subfolder_match", &PlanRequest::strict_subfolder_match).defaulted(),
    json::field("scoped", &PlanRequest::scoped).defaulted(),
};

// The page tells about files in words of its own.
Value input_file(const Value& told, std::string_view sorted_folder) {
  Value::Object file = told.get<Value::Object>() ? *told.get<Value::Object>() : Value::Object();
  const fs::path name = fs::path(text_of(told, "name")).filename();
  file["name"] = name.string();
  file["path"] = ("/" / fs::path(sorted_folder) / text_of(told, "relativeDir") / name).string();
  file["createdAt"] = seconds_of_date(text_of(told, "creationDate"));
  file["modifiedAt"] = seconds_of_date(text_of(told, "modifiedDate"));
  if (const auto taken = text_of(told, "exifDate"); !taken.empty()) file["exifDatetimeOriginal"] = taken;
  for (const char* key : {"creationDate", "modifiedDate", "lastAccessed", "exifDate"}) file.erase(key);
  return file;
}

std::string_view sorted_folder_of(const std::vector<Value>& files) {
  const auto loose =
      std::ranges::find(files, "", [](const Value& file) { return text_of(file, "relativeDir"); });
  return loose == files.end() ? "" : text_of(*loose, "parentFolder");
}

SortToPlan sort_of(const PlanRequest& request) {
  SortToPlan sort;
  const std::string_view folder = sorted_folder_of(request.files);
  for (const Value& file : request.files) sort.files.push_back(input_file(file, folder));
  sort.prompt = request.sorting_prompt;
  sort.language = folder_language(request.content_language);
  sort.rename = request.rename_files;
  sort.existing_folders = request.existing_folders;
  sort.scoped = request.scoped;
  sort.folders = constraint_of_request({.files = {},
                                        .base_path = "/" + std::string(folder),
                                        .prompt = request.sorting_prompt,
                                        .allowed_folders = request.allowed_folders,
                                        .unmatched_fallback = request.unmatched_fallback,
                                        .leave_unmatched = request.leave_unmatched,
                                        .strict_subfolder_match = request.strict_subfolder_match,
                                        .folder_notes = request.folder_notes},
                                       request.existing_folders);
  return sort;
}

std::string ask_for_plan(Models& models, const SortToPlan& sort, const PlanRequest& request,
                         const EventStream& events) {
  const std::set<std::string, std::less<>> existing(request.existing_folders.begin(),
                                                    request.existing_folders.end());
  const PromptBatch all{
      .files = sort.files, .folders = sort.folders ? &*sort.folders : nullptr, .existing_folders = &existing};
  ThoughtFilter aloud;  // A draft in its thoughts is no plan.
  const auto show = [&](std::string_view piece) {
    const std::string said = piece == kStreamEnd ? aloud.finish() : aloud.take(piece);
    if (!said.empty()) events.send(json::to_json_string(Value::Object{{"token", said}}));
  };
  return models.stream(sort_batch_request(sort, all, longest_plan(sort.files.size(), sort.rename)), show,
                       events.run);
}

// Once more about the files that the model has forgotten. Throws UnusableReply when that is all of them.
void ask_for_the_rest(SettledPlan& plan, Models& models, const SortToPlan& sort, const Run& run) {
  if (plan.unanswered.empty()) return;
  if (plan.unanswered.size() == sort.files.size()) throw UnusableReply("The plan leaves all files out.");
  SortToPlan rest = sort;
  std::erase_if(rest.files, [&](const InputFile& file) {
    return std::ranges::none_of(plan.unanswered,
                                [&](const auto& item) { return item.source_path == file.path(); });
  });
  for (const SortingPlan& row : plan.rows) rest.existing_folders.push_back(row.target_folder);
  const std::set<std::string, std::less<>> folders(rest.existing_folders.begin(),
                                                   rest.existing_folders.end());
  const PromptBatch batch{
      .files = rest.files, .folders = rest.folders ? &*rest.folders : nullptr, .existing_folders = &folders};
  const uint32_t longest = longest_plan(rest.files.size(), rest.rename);
  const auto ask = [&](const LLMRequest& question) { return models.generate(question, run).content; };
  try {
    SettledPlan more = settle_answer(ask(sort_batch_request(rest, batch, longest)), rest, ask);
    std::ranges::move(more.rows, std::back_inserter(plan.rows));
    std::ranges::move(more.left_in_place, std::back_inserter(plan.left_in_place));
    plan.unanswered = std::move(more.unanswered);
  } catch (const UnusableReply&) {  // They stay, and the person is told.
  }
}

// The page knows each file by its place in the sorted folder.
SortingResult result_of(SettledPlan plan, const std::vector<InputFile>& files) {
  std::ranges::move(plan.unanswered, std::back_inserter(plan.left_in_place));
  std::map<std::string_view, std::string> places;
  for (const InputFile& file : files) places[file.path()] = relative_ref_key(file);
  const auto rename = [&](auto& row) {
    row.file = places.at(*row.source_path);
    row.source_path.reset();
  };
  std::ranges::for_each(plan.rows, rename);
  std::ranges::for_each(plan.left_in_place, rename);
  std::set<std::string> folders;
  for (const SortingPlan& row : plan.rows) folders.insert(row.target_folder);
  return {.new_folders = {folders.begin(), folders.end()},
          .sorting_plan = std::move(plan.rows),
          .left_in_place = std::move(plan.left_in_place),
          .error = {},
          .message = {}};
}

Reply stream_plan(Models& models, const Request& request, const EventStream& events) {
  const auto wish = request.read<PlanRequest>();
  if (wish.files.size() > kMostFilesForModel)
    throw Refusal(503, "A language model plans so many files in several steps.");
  const SortToPlan sort = sort_of(wish);
  try {
    const std::string answer = ask_for_plan(models, sort, wish, events);
    // A program that goes on with the pieces that were sent hangs up here. Older programs wait for the whole
    // plan.
    events.send(json::to_json_string(Value::Object{{"written", true}}));
    SettledPlan plan = settle_answer(answer, sort, [&](const LLMRequest& question) {
      return models.generate(question, events.run).content;
    });
    ask_for_the_rest(plan, models, sort, events.run);
    const SortingResult result = result_of(std::move(plan), sort.files);
    events.send(json::to_json_string(Value::Object{{"done", true}, {"result", json::to_json_value(result)}}));
    return {};
  } catch (const Refusal&) {
    throw;
  } catch (const Error& error) {  // Of the model, or of what it has answered.
    throw Refusal(502, error.sentence());
  }
}

struct SortedFiles {
  std::vector<Value> rows;
  static const json::Record record;
};
const json::Record SortedFiles::record{"SortedFiles", json::field("sortingPlan", &SortedFiles::rows)};

struct TipRequest {
  std::string sorting_prompt;
  SortedFiles sorting_result;
  std::optional<std::string> language;
  static const json::Record record;
};
const json::Record TipRequest::record{
    "TipRequest",
    json::field("sorting_prompt", &TipRequest::sorting_prompt),
    json::field("sorting_result", &TipRequest::sorting_result),
    json::field("language", &TipRequest::language),
};

constexpr std::string_view kTipQuestion =
    R"(Someone asked for their files to be sorted like this:
{}

The plan puts so many files into each folder:
{}

Give one short tip, of at most two sentences, how the request could bring a better result next time. If other words would be better, write the whole request anew. Write in {}.
Respond with JSON: {{"tip":"...","suggested_prompt":"..."}})";

Reply give_tip(Models& models, const Request& request, const Run& run) {
  const auto sort = request.read<TipRequest>();
  std::map<std::string, uint64_t> files_in;
  for (const Value& row : sort.sorting_result.rows) ++files_in[std::string(text_of(row, "targetFolder"))];

  LLMRequest question;
  question.task_type = TaskType::kPromptRecommend;
  question.system_prompt =
      "You help people to say how they want their files sorted. Respond with valid JSON only.";
  question.user_prompt = fmt::format(kTipQuestion, sort.sorting_prompt, json::to_json_string(files_in),
                                     folder_language(sort.language));
  question.max_tokens = 400;
  question.response_format = ResponseFormat::kJson;
  try {
    const std::string answer = models.generate(question, run).content;
    const Value tip = find_in_reply(answer, {"tip"});
    if (tip.text_at("/tip")) return {.body = json::to_json_string(tip)};
  } catch (const LLMError&) {  // A tip is no more than an extra: the person isn't told why it is missing.
  }
  throw Refusal(502, "There is no tip for this sort.");
}

}  // namespace

void add_plan_calls(Server& server, Office& office, Models& models) {
  server.post_stream("/api/sorting-plan-stream/", [&](const Request& request, const EventStream& events) {
    office.account_or_device(request);
    return stream_plan(models, request, events);
  });
  server.post_for_model(
      "/api/sorting-retrospective/",
      [&](const Request& request, const Run& run) {
        office.account_or_device(request);
        return give_tip(models, request, run);
      },
      kLargestQuestion);
}

}  // namespace quorva::service
