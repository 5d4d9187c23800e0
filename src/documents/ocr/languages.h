// The languages that text recognition reads: one to four tags such as "de-DE", chosen or the system's.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

std::vector<std::string> ocr_languages(const Connection& db);

namespace ocr_langs {
// "de-DE,en-US". It is stored beside results, which are stale under other languages.
std::string fingerprint(const Connection& db);
std::string fingerprint(const std::vector<std::string>& languages);
}  // namespace ocr_langs

std::vector<std::string> resolve_ocr_languages(std::string_view setting, std::string_view system_language);

std::optional<std::string> normalize_language_tag(std::string_view text);  // "de-DE" of "de_de.UTF-8"
std::optional<std::string_view> tesseract_code_for(std::string_view tag);  // "deu" of "de-DE"

}  // namespace quorva
