/*
 * Runs the whole App against a desktop that notes what it is asked to do, with its folders inside
 * a sandbox. A test usually lays out files or database rows first, then builds an App, calls
 * start() and talks to it through commands. Commands wait until the set-up is done, so a harmless
 * one such as is_app_store_build also serves as a barrier before notes or files are looked at. A
 * restart is a second App over the same folders, built after the first has gone out of scope.
 */
#include "app/app.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <regex>
#include <set>
#include <thread>

#include "base/clock.h"
#include "base/panic.h"
#include "db/chat_store.h"
#include "db/engine/damage.h"
#include "db/index/file_index.h"
#include "db/ledger/sort_sessions.h"
#include "db/settings.h"
#include "net/endpoints.h"
#include "os/folders.h"
#include "rules/run/stored_rules.h"
#include "search/index/file_matches.h"
#include "tests/app/test_desktop.h"
#include "tests/bridge/command_rows.h"
#include "tests/bridge/run_command.h"
#include "tests/net/raw_server.h"
#include "tests/rules/written.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class AppTest : public testing::Test {
 protected:
  // The variables have to be set before an App exists, which holds because each test builds its
  // App after this constructor has run. The database then lies below data/ and the autostart entry
  // below config/.
  AppTest() {
    setenv("HOME", home_.path().c_str(), 1);
    setenv("XDG_DATA_HOME", (home_ / "data").c_str(), 1);
    setenv("XDG_CONFIG_HOME", (home_ / "config").c_str(), 1);
  }

  // Waits for the command and gives its answer as text: JSON when it succeeds, or "refused: " and
  // the reason.
  static std::string call(App& app, std::string name, std::string arguments) {
    return run_command(app.commands(), std::move(name), std::move(arguments));
  }

  Sandbox home_;
  TestDesktop desktop_;
};

TEST_F(AppTest, WhatWasSavedIsThereAfterARestart) {
  {
    App app(desktop_, {});
    // Before the start: it waits.
    auto saved = start_command(app.commands(), "save_setting", R"({"key":"ui_locale","value":"fr"})");
    app.start();
    EXPECT_TRUE(saved.get().ok);
  }
  // A desktop of its own keeps the notes of the two runs apart. "speak fr" comes first among them,
  // so the saved language is known before the tray and the window appear.
  TestDesktop later;
  App app(later, {});
  app.start();
  EXPECT_EQ(call(app, "get_setting", R"({"key":"ui_locale"})"), R"("fr")");
  EXPECT_EQ(call(app, "get_setting", R"({"key":"never written"})"), "null");
  EXPECT_THAT(later.notes(), ElementsAre("speak fr", "tray", "show main", "shortcut", "links"));
}

// Text recognition comes before the watched folders that need it, so it has to go after them.
TEST_F(AppTest, WhatCameLastEndsFirst) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // In a process of its own.
  const auto end = [&] {
    App app(desktop_, {});
    // Registered in this order and expected on stderr in the reverse one. The trailing space in
    // the second text only separates the two words when they are printed one after the other.
    for (const char* part : {"text recognition", "watched folders "})
      app.before_end([part] { fputs(part, stderr); });
    app.end(3);
  };
  EXPECT_EXIT(end(), testing::ExitedWithCode(3), "watched folders text recognition");
}

TEST_F(AppTest, EveryCommandFindsItsStatesAfterTheStart) {
  App app(desktop_, {});
  app.start();
  call(app, "get_os_info", "{}");  // Waits for the set-up.
  EXPECT_THAT(app.commands().missing_states(), ElementsAre());
}

TEST_F(AppTest, AfterLoginTheWindowStaysHiddenUntilASecondStart) {
  App app(desktop_, {{"--hidden"}, "/"});
  app.start();
  call(app, "is_app_store_build", "{}");
  // "speak " has nothing behind it because no language was saved. "hide main" stands where a
  // normal start has "show main".
  EXPECT_THAT(desktop_.notes(), ElementsAre("speak ", "hide main", "tray", "shortcut", "links"));
  app.launched_again({});
  EXPECT_EQ(desktop_.notes().back(), "show main");
}

