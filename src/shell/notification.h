// A desktop notification (org.freedesktop.Notifications, over D-Bus). Not for the thread that draws: it waits
// a few seconds at most for the desktop's answer. Throws Error when it is not taken.
#pragma once

#include <string>

namespace quorva {

void send_notification(const std::string& title, const std::string& body);  // Both are plain text.

}  // namespace quorva
