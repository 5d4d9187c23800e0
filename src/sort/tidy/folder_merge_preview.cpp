/*
 * Builds the merge plan that is shown before anything is moved. The clusters come with a suggested
 * name found by rule, and a language model is asked about those where the rule leaves doubt. Its
 * questions go out in batches, several at once, and a batch that fails keeps the names it had.
 * Watched folders have the last word, so they are looked at after the model has answered.
 */
#include "sort/tidy/folder_merge_preview.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>
#include <span>

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "base/thread.h"
#include "files/paths/file_paths.h"
#include "json/value.h"
#include "llm/protocol/reply.h"
#include "os/file_facts.h"
#include "os/system_error.h"
#include "sort/tidy/folder_clusters.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr size_t kMostAsked = 300;  // The smaller ones are left as they are.
constexpr size_t kInOneQuestion = 20;
constexpr size_t kQuestionsAtOnce = 4;
constexpr size_t kSamplesShown = 3;

using Batch = std::span<FolderCluster* const>;

// Falls back on the whole text where a path has no last name.
std::string_view candidate_name(std::string_view folder) {
  return last_name(folder).value_or(folder);
}

bool is_clean_candidate_name(std::string_view name) {
  return to_lower(name).find("copy") == std::string::npos &&
         name.find_first_of("0123456789()[]") == std::string_view::npos;
}

std::string group_text(size_t number, const FolderCluster& cluster) {
  std::string text = fmt::format("Group {}:\n  candidates:\n", number);
  for (size_t i = 0; i < cluster.folders.size(); ++i) {
    // Numbers count from 0 and are the places in folders, so apply_picks() can use the answer as
    // an index.
    text += fmt::format("    {}) {}\n", i, candidate_name(cluster.folders[i]));
  }
  const auto samples =
      std::span(cluster.sample_names).first(std::min(cluster.sample_names.size(), kSamplesShown));
  return text + fmt::format("  sample files: {}\n\n",
                            samples.empty() ? "(none)" : fmt::format("{}", fmt::join(samples, ", ")));
}

LLMRequest question(Batch batch) {
  std::string groups;
  for (size_t i = 0; i < batch.size(); ++i) groups += group_text(i, *batch[i]);
  LLMRequest request;
  request.task_type = TaskType::kNameReconcile;
  request.system_prompt =
      "You are a file organization assistant. For each group of duplicate folder names, pick the cleanest "
      "canonical one and return its index. Respond with valid JSON only.";
  // The names come in as an argument, so braces in them do no harm. The doubled braces in the text
  // are single ones for the model.
  request.user_prompt = fmt::format(
      "Each group below is a set of folder names that appear to be near-duplicates of each other.\n\n{}For "
      "every group, pick the single best canonical name. Prefer the cleanest, most descriptive name; avoid "
      "names with parentheses, numbers, or 'Copy' suffixes.\n\nAnswer with the candidate's number, not its "
      "text. Include exactly one entry per group, for all {} groups.\nRespond with JSON: "
      "{{\"picks\":[{{\"group\":0,\"choice\":0}}]}}",
      groups, batch.size());
  // Grows with the groups that need an entry: 150 for one group, 720 for a full batch of 20.
  request.max_tokens = 30 * batch.size() + 120;
  request.response_format = ResponseFormat::kJson;
  return request;
}

// Sets index and name together, as they must name the same folder. The place must be within
// folders.
void keep(FolderCluster& cluster, size_t place) {
  cluster.canonical_index = place;
  cluster.suggested_canonical = candidate_name(cluster.folders[place]);
}

void apply_picks(std::string_view reply, Batch batch) {
  // Without a usable list every cluster of the batch keeps its suggestion.
  const auto picks = find_list_in_reply(reply, "picks", "choice");
  if (!picks) return log_warn("folder consolidation: a reply names no folders");
  for (const json::Value& pick : *picks) {
    const auto group = pick.count_at("/group");
    const auto choice = pick.count_at("/choice");
    // The group counts within this batch, not in the whole plan. A batch of 3 knows the groups 0
    // to 2, so a pick for group 3 is passed over. A group that the reply leaves out keeps its
    // suggestion, and of two picks for one group the later holds.
    if (!group || !choice || *group >= batch.size() || *choice >= batch[*group]->folders.size()) continue;
    keep(*batch[*group], *choice);
  }
}

