// A person's request, such as "the signed lease from last spring", made into a FileQuery by the model.
#pragma once

#include <optional>
#include <string_view>

#include "search/model/brief_question.h"
#include "search/query/file_query.h"

namespace quorva::search {

std::optional<FileQuery> translate_search_request(const AskModel& ask, std::string_view request);

}  // namespace quorva::search
