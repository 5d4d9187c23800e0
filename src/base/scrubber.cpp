#include "base/scrubber.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/card_numbers.h"
#include "base/characters.h"
#include "base/iban.h"
#include "base/log.h"
#include "base/number_text.h"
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

// What stands behind a decimal point is none, nor is an amount. In a CSV file, a short number behind the
// comma is the next field.
constinit const FixedPattern NINE_DIGITS_RE(
    R"((?<!\d\.)\b(?:(?<=,)|(?!\d+,\d{1,2}\b(?!,\S)))\d{9}\b(?!\.\d{1,2}\b))");
constinit const FixedPattern ACCOUNT_NUMBER_RE(
    R"((?<!\d\.)\b(?:(?<=,)|(?!\d+,\d{1,2}\b(?!,\S)))\d{6,17}\b(?!\.\d{1,2}\b))");
constinit const FixedPattern NAMED_ACCOUNT_RE(
    R"((?i)(?:routing|acct|account(?!s|ing)|(?<![a-z])(?:aba|rtn)(?![a-z]))\D{0,30}(\d{6,17})\b)");
constinit const FixedPattern OPENAI_KEY_RE(R"(\bsk-[A-Za-z0-9_-]{20,}\b)");
constinit const FixedPattern STRIPE_KEY_RE(R"(\b[sr]k_(?:live|test)_[A-Za-z0-9]{16,}\b)");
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
constexpr size_t kNeighbours = 8;  // On each side, that tell a list of accounts from a table of sums.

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

// The check of US banks' routing numbers. Their beginning tells the district of the Federal Reserve; a sum in
// a table seldom has one. No bank has the number 0000, but many sums end so.
bool is_routing_number(std::string_view text) {
  const std::vector<int> d = digits_of(text);
  if (d.size() != 9) return false;
  if (std::all_of(d.begin() + 4, d.end(), [](int digit) { return digit == 0; })) return false;
  const int first = 10 * d[0] + d[1];
  return (first <= 12 || (first >= 21 && first <= 32) || (first >= 61 && first <= 72) || first == 80) &&
         (3 * (d[0] + d[3] + d[6]) + 7 * (d[1] + d[4] + d[7]) + d[2] + d[5] + d[8]) % 10 == 0;
}

// Where the pattern's last bracket, or all of it when it has none, finds a number that passes the check.
std::vector<TextSpan> numbers_in(std::string_view text, const FixedPattern& pattern,
                                 bool (*passes)(std::string_view)) {
  std::vector<TextSpan> spans;
  for (const PatternMatch& match : pattern->find_all(text)) {
    const std::string_view number = match.groups.back();
    const size_t begin = number.data() - text.data();
    if (passes(number)) spans.push_back({begin, begin + number.size()});
  }
  return spans;
}

// Spans that overlap get one label together. Answers how many labels there are.
unsigned redact(std::string& text, std::vector<TextSpan> spans, const char* label) {
  std::sort(spans.begin(), spans.end());
  std::string scrubbed;
  scrubbed.reserve(text.size());
  unsigned count = 0;
  size_t copied = 0;
  for (const TextSpan span : spans) {
    if (span.begin >= copied) {
      scrubbed.append(text, copied, span.begin - copied).append(label);
      ++count;
    }
    copied = std::max(copied, span.end);
  }
  text = scrubbed.append(text, copied);
  return count;
}

// At most on the next line.
bool stand_together(std::string_view text, TextSpan one, TextSpan other) {
  if (other < one) std::swap(one, other);
  if (one.end > other.begin || other.begin - one.end > kWidestGap) return false;
  const std::string_view between = text.substr(one.end, other.begin - one.end);
  return std::count(between.begin(), between.end(), '\n') <= 1;
}

unsigned scrub_ibans(std::string& text) {
  std::vector<TextSpan> found;
  for (size_t place = 0; place < text.size();) {
    const size_t length = iban_in_front(std::string_view(text).substr(place));
    if (length > 0) found.push_back({place, place + length});
    place += std::max<size_t>(length, 1);
  }
  return redact(text, std::move(found), kBank);
}

bool is_any_number(std::string_view) {
  return true;
}

// Of large sums, one in thirty passes for a bank's number. In a list of accounts at least every fourth number
// of nine digits is one, so fewer among their neighbours are sums.
std::vector<TextSpan> routing_numbers_in(std::string_view text) {
  const std::vector<TextSpan> candidates = numbers_in(text, NINE_DIGITS_RE, is_routing_number);
  if (candidates.empty()) return {};
  const std::vector<TextSpan> numbers = numbers_in(text, NINE_DIGITS_RE, is_any_number);
  const std::vector<TextSpan> named = numbers_in(text, NAMED_ACCOUNT_RE, is_any_number);
  const auto up_to = [](const std::vector<TextSpan>& spans, size_t place) {
    return std::ranges::lower_bound(spans, place, {}, &TextSpan::begin);
  };
  std::vector<TextSpan> routings;
  std::ranges::copy_if(candidates, std::back_inserter(routings), [&](TextSpan routing) {
    const size_t place = up_to(numbers, routing.begin) - numbers.begin();
    const size_t first = place - std::min(place, kNeighbours);
    const size_t last = std::min(place + kNeighbours, numbers.size() - 1);
    const auto alike = up_to(candidates, numbers[last].end) - up_to(candidates, numbers[first].begin);
    if (static_cast<size_t>(alike) * 4 > last - first) return true;
    const auto name = up_to(named, routing.begin - std::min(routing.begin, kWidestGap));
    return name != named.end() && name->begin <= routing.end + kWidestGap;
  });
  return routings;
}

