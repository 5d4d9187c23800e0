// Redaction of personal numbers and secrets (PII) in a text before it leaves the computer: social security
// numbers, payment cards, keys and tokens of well-known services, bank accounts. Words around them stay.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

struct ScrubReport {
  std::string text;  // "[REDACTED:SSN]" and the like in place of what was found.
  // How many were found.
  unsigned ssn = 0;
  unsigned card = 0;
  unsigned api_key = 0;
  unsigned jwt = 0;
  unsigned bank = 0;
};

// Never fails. A text made to defeat the search is withheld whole: it comes back as "[REDACTED]".
ScrubReport scrub_pii(std::string_view text);

}  // namespace quorva
