// Whether the person wants dark windows. GNOME and others tell it only through the portal's settings; GTK,
// its dialogs and the web view's "prefers-color-scheme" know nothing of that by themselves.
#pragma once

namespace quorva {

// From now on, for as long as the program runs. On the thread that draws. Where nobody tells, all stays as
// GTK has it.
void follow_color_scheme();

}  // namespace quorva
