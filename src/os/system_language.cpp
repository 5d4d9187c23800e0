/*
 * Reads language and date order from the environment, taking the first variable that has a value.
 */
#include "os/system_language.h"

#include <unicode/dtptngen.h>

#include <cstdlib>
#include <initializer_list>
#include <memory>

#include "base/text.h"

namespace quorva {
namespace {

std::string first_set(std::initializer_list<const char*> variables) {
  for (const char* name : variables) {
    const char* const value = std::getenv(name);
    // A variable that is set but empty counts as not set.
    if (value && *value) return value;
  }
  return "";
}

}  // namespace

std::string preferred_system_language() {
  // LANGUAGE may hold a list: "de:en" gives "de".
  return std::string(split(first_set({"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}), ':').front());
}

bool system_dates_begin_with_month() {
  UErrorCode error = U_ZERO_ERROR;
  const icu::Locale locale = icu::Locale::createCanonical(first_set({"LC_ALL", "LC_TIME", "LANG"}).c_str());
  const std::unique_ptr<icu::DateTimePatternGenerator> patterns(
      icu::DateTimePatternGenerator::createInstance(locale, error));
  if (U_FAILURE(error)) return false;
  const icu::UnicodeString order = patterns->getBestPattern("yMd", error);
  // In "M/d/y" the month is at 0 and the day at 2, hence true; "d.M.y" gives false.
  return order.indexOf(u'M') < order.indexOf(u'd');
}

}  // namespace quorva
