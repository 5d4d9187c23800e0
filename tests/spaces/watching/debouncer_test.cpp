/*
 * Feeds a debouncer short stories of file events and checks what it hands on. play() turns a story
 * into tree events that share one moment, and take_all() drains the debouncer into text, so that a
 * test compares two strings. Other tests first put back events that wait to be read, or play at
 * several moments to check when a path is due.
 */
#include "spaces/watching/debouncer.h"

#include <gtest/gtest.h>

#include <sstream>

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

// Moves both clocks by the same amount, so one value serves for next_due(), which is steady time,
// and for seen_at, which is wall time.
Debouncer::Now at(std::chrono::milliseconds time) {
  return {SteadyTime(1h) + time, WallTime(1h) + time};
}

// "create a; move a b", in the folder /s.
void play(Debouncer& debouncer, const std::string& story, Debouncer::Now now = at(0s)) {
  using enum TreeEvent::Kind;
  // "put-off" is no tree event, so play() handles it before the lookup. Another unknown verb makes
  // at() throw and fails the test.
  static const std::map<std::string, TreeEvent::Kind> kinds = {
      {"create", kCreated}, {"move-in", kArrived}, {"write", kWritten},
      {"remove", kRemoved}, {"move", kMoved},      {"move-folder", kFolderMoved}};
  std::istringstream steps(story);
  // An empty story has no steps, as getline fails at once. The blank after a semicolon is skipped
  // by >>.
  for (std::string step; std::getline(steps, step, ';');) {
    std::string verb, first, second;
    std::istringstream(step) >> verb >> first >> second;
    if (verb == "put-off") {
      debouncer.put_off("/s/" + first, now);
    } else if (second.empty()) {
      debouncer.add({kinds.at(verb), "/s/" + first}, now);
    } else {
      debouncer.add({kinds.at(verb), "/s/" + second, "/s/" + first}, now);
    }
  }
}

// Only asks whether something is due at some time, not whether that time has come. What waits for
// Work::kReading stays in the debouncer.
std::string take_all(Debouncer& debouncer) {
  // In the order of WatchEvent::Kind, whose value is the index here.
  constexpr const char* kNames[] = {"Index ", "Modified ", "Delete ", "Rename ", "FolderRename "};
  std::string told;
  while (debouncer.next_due()) {
    const WatchEvent event = debouncer.take();
    told += (told.empty() ? "" : "; ") + std::string(kNames[static_cast<int>(event.kind)]);
    if (!event.from.empty()) told += event.from.substr(3) + " ";
    told += event.path.substr(3);
    if (event.kind == WatchEvent::Kind::kRename && event.was_written) told += " written";
  }
  return told;
}

// A path created within its story may vanish without a word. One that something was moved onto may
// have held an indexed file, so its end is told: "create a; write a; move a b; write b; move b c"
// deletes b but does not mention a.
TEST(Debouncer, TheOutcomeCounts) {
  const std::pair<const char*, const char*> stories[] = {
      {"create a; write a; write a", "Index a"},
      {"write a; write a", "Modified a"},
      {"create a; write a; move a b; write b; move b c", "Index c; Delete b"},
      {"create a; write a; remove a", ""},
      {"create a; move-in a; remove a", ""},
      {"move-in a; remove a", "Delete a"},  // It may have replaced an indexed file.
      {"write a; remove a", "Delete a"},
      {"move a b; move b c", "Rename a c; Delete b"},
      {"move a b; move b a", "Delete b"},
      {"write a; move a b", "Rename a b written"},
      {"move a b; write b", "Rename a b written"},
      {"move a b; remove b", "Delete a; Delete b"},
      {"move a c; move b c", "Rename b c; Delete a"},
      {"move a b; move-in b", "Index b; Delete a"},
      // As editors save.
      {"remove a; create a; write a", "Index a"},
      {"remove a; create a; remove a", "Delete a"},
      {"move a a~; create a; write a; remove a~", "Index a"},
      {"create .a.swp; write .a.swp; move .a.swp a", "Index a"},
      {"create new; write new; move new a", "Index a"},
      {"move a a.old; create a; remove a.old; remove a", "Delete a.old; Delete a"},
      // As browsers download.
      {"create a.pdf; create a.pdf.part; write a.pdf.part; move a.pdf.part a.pdf", "Index a.pdf"},
      {"create #a#; create ~$a.docx; create Thumbs.db; write a.crdownload; remove .a", ""},
      {"move a .a", "Delete a"},
      // What waits follows its folder, and the index hears of the folder first.
      {"create d/a; move x d/b; move d/c y; create d2/a; move-folder d e",
       "FolderRename d e; Index e/a; Rename x e/b; Rename e/c y; Index d2/a"},
      {"remove e/a; create d/a; move-folder d e; write e/a", "FolderRename d e; Index e/a"},
      {"put-off a", "Index a"},
      {"write a; put-off a", "Index a"},
      {"remove a; put-off a", "Delete a"},
  };
  for (const auto& [story, outcome] : stories) {
    Debouncer debouncer;
    play(debouncer, story);
    EXPECT_EQ(take_all(debouncer), outcome) << story;
  }
}

