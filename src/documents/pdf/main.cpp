// quorva-pdf: reads the text of a PDF file or draws its pages. See protocol.h.
#include <png.h>
#include <poppler-document.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <iostream>
#include <memory>
#include <string>
#include <string_view>

#include "base/error.h"
#include "base/held_connections.h"
#include "base/number_text.h"
#include "documents/pdf/protocol.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// The helper's pictures are drawn at this density. PDF lengths are in points, 72 to the inch, so a
// page of 595 by 842 points becomes 1818 by 2573 pixels.
constexpr double kDotsPerInch = 220;
constexpr double kMostPixels = 100'000'000;  // poppler crashes when memory runs out.
constexpr unsigned kLongestLifeSeconds = 900;

class Pdf {
 public:
  // poppler takes no open file, and opening it anew would change its access time. So it gets the bytes,
  // unless they would take the memory that reading them needs. Throws Error when the disk fails.
  explicit Pdf(const FileDescriptor& file) {
    constexpr uint64_t kLargestInMemory = 128 * 1024 * 1024;
    // The limit also keeps the size within an int, which poppler takes for the length.
    if (const uint64_t size = size_of(file); size <= kLargestInMemory) {
      bytes_ = read_at(file, 0, size);
      document_.reset(poppler::document::load_from_raw_data(bytes_.data(), static_cast<int>(bytes_.size())));
    } else {
      // This path leads to the file that is already open, even if its name has gone to another one
      // since.
      document_.reset(poppler::document::load_from_file("/proc/self/fd/" + std::to_string(file.get())));
    }
  }

  bool is_refused() const { return !document_; }
  // is_refused has to be asked first: this and the methods below use the document, which a refused
  // PDF doesn't have.
  bool is_locked() const { return document_->is_locked(); }
  // A negative count becomes 0, or else the conversion to unsigned in answer_requests would make
  // it huge.
  int page_count() const { return std::max(document_->pages(), 0); }
  std::unique_ptr<poppler::page> page(int index) const {
    return std::unique_ptr<poppler::page>(document_->create_page(index));
  }

 private:
  // poppler doesn't copy the raw bytes. They are declared before the document, so they are
  // destroyed after it.
  std::string bytes_;
  std::unique_ptr<poppler::document> document_;
};

// Standard output to a pipe is buffered, so without the flush an answer would stay here while the
// other side waits for it.
bool write_out(std::string_view text) {
  return std::fwrite(text.data(), 1, text.size(), stdout) == text.size() && std::fflush(stdout) == 0;
}

// In reading order, and with ligatures as their letters: "oﬃce" would not be found as "office".
std::string text_of(const poppler::page& page) {
  constexpr std::u16string_view kLigatures[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
  constexpr char16_t kFirstLigature = 0xFB00;
  poppler::ustring plain;
  for (const char16_t unit : page.text({}, poppler::page::non_raw_non_physical_layout)) {
    // The position in the table is the distance from U+FB00: U+FB03 is number 3, "ffi". The last
    // two characters both stand for "st".
    if (unit >= kFirstLigature && unit < kFirstLigature + std::size(kLigatures)) {
      for (const char16_t letter : kLigatures[unit - kFirstLigature]) plain.push_back(letter);
    } else if (unit != pdf_protocol::kPageEnd) {
      // A page-end mark within the text is left out above, since write_text adds one after the
      // page and a second would look like another page.
      plain.push_back(unit == u'\f' ? u'\n' : unit);
    }
  }
  const poppler::byte_array utf8 = plain.to_utf8();
  return {utf8.begin(), utf8.end()};
}

int write_text() {
  const FileDescriptor file(STDIN_FILENO);
  const Pdf pdf(file);
  if (pdf.is_refused()) return pdf_protocol::kExitRefused;
  if (pdf.is_locked()) return pdf_protocol::kExitLocked;
  for (int i = 0; i < pdf.page_count(); ++i) {
    const auto page = pdf.page(i);
    if (page && !write_out(text_of(*page) + pdf_protocol::kPageEnd)) return 1;
  }
  return 0;
}

bool write_png(const poppler::image& image, const std::string& file) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  png.width = static_cast<png_uint_32>(image.width());
  png.height = static_cast<png_uint_32>(image.height());
  // One byte a pixel, which has to match the gray8 format that draw_page asks of the renderer.
  png.format = PNG_FORMAT_GRAY;
  png.flags = PNG_IMAGE_FLAG_FAST;  // It is read once, at once.
  return png_image_write_to_file(&png, file.c_str(), 0, image.const_data(), image.bytes_per_row(), nullptr);
}