TEST_F(AppTest, ADatabaseThatCannotBeReadIsReplacedOnlyWhenThePersonAgrees) {
  const std::string content = "Something else that somebody may need.";
  home_.write("data/com.quorva.direct/quorva.db", content);
  // SQLite keeps recent rows in the -wal file beside the database. It has to move along under the
  // matching name, or those rows would be lost to whoever tries to recover the old database.
  home_.write("data/com.quorva.direct/quorva.db-wal", "its newest rows");
  {
    App app(desktop_, {});
    app.start();
    EXPECT_EQ(desktop_.wait_for("quit"), "quit 101");
    EXPECT_THAT(desktop_.wait_for("ask"),
                AllOf(HasSubstr("None of your files was touched."), HasSubstr("|Start with a new database")));
  }
  EXPECT_EQ(home_.read("data/com.quorva.direct/quorva.db"), content);

  // Only this second start, where the person agrees, moves the old file aside. The null below then
  // comes from the new, empty database.
  TestDesktop agreeing;
  agreeing.agrees = true;
  App app(agreeing, {});
  app.start();
  EXPECT_EQ(call(app, "get_setting", R"({"key":"a"})"), "null");
  EXPECT_EQ(home_.read("data/com.quorva.direct/quorva.db.unreadable-1"), content);
  EXPECT_EQ(home_.read("data/com.quorva.direct/quorva.db.unreadable-1-wal"), "its newest rows");
}

