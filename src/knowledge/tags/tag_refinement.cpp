/*
 * Lets the model choose among the tags already suggested for a batch of files, with one request
 * for all. The prompt lists the tags in question with sample names, then each file with its
 * candidates; the reply is matched to the files by name, and follow() puts the choice in place of
 * the suggestions. Files left without any are taken off the list. If the request fails or the
 * reply can't be read, the list stays as it was, since nothing is changed before the reply has
 * been parsed.
 */
#include "knowledge/tags/tag_refinement.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <span>

#include "base/log.h"
#include "base/text.h"
#include "knowledge/cards/card.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/reply.h"

namespace quorva {
namespace {

// Of the samples a profile holds, only the first ones are shown, which keeps the prompt short.
constexpr size_t kShownSamples = 6;
// A floor, not a fixed value: a suggestion of 0.5 rises to 0.7 when the model confirms it, and one
// of 0.9 keeps its 0.9.
constexpr float kLeastConfidence = 0.7F;  // Of a tag that the model chose.

// The keys in this JSON shape must be those of the two records below, and "files" is also the key
// that read_reply() is given.
constexpr const char* kInstructions = R"prompt(You are a file-tagging assistant for Quorva. The user has an
existing scheme of file tags they apply to files. Given a small
sample of files they have already tagged for each tag, plus a set of
currently-untagged candidate files, decide which of those tags fit each
candidate.

Rules:
- Only suggest tags from the supplied corpus; do not invent new tag names.
- DEFAULT TO EMPTY. If a file's name does not clearly look like the tag's
  sample filenames, return chosen_tags: []. It is much better to leave a
  file untagged than to mis-tag it. The user can manually tag if needed.
- A weak filename match is NOT a reason to tag. Examples of weak matches
  to skip: "memo.docx" being suggested "Receipt" just because Receipt
  files share an extension or a stop-word; "report.pdf" being suggested
  "Travel" because some travel files were also PDFs.
- Strong matches share a distinctive keyword with the tag's sample
  filenames (e.g. "receipt", "vacation", "invoice") OR clearly belong to
  the same content domain. Be strict.
- Provide a one-sentence "reason". For empty chosen_tags, say briefly
  why nothing fit ("filename has no overlap with any tag's samples").

Respond with strict JSON in this shape:
{
  "files": [
    { "file_name": "<exact filename from input>",
      "chosen_tags": ["TagA", "TagB"],
      "reason": "Why these tags were chosen, or why none did." }
  ]
}
Do not wrap the JSON in markdown fences.)prompt";

struct LlmFileDecision {
  std::string file_name;
  std::vector<std::string> chosen_tags;  // Also null, or left out, when none fits.
  std::optional<std::string> reason;
  static const json::Record record;
};
const json::Record LlmFileDecision::record{
    "LlmFileDecision",
    json::field("file_name", &LlmFileDecision::file_name),
    json::field("chosen_tags", &LlmFileDecision::chosen_tags).defaulted(),
    json::field("reason", &LlmFileDecision::reason).defaulted(),
};

struct LlmTagResponse {
  std::vector<LlmFileDecision> files;
  static const json::Record record;
};
const json::Record LlmTagResponse::record{"LlmTagResponse", json::field("files", &LlmTagResponse::files)};

// Compares exactly. That is enough for follow(), which takes over the candidate's own spelling
// before it looks for duplicates.
bool has_tag(const std::vector<SuggestedTag>& tags, const std::string& name) {
  return std::ranges::find(tags, name, &SuggestedTag::name) != tags.end();
}

std::string tag_llm_prompt(const TagCorpus& corpus, const std::vector<TagSuggestion>& files) {
  std::string prompt = "## Tag library\n";
  for (const TagProfile& tag : corpus.tags) {
    const auto has_it = [&](const TagSuggestion& file) { return has_tag(file.suggestions, tag.tag_name); };
    // Tags that no file has as a candidate are left out, since follow() would not accept them
    // anyway. Of a library of 40 tags with two suggested, two lines remain.
    if (std::ranges::none_of(files, has_it)) continue;
    const std::span samples(tag.sample_filenames.data(),
                            std::min(kShownSamples, tag.sample_filenames.size()));
    prompt += fmt::format("- {} (used on {} files, e.g. {})\n", tag.tag_name, tag.file_count,
                          fmt::join(samples, ", "));
  }
  prompt += "\n## Candidate files\n";
  for (const TagSuggestion& file : files) {
    // Views into the suggestions, which stay valid because the files aren't changed while the
    // prompt is built.
    std::vector<std::string_view> names;
    for (const SuggestedTag& tag : file.suggestions) names.push_back(tag.name);
    prompt += fmt::format("- file_name: {}\n  candidates: [{}]\n", file.file_name, fmt::join(names, ", "));
  }
  return prompt +
         "\nFor each candidate file, choose 0..3 tags from its candidates list (or [] if none fit).\n";
}

// An empty choice refuses all of the file's suggestions. One of tags that don't exist is none.
void follow(const LlmFileDecision& decision, TagSuggestion& file) {
  file.reason = decision.reason;
  std::vector<SuggestedTag> chosen;
  for (const std::string& name : decision.chosen_tags) {
    const auto candidate = std::ranges::find_if(
        file.suggestions, [&](const SuggestedTag& tag) { return equal_but_ascii_case(tag.name, name); });
    // Only the file's own candidates are accepted, even if the corpus holds the named tag.
    // "receipt" finds "Receipt" and takes its spelling and colour; naming it twice adds it once.
    if (candidate == file.suggestions.end() || has_tag(chosen, candidate->name)) continue;
    chosen.push_back({candidate->name, candidate->color, std::max(candidate->confidence, kLeastConfidence),
                      SuggestionSource::kLlm});
  }
  // With [] the test holds for lack of entries, and the suggestions are emptied. With only a name
  // that is no candidate, nothing is chosen and the test fails, so the earlier suggestions stay,
  // though the reason has been replaced.
  if (!chosen.empty() || std::ranges::all_of(decision.chosen_tags, says_nothing))
    file.suggestions = std::move(chosen);
}

}  // namespace

