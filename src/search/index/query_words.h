// The words of a query that are worth looking for.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace quorva::search {

// As much of a query as is searched: a pasted book must not keep the database busy.
std::string_view searched_part(std::string_view query);

// Its runs of letters and digits in lower case, each once, in their order.
std::vector<std::string> unique_query_tokens(std::string_view text);

// "the", "find", "files" and the like in lower case.
bool is_stop_word(std::string_view word);
std::vector<std::string> drop_stopwords(std::vector<std::string> words);

// "last", "year", "yesterday" and the like: they tell when it was, and seldom stand in the file.
bool is_time_word(std::string_view word);

// A Korean noun without the particle at its end: "계약서" for "계약서를". Empty when it has none.
std::string_view without_particle(std::string_view word);

// The Chinese words that only 的 holds together: 王丽 and 账单 for 王丽的账单, 合同 for 我的合同.
std::vector<std::string_view> words_around_particles(std::string_view text);

}  // namespace quorva::search
