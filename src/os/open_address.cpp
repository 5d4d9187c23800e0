#include "os/open_address.h"

#include <chrono>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "os/child_process.h"

namespace quorva {
namespace {

std::string scheme_of(std::string_view address) {
  const size_t colon = address.find(':');
  return colon == std::string_view::npos ? "" : to_lower(address.substr(0, colon));
}

// Without a desktop to ask, xdg-open looks through all programs itself: on a slow computer it takes seconds
// to say that there is none.
constexpr std::chrono::seconds kPatience{5};

}  // namespace

void open_with_usual_program(const std::string& address_or_path) {
  try {
    start_program({"xdg-open", address_or_path}, {}, kPatience);
  } catch (const Error& error) {
    log_warn("{}", error.what());
    throw Error(kNothingOpensIt);
  }
}

std::string loggable_address(std::string_view address) {
  const std::string scheme = scheme_of(address);
  if (scheme != "http" && scheme != "https") return scheme + ":";
  std::string_view rest = address.substr(scheme.size() + 1);
  if (!rest.starts_with("//")) return scheme + ":";
  rest = rest.substr(2);
  rest = rest.substr(0, rest.find_first_of("/?#\\"));
  rest = rest.substr(rest.rfind('@') + 1);  // Before the "@" may stand a name and a password.
  return scheme + "://" + std::string(rest);
}

void open_url(const std::string& address) {
  const std::string scheme = scheme_of(address);
  if (scheme != "http" && scheme != "https" && scheme != "mailto") {
    throw Error(kWrongAddress);
  }
  log_info("open_url called with: {}", loggable_address(address));
  try {
    open_with_usual_program(address);
  } catch (const Error& error) {
    throw Error(kAddressNotOpened, {{"cause", error.sentence()}});
  }
  log_info("open_url succeeded");
}

}  // namespace quorva
