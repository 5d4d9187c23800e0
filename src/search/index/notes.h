// Notes, lists, reminders and mails. They name the papers that somebody looks for, in so few words that they
// would come before them.
#pragma once

#include <cstdint>
#include <string_view>

namespace quorva::search {

// As a query may, or the kind of a file that a model has told: "todo list".
bool speaks_of_notes(std::string_view text);

bool is_note(std::string_view path, std::string_view kind, int64_t text_size);

}  // namespace quorva::search
