// What the database remembers of uploads, so that nothing goes to Clio twice. Contents are told by their
// SHA-256, and paths are compared as they were given. All of these throw Error.
//
// Each upload belongs to the Clio account that sent it: what one firm has is not in the Clio of another.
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
#include "clio/api/clio_auth.h"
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

  std::string account() const { return region + "/" + clio_user_id; }  // See ClioAuth.
};

void note_unconfirmed_upload(const Connection& db, const UnconfirmedUpload& upload);
void forget_unconfirmed_upload(const Connection& db, const UnconfirmedUpload& upload);
void confirm_upload(const Connection& db, const UnconfirmedUpload& upload);
std::vector<UnconfirmedUpload> unconfirmed_uploads_of(const Connection& db, std::string_view hash);

struct AuditedUpload {
  int64_t matter_id = 0;
  std::optional<int64_t> clio_doc_id;
  std::string account;  // See ClioAuth. Empty when an earlier version sent it.
};

// The uploads of this content from this path, and then those into this matter from other paths. The newest of
// each first.
std::vector<AuditedUpload> audited_uploads(const Connection& db, std::string_view hash, std::string_view path,
                                           int64_t matter_id);

// By any account.
bool was_anything_uploaded_from(const Connection& db, std::string_view path);
bool was_uploaded(const Connection& db, std::string_view hash, std::string_view path);

// For each path the matter to which the connected account has sent what lies there now; nothing also when
// that can't be found out. It reads only files from whose path something was uploaded. Throws only Stopped.
std::vector<std::optional<int64_t>> clio_previously_uploaded_paths(Database& db,
                                                                   const std::optional<ClioAuth>& connected,
                                                                   const std::vector<std::string>& paths,
                                                                   const Run& run);

}  // namespace quorva::clio
