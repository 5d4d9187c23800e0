// press BUTTON TEXT: does what a person does who looks at the program's window. Finds the button by its name,
// clicks it, and waits until the text is there. Ends with code 1 when one of them doesn't come within a
// minute.
#include "tests/shell/screen_items.h"

int main(int argc, char** argv) {
  if (argc != 3 || atspi_init() != 0) return 2;
  AtspiAccessible* button = wait_for(argv[1]);
  if (!button) return 1;
  const auto [x, y] = middle_of(button);
  atspi_generate_mouse_event(x, y, "b1c", nullptr);
  return wait_for(argv[2]) ? 0 : 1;
}
