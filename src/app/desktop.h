// What the program asks of whoever shows it: windows, dialogs, events, tray, quitting. The real windows
// (shell/) and the host without windows (host/) both implement it, so that all the rest is the same program.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/phrase.h"
#include "bridge/events.h"
#include "json/record.h"

namespace quorva {

struct DialogRequest {
  enum class Kind { kOpenFile, kOpenFolder } kind = Kind::kOpenFolder;
  Sentence title;
  std::string start_folder;
  bool several = false;
};

// What the person drags over a window. The page there sees that something comes, but not where it lies.
struct DraggedPaths {
  std::vector<std::string> paths;
  static const json::Record record;
};
inline constexpr Event<DraggedPaths> kPathsDragged{"paths-dragged"};

// A link that leads out of the program: the page on which it was pressed opens it, and tells when nothing
// does.
inline constexpr Event<std::string> kLinkPressed{"link-pressed"};

// Any thread may call these; none waits for the window's thread.
class Desktop : public Events {
 public:
  virtual void show_window(std::string_view window) = 0;  // "main", "search" or "info": shown and focused.
  virtual void take_activation(std::string /*token*/) {}  // For the next window that is shown, see launch.h.
  virtual void hide_window(std::string_view window) = 0;
  virtual void drag_window(std::string_view window) = 0;  // Follows the pointer while its button is held.
  virtual void open_page(std::string_view window, std::string_view route) = 0;

  // Empty when the user cancels.
  virtual void ask_for_paths(DialogRequest request, std::function<void(std::vector<std::string>)> answer) = 0;
  virtual void tell(Sentence text, std::function<void()> read) = 0;  // A window of its own.
  // The same with a choice: true when the person takes what `offer` says, false when they would rather quit.
  virtual void ask(Sentence text, Sentence offer, std::function<void(bool)> answer) = 0;
  // Waits a few seconds at most for the desktop's answer, and throws Error when it isn't taken.
  virtual void show_notification(const Sentence& title, const Sentence& body) = 0;

  // In which language all of this is said, such as "de". Until then, and when it is empty, in the system's.
  virtual void speak(std::string_view language) = 0;

  // The program goes on without these where the desktop doesn't offer them; that is logged.
  virtual void set_up_tray() = 0;
  virtual void set_up_shortcut() = 0;     // Super+Shift+S shows and hides "search".
  virtual bool has_shortcut() const = 0;  // Pages promise it only then.
  virtual void set_up_links() = 0;  // Other programs open "com.quorva.quorva:" links by starting this one.

  virtual void quit(int code) = 0;
};

}  // namespace quorva
