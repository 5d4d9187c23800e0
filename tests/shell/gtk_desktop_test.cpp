// The windows, tried for real on a screen of their own.
#include "shell/gtk_desktop.h"

#include <gio/gio.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <gtk/gtk.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <condition_variable>
#include <deque>
#include <fstream>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <set>
#include <thread>

#include "files/move/running_operations.h"
#include "os/child_process.h"
#include "os/folders.h"
#include "shell/color_scheme.h"
#include "shell/drawing_thread.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

// What every page of these tests begins with.
constexpr const char* kBridge = R"(<!doctype html><meta charset="utf-8"><script>
  const waiting = {};
  let hear = () => {};
  window.quorvaReceive = (messages) => {
    for (const message of JSON.parse(messages)) message.event ? hear(message) : waiting[message.id]?.(message);
  };
  const call = (command, args) => new Promise((answer) => {
    const id = crypto.randomUUID();
    waiting[id] = answer;
    webkit.messageHandlers.quorva.postMessage({ id, command, args: JSON.stringify(args ?? {}) });
  });
  const tell = (text) => call("tell", { text: String(text) });
</script>)";

// One desktop for all tests, on a thread that draws. Each test opens a page of its own; pages tell what
// happens to them.
class Screen {
 public:
  static Screen& get() {
    static auto* screen = new Screen;
    return *screen;
  }

  void open(std::string_view window, const std::string& route, std::string_view body) {
    {
      std::lock_guard lock(mutex_);
      told_.clear();
      pages_[route] = std::string(kBridge) + std::string(body);
    }
    desktop_->open_page(window, route);
  }

  // The next thing that a page tells; empty when none ever does.
  std::string next() {
    std::unique_lock lock(mutex_);
    if (!changed_.wait_for(lock, std::chrono::minutes(4), [&] { return !told_.empty(); })) return "";
    std::string text = std::move(told_.front());
    told_.pop_front();
    return text;
  }

  void note(std::string text) {
    std::lock_guard lock(mutex_);
    told_.push_back(std::move(text));
    changed_.notify_all();
  }

  // When the web view asks for this page, and before it gets it.
  void meanwhile(std::string path, std::function<void()> act) {
    std::lock_guard lock(mutex_);
    acts_[std::move(path)] = std::move(act);
  }

  GtkDesktop& desktop() { return *desktop_; }
  fs::path storage() const { return home_folder() / "pages"; }

 private:
  Screen() {
    std::promise<void> ready;
    std::thread([&] {
      desktop_ = new GtkDesktop(storage(), [this](std::string_view path) { return find(path); });
      auto& table = *new CommandTable(*desktop_);
      table.quick("tell", {"text"}, [this](std::string text) { note(text); });
      table.urgent("echo", {"text"}, [](std::string text) { return text; });
      table.urgent("send", {"event", "text"}, [this](std::string event, std::string text) {
        desktop_->send_text(event, json::json_quote_text(text));
      });
      table.task("count", {"to"}, [this](uint32_t to) {
        for (uint32_t i = 1; i <= to; ++i) desktop_->send_text("counted", std::to_string(i));
        return to;
      });
      table.task("wait", {"ms"}, [](uint32_t ms) {
        std::this_thread::sleep_for(std::chrono::milliseconds(ms));
        return ms;
      });
      table.open();
      ready.set_value();
      while (true) {
        desktop_->run(table);
        // After all that pages have told until now.
        table.call("tell", R"({"text": "the program ends"})", [](const CommandAnswer&) {});
      }
    }).detach();
    ready.get_future().get();
  }

  PageFile find(std::string_view path) {
    std::lock_guard lock(mutex_);
    if (auto act = acts_.extract(std::string(path))) act.mapped()();
    const auto page = pages_.find(path);
    if (page == pages_.end()) return {"text/html", " "};
    return {"text/html", page->second};
  }

  GtkDesktop* desktop_ = nullptr;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::map<std::string, std::string, std::less<>> pages_;
  std::map<std::string, std::function<void()>> acts_;  // Each happens once.
  std::deque<std::string> told_;
};

constexpr const char* kPageProcess = "(WebKitWebProces)";  // As far as the system keeps their names.
constexpr const char* kNetworkProcess = "(WebKitNetworkPr)";

