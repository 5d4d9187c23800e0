// The requests about one document in Clio. An upload takes three:
//
//   const EmptyDocument document = create_document(clio, {.name = "Lease.pdf", .matter_id = 57, ...});
//   store_bytes(document, file, hash, run);                     // At the signed address that Clio has named.
//   finalize_document(clio, document.id, document.uuid);        // Only now does anybody see it.
//
// So a failure before the last leaves nothing visible. All of these throw ClioError, or Stopped.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clio/api/client.h"
#include "clio/upload/open_file.h"

namespace quorva::clio {

struct NewDocument {
  std::string name;
  int64_t matter_id = 0;
  std::string description;
  std::optional<int64_t> category_id;
};

struct EmptyDocument {
  int64_t id = 0;
  std::string uuid;  // Of its first version.
  std::string put_url;
  std::vector<std::string> put_headers;
};

struct DocumentState {
  enum class Kind { kGone, kUnfinished, kFinished };
  Kind kind = Kind::kGone;
  std::optional<std::string> name = {};
};

EmptyDocument create_document(Client& clio, const NewDocument& document);
// Fails when the bytes that were sent are not those of that hash, or not all that the file holds.
void store_bytes(const EmptyDocument& document, const OpenFile& file, const std::string& hash,
                 const Run& run);
// Returns only when Clio has said that the document is whole. Clio refuses to do it twice.
DocumentState finalize_document(Client& clio, int64_t id, const std::string& uuid);

DocumentState look_up_document(Client& clio, int64_t id);

// To the 255 bytes that Clio takes. The extension stays.
std::string truncate_document_name(std::string_view name);

}  // namespace quorva::clio
