#include "base/scrubber.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/patterns.h"
#include "base/text.h"

namespace quorva {
namespace {

// Numbers and keys of persons. \p{Pd} is any hyphen or dash, \p{Zs} any space: office programs write numbers
// with those at which no line breaks.
constinit const FixedPattern SSN_DASHED_RE(R"(\b\d{3}\p{Pd}\d{2}\p{Pd}\d{4}\b)");
constinit const FixedPattern SSN_CONTEXT_BEFORE_RE(
    R"((?i)\b(?P<ctx>SSN|social\s*security(?:\s*(?:number|no\.?|#))?)(?P<gap>[^\d\n]{0,8})(?P<digits>\d{9})\b)");
constinit const FixedPattern SSN_CONTEXT_AFTER_RE(
    R"((?i)\b(?P<digits>\d{9})(?P<gap>[^\d\n]{0,8})(?P<ctx>SSN|social\s*security)\b)");
constinit const FixedPattern CARD_NUMBER_RE(R"(\b(?:\d[\p{Zs}\p{Pd}]?){12,18}\d\b)");

// A card's number with other digits before or behind it; it is in the bracket. Numbers in groups count only
// when they begin as cards do, because tables are full of them.
constinit const FixedPattern CARD_AMONG_DIGITS_RE(
    R"(\b(?=(\d{13,19}\b|(?:[3-6]\d|2[2-7])\d\d(?:[\p{Zs}\p{Pd}]\d{4}){3}\b|3\d{3}[\p{Zs}\p{Pd}]\d{6}[\p{Zs}\p{Pd}]\d{4,5}\b)))");
constinit const FixedPattern NINE_DIGITS_RE(R"(\b\d{9}\b)");
constinit const FixedPattern ACCOUNT_NUMBER_RE(R"(\b\d{6,17}\b)");
constinit const FixedPattern OPENAI_KEY_RE(R"(\bsk-[A-Za-z0-9_-]{20,}\b)");
constinit const FixedPattern AWS_ACCESS_KEY_ID_RE(R"(\b(?:AKIA|ASIA)[A-Z0-9]{16}\b)");
constinit const FixedPattern GITHUB_TOKEN_RE(R"(\bgh[pousr]_[A-Za-z0-9]{30,}\b)");
constinit const FixedPattern SLACK_TOKEN_RE(R"(\bxox[baprs]-[A-Za-z0-9-]{10,}\b)");
constinit const FixedPattern JWT_RE(
    R"(\beyJ[A-Za-z0-9_-]{10,}\.eyJ[A-Za-z0-9_-]{10,}\.[A-Za-z0-9_-]{10,}\b)");

constexpr const char* kSsn = "[REDACTED:SSN]";
constexpr const char* kCard = "[REDACTED:CC]";
constexpr const char* kApiKey = "[REDACTED:API_KEY]";
constexpr const char* kJwt = "[REDACTED:JWT]";
constexpr const char* kBank = "[REDACTED:BANK]";
constexpr size_t kWidestGap = 60;  // Bytes between a bank's number and the account's.

unsigned replace_all_counted(std::string& text, const FixedPattern& pattern, const char* label) {
  unsigned count = 0;
  text = pattern->replace_all(text, [&](const PatternMatch&) { return ++count, label; });
  return count;
}

std::string joined(std::string_view one, std::string_view two, std::string_view three) {
  return std::string(one).append(two).append(three);
}

unsigned scrub_numbers_after_words(std::string& text) {
  unsigned count = 0;
  text = SSN_CONTEXT_BEFORE_RE->replace_all(text, [&](const PatternMatch& match) {
    ++count;
    return joined(match.groups[1], match.groups[2], kSsn);
  });
  return count;
}

unsigned scrub_numbers_before_words(std::string& text) {
  unsigned count = 0;
  text = SSN_CONTEXT_AFTER_RE->replace_all(text, [&](const PatternMatch& match) {
    ++count;
    return joined(kSsn, match.groups[2], match.groups[3]);
  });
  return count;
}

std::vector<int> digits_of(std::string_view text) {
  std::vector<int> digits;
  for (char c : text) {
    if (c >= '0' && c <= '9') digits.push_back(c - '0');
  }
  return digits;
}

// The check of card numbers (Luhn's): from the right, every second digit counts double.
bool is_card_number(std::string_view text) {
  const std::vector<int> digits = digits_of(text);
  if (digits.size() < 13 || digits.size() > 19) return false;
  int sum = 0;
  for (size_t i = 0; i < digits.size(); ++i) {
    const int digit = digits[digits.size() - 1 - i];
    const int twice = digit * 2;
    sum += i % 2 == 0 ? digit : twice > 9 ? twice - 9 : twice;
  }
  return sum % 10 == 0;
}

// The check of US banks' routing numbers.
bool is_routing_number(std::string_view text) {
  const std::vector<int> d = digits_of(text);
  return d.size() == 9 &&
         (3 * (d[0] + d[3] + d[6]) + 7 * (d[1] + d[4] + d[7]) + d[2] + d[5] + d[8]) % 10 == 0;
}

struct Span {
  size_t begin;
  size_t end;

