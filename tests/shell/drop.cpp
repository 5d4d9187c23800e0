// drop PATH ITEM TEXT: drags a file or folder out of a small window, as out of a file manager, drops it on
// the item with that name, and waits until the text is there. Ends with code 1 when one of them doesn't come
// within a minute.
#include <fcntl.h>
#include <gtk/gtk.h>
#include <signal.h>

#include "tests/shell/screen_items.h"

namespace {

constexpr int kSize = 40;         // Of the window in the screen's upper left corner.
constexpr int kLongestRest = 16;  // Seconds.
constexpr int kLooksAfterDrop = 30;

void give_path(GtkWidget*, GdkDragContext*, GtkSelectionData* data, guint, guint, char* path) {
  g_autofree char* address = g_filename_to_uri(path, nullptr, nullptr);
  char* addresses[] = {address, nullptr};
  gtk_selection_data_set_uris(data, addresses);
}

gboolean say_shown(GtkWidget*, GdkEvent*, int* shown) {
  close(*shown);
  return FALSE;
}

// Closes `shown` when its window is on the screen.
void offer(char* path, int shown) {
  gtk_init(nullptr, nullptr);
  GtkWidget* window = gtk_window_new(GTK_WINDOW_POPUP);
  gtk_widget_set_size_request(window, kSize, kSize);
  gtk_drag_source_set(window, GDK_BUTTON1_MASK, nullptr, 0, GDK_ACTION_COPY);
  gtk_drag_source_add_uri_targets(window);
  g_signal_connect(window, "drag-data-get", G_CALLBACK(give_path), path);
  g_signal_connect(window, "map-event", G_CALLBACK(say_shown), &shown);
  gtk_widget_show_all(window);
  gtk_main();
}

void move_pointer(int x, int y, const char* what = "abs") {
  atspi_generate_mouse_event(x, y, what, nullptr);
  usleep(100'000);
}

void drag_to(Point end, int rest_seconds) {
  move_pointer(kSize / 2, kSize / 2);
  move_pointer(kSize / 2, kSize / 2, "b1p");
  for (int step = 1; step <= 10; ++step)
    move_pointer(kSize / 2 + end.x * step / 10, kSize / 2 + end.y * step / 10);
  sleep(rest_seconds);
  move_pointer(end.x, end.y);
  move_pointer(end.x, end.y, "b1r");
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 4) return 2;
  int shown[2];
  if (pipe2(shown, O_CLOEXEC) != 0) return 2;
  const pid_t source = fork();
  if (source == 0) offer(argv[1], shown[1]);
  close(shown[1]);
  // A press before that would land on the empty screen.
  if (char nothing; read(shown[0], &nothing, 1) != 0 || atspi_init() != 0) return 2;

  // A drop counts only when the page has said before that it takes it. Nothing outside tells when it has, so
  // the pointer rests for longer each time.
  bool is_dropped = false;
  AtspiAccessible* item = wait_for(argv[2]);
  for (int seconds = 1; item && !is_dropped && seconds <= kLongestRest; seconds *= 2) {
    drag_to(middle_of(item), seconds);
    is_dropped = wait_for(argv[3], kLooksAfterDrop) != nullptr;
  }
  kill(source, SIGKILL);
  return is_dropped ? 0 : 1;
}
