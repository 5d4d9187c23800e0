#include "shell/notification.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include <future>

#include "base/error.h"

namespace quorva {
namespace {

// Plays the desktop's notification server, on the thread that D-Bus keeps for itself.
GDBusMessage* take_notification(GDBusConnection* bus, GDBusMessage* message, gboolean is_incoming,
                                gpointer told) {
  if (!is_incoming || g_strcmp0(g_dbus_message_get_member(message), "Notify") != 0) return message;
  g_autofree char* arguments = g_variant_print(g_dbus_message_get_body(message), FALSE);
  static_cast<std::promise<std::string>*>(told)->set_value(arguments);
  g_autoptr(GDBusMessage) reply = g_dbus_message_new_method_reply(message);
  g_dbus_message_set_body(reply, g_variant_new("(u)", 1));
  g_dbus_connection_send_message(bus, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
  g_object_unref(message);
  return nullptr;
}

TEST(Notification, FailsWithoutAServerAndReachesOneWithItsMarkupEscaped) {
  g_autoptr(GTestDBus) session = g_test_dbus_new(G_TEST_DBUS_NONE);
  g_test_dbus_up(session);
  EXPECT_THROW(send_notification("Filed", "a.pdf"), Error);

  std::promise<std::string> told;
  GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  g_dbus_connection_add_filter(bus, take_notification, &told, nullptr);
  g_variant_unref(g_dbus_connection_call_sync(bus, "org.freedesktop.DBus", "/", "org.freedesktop.DBus",
                                              "RequestName",
                                              g_variant_new("(su)", "org.freedesktop.Notifications", 0),
                                              nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));
  ASSERT_NO_THROW(send_notification("Filed", "<b>R&D.pdf"));
  EXPECT_TRUE(told.get_future().get().starts_with("('Quorva', 0, '', 'Filed', '&lt;b&gt;R&amp;D.pdf', [], "));

  g_object_unref(bus);
  g_test_dbus_down(session);
}

}  // namespace
}  // namespace quorva