// A number of nine digits is taken for a bank's only when others stand near it. Which of them is the account
// nobody can tell: it may be the date or the invoice. So all of them go.
unsigned scrub_bank_accounts(std::string& text) {
  const std::vector<TextSpan> routings = routing_numbers_in(text);
  if (routings.empty()) return 0;

  const std::vector<TextSpan> accounts = numbers_in(text, ACCOUNT_NUMBER_RE, is_any_number);
  std::vector<TextSpan> found;
  size_t first_near = 0;  // Both lists are in text order, so this only moves on.
  for (const TextSpan routing : routings) {
    while (accounts[first_near].end + kWidestGap < routing.begin) ++first_near;
    for (size_t i = first_near; i < accounts.size() && accounts[i].begin <= routing.end + kWidestGap; ++i) {
      if (accounts[i] == routing || !stand_together(text, routing, accounts[i])) continue;
      found.push_back(routing);
      found.push_back(accounts[i]);
    }
  }
  return redact(text, std::move(found), kBank) / 2;
}

bool may_begin_code(std::string_view text) {
  if (text[0] >= 'A' && text[0] <= 'Z' && iban_in_front(text) > 0) return true;
  switch (text[0]) {
    case 's':
      return text.starts_with("sk-") || text.starts_with("sk_");
    case 'r':
      return text.starts_with("rk_");
    case 'A':
      return text.starts_with("AKIA") || text.starts_with("ASIA");
    case 'g':
      return text.starts_with("gh") && text.size() > 3 && text[3] == '_';
    case 'x':
      return text.starts_with("xox");
    case 'e':
      return text.starts_with("eyJ");
    default:
      return false;
  }
}

// Whether a line may hold what the patterns look for besides cards, told by its digits and the beginnings of
// keys. They need a hundred times as long.
bool is_worth_a_search(std::string_view line) {
  size_t together = 0;   // Digits in a row.
  size_t in_groups = 0;  // With single characters between them.
  size_t gaps = 2;
  size_t dashes = 0;  // Among those.
  for (std::string_view rest = line; !rest.empty();) {
    const std::string_view here = rest;
    const UChar32 character = take_character(rest);
    if (character < 0x80 ? character >= '0' && character <= '9' : u_isdigit(character)) {
      if (gaps > 1) in_groups = dashes = 0;
      gaps = 0;
      ++in_groups;
      if (++together >= 9 || (in_groups >= 9 && dashes >= 2)) return true;
    } else {
      together = 0;
      ++gaps;
      dashes += character != ' ' ? 1 : 0;
      if (may_begin_code(here)) return true;
    }
  }
  return false;
}

void scrub(std::string& text, ScrubReport& report) {
  report.ssn += replace_all_counted(text, SSN_DASHED_RE, kSsn);
  report.ssn += scrub_numbers_after_words(text);
  report.ssn += scrub_numbers_before_words(text);
  report.bank += scrub_ibans(text);  // Before the digits of one are taken for something else.
  report.card += redact(text, card_numbers_in(text), kCard);
  for (const FixedPattern* key :
       {&OPENAI_KEY_RE, &STRIPE_KEY_RE, &AWS_ACCESS_KEY_ID_RE, &GITHUB_TOKEN_RE, &SLACK_TOKEN_RE}) {
    report.api_key += replace_all_counted(text, *key, kApiKey);
  }
  report.jwt += replace_all_counted(text, JWT_RE, kJwt);
  report.bank += scrub_bank_accounts(text);
}

// The lines that are worth a search, each with two before and behind it, because a bank's number may stand on
// the next line. Passages that touch are one.
std::vector<TextSpan> passages_to_search(std::string_view text) {
  std::vector<TextSpan> passages;
  const std::vector<TextSpan> cards = card_like_numbers_in(text);
  auto card = cards.begin();  // The first that doesn't end before this line.
  size_t before = 0;
  size_t twice_before = 0;
  int still_wanted = 0;
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find('\n', begin), text.size() - 1) + 1;
    while (card != cards.end() && card->end <= begin) ++card;
    if ((card != cards.end() && card->begin < end) || is_worth_a_search(text.substr(begin, end - begin))) {
      if (passages.empty() || passages.back().end < twice_before) passages.push_back({twice_before, end});
      still_wanted = 3;
    }
    if (still_wanted > 0) {
      --still_wanted;
      passages.back().end = end;
    }
    twice_before = std::exchange(before, begin);
    begin = end;
  }
  return passages;
}

}  // namespace

ScrubReport scrub_pii(std::string_view text) {
  ScrubReport report;
  // A text can be long, so it is copied only when it has broken bytes.
  const bool is_valid = count_characters(text, [](UChar32 character) { return character < 0; }) == 0;
  const std::string mended = is_valid ? "" : to_valid_utf8(text);
  const std::string_view valid = is_valid ? text : mended;
  report.text.reserve(valid.size());
  try {
    size_t copied = 0;
    for (const TextSpan passage : passages_to_search(valid)) {
      report.text.append(valid, copied, passage.begin - copied);
      std::string searched(valid.substr(passage.begin, passage.end - passage.begin));
      scrub(searched, report);
      report.text += searched;
      copied = passage.end;
    }
    report.text.append(valid, copied);
  } catch (const PatternLimit&) {
    log_warn("A text of {} bytes was withheld: it could not be searched for personal numbers", text.size());
    report.text = "[REDACTED]";
  }
  return report;
}

}  // namespace quorva