bool draw_page(const Pdf& pdf, int index, const std::string& folder) {
  const auto page = pdf.page(index);
  if (!page) return false;
  double width = std::round(page->page_rect().width() / 72 * kDotsPerInch);
  double height = std::round(page->page_rect().height() / 72 * kDotsPerInch);
  const auto turn = page->orientation();
  // The page box is measured unturned, but the page is drawn turned. Without the swap a page on
  // its side would be cut off.
  if (turn == poppler::page::landscape || turn == poppler::page::seascape) std::swap(width, height);
  // Written as a negation so that a size that is not a number is refused too. It also bounds the
  // conversions to int below: 10000 by 10000 just passes.
  if (!(width >= 1 && height >= 1 && width * height <= kMostPixels)) return false;

  poppler::page_renderer renderer;
  renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
  renderer.set_image_format(poppler::image::format_gray8);
  const poppler::image image = renderer.render_page(page.get(), kDotsPerInch, kDotsPerInch, 0, 0,
                                                    static_cast<int>(width), static_cast<int>(height));
  return image.is_valid() && write_png(image, folder + "/page-" + std::to_string(index) + ".png");
}

// A line of blanks becomes empty: the first step removes it whole, and in the second npos + 1 is
// 0.
std::string_view without_spaces_around(std::string_view line) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t\r"), line.size()));
  return line.substr(0, line.find_last_not_of(" \t\r") + 1);
}

int answer_requests(const Pdf& pdf, const std::string& folder) {
  const auto pages =
      std::min<uint64_t>(static_cast<uint64_t>(pdf.page_count()), pdf_protocol::kMostRasterPages);
  // The count goes out before any request is read, and requests are then held against this same
  // number.
  if (!write_out("PAGES " + std::to_string(pages) + "\n")) return 1;
  // The end of input ends the loop just as "Q" does, so the helper doesn't outlive a caller that
  // closed the pipe.
  for (std::string line; std::getline(std::cin, line);) {
    const std::string_view request = without_spaces_around(line);
    if (request == "Q") break;
    const auto index = request.starts_with("R ") ? parse_number<uint64_t>(request.substr(2)) : std::nullopt;
    // A line that is no request gets no answer at all, while a page number out of range gets SKIP.
    if (!index) continue;
    // The range is checked first, so the conversion to int can't overflow. "R 3" is answered with
    // "OK 3" once page-3.png is written; numbers begin at 0.
    const bool is_drawn = *index < pages && draw_page(pdf, static_cast<int>(*index), folder);
    if (!write_out((is_drawn ? "OK " : "SKIP ") + std::to_string(*index) + "\n")) return 1;
  }
  return 0;
}

int run_pdf_raster_helper(const char* path, const std::string& folder) {
  // The refusal is in the answer, not in the exit code, which is 0 as long as the answer could be
  // written.
  const auto refuse = [](const std::string& answer) { return write_out(answer + "\n") ? 0 : 1; };
  const FileDescriptor file = try_open_regular_file(path);
  if (!file) return refuse("IOERR " + std::to_string(errno));
  try {
    const Pdf pdf(file);
    return pdf.is_refused() || pdf.is_locked() ? refuse("BADPDF") : answer_requests(pdf, folder);
  } catch (const Error&) {
    return refuse("IOERR " + std::to_string(errno));
  }
}

void prepare_process() {
  prctl(PR_SET_DUMPABLE, 0);  // No core file: it would hold somebody's document.
  poppler::set_debug_error_function([](const std::string&, void*) {}, nullptr);
  // With the signal ignored, writing to a closed pipe fails in write_out, and the program ends by
  // its own return.
  std::signal(SIGPIPE, SIG_IGN);
  // _exit may be called in a signal handler; exit may not, as it runs destructors and flushes
  // streams.
  std::signal(SIGALRM, [](int) { _exit(3); });  // The watchdog.
  alarm(kLongestLifeSeconds);
}

}  // namespace

void expect_no_connection() {}  // This program has no database, and links no room.

}  // namespace quorva

int main(int argc, char** argv) {
  using namespace quorva;
  prepare_process();
  const std::string_view mode = argc > 1 ? argv[1] : "";
  if (mode == "--pdf-raster" && argc >= 5) return run_pdf_raster_helper(argv[2], argv[3]);
  if (mode != "--pdf-text") {
    std::fputs(pdf_protocol::kRasterUsage, stderr);
    return 2;
  }
  try {
    return write_text();
  } catch (const Error&) {
    return pdf_protocol::kExitRefused;  // The disk failed, not the parser.
  }
}
