/*
 * Puts the commands on the knowledge of files into the command table, together with the phrases of
 * the errors that they can show. add_knowledge_commands() is the entrance and calls one function
 * for each group. A command has a name, a list of argument names and a handler, and most handlers
 * only pass their arguments on. The one with steps of its own is suggest_tags_for_folder(), which
 * joins the tag library, the folder's files and, on request, a model.
 */
#include "knowledge/commands.h"

#include "knowledge/graph/duplicate_entities.h"
#include "knowledge/graph/entity_edits.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/hlc.h"
#include "knowledge/graph_commands.h"
#include "knowledge/reading/content_signals.h"
#include "knowledge/reading/failures.h"
#include "knowledge/reading/ingest_directory.h"
#include "knowledge/reading/ingest_single_file.h"
#include "knowledge/reading/permission.h"
#include "knowledge/tags/tag_refinement.h"
#include "llm/service.h"

namespace quorva {
namespace {

// They mostly wait for a model, so they are no disk tasks, which others would have to wait for.
void add_reading_commands(CommandTable& table) {
  table.event(kIngestionProgress);
  // The argument names stand in the order of the handler's parameters, so the two must change
  // together. "..." stands where a whole record is taken, and the last name belongs to the Run.
  table.task("ingest_directory", {"ingestion", "...", "taskId?"},
             [](Ingestion& ingestion, IngestDirectoryRequest request, Run run) {
               return ingest_directory(ingestion, request, run);
             });
  table.task(
      "ingest_single_file", {"ingestion", "filePath", "deviceId", "extractionHints", ""},
      [](Ingestion& ingestion, std::string path, std::string device_id, std::optional<std::string> hints,
         Run run) { return ingest_single_file(ingestion, path, device_id, hints, run); });
}

// Tags learnt from `source_folder` are suggested for files in `target_folder`; the two may differ.
struct TagQuestion {
  std::string target_folder;
  std::string source_folder;
  std::optional<uint64_t> max_files;
  bool only_untagged = false;
  bool use_llm = false;
  static const json::Record record;
};
const json::Record TagQuestion::record{
    "TagQuestion",
    json::field("targetFolder", &TagQuestion::target_folder),
    json::field("sourceFolder", &TagQuestion::source_folder),
    json::field("maxFiles", &TagQuestion::max_files),
    json::field("onlyUntagged", &TagQuestion::only_untagged).defaulted(),
    json::field("useLlm", &TagQuestion::use_llm).defaulted(),
};

// The texts have the placeholder {folder}, so whoever throws this must give a value named
// "folder".
constexpr Phrase kNoTargetFolder{"tag_library.no_target", "{folder} is not a folder.",
                                 Fixed("Target is not a directory: {folder}")};
constexpr Phrase kNoTagLibrary{"tag_library.none",
                               "Quorva has not learned any tags from {folder} yet. Let it do that first.",
                               Fixed("No corpus found for {folder}. Build one first.")};

// Checks both folders before the costly work: first that the target exists, then that tags were
// learnt from the source.
std::vector<TagSuggestion> suggest_tags_for_folder(Database& db, LLMService& models, TagQuestion question,
                                                   Run run) {
  // With an error code is_directory() returns false rather than throwing, so a folder that can't
  // be examined ends in the same error as a missing one.
  if (std::error_code unknown; !std::filesystem::is_directory(question.target_folder, unknown)) {
    throw Error(kNoTargetFolder, {{"folder", question.target_folder}});
  }
  const std::optional<TagCorpus> corpus = get_tag_corpus(db, question.source_folder);
  if (!corpus) throw Error(kNoTagLibrary, {{"folder", question.source_folder}});
  // Without `maxFiles` the limit is the largest number there is, which no folder reaches.
  std::vector<TagSuggestion> files = suggest_tags(
      question.target_folder, *corpus, question.max_files.value_or(UINT64_MAX), question.only_untagged);
  // Changes the list in place. Without `useLlm` no model is asked, and the suggestions stay as the
  // corpus gave them.
  if (question.use_llm) refine_tag_suggestions(files, *corpus, asking(models), run);
  return files;
}

void add_tag_commands(CommandTable& table) {
  table.phrases(
      {kTagFolderGone, kTagsOfNoFolder, kNoTargetFolder, kNoTagLibrary, kTaggedFileGone, kFileNotTagged});
  table.disk_task("build_tag_corpus", {"db", "sourceFolder", "maxDepth"},
                  [](Database& db, std::string folder, std::optional<uint32_t> max_depth) {
                    return build_tag_corpus(db, folder, max_depth.value_or(8));
                  });
  // A folder without a corpus is no error here: the answer is just empty, unlike in
  // suggest_tags_for_folder().
  table.task("get_tag_corpus", {"db", "sourceFolder"},
             [](Database& db, std::string folder) { return get_tag_corpus(db, folder); });
  table.task("suggest_tags_for_folder", {"db", "llmService", "...", ""}, suggest_tags_for_folder);
  table.disk_task("apply_tag_suggestions", {"suggestions"},
                  [](std::vector<TagSuggestion> files) { return apply_tag_suggestions(files); });
}

}  // namespace

void add_knowledge_commands(CommandTable& table) {
  table.phrases({kEntityNotFound, kEntityNameTaken, kTermsNotAccepted, kTermsUnreadable, kFileNotRead,
                 kReadingTooSlow, kReadLater, kReadingOff, kUnreadableStamp, kStampAhead});
  add_graph_commands(table);
  add_reading_commands(table);
  add_tag_commands(table);
  table.quick("deduplicate_entities_cmd", {"db"}, [](Database& db) { return merge_duplicate_entities(db); });
  table
      .disk_task("get_file_content_signals", {"db", "paths"},
                 [](Database& database, std::vector<std::string> paths) {
                   return get_file_content_signals(database, paths);
                 })
      .breaks_with("content signals task failed: {}");
}

// The function returned keeps a reference to `models`, so it must not outlive the service. Of an
// answer it passes on the content alone.
AskModel asking(LLMService& models) {
  return [&models](const LLMRequest& request, const Run& run) {
    return models.llm_generate(request, run).content;
  };
}

}  // namespace quorva
