// The facts of many files, and the text of real ones: those in the folder that QUORVA_SAMPLES names.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <malloc.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <set>
#include <stdexcept>
#include <string>

#include "base/text.h"
#include "bench/ratio.h"
#include "documents/facts/sortable_files.h"
#include "documents/ocr/ocr_file.h"
#include "documents/places/reverse_geocode.h"
#include "documents/text/file_text.h"
#include "documents/text/limits.h"
#include "os/child_process.h"
#include "tests/documents/text/office_files.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using Words = std::vector<std::string>;
using Clock = std::chrono::steady_clock;

// The folder as a page gets it, with 100,000 files of which none is a photo.
void list_many_files(benchmark::State& state) {
  const Sandbox folder;
  for (int i = 0; i < 100'000; ++i) {
    // Since 20 divides 500, the second number settles the first, and 500 folders get 200 files
    // each. File 523 goes to "3/23".
    folder.write(fmt::format("{}/{}/Invoice {} of May.pdf", i % 20, i % 500, i), "%PDF");
  }
  const std::string find =
      fmt::format("find '{}' -type f -printf '%s %T@ %p\\n' >/dev/null", folder.path().native());

  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    theirs += time_of([&] {
      if (std::system(find.c_str()) != 0) throw std::runtime_error("find fails");
    });
    ours += time_of([&] {
      const FileScanResult found = get_files_for_sorting(
          folder.path(), {.max_depth = 10, .mode = ScanMode::kAutomation}, FileOrder::kByName);
      if (found.files.size() != 100'000) throw std::runtime_error("files are missing");
      // Writing the JSON is part of the measured time. DoNotOptimize keeps the compiler from
      // dropping a text that nobody reads.
      benchmark::DoNotOptimize(json::to_json_string(found));
    });
  }
  tell_ratio(state, ours, "find, which prints their sizes and times", theirs, 2);
}
BENCHMARK(list_many_files)->Unit(benchmark::kMillisecond);

// None, and the benchmark is skipped, when no folder is named.
std::vector<fs::path> samples(benchmark::State& state, const char* kind) {
  if (const char* const folder = std::getenv("QUORVA_SAMPLES")) {
    // Takes all entries of the kind's subfolder, in whatever order the file system gives them. A
    // subfolder that does not exist throws.
    return {fs::directory_iterator(fs::path(folder) / kind), fs::directory_iterator()};
  }
  state.SetLabel("skipped: QUORVA_SAMPLES names no folder");
  // The library checks that a benchmark without an error has run its loop to the end, so the
  // rounds are used up here. Callers must return on an empty list, as the loop of a state cannot
  // run twice.
  for (auto _ : state) {
  }
  return {};
}

// "@" among the words stands for the file.
std::string output_of(Words words, const fs::path& file) {
  // Replaces a word that is "@" as a whole, not an "@" inside a longer word. The words are taken
  // by value, so the caller's list keeps its "@" for the next file.
  std::ranges::replace(words, "@", file.native());
  return run_child({words}, Run()).output;
}

// A file that yields no text counts as an empty one, so it lowers the share of words found and
// does not end the benchmark.
std::string our_text(const fs::path& file) {
  return extract_text(file, Run()).value_or("");
}

// Runs of four letters or more.
std::set<std::string> long_words(std::string text) {
  // Digits become spaces before the split, so "May2024total" is no single word.
  std::ranges::replace_if(
      text, [](char c) { return c >= '0' && c <= '9'; }, ' ');
  std::set<std::string> found;
  for (const std::string_view word : words(text)) {
    // The first three characters are the whole word if it has no more than three: "May" is dropped
    // and "Rent" is kept.
    if (first_characters(word, 3) != word) found.emplace(word);
  }
  return found;
}

// Sums the times over all files of the kind, so large files weigh more than small ones. The
// rival's time includes the start of its process for each file. A limit of 0.5 asks for half of
// the rival's time.
void read_text(benchmark::State& state, const char* kind, const Words& rival, double limit) {
  const std::vector<fs::path> files = samples(state, kind);
  if (files.empty()) return;
  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    for (const fs::path& file : files) {
      theirs += time_of([&] { output_of(rival, file); });
      ours += time_of([&] { our_text(file); });
    }
  }
  tell_ratio(state, ours, rival.front(), theirs, limit);
}

