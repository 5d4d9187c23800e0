/*
 * Finds the language for what models write and puts the page's own button names into questions.
 */
#include "llm/language.h"

#include <unicode/locid.h>
#include <unicode/unistr.h>

#include "db/settings.h"
#include "os/system_language.h"
#include "texts/language.h"

namespace quorva {
namespace {

// The quotation marks belong to the searched text, so the same words without them stay as they
// are.
constexpr std::pair<std::string_view, std::string_view> kControls[] = {
    {"\"Set aside duplicates\"", "uiux.sort.duplicatesLabel"},
    {"\"Analyze contents\"", "sort.analyze.start"},
};

}  // namespace

// A setting that is empty counts like one that is missing or unreadable: the system's language
// steps in.
std::string content_language(const Connection& db) {
  const std::string chosen = read_setting_if_readable(db, "content_language").value_or("");
  return english_name_of(chosen.empty() ? preferred_system_language() : chosen);
}

std::string language_of_pages(const Connection& db) {
  return read_setting_if_readable(db, "ui_locale").value_or("");
}

// Without a language, or without a text for the key, name is null and the question keeps its
// English names.
std::string with_controls_of_pages(std::string question, std::string_view language_of_pages) {
  const Language* language = Language::closest_to(language_of_pages);
  for (const auto& [english, key] : kControls) {
    const std::string* name = language ? language->find(key) : nullptr;  // English has none.
    for (size_t at = question.find(english); name && at != question.npos; at = question.find(english, at))
      question.replace(at, english.size(), '"' + *name + '"');
  }
  return question;
}

std::string english_name_of(std::string_view language_tag) {
  const std::string code(language_tag.substr(0, language_tag.find_first_of("-_.@")));
  icu::UnicodeString name;
  icu::Locale(code.c_str()).getDisplayLanguage(icu::Locale::getEnglish(), name);
  std::string text;
  name.toUTF8String(text);
  // ICU gives back the code itself when it has no name for it; C and POSIX name locales, not
  // languages.
  return text.empty() || text == code || code == "C" || code == "POSIX" ? "English"
                                                                        : text;  // ICU knows none.
}

}  // namespace quorva
