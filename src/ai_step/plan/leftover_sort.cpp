/*
 * Asks the model where leftover files belong and turns its plan into one row for each file. Loose
 * files, which no rule has filed, may go anywhere the settings permit, with the fallback folder
 * for doubt; files that a rule has filed may only go deeper into that rule's folder. Both groups
 * pass through the same preview call with different prompts, and what comes back is checked here
 * again, since a prompt alone binds no model. Tokens and time are measured around the whole of it.
 */
#include "ai_step/plan/leftover_sort.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>

#include "ai_step/folders/folder_keys.h"
#include "base/paths.h"
#include "base/text.h"
#include "llm/language.h"
#include "os/file_facts.h"
#include "rules/language/folders.h"
#include "sort/plan/folder_paths.h"
#include "sort/preview/preview.h"

namespace quorva::ai_step {
namespace {

constexpr std::string_view kReservedFolders =
    "\n\nYour automation rules have ALREADY filed every file they match. These folders are reserved for "
    "those rules: {}. Every file below was checked against the rules and matched NONE of them, so none of "
    "these files belongs in a reserved folder. Never use a reserved folder or anything inside it.";
constexpr std::string_view kSharedFolders =
    "\n\nYour automation rules have ALREADY filed every file they match, into these folders: {}. Every file "
    "below was checked against the rules and matched NONE of them. Do not put a file in one of those "
    "folders because of its name; use one only when the file clearly belongs there for another reason.";
constexpr std::string_view kWhenUnsure =
    "\n\nIf you are not sure where a file belongs, put it in \"{}\". Do not guess.";
constexpr std::string_view kInsideRuleFolder =
    "\n\nEvery file below has already been filed by an automation rule into the folder in its `ruleFolder` "
    "field. That folder is final: answer with the ruleFolder itself, or a subfolder INSIDE it (for example "
    "ruleFolder/Protocol). Never put a file in a different project or top-level folder. If no subfolder "
    "clearly fits, answer with the ruleFolder.";

// The list puts each folder in quotes: "Invoices", "Taxes". The setting rule_folders_exclusive
// picks between a ban on these folders and a mere caution, and planned_row enforces the ban by the
// same setting. The advice for unsure cases comes last and is there even without reserved folders.
std::string reserve_rule_folders_prompt(const AiStepConfig& config,
                                        const std::vector<std::string>& reserved) {
  std::string prompt(trim(config.prompt));
  if (!reserved.empty()) {
    const std::string list = fmt::format("\"{}\"", fmt::join(reserved, "\", \""));
    prompt += config.rule_folders_exclusive ? fmt::format(kReservedFolders, list)
                                            : fmt::format(kSharedFolders, list);
  }
  return prompt + fmt::format(kWhenUnsure, config.fallback_folder);
}

// An empty list stays empty: with the fallback added, it would become a list of that single
// folder. A fallback that is already there in other letter case is not added twice.
std::vector<std::string> allowed_with_fallback(const AiStepConfig& config) {
  std::vector<std::string> folders = config.allowed_folders;
  const auto is_fallback = [&](const std::string& folder) {
    return equal_but_ascii_case(folder, config.fallback_folder);
  };
  if (!folders.empty() && std::ranges::none_of(folders, is_fallback))
    folders.push_back(config.fallback_folder);
  return folders;
}

// Serves one call of sort(), which moves the collected rows out. It keeps references to the
// leftovers, settings and run, so these must outlive it.
class LeftoverSort {
 public:
  LeftoverSort(Database& db, LLMService& models, const Leftovers& leftovers, const AiStepConfig& config,
               const Run& run)
      : db_(db), models_(models), leftovers_(leftovers), config_(config), run_(run) {}

  // Loose files come first in the result and filed ones after them, each group in its own input
  // order, so rows don't line up with the input. An empty group costs no question to the model.
  std::vector<AiSortRow> sort() {
    std::vector<LeftoverEntry> filed, loose;
    std::ranges::partition_copy(leftovers_.files, std::back_inserter(filed), std::back_inserter(loose),
                                [](const LeftoverEntry& file) { return file.rule_folder.has_value(); });
    if (!loose.empty()) place(std::move(loose));
    if (!filed.empty()) refine(filed);
    return std::move(rows_);
  }

 private:
  // Takes its own copy of the files, because each one is struck off once it has a row. What
  // remains at the end was not planned, so no file is lost or gets two rows.
  void place(std::vector<LeftoverEntry> files) {
    PreviewRequest request;
    request.prompt = reserve_rule_folders_prompt(config_, leftovers_.reserved_folders);
    request.allowed_folders = allowed_with_fallback(config_);
    request.unmatched_fallback = config_.fallback_folder;
    const SortingResult plan = ask(std::move(request), files);
    // Taken for doubt, such nonsense would fill the fallback folder day after day and never trip the breaker.
    if (plan.sorting_plan.empty() && plan.left_in_place.empty()) throw Error(kNamesNoFile);

    // A row whose path matches none of the remaining files is skipped, be it a path that was never
    // asked about or a second row for the same file.
    for (const SortingPlan& row : plan.sorting_plan) {
      const auto file = std::ranges::find(files, row.source_path, &LeftoverEntry::path);
      if (file == files.end()) continue;  // The first row for a file counts.
      rows_.push_back(planned_row(*file, row));
      files.erase(file);
    }
    for (const LeftoverEntry& file : files) rows_.push_back(unplanned_row(file, plan));
  }

