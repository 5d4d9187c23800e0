#include "llm/language.h"

#include <unicode/locid.h>
#include <unicode/unistr.h>

#include "db/settings.h"
#include "os/system_language.h"

namespace quorva {

std::string content_language(const Connection& db) {
  const std::string chosen = read_setting_if_readable(db, "content_language").value_or("");
  return english_name_of(chosen.empty() ? preferred_system_language() : chosen);
}

std::string english_name_of(std::string_view language_tag) {
  const std::string code(language_tag.substr(0, language_tag.find_first_of("-_.@")));
  icu::UnicodeString name;
  icu::Locale(code.c_str()).getDisplayLanguage(icu::Locale::getEnglish(), name);
  std::string text;
  name.toUTF8String(text);
  return text.empty() || text == code || code == "C" || code == "POSIX" ? "English"
                                                                        : text;  // ICU knows none.
}

}  // namespace quorva
