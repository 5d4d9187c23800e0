/*
 * Runs the recognition of pictures and PDFs, first with the real programs and then with shell
 * scripts in their place. For a PDF, a helper draws pages into a scratch folder on request,
 * Tesseract reads each picture from its input, and form feeds join the pages. The scripts print
 * what they were given or fail in a chosen way, so that a test can compare the answer, the
 * failure's key and the tallies.
 */
#include "documents/ocr/ocr_file.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "documents/facts/image_facts.h"
#include "documents/ocr/scratch_folder.h"
#include "os/child_process.h"
#include "tests/documents/facts/photo.h"
#include "tests/documents/pdf/pdf_file.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

class OcrFileTest : public testing::Test {
 protected:
  // Folds the three outcomes into one string: the text, "(none)", or the error's message.
  // failure_key_ keeps the key of the last error and isn't cleared by a success.
  std::string recognise(const fs::path& file, const std::vector<std::string>& languages = {"en-US"}) {
    try {
      return ocr_file(file, languages, {programs_, tallies_, {OcrLabel::kWatcher, "pdf"}, quorva::Run()})
          .value_or("(none)");
    } catch (const OcrError& error) {
      failure_key_ = error.key;
      return std::string("error: ") + error.what();
    }
  }

  // The assets folder becomes the script's own, so trained data is then looked for in the sandbox.
  void tesseract_that(const std::string& does) {
    programs_.assets = write_script(sandbox_, "tesseract", does).parent_path();
  }

  // It draws each page as a picture that holds its number, until `at_page_2`.
  void helper_that(const std::string& at_start, const std::string& at_page_2 = ":") {
    // The third argument is the scratch folder; its name and rights are noted for the tests. The
    // script answers each line "R page" with "OK page" once the picture is there, and ends at
    // another word or the end of input. "P1 " is three characters long, so `cut -c4-` gives back
    // the page number.
    programs_.raster = write_script(sandbox_,
                                    "helper", "echo $3 >scratch; stat -c %a $3 >rights\n" + at_start + R"(
        while read word page && [ $word = R ]; do
          if [ $page = 2 ]; then )" + at_page_2 + R"(; fi
          echo "P1 $page" >$3/page-$page.png; echo OK $page
        done)");
  }

  // Taking the summary also empties it, so each call tells just what failed since the last one.
  std::string counted_failure() {
    const auto events = tallies_.reading_outcome_summary(OcrLabel::kWatcher, {}, {});
    return events.empty() ? "" : events[0].facts.find("classes")->get<json::Value::Object>()->begin()->first;
  }

  Sandbox sandbox_;
  std::string failure_key_;
  OcrTallies tallies_;
  OcrPrograms programs_{.assets = pdf_program().parent_path() / "ocr-assets"};
};

TEST_F(OcrFileTest, TheRealProgramsReadGermanWithGermanChosen) {
  // The octal escapes are ö, ü and ß in the PDF's own encoding. The blank page in the middle
  // leaves no extra form feed.
  const auto scan =
      sandbox_.write("-scan.PDF", pdf_of({words_at(20, 40, "Sch\\366ne Gr\\374\\337e aus M\\374nchen"), "",
                                          words_at(20, 40, "Zweite Seite")},
                                         "/MediaBox[0 0 400 100]"));
  EXPECT_EQ(recognise(scan, {"de-DE"}), "Schöne Grüße aus München\fZweite Seite");
  EXPECT_EQ(recognise(sandbox_.write("broken.pdf", "%PDF-1.4")), "(none)");
  EXPECT_EQ(recognise(sandbox_ / "gone.pdf"), "error: pdf_unreadable_io: NotFound (os error 2)");
}

