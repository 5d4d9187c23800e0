/*
 * Checks a queue in which spaces share one limit, while each is opened, paused and closed by
 * itself. The tests add events by the name of the space, move a fixed clock on so that take()
 * finds something due, and hand back what they took after its space was stopped.
 */
#include "spaces/watching/event_queue.h"

#include <gtest/gtest.h>

namespace quorva::spaces {
namespace {

TreeEvent created(const std::string& name) {
  return {TreeEvent::Kind::kCreated, "/s/" + name};
}

TEST(EventQueue, OnlyNewPathsAboveTheLimitAreDropped) {
  const quorva::Run life;
  EventQueue queue(life);
  queue.open("one");
  queue.open("two");
  for (int n = 0; n < 100'003; ++n) queue.add(n % 2 ? "one" : "two", created(std::to_string(n)));
  EXPECT_EQ(queue.depth(), 100'000);
  EXPECT_EQ(queue.dropped(), 3);

  // /s/1 was created and still waits, so its removal cancels it and frees a place. "late" gets
  // that place: the depth is full again and nothing more is dropped.
  queue.add("one", {TreeEvent::Kind::kRemoved, "/s/1"});
  queue.add("one", created("late"));
  EXPECT_EQ(queue.depth(), 100'000);
  EXPECT_EQ(queue.dropped(), 3);
}

TEST(EventQueue, ClosingDropsWhatWaitsAndStopsWhatIsTaken) {
  FixedClock clock(wall_now());
  const quorva::Run life;
  EventQueue queue(life);
  queue.open("paused");
  queue.open("other");
  queue.add("paused", created("a"));
  clock.advance(kDebounceTime);
  queue.add("paused", created("b"));
  queue.add("other", created("c"));
  const SpaceEvent taken = queue.take(life).value();
  EXPECT_EQ(taken.event.path, "/s/a");

  queue.close("paused");
  queue.open("paused");
  // This event belongs to the run that the close has stopped, so it does not return although the
  // space is open again. Only c is left.
  queue.put_off(taken);
  EXPECT_TRUE(taken.run.stopped());
  EXPECT_EQ(queue.depth(), 1);
}

TEST(EventQueue, APausedSpaceKeepsWhatWaitsAndHearsNothingNew) {
  FixedClock clock(wall_now());
  const quorva::Run life;
  EventQueue queue(life);
  queue.open("one");
  for (const char* name : {"a", "b", "c"}) queue.add("one", created(name));
  clock.advance(kDebounceTime);
  const SpaceEvent arrived = queue.take(life).value();
  const SpaceEvent unheard = queue.take(life).value();
  queue.pause("one");
  EXPECT_TRUE(arrived.run.stopped());
  queue.put_off(arrived);
  queue.put_back(unheard);
  queue.add("one", created("meanwhile"));
  // What a paused space holds is kept but not counted. a and b come back during the pause and so
  // queue up behind c, which was never taken.
  EXPECT_EQ(queue.depth(), 0);

  queue.open("one");
  clock.advance(kDebounceTime);
  std::vector<std::string> paths;
  while (queue.depth() > 0) paths.push_back(queue.take(life)->event.path);
  EXPECT_EQ(paths, (std::vector<std::string>{"/s/c", "/s/a", "/s/b"}));
}

// Else the model that files what the rules leave over would wait for them, too.
TEST(EventQueue, NobodyWaitsForTheReadingOfAPausedSpace) {
  const quorva::Run life;
  EventQueue queue(life);
  queue.open("one");
  queue.put_back({"one", {WatchEvent::Kind::kUnread, "/s/a"}, life, 1});
  EXPECT_TRUE(queue.has_unread("one"));
  queue.pause("one");
  EXPECT_FALSE(queue.has_unread("one"));
  queue.open("one");
  EXPECT_TRUE(queue.has_unread("one"));
}

}  // namespace
}  // namespace quorva::spaces
