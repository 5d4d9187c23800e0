#include "os/dialogs/file_dialog.h"

#include "base/text.h"

namespace quorva::dialogs {

bool survives_a_dialog(std::string_view path) {
  return !path.empty() && path.find('\0') == path.npos && trim(path) == path && to_valid_utf8(path) == path;
}

}  // namespace quorva::dialogs
