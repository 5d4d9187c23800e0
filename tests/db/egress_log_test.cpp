/*
 * Records files that were sent out and checks the sums, the repeated sends and the ranking of
 * destinations from a given time on. Sends count as the same content by their hash, and rows
 * without one are never matched with each other. A row's destination is its fifth value, or else
 * its fourth.
 */
#include "db/egress_log.h"

#include <gmock/gmock.h>

#include "base/clock.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::_;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;

TEST(EgressLog, TellsWhatWentWhereAndWhatWentTwice) {
  Sandbox sandbox;
  auto db = Database::open(sandbox / "quorva.db", {});
  EXPECT_THAT(egress_totals_since(db, ""), FieldsAre(0, 0, 0));
  EXPECT_THAT(egress_by_destination(db, "", 5), IsEmpty());

  // The first send lies before the time that is looked at: what follows it is no re-send by that.
  insert_egress_row(db, {"hash-a", "/in/a.pdf", "a.pdf", {}, "bank.example", "picker"});
  // Must be taken after the first send and before the others, as it divides them.
  const std::string since = stored_now();
  insert_egress_row(db, {"hash-a", "/in/a.pdf", "a.pdf", {}, "bank.example", "picker"});
  insert_egress_row(db, {"hash-a", "/in/a.pdf", "a1.pdf", "Mail", {}, "dialog"});
  insert_egress_row(db, {"hash-a", "/in/a.pdf", "a2.pdf", "Mail", "tax.example", "dialog"});
  insert_egress_row(db, {{}, "/in/b.pdf", "b.pdf", {}, {}, "dialog"});
  insert_egress_row(db, {{}, "/in/b.pdf", "b.pdf", {}, {}, "dialog"});

  EXPECT_THAT(egress_totals_since(db, since), FieldsAre(5, 2, 2));
  // Of the three sends of hash-a since then, the first is no repetition; the other two come newest
  // first. b.pdf went twice but has no hash.
  EXPECT_THAT(egress_resends(db, since, 5),
              ElementsAre(FieldsAre("a2.pdf", "tax.example", _), FieldsAre("a1.pdf", "Mail", _)));
  EXPECT_THAT(egress_resends(db, since, 1), ElementsAre(FieldsAre("a2.pdf", _, _)));
  // a2.pdf counts for tax.example and not for Mail. Three destinations have one send each, and the
  // limit of three leaves tax.example out.
  EXPECT_THAT(egress_by_destination(db, since, 3),
              ElementsAre(FieldsAre("unknown", 2), FieldsAre("Mail", 1), FieldsAre("bank.example", 1)));

  // Without a destination the latest send of the content is told, with one the latest that went
  // there.
  EXPECT_EQ(last_egress_of_content(db, "hash-a", {})->destination, "tax.example");
  EXPECT_LT(last_egress_of_content(db, "hash-a", "bank.example")->sent_at,
            last_egress_of_content(db, "hash-a", {})->sent_at);
  EXPECT_FALSE(last_egress_of_content(db, "hash-a", "other.example"));
  insert_egress_row(db, {"hash-c", "/in/c.pdf", "c.pdf", {}, {}, "dialog"});
  // With neither value known this answer says "a destination", where the ranking says "unknown".
  EXPECT_EQ(last_egress_of_content(db, "hash-c", {})->destination, "a destination");
}

}  // namespace
}  // namespace quorva
