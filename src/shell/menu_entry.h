// The program's entry among the person's other programs: its icon, its name, and that it opens links which
// begin with "com.quorva.quorva:". Both write files, so they belong on any thread but the one that draws.
#pragma once

#include <filesystem>
#include <string>

namespace quorva {

// Windows bear it, too, and so join their entry.
inline constexpr const char* kMenuName = "com.quorva.direct";

std::filesystem::path icon_themes();               // The folder of the person's own icon themes.
std::filesystem::path save_icon();                 // Throws Error. It is called as the entry is.
void save_menu_entry(const std::string& comment);  // Which menus show beside the name. Throws Error.

}  // namespace quorva
