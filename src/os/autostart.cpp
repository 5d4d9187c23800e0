#include "os/autostart.h"

#include <fmt/format.h>
#include <glib.h>

#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

std::filesystem::path entry() {
  return config_folder() / "autostart/com.quorva.direct.desktop";
}

}  // namespace

bool starts_at_login() {
  const std::optional<std::string> content = read_file(entry());
  return content &&
         content->find("\nHidden=true") == std::string::npos;  // So a desktop's own settings turn it off.
}

void set_start_at_login(bool enabled, const std::filesystem::path& program) {
  if (!enabled) return remove_file(entry());
  write_file(entry(), fmt::format("[Desktop Entry]\nType=Application\nName=Quorva\n{}\nTerminal=false\n",
                                  exec_line({program.string(), "--hidden"})));
}

void renew_start_at_login(const std::filesystem::path& program) {
  if (starts_at_login() && program_of(entry()).empty()) set_start_at_login(true, program);
}

std::filesystem::path program_of(const std::filesystem::path& entry) {
  g_autoptr(GKeyFile) file = g_key_file_new();
  g_key_file_load_from_file(file, entry.c_str(), G_KEY_FILE_NONE, nullptr);
  g_autofree char* line = g_key_file_get_string(file, "Desktop Entry", "Exec", nullptr);
  g_auto(GStrv) words = nullptr;
  if (!line || !g_shell_parse_argv(line, nullptr, &words, nullptr)) return {};
  g_autofree char* program = g_find_program_in_path(words[0]);
  return program ? program : "";
}

std::string exec_line(const std::vector<std::string>& words) {
  std::string line = "Exec=";
  for (const std::string& word : words) {
    // Where there is only a window manager, links are opened by a reader that knows no quotes.
    const bool is_plain = !word.empty() && word.find_first_of(" \t\n\"'\\><~|&;$*?#()`") == std::string::npos;
    const char* const quote = is_plain ? "" : "\"";
    if (&word != &words.front()) line += ' ';
    line += quote;
    for (char c : word) {
      // Two readers take their own escapes away, one after the other: of the file's lines, then of the words.
      if (c == '\\') {
        line += "\\\\\\\\";
      } else if (c == '"' || c == '`' || c == '$') {
        line += std::string("\\\\") + c;
      } else if (c == '%') {
        line += "%%";
      } else if (c == '\n') {
        line += "\\n";
      } else {
        line += c;
      }
    }
    line += quote;
  }
  return line;
}

}  // namespace quorva