TEST_F(AppTest, ADatabaseWithDamageInsideIsRescuedWithoutAQuestion) {
  const std::string file = "data/com.quorva.direct/quorva.db";
  // SQLite takes an empty file for an empty database, and writing it also creates the folders
  // above it.
  home_.write(file, "");
  // Gives the number of the page where a table or index begins, which is the page that the loop
  // below destroys.
  const auto page_of = [&](const char* table) {
    return Connection(Database::open(home_ / file, std::nullopt))
        .first(
            "SELECT rootpage FROM sqlite_schema WHERE name = ?",
            [](const Row& row) { return row.integer(0); }, table)
        .value();
  };
  // Each statement opens the database for itself, so the test keeps no connection across the point
  // where the bytes of the file are replaced.
  write_setting(Database::open(home_ / file, std::nullopt), "llm_strategy", "lmstudio");
  create_in_progress_session(Database::open(home_ / file, std::nullopt), "sort", "/in", "By year");
  Connection(Database::open(home_ / file, std::nullopt))
      .run(
          "INSERT INTO file_operations (id, session_id, file_name, source_path, target_path, created_at)"
          " VALUES ('1', 'sort', 'a', '/in/a', '/in/b/a', '2026')");
  upsert_chat_conversation(Connection(Database::open(home_ / file, std::nullopt)), "", "chat", "Hello", {},
                           1);
  add_chat_message(Connection(Database::open(home_ / file, std::nullopt)), "1", "chat", "user", "Hello");
  // The rounds build on each other, each damaging what the one before left. Damage to the index
  // that SQLite made for the settings loses no rows, so nothing is told. Lost activity is told
  // next, but the list is itself a setting, so it goes when the settings table does and begins
  // anew with "settings". From then on chats and rules are added to it.
  const struct {
    const char *table, *strategy, *told;
  } cases[] = {
      {"sqlite_autoindex_settings_1", R"("strategy":"lmstudio")", "null"},  // All rows are there.
      {"file_operations", R"("strategy":"lmstudio")", R"("[\"activity\"]")"},
      {"settings", R"("strategy":"unreadable")", R"("[\"settings\"]")"},
      {"chat_conversations", R"("strategy":"unreadable")", R"("[\"settings\",\"chats\"]")"},
      {"rules", R"("strategy":"unreadable")", R"("[\"settings\",\"chats\",\"rules\"]")"},
  };
  rules::create_rule(*Database::open(home_ / file, std::nullopt),
                     rules::rule_of({}, {rules::move_to("Old")}));
  for (const auto& [table, strategy, told] : cases) {
    // Written again in every round, as the third one destroys the settings and the last one
    // expects this value to be gone.
    write_setting(Database::open(home_ / file, std::nullopt), "rules_last_sync_at", "2026");
    const int64_t page = page_of(table);
    std::string content = home_.read(file);
    // Pages count from 1 and have 4096 bytes here, so page 3, for example, begins at byte 8192.
    content.replace((page - 1) * 4096, 4096, 4096, 'x');
    home_.write(file, content);
    if (table == std::string_view("chat_conversations"))
      note_damage((home_ / file).c_str());  // A page has met it.
    TestDesktop desktop;
    App app(desktop, {});
    app.start();
    EXPECT_THAT(call(app, "get_llm_settings", "{}"), HasSubstr(strategy));
    EXPECT_EQ(call(app, "get_setting", R"({"key":"lost_rows"})"), told);
    EXPECT_EQ(call(app, "save_setting", R"({"key":"a","value":"b"})"), "null");
    // Without it a sync brings all rules back.
    const bool has_lost_rules = table == std::string_view("rules");
    // The setting is asked for only in the round that damages the rules; in the others the first
    // half is already true.
    EXPECT_TRUE(!has_lost_rules || call(app, "get_setting", R"({"key":"rules_last_sync_at"})") == "null");
    // Holds in the round that overwrites chat_conversations too, so the conversation has to come
    // back although the page of its table was destroyed.
    EXPECT_THAT(call(app, "get_chat_history", "{}"), HasSubstr(R"("title":"Hello")"));
    EXPECT_THAT(desktop.notes(), Not(Contains(StartsWith("ask"))));
  }
}

TEST_F(AppTest, ADatabaseThatTheDiskDoesNotGiveIsToldAndNeverReplaced) {
  // A folder in the place of the file makes opening fail without any content that could be called
  // damaged. The desktop would agree to a replacement, so a mere notice instead of a question
  // shows that none is offered.
  std::filesystem::create_directories(home_ / "data/com.quorva.direct/quorva.db");
  desktop_.agrees = true;
  App app(desktop_, {});
  app.start();
  EXPECT_EQ(desktop_.wait_for("quit"), "quit 101");
  EXPECT_THAT(desktop_.wait_for("tell"),
              HasSubstr("Quorva cannot open its database " + home_.path().string()));
}

TEST_F(AppTest, ARunThatWasCutOffIsClosedBeforeAnythingElseBegins) {
  const auto file = home_ / "data/com.quorva.direct/quorva.db";
  std::filesystem::create_directories(file.parent_path());
  create_in_progress_session(Database::open(file, std::nullopt), "empty", "/home/t/in", "Sort by year");

  {
    App app(desktop_, {});
    app.start();
    // The answer comes after the set-up. The App then ends with its scope, before the database is
    // opened again to look at the session.
    call(app, "is_app_store_build", "{}");
  }
  // No status means that the session is no longer there. It had no file operations, so nothing
  // about it is worth telling.
  EXPECT_EQ(get_session_status(Database::open(file, std::nullopt), "empty"), std::nullopt);
}

TEST_F(AppTest, ASortThatWasCutOffIsKeptForTheMainWindowToTell) {
  home_.write(".quorva/partial-files/odd", "");  // No list of leftovers can be read here.
  const auto file = home_ / "data/com.quorva.direct/quorva.db";
  std::filesystem::create_directories(file.parent_path());
  {
    const Connection db(Database::open(file, std::nullopt));
    create_in_progress_session(db, "cut", home_.path().native(), "Sort by year");
    // The operation is recorded as a move from "a" to "2024/a", and only the target exists on
    // disk. It therefore counts as done, which gives the count of 1 below.
    db.run(
        "INSERT INTO file_operations (id, session_id, file_name, source_path, target_path, created_at)"
        " VALUES ('1', 'cut', 'a', ?, ?, '2026-01-01')",
        (home_ / "a").native(), home_.write("2024/a", "a").native());
  }
  // The second start has to tell the same as the first, so reading the setting or starting again
  // must not use it up.
  for (int start = 0; start < 2; ++start) {
    App app(desktop_, {});
    app.start();
    // The setting is a text that itself holds JSON, so one layer is decoded before the comparison.
    const auto told = json::from_json<std::string>(call(app, "get_setting", R"({"key":"cut_off_sorts"})"));
    EXPECT_EQ(told,
              R"([{"count":1,"folder":")" + home_.path().native() + R"(","folders":0,"sessionId":"cut"}])");
  }
}

TEST_F(AppTest, ASearchByNameWaitsUntilEveryFileCanBeFound) {
  const auto file = home_ / "data/com.quorva.direct/quorva.db";
  std::filesystem::create_directories(file.parent_path());
  {
    const auto database = Database::open(file, std::nullopt);
    upsert_indexed_file(database, home_.write("letter.txt", "").native(), "", 1, 1, 1);
    // The file stays in the index but loses its row for the search by name, so it can be found
    // only after the start has filled that table again.
    Connection(database).run("DELETE FROM file_search");
  }
  App app(desktop_, {});
  // Added before start(), so it is in the table when commands begin to run. The wait is what the
  // test is about: without it the search might run against the emptied table and give 0 instead of
  // 1.
  app.commands().task("trial_search", {"", ""}, [](Database& db, SearchIndexGate& index) {
    index.wait();
    return search::typeahead_files(db, "letter", 8).size();
  });
  app.start();
  EXPECT_EQ(call(app, "trial_search", "{}"), "1");
}

TEST_F(AppTest, TheDatabaseCanBeEncryptedWhileItIsInUse) {
  App app(desktop_, {});
  app.start();
  call(app, "save_setting", R"({"key":"a","value":"before"})");
  EXPECT_EQ(call(app, "is_database_encrypted", "{}"), "false");

  // Encryption happens under a running App. The value saved before it must be readable afterwards
  // through the same App, without a restart.
  EXPECT_EQ(call(app, "encrypt_database_cmd", "{}"), "null");

  EXPECT_EQ(call(app, "is_database_encrypted", "{}"), "true");
  EXPECT_EQ(call(app, "get_setting", R"({"key":"a"})"), R"("before")");
  EXPECT_EQ(call(app, "encrypt_database_cmd", "{}"), R"(refused: "Database is already encrypted")");
}

TEST_F(AppTest, StartsAtLoginWhenThePersonWantsIt) {
  App app(desktop_, {});
  app.start();
  EXPECT_EQ(call(app, "get_autostart", "{}"), "false");
  // The answer is the state after the change, not the one before it.
  EXPECT_EQ(call(app, "set_autostart", R"({"enabled":true})"), "true");
  EXPECT_EQ(call(app, "get_autostart", "{}"), "true");
  EXPECT_THAT(home_.read("config/autostart/com.quorva.direct.desktop"),
              HasSubstr("Exec=" + app.program().string() + " --hidden\n"));
  EXPECT_EQ(call(app, "set_autostart", R"({"enabled":false})"), "false");
  EXPECT_EQ(call(app, "get_autostart", "{}"), "false");
}

TEST_F(AppTest, ItsFolderMayMoveBetweenTwoLogins) {
  const char* const entry = "config/autostart/com.quorva.direct.desktop";
  const std::string start = "[Desktop Entry]\nType=Application\nExec=";
  // An entry gets the present path only when its program no longer exists. The quoted path with a
  // space must be read as one path to tell that. An entry with Hidden=true stays as it is although
  // its program is gone, and /bin/true stays because it exists.
  const struct {
    std::string before, after;
  } cases[] = {
      {"\"/gone/my programs/quorva\" --hidden\n", program_file().string() + " --hidden\n"},
      {"/gone/quorva --hidden\nHidden=true\n", "/gone/quorva --hidden\nHidden=true\n"},  // The person's will.
      {"/bin/true --hidden\n", "/bin/true --hidden\n"},  // Another Quorva that they have.
  };
  for (const auto& [before, after] : cases) {
    home_.write(entry, start + before);
    App app(desktop_, {});
    app.start();
    // Its answer doesn't matter; it makes sure that the set-up, which mends the entry, is over
    // before the file is read.
    call(app, "get_autostart", "{}");
    EXPECT_THAT(home_.read(entry), HasSubstr("Exec=" + after));
  }
}

TEST_F(AppTest, WhatOnlyOtherSystemsHaveIsRefused) {
  App app(desktop_, {});
  app.start();
  EXPECT_THAT(call(app, "open_disk_access_settings", "{}"), HasSubstr("Failed to open settings: "));
  EXPECT_THAT(call(app, "move_to_applications", "{}"), HasSubstr("refused: "));
}

TEST_F(AppTest, CommandsStandInTheTableAsPagesKnowThem) {
  App app(desktop_, {});
  // The App need not be started, since its commands already stand in the table after construction.
  // The text names what differs and is printed on failure.
  const std::string differences = differences_from_rows(app.commands());
  EXPECT_TRUE(differences.empty()) << differences;
}

// One that its room doesn't list would reach people in English, whatever their language.
TEST_F(AppTest, EveryPhraseStandsInTheTable) {
  App app(desktop_, {});
  const std::string types = app.commands().typescript();
  // The raw string has the delimiter "re" because the pattern itself contains a parenthesis
  // followed by a quote, which would end a plain one.
  const std::regex declaration(R"re(constexpr Phrase \w+\{\s*"([\w.]+)")re");
  int found = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(TEST_CASES "/../../src")) {
    if (!file.is_regular_file()) continue;
    std::ifstream in(file.path());
    const std::string code{std::istreambuf_iterator<char>(in), {}};
    for (std::sregex_iterator match(code.begin(), code.end(), declaration), end; match != end; ++match) {
      // Has the opening quote but no closing one, so that the check can go on with either the end
      // of the name or ".other", the form of a phrase with several variants.
      const std::string name = "\"" + match->str(1);
      // On the first line of a file rfind() finds nothing and gives npos; adding 1 wraps that to
      // 0, the start of the text.
      const size_t line = code.rfind('\n', match->position()) + 1;
      if (code.compare(line, 2, "//") == 0) continue;  // An example.
      EXPECT_THAT(types, AnyOf(HasSubstr(name + "\":"), HasSubstr(name + ".other\":"))) << file.path();
      ++found;
    }
  }
  // If the declarations came to be written in another way, the pattern would match nothing and the
  // loop would pass without a check. The lower bound catches that.
  EXPECT_GT(found, 500);
}

TEST_F(AppTest, TheLastCrashIsToldOnceAmongTheEventsOfTheStart) {
  install_panic_log(home_.path());
  home_.write(".quorva/last_panic.txt", "panic at src/a.cpp:1: something");
  App app(desktop_, {});
  app.start();
  call(app, "set_analytics_opt_in", R"({"enabled":true})");
  // Events of the start are raised at their own pace. Each look therefore saves the queue anew and
  // reads the file, and the loop below repeats this until both expected events are in it.
  const auto events = [&] {
    call(app, "save_analytics_offline", "{}");
    return home_.read("data/com.quorva.direct/event_queue.json");
  };
  const auto tells = [&](const char* what) { return events().find(what) != std::string::npos; };
  while (!tells("search_index_health") || !tells(R"("event_type":"panic")")) std::this_thread::yield();
  EXPECT_TRUE(tells(R"({"error":"panic at src/a.cpp:1: something","source":"core"})"));
  // The file is gone once it was told, so the next start has no crash to report.
  EXPECT_FALSE(std::filesystem::exists(home_ / ".quorva/last_panic.txt"));
}

TEST_F(AppTest, PagesHearThatASignInCannotBeRenewed) {
  // Answers each request with 401, so that renewing the sign-in fails for good.
  RawServer service([](RawServer::Caller& caller) {
    caller.read_request();
    caller.send("HTTP/1.1 401 Unauthorized\r\nContent-Length: 0\r\n\r\n");
  });
  set_service_address(service.url());
  home_.write(".quorva/auth.json", R"({"access_token":"a","refresh_token":"r","email":"ann@example.com"})");
  App app(desktop_, {});
  app.start();
  call(app, "is_app_store_build", "{}");
  // Renewal depends on the time, so the test moves the clock ten minutes per round instead of
  // waiting. The loop ends only when exactly one event is noted; none or two will not do.
  FixedClock clock(wall_now());
  const auto is_told = [&] { return std::ranges::count(desktop_.notes(), "event auth-expired null") == 1; };
  while (!is_told()) {
    clock.advance(std::chrono::minutes(10));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

// Pages hold their token for minutes, so the service may refuse it at any call.
TEST_F(AppTest, EveryCommandOfAPageOutlastsTheEndOfItsToken) {
  std::mutex mutex;
  std::set<std::string> taken;  // The tokens that came and were good.
  // Plays a service for which "old-" tokens have run out. A request with one gets 401, a refresh
  // for "refresh-101" gives "new-101" and "next-101", and a call with "Bearer new-101" puts "101"
  // into taken. A command thus passes only if it renews the token and then repeats its call.
  RawServer service([&](RawServer::Caller& caller) {
    const std::string request = caller.read_request();
    const size_t sign = request.find("Bearer old-");
    std::string status = "200 OK";
    std::string body = "{}";
    if (request.starts_with("POST /api/v2/auth/refresh/ ")) {
      // "refresh-" has 8 characters, and the name behind it has three digits.
      const std::string name = request.substr(request.find("refresh-") + 8, 3);
      body = R"({"access_token":"new-)" + name + R"(","refresh_token":"next-)" + name + "\"}";
    } else if (sign != std::string::npos) {
      status = "401 Unauthorized";
    } else if (const size_t good = request.find("Bearer new-"); good != std::string::npos) {
      // The server answers in a thread of its own while the test reads the set, so both sides
      // lock.
      std::lock_guard lock(mutex);
      taken.insert(request.substr(good + 11, 3));
    }
    caller.send("HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" +
                body);
  });
  set_service_address(service.url());
  App app(desktop_, {});
  app.start();

  const std::set<std::string_view> others = {
      "accept_team_invite",                               // That of an invitation.
      "retry_failed_syncs",                               // Nothing has failed, so it asks nobody.
      "check_session",                                    // It shall tell when this very one has ended.
      "set_analytics_token", "set_cloud_provider_token",  // They ask nobody.
  };
  // Counting from 100 gives names of exactly three digits, which the fixed lengths in the server
  // rely on.
  int number = 100;
  for (const CommandRow& row : kCommandRows) {
    if (!row.arguments.starts_with("token: string") || others.contains(row.name)) continue;
    const std::string name = std::to_string(++number);
    // A fresh pair for each command, so a token renewed by an earlier one cannot make this one
    // pass.
    call(app, "save_auth_tokens",
         R"({"accessToken":"old-)" + name + R"(","refreshToken":"refresh-)" + name + R"(","email":"a@b.c"})");
    // One object carries the arguments that any of these commands may need, so they need no table
    // of their own.
    call(app, std::string(row.name),
         R"({"token":"old-)" + name + R"(","packId":"p","creatorId":"c","teamId":"t",
        "deviceId":"d","query":"q","messages":[{"role":"user","content":"Hello"}],"currentPage":"home",
        "messageId":"m","rating":1,"consentType":"c","consentVersion":"1","consentTextHash":"h",
        "appVersion":"1","platform":"linux","request":{},"data":{}})");
    std::lock_guard lock(mutex);
    EXPECT_TRUE(taken.contains(name)) << row.name;
  }
  // At least 15 commands must have been tried, or a change in how the rows are written could leave
  // the loop with nothing to do.
  EXPECT_GT(number, 114);
}

}  // namespace
}  // namespace quorva
