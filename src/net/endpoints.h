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

// The service has no fixed address: the program starts it on this computer and tells where it is, unless the
// person has chosen a shared one or QUORVA_ENDPOINTS names another. Until then it is empty.
void set_service_address(std::string url);
void choose_shared_service(std::string url);  // Does nothing when QUORVA_ENDPOINTS names a service.
bool is_service_elsewhere();
bool is_service_shared();

// To be kept with what holds for one service only. Empty for Quorva's own, whatever its port is today.
std::string which_service();

// Quorva's site on the web: a setting of the build. Without one it is the service, which has the same pages.
std::string product_address();

}  // namespace quorva
