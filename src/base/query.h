// What stands behind the "?" of an address, and in the body of a web form: "name=Ann+Lee&from=%2Fhome".
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace quorva {

using QueryPair = std::pair<std::string, std::string>;

// All but letters, digits and "-._~" becomes "%2F" and the like.
std::string encode_query_value(std::string_view value);
std::string write_query(const std::vector<QueryPair>& pairs);

// In their order, decoded. The bytes may be no UTF-8, as names of files may be.
std::vector<QueryPair> read_query(std::string_view query);

}  // namespace quorva
