// Clio, a service in which law firms keep their matters: connecting an account, a local index of its matters,
// proposing a matter for each file, and uploading. The worst that can happen here is a client's document in
// the wrong matter, there twice, or called uploaded when it is not: upload/upload_once.h is where to begin.
//
// This is all of it that lives as long as the program.
#pragma once

#include "account/tokens.h"
#include "bridge/events.h"
#include "clio/account/account.h"
#include "clio/api/keeper.h"
#include "clio/index/refresh.h"
#include "clio/queue/queue.h"
#include "clio/upload/uploader.h"
#include "db/engine/database.h"

namespace quorva::clio {

struct Integration {
  // Clears up after the last run. Then `queue.work` and `index.refresh_on_launch` each want a thread.
  Integration(Database& db, Tokens& tokens, Events& events);

  // For each sign-in: see claim_clio_auth and claim_clio_jobs. When it fails, the next one does it.
  void claim_older();

  // Each uses those before it.
  Keeper keeper;
  Account account;
  IndexRefresh index;
  Uploader uploader;
  Queue queue;
};

}  // namespace quorva::clio
