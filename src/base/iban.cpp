#include "base/iban.h"

#include "base/number_gap.h"
#include "base/number_text.h"

namespace quorva {
namespace {

// How long they are in each country. Without that, a row of years passes the check once in a hundred times.
constexpr std::string_view kLengths =
    "AD24 AE23 AL28 AT20 AZ28 BA20 BE16 BG22 BH22 BI27 BR29 BY28 CH22 CR22 CY28 CZ24 DE22 DJ27 DK18 DO28 "
    "EE20 "
    "EG29 ES24 FI18 FK18 FO18 FR27 GB22 GE22 GI23 GL18 GR27 GT28 HR21 HU28 IE22 IL23 IQ23 IS26 IT27 JO30 "
    "KW30 "
    "KZ20 LB28 LC32 LI21 LT20 LU20 LV21 LY25 MC27 MD24 ME22 MK19 MN20 MR27 MT31 MU30 NI28 NL18 NO15 OM23 "
    "PK24 "
    "PL28 PS29 PT25 QA29 RO24 RS22 RU33 SA24 SC31 SD18 SE24 SI19 SK24 SM27 SO23 ST25 SV28 TL23 TN24 TR26 "
    "UA29 "
    "VA22 VG24 XK20 ";

bool is_capital(char c) {
  return c >= 'A' && c <= 'Z';
}
bool may_stand_in_iban(char c) {
  return is_ascii_digit(c) || is_capital(c);
}

size_t length_in(std::string_view country) {
  for (size_t place = 0; place < kLengths.size(); place += 5) {
    if (kLengths.substr(place, 2) == country) return *parse_number<size_t>(kLengths.substr(place + 2, 2));
  }
  return 0;
}

// What is left of the number when 97 divides it, with one more of its characters at the end; letters count
// from 10 on.
unsigned remainder_with(unsigned remainder, char c) {
  return (is_ascii_digit(c) ? remainder * 10 + (c - '0') : remainder * 100 + (c - 'A' + 10)) % 97;
}

}  // namespace

size_t iban_in_front(std::string_view text) {
  if (text.size() < 4 || !is_capital(text[0]) || !is_capital(text[1]) || !is_ascii_digit(text[2]) ||
      !is_ascii_digit(text[3])) {
    return 0;
  }
  const size_t length = length_in(text.substr(0, 2));
  unsigned remainder = 0;
  size_t place = 4;
  for (size_t taken = 4; taken < length; ++taken) {
    if (place < text.size() && !may_stand_in_iban(text[place]))
      place += number_gap_in_front(text.substr(place));
    if (place >= text.size() || !may_stand_in_iban(text[place])) return 0;
    remainder = remainder_with(remainder, text[place++]);
  }
  for (const char c : text.substr(0, 4)) remainder = remainder_with(remainder, c);
  const bool goes_on = place < text.size() && may_stand_in_iban(text[place]);
  return length > 0 && remainder == 1 && !goes_on ? place : 0;
}

}  // namespace quorva
