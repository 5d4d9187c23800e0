#include "base/scrubber.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "base/fixed_patterns.h"
#include "base/log.h"
#include "base/text.h"

namespace quorva {
namespace {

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

unsigned scrub_cards(std::string& text) {
  unsigned count = 0;
  text = CARD_NUMBER_RE->replace_all(text, [&](const PatternMatch& match) -> std::string {
    if (!is_card_number(match.groups[0])) return std::string(match.groups[0]);
    ++count;
    return kCard;
  });
  return count;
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

std::vector<Span> spans_of(const FixedPattern& pattern, std::string_view text) {
  std::vector<Span> spans;
  for (const PatternMatch& match : pattern->find_all(text)) spans.push_back({match.begin, match.end});
  return spans;
}

// A number of nine digits is taken for a bank's only when an account number stands near it, at most on the
// next line.
bool belong_together(std::string_view text, Span routing, Span account) {
  const Span gap =
      account.begin < routing.begin ? Span{account.end, routing.begin} : Span{routing.end, account.begin};
  if (gap.begin > gap.end || gap.end - gap.begin > kWidestGap) return false;
  const std::string_view between = text.substr(gap.begin, gap.end - gap.begin);
  return std::count(between.begin(), between.end(), '\n') <= 1;
}

unsigned scrub_bank_accounts(std::string& text) {
  std::vector<Span> routings = spans_of(NINE_DIGITS_RE, text);
  std::erase_if(routings, [&](Span span) {
    return !is_routing_number(std::string_view(text).substr(span.begin, span.end - span.begin));
  });
  if (routings.empty()) return 0;

  // In a table of accounts every number has others near it. So each bank's number takes an account of its
  // own, the first that is left; only where there is none, any number near it will do.
  const std::vector<Span> accounts = spans_of(ACCOUNT_NUMBER_RE, text);
  std::vector<bool> taken;
  for (const Span account : accounts) {
    taken.push_back(std::binary_search(routings.begin(), routings.end(), account));
  }
  std::vector<Span> found;
  size_t first_near = 0;  // Both lists are in text order, so this only moves on.
  for (const Span routing : routings) {
    while (accounts[first_near].end + kWidestGap < routing.begin) ++first_near;
    std::optional<size_t> partner;
    for (size_t i = first_near; i < accounts.size() && accounts[i].begin <= routing.end + kWidestGap; ++i) {
      if (accounts[i] == routing || !belong_together(text, routing, accounts[i])) continue;
      if (!partner || !taken[i]) partner = i;
      if (!taken[i]) break;
    }
    if (!partner) continue;
    taken[*partner] = true;
    found.push_back(routing);
    found.push_back(accounts[*partner]);
  }
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());

  std::string scrubbed;
  scrubbed.reserve(text.size());
  size_t copied = 0;
  for (const Span span : found) {
    scrubbed.append(text, copied, span.begin - copied).append(kBank);
    copied = span.end;
  }
  text = scrubbed.append(text, copied);
  return found.size() / 2;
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
