// A model's plan in the form that was asked for. Some models choose another: keys of their own, remarks in
// the names of folders, a first idea before the last one. Nobody knows as well what that means as the model
// that wrote it, so it is asked to write it once more. What it doesn't write so is read as it is
// (sort/plan/plan_reply.h).
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "llm/service.h"
#include "sort/plan/file_refs.h"
#include "sort/planners/planner.h"

namespace quorva {

// Whether each row names one file and its folder, and nothing else places files. A folder is one of these or
// of those that the reply lists as new, or at least a plain name.
bool has_asked_form(std::string_view reply, const FileRefIndex& files,
                    const std::vector<std::string>& folders, const std::string& wish = {});
bool has_asked_form(const std::vector<LooseJson>& values, const FileRefIndex& files,
                    const std::vector<std::string>& folders, const std::string& wish = {});
// Whether more JSON stands behind the plan, or words that name its files or folders: a second draft, or a
// correction.
bool has_second_thoughts(std::string_view reply, const FileRefIndex& files);

class AskedForm {
 public:
  // These must outlive it.
  AskedForm(const SortToPlan& sort, LLMService& models, const Run& run)
      : sort_(sort), models_(models), run_(run) {}

  // Of the reply about these files. Notes what the model goes on writing in place of folders:
  // "nothing to do with me". Throws nothing but Stopped.
  std::string of(const std::string& reply, std::span<const InputFile> files, KnownBefore& known);

 private:
  std::string once_more(const std::string& reply, std::span<const InputFile> files,
                        const std::vector<std::string>& folders);

  const SortToPlan& sort_;
  LLMService& models_;
  const Run& run_;
  bool is_in_vain_ = false;  // The model can't write it so.
};

}  // namespace quorva
