// see TEXT: waits until the text stands in one of the program's windows. Ends with code 1 when it doesn't
// come.
#include "tests/shell/screen_items.h"

int main(int argc, char** argv) {
  if (argc != 2 || atspi_init() != 0) return 2;
  return wait_for(argv[1]) ? 0 : 1;
}
