/*
 * Prepares files for being described to a model and collects what the index knows of each. The
 * permission to read contents is asked once and holds for the whole call: without it, text from
 * inside the files is removed and the index isn't consulted. With it, contexts are collected
 * first, because tell_missing_text() works with them.
 */
#include "sort/prepare/file_contexts.h"

#include <utility>

#include "base/log.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"
#include "sort/plan/input_files.h"
#include "sort/prepare/missing_text.h"

namespace quorva {
namespace {

// Does nothing when the facts are no JSON object. The preview goes under two spellings, and both
// have to be erased.
void hide_contents(InputFile& file) {
  auto* facts = file.facts().get<json::Value::Object>();
  if (!facts) return;
  for (const char* key : {"contentPreview", "content_preview", "summary"}) facts->erase(key);
}

void log_known(const FileContexts& contexts, size_t files) {
  size_t entities = 0, only_summaries = 0;
  for (const auto& [path, context] : contexts) {
    entities += context.entities.size();
    if (context.entities.empty()) ++only_summaries;
  }
  if (contexts.empty()) return;
  log_info("KG enrichment: {} of {} files with content signal ({} entities, {} snippet-fallback)",
           contexts.size(), files, entities, only_summaries);
}

FileContexts collect_file_contexts(Database& db, std::span<const InputFile> files, const Run& run) {
  FileContexts contexts;
  for (const InputFile& file : files) {
    // Stopping throws, so what was collected so far is dropped rather than returned as if
    // complete.
    if (run.stopped()) throw Stopped();
    const std::string path(file.path());
    if (path.empty() || goes_by_name_alone(file)) continue;
    const IndexedContent indexed = indexed_content(db, path);
    // What the index holds of an outdated file is left out altogether, its summary too.
    if (indexed == IndexedContent::kOutdated) continue;
    FilePromptContext context;
    // Entities are taken only from a current index entry. In the remaining state the list stays
    // empty, and the raw summary below is the only source.
    if (indexed == IndexedContent::kCurrent) context.entities = file_entity_names(db, path);
    context.summary =
        context.entities.empty() ? read_file_summary_raw(db, path).summary : read_file_summary(db, path);
    if (!context.entities.empty() || context.summary) contexts.insert_or_assign(path, std::move(context));
  }
  return contexts;
}

}  // namespace

// contentRequired outweighs allowFilenameOnly, and a file with neither flag may be read.
bool goes_by_name_alone(const InputFile& file) {
  return file.flag("allowFilenameOnly", false) && !file.flag("contentRequired", false);
}

FileContexts prepare_files_for_models(Database& db, std::span<InputFile> files, const Run& run) {
  add_relative_dirs(files);
  const bool may_read = is_content_analysis_enabled(db);
  for (InputFile& file : files)
    if (!may_read || goes_by_name_alone(file)) hide_contents(file);
  if (!may_read) return {};  // What was read before it was switched off stays here, too.
  FileContexts contexts = collect_file_contexts(db, files, run);
  log_known(contexts, files.size());
  tell_missing_text(files, contexts, run);
  return contexts;
}

// The pointer leads into contexts and is good only as long as that map and its entry live. Null
// means that nothing is known.
const FilePromptContext* context_of(const InputFile& file, const FileContexts& contexts) {
  const auto found = contexts.find(file.path());
  return found == contexts.end() ? nullptr : &found->second;
}

}  // namespace quorva
