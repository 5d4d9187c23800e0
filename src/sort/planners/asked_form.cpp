#include "sort/planners/asked_form.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "llm/protocol/thoughts.h"
#include "sort/plan/plan_reply.h"
#include "sort/planners/plan_prompts.h"

namespace quorva {
namespace {

constexpr size_t kMostFiles = 60;  // A batch has fewer.

// Nothing where there is no plan in it.
PlanReply read(const std::vector<LooseJson>& values, FileRefIndex files, const KnownBefore& known) {
  try {
    return read_plan_reply(values, files, known);
  } catch (const UnusableReply&) {
    return {};
  }
}

bool names_some(std::string_view reply, const FileRefIndex& files) {
  for (size_t file = 0; file < files.size(); ++file) {
    const std::string_view stem = name_stem(files.name_at(file));
    if (stem.size() > 2 && reply.find(stem) != reply.npos) return true;
  }
  return false;
}

}  // namespace

bool has_asked_form(std::string_view reply, const FileRefIndex& files,
                    const std::vector<std::string>& folders, const std::string& wish) {
  return has_asked_form(loose_values_in_reply(reply), files, folders, wish) &&
         !has_second_thoughts(reply, files);
}

bool has_asked_form(const std::vector<LooseJson>& values, const FileRefIndex& files,
                    const std::vector<std::string>& folders, const std::string& wish) {
  return values.size() == 1 && read(values, files, {.folders = folders, .wish = wish}).is_as_asked;
}

bool has_second_thoughts(std::string_view reply, const FileRefIndex& files) {
  const std::vector<LooseJson> values = loose_values_in_reply(reply);
  if (values.size() != 1) return values.size() > 1;
  const std::string said = without_thoughts(reply);
  const std::string_view behind = std::string_view(said).substr(said.find_last_of("}]") + 1);
  return names_some(behind, files) ||
         std::ranges::any_of(read(values, files, {}).rows, [&](const SortingPlan& row) {
           return row.target_folder.size() > 2 && behind.find(row.target_folder) != behind.npos;
         });
}

std::string AskedForm::of(const std::string& reply, std::span<const InputFile> files, KnownBefore& known) {
  const FileRefIndex refs(files);
  const bool may_ask = files.size() <= kMostFiles && names_some(reply, refs);
  if (!may_ask || has_asked_form(reply, refs, known.folders, sort_.prompt)) return reply;
  const std::string answer = is_in_vain_ ? reply : once_more(reply, files, known.folders);
  known.was_asked_again = true;
  return answer;
}

std::string AskedForm::once_more(const std::string& reply, std::span<const InputFile> files,
                                 const std::vector<std::string>& folders) {
  log_info("Sort: the answer about {} files has a form of its own; asking the model to write it as asked",
           files.size());
  try {
    std::string again = models_.llm_generate(asked_form_request(sort_, files, folders, reply), run_).content;
    if (!find_in_reply(again, {"sortingPlan"}).is_null() && names_some(again, FileRefIndex(files)))
      return again;
  } catch (const LLMError& error) {
    log_warn("Sort: the answer is read as it is: {}", loggable_text(error));
  }
  is_in_vain_ = true;
  return reply;
}

}  // namespace quorva
