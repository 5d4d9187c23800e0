// What the two ways of uploading share, one file at once and the queue, and the first of them.
#pragma once

#include "base/turns.h"
#include "clio/api/keeper.h"
#include "clio/upload/token_bucket.h"
#include "clio/upload/upload_once.h"
#include "db/engine/database.h"

namespace quorva::clio {

struct Uploader {
  Database& db;
  Keeper& keeper;
  TokenBucket bucket = {};
  Turns turns = {};
};

// Throws Error, also for a file that was uploaded before, or Stopped.
ClioUploadResult clio_upload_file(Uploader& uploader, const Upload& upload, const Run& run);

}  // namespace quorva::clio
