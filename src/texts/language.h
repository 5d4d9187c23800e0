// One of the seven languages that Quorva speaks, for what is said outside of its pages: by the tray, by
// notices, and by the pages of the service. The texts are those of ui/text/languages, and in English the
// sentences of the phrases, which the build puts into the program: cmake/languages.cmake. What a language
// lacks is said by the sentence's own text.
//
//   const Language* language = Language::closest_to("de_AT.UTF-8");
//   (language ? *language : Language::english()).say(failure.sentence());
//
// Any thread may ask. A language lives as long as the program.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

#include "base/phrase.h"
#include "json/value.h"

namespace quorva {

class Language {
 public:
  static const Language& english();
  // These answer nullptr for a language that Quorva does not speak.
  static const Language* named(std::string_view code);      // "de", "zh-TW"
  static const Language* closest_to(std::string_view tag);  // Also "de-AT", "de_AT.UTF-8" and "zh-Hant-HK".

  // `json` is a file of translations. It is read when the first text is asked for.
  Language(std::string_view code, std::string_view json) : code_(code), json_(json) {}
  Language(const Language&) = delete;

  std::string_view code() const { return code_; }
  std::string say(const Sentence& sentence) const;
  // A text of the pages' tables, by its key. nullptr when it has no translation.
  const std::string* find(std::string_view key) const;

 private:
  const std::string* translation_of(const Sentence& sentence) const;
  std::string said(const Fact& fact) const;

  const std::string_view code_;
  const std::string_view json_;
  mutable std::once_flag is_read_;
  mutable json::Value texts_;
};

}  // namespace quorva
