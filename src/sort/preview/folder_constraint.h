// The folders that a sort may use: where the list comes from. sort/plan/allowed_folders.h has the rules.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/allowed_folders.h"
#include "sort/preview/preview_request.h"

namespace quorva {

// Nothing when neither the request nor its wish says that only certain folders may be used. Of the `existing`
// folders those are listed, too, that the list allows.
std::optional<FolderConstraint> constraint_of_request(const PreviewRequest& request,
                                                      std::span<const std::string> existing = {});

// A tree that a model has designed holds for the rest of its sort.
FolderConstraint constraint_of_taxonomy(const std::vector<std::string>& taxonomy, std::string_view prompt,
                                        std::span<const std::string> existing);

}  // namespace quorva
