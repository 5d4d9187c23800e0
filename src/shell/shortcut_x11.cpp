#include <X11/Xlib.h>
#include <X11/keysym.h>
#include <gdk/gdkx.h>

#include <utility>

#include "os/system_error.h"
#include "shell/shortcut.h"

namespace quorva {
namespace {

constexpr unsigned kKeys = Mod4Mask | ShiftMask;

struct Shortcut {
  KeyCode key;
  std::function<void()> pressed;
  bool down = false;  // A key that is held repeats its press.
};

GdkFilterReturn hear_key(GdkXEvent* event, GdkEvent*, gpointer data) {
  auto* shortcut = static_cast<Shortcut*>(data);
  const XKeyEvent& key = static_cast<XEvent*>(event)->xkey;
  if ((key.type != KeyPress && key.type != KeyRelease) || key.keycode != shortcut->key)
    return GDK_FILTER_CONTINUE;
  bool was_down = std::exchange(shortcut->down, key.type == KeyPress);
  if (shortcut->down && !was_down) shortcut->pressed();
  return GDK_FILTER_REMOVE;
}

}  // namespace

void grab_shortcut_on_x11(std::function<void()> pressed) {
  GdkDisplay* display = gdk_display_get_default();
  Display* screen = GDK_DISPLAY_XDISPLAY(display);
  KeyCode key = XKeysymToKeycode(screen, XK_s);

  gdk_x11_display_error_trap_push(display);
  for (unsigned locks : {0u, unsigned{LockMask}, unsigned{Mod2Mask}, unsigned{LockMask | Mod2Mask}}) {
    XGrabKey(screen, key, kKeys | locks, GDK_ROOT_WINDOW(), False, GrabModeAsync, GrabModeAsync);
  }
  if (gdk_x11_display_error_trap_pop(display) != 0)
    throw Error(kSystemFailure, {{"words", "another program uses Super+Shift+S"}});

  // Lives as long as the program.
  gdk_window_add_filter(gdk_get_default_root_window(), hear_key, new Shortcut{key, std::move(pressed)});
}

}  // namespace quorva