// catdoc ignores the charsets of an RTF's fonts, and makes "moøe" of the Czech "moře". So it is told that of
// the first font.
Words with_charset_of(const fs::path& file, Words rival) {
  if (file.extension() != ".rtf") return rival;
  static const std::map<std::string, std::string> kCodePages{
      {"161", "cp1253"}, {"162", "cp1254"}, {"186", "cp1257"}, {"204", "cp1251"}, {"238", "cp1250"}};
  std::ifstream in(file);
  // Splits the file at its backslashes, so that a piece begins with the name of a control word:
  // "\f0\fcharset238 Arial;" gives "f0" and "fcharset238 Arial;".
  for (std::string control; std::getline(in, control, '\\');) {
    if (!control.starts_with("fcharset")) continue;
    // Takes the three characters after the name: "238" leads to cp1250. For "fcharset0 Arial" they
    // are "0 A", which is not in the table, and the rival's words stay as they are.
    const auto page = kCodePages.find(control.substr(std::strlen("fcharset"), 3));
    // Goes in behind the program's name, which has to stay first: "catdoc -s cp1250 -d utf-8 -w
    // @".
    if (page != kCodePages.end()) rival.insert(rival.begin() + 1, {"-s", page->second});
    break;
  }
  return rival;
}

// Compares sets, file by file: a word that a file repeats counts once, but a word in three files
// counts three times. If the rival finds 200 words and ours has 198 of them, the share is 99 %.
// Words that only ours has change nothing.
void find_words(benchmark::State& state, const char* kind, const Words& rival, double least_share) {
  const std::vector<fs::path> files = samples(state, kind);
  if (files.empty()) return;
  double all = 0, found = 0;
  for (auto _ : state) {
    for (const fs::path& file : files) {
      const std::string text = our_text(file);
      // A text of this size or more is left out of both sums, so it neither raises nor lowers the
      // share.
      if (text.size() >= kEnoughText) continue;
      const std::set<std::string> ours = long_words(text);
      const std::set<std::string> theirs = long_words(output_of(with_charset_of(file, rival), file));
      all += static_cast<double>(theirs.size());
      for (const std::string& word : theirs) found += ours.contains(word);
    }
  }
  const std::string text = fmt::format("finds {:.1f} % of the words of {} (at least: {})", 100 * found / all,
                                       rival.front(), least_share);
  // A share below the least one is reported as an error, with the same text that would otherwise
  // be the label.
  100 * found / all >= least_share ? state.SetLabel(text) : state.SkipWithError(text.c_str());
}

// The "-" makes pdftotext write to its standard output, where output_of reads it. Without it the
// text would go to a file beside the sample.
const Words kPdftotext{"pdftotext", "@", "-"};
const Words kXls2csv{"xls2csv", "-d", "utf-8", "@"};
const Words kCatdoc{"catdoc", "-d", "utf-8", "-w", "@"};
BENCHMARK_CAPTURE(read_text, pdf, "pdf", kPdftotext, 1.4)->Iterations(5);
// unzip merely unpacks the markup and does not look for the text in it, so a limit of 1.0 means to
// unpack and parse in the time of unpacking alone.
BENCHMARK_CAPTURE(read_text, docx, "docx", {"unzip", "-p", "@", "word/document.xml"}, 1.0)->Iterations(5);
BENCHMARK_CAPTURE(read_text, pptx, "pptx", {"unzip", "-p", "@", "ppt/slides/slide*.xml"}, 1.0)->Iterations(5);
BENCHMARK_CAPTURE(read_text, xlsx, "xlsx",
                  {"unzip", "-p", "@", "xl/sharedStrings.xml", "xl/worksheets/*.xml"}, 1.2)
    ->Iterations(5);
BENCHMARK_CAPTURE(read_text, xls, "xls", kXls2csv, 0.5)->Iterations(5);
BENCHMARK_CAPTURE(read_text, doc, "doc", kCatdoc, 0.5)->Iterations(5);
BENCHMARK_CAPTURE(read_text, rtf, "rtf", kCatdoc, 0.5)->Iterations(5);
// One round is enough for a share: a second would add the same words to both sums.
BENCHMARK_CAPTURE(find_words, pdf, "pdf", kPdftotext, 99)->Iterations(1);
BENCHMARK_CAPTURE(find_words, docx, "docx", {"docx2txt", "@", "-"}, 99)->Iterations(1);
BENCHMARK_CAPTURE(find_words, xlsx, "xlsx", {"xlsx2csv", "-a", "-p", "", "@"}, 99)->Iterations(1);
BENCHMARK_CAPTURE(find_words, xls, "xls", kXls2csv, 99)->Iterations(1);
BENCHMARK_CAPTURE(find_words, doc, "doc", kCatdoc, 99)->Iterations(1);
BENCHMARK_CAPTURE(find_words, rtf, "rtf", kCatdoc, 98)->Iterations(1);

