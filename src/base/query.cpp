/*
 * Writes and reads the name and value pairs of a query. Writing encodes both sides and then joins
 * them; reading splits at "&" and "=" first and decodes afterwards, so that an encoded "%26"
 * inside a value doesn't end it.
 */
#include "base/query.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <iterator>
#include <optional>

#include "base/text.h"

namespace quorva {
namespace {

std::optional<char> read_escape(std::string_view digits) {
  unsigned char byte = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
  // `from_chars` is content with fewer digits: "4G" would give 4, and is refused because reading
  // ended after one.
  if (digits.size() != 2 || error != std::errc() || end != digits.data() + 2) return std::nullopt;
  return static_cast<char>(byte);
}

}  // namespace

std::string encode_query_value(std::string_view value) {
  constexpr std::string_view kPlain = "-._~0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  std::string encoded;
  for (const char byte : value) {
    if (kPlain.find(byte) != std::string_view::npos) {
      encoded += byte;
    } else {
      // Works on bytes, so "é" becomes "%C3%A9". Without the cast, a negative `char` would be
      // written with a minus sign.
      fmt::format_to(std::back_inserter(encoded), "%{:02X}", static_cast<unsigned char>(byte));
    }
  }
  return encoded;
}

std::string write_query(const std::vector<QueryPair>& pairs) {
  std::string query;
  for (const auto& [name, value] : pairs) {
    if (!query.empty()) query += '&';
    query += encode_query_value(name) + '=' + encode_query_value(value);
  }
  return query;
}

std::string decode_query_value(std::string_view value) {
  std::string decoded;
  for (size_t i = 0; i < value.size(); ++i) {
    // At the very end `i + 1` equals the size, for which `substr` gives an empty view instead of
    // throwing.
    const auto escaped = value[i] == '%' ? read_escape(value.substr(i + 1, 2)) : std::nullopt;
    decoded += escaped ? *escaped : value[i] == '+' ? ' ' : value[i];  // A lone "%" stands for itself.
    if (escaped) i += 2;
  }
  // Checked when all is decoded, because one character may be spread over several escapes.
  return to_valid_utf8(decoded) == decoded ? decoded : "";
}

std::vector<QueryPair> read_query(std::string_view query) {
  std::vector<QueryPair> pairs;
  while (!query.empty()) {
    const std::string_view pair = query.substr(0, query.find('&'));
    // The last pair has no "&" behind it, so the step is held to what is left.
    query.remove_prefix(std::min(pair.size() + 1, query.size()));
    if (pair.empty()) continue;
    // Only the first "=" divides: "a=b=c" is "a" with "b=c". Without one, all of it is the name.
    const size_t sign = pair.find('=');
    pairs.emplace_back(decode_query_value(pair.substr(0, sign)),
                       sign == std::string_view::npos ? "" : decode_query_value(pair.substr(sign + 1)));
  }
  return pairs;
}

std::optional<std::string> find_value(const std::vector<QueryPair>& pairs, std::string_view name) {
  std::optional<std::string> found;
  for (const auto& [key, value] : pairs) {
    if (key == name) found = value;
  }
  return found;
}

}  // namespace quorva
