#include "os/dialogs/bus.h"

#include "os/system_error.h"

namespace quorva::dialogs {
namespace {

// After it has shown its name box, GTK is busy for seconds in a folder of 10,000 files.
constexpr int kCallMilliseconds = 15'000;

constexpr const char* kDaemon = "org.freedesktop.DBus";
const Address kDaemonAddress{kDaemon, "/org/freedesktop/DBus"};

// Does one of GIO's calls that wait, and lets the run end that wait.
template <class Wait>
auto* stoppable(const Run& run, Wait wait) {
  g_autoptr(GCancellable) cancellable = g_cancellable_new();
  const auto stop = run.on_stop([&] { g_cancellable_cancel(cancellable); });
  g_autoptr(GError) error = nullptr;
  auto* result = wait(cancellable, &error);
  if (!result)
    throw Error(kSystemFailure,
                {{"words", run.stop_reason().value_or(error ? error->message : "no answer")}});
  return result;
}

// GIO's own search would start a new bus where there is none.
std::string session_bus_address() {
  if (const char* address = g_getenv("DBUS_SESSION_BUS_ADDRESS")) return address;
  const char* runtime = g_getenv("XDG_RUNTIME_DIR");
  if (!runtime) throw Error(kSystemFailure, {{"words", "there is no session bus"}});
  g_autofree char* folder = g_dbus_address_escape_value(runtime);
  return std::string("unix:path=") + folder + "/bus";
}

}  // namespace

std::unique_ptr<Bus> Bus::for_accessibility(const Run& run) {
  const Variant reply =
      Bus(session_bus_address(), run)
          .call({"org.a11y.Bus", "/org/a11y/bus"}, "org.a11y.Bus", "GetAddress", nullptr, "(s)", run);
  const char* address = nullptr;
  g_variant_get(reply.get(), "(&s)", &address);
  return std::make_unique<Bus>(address, run);
}

Bus::Bus(const std::string& address, const Run& run) {
  connection_.reset(stoppable(run, [&](GCancellable* cancellable, GError** error) {
    return g_dbus_connection_new_for_address_sync(
        address.c_str(), G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT, nullptr, cancellable, error);
  }));
  // GIO would greet the bus for us, in a wait that nobody can end.
  call(kDaemonAddress, kDaemon, "Hello", nullptr, "(s)", run);
}

Variant Bus::call(const Address& object, const char* interface, const char* method, GVariant* arguments,
                  const char* answer, const Run& run) const {
  return {stoppable(run,
                    [&](GCancellable* cancellable, GError** error) {
                      return g_dbus_connection_call_sync(connection(), object.owner.c_str(),
                                                         object.path.c_str(), interface, method, arguments,
                                                         G_VARIANT_TYPE(answer), G_DBUS_CALL_FLAGS_NONE,
                                                         kCallMilliseconds, cancellable, error);
                    }),
          g_variant_unref};
}

Variant Bus::property(const Address& object, const char* interface, const char* name, const char* type,
                      const Run& run) const {
  const Variant reply = call(object, "org.freedesktop.DBus.Properties", "Get",
                             g_variant_new("(ss)", interface, name), "(v)", run);
  GVariant* inside = nullptr;
  g_variant_get(reply.get(), "(v)", &inside);
  Variant value(inside, g_variant_unref);
  if (!g_variant_is_of_type(inside, G_VARIANT_TYPE(type)))
    throw Error(kSystemFailure, {{"words", "a property has another type"}});
  return value;
}

void Bus::ask_for_signals(const char* match_rule, const Run& run) const {
  call(kDaemonAddress, kDaemon, "AddMatch", g_variant_new("(s)", match_rule), "()", run);
}

pid_t Bus::process_of(const std::string& owner, const Run& run) const {
  const Variant reply = call(kDaemonAddress, kDaemon, "GetConnectionUnixProcessID",
                             g_variant_new("(s)", owner.c_str()), "(u)", run);
  guint32 process = 0;
  g_variant_get(reply.get(), "(u)", &process);
  return static_cast<pid_t>(process);
}

}  // namespace quorva::dialogs
