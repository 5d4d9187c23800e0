/*
 * Runs one upload from sign-in to result, and turns its failures into what the person reads.
 */
#include "clio/upload/uploader.h"

#include <fmt/format.h>

#include "base/log.h"

namespace quorva::clio {

ClioUploadResult clio_upload_file(Uploader& uploader, const Upload& upload, const Run& run) {
  require_sign_in(uploader.keeper.tokens());
  Client clio(uploader.keeper, run);
  // Waits here before taking a turn, so a wait for the rate limit holds up nobody with the same
  // content.
  uploader.bucket.acquire(run);
  const OpenFile file = open_for_hash(upload.file_path);
  const std::string hash = file.sha256_hex(run);
  // Keyed by content: a copy under another name waits too, then finds what the first upload
  // recorded.
  const auto turn = uploader.turns.take(hash, run);
  try {
    return upload_once(uploader.db, clio, upload, file, hash).document;
  } catch (const AlreadyUploaded& already) {
    log_info("clio_upload_file: skipping a file (already uploaded)");
    throw Error(meaning(already.sentence(),
                        fmt::format("{} (delete the audit row to force re-upload)", already.what())));
  } catch (const ClioError& error) {
    throw log_failed_upload(upload, clio.auth(), hash, error);
  }
}

}  // namespace quorva::clio
