// What the database remembers of uploads, so that nothing goes to Clio twice. Contents are told by their
// SHA-256, and paths are compared as they were given. All of these throw Error.
//
// An upload is written ahead, as a move is in the ledger. It is *unconfirmed* from right before Clio is asked
// to make the document visible; when Clio has said that it did, it moves on into the *audit*.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva::clio {

struct UnconfirmedUpload {
  std::string file_hash;
  std::string original_path;
  int64_t matter_id = 0;
  int64_t clio_doc_id = 0;
  std::string version_uuid;
  std::string region;  // Of the account that sent it, like the user.
  std::string clio_user_id;
  std::string started_at;
};

void note_unconfirmed_upload(const Connection& db, const UnconfirmedUpload& upload);
void forget_unconfirmed_upload(const Connection& db, const UnconfirmedUpload& upload);
void confirm_upload(const Connection& db, const UnconfirmedUpload& upload);
std::vector<UnconfirmedUpload> unconfirmed_uploads_of(const Connection& db, std::string_view hash);

// The matter to which this content went from this path.
std::optional<int64_t> clio_upload_matter_for(const Connection& db, std::string_view hash,
                                              std::string_view path);
// The documents that this content became in this matter, from any path. Newest first.
std::vector<int64_t> uploaded_documents(const Connection& db, std::string_view hash, int64_t matter_id);
bool was_anything_uploaded_from(const Connection& db, std::string_view path);

// For each path the matter of what lies there now; nothing also when that can't be found out. It reads only
// files from whose path something was uploaded. Throws only Stopped.
std::vector<std::optional<int64_t>> clio_previously_uploaded_paths(Database& db,
                                                                   const std::vector<std::string>& paths,
                                                                   const Run& run);

}  // namespace quorva::clio
