// What a person sees in the program's window, for the small programs that act as one.
#pragma once

#include <atspi/atspi.h>
#include <unistd.h>

#include <cstdio>
#include <string>

// Leaks what it is given, as the library does too: these programs live for seconds. The leak checker shall
// look for faults of the other one.
extern "C" inline const char* __lsan_default_suppressions() {
  return "leak:libglib";
}

inline std::string text_of(AtspiAccessible* item) {
  g_autofree char* name = atspi_accessible_get_name(item, nullptr);
  if (name && *name) return name;
  AtspiText* text = atspi_accessible_get_text_iface(item);
  g_autofree char* content = text ? atspi_text_get_text(text, 0, -1, nullptr) : nullptr;
  return content ? content : "";
}

// The item with that text, here or further down; nullptr when there is none.
inline AtspiAccessible* find(AtspiAccessible* item, const std::string& text) {
  if (!item) return nullptr;
  const std::string own = text_of(item);
  if (own == text) return item;
  // What a button says beside its name may follow it.
  if (own.starts_with(text) && atspi_accessible_get_role(item, nullptr) == ATSPI_ROLE_PUSH_BUTTON)
    return item;
  for (int i = 0; i < atspi_accessible_get_child_count(item, nullptr); ++i) {
    if (auto* found = find(atspi_accessible_get_child_at_index(item, i, nullptr), text)) return found;
  }
  return nullptr;
}

// Nullptr when it doesn't come. The usual number of looks takes a minute or more.
inline AtspiAccessible* wait_for(const char* text, int looks = 300) {
  constexpr int kPause = 200'000;  // Microseconds.
  for (int i = 0; i < looks; ++i, usleep(kPause)) {
    atspi_accessible_clear_cache(atspi_get_desktop(0));
    if (auto* found = find(atspi_get_desktop(0), text)) return found;
  }
  std::fprintf(stderr, "\"%s\" is not to be seen\n", text);
  return nullptr;
}

struct Point {
  int x, y;
};

inline Point middle_of(AtspiAccessible* item) {
  AtspiComponent* shape = atspi_accessible_get_component_iface(item);
  AtspiRect* place = atspi_component_get_extents(shape, ATSPI_COORD_TYPE_SCREEN, nullptr);
  return {place->x + place->width / 2, place->y + place->height / 2};
}