// A model may think for minutes about the files before it.
TEST(Debouncer, AFileThatWaitsToBeReadIsNotLostWhateverHappensToIt) {
  using enum WatchEvent::Kind;
  using enum WatchEvent::Reading;
  struct Case {
    WatchEvent::Kind kind;
    WatchEvent::Reading reading;
    const char *story, *for_rules, *for_reading;
  };
  // A write, a move or a removal sends the file back to the rules and leaves nothing to read. If
  // only its folder moves, the rules hear of the folder alone, and the file goes on waiting under
  // its new path, e/a.
  for (const auto& [kind, reading, story, for_rules, for_reading] : {
           Case{kUnread, kNotAsked, "", "", "d/a"},
           {kIndex, kAsked, "", "", "d/a"},
           {kIndex, kDone, "", "Index d/a", ""},
           {kUnread, kNotAsked, "write d/a", "Modified d/a", ""},
           {kIndex, kAsked, "write d/a", "Index d/a", ""},
           {kUnread, kNotAsked, "move d/a b", "Rename d/a b", ""},
           {kIndex, kAsked, "move d/a b", "Index b; Delete d/a", ""},
           {kUnread, kNotAsked, "remove d/a", "Delete d/a", ""},
           {kUnread, kNotAsked, "move-folder d e", "FolderRename d e", "e/a"},
           {kIndex, kAsked, "move-folder d e", "FolderRename d e", "e/a"},
       }) {
    Debouncer debouncer;
    debouncer.put_back({.kind = kind, .path = "/s/d/a", .reading = reading}, at(0s));
    play(debouncer, story);
    EXPECT_EQ(take_all(debouncer), for_rules) << story;
    const bool is_unread = debouncer.next_due(Work::kReading).has_value();
    EXPECT_EQ(is_unread ? debouncer.take(Work::kReading).path.substr(3) : "", for_reading) << story;
  }
}

// An unread event that has a former path was moved, so arrivals() leaves it out and names the
// other one.
TEST(Debouncer, TheNextStartRunsNoRulesOnWhatAPersonHasOnlyMoved) {
  using enum WatchEvent::Kind;
  Debouncer debouncer;
  debouncer.put_back({.kind = kUnread, .path = "/s/d/moved", .from = "/s/moved"}, at(0s));
  debouncer.put_back({.kind = kUnread, .path = "/s/new"}, at(0s));
  EXPECT_EQ(debouncer.arrivals(), std::vector<std::string>{"/s/new"});
}

TEST(Debouncer, APathIsDueOnceItWasQuiet) {
  Debouncer debouncer;
  play(debouncer, "write a; write b", at(0s));
  play(debouncer, "write a", at(1500ms));
  EXPECT_EQ(debouncer.size(), 2);
  // The second write to a starts its wait anew, so b, quiet since 0, is due 1500 ms before it.
  EXPECT_EQ(debouncer.next_due(), at(kDebounceTime).steady);
  EXPECT_EQ(debouncer.take().path, "/s/b");
  EXPECT_EQ(debouncer.next_due(), at(kDebounceTime + 1500ms).steady);
  EXPECT_EQ(debouncer.take().seen_at, at(1500ms).wall);
}

// Or a model reads again what a person has put into a new folder.
TEST(Debouncer, WhatHasArrivedIsMetBeforeWhatLeftIsForgotten) {
  Debouncer debouncer;
  play(debouncer, "remove a; remove b", at(0s));
  play(debouncer, "move-in new/a; move-in new/b", at(500ms));
  // By themselves the removals would be due at kDebounceTime. They are held until the arrivals,
  // 500 ms younger, have been handed out.
  EXPECT_EQ(debouncer.next_due(), at(kDebounceTime + 500ms).steady);
  EXPECT_EQ(take_all(debouncer), "Index new/a; Index new/b; Delete a; Delete b");
}

}  // namespace
}  // namespace quorva::spaces
