/*
 * Hands one message to the desktop's notification service over the session bus and waits for the
 * answer; a missing bus, a refusal or a timeout becomes an Error.
 */
#include "shell/notification.h"

#include <gio/gio.h>

#include "os/system_error.h"
#include "shell/menu_entry.h"

namespace quorva {
namespace {

constexpr const char* kService = "org.freedesktop.Notifications";
constexpr int kAnswerMilliseconds = 3000;
// Leaves it to the desktop how long the notification stays.
constexpr int kUsualLifetime = -1;

GVariant* notify_arguments(const std::string& title, const std::string& body) {
  g_autofree char* markup = g_markup_escape_text(body.c_str(), -1);  // A file's name may hold "<" and "&".
  GVariantBuilder hints;
  g_variant_builder_init(&hints, G_VARIANT_TYPE_VARDICT);
  g_variant_builder_add(&hints, "{sv}", "desktop-entry", g_variant_new_string(kMenuName));
  // The 0 means that no earlier notification is replaced, and the null pointer stands for an empty
  // list of actions. The result is a floating reference, which the D-Bus call takes over, so
  // nobody frees it.
  return g_variant_new("(susssasa{sv}i)", "Quorva", 0u, "", title.c_str(), markup, nullptr, &hints,
                       kUsualLifetime);
}

}  // namespace

void send_notification(const std::string& title, const std::string& body) {
  g_autoptr(GError) error = nullptr;
  g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error);
  if (!bus) throw Error(kSystemFailure, {{"words", error->message}});
  g_autoptr(GVariant) answer = g_dbus_connection_call_sync(
      bus, kService, "/org/freedesktop/Notifications", kService, "Notify", notify_arguments(title, body),
      nullptr, G_DBUS_CALL_FLAGS_NONE, kAnswerMilliseconds, nullptr, &error);
  if (!answer) throw Error(kSystemFailure, {{"words", error->message}});
}

}  // namespace quorva