TEST_F(OcrFileTest, TheHelperDrawsThePagesThatItIsAskedFor) {
  const auto ask = [&](const std::string& pdf, const std::string& requests) {
    return run_child({{pdf_program(), "--pdf-raster", sandbox_.write("a.pdf", pdf), sandbox_.path(), "."},
                      requests},
                     quorva::Run())
        .output;
  };
  const auto size_of = [&](const char* name) {
    const ImageFacts facts = read_image_facts(sandbox_ / name);
    return std::pair(facts.width.value_or(0), facts.height.value_or(0));
  };
  // Of 30 pages 25 are offered, numbered from 0, so 25 is skipped. Blanks, a plus sign and a
  // carriage return do no harm, senseless lines get no answer, and after Q nothing is read.
  EXPECT_EQ(ask(pdf_of(std::vector<std::string>(30)), " R +7\r\nR -1\nR x\n3\nR 25\nQ\nR 0\n"),
            "PAGES 25\nOK 7\nSKIP 25\n");
  EXPECT_EQ(size_of("page-7.png"), std::pair(1819u, 2572u));
  EXPECT_EQ(ask(pdf_of({""}, "/MediaBox[0 0 612 792]/Rotate 90"), "R 0\n"), "PAGES 1\nOK 0\n");
  // 612 by 792 points at 220 pixels to 72 points are 1870 by 2420, swapped by the turn of 90.
  EXPECT_EQ(size_of("page-0.png"), std::pair(2420u, 1870u));
  // At that scale each side would have over 10,000 pixels, so the page is skipped.
  EXPECT_EQ(ask(pdf_of({""}, "/MediaBox[0 0 3300 3300]"), "R 0\n"), "PAGES 1\nSKIP 0\n");
  // One argument too few.
  EXPECT_EQ(run_child({{pdf_program(), "--pdf-raster", "a", "b"}}, quorva::Run()).code, 2);
}

TEST_F(OcrFileTest, TesseractGetsThePictureItsLanguagesAndItsLimits) {
  // Prints the arguments, the thread limit, the last part of the data folder, the memory limit in
  // KiB and the input.
  tesseract_that(R"sh(echo "$* $OMP_THREAD_LIMIT ${TESSDATA_PREFIX##*/} $(ulimit -v) $(cat)")sh");
  const auto picture = sandbox_.write("a.PNG", "P1 dots");
  // "fil" has no code and is left out. Two blanks surround the data folder, which isn't set;
  // 1048576 KiB are 1 GiB.
  EXPECT_EQ(recognise(picture, {"fil", "ja"}), "stdin stdout -l jpn tsv txt 1  1048576 P1 dots\n");
  EXPECT_THAT(recognise(picture, {"ko"}), testing::HasSubstr("-l kor --psm 4 tsv txt"));
  sandbox_.write("tessdata/deu.traineddata", "");
  sandbox_.write("tessdata/chi_tra.traineddata", "");
  // Once there is a tessdata folder, languages without a file in it are dropped, and "de-AT" adds
  // no second "deu". If none remains, English is used.
  EXPECT_EQ(recognise(picture, {"de", "ja", "zh-HK", "de-AT"}),
            "stdin stdout -l deu+chi_tra tsv txt 1 tessdata 1048576 P1 dots\n");
  EXPECT_THAT(recognise(picture, {"ja"}), testing::HasSubstr("-l eng tsv txt 1"));
}

TEST_F(OcrFileTest, TesseractTurnsWhatTheCameraHeldOnItsSide) {
  // Mode 1 has Tesseract find out how the page is turned. Orientation 2 is just mirrored, so it
  // gets no such mode.
  tesseract_that(R"sh(echo "$*")sh");
  for (const auto& [orientation, words] :
       std::map<int, std::string>{{1, "stdin stdout -l eng tsv txt\n"},
                                  {2, "stdin stdout -l eng tsv txt\n"},
                                  {6, "stdin stdout -l eng --psm 1 tsv txt\n"}}) {
    const Exif exif{.image = {{Exif::kOrientation, orientation}}};
    EXPECT_EQ(recognise(sandbox_.write("a.jpg", exif.jpeg())), words) << orientation;
  }
}

TEST_F(OcrFileTest, WhatMakesNoSenseIsReadOnceMoreInTheLanguagesOfItsScript) {
  // Sure English is kept without a second reading. Otherwise the script is asked for, and its
  // languages win only if they are surer: 95 beats 30, but 20 doesn't. Latin or no script at all
  // brings no new language.
  const struct {
    int english;  // How sure Tesseract is of the words that it reads so.
    const char* script;
    int korean;
    const char* expected;
  } cases[] = {
      {30, "Korean", 95, "kor+eng"}, {95, "Korean", 99, "eng"}, {30, "Korean", 20, "eng"},
      {30, "Latin", 95, "eng"},      {30, "", 95, "eng"},
  };
  for (const auto& [english, script, korean, expected] : cases) {
    // The fourth argument tells the calls apart: 0 for the question about the script, else the
    // languages. Each call checks its input, because the picture has to be passed anew every time.
    // The rows are Tesseract's table of words, with the sureness before the word.
    tesseract_that(fmt::format(R"sh([ "$(cat)" = "P1 dots" ] || exit 1
        if [ "$4" = 0 ]; then echo "Script: {}"; exit; fi
        if [ $4 = eng ]; then sure={}; else sure={}; fi
        for word in a b c d; do printf '5\t1\t1\t1\t1\t1\t0\t0\t9\t9\t%s\t%s\n' $sure $word; done
        echo "All of it was read in $4")sh",
                               script, english, korean));
    EXPECT_EQ(trim(recognise(sandbox_.write("a.png", "P1 dots"))),
              std::string("All of it was read in ") + expected)
        << english << script << korean;
  }
}

TEST_F(OcrFileTest, AFewWordsCountWhereTheyAreSure) {
  // Two words are little to go by: at 93 they are taken, at 40 the file counts as having no text.
  for (const auto& [sure, expected] : {std::pair(93, "for Ann"), {40, "(none)"}}) {
    tesseract_that(fmt::format(R"sh(for word in for Ann; do
          printf '5\t1\t1\t1\t1\t1\t0\t0\t9\t9\t%s\t%s\n' {} $word
        done
        echo for Ann)sh",
                               sure));
    EXPECT_EQ(trim(recognise(sandbox_.write("a.png", "P1 dots"))), expected);
  }
}

