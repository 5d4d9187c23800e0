/*
 * Runs Tesseract as a child process on one open picture, and turns its output into text or its
 * failure into a coded error. The picture is checked by its first bytes and its size, then handed
 * over as standard input. When a first reading has enough words but low confidence, a second run
 * names the script and a third reads again in the languages of that script; the more confident
 * reading wins. These runs share one descriptor, which is rewound before each.
 */
#include "documents/ocr/tesseract.h"

#include <algorithm>
#include <cerrno>
#include <utility>

#include "base/binary.h"
#include "base/log.h"
#include "base/text.h"
#include "documents/facts/image_facts.h"
#include "documents/ocr/failure_codes.h"
#include "documents/ocr/languages.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/ocr/ocr_file.h"
#include "os/child_process.h"
#include "os/regular_file.h"

namespace quorva {
namespace fs = std::filesystem;
using namespace std::string_view_literals;
namespace {

constexpr uint32_t kLongestSide = 32'767;
constexpr size_t kMostOutput = 8 * 1024 * 1024;
constexpr double kDoubtful =
    75;  // Percent. What is read in the wrong letters has less, a clear scan over 90.
constexpr int kLeastDoubted = 4;  // Words. A photo may have one or two that are none.
constexpr double kSure = 85;      // Percent, for so few words as a child writes on a drawing.

// Whole signatures count: Tesseract takes what is no picture for a list of other files, and reads those.
bool is_readable_picture(std::string_view head) {
  // The sv suffix keeps the zero bytes: without it "MM\0*" would end after MM, and match far more
  // than TIFF.
  constexpr std::string_view kSignatures[] = {"\x89PNG\r\n\x1a\n", "GIF87a",  "GIF89a",  "\xff\xd8\xff", "BM",
                                              "II*\0"sv,           "MM\0*"sv, "II+\0"sv, "MM\0+"sv};
  // RIFF also begins other containers, such as WAV, so bytes 8 to 11 have to say WEBP.
  const bool is_webp = head.starts_with("RIFF") && slice(head, 8, 4) == "WEBP";
  // Two characters alone would match ordinary text, so white space has to follow: "P6\n" passes,
  // "P64" doesn't.
  const bool is_pnm = head.size() >= 3 && head[0] == 'P' && head[1] >= '1' && head[1] <= '7' &&
                      " \t\n\r"sv.find(head[2]) != std::string_view::npos;
  return is_webp || is_pnm ||
         std::ranges::any_of(kSignatures, [&](std::string_view first) { return head.starts_with(first); });
}

// A file that has vanished is a refusal by the job; other codes are read failures and keep their
// number.
OcrError tesseract_read_image(const fs::path& picture, int code, const OcrJob& job) {
  if (code != ENOENT) return {"tesseract_read_io", "read failed", code};
  log_debug("OCR skipped, file is gone: {}", picture.native());
  return job.refusal("file_missing");
}

struct Picture {
  FileDescriptor file;
  bool is_turned = false;
};

Picture open_picture(const fs::path& picture, const OcrJob& job) {
  FileDescriptor file = try_open_regular_file(picture);
  char head[64];
  // An empty file gives 0 here, not an error. Its head matches no signature, so it is refused as
  // unsupported.
  const ssize_t got = file ? pread(file.get(), head, sizeof head, 0) : -1;
  if (got < 0) throw tesseract_read_image(picture, errno, job);
  if (!is_readable_picture({head, static_cast<size_t>(got)})) {
    log_debug("OCR skipped, not a format tesseract reads: {}", picture.native());
    throw job.refusal("tesseract_unsupported");
  }
  const ImageFacts facts = read_image_facts(picture);
  // A side that is unknown compares as less than the limit and passes. 32767 passes too, 32768 is
  // refused.
  if (facts.width > kLongestSide || facts.height > kLongestSide) {
    log_debug("OCR skipped, {}x{} is past tesseract's limit: {}", *facts.width, *facts.height,
              picture.native());
    throw job.refusal("tesseract_too_large");
  }
  return {std::move(file), facts.is_turned};
}

ChildResult ask_tesseract(const Picture& picture, const std::vector<std::string>& how, const OcrJob& job) {
  std::error_code unknown;
  const fs::path ours = job.programs.assets / "tesseract";
  // Without a program of our own among the assets the bare name is used, which means one installed
  // on the system.
  const std::string program = fs::is_regular_file(ours, unknown) ? ours.native() : "tesseract";
  // The child shares the offset of this descriptor, and an earlier run has moved it. Without the
  // rewind a second run would start where the first stopped reading.
  lseek(picture.file.get(), 0, SEEK_SET);
  ChildCommand command{.words = {program, "stdin", "stdout"},
                       .time_limit = job.programs.step_limit,
                       .input_file = picture.file.get(),
                       .environment = {{"OMP_THREAD_LIMIT", "1"}},
                       .memory_limit = kReaderMemory,
                       .output_limit = kMostOutput};
  command.words.insert(command.words.end(), how.begin(), how.end());
  if (const auto data = tessdata_dir(job.programs.assets)) command.environment["TESSDATA_PREFIX"] = *data;
  // A program that can't be started gets a code of its own, apart from one that ran and failed,
  // which expect_success deals with.
  try {
    return run_child(command, job.run);
  } catch (const ChildStartError& error) {
    log_warn("tesseract not runnable ({}): {} — OCR unavailable on this device", program,
             os_error_text(error.code));
    throw OcrError("tesseract_unavailable", "tesseract not available", error.code);
  }
}

// It tells its reasons in words only.
const char* code_of_words(std::string_view said) {
  const struct {
    const char* code;
    std::vector<std::string_view> words;
  } kReasons[] = {
      {"tesseract_lang_missing", {"failed loading language", "opening data file"}},
      {"tesseract_too_large", {"image too large", "too big"}},
      {"tesseract_input_unreadable", {"cannot read input file"}},
      {"tesseract_unsupported",
       {"unknown format", "unsupported", "not supported", "file not found", "cannot be read"}},
      {"tesseract_bad_image", {"truncated", "premature end", "first 12 bytes", "jpeg", "pixread"}},
  };
  const std::string text = to_lower(said);
  // The first row that matches wins, so their order counts: "unsupported jpeg" gives
  // tesseract_unsupported, though "jpeg" stands in the row below.
  for (const auto& [code, words] : kReasons) {
    if (std::ranges::any_of(words, [&](auto each) { return text.find(each) != text.npos; })) return code;
  }
  return "tesseract_exit";
}

// Exit code 1 with "Image too large" gives the code "tesseract_too_large.exit1". A child that
// ended without an exit code gets no suffix.
OcrError exit_error(const ChildResult& result) {
  const std::string said = to_valid_utf8(first_characters(trim(result.errors), 2000));
  const std::string words = said.empty() ? "" : ": " + said;
  const char* const code = code_of_words(said);
  if (result.end != ChildResult::End::kExited) return {code, "tesseract exited None" + words};
  return {fmt::format("{}.exit{}", code, result.code),
          fmt::format("tesseract exited Some({}){}", result.code, words)};
}

// Being stopped and running out of time are told apart before the words are looked at, since a
// killed child may have said anything or nothing.
void expect_success(const ChildResult& result, const OcrJob& job) {
  if (result.ok()) return;
  if (result.end == ChildResult::End::kStopped) throw Stopped();
  if (result.end == ChildResult::End::kOutOfTime) {
    const auto seconds = job.programs.step_limit.count();
    log_warn("tesseract exceeded {}s; killing", seconds);
    throw OcrError("tesseract_timeout", fmt::format("tesseract page deadline exceeded ({}s)", seconds));
  }
  throw exit_error(result);
}

// Without words the confidence stays at 100, so a reading that met none is neither doubted nor
// dropped for being unsure.
struct Reading {
  std::string text;
  double confidence = 100;  // The mean of its words, in percent.
  int words = 0;
};

// Before the text it writes a table of all it has met, with 12 columns. The last two are confidence and word.
Reading read_in(const std::string& languages, const Picture& picture, const OcrJob& job) {
  std::vector<std::string> how{"-l", languages};
  // Tesseract doesn't heed EXIF, but can find out by itself. That takes nearly a second.
  // In Korean it takes most lines for pictures as soon as a scan lies a little askew, unless it expects one
  // column.
  if (picture.is_turned)
    how.insert(how.end(), {"--psm", "1"});
  else if (languages.find("kor") != languages.npos)
    how.insert(how.end(), {"--psm", "4"});
  // The order matters: the loop below expects the table first, and takes what follows it for the
  // text.
  how.insert(how.end(), {"tsv", "txt"});
  const ChildResult result = ask_tesseract(picture, how, job);
  expect_success(result, job);
  std::string_view rest = result.output;
  double sum = 0;
  int words = 0;
  while (true) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    const auto columns = split(line, '\t');
    // The first line without 12 columns ends the table, and the text begins with it.
    if (columns.size() != 12) break;
    // The heading has 12 columns but no number in the eleventh, and rows for blocks and lines have
    // no word, so neither counts. Two words with 80 and 60 give a mean of 70.
    if (const auto confidence = parse_number<double>(columns[10]); confidence && !trim(columns[11]).empty()) {
      sum += *confidence;
      ++words;
    }
    // The last line may lack its line break; then size + 1 would reach past the end.
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
  }
  return {std::string(rest), words > 0 ? sum / words : 100, words};
}

// The languages that are written in the letters of the picture; empty when it shows too few, or Latin ones.
std::string languages_of_script(const Picture& picture, const OcrJob& job) {
  constexpr std::pair<std::string_view, const char*> kScripts[] = {
      {"Korean", "ko"},     {"Hangul", "ko"}, {"Han", "zh-Hant zh-Hans"},
      {"Japanese", "ja"},   {"Arabic", "ar"}, {"Cyrillic", "ru uk"},
      {"Greek", "el"},      {"Hebrew", "he"}, {"Thai", "th"},
      {"Devanagari", "hi"},
  };
  const ChildResult result = ask_tesseract(picture, {"--psm", "0"}, job);
  // Only a stop is passed on. The output of a failed run is searched like any other, and without a
  // known script in it the first reading stands.
  if (result.end == ChildResult::End::kStopped) throw Stopped();
  for (const std::string_view line : split(result.output, '\n')) {
    for (const auto& [script, tags] : kScripts) {
      // The whole line is compared, as "Script: Han" is also the beginning of "Script: Hangul".
      if (line == fmt::format("Script: {}", script))
        return tesseract_languages(resolve_ocr_languages(tags, "en"), job.programs.assets);
    }
  }
  return "";
}

}  // namespace

