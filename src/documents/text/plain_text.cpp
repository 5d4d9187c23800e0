#include "documents/text/plain_text.h"

#include <unicode/ucsdet.h>

#include <algorithm>
#include <memory>
#include <string_view>

#include "base/characters.h"
#include "base/text.h"
#include "documents/text/damage.h"
#include "documents/text/limits.h"
#include "os/file_content.h"

namespace quorva {
namespace {

// Half a card number would not be taken for one.
std::string beginning_of(const std::filesystem::path& file) {
  std::string text = read_beginning(file, kMostPlainText);
  if (text.size() < kMostPlainText) return text;
  if (const size_t line = text.rfind('\n'); line != text.npos) {
    text.resize(line);
  } else {
    while (!text.empty() && (text.back() & 0xC0) == 0x80) text.pop_back();
    if (!text.empty()) text.pop_back();
  }
  return text;
}

bool is_broken(UChar32 character) {
  return character < 0;
}
bool is_foreign(UChar32 character) {
  return character >= 0x80;
}

// By the letters that are frequent in each language. Plain ASCII tells nothing, so it looks from the first
// other character on.
std::string guessed_charset(std::string_view text) {
  const auto foreign = std::ranges::find_if(text, [](char c) { return static_cast<uint8_t>(c) >= 0x80; });
  const size_t line = text.substr(0, foreign - text.begin()).rfind('\n') + 1;
  const std::string_view sample = text.substr(line);
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UCharsetDetector, void (*)(UCharsetDetector*)> detector(ucsdet_open(&error),
                                                                                ucsdet_close);
  ucsdet_setText(detector.get(), sample.data(), static_cast<int32_t>(sample.size()), &error);
  const UCharsetMatch* const match = ucsdet_detect(detector.get(), &error);
  const char* const name = match ? ucsdet_getName(match, &error) : nullptr;
  const std::string charset = U_SUCCESS(error) && name ? name : "";
  // The text was found not to be UTF-8, and has no zeros, as UTF-16 has. Windows' western code page holds all
  // of ISO-8859-1.
  return charset.empty() || charset.starts_with("UTF-") || charset == "ISO-8859-1" ? "windows-1252" : charset;
}

}  // namespace

std::string read_plain_text(const std::filesystem::path& file) {
  std::string text = beginning_of(file);
  for (const auto& [mark, charset] : {std::pair("\xFF\xFE", "UTF-16LE"), std::pair("\xFE\xFF", "UTF-16BE")}) {
    if (!text.starts_with(mark)) continue;
    return from_charset(std::string_view(text).substr(2, text.size() / 2 * 2 - 2), charset);
  }
  const size_t broken = count_characters(text, is_broken);
  if (broken == 0) return text;
  if (text.find('\0') != text.npos) throw damaged_document("stream did not contain valid UTF-8");
  // Other charsets make few sound characters of UTF-8 by chance.
  const bool is_damaged_utf8 = count_characters(text, is_foreign) > 2 * broken;
  return is_damaged_utf8 ? to_valid_utf8(text) : from_charset(text, guessed_charset(text));
}

}  // namespace quorva
