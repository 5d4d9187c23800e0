// What stands behind the "?" of an address, and in the body of a web form: "name=Ann+Lee&from=%2Fhome".
#pragma once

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

// "+" is a space, and "%20" too. Bytes that are no UTF-8 make an empty text.
std::string decode_query_value(std::string_view value);
std::vector<QueryPair> read_query(std::string_view query);  // In their order, decoded.
// The last one of that name counts.
std::optional<std::string> find_value(const std::vector<QueryPair>& pairs, std::string_view name);

}  // namespace quorva
