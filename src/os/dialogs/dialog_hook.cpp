#include "os/dialogs/dialog_hook.h"

#include <unistd.h>

#include <atomic>
#include <future>
#include <list>
#include <map>
#include <mutex>
#include <utility>

#include "base/error.h"
#include "base/log.h"
#include "base/thread.h"
#include "os/dialogs/steering.h"
#include "os/system_error.h"

namespace quorva::dialogs {
namespace {

constexpr std::chrono::seconds kStartLimit{5};

constexpr const char* kRegistry = "org.a11y.atspi.Registry";

// Programs send only the events that somebody has asked the registry for.
struct Wish {
  const char* event;
  const char* match_rule;
};
constexpr Wish kWishes[] = {
    {"window:create", "interface='org.a11y.atspi.Event.Window',member='Create'"},
    {"window:destroy", "interface='org.a11y.atspi.Event.Window',member='Destroy'"},
    // Firefox's dialogs announce themselves in no other way.
    {"object:state-changed:active",
     "interface='org.a11y.atspi.Event.Object',member='StateChanged',arg0='active'"},
};
constexpr const char* kProgramsComeAndGo = "sender='org.freedesktop.DBus',member='NameOwnerChanged'";

bool is_turned_on(GVariant* state_change) {
  if (g_variant_n_children(state_change) < 2) return false;
  const Variant on(g_variant_get_child_value(state_change, 1), g_variant_unref);
  return g_variant_is_of_type(on.get(), G_VARIANT_TYPE_INT32) && g_variant_get_int32(on.get()) != 0;
}

// The windows that are shown, so that the return of the focus to one is not taken for a new one.
class KnownWindows {
 public:
  void was_there_before(const Address& window) {
    const std::lock_guard lock(mutex_);
    is_handled_.try_emplace(window, false);
  }
  bool is_new_when_shown(const Address& window) {
    const std::lock_guard lock(mutex_);
    return !std::exchange(is_handled_[window], true);
  }
  bool is_new_when_focused(const Address& window) {
    const std::lock_guard lock(mutex_);
    return is_handled_.try_emplace(window, true).second;
  }
  void forget(const Address& window) {
    const std::lock_guard lock(mutex_);
    is_handled_.erase(window);
  }
  void forget_all_of(std::string_view owner) {
    const std::lock_guard lock(mutex_);
    std::erase_if(is_handled_, [&](const auto& entry) { return entry.first.owner == owner; });
  }

 private:
  std::mutex mutex_;
  std::map<Address, bool> is_handled_;
};

}  // namespace

// Lives on the thread "dialog-hook", which never waits for another program.
class DialogHook::Listener {
 public:
  explicit Listener(PathForDialog path_for) : path_for_(std::move(path_for)) {
    thread_ = start_thread("dialog-hook", [this] { listen(); });
  }
  ~Listener() {
    life_.stop("end");
    thread_.join();
  }

  void wait_until_started() { started_.get_future().get(); }

 private:
  struct Steering {
    std::thread thread;
    std::atomic<bool> is_done = false;
  };

  void listen() {
    g_autoptr(GMainContext) context = g_main_context_new();
    g_main_context_push_thread_default(context);
    if (start()) {
      const auto wake = life_.on_stop([&] { g_main_context_wakeup(context); });
      while (!life_.stopped() && !g_dbus_connection_is_closed(bus_->connection())) {
        g_main_context_iteration(context, true);
      }
      if (!life_.stopped()) log_warn("[handoff] the accessibility bus is gone: file dialogs are not noticed");
    }
    life_.stop("end");
    for (Steering& steering : steerings_) steering.thread.join();
    if (subscription_) g_dbus_connection_signal_unsubscribe(bus_->connection(), subscription_);
    bus_.reset();
    // What GIO has queued holds the connection.
    while (g_main_context_iteration(context, false)) continue;
    g_main_context_pop_thread_default(context);
  }