void kill_processes(std::string_view wanted) {
  for (const auto& process : fs::directory_iterator("/proc")) {
    std::ifstream file(process.path() / "stat");  // "123 (WebKitWebProces) S 100 ..."
    std::string pid, name, state, parent;
    file >> pid >> name >> state >> parent;
    if (name == wanted && parent == std::to_string(getpid())) kill(std::stoi(pid), SIGKILL);
  }
}

void press(const std::string& keys, const std::string& how = "key") {
  ASSERT_TRUE(run_child({.words = {"xdotool", how, keys}}, Run()).ok());
}

TEST(GtkDesktopTest, PagesCallTheCoreAndHearItsEvents) {
  Screen& screen = Screen::get();
  screen.open("main", "/calls", R"(<script>
    hear = ({ event, payload }) => tell(event + " says " + payload);
    (async () => {
      const odd = "'\"); tell('no') </script\u003e \u2028 \ud83d\ude00";
      await tell((await call("echo", { text: odd })).result === odd);
      await tell((await call("nothing")).error);
      await call("send", { event: "it's", text: "');tell('no')//" });
    })();
  </script>)");
  EXPECT_EQ(screen.next(), "true");
  EXPECT_EQ(screen.next(), "Command nothing not found");
  EXPECT_EQ(screen.next(), "it's says ');tell('no')//");
  EXPECT_EQ(fs::status(screen.storage()).permissions(), fs::perms::owner_all);
}

TEST(GtkDesktopTest, NoEventOfAFloodIsLostAndTheAnswerComesLast) {
  Screen& screen = Screen::get();
  screen.open("main", "/flood", R"(<script>
    let last = 0;
    hear = ({ payload }) => { if (payload === last + 1) last = payload; };
    call("count", { to: 20000 }).then(({ result }) => tell(last + " of " + result));
  </script>)");
  EXPECT_EQ(screen.next(), "20000 of 20000");
}

// The web view frees script values in this process now and then; answers must not lie in them.
TEST(GtkDesktopTest, ThousandsOfLongAnswersComeWhole) {
  Screen& screen = Screen::get();
  screen.open("main", "/long", R"(<script>
    (async () => {
      const text = "x".repeat(10000);
      let whole = 0;
      for (let i = 0; i < 1500; ++i) whole += (await call("echo", { text })).result === text;
      tell(whole);
    })();
  </script>)");
  EXPECT_EQ(screen.next(), "1500");
}

TEST(GtkDesktopTest, APageThatIsLoadedAgainInTheMiddleOfItsCallsIsAnswered) {
  Screen& screen = Screen::get();
  screen.open("main", "/again", R"(<script>
    const loads = Number(sessionStorage.loads ?? 0) + 1;
    sessionStorage.loads = loads;
    if (loads < 10) {
      call("count", { to: 3000 });
      call("wait", { ms: 50 });
      setTimeout(() => location.reload(), 5 * loads);
    } else {
      call("echo", { text: "answered" }).then(({ result }) => tell(result));
    }
  </script>)");
  EXPECT_EQ(screen.next(), "answered");
}

TEST(GtkDesktopTest, OtherAddressesAreNeverShownAndNeverReachTheCore) {
  Screen& screen = Screen::get();
  screen.open("main", "/talks", R"(<script>tell("heard from " + location)</script>)");
  EXPECT_EQ(screen.next(), "heard from quorva://localhost/talks");
  screen.open("main", "/stays", R"(
    <iframe src="quorva://elsewhere/talks"></iframe>
    <script>
      setTimeout(() => { location.href = "quorva://elsewhere/talks"; }, 200);
      setTimeout(async () => {
        hear = ({ event, payload }) => tell(event + " " + payload);
        open("https://example.org/a?b=c");
        await call("wait", { ms: 300 });
        tell(location.href);
      }, 500);
    </script>)");
  EXPECT_EQ(screen.next(), "link-pressed https://example.org/a?b=c");
  EXPECT_EQ(screen.next(), "quorva://localhost/stays");
}

