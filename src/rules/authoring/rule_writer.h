// Rules out of plain words, written by the person's model. Nothing is stored here. All of these wait for the
// model, and throw Error with a sentence for the person.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "documents/facts/file_metadata.h"
#include "llm/service.h"
#include "rules/authoring/generated_rule.h"
#include "rules/authoring/surroundings.h"

namespace quorva::rules {

// `folder` is the one that it is for, if any. The draft is checked, and the model gets one try to mend it.
// What is still wrong then is in `warnings`.
AIRuleGenerationResult generate_rule_from_prompt(LLMService& models, const std::string& prompt,
                                                 const std::optional<std::string>& folder, const Run& run,
                                                 const KnownFiles& known = {});
// `others` came from the same request. The result has all of them as they are then, each with the number that
// it had here, and new ones without.
AIRuleGenerationResult refine_rule(LLMService& models, const Rule& rule,
                                   const std::optional<std::vector<GeneratedRule>>& others,
                                   const std::string& refinement, const Run& run,
                                   const KnownFiles& known = {});

std::string explain_rule(LLMService& models, const Rule& rule, const Run& run);

// As the model gives them, unchecked. The first words of the files leave the computer only with
// `may_send_content`.
AIRuleGenerationResult suggest_rules(LLMService& models, std::vector<FileMetadata> samples,
                                     bool may_send_content, const Run& run);

}  // namespace quorva::rules
