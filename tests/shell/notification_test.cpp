/*
 * Sends two notifications over a real session bus, with the test itself in the role of the
 * desktop's server. It claims the server's name and puts a filter on the connection, which answers
 * the calls and hands the printed arguments to the test through a promise. The refused call goes
 * first, the accepted one second.
 */
#include "shell/notification.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include <cstring>
#include <future>

#include "base/error.h"

namespace quorva {
namespace {

// Plays the desktop's notification server, on the thread that D-Bus keeps for itself.
GDBusMessage* take_notification(GDBusConnection* bus, GDBusMessage* message, gboolean is_incoming,
                                gpointer told) {
  // Other traffic must pass on, since the blocking calls on this connection wait for replies that
  // come through here too.
  if (!is_incoming || g_strcmp0(g_dbus_message_get_member(message), "Notify") != 0) return message;
  g_autofree char* arguments = g_variant_print(g_dbus_message_get_body(message), FALSE);
  const bool refuses = strstr(arguments, "Unwanted");
  // A promise can be set only once, so the refused call leaves it for the accepted one.
  if (!refuses) static_cast<std::promise<std::string>*>(told)->set_value(arguments);
  g_autoptr(GDBusMessage) reply =
      refuses ? g_dbus_message_new_method_error_literal(message, "org.example.No", "no")
              : g_dbus_message_new_method_reply(message);
  g_dbus_connection_send_message(bus, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
  // Returning nullptr ends the message's way, and the filter must then drop the reference itself.
  g_object_unref(message);
  return nullptr;
}

// The tests of this folder have a session bus of their own.
TEST(Notification, ArrivesWithItsMarkupEscapedAndARefusalIsTold) {
  std::promise<std::string> told;
  g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  const guint filter = g_dbus_connection_add_filter(bus, take_notification, &told, nullptr);
  g_variant_unref(g_dbus_connection_call_sync(bus, "org.freedesktop.DBus", "/", "org.freedesktop.DBus",
                                              "RequestName",
                                              g_variant_new("(su)", "org.freedesktop.Notifications", 0),
                                              nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));
  EXPECT_THROW(send_notification("Unwanted", ""), Error);
  ASSERT_NO_THROW(send_notification("Filed", "<b>R&D.pdf"));
  EXPECT_TRUE(told.get_future().get().starts_with("('Quorva', 0, '', 'Filed', '&lt;b&gt;R&amp;D.pdf', [], "));
  g_dbus_connection_remove_filter(bus, filter);
}

}  // namespace
}  // namespace quorva
