#include "base/composed.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>

#include <algorithm>

#include "base/text.h"

namespace quorva {

std::string composed(std::string_view text) {
  if (std::ranges::none_of(text, [](unsigned char c) { return c >= 0x80; })) return std::string(text);
  const std::string valid = to_valid_utf8(text);
  std::string result;
  icu::StringByteSink<std::string> sink(&result);
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* form = icu::Normalizer2::getNFCInstance(error);
  if (U_SUCCESS(error)) form->normalizeUTF8(0, valid, sink, nullptr, error);
  return U_SUCCESS(error) ? result : valid;
}

}  // namespace quorva
