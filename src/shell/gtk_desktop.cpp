/*
 * Runs the desktop side of the program: windows with pages, tray, shortcut, notifications and
 * dialogs. The constructor sets up GTK and the windows; run() then lets pages reach the commands
 * and stays in GTK's main loop until quit() ends it. Most public methods may be called from other
 * threads, as they copy what they need and queue the work for the thread that draws.
 * quit_by_hand() opens its question directly and so belongs on that thread.
 */
#include "shell/gtk_desktop.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include "app/native_phrases.h"
#include "base/error.h"
#include "base/log.h"
#include "base/thread.h"
#include "bridge/message.h"
#include "files/move/running_operations.h"
#include "os/system_language.h"
#include "shell/color_scheme.h"
#include "shell/dialogs.h"
#include "shell/drawing_thread.h"
#include "shell/menu_entry.h"
#include "shell/notification.h"
#include "shell/page_window.h"
#include "shell/shortcut.h"
#include "shell/tray.h"

namespace quorva {

namespace {

void set_window_icon(std::string_view svg) {
  constexpr int kSize = 128;
  // The stream reads the caller's bytes without copying them, so they must last until the picture
  // is made. It is scaled to fit 128 by 128 with its proportions kept; if that fails, the default
  // icon stays as it was.
  g_autoptr(GInputStream) bytes = g_memory_input_stream_new_from_data(svg.data(), svg.size(), nullptr);
  g_autoptr(GdkPixbuf) icon =
      gdk_pixbuf_new_from_stream_at_scale(bytes, kSize, kSize, TRUE, nullptr, nullptr);
  if (icon) gtk_window_set_default_icon(icon);
}

// The web view takes the data for itself, too, and lets the page know when it is dropped.
void tell_dragged_paths(GtkWidget*, GdkDragContext*, int, int, GtkSelectionData* data, guint, guint,
                        GtkDesktop* desktop) {
  g_auto(GStrv) addresses = gtk_selection_data_get_uris(data);
  DraggedPaths dragged;
  // The list is null when the dragged data holds no addresses, hence the first test.
  for (char** address = addresses; address && *address; ++address) {
    g_autofree char* path = g_filename_from_uri(*address, nullptr, nullptr);
    if (path) dragged.paths.emplace_back(path);
  }
  if (!dragged.paths.empty()) desktop->send(kPathsDragged, dragged);
}

// Closing the window only hides it, and not every desktop has a tray to quit from.
void quit_with_ctrl_q(GtkWindow* window, GtkDesktop* desktop) {
  // The window takes a reference of its own below, so the keys outlive this function.
  g_autoptr(GtkAccelGroup) keys = gtk_accel_group_new();
  auto quit = [](GtkAccelGroup*, GObject*, guint, GdkModifierType, gpointer desktop) -> gboolean {
    static_cast<GtkDesktop*>(desktop)->quit_by_hand();
    // TRUE marks the key as handled, so it goes no further.
    return TRUE;
  };
  gtk_accel_group_connect(keys, GDK_KEY_q, GDK_CONTROL_MASK, GtkAccelFlags{},
                          g_cclosure_new(G_CALLBACK(+quit), desktop, nullptr));
  gtk_window_add_accel_group(window, keys);
}

// Never null: English stands in when no known language is close.
const Language* system_language() {
  const Language* known = Language::closest_to(preferred_system_language());
  return known ? known : &Language::english();
}

}  // namespace

GtkDesktop::GtkDesktop(const std::filesystem::path& storage, FindFile find_file)
    : language_(system_language()) {
  // Set before GTK starts, because GDK takes the windows' program class from this name.
  g_set_prgname(kMenuName);
  g_set_application_name("Quorva");
  // The steps below need a display, so without one the constructor ends here with an Error.
  if (!gtk_init_check(nullptr, nullptr)) throw Error(kNoScreen);
  follow_color_scheme();
  tray_ = std::make_unique<Tray>();
  set_window_icon(find_page_file("/icon.svg").bytes);
  WebKitWebContext* context = make_page_context(storage, std::move(find_file));
  // Pages are made before run() hands over the table. A call that comes earlier finds commands_
  // null and is dropped without a reply.
  PageCall call = [this](std::string command, std::string arguments, CommandTable::Reply reply) {
    if (commands_) commands_->call(std::move(command), std::move(arguments), std::move(reply));
  };
  for (const WindowPlan& plan : kWindows) {
    windows_.emplace(plan.name, std::make_unique<PageWindow>(plan, context, call));
  }
  // at() throws for an unknown name, so kWindows must hold "main", and the windows must have been
  // made by now.
  g_signal_connect(windows_.at("main")->page().widget(), "drag-data-received", G_CALLBACK(tell_dragged_paths),
                   this);
  quit_with_ctrl_q(windows_.at("main")->window(), this);
  windows_.at("main")->at_first_closing([this] {
    // A thread of its own keeps the drawing thread from waiting for the notification. The Error is
    // caught inside, since one that leaves a thread ends the program.
    start_thread("first-closing", [this] {
      try {
        show_notification(kGoesOn, kIsHidden);
      } catch (const Error& error) {
        log_warn("Nobody was told that Quorva goes on: {}", error.what());
      }
    }).detach();
  });
}

GtkDesktop::~GtkDesktop() = default;

// Blocks until the main loop is left. quit() has stored the exit code by then.
int GtkDesktop::run(CommandTable& commands) {
  commands_ = &commands;
  gtk_main();
  return exit_code_;
}

// The name is copied because the caller's view may be gone when the work runs. Windows are looked
// up only then, on the drawing thread, and an unknown name does nothing.
void GtkDesktop::with_window(std::string_view name, std::function<void(PageWindow&)> action) {
  on_drawing_thread([this, name = std::string(name), action = std::move(action)] {
    if (auto window = windows_.find(name); window != windows_.end()) action(*window->second);
  });
}

void GtkDesktop::send_text(std::string_view event, std::string payload_json) {
  // The message is put together once, on the caller's thread, and then sent to each window's page.
  on_drawing_thread([this, message = event_message(event, payload_json)] {
    for (auto& [name, window] : windows_) window->page().send(message);
  });
}

void GtkDesktop::show_window(std::string_view window) {
  with_window(window, &PageWindow::show);
}
void GtkDesktop::take_activation(std::string token) {
  with_window("main", [token = std::move(token)](PageWindow& main) { main.take_activation(token); });
}
void GtkDesktop::hide_window(std::string_view window) {
  with_window(window, &PageWindow::hide);
}
void GtkDesktop::drag_window(std::string_view window) {
  with_window(window, &PageWindow::drag);
}

void GtkDesktop::open_page(std::string_view window, std::string_view route) {
  with_window(window, [route = std::string(route)](PageWindow& window) { window.page().open(route); });
}

void GtkDesktop::ask_for_paths(DialogRequest request, std::function<void(std::vector<std::string>)> answer) {
  with_window("main", [this, request = std::move(request), answer = std::move(answer)](PageWindow& main) {
    // A hidden main window is nothing to stand beside, so the dialog then gets no parent.
    const bool is_seen = gtk_widget_get_visible(GTK_WIDGET(main.window()));
    open_file_dialog(is_seen ? main.window() : nullptr, *language_, request, answer);
  });
}

void GtkDesktop::tell(Sentence text, std::function<void()> read) {
  on_drawing_thread(
      [this, text = std::move(text), read = std::move(read)] { open_message(*language_, text, read); });
}

void GtkDesktop::ask(Sentence text, Sentence offer, std::function<void(bool)> answer) {
  on_drawing_thread([this, text = std::move(text), offer = std::move(offer), answer = std::move(answer)] {
    open_question(*language_, text, offer, answer);
  });
}

void GtkDesktop::show_notification(const Sentence& title, const Sentence& body) {
  // Sent on the caller's own thread, not queued like the work on windows.
  send_notification(say(title), say(body));
}

void GtkDesktop::speak(std::string_view language) {
  const Language* chosen = Language::closest_to(language);
  // A language that isn't known falls back to the system's. The titles are translated here and set
  // later on the drawing thread; the tray's menu keeps the texts it was made with.
  language_ = chosen ? chosen : system_language();
  for (const WindowPlan& plan : kWindows) {
    with_window(plan.name, [title = say(plan.title)](PageWindow& window) {
      gtk_window_set_title(window.window(), title.c_str());
    });
  }
}

void GtkDesktop::set_up_tray() {
  try {
    std::vector<Tray::Item> menu{{say(kShowQuorva), [this] { show_window("main"); }},
                                 {say(kQuitQuorva), [this] { quit_by_hand(); }}};
    save_icon();
    // The menu's texts are fixed when it is put together; its actions run later, when an item is
    // chosen.
    on_drawing_thread([this, menu = std::move(menu)] { tray_->show(kMenuName, icon_themes(), menu); });
  } catch (const Error& error) {
    log_warn("System tray setup failed (non-fatal): {}", error.what());
  }
}

void GtkDesktop::set_up_shortcut() {
  with_window("search", [this](PageWindow& search) {
    // Holds a reference to the window, which windows_ owns, so the shortcut relies on that window
    // staying there.
    auto toggle = [&search] { search.toggle(); };
    auto log = [](std::string_view reason) {
      log_warn("Global shortcut setup failed (non-fatal): {}", reason);
    };
    auto note = [this] { has_shortcut_ = true; };
    // Only on X11 can the program grab a key by itself. Elsewhere, as on Wayland, the desktop is
    // asked and gets `note` and `log` to report back with.
    if (!GDK_IS_X11_DISPLAY(gdk_display_get_default()))
      return ask_desktop_for_shortcut(say(kSearchWindow), toggle, note, log);
    try {
      grab_shortcut_on_x11(toggle);
      // Reached only when the grab didn't throw, so has_shortcut_ is not set for a key that was
      // refused.
      note();
    } catch (const Error& error) {
      log(error.what());
    }
  });
}

void GtkDesktop::set_up_links() {
  try {
    save_menu_entry(say(kMenuComment));
  } catch (const Error& error) {
    log_warn("Links will not open Quorva: {}", error.what());
  }
}

void GtkDesktop::quit_by_hand() {
  // Nothing is moving, so there is no question. Otherwise quitting waits for the person to insist,
  // and that answer calls quit() without looking at the files again.
  if (!are_files_moving()) return quit(0);
  ask_before_quitting(windows_.at("main")->window(), *language_, [this] { quit(0); });
}

void GtkDesktop::quit(int code) {
  on_drawing_thread([this, code] {
    // Stored before the page is told to leave, as run() returns this once the loop ends. The page
    // gets gtk_main_quit to call, so the loop goes on until it does.
    exit_code_ = code;
    windows_.at("main")->page().leave(gtk_main_quit);
  });
}

// Needs no GtkDesktop: it starts GTK itself and runs a main loop for this one message, which
// closing the message ends. Without a display it returns and shows nothing.
void tell_before_end(const Sentence& text) {
  if (!gtk_init_check(nullptr, nullptr)) return;
  open_message(*system_language(), text, gtk_main_quit);
  gtk_main();
}

}  // namespace quorva
