/*
 * Hands links to DeepLinks and compares what the desktop is then asked to do: events for the
 * pages, or windows that open and hide. Links are handled some time after open() returns, so the
 * tests move a fixed clock and poll the notes. The sign-up and the analytics belong to the
 * fixture, while each call of the helper has a new desktop, so an awaited sign-in lasts from one
 * call to the next.
 */
#include "app/deep_links.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "base/clock.h"
#include "tests/app/test_desktop.h"
#include "tests/bridge/run_command.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const std::string kOurs = "com.quorva.quorva://";

class DeepLinksTest : public testing::Test {
 protected:
  // All that the links make the desktop do.
  std::vector<std::string> open(const std::vector<std::string>& links) {
    TestDesktop desktop;
    DeepLinks deep_links(desktop, analytics_, sign_up_);
    std::vector<std::string> all = links;
    all.push_back(kOurs + "invite/last");  // Comes after all others.
    deep_links.open(all);
    wait_until([&] {
      return !desktop.notes().empty() &&
             desktop.notes().back() == R"(event invite-received {"token":"last"})";
    });
    std::vector<std::string> notes = desktop.notes();
    std::erase(notes, "show main");
    notes.pop_back();
    return notes;
  }

  // What is to come in a moment may begin to wait for it only now.
  void wait_until(const std::function<bool()>& holds) {
    for (int i = 0; i < 60'000 && !holds(); ++i) {
      clock_.advance(std::chrono::seconds(1));
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  FixedClock clock_{wall_now()};
  AnalyticsService analytics_;
  WebSignUp sign_up_;
};

TEST_F(DeepLinksTest, EachLinkBringsThePagesWhatItCarries) {
  // In a query "+" means a space, so "+7" is no number and gives 0, while "%2B7" is read as +7 and
  // gives 7. 4294967296 is 2^32, one more than 32 bits can hold, and gives 0 too. The token of an
  // invitation stays encoded. A parameter that is there but empty gives "", one that is missing
  // gives null.
  const std::pair<std::string, std::string> rows[] = {
      {"invite/abc%20d", R"(event invite-received {"token":"abc%20d"})"},
      {"integrations/google-drive/folders-granted?count=+7",
       R"(event integration-folders-granted {"provider":"google-drive","count":0})"},
      {"integrations/google-drive/folders-granted?count=%2B7",
       R"(event integration-folders-granted {"provider":"google-drive","count":7})"},
      {"integrations/google-drive/folders-granted?count=4294967296",
       R"(event integration-folders-granted {"provider":"google-drive","count":0})"},
      {"integrations/google-drive/sort?folder_id=1&folder_name=My+Files",
       R"(event integration-picker-result {"provider":"google-drive","folder_id":"1","folder_name":"My Files"})"},
      {"integrations/connected?provider=a&conn=b&error=",
       R"(event integration-connected {"provider":"a","connection_id":"b","label":null,"error":"","ticket":null})"},
      {"integrations/clio/open?ticket=t", R"(event clio-open-matter {"ticket":"t"})"},
  };
  for (const auto& [link, event] : rows) EXPECT_THAT(open({kOurs + link}), ElementsAre(event));
  // An empty token, a slash too many, an unknown word and a capital letter each make a link that
  // is ignored.
  for (const char* link : {"invite/", "integrations/google-drive/sort/", "elsewhere/a", "auth/Complete"}) {
    EXPECT_THAT(open({kOurs + link}), IsEmpty()) << link;
  }
}

TEST_F(DeepLinksTest, ASignInIsTakenOnceAndOnlyWhenItIsAwaited) {
  const auto link = [](const std::string& state) {
    return kOurs + "auth/complete?access_token=a&state=" + state;
  };
  // An empty state must not match the fact that no sign-in is awaited.
  EXPECT_THAT(open({link(""), kOurs + "auth/complete?access_token=a"}), IsEmpty());
  // A second begin() replaces the first, so the older state is refused from then on.
  const std::string old_state = sign_up_.begin();
  const std::string state = sign_up_.begin();
  EXPECT_THAT(open({link("forged"), link(old_state)}), IsEmpty());
  // Of two states in one link the first counts, so the forged one is refused even with the right
  // one behind it. That refusal leaves the awaited sign-in in place for the next link.
  EXPECT_THAT(open({link("forged&state=" + state), link(state)}),
              ElementsAre(R"(event auth-complete {"access_token":"a","refresh_token":null})"));
}

TEST_F(DeepLinksTest, TheInfoWindowOpensAtTheFirstPath) {
  // The path is decoded and encoded anew, which turns the plain apostrophe into %27 and the
  // slashes into %2F.
  EXPECT_THAT(open({kOurs + "info?path=/home/ann/it's%20a%5Cb&path=/other"}),
              ElementsAre("open info /info?path=%2Fhome%2Fann%2Fit%27s%20a%5Cb", "show info", "hide main"));
  EXPECT_EQ(analytics_.queue_size(), 1u);
  EXPECT_THAT(open({kOurs + "info", kOurs + "preview?path=/a"}), IsEmpty());
  // Both links without effect still add an event each, to the one from before.
  EXPECT_EQ(analytics_.queue_size(), 3u);
}

TEST_F(DeepLinksTest, OneThatIsNoLinkDropsThoseWithIt) {
  TestDesktop desktop;
  // The space makes the second link invalid, and the valid one before it is dropped too.
  DeepLinks(desktop, analytics_, sign_up_).open({kOurs + "invite/abc", kOurs + "in vite/abc"});
  EXPECT_THAT(desktop.notes(), IsEmpty());
}

TEST_F(DeepLinksTest, ALinkThatStartsTheProgramWaitsUntilThePagesAsk) {
  TestDesktop desktop;
  DeepLinks links(desktop, analytics_, sign_up_);
  CommandTable table(desktop);
  // Of the program's arguments only the link with our own scheme is kept; the option and the web
  // address are left out of the answer.
  add_link_commands(table, links, {{"--hidden", kOurs + "invite/abc", "https://a.b"}, "/"});
  table.open();
  EXPECT_THAT(desktop.notes(), IsEmpty());
  // Both questions get the same answer, but the link is acted on once, as the single event below
  // shows.
  for (int i = 0; i < 2; ++i) {  // A page that is loaded again asks again.
    EXPECT_EQ(run_command(table, "plugin:deep-link|get_current"), "[\"" + kOurs + "invite/abc\"]");
  }
  wait_until([&] { return desktop.notes().size() >= 2; });
  EXPECT_THAT(desktop.notes(), ElementsAre("show main", R"(event invite-received {"token":"abc"})"));
}

}  // namespace
}  // namespace quorva
