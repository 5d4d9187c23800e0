/*
 * Records two moves out of one folder in a new ledger database, then checks that only the one made
 * by sorting counts as an earlier place and as an earlier wish.
 */
#include "sort/prepare/earlier_places.h"

#include <gmock/gmock.h>

#include "history/ledger/ledger_run.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(EarlierPlaces, WhatWentToClioIsNoPlaceForOthersAndNoWish) {
  Sandbox sandbox;
  const auto db = Database::open(sandbox / "quorva.db", {});
  const auto move = [&](const char* id, const char* prompt, const std::string& from, const std::string& to) {
    sandbox.write(from, from);
    LedgerRun run(*db, {.id = id, .folder = sandbox / "in", .prompt = prompt});
    run.move({.from = sandbox / from, .to = sandbox / to});
  };
  move("sort", "Letters by sender", "in/a", "in/Letters/a");
  // This move is recorded last, so code that simply took the latest prompt would return the wrong
  // wish below.
  move("upload", "Archived after upload to Clio", "in/b", "in/Quorva Uploaded/2027-01-01/b");
  EXPECT_THAT(earlier_places(*db, sandbox / "in"), ElementsAre(Pair("Letters", ElementsAre("a"))));
  EXPECT_EQ(earlier_wish(*db, sandbox / "in", "Sort it like before"), "Letters by sender");
}

}  // namespace
}  // namespace quorva
