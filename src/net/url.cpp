/*
 * Takes addresses apart with libcurl's URL parser, and compares or tidies them. parse_url() copies
 * the parts into a Url, and have_same_origin() compares two of those. safe_origin() goes by a
 * pattern instead, so that nothing but a bare scheme, host and port gets through.
 */
#include "net/url.h"

#include <curl/curl.h>

#include <memory>

#include "base/patterns.h"
#include "base/text.h"
#include "net/http.h"

namespace quorva {
namespace {

constinit const FixedPattern kOrigin(R"(^(https?://(?:[a-z0-9._-]+|\[[0-9a-f:]+\]))(:\d{1,5}|)/?$)");

std::string part_of(CURLU* parts, CURLUPart part, unsigned flags = 0) {
  char* text = nullptr;
  if (curl_url_get(parts, part, &text, flags) != CURLUE_OK) return "";
  const std::unique_ptr<char, decltype(&curl_free)> owned(text, curl_free);
  return text;
}

}  // namespace

std::optional<Url> parse_url(const std::string& text) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
  constexpr unsigned kAnyKind = CURLU_NON_SUPPORT_SCHEME | CURLU_NO_AUTHORITY | CURLU_URLENCODE;
  if (curl_url_set(parts.get(), CURLUPART_URL, text.c_str(), kAnyKind) != CURLUE_OK) return std::nullopt;
  return Url{
      part_of(parts.get(), CURLUPART_SCHEME), part_of(parts.get(), CURLUPART_HOST),
      part_of(parts.get(), CURLUPART_PATH),   part_of(parts.get(), CURLUPART_QUERY),
      part_of(parts.get(), CURLUPART_URL),    part_of(parts.get(), CURLUPART_PORT, CURLU_DEFAULT_PORT)};
}

bool have_same_origin(const std::string& one, const std::string& other) {
  // Two texts that cannot be read have no origin in common.
  const std::optional<Url> a = parse_url(one), b = parse_url(other);
  return a && b && a->scheme == b->scheme && equal_but_ascii_case(a->host, b->host) && a->port == b->port;
}

bool is_safe_address(std::string_view url) {
  return to_lower(url).starts_with("https://") || is_on_this_computer(url);
}

std::optional<std::string> safe_origin(std::string_view text) {
  const std::string lower = to_lower(trim(text));
  const auto found = kOrigin->find(lower);
  if (!found || !is_safe_address(lower)) return std::nullopt;
  // The group holds the colon too, or is empty. ":443" is dropped behind https but stays behind
  // http, where it is not the usual one.
  const std::string_view port = found->groups[2];
  const bool is_usual = port == (lower.starts_with("https") ? ":443" : ":80");
  return std::string(found->groups[1]).append(is_usual ? "" : port);
}

}  // namespace quorva
