// Picks what this process is: the program with its windows, or a helper that the program has started.
#include <unistd.h>

#include <cstdio>
#include <string>
#include <string_view>

#include "app/app.h"
#include "app/end_signals.h"
#include "app/own_service.h"
#include "app/service_choice.h"
#include "app/single_instance.h"
#include "base/error.h"
#include "base/panic.h"
#include "documents/pdf/pdf_reader.h"
#include "documents/pdf/protocol.h"
#include "net/endpoints.h"
#include "os/folders.h"
#include "os/standard_files.h"
#include "pages/page_files.h"
#include "shell/gtk_desktop.h"

namespace quorva {
namespace {

int run_program(const Launch& launch) {
  const auto instance = SingleInstance::claim(data_folder(), launch);
  if (!instance) return 0;  // The one that already runs comes forward.

  take_up_service_choice();
  const auto service = start_own_service();
  tell_pages_service(address_of(Endpoint::kService));

  GtkDesktop& desktop = *new GtkDesktop(data_folder() / "pages", find_page_file);
  App app(desktop, launch);
  instance->on_launch([&](const Launch& second) { app.launched_again(second); });
  quit_on_signals([&] { desktop.quit(0); });
  app.start();
  app.end(desktop.run(app.commands()));
}

// Pages of a PDF are drawn by the small program beside this one, which this process becomes.
int run_pdf_raster_helper(int argc, char** argv) {
  execv(pdf_program().c_str(), argv);
  if (argc < 5) {
    std::fputs(pdf_protocol::kRasterUsage, stderr);
    return 2;
  }
  const bool answered = std::puts("NOPDFIUM") >= 0 && std::fflush(stdout) == 0;
  return answered ? 0 : 1;
}

}  // namespace
}  // namespace quorva

int main(int argc, char** argv) {
  using namespace quorva;
  open_standard_files();
  if (argc > 1 && argv[1] == std::string_view("--pdf-raster")) return run_pdf_raster_helper(argc, argv);

  try {
    install_panic_log(home_folder());
    return run_program(Launch::from(argc, argv));
  } catch (const Error& error) {
    std::fprintf(stderr, "quorva: %s\n", error.what());
    tell_before_end(error.sentence());  // Whoever started it from a menu sees no standard error.
    return 1;
  }
}
