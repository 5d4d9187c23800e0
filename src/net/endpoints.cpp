/*
 * Keeps the addresses of all servers in one table behind one lock. The table is made at the first
 * question, and QUORVA_ENDPOINTS is applied to it right then. The service is looked up in three
 * steps: the table's entry, then the shared service that was chosen, then the program's own.
 */
#include "net/endpoints.h"

#include <array>
#include <cstdlib>
#include <mutex>
#include <string_view>

#include "base/log.h"
#include "base/text.h"
#include "net/http.h"

namespace quorva {
namespace {

struct Entry {
  // Not unique: one word such as "google=…" changes each entry of that name.
  std::string_view name;
  std::string url;
};

using Addresses = std::array<Entry, 15>;  // In the order of the enumeration.

std::string without_end_slashes(std::string_view url) {
  while (url.ends_with('/')) url.remove_suffix(1);
  return std::string(url);
}

// Never destroyed: threads may still ask when the program ends.
struct Table {
  std::mutex lock;
  Addresses addresses{{
      {"service", ""},
      {"identity", ""},
      {"ollama", "http://localhost:11434"},
      {"lmstudio", "http://localhost:1234"},
      {"openai", "https://api.openai.com"},
      {"anthropic", "https://api.anthropic.com"},
      {"openrouter", "https://openrouter.ai"},
      {"clio", "https://app.clio.com"},
      {"clio", "https://eu.app.clio.com"},
      {"clio", "https://ca.app.clio.com"},
      {"clio", "https://au.app.clio.com"},
      {"google", "https://accounts.google.com"},
      {"google", "https://oauth2.googleapis.com"},
      {"google", "https://www.googleapis.com"},
      {"zotero", "https://api.zotero.org"},
  }};
  std::string own_service;
  std::string shared_service;

  void replace_one(std::string_view word);
  void replace(std::string_view words);
  // Returns a copy, so the caller holds no reference into the table once the lock is released. The
  // index is the enumeration's value, which is why both must keep the same order.
  std::string find(Endpoint endpoint) {
    std::lock_guard hold(lock);
    return addresses[static_cast<size_t>(endpoint)].url;
  }
};

// The caller holds the lock. The first "=" parts name and address, so an address may contain more
// of them; a word without one is passed over.
void Table::replace_one(std::string_view word) {
  const size_t sign = word.find('=');
  if (sign == std::string_view::npos) return;
  const std::string_view name = trim(word.substr(0, sign));
  const std::string_view url = trim(word.substr(sign + 1));
  if (!is_on_this_computer(url)) {
    return log_warn("QUORVA_ENDPOINTS: the address of {} is not on this computer and was ignored", name);
  }
  for (Entry& entry : addresses) {
    if (entry.name == name) entry.url = without_end_slashes(url);
  }
}

void Table::replace(std::string_view words) {
  std::lock_guard hold(lock);
  while (!words.empty()) {
    // Of "a=x;b=y" the first round takes three characters and removes four. The last word has no
    // semicolon, so everything left is removed and the loop ends.
    const size_t end = words.find(';');
    replace_one(words.substr(0, end));
    words.remove_prefix(end == std::string_view::npos ? words.size() : end + 1);
  }
}

// The language lets one thread initialise the static variable while others wait, so nobody sees
// the table before the environment has been applied.
Table& table() {
  static Table& table = []() -> Table& {
    auto& made = *new Table;
    if (const char* given = getenv("QUORVA_ENDPOINTS")) made.replace(given);
    return made;
  }();
  return table;
}

}  // namespace

std::string address_of(Endpoint endpoint) {
  // An identity without an address asks again for the service. The lock is free again when `find`
  // returns; it can't be taken twice by one thread.
  if (std::string url = table().find(endpoint); !url.empty()) return url;
  if (endpoint == Endpoint::kIdentity) return address_of(Endpoint::kService);
  std::lock_guard hold(table().lock);
  return table().shared_service.empty() ? table().own_service : table().shared_service;
}

void replace_endpoints(std::string_view words) {
  table().replace(words);
}

bool is_service_elsewhere() {
  return !which_service().empty();
}

bool is_service_shared() {
  // Elsewhere, but not by the table's entry: then it can only be the chosen one.
  return is_service_elsewhere() && table().find(Endpoint::kService).empty();
}

std::string which_service() {
  if (std::string url = table().find(Endpoint::kService); !url.empty()) return url;
  std::lock_guard hold(table().lock);
  return table().shared_service;
}

void choose_shared_service(std::string url) {
  std::lock_guard hold(table().lock);
  // Kept even when the table names a service, but the lookups ask the table first. An empty
  // address takes the choice back.
  table().shared_service = without_end_slashes(url);
}

void set_service_address(std::string url) {
  std::lock_guard hold(table().lock);
  table().own_service = without_end_slashes(url);
}

std::string product_address() {
  constexpr std::string_view kBuiltIn = QUORVA_WEB_ADDRESS;
  return kBuiltIn.empty() ? address_of(Endpoint::kService) : std::string(kBuiltIn);
}

}  // namespace quorva
