/*
 * Checks how the setting and the system's locale become a short list of language tags, how tags
 * map to Tesseract's codes, and when an installation counts as usable.
 */
#include "documents/ocr/languages.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "documents/ocr/installation.h"
#include "documents/pdf/pdf_reader.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(OcrLanguages, AreTheChosenOnesBesideTheSystems) {
  // Each row holds the setting, the system's locale and the expected list. Chosen tags come first,
  // then the system's, then en-US if no English is there yet; the list ends at four. So "de fr,
  // ja;pt" leaves no room for "it", while " " with en_GB gives en-GB alone. Repeats are dropped
  // whatever their case, and encodings are cut off.
  const std::array<const char*, 3> cases[] = {
      {"de fr, ja;pt", "it", "de,fr,ja,pt"},
      {"de,DE,de", "", "de,en-US"},
      {"ko-KR", "it_IT.UTF-8", "ko-KR,it-IT,en-US"},
      {"de,fr,es,it,nl", "", "de,fr,es,it"},
      {"zh_hant_tw es-419-x", "", "zh-Hant-TW,es-419,en-US"},
      {"AUTO", "de_DE.UTF-8@euro", "de-DE,en-US"},
      {" ", "en_GB", "en-GB"},
      {"x1 POSIX", "C.UTF-8", "en-US"},
  };
  for (const auto& [setting, system, fingerprint] : cases) {
    EXPECT_EQ(ocr_langs::fingerprint(resolve_ocr_languages(setting, system)), fingerprint) << setting;
  }
}

TEST(OcrLanguages, EachThatHasACodeIsInstalled) {
  EXPECT_EQ(tesseract_code_for("zh-Hant"), "chi_tra");
  EXPECT_EQ(tesseract_code_for("nb-NO"), "nor");
  EXPECT_EQ(tesseract_code_for("fil"), std::nullopt);
  const auto data = pdf_program().parent_path() / "ocr-assets/tessdata";
  for (const std::string_view tag :
       split("en pt es fr de it nl vi pl tr ja ko ar hi id sv da no fi cs ru zh-TW "
             "el iw th ro hu ca sk bg ms uk zh-CN",
             ' ')) {
    // A tag without a code gives the name ".traineddata", so it fails here as well.
    EXPECT_TRUE(exists(data / (std::string(tesseract_code_for(tag).value_or("")) + ".traineddata"))) << tag;
  }
}

TEST(OcrInstallation, NeedsTheProgramAndSomeLanguage) {
  const Sandbox assets;
  EXPECT_FALSE(tesseract_available(assets.path()));
  assets.write("tesseract", "");
  // An empty file will do, as the program isn't started. Without a tessdata folder no language is
  // asked for, but once there is one, it must hold trained data.
  EXPECT_TRUE(tesseract_available(assets.path()));
  assets.write("tessdata/readme.txt", "");
  EXPECT_FALSE(tesseract_available(assets.path()));
  assets.write("tessdata/eng.traineddata", "");
  EXPECT_TRUE(tesseract_available(assets.path()));
}

}  // namespace
}  // namespace quorva
