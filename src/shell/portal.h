// The desktop's portal (xdg-desktop-portal): what a desktop offers to every program alike, by D-Bus.
#pragma once

namespace quorva {

inline constexpr const char* kPortal = "org.freedesktop.portal.Desktop";
inline constexpr const char* kPortalPath = "/org/freedesktop/portal/desktop";

}  // namespace quorva
