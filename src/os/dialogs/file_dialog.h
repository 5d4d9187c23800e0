// Another program's Open or Save dialog, as its hook tells of it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace quorva::dialogs {

struct FileDialog {
  std::string program;  // The name of its executable, or "unknown".
  std::string title;
  bool shows_text_box = false;  // At first sight. A Save dialog does, an Open dialog does not.
};

// Answers the path that shall stand in the dialog, or nothing to leave it untouched.
using PathForDialog = std::function<std::optional<std::string>(const FileDialog&)>;

// Whether a dialog takes it for this very file. GTK drops white space at the end, and a NUL cuts it short.
bool survives_a_dialog(std::string_view path);

}  // namespace quorva::dialogs