// Before all else that asks for a place, since the tables are loaded once.
void load_place_tables(benchmark::State& state) {
  // uordblks counts the bytes in use on the heap, and hblkhd those of large blocks that malloc
  // maps on their own. Big tables may lie in either, so both are added.
  const auto allocated = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
  const size_t before = allocated();
  for (auto _ : state) reverse_geocode({48.1, 11.6});
  double memory = static_cast<double>(allocated() - before), town_list = 0;
  for (const EmbeddedFile& table : place_tables()) {
    // The embedded tables are part of the program and not of malloc's numbers, so their sizes are
    // added by hand.
    memory += static_cast<double>(table.end - table.begin);
    if (table.path == "/places.tsv") town_list = static_cast<double>(table.end - table.begin);
  }
  // With a town list of 10 MB, 25 MB of allocated and embedded data would give 2.5.
  tell_ratio(state, "takes", memory / town_list, "much memory as the town list's text", 3);
}
// A second round would find the tables loaded and measure a mere lookup.
BENCHMARK(load_place_tables)->Iterations(1)->Unit(benchmark::kMillisecond);

void list_photos(benchmark::State& state) {
  const std::vector<fs::path> photos = samples(state, "photos");
  if (photos.empty()) return;
  const Sandbox folder;
  for (size_t i = 0; i < 1000; ++i) {
    // Takes the samples in turn until there are 1000 copies. With three photos, copy 4 is of the
    // second one, and the number in front keeps the names apart.
    const fs::path& photo = photos[i % photos.size()];
    fs::copy_file(photo, folder / fmt::format("{} {}", i, photo.filename().native()));
  }
  // Loads the place tables now, so that their loading does not count as time for the photos.
  reverse_geocode({48.1, 11.6});
  // Here "@" becomes the folder, so one exiftool reads all the photos and its start counts once,
  // not a thousand times.
  const Words exiftool{"exiftool",          "-fast2",       "-Make",         "-Model",
                       "-DateTimeOriginal", "-GPSLatitude", "-GPSLongitude", "@"};
  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    theirs += time_of([&] { output_of(exiftool, folder.path()); });
    ours += time_of([&] { get_files_for_sorting(folder.path(), {}, FileOrder::kByName); });
  }
  tell_ratio(state, ours, "exiftool", theirs, 0.05);
}
BENCHMARK(list_photos)->Iterations(1)->Unit(benchmark::kMillisecond);

void recognise_scan(benchmark::State& state) {
  const std::vector<fs::path> scans = samples(state, "scans");
  if (scans.empty()) return;
  // The first sample only shows the way to the folder. The scan that is read is the same one
  // whichever entry comes first.
  const fs::path scan = scans.front().parent_path() / "epson.pdf";
  const Sandbox folder;
  OcrTallies tallies;
  const OcrJob job{{.assets = pdf_program().parent_path() / "ocr-assets"}, tallies, {}, Run()};
  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    theirs += time_of([&] {
      // With -singlefile, pdftoppm writes the first page as "page.png", with no page number in the
      // name. The next command relies on that name.
      output_of({"pdftoppm", "-r", "220", "-gray", "-png", "-singlefile", "@", folder / "page"}, scan);
      // env sets the variable for tesseract alone and holds it to one thread, so the time to beat
      // is that of a single thread.
      output_of({"env", "OMP_THREAD_LIMIT=1", "tesseract", "@", "stdout"}, folder / "page.png");
    });
    ours += time_of([&] {
      if (!ocr_file(scan, {"en-US"}, job)) throw std::runtime_error("nothing is recognised");
    });
  }
  tell_ratio(state, ours, "pdftoppm and tesseract", theirs, 0.85);
}
BENCHMARK(recognise_scan)->Iterations(2)->Unit(benchmark::kMillisecond);

// Of a process of its own, which reads a document that unpacks to so much markup.
double peak_memory_for_docx(size_t megabytes) {
  const Sandbox folder;
  // The piece has 26 characters and comes 38,461 times, which makes 999,986 bytes, just under a
  // megabyte.
  const std::string megabyte = repeated("<w:r><w:rPr></w:rPr></w:r>", 1'000'000 / 26);
  const fs::path file =
      folder.write("a.docx", zip_of({{"word/document.xml", "<a>", megabyte, megabytes, "</a>"}}));
  malloc_trim(0);  // Or what making it took would count.
  const pid_t reader = fork();
  // _Exit skips the exit handlers and static destructors that the child has copied from this
  // process. The size as exit code puts the text to use.
  if (reader == 0) std::_Exit(static_cast<int>(our_text(file).size()));
  rusage usage{};
  // Gives the peak of this one child. The peak of the benchmark's own process would not do, since
  // it never falls again after a large document.
  wait4(reader, nullptr, 0, &usage);
  return static_cast<double>(usage.ru_maxrss);
}

void read_zip_bomb(benchmark::State& state) {
  double ratio = 0;
  // A hundred times the markup may take at most one and a half times the memory. Both peaks are in
  // the same unit, which cancels out.
  for (auto _ : state) ratio = peak_memory_for_docx(4000) / peak_memory_for_docx(40);
  tell_ratio(state, "takes for 4 GB", ratio, "much memory as for 40 MB", 1.5);
}
BENCHMARK(read_zip_bomb)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorva
