#include <gio/gio.h>

#include <algorithm>

#include "shell/portal.h"
#include "shell/shortcut.h"

namespace quorva {
namespace {

constexpr const char* kShortcuts = "org.freedesktop.portal.GlobalShortcuts";

// The portal answers each request twice: at once that it has begun, and with a signal once it is decided.
// Steps: create a session, bind the key to it, hear "Activated". Lives as long as the program.
class PortalShortcut {
 public:
  PortalShortcut(std::string description, std::function<void()> pressed, std::function<void()> done,
                 std::function<void(std::string)> failed)
      : description_(std::move(description)),
        pressed_(std::move(pressed)),
        done_(std::move(done)),
        failed_(std::move(failed)) {}

  void start() {
    g_autoptr(GError) error = nullptr;
    bus_ = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error);
    if (!bus_) return failed_(error->message);
    request(
        "CreateSession", "quorva_session",
        g_variant_new_parsed("({'handle_token': <'quorva_session'>, 'session_handle_token': <'quorva'>},)"),
        [this](GVariant* results) { bind_key(results); });
  }

 private:
  using Decided = std::function<void(GVariant* results)>;

  void bind_key(GVariant* results) {
    const char* session = nullptr;
    if (!g_variant_lookup(results, "session_handle", "&s", &session))
      return failed_("the desktop gave no session");
    session_ = session;
    g_dbus_connection_signal_subscribe(
        bus_, kPortal, kShortcuts, "Activated", kPortalPath, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
        [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* signal,
           gpointer data) {
          auto* self = static_cast<PortalShortcut*>(data);
          const char* session = nullptr;
          g_variant_get_child(signal, 0, "&o", &session);
          if (session == self->session_) self->pressed_();
        },
        this, nullptr);
    request("BindShortcuts", "quorva_keys",
            g_variant_new_parsed(
                "(%o, [('search', {'description': <%s>, "
                "'preferred_trigger': <'LOGO+SHIFT+s'>})], '', {'handle_token': <'quorva_keys'>})",
                session, description_.c_str()),
            [this](GVariant*) { done_(); });
  }

  void request(const char* method, const std::string& token, GVariant* arguments, Decided decided) {
    std::string sender = g_dbus_connection_get_unique_name(bus_) + 1;  // ":1.23" becomes "1_23".
    std::ranges::replace(sender, '.', '_');
    std::string path = std::string(kPortalPath) + "/request/" + sender + "/" + token;
    struct Waiting {
      PortalShortcut* self;
      Decided decided;
    };
    g_dbus_connection_signal_subscribe(
        bus_, kPortal, "org.freedesktop.portal.Request", "Response", path.c_str(), nullptr,
        G_DBUS_SIGNAL_FLAGS_NONE,
        [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* answer,
           gpointer data) {
          auto* waiting = static_cast<Waiting*>(data);
          guint32 refused = 0;
          g_autoptr(GVariant) results = nullptr;
          g_variant_get(answer, "(u@a{sv})", &refused, &results);
          if (refused) return waiting->self->failed_("the desktop refused it");
          waiting->decided(results);
        },
        new Waiting{this, std::move(decided)}, [](gpointer data) { delete static_cast<Waiting*>(data); });

    g_dbus_connection_call(
        bus_, kPortal, kPortalPath, kShortcuts, method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE, -1,
        nullptr,
        [](GObject* bus, GAsyncResult* result, gpointer self) {
          g_autoptr(GError) error = nullptr;
          g_autoptr(GVariant) begun = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, &error);
          if (!begun) static_cast<PortalShortcut*>(self)->failed_(error->message);
        },
        this);
  }

  const std::string description_;
  std::function<void()> pressed_;
  std::function<void()> done_;
  std::function<void(std::string)> failed_;
  GDBusConnection* bus_ = nullptr;
  std::string session_;
};

}  // namespace

void ask_desktop_for_shortcut(const std::string& description, std::function<void()> pressed,
                              std::function<void()> done, std::function<void(std::string)> failed) {
  (new PortalShortcut(description, std::move(pressed), std::move(done), std::move(failed)))->start();
}

}  // namespace quorva
