/*
 * Decides whether a proposed name is just the known one typed a little differently. plainly_typed
 * brings both names to one form, in which quotes, dashes, blanks and the case of the extension no
 * longer differ. speaks_of_spelling tells whether a wish is about just these things, and
 * is_kept_name then compares the names as they are.
 */
#include "sort/plan/kept_names.h"

#include <string>

#include "base/characters.h"
#include "base/composed.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

// In small letters, without accents. Also "’ → '" and "- instead of –", but no dash between words.
constinit const FixedPattern kSpelling(
    R"(quot|apostro|anfuhrung|guillemet|comilla|virgolett|引号|引號|따옴표|)"
    R"(\b(blank|(white)?spac|espac|spazi)|leerstell|空格|공백|띄어|)"
    R"(\b(dash|hyphen|tiret|guion|trattin)|trait d.union|strich|破折|[连連橫横][字线線]|하이픈|대시|)"
    R"(\b(charact|caract|caratt|symbol|simbol|punct|ponct|puntua|punteg)|zeichen|字符|字元|[标標][点點]|符[号號]|문자|기호|부호|)"
    R"((upper|lower|title|camel|kebab|snake)[ -]?case|(small|big) letter|capital|\bcaps\b|minusc|ma[jyi]usc|)"
    R"((gro(ss|ß)|klein)\w*\W?(ge)?(schr|buchst)|[大小][写寫]|)"
    R"((^|\s)(['"’‘“”„`–—-]+)\s+(\S+\s+){1,3}(?!\2([\s,.]|$))['"’‘“”„`–—-]+([\s,.]|$))");

bool is_quote(UChar32 character) {
  // Unicode doesn't count these four as quotation marks, though people type them as apostrophes.
  // Double quotes end up as ' as well.
  return u_hasBinaryProperty(character, UCHAR_QUOTATION_MARK) || character == U'`' || character == U'´' ||
         character == U'′' || character == U'ʼ';
}

// As if there were only one quote, one dash and one blank.
std::string plainly_typed(std::string_view name) {
  constexpr UChar32 kFirstWide = U'！', kLastWide = U'～';  // "（1）" is "(1)".
  const std::string whole = composed(name);
  std::string plain;
  for (std::string_view rest = whole; !rest.empty();) {
    // Remembers where the character began. The difference in size is its length in bytes, so it
    // can be copied unchanged.
    const std::string_view from_here = rest;
    const UChar32 character = take_character(rest);
    if (is_white_space(character)) {
      if (!plain.ends_with(' ')) plain += ' ';
    } else if (is_quote(character)) {
      plain += '\'';
    } else if (u_hasBinaryProperty(character, UCHAR_DASH)) {
      plain += '-';
    } else if (character == U'…') {
      plain += "...";
    } else if (character >= kFirstWide && character <= kLastWide) {
      // Both ranges have the same order: "（" is 7 behind "！", as "(" is behind "!". Wide quotes
      // never get here, being caught above.
      plain += static_cast<char>(character - kFirstWide + '!');
    } else if (!u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) {
      // Invisible characters, such as a zero-width joiner, are dropped.
      plain += from_here.substr(0, from_here.size() - rest.size());
    }
  }
  const std::string_view trimmed = trim(plain);
  const std::string_view extension = name_extension(trimmed);
  // Letter case in the stem still counts: "Plan.JPG" is "Plan.jpg", but not "plan.jpg".
  return std::string(trimmed.substr(0, trimmed.size() - extension.size())) + to_lower(extension);
}

}  // namespace

bool speaks_of_spelling(std::string_view wish) {
  return kSpelling->matches(composed(without_accents(to_lower(wish))));
}

bool is_kept_name(std::string_view name, std::string_view known, bool is_about_spelling) {
  // "plan" for "plan.txt" is compared with the stem and is kept. "plan.pdf" is compared with the
  // stem, too, and so is a new name.
  const bool has_extension = equal_but_ascii_case(name_extension(name), name_extension(known));
  const std::string_view kept = has_extension ? known : name_stem(known);
  return name == kept || (!is_about_spelling && plainly_typed(name) == plainly_typed(kept));
}

}  // namespace quorva
