// The copy of the firm's open matters on this computer, with its full-text index (FTS5). The index has no
// triggers: each write here changes a matter and its entry in one transaction. Failures are Errors.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva::clio {

struct ClientRef {
  std::optional<int64_t> id;
  std::optional<std::string> name;
  static const json::Record record;
};

// As Clio tells it.
struct Matter {
  int64_t id = 0;
  std::optional<std::string> display_number = {};
  std::optional<std::string> description = {};
  std::optional<std::string> status = {};
  std::optional<ClientRef> client = {};
  std::optional<std::string> updated_at = {};
  static const json::Record record;
};

// As the pages and the model see it.
struct ClioMatterBrief {
  std::string id;
  std::string display_number;
  std::string description;
  std::string client_name;
  std::string party_names;
  static const json::Record record;
};

void upsert_clio_matters(const Connection& db, const std::vector<Matter>& matters);  // All or none.
void remove_other_matters(const Connection& db, const std::unordered_set<std::string>& kept_ids);
void clear_clio_index(const Connection& db);  // The matters, and the time of their refresh.

// Best first; a negative limit is none.
// While a person types: all words must be there. The last may be unfinished, and initials do.
std::vector<ClioMatterBrief> search_clio_matters(const Connection& db, std::string_view typed, int64_t limit);
// For what is known about a file: any word will do. But first come the clients whom a short name fits, one
// matter of each before the second of any.
struct ShortName {
  std::string letter;  // "s", of a first name.
  std::string name;    // "hartley"
  bool operator==(const ShortName&) const = default;
};
std::vector<ClioMatterBrief> clio_matters_fts_query(const Connection& db, std::string_view text,
                                                    const std::vector<ShortName>& short_names, int64_t limit);

// "Hartley" of "Simon Hartley" and of "Hartley, Simon". Empty for a company's.
std::string_view family_name(std::string_view client);
// All clients of that family name, each once.
std::vector<std::string> clients_called(const Connection& db, std::string_view family_name);

std::vector<ClioMatterBrief> recent_clio_matters(const Connection& db, int64_t limit);
std::optional<ClioMatterBrief> get_clio_matter(const Connection& db, std::string_view id);  // Never fails.
int64_t count_clio_matters(const Connection& db);

std::optional<std::string> last_full_refresh(const Connection& db);
void note_full_refresh(const Connection& db);

}  // namespace quorva::clio
