// Super+Shift+S, heard whatever window has the focus. Both are called on the drawing thread and call back on
// it.
#pragma once

#include <functional>
#include <string>

namespace quorva {

void grab_shortcut_on_x11(std::function<void()> pressed);  // Throws Error when another program has it.

// Where programs can't listen to keys themselves, the desktop does it for them. It may ask the person first,
// and shows the description.
void ask_desktop_for_shortcut(const std::string& description, std::function<void()> pressed,
                              std::function<void()> done, std::function<void(std::string)> failed);

}  // namespace quorva
