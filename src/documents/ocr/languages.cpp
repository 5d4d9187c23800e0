/*
 * Turns a loose text of languages, from the settings or the system, into a short list of uniform
 * tags, and a tag into Tesseract's code. The text is split, pieces that are no tag are dropped,
 * and the system's language and English fill the room that is left. The fingerprint joins the list
 * in its order, so the same languages in another order give another fingerprint.
 */
#include "documents/ocr/languages.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/number_text.h"
#include "base/text.h"
#include "db/settings.h"
#include "os/system_language.h"

namespace quorva {
namespace {

constexpr size_t kMostLanguages = 4;

constexpr std::pair<std::string_view, std::string_view> kTesseractCodes[] = {
    {"ar", "ara"}, {"bg", "bul"}, {"ca", "cat"}, {"cs", "ces"}, {"da", "dan"}, {"de", "deu"}, {"el", "ell"},
    {"en", "eng"}, {"es", "spa"}, {"fi", "fin"}, {"fr", "fra"}, {"he", "heb"}, {"hi", "hin"}, {"hu", "hun"},
    {"id", "ind"}, {"it", "ita"}, {"iw", "heb"}, {"ja", "jpn"}, {"ko", "kor"}, {"ms", "msa"}, {"nb", "nor"},
    {"nl", "nld"}, {"nn", "nor"}, {"no", "nor"}, {"pl", "pol"}, {"pt", "por"}, {"ro", "ron"}, {"ru", "rus"},
    {"sk", "slk"}, {"sv", "swe"}, {"th", "tha"}, {"tr", "tur"}, {"uk", "ukr"}, {"vi", "vie"},
};

// Separators in a row give no empty pieces: "de, en" gives "de" and "en". The pieces are views
// into `text`, which must outlive them.
std::vector<std::string_view> pieces(std::string_view text, std::string_view separators) {
  std::vector<std::string_view> found;
  while (!text.empty()) {
    const size_t length = std::min(text.find_first_of(separators), text.size());
    if (length > 0) found.push_back(text.substr(0, length));
    text.remove_prefix(std::min(length + 1, text.size()));
  }
  return found;
}

bool are_letters(std::string_view text, size_t count) {
  return text.size() == count && std::ranges::all_of(text, is_ascii_letter);
}

// Of ASCII letters: the first `count` in upper case, the others in lower case.
std::string with_capitals(std::string_view letters, size_t count) {
  std::string text = to_lower(letters);
  for (size_t i = 0; i < count; ++i) text[i] = static_cast<char>(text[i] - 'a' + 'A');
  return text;
}

std::string_view language_of(std::string_view tag) {
  return tag.substr(0, tag.find('-'));
}

}  // namespace

std::optional<std::string> normalize_language_tag(std::string_view text) {
  // Encoding and modifier go first: "de_DE.UTF-8@euro" is cut at the dot, and "de_DE" then gives
  // "de" and "DE".
  const auto parts = pieces(trim(text.substr(0, text.find_first_of("@."))), "_-");
  if (parts.empty() || !(are_letters(parts[0], 2) || are_letters(parts[0], 3))) return std::nullopt;
  std::string tag = to_lower(parts[0]);
  // Parts of any other shape are dropped without spoiling the tag: "zh_hant_tw" gives
  // "zh-Hant-TW", "es-419" stays, "en-US-posix" gives "en-US".
  for (size_t i = 1; i < parts.size(); ++i) {
    const std::string_view part = parts[i];
    if (are_letters(part, 4)) tag += "-" + with_capitals(part, 1);  // A script.
    if (are_letters(part, 2)) tag += "-" + with_capitals(part, 2);  // A region.
    if (part.size() == 3 && std::ranges::all_of(part, is_ascii_digit)) tag.append("-").append(part);
  }
  return tag;
}

std::vector<std::string> resolve_ocr_languages(std::string_view setting, std::string_view system_language) {
  std::vector<std::string> tags;
  for (const std::string_view piece : pieces(setting, " \t,;")) {
    const auto tag = normalize_language_tag(piece);  // "auto" is none.
    // Whole tags are compared here, so a setting of "en-US, en-GB" keeps both.
    if (tag && tags.size() < kMostLanguages && std::ranges::count(tags, *tag) == 0) tags.push_back(*tag);
  }
  // None comes alone: in Korean letters, an Italian scan makes no sense.
  for (const std::string& other :
       {normalize_language_tag(system_language).value_or("en-US"), std::string("en-US")}) {
    // Here the language alone is compared: with "de-AT" set and a system in "de-DE", the list
    // becomes "de-AT", "en-US". Four chosen tags leave no room for either.
    if (tags.size() < kMostLanguages && std::ranges::count(tags, language_of(other), language_of) == 0)
      tags.push_back(other);
  }
  return tags;
}

std::vector<std::string> ocr_languages(const Connection& db) {
  return resolve_ocr_languages(read_setting_if_readable(db, "ocr_languages").value_or(""),
                               preferred_system_language());
}

std::string ocr_langs::fingerprint(const std::vector<std::string>& languages) {
  return fmt::format("{}", fmt::join(languages, ","));
}

std::string ocr_langs::fingerprint(const Connection& db) {
  return fingerprint(ocr_languages(db));
}

std::optional<std::string_view> tesseract_code_for(std::string_view tag) {
  const std::string lower = to_lower(tag);
  const auto has = [&](std::string_view part) { return lower.find(part) != std::string::npos; };
  // Chinese has two codes, told apart by script or region: "zh-Hant" and "zh-HK" give "chi_tra",
  // "zh-CN" and a bare "zh" give "chi_sim".
  if (lower.starts_with("zh")) return has("hant") || has("-tw") || has("-hk") ? "chi_tra" : "chi_sim";
  for (const auto& [language, code] : kTesseractCodes) {
    if (language == language_of(lower)) return code;
  }
  return std::nullopt;
}

}  // namespace quorva