// A failure of the model is only logged, because the plan is usable without its answer.
void ask(LLMService& models, Batch batch, const Run& run) {
  try {
    apply_picks(models.llm_generate(question(batch), run).content, batch);
  } catch (const Stopped&) {
    // The caller sees it, too.
  } catch (const LLMError& error) {
    log_warn("folder consolidation: canonical-pick batch failed: {}", loggable_text(error));
  }
}

// No single name is clean, or it is not the chosen one.
bool is_ambiguous_cluster(const FolderCluster& cluster) {
  // With a single folder there is nothing to choose.
  if (cluster.folders.size() < 2) return false;
  std::vector<size_t> clean;
  for (size_t i = 0; i < cluster.folders.size(); ++i) {
    if (is_clean_candidate_name(candidate_name(cluster.folders[i]))) clean.push_back(i);
  }
  // For "Invoices" and "Invoices (2)" only the first is clean: no question if it is the chosen
  // one, a question if the other is. "Invoice" and "Invoices" are both clean, so the model
  // decides.
  return clean != std::vector<size_t>{cluster.canonical_index};
}

}  // namespace

FolderConsolidationPlan preview_folder_consolidations(LLMService& models, const fs::path& folder,
                                                      const std::vector<Watcher>& watchers, const Run& run) {
  // Looks behind links, so a link to a folder will do.
  const auto facts = file_facts_behind_links(folder);
  if (!facts)
    throw Error(kMergesUnreadable, {{"folder", folder.native()}, {"cause", sentence_of(last_error())}});
  if (facts->kind != FileKind::kFolder) throw Error(kMergesInNoFolder, {{"folder", folder.native()}});
  FolderConsolidationPlan plan{find_folder_clusters(folder)};
  log_info("preview_folder_consolidations: found {} cluster(s) under {}", plan.clusters.size(),
           folder.native());
  pick_canonical_folder_names(models, plan.clusters, run);
  const auto is_watched = [&](const std::string& each) {
    return watched_reason(watchers, resolve_links(each)).has_value();
  };
  for (FolderCluster& cluster : plan.clusters) {
    // A merge doesn't remove a watched folder, so it had better be the one that takes in the
    // others. This overrides the model. If several are watched and none is chosen, the first in
    // the list is taken.
    if (is_watched(cluster.folders[cluster.canonical_index])) continue;
    const auto watched = std::ranges::find_if(cluster.folders, is_watched);
    if (watched != cluster.folders.end()) keep(cluster, watched - cluster.folders.begin());
  }
  return plan;
}

// Changes the clusters in place and throws Stopped when the run was stopped.
void pick_canonical_folder_names(LLMService& models, std::vector<FolderCluster>& clusters, const Run& run) {
  // Pointers into clusters, which must not grow or be reordered while the questions run.
  std::vector<FolderCluster*> asked;
  for (FolderCluster& cluster : clusters) {
    if (is_ambiguous_cluster(cluster)) asked.push_back(&cluster);
  }
  // find_folder_clusters() puts those with the most files first and this list keeps that order, so
  // the cut takes those with the fewest.
  if (asked.size() > kMostAsked) {
    log_info(
        "preview_folder_consolidations: {} of {} ambiguous cluster(s) exceed the LLM polish cap of {}; the "
        "remainder keep the heuristic canonical name",
        asked.size() - kMostAsked, asked.size(), kMostAsked);
    asked.resize(kMostAsked);
  }
  // Rounded up: 45 clusters make 3 questions, of 20, 20 and 5.
  const size_t questions = (asked.size() + kInOneQuestion - 1) / kInOneQuestion;
  if (questions > 0)
    log_info("preview_folder_consolidations: polishing {} cluster(s) in {} LLM batch(es)", asked.size(),
             questions);
  const Batch all(asked);
  const auto ask_about = [&](size_t i) {
    const size_t begin = i * kInOneQuestion;
    // Each cluster lies in one batch only, so questions that run at the same time write to
    // different clusters.
    ask(models, all.subspan(begin, std::min(kInOneQuestion, all.size() - begin)), run);
  };
  share_work("folder-names", questions, ask_about, kQuestionsAtOnce);
  // ask() swallows Stopped, so a stopped run has to be noticed here, or a plan with only some of
  // the answers would pass for a finished one.
  if (run.stopped()) throw Stopped();
}

}  // namespace quorva
