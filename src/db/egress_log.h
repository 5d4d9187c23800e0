// Which files were handed to other programs and web sites, so that the user can see what left the computer.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct EgressRow {
  std::optional<std::string> content_hash;
  std::string path;
  std::string filename;
  std::optional<std::string> dest_app;
  std::optional<std::string> dest_host;
  std::string surface;  // Where it was handed over, such as "picker".
};
void insert_egress_row(const Connection& db, const EgressRow& row);

// A re-send is content that had been sent before, since the same time.
struct EgressDigest {
  int64_t total_sends = 0;
  int64_t distinct_files = 0;
  int64_t resends = 0;
  static const json::Record record;
};
EgressDigest egress_totals_since(const Connection& db, std::string_view since);

// Where files went, the most frequent first. A destination is the host, else the program, else "unknown".
struct EgressDestination {
  std::string destination;
  int64_t sends = 0;
};
std::vector<EgressDestination> egress_by_destination(const Connection& db, std::string_view since,
                                                     int64_t limit);

struct EgressResend {
  std::string filename;
  std::string destination;
  std::string sent_at;
};
std::vector<EgressResend> egress_resends(const Connection& db, std::string_view since,
                                         int64_t limit);  // Newest first.

struct LastEgress {
  std::string destination;
  std::string sent_at;
};
std::optional<LastEgress> last_egress_of_content(const Connection& db, std::string_view content_hash,
                                                 std::optional<std::string_view> host);

}  // namespace quorva