TEST(GtkDesktopTest, APageWhoseProcessDiesIsLoadedAgain) {
  Screen& screen = Screen::get();
  screen.open("main", "/dies", R"(<script>
    tell("here");
    call("wait", { ms: 200 });  // Its answer finds nobody.
  </script>)");
  EXPECT_EQ(screen.next(), "here");
  kill_processes(kPageProcess);
  EXPECT_EQ(screen.next(), "here");
}

// What a page stores a moment later was lost with it.
TEST(GtkDesktopTest, APageIsLeftBeforeTheProgramEnds) {
  Screen& screen = Screen::get();
  screen.open("main", "/stores", R"(<script>
    addEventListener("pagehide", () => tell("stored"), { once: true });
    tell("here");
  </script>)");
  EXPECT_EQ(screen.next(), "here");
  screen.desktop().quit(0);
  EXPECT_EQ(screen.next(), "stored");
  EXPECT_EQ(screen.next(), "the program ends");
}

TEST(GtkDesktopTest, TheProgramEndsAlthoughAPageHangs) {
  Screen& screen = Screen::get();
  screen.open("main", "/hangs", R"(<script>
    tell("here").then(() => { while (true); });
  </script>)");
  EXPECT_EQ(screen.next(), "here");
  screen.desktop().quit(0);
  EXPECT_EQ(screen.next(), "the program ends");
  kill_processes(kPageProcess);
}

// As on a computer that is so busy that WebKit gives up. The window stayed empty.
TEST(GtkDesktopTest, APageWhoseProcessDiesBeforeItIsThereComesAllTheSame) {
  Screen& screen = Screen::get();
  screen.meanwhile("/early", [] { kill_processes(kPageProcess); });
  screen.open("main", "/early", "<script>tell('here');</script>");
  EXPECT_EQ(screen.next(), "here");
}

// Every second time or so, WebKit then lost the page.
TEST(GtkDesktopTest, APageComesAlthoughTheNetworkProcessDies) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP()
      << "Without a message for ten seconds, WebKit ends its script engine, whose objects have no type"
         " that the sanitizer could read.";
#endif
  Screen& screen = Screen::get();
  for (const std::string route : {"/1", "/2", "/3", "/4"}) {
    screen.meanwhile(route, [] { kill_processes(kNetworkProcess); });
    screen.open("main", route, "<script>tell('here');</script>");
    EXPECT_EQ(screen.next(), "here");
  }
}

TEST(GtkDesktopTest, TheShortcutShowsAndHidesThePanelThatAlsoGoesWithTheFocus) {
  Screen& screen = Screen::get();
  screen.open("main", "/front", R"(<script>
    const look = () => document.hasFocus() ? tell("in front") : setTimeout(look, 10);
    look();
  </script>)");
  screen.desktop().show_window("main");
  EXPECT_EQ(screen.next(), "in front");  // Else it might come later, and take the focus from the panel.

  screen.open("search", "/panel", R"(<script>
    hear = ({ event }) => tell(event);
    document.addEventListener("visibilitychange", () => tell(document.visibilityState));
    tell("loaded");
  </script>)");
  EXPECT_EQ(screen.next(), "loaded");
  screen.desktop().set_up_shortcut();
  screen.desktop().send_text("everything is set up", "null");
  EXPECT_EQ(screen.next(), "everything is set up");
  EXPECT_TRUE(screen.desktop().has_shortcut());

  press("super+shift+s");
  EXPECT_EQ(screen.next(), "visible");
  press("super+shift+s");
  EXPECT_EQ(screen.next(), "hidden");
  press("super+shift+s");
  EXPECT_EQ(screen.next(), "visible");
  screen.desktop().show_window("main");
  EXPECT_EQ(screen.next(), "hidden");
}

// Plays a service of the desktop on the session bus: answers calls of one method, and asks or tells.
class DesktopService {
 public:
  using Answer = std::function<GVariant*(GDBusMessage* call)>;

  DesktopService(const char* name, const char* method, Answer answer)
      : method_(method), answer_(std::move(answer)) {
    g_autofree char* address = g_dbus_address_get_for_bus_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    const auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                            G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    bus_ = g_dbus_connection_new_for_address_sync(address, flags, nullptr, nullptr, nullptr);
    g_dbus_connection_add_filter(bus_, take, this, nullptr);
    g_autoptr(GVariant) owned = call("org.freedesktop.DBus", "/", "org.freedesktop.DBus", "RequestName",
                                     g_variant_new("(su)", name, 0));
  }
  ~DesktopService() {
    g_dbus_connection_close_sync(bus_, nullptr, nullptr);  // No filter runs after that.
    g_object_unref(bus_);
  }