TEST_F(OcrFileTest, WhatIsNoPictureNeverReachesTesseract) {
  tesseract_that("echo read");
  // Tesseract takes input that is no picture for a list of file names and would open those. Each
  // of these has at most a part of a picture's signature, so it must be refused before the start.
  for (const char* bytes : {"/tmp/a.pWEBP\n/home/ann/passport.png", "GIF\n/a.png", "\x89PNG\n/a.png", ""}) {
    EXPECT_EQ(recognise(sandbox_.write("a.webp", bytes)), "error: tesseract_unsupported");
  }
  // 32,767 pixels are still allowed on a side, one more isn't. GIF stores the width first, low
  // byte first.
  EXPECT_EQ(recognise(sandbox_.write("a.gif", "GIF87a" + le(32'767, 2) + le(1, 2))), "read\n");
  EXPECT_EQ(recognise(sandbox_.write("a.gif", "GIF89a" + le(1, 2) + le(32'768, 2))),
            "error: tesseract_too_large");
  EXPECT_EQ(recognise(sandbox_ / "gone.png"), "error: file_missing");
  EXPECT_EQ(recognise(sandbox_.write("a.heic", kPhoto)), "(none)");
  // The four from the loop are counted under one key; the .heic file without text isn't a failure.
  EXPECT_EQ(
      tallies_.take_ocr_failure_tally(OcrLabel::kWatcher),
      (OcrTallies::Rejects{{"file_missing", 1}, {"tesseract_too_large", 1}, {"tesseract_unsupported", 4}}));
}

TEST_F(OcrFileTest, TellsHowTesseractFailed) {
  const auto picture = sandbox_.write("a.jpg", kPhoto);
  // The case without an error must come first, as failure_key_ would still hold an earlier key. A
  // process ended by a signal has no exit code, hence "None"; `yes` would write without end and is
  // stopped.
  const struct {
    const char* does;
    const char* answer;
    const char* key = "";
  } cases[] = {
      {"echo ' '", "(none)"},
      {"echo ' Bad ' >&2; exit 1", "error: tesseract exited Some(1): Bad", "tesseract_exit.exit1"},
      {"echo 'Error opening data file deu' >&2; exit 1",
       "error: tesseract exited Some(1): Error opening data file deu", "tesseract_lang_missing.exit1"},
      {"echo 'Image too large' >&2; kill -SEGV $$", "error: tesseract exited None: Image too large",
       "tesseract_too_large"},
      {"yes", "error: tesseract exited None", "tesseract_exit"},
  };
  for (const auto& [does, answer, key] : cases) {
    tesseract_that(does);
    EXPECT_EQ(recognise(picture), answer);
    EXPECT_EQ(failure_key_, key);
  }
  tesseract_that("sleep 100");
  // Shortened just now, so that the scripts above had the usual time.
  programs_.step_limit = 1s;
  EXPECT_EQ(recognise(picture), "error: tesseract page deadline exceeded (1s)");
  // Without the right to execute, the start itself fails, which has a key of its own.
  fs::permissions(sandbox_ / "tesseract", fs::perms::owner_read);
  EXPECT_EQ(recognise(picture), "error: tesseract not available: Permission denied (os error 13)");
  EXPECT_EQ(failure_key_, "tesseract_unavailable.os13");
}

TEST_F(OcrFileTest, AHelperThatFailsCostsOnlyThePagesNotYetRead) {
  // A skipped page is left out and the rest goes on. A wrong answer or a crash at page 2 ends the
  // reading, yet pages 0 and 1 are kept. If no page was read, a crash gives no text but is
  // counted, while a missing library or an unreadable file is an error.
  const struct {
    const char* at_start;
    const char* at_page_2;
    const char* answer;
    const char* failure = "";
  } cases[] = {
      {"echo PAGES 4", "echo SKIP 2; continue", "0\f1\f3"},
      {"echo PAGES 4", "echo OK 3", "0\f1", "raster_protocol:pdf"},
      {"echo PAGES 4", "kill -SEGV $$", "0\f1", "raster_crash_page.sig11:pdf"},
      {"exit 3", ":", "(none)", "raster_crash_open.exit3:pdf"},
      {"yes | tr -d '\n'", ":", "(none)", "raster_protocol:pdf"},
      {"echo BADPDF", ":", "(none)"},
      {"echo NOPDFIUM", ":", "error: pdfium library not available"},
      {"echo IOERR", ":", "error: pdf_unreadable_io: Other"},
  };
  tesseract_that("cut -c4-");
  for (const auto& [at_start, at_page_2, answer, failure] : cases) {
    helper_that(at_start, at_page_2);
    EXPECT_EQ(recognise("a.pdf"), answer) << at_start;
    EXPECT_EQ(counted_failure(), failure) << at_start;
    EXPECT_EQ(sandbox_.read("rights"), "700\n");
    // The pages may be private, so the folder is open to its owner alone and must be gone after
    // each outcome, a crash included.
    EXPECT_FALSE(fs::exists(trim(sandbox_.read("scratch"))));
  }
  programs_.raster = sandbox_ / "none";
  EXPECT_EQ(recognise("a.pdf"), "error: pdfium library not available");
}

TEST_F(OcrFileTest, AHelperThatHangsIsKilled) {
  tesseract_that("cut -c4-");
  // Long enough for the pages that work, short enough to wait for the one that hangs.
  programs_.step_limit = 5s;
  helper_that("echo PAGES 4", "sleep 100");
  EXPECT_EQ(recognise("a.pdf"), "0\f1");
  // It has told its pages but draws none, so no text can be saved and the timeout becomes an
  // error. Below, not even the number of pages arrives.
  helper_that("echo PAGES 4; sleep 100");
  EXPECT_EQ(recognise("a.pdf"), "error: pdf render deadline exceeded");
  EXPECT_EQ(failure_key_, "raster_page_timeout");
  programs_.step_limit = 1s;
  helper_that("sleep 100");
  EXPECT_EQ(recognise("a.pdf"), "error: raster_handshake_timeout");
}

TEST_F(OcrFileTest, TheFirstPagesAreEnough) {
  helper_that("echo PAGES 30");
  tesseract_that("echo x");
  // 25 pages of one letter and the 24 form feeds between them.
  EXPECT_EQ(recognise("a.pdf").size(), 25 + 24);
  tesseract_that("printf %05000d 0");
  // The first page alone gives 5000 characters, after which no further page is added.
  EXPECT_EQ(recognise("a.pdf").size(), 5000);
}

TEST(ScratchFolders, OnlyOldOnesAreRemovedAtTheStart) {
  const ScratchFolder left, in_use;
  const Sandbox other;
  for (const fs::path& old : {left.path(), other.path()}) {
    std::ofstream(old / "page-0.png") << "a letter";
    // Set after writing the picture, since a new file makes its folder young again. The sandbox is
    // as old, but it is no scratch folder and must stay.
    fs::last_write_time(old, fs::file_time_type::clock::now() - 16min);
  }
  remove_left_scratch_folders();
  EXPECT_FALSE(fs::exists(left.path()));
  EXPECT_TRUE(fs::exists(in_use.path()));
  EXPECT_TRUE(fs::exists(other.path()));
}

}  // namespace
}  // namespace quorva
