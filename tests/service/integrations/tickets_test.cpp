/*
 * Tests how long a ticket is good, with a clock moved by hand.
 */
#include "service/integrations/grants/tickets.h"

#include <gtest/gtest.h>

namespace quorva::service::integrations {
namespace {

using namespace std::chrono_literals;

TEST(Tickets, AreGoodForTenMinutes) {
  FixedClock clock(WallTime(1'700'000'000s));
  Tickets<int> tickets;
  const std::string early = tickets.issue(1, "ann");
  const std::string late = tickets.issue(2, "ann");

  // One second before the end a ticket can still be taken. At exactly ten minutes the other is
  // gone for look_at, one_of and take alike.
  clock.advance(10min - 1s);
  EXPECT_EQ(tickets.take(early, "ann"), 1);
  EXPECT_EQ(tickets.one_of("ann"), late);
  clock.advance(1s);
  EXPECT_EQ(tickets.look_at(late), std::nullopt);
  EXPECT_EQ(tickets.one_of("ann"), std::nullopt);
  EXPECT_EQ(tickets.take(late, "ann"), std::nullopt);
}

}  // namespace
}  // namespace quorva::service::integrations
