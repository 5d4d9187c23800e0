/*
 * Turns what a person saves into the stored settings of a Space's AI step, and answers what those
 * settings allow now. A save checks the input against the stored config, resets the breaker when
 * the step is turned on, and then replaces the fields, all in one transaction.
 * active_ai_step_config narrows what queueing_ai_step_config finds, and room_today sets the day's
 * usage against the caps. folders_inside works apart from these, on nothing but paths.
 */
#include "ai_step/store/config.h"

#include <algorithm>
#include <set>

#include "ai_step/folders/folder_keys.h"
#include "ai_step/store/stored_runs.h"
#include "base/text.h"
#include "files/paths/file_paths.h"
#include "json/sentence.h"

namespace quorva::ai_step {
namespace fs = std::filesystem;

const json::Record AiStepConfigInput::record{
    "AiStepConfigInput",
    json::field("enabled", &AiStepConfigInput::enabled),
    json::field("prompt", &AiStepConfigInput::prompt).defaulted(),
    json::field("allowedFolders", &AiStepConfigInput::allowed_folders).defaulted(),
    json::field("fallbackFolder", &AiStepConfigInput::fallback_folder).defaulted(),
    json::field("autoApply", &AiStepConfigInput::auto_apply).defaulted(),
    json::field("refineRuleFolders", &AiStepConfigInput::refine_rule_folders).defaulted(),
    json::field("ruleFoldersExclusive", &AiStepConfigInput::rule_folders_exclusive).defaulted(),
    json::field("dailyFileCap", &AiStepConfigInput::daily_file_cap).defaulted(),
    json::field("dailyTokenCap", &AiStepConfigInput::daily_token_cap).defaulted(),
};

const json::Record AiStepStatus::record{
    "AiStepStatus",
    json::field("config", &AiStepStatus::config),
    json::field("usageToday", &AiStepStatus::usage_today),
    json::field("queued", &AiStepStatus::queued),
    json::field("pendingReviews", &AiStepStatus::pending_reviews),
    json::field("noAnswer", &AiStepStatus::no_answer),
    json::phrase_field("noAnswerPhrase", &AiStepStatus::no_answer),
};

namespace {

constexpr size_t kMostAllowedFolders = 200;

// Keeps the first spelling of each folder and its place in the order: Bills, bills and Tax give
// Bills and Tax.
std::vector<std::string> distinct_folders(const std::vector<std::string>& written) {
  std::vector<std::string> folders;
  std::set<std::string> seen;
  for (const std::string& text : written) {
    // Counts the folders kept, so repeats and empty entries use up no place. What comes after the
    // limit is dropped without an error.
    if (folders.size() == kMostAllowedFolders) break;
    std::string folder = normalize_folder(text);
    if (!folder.empty() && seen.insert(to_lower(folder)).second) folders.push_back(std::move(folder));
  }
  return folders;
}

// A step that is off may be saved without an instruction. An approved batch is needed only at the
// change from off to on, so settings with auto_apply already stored can be saved again.
void check(const AiStepConfigInput& input, const AiStepConfig& stored) {
  if (input.enabled && trim(input.prompt).empty()) throw Error(kNoPrompt);
  if (input.auto_apply && !stored.auto_apply && stored.approved_batches < 1) throw Error(kNothingApproved);
}

void take_over(const AiStepConfigInput& input, AiStepConfig& config) {
  config.enabled = input.enabled;
  config.prompt = trim(input.prompt);
  config.allowed_folders = distinct_folders(input.allowed_folders);
  config.fallback_folder = normalize_folder(input.fallback_folder.value_or(""));
  if (config.fallback_folder.empty()) config.fallback_folder = kDefaultFallbackFolder;
  config.auto_apply = input.auto_apply;
  config.refine_rule_folders = input.refine_rule_folders;
  config.rule_folders_exclusive = input.rule_folders_exclusive;
  // A cap left out keeps its stored value, and either way the result is brought into range: 0
  // becomes 1 and 9,000 becomes 5,000. A cap of zero therefore can't serve to turn the step off.
  config.daily_file_cap = std::clamp<int64_t>(input.daily_file_cap.value_or(config.daily_file_cap), 1, 5'000);
  config.daily_token_cap =
      std::clamp<int64_t>(input.daily_token_cap.value_or(config.daily_token_cap), 1'000, 10'000'000);
}

// Empty for the Space's own folder, and for one outside it.
fs::path way_inside(const std::string& root, const std::string& folder) {
  // A relative way is judged by its text alone. For a full path the links are resolved on both
  // sides, or a Space reached through a link would not match its own folders.
  if (!folder.starts_with('/')) {
    const std::string text = replace_each(folder, '\\', '/');
    const bool has_drive = text.size() > 1 && text[1] == ':';  // From another system.
    const fs::path way = fs::path(text).lexically_normal();
    // Bills/../Tax has become Tax by now and passes, while ../Tax still begins with two dots and
    // gives nothing. The text must not be empty, because way.begin() needs a part to point to.
    return has_drive || text.starts_with('/') || *way.begin() == ".." ? fs::path() : way;
  }
  const auto way = quorva::relative_path_under(resolve_links(folder), resolve_links(root));
  return way.value_or("");
}

}  // namespace

std::vector<std::string> folders_inside(const std::string& root, std::vector<std::string> written) {
  // Blank entries are dropped, not refused.
  std::erase_if(written, [](const std::string& folder) { return trim(folder).empty(); });
  for (std::string& folder : written) {
    const fs::path way = way_inside(root, std::string(trim(folder)));
    // Bills/.. comes down to a single dot, the Space's own folder, and is refused like one
    // outside. The first such entry ends the whole call.
    if (way.empty() || way == ".") throw Error(kFolderOutside, {{"folder", trim(folder)}});
    folder = way.native();
  }
  return written;
}

// Writes nothing: a Space without stored settings gets the defaults under its id.
AiStepConfig config_or_default(Database& db, const std::string& space_id) {
  return read_ai_step_config(db, space_id).value_or(AiStepConfig{.space_id = space_id});
}

std::optional<AiStepConfig> active_ai_step_config(Database& db, const std::string& space_id) {
  std::optional<AiStepConfig> config = queueing_ai_step_config(db, space_id);
  return config && config->enabled ? config : std::nullopt;
}

std::optional<AiStepConfig> queueing_ai_step_config(Database& db, const std::string& space_id) {
  std::optional<AiStepConfig> config = read_ai_step_config(db, space_id);
  // A step that is off without a tripped_reason takes no files.
  const bool takes_files = config && (config->enabled || config->tripped_reason);
  return takes_files && !trim(config->prompt).empty() ? config : std::nullopt;
}

AiStepConfig save_ai_step_config(Database& db, const std::string& space_id, const AiStepConfigInput& input) {
  // One transaction, or a run that ends meanwhile would lose its count.
  return Connection(db).transaction([&] {
    AiStepConfig config = config_or_default(db, space_id);
    check(input, config);
    // Has to run before take_over, which overwrites the old `enabled`. Saving other settings of a
    // step that is already on, and has not tripped, keeps its count of failures.
    if (input.enabled && (!config.enabled || config.tripped_reason)) {
      config.tripped_reason.reset();
      config.tripped_at.reset();
      config.consecutive_failures = 0;
      restart_leftover_count(db, space_id);
    }
    take_over(input, config);
    write_ai_step_config(db, config);
    return config_or_default(db, space_id);
  });
}

// Tokens are tested first, so kTokens is named when both caps are reached. Below the cap the
// difference is at least 1: a cap of 50 with 48 used leaves 2, and the cast never meets a negative
// number.
RoomToday room_today(Database& db, const AiStepConfig& config) {
  const AiStepUsage used = read_ai_step_usage(db, config.space_id);
  if (used.tokens >= config.daily_token_cap) return {0, DailyCap::kTokens};
  if (used.files >= config.daily_file_cap) return {0, DailyCap::kFiles};
  return {static_cast<size_t>(config.daily_file_cap - used.files), std::nullopt};
}

// Leaves no_answer empty, since that reason is kept in memory by QueueWorker and not in the
// database.
AiStepStatus ai_step_status(Database& db, const std::string& space_id) {
  AiStepStatus status;
  status.config = config_or_default(db, space_id);
  status.usage_today = read_ai_step_usage(db, space_id);
  status.queued = queue_status(db, space_id).waiting;
  status.pending_reviews =
      list_ai_step_runs(db, space_id, word_for(AiStepRunStatus::kPending), kMostListedRuns).size();
  return status;
}

}  // namespace quorva::ai_step