  auto operator<=>(const Span&) const = default;
};

// Where the pattern's last bracket, or all of it when it has none, finds a number that passes the check.
std::vector<Span> numbers_in(std::string_view text, const FixedPattern& pattern,
                             bool (*passes)(std::string_view)) {
  std::vector<Span> spans;
  for (const PatternMatch& match : pattern->find_all(text)) {
    const std::string_view number = match.groups.back();
    const size_t begin = number.data() - text.data();
    if (passes(number)) spans.push_back({begin, begin + number.size()});
  }
  return spans;
}

// Spans that overlap get one label together. Answers how many labels there are.
unsigned redact(std::string& text, std::vector<Span> spans, const char* label) {
  std::sort(spans.begin(), spans.end());
  std::string scrubbed;
  scrubbed.reserve(text.size());
  unsigned count = 0;
  size_t copied = 0;
  for (const Span span : spans) {
    if (span.begin >= copied) {
      scrubbed.append(text, copied, span.begin - copied).append(label);
      ++count;
    }
    copied = std::max(copied, span.end);
  }
  text = scrubbed.append(text, copied);
  return count;
}

// The date or code that stands beside many a card's number makes one long number of both, which fails the
// check. So the usual forms of such numbers are then looked for at every place.
unsigned scrub_cards(std::string& text) {
  const unsigned alone = redact(text, numbers_in(text, CARD_NUMBER_RE, is_card_number), kCard);
  return alone + redact(text, numbers_in(text, CARD_AMONG_DIGITS_RE, is_card_number), kCard);
}

// At most on the next line.
bool stand_together(std::string_view text, Span one, Span other) {
  if (other < one) std::swap(one, other);
  if (one.end > other.begin || other.begin - one.end > kWidestGap) return false;
  const std::string_view between = text.substr(one.end, other.begin - one.end);
  return std::count(between.begin(), between.end(), '\n') <= 1;
}

// A number of nine digits is taken for a bank's only when others stand near it. Which of them is the account
// nobody can tell: it may be the date or the invoice. So all of them go.
unsigned scrub_bank_accounts(std::string& text) {
  const std::vector<Span> routings = numbers_in(text, NINE_DIGITS_RE, is_routing_number);
  if (routings.empty()) return 0;

  const std::vector<Span> accounts =
      numbers_in(text, ACCOUNT_NUMBER_RE, [](std::string_view) { return true; });
  std::vector<Span> found;
  size_t first_near = 0;  // Both lists are in text order, so this only moves on.
  for (const Span routing : routings) {
    while (accounts[first_near].end + kWidestGap < routing.begin) ++first_near;
    for (size_t i = first_near; i < accounts.size() && accounts[i].begin <= routing.end + kWidestGap; ++i) {
      if (accounts[i] == routing || !stand_together(text, routing, accounts[i])) continue;
      found.push_back(routing);
      found.push_back(accounts[i]);
    }
  }
  return redact(text, std::move(found), kBank) / 2;
}

}  // namespace

ScrubReport scrub_pii(std::string_view text) {
  ScrubReport report;
  report.text = to_valid_utf8(text);
  try {
    report.ssn = replace_all_counted(report.text, SSN_DASHED_RE, kSsn);
    report.ssn += scrub_numbers_after_words(report.text);
    report.ssn += scrub_numbers_before_words(report.text);
    report.card = scrub_cards(report.text);
    for (const FixedPattern* key :
         {&OPENAI_KEY_RE, &AWS_ACCESS_KEY_ID_RE, &GITHUB_TOKEN_RE, &SLACK_TOKEN_RE}) {
      report.api_key += replace_all_counted(report.text, *key, kApiKey);
    }
    report.jwt = replace_all_counted(report.text, JWT_RE, kJwt);
    report.bank = scrub_bank_accounts(report.text);
  } catch (const PatternLimit&) {
    log_warn("A text of {} bytes was withheld: it could not be searched for personal numbers", text.size());
    report.text = "[REDACTED]";
  }
  return report;
}

}  // namespace quorva
