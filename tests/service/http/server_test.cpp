#include "service/http/server.h"

#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "net/http.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(ServerTest, WhoWaitsForAStreamHearsSomethingInTimeAndLearnsHowItEnds) {
  const Sandbox folder;
  FixedClock clock(WallTime(0s));
  Server server(listen_anywhere(), folder.path());
  std::promise<void> heard;
  server.post_stream("/think", [&](const Request&, const EventStream& events) -> Reply {
    clock.advance(15s);
    heard.get_future().wait();
    events.send("At last");
    throw Refusal(502, "The model broke down.");
  });

  auto lines = std::async(std::launch::async, [&] {
    HttpResponse answer = send(json_post(server.address() + "/think", "{}"), quorva::Run());
    std::vector<std::string> lines{std::to_string(answer.status())};
    while (const auto line = answer.next_line()) {
      if (lines.size() == 1) heard.set_value();
      lines.emplace_back(*line);
    }
    return lines;
  });
  while (lines.wait_for(1ms) != std::future_status::ready) g_main_context_iteration(nullptr, false);
  EXPECT_THAT(lines.get(), ElementsAre("200", ": The answer is being made.", "data: At last",
                                       R"(data: {"error":"The model broke down."})"));
}

}  // namespace
}  // namespace quorva::service