  bool start() {
    try {
      const Run starting = life_.child(kStartLimit);
      bus_ = Bus::for_accessibility(starting);
      subscribe(starting);
      note_shown_windows(starting);
      started_.set_value();
      return true;
    } catch (const Error& error) {
      started_.set_exception(std::make_exception_ptr(
          Error(kSystemFailure,
                {{"words", fmt::format("the accessibility bus cannot be reached: {}", error.what())}})));
      return false;
    }
  }

  void subscribe(const Run& run) {
    subscription_ = g_dbus_connection_signal_subscribe(
        bus_->connection(), nullptr, nullptr, nullptr, nullptr, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
        [](GDBusConnection*, const char* sender, const char* path, const char*, const char* signal,
           GVariant* details, gpointer self) {
          if (sender) static_cast<Listener*>(self)->hear({sender, path}, signal, details);
        },
        this, nullptr);
    bus_->ask_for_signals(kProgramsComeAndGo, run);
    for (const Wish& wish : kWishes) {
      bus_->ask_for_signals(wish.match_rule, run);
      bus_->call({kRegistry, "/org/a11y/atspi/registry"}, kRegistry, "RegisterEvent",
                 g_variant_new_parsed("(%s, @as [], '')", wish.event), "()", run);
    }
  }

  void note_shown_windows(const Run& run) {
    for (const Widget& program :
         Widget(*bus_, {kRegistry, "/org/a11y/atspi/accessible/root"}, run).children()) {
      steer(program.address(), [this](const Widget& program, pid_t) {
        for (const Widget& window : program.children()) windows_.was_there_before(window.address());
      });
    }
  }

  void hear(const Address& source, std::string_view signal, GVariant* details) {
    if (signal == "Create") {
      if (windows_.is_new_when_shown(source)) on_dialog_created(source);
    } else if (signal == "StateChanged") {
      if (is_turned_on(details) && windows_.is_new_when_focused(source)) on_dialog_created(source);
    } else if (signal == "Destroy") {
      windows_.forget(source);
    } else if (signal == "NameOwnerChanged" && g_variant_is_of_type(details, G_VARIANT_TYPE("(sss)"))) {
      const char* name = nullptr;
      const char* new_owner = nullptr;
      g_variant_get(details, "(&s&s&s)", &name, nullptr, &new_owner);
      if (!*new_owner) windows_.forget_all_of(name);
    }
  }

  void on_dialog_created(const Address& window) {
    steer(window, [this](const Widget& window, pid_t process) {
      steer_file_dialog(window, process, path_for_, life_);
    });
  }

  // Does something with another program's widget, on a new thread.
  void steer(const Address& address, std::function<void(const Widget&, pid_t)> work) {
    if (life_.stopped()) return;
    join_finished_steerings();
    Steering& steering = steerings_.emplace_back();
    try {
      steering.thread = start_thread("dialog-steer", [this, &steering, address, work = std::move(work)] {
        try {
          const pid_t process = bus_->process_of(address.owner, life_);
          if (process != getpid()) work(Widget(*bus_, address, life_), process);
        } catch (const Error&) {
          // The window was closed, or its program is frozen: nothing is to be done for it.
        }
        steering.is_done = true;
      });
    } catch (const Error&) {
      steerings_.pop_back();  // No thread can be had, and the dialog stays as it is.
    }
  }

  void join_finished_steerings() {
    for (Steering& steering : steerings_) {
      if (steering.is_done) steering.thread.join();
    }
    steerings_.remove_if([](const Steering& steering) { return !steering.thread.joinable(); });
  }

  const PathForDialog path_for_;
  const Run life_;
  std::promise<void> started_;
  std::unique_ptr<Bus> bus_;
  guint subscription_ = 0;
  KnownWindows windows_;
  std::list<Steering> steerings_;
  std::thread thread_;
};

DialogHook::DialogHook(PathForDialog path_for) : listener_(std::make_unique<Listener>(std::move(path_for))) {
  listener_->wait_until_started();
}

DialogHook::~DialogHook() = default;

}  // namespace quorva::dialogs
