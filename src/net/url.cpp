#include "net/url.h"

#include <curl/curl.h>

#include <memory>

namespace quorva {
namespace {

std::string part_of(CURLU* parts, CURLUPart part) {
  char* text = nullptr;
  if (curl_url_get(parts, part, &text, 0) != CURLUE_OK) return "";
  const std::unique_ptr<char, decltype(&curl_free)> owned(text, curl_free);
  return text;
}

}  // namespace

std::optional<Url> parse_url(const std::string& text) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
  constexpr unsigned kAnyKind = CURLU_NON_SUPPORT_SCHEME | CURLU_NO_AUTHORITY | CURLU_URLENCODE;
  if (curl_url_set(parts.get(), CURLUPART_URL, text.c_str(), kAnyKind) != CURLUE_OK) return std::nullopt;
  return Url{part_of(parts.get(), CURLUPART_SCHEME), part_of(parts.get(), CURLUPART_HOST),
             part_of(parts.get(), CURLUPART_PATH), part_of(parts.get(), CURLUPART_QUERY),
             part_of(parts.get(), CURLUPART_URL)};
}

}  // namespace quorva