void refine_tag_suggestions(std::vector<TagSuggestion>& files, const TagCorpus& corpus, const AskModel& ask,
                            const Run& run) {
  if (files.empty()) return;
  LLMRequest request;
  request.task_type = TaskType::kRuleGenerate;
  request.system_prompt = kInstructions;
  request.user_prompt = tag_llm_prompt(corpus, files);
  request.max_tokens = 4096;
  request.response_format = ResponseFormat::kJson;
  request.is_for_people = true;

  constexpr const char* kFailed = "LLM tag refinement failed, keeping heuristic suggestions";
  try {
    const auto reply = read_reply<LlmTagResponse>(ask(request, run), {"files"});
    // Thrown to reach the handler below, so that a reply without the list ends like one that can't
    // be parsed.
    if (!reply) throw json::ReadError("it holds no list of files");
    // In the order of `files`, because the position that file_meant() finds here is used as an
    // index there.
    std::vector<std::string> names;
    for (const TagSuggestion& file : files) names.push_back(file.file_name);
    // If the model names a file twice, the last decision counts. Following both in turn would go
    // wrong: after a first [] the candidates are gone, and a second ["Receipt"] would find
    // nothing. The pointers lead into `reply`, which outlives them.
    std::map<size_t, const LlmFileDecision*> last_decisions;
    for (const LlmFileDecision& decision : reply->files) {
      if (const auto file = file_meant(decision.file_name, names)) last_decisions[*file] = &decision;
    }
    for (const auto& [file, decision] : last_decisions) follow(*decision, files[file]);
    // Only after all decisions are followed, since erasing shifts the positions they are kept by.
    // A file that the model left out keeps its suggestions and so stays.
    std::erase_if(files, [](const TagSuggestion& file) { return file.suggestions.empty(); });
  } catch (const LLMError& error) {
    log_warn("{}: LLM request failed: {}", kFailed, loggable_text(error));
  } catch (const json::ReadError& error) {
    log_warn("{}: Failed to parse LLM response: {}", kFailed, error.what());
  }
}

}  // namespace quorva