  // The last value of the row tells that the file goes to the fallback folder: because the planner
  // routed it there, because the answer was empty or reserved, or because the model chose that
  // folder or one inside it.
  AiSortRow planned_row(const LeftoverEntry& file, const SortingPlan& row) const {
    const std::string& fallback = config_.fallback_folder;
    std::string target = sanitize_target_folder(leftovers_.root, row.target_folder);
    if (target.empty()) target = fallback;
    // Only with exclusive rule folders does this redirect. If "Invoices" is reserved, the answer
    // "invoices/2024" is replaced by the fallback, and the model's reason by one that names the
    // reserved folder.
    for (const std::string& reserved : leftovers_.reserved_folders) {
      if (!config_.rule_folders_exclusive || !folder_is_within(target, reserved)) continue;
      return {file, fallback, Sentence(kOnlyForRules, {{"folder", reserved}}), true};
    }
    return {file, target, row.reason, row.fallback_routed == true || folder_is_within(target, fallback)};
  }

  // A file that the plan leaves in place has its present folder as target, and keeps the plan's
  // reason. One that the plan doesn't mention at all goes to the fallback.
  AiSortRow unplanned_row(const LeftoverEntry& file, const SortingResult& plan) const {
    const auto left = std::ranges::find(plan.left_in_place, file.path, &LeftInPlaceItem::source_path);
    if (left != plan.left_in_place.end()) return {file, relative_dir(file), left->reason};
    return {file, config_.fallback_folder, Sentence(kNotSure), true};
  }

  // Sets neither allowed folders nor a fallback in the request, since clamp_to_rule_folder bounds
  // the answers. An empty plan is no error here, unlike in place(): the files just stay where
  // their rule put them.
  void refine(const std::vector<LeftoverEntry>& files) {
    PreviewRequest request;
    request.prompt = fmt::format("{}{}", trim(config_.prompt), kInsideRuleFolder);
    const SortingResult plan = ask(std::move(request), files);

    for (const LeftoverEntry& file : files) {
      // The row starts out with the rule's folder as target, which stands if the plan has nothing
      // for this file.
      AiSortRow& row = rows_.emplace_back(AiSortRow{file, *file.rule_folder});
      const auto planned = std::ranges::find(plan.sorting_plan, file.path, &SortingPlan::source_path);
      if (planned == plan.sorting_plan.end()) continue;
      const std::string answer = sanitize_target_folder(leftovers_.root, planned->target_folder);
      row.target = clamp_to_rule_folder(answer, *file.rule_folder, config_.fallback_folder);
      row.reason = planned->reason;
    }
  }

  SortingResult ask(PreviewRequest request, const std::vector<LeftoverEntry>& files) const {
    for (const LeftoverEntry& file : files) request.files.push_back(describe(file));
    request.base_path = leftovers_.root;
    request.scoped = true;
    request.language = content_language(db_);
    request.in_background = true;  // Also for a preview: a plan without a model can't follow the prompt.
    try {
      return run_sort_preview(db_, models_, std::move(request), run_);
    } catch (const Error&) {
      // A stop of the outer run shows here too, because sort_leftovers_with_ai passes it on to
      // this one. Without the check, a stop would look like a failed preview.
      if (run_.stopped()) throw Stopped();  // The planner tells a stop as pages want it.
      throw;
    }
  }

  // The name is the new one if there is one, while path and extension come from the file as it
  // lies on disk. The path must stay exactly as it is, since the plan's rows are matched to files
  // by it.
  json::Value describe(const LeftoverEntry& file) const {
    json::Value::Object entry{
        {"name", to_valid_utf8(file.new_name.value_or(std::string(rules::name_of(file.path))))},
        {"path", file.path},
        {"extension", std::filesystem::path(file.path).extension().native()},
        {"size", 0}};
    // If the facts can't be read, the size stays 0 and the time is left out. The time is sent as
    // text in whole seconds: 1999 ms becomes "1".
    if (const std::optional<FileFacts> facts = file_facts(file.path)) {
      entry["size"] = facts->size;
      entry["modifiedAt"] = std::to_string(unix_millis(facts->modified) / 1000);
    }
    if (std::string folder = relative_dir(file); !folder.empty()) entry["relativeDir"] = std::move(folder);
    if (file.rule_folder) entry["ruleFolder"] = *file.rule_folder;
    return entry;
  }

  // Empty for a file directly in the root, and also for one outside it; describe() then leaves the
  // field out.
  std::string relative_dir(const LeftoverEntry& file) const {
    return relative_path_under(leftovers_.root, rules::folder_of(file.path)).value_or("");
  }

  Database& db_;
  LLMService& models_;
  const Leftovers& leftovers_;
  const AiStepConfig& config_;
  const Run& run_;
  std::vector<AiSortRow> rows_;
};

}  // namespace

// Refuses folders, missing files, paths outside the root and names that are not valid UTF-8. Such
// a name would change when made valid, and the changed path would no longer lead to the file.
bool can_be_moved(const std::string& path, const std::string& root) {
  const std::optional<FileFacts> file = file_facts(path);
  return file && file->kind == FileKind::kFile && is_within(path, root) && to_valid_utf8(path) == path;
}

AiSort sort_leftovers_with_ai(Database& db, LLMService& models, const Leftovers& leftovers,
                              const AiStepConfig& config, const Run& run) {
  const SteadyTime begin = steady_now();
  // As this run is separate, a stop of the outer one has to be passed on by hand, so follows_stop
  // is kept until the function returns.
  const Run metered(run.tracker());  // No child: that would share its count with all other work of `run`.
  const auto follows_stop = run.on_stop([metered] { metered.stop("end"); });

  AiSort sort{.rows = LeftoverSort(db, models, leftovers, config, metered).sort()};
  // A quarter of the metered usage, rounded up: 8 gives 2 and 9 gives 3. It is read after sorting,
  // so it covers the questions for both groups.
  sort.tokens = (metered.usage() + 3) / 4;
  sort.ms = millis_since(begin);
  return sort;
}

}  // namespace quorva::ai_step
