// Where the servers are that Quorva talks to. Nobody else has an address in the code.
//
// QUORVA_ENDPOINTS="service=http://127.0.0.1:9000;ollama=http://127.0.0.1:9001/ollama" replaces them for
// tests; only addresses of this computer are taken.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

enum class Endpoint {
  kService,
  kIdentity,
  kOllama,
  kLmStudio,
  kOpenAi,
  kAnthropic,
  kOpenRouter,
  kClio,  // In the United States. "clio" replaces all four regions.
  kClioEurope,
  kClioCanada,
  kClioAustralia,
  kGoogleAccounts,  // "google" replaces all three hosts.
  kGoogleOAuth,
  kGoogleApis,
  kZotero,
};

// Without a slash at the end; every request appends its path. The identity pages are part of the service
// unless they have an address of their own.
std::string address_of(Endpoint endpoint);

// What QUORVA_ENDPOINTS does at the start, for tests in which the program already runs.
void replace_endpoints(std::string_view words);

// The service has no fixed address: the program starts it on this computer, unless
// QUORVA_ENDPOINTS names another, and tells where it is. Until then it is empty.
bool is_service_elsewhere();
void set_service_address(std::string url);

// Quorva's site on the web: a setting of the build. Without one it is the service, which has the same pages.
std::string product_address();

}  // namespace quorva