std::string tesseract_languages(const std::vector<std::string>& tags, const fs::path& assets) {
  const auto data = tessdata_dir(assets);
  std::vector<std::string_view> codes;
  for (const std::string& tag : tags) {
    const auto code = tesseract_code_for(tag);
    // Two tags may lead to the same code, which is then named once, at its first place.
    if (!code || std::ranges::count(codes, *code) > 0) continue;
    std::error_code unknown;
    // Without a data folder there is nothing to check against, so the code is taken as it is.
    if (!data || fs::is_regular_file(*data / fmt::format("{}.traineddata", *code), unknown))
      codes.push_back(*code);
  }
  return codes.empty() ? "eng" : fmt::format("{}", fmt::join(codes, "+"));
}

std::optional<std::string> run_tesseract(const fs::path& file, const std::string& languages,
                                         const OcrJob& job) {
  const Picture picture = open_picture(file, job);
  Reading reading = read_in(languages, picture, job);
  // Four words with a mean of 74 are doubted; three words with 20 are not, nor are four with 75.
  if (reading.words >= kLeastDoubted && reading.confidence < kDoubtful) {
    const std::string others = languages_of_script(picture, job);
    // The same languages would give the same reading again, at the cost of another run.
    if (!others.empty() && others != languages) {
      Reading other = read_in(others, picture, job);
      // On a tie the first reading stays, which was made in the languages asked for.
      if (other.confidence > reading.confidence) reading = std::move(other);
    }
  }
  // A short text has to be sure: below kLeastText bytes it is dropped at 84 percent and kept at
  // 85. A longer one is kept whatever its confidence.
  if (trim(reading.text).size() < kLeastText && reading.confidence < kSure) return std::nullopt;
  return non_blank_text(to_valid_utf8(reading.text));
}

}  // namespace quorva
