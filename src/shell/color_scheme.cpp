/*
 * Carries the desktop's colour preference into GTK's setting for dark windows. It subscribes to
 * changes on the session bus and also asks for the present value; both answers end in use(), which
 * alone touches the setting.
 */
#include "shell/color_scheme.h"

#include <gtk/gtk.h>

#include "shell/portal.h"

namespace quorva {
namespace {

constexpr const char* kSettings = "org.freedesktop.portal.Settings";
constexpr const char* kAppearance = "org.freedesktop.appearance";
constexpr const char* kColorScheme = "color-scheme";
constexpr guint32 kNoPreference = 0;
constexpr guint32 kDark = 1;

// Older portals wrap the value twice.
void use(GVariant* value) {
  // Each call takes off one wrapping, so a value wrapped twice gets to its number in two rounds.
  if (g_variant_is_of_type(value, G_VARIANT_TYPE_VARIANT)) {
    g_autoptr(GVariant) inner = g_variant_get_variant(value);
    return use(inner);
  }
  if (!g_variant_is_of_type(value, G_VARIANT_TYPE_UINT32)) return;
  constexpr const char* kDarkWindows = "gtk-application-prefer-dark-theme";
  GtkSettings* settings = gtk_settings_get_default();
  const guint32 scheme = g_variant_get_uint32(value);
  // Resetting is not the same as setting FALSE: the setting follows the session's own value again.
  // Of the other numbers 1 gives TRUE, and the rest, such as 2, give FALSE.
  if (scheme == kNoPreference) return gtk_settings_reset_property(settings, kDarkWindows);
  g_object_set(settings, kDarkWindows, scheme == kDark, nullptr);
}

}  // namespace

void follow_color_scheme() {
  GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  if (!bus) return;
  // Subscribed before the value is read, so a change in between isn't lost. kAppearance filters on
  // the signal's first argument.
  g_dbus_connection_signal_subscribe(
      bus, kPortal, kSettings, "SettingChanged", kPortalPath, kAppearance, G_DBUS_SIGNAL_FLAGS_NONE,
      [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* signal, gpointer) {
        const char* key = nullptr;
        g_autoptr(GVariant) value = nullptr;
        // The key is borrowed from the signal and must not be freed; the value is a reference of
        // our own.
        g_variant_get(signal, "(&s&sv)", nullptr, &key, &value);
        if (g_strcmp0(key, kColorScheme) == 0) use(value);
      },
      nullptr, nullptr);
  g_dbus_connection_call(
      bus, kPortal, kPortalPath, kSettings, "Read", g_variant_new("(ss)", kAppearance, kColorScheme),
      G_VARIANT_TYPE("(v)"), G_DBUS_CALL_FLAGS_NONE, -1, nullptr,
      [](GObject* bus, GAsyncResult* result, gpointer) {
        g_autoptr(GVariant) answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr);
        if (!answer) return;  // There is no portal.
        g_autoptr(GVariant) value = g_variant_get_child_value(answer, 0);
        use(value);
      },
      nullptr);
}

}  // namespace quorva