  GVariant* call(const char* to, const char* path, const char* interface, const char* method,
                 GVariant* arguments) {
    return g_dbus_connection_call_sync(bus_, to, path, interface, method, arguments, nullptr,
                                       G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
  }
  void tell(const char* path, const char* interface, const char* signal, GVariant* arguments) {
    g_dbus_connection_emit_signal(bus_, nullptr, path, interface, signal, arguments, nullptr);
  }

 private:
  static GDBusMessage* take(GDBusConnection* bus, GDBusMessage* message, gboolean is_incoming,
                            gpointer data) {
    auto* self = static_cast<DesktopService*>(data);
    if (!is_incoming || self->method_ != std::string_view(g_dbus_message_get_member(message) ?: ""))
      return message;
    g_autoptr(GDBusMessage) reply = g_dbus_message_new_method_reply(message);
    g_dbus_message_set_body(reply, self->answer_(message));
    g_dbus_connection_send_message(bus, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
    g_object_unref(message);
    return nullptr;
  }

  const std::string method_;
  const Answer answer_;
  GDBusConnection* bus_;
};

TEST(GtkDesktopTest, PagesAreDarkWhenTheDesktopIs) {
  Screen& screen = Screen::get();
  screen.open("main", "/dark", R"(<script>
    const dark = matchMedia('(prefers-color-scheme: dark)');
    dark.addEventListener("change", () => tell(dark.matches ? "dark" : "light"));
    tell("loaded");
  </script>)");
  screen.desktop().show_window("main");  // Unseen pages notice nothing.
  EXPECT_EQ(screen.next(), "loaded");
  DesktopService portal("org.freedesktop.portal.Desktop", "Read",
                        [](GDBusMessage*) { return g_variant_new_parsed("(<<uint32 1>>,)"); });
  on_drawing_thread(follow_color_scheme);  // As at the start.
  EXPECT_EQ(screen.next(), "dark");
  for (const auto& [scheme, look] : {std::pair(0, "light"), {1, "dark"}, {2, "light"}}) {
    portal.tell(
        "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged",
        g_variant_new("(ssv)", "org.freedesktop.appearance", "color-scheme", g_variant_new_uint32(scheme)));
    EXPECT_EQ(screen.next(), look);
  }
}

TEST(GtkDesktopTest, BarsFindTheIconOfTheTrayByItsName) {
  std::promise<std::string> registered;
  DesktopService bar("org.kde.StatusNotifierWatcher", "RegisterStatusNotifierItem", [&](GDBusMessage* call) {
    registered.set_value(g_dbus_message_get_sender(call));
    return nullptr;
  });
  Screen::get().desktop().set_up_tray();
  const std::string program = registered.get_future().get();
  const auto property = [&](const char* name) {
    g_autoptr(GVariant) answer =
        bar.call(program.c_str(), "/org/ayatana/NotificationItem/quorva", "org.freedesktop.DBus.Properties",
                 "Get", g_variant_new("(ss)", "org.kde.StatusNotifierItem", name));
    g_autoptr(GVariant) value = nullptr;
    if (answer) g_variant_get(answer, "(v)", &value);
    return std::string(value ? g_variant_get_string(value, nullptr) : "");
  };
  const std::string name = property("IconName");
  EXPECT_EQ(name.find('/'), name.npos);
  EXPECT_TRUE(fs::exists(property("IconThemePath") + "/hicolor/scalable/apps/" + name + ".svg"));
}

TEST(GtkDesktopTest, TheFirstClosingTellsThatTheProgramGoesOn) {
  Screen& screen = Screen::get();
  DesktopService notices("org.freedesktop.Notifications", "Notify", [&](GDBusMessage* call) {
    g_autoptr(GVariant) title = g_variant_get_child_value(g_dbus_message_get_body(call), 3);
    screen.note(g_variant_get_string(title, nullptr));
    return g_variant_new("(u)", 1);
  });
  const auto close = [] {
    GList* all = gtk_window_list_toplevels();
    for (GList* each = all; each; each = each->next) {
      const char* title = gtk_window_get_title(GTK_WINDOW(each->data));
      if (title && std::string_view(title) == "Quorva") gtk_window_close(GTK_WINDOW(each->data));
    }
    g_list_free(all);
  };
  screen.open("main", "/closed", R"(<script>
    const look = () => {
      if (!document.hasFocus()) return setTimeout(look, 10);
      document.addEventListener("visibilitychange", () => tell(document.visibilityState));
      tell("in front");
    };
    look();
  </script>)");
  screen.desktop().show_window("main");
  EXPECT_EQ(screen.next(), "in front");
  on_drawing_thread(close);
  const std::set<std::string> told{screen.next(), screen.next()};
  EXPECT_EQ(told, (std::set<std::string>{"hidden", "Quorva goes on working"}));

  screen.desktop().show_window("main");
  EXPECT_EQ(screen.next(), "visible");
  on_drawing_thread(close);
  EXPECT_EQ(screen.next(), "hidden");
  screen.desktop().show_notification(Sentence("Another"), Sentence("notice"));
  EXPECT_EQ(screen.next(), "Another");
}

constexpr const char* kTellsFocus = R"(<script>
  let before = false;
  const look = () => {
    if (document.hasFocus() !== before) tell((before = !before) ? "in front" : "behind");
    setTimeout(look, 10);
  };
  look();
</script>)";

TEST(GtkDesktopTest, TheQuestionWhetherToQuitGoesWhenTheLastFileHasMoved) {
  Screen& screen = Screen::get();
  screen.open("main", "/moves", kTellsFocus);
  screen.desktop().show_window("main");
  EXPECT_EQ(screen.next(), "in front");

  const Sandbox sandbox;
  const auto database = Database::open(sandbox / "one.db", std::nullopt);
  auto sort = begin_file_operation(*database, FileOperationKind::kSort);
  press("ctrl+q");
  EXPECT_EQ(screen.next(), "behind");
  sort.reset();
  EXPECT_EQ(screen.next(), "in front");
}

// People type on while it opens, and what they type may be meant for the page.
TEST(GtkDesktopTest, WhatIsTypedIntoTheFolderDialogMakesNoFolder) {
  Screen& screen = Screen::get();
  screen.open("main", "/asks", kTellsFocus);
  screen.desktop().show_window("main");
  EXPECT_EQ(screen.next(), "in front");

  const Sandbox sandbox;
  fs::create_directory(sandbox / "Letters");
  std::promise<std::vector<std::string>> chosen;
  screen.desktop().ask_for_paths(
      {DialogRequest::Kind::kOpenFolder, Sentence("Which?"), sandbox.path().string(), false},
      [&](std::vector<std::string> paths) { chosen.set_value(std::move(paths)); });
  EXPECT_EQ(screen.next(), "behind");
  for (const char* text : {"thanks a lot", "Letters"}) {
    press("ctrl+l");
    press("ctrl+a");
    press(text, "type");
    press("Return");
  }
  EXPECT_THAT(chosen.get_future().get(), ElementsAre((sandbox / "Letters").string()));
  EXPECT_FALSE(fs::exists(sandbox / "thanks a lot"));
}

}  // namespace
}  // namespace quorva

int main(int argc, char** argv) {
  if (argc > 1 && std::string_view(argv[1]).starts_with("com.quorva.quorva:")) {
    std::ofstream(quorva::home_folder() / "opened") << argv[1];  // For the test of links.
    return 0;
  }
  const bool lists = argc > 1 && std::string_view(argv[1]).starts_with("--gtest_list");
  if (!lists && !getenv("QUORVA_UNSEEN_SCREEN")) {
    std::vector<char*> words{const_cast<char*>(UNSEEN_SCREEN)};
    words.insert(words.end(), argv, argv + argc + 1);
    execv(UNSEEN_SCREEN, words.data());
    return 1;
  }
  testing::InitGoogleTest(&argc, argv);
  std::_Exit(RUN_ALL_TESTS());  // The windows live until the process ends.
}
