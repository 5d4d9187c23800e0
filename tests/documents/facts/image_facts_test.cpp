/*
 * Writes small pictures to a sandbox and checks what read_exif and read_image_facts tell of them.
 * Tests with camera data set tags in an Exif value and let it make the bytes of a format; the
 * other pictures are put together from single numbers. Several summaries are compared as JSON, so
 * a field that is missing, added or moved fails as well.
 */
#include "documents/facts/image_facts.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "tests/documents/facts/photo.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

// Fields without a value are written as null, not left out.
constexpr std::string_view kNothing =
    R"({"camera_make":null,"camera_model":null,"datetime_original":null,"gps_latitude":null,)"
    R"("gps_longitude":null,"pixel_width":null,"pixel_height":null})";

TEST(ImageFactsTest, ReadsWhatTheCameraWroteInEveryFormat) {
  const Sandbox sandbox;
  EXPECT_EQ(json::to_json_string(read_exif(sandbox.write("a.jpg", kPhoto))), kNothing);

  // The latitude is 40 + 30/60 + 36/3600 = 40.51, negative because of the S. The quotes around the
  // maker must go. There is no kPixelY, so the height in the summary falls back to kLength, 21,
  // while the width is 4000 from kPixelX.
  Exif exif{
      .image = {{Exif::kMake, "\"Canon\""}, {Exif::kModel, "EOS"}, {Exif::kWidth, 37}, {Exif::kLength, 21}},
      .photo = {{Exif::kTaken, "2019:06:21 08:15:00"}, {Exif::kPixelX, 4000}},
      .gps = {{Exif::kLatitude, Exif::Fractions{40, 1, 30, 1, 36, 1}},
              {Exif::kNorthOrSouth, "S"},
              {Exif::kLongitude, Exif::Fractions{7, 1, 0, 1, 0, 1}},
              {Exif::kEastOrWest, "E"}}};
  // `le` and `be` are passed as functions, so that the same tags are tried in both byte orders, in
  // five formats each.
  for (const auto byte_order : {le, be}) {
    exif.number = byte_order;
    for (const std::string& bytes : {exif.jpeg(), exif.tiff(), exif.png(), exif.webp(), exif.heif()}) {
      // The first bytes name the format when a check fails.
      SCOPED_TRACE(bytes.substr(0, 12));
      const ImageFacts facts = read_image_facts(sandbox.write("a.jpg", bytes));
      EXPECT_EQ(json::to_json_string(facts.exif),
                R"({"camera_make":"Canon","camera_model":"EOS","datetime_original":"2019-06-21 08:15:00",)"
                R"("gps_latitude":-40.51,"gps_longitude":7.0,"pixel_width":4000,"pixel_height":21})");
      // The size of the picture itself, not the 4000 that the camera noted.
      EXPECT_EQ(facts.width, 37);
      EXPECT_EQ(facts.height, 21);
    }
  }
}

TEST(ImageFactsTest, ReadsPlacesInSignedFractions) {
  const Sandbox sandbox;
  // The sign of the degrees holds for the whole: -(33 + 30/60 + 36/3600) = -33.51, and the S must
  // not turn it round again. The longitude has no letter and stays positive: 151 + 12/60 = 151.2.
  const Exif written{.gps = {{Exif::kLatitude, Exif::SignedFractions{-33, 1, 30, 1, 36, 1}},
                             {Exif::kNorthOrSouth, "S"},
                             {Exif::kLongitude, Exif::SignedFractions{151, 1, 12, 1, 0, 1}}}};
  const ExifSummary exif = read_exif(sandbox.write("a.jpg", written.jpeg()));
  EXPECT_EQ(exif.gps_latitude, -33.51);
  EXPECT_EQ(exif.gps_longitude, 151.2);
}

TEST(ImageFactsTest, ReadsTheSizeOfPicturesWithoutExif) {
  const Sandbox sandbox;
  const std::string webp = "RIFF" + zeros(4) + "WEBP";
  // A BMP with a height of -21 stores its rows from the top, and its height is still 21. The older
  // header of 12 bytes has sizes of 2 bytes instead of 4. VP8L packs width and height into 14 bits
  // each, less one: 36 and 20 stand for 37 and 21.
  for (const std::string& bytes :
       {"GIF89a" + le(37, 2) + le(21, 2), "BM" + zeros(12) + le(40, 4) + le(37, 4) + le(-21, 4),
        "BM" + zeros(12) + le(12, 4) + le(37, 2) + le(21, 2),
        webp + "VP8 " + le(10, 4) + zeros(6) + le(37, 2) + le(21, 2),
        webp + "VP8L" + le(5, 4) + "/" + le(36 | 20 << 14, 4)}) {
    const ImageFacts facts = read_image_facts(sandbox.write("a", bytes));
    EXPECT_EQ(facts.width, 37) << bytes;
    EXPECT_EQ(facts.height, 21) << bytes;
  }
}

TEST(ImageFactsTest, LeavesOutWhatTellsNothing) {
  const Sandbox sandbox;
  // A blank date, a latitude without seconds and a longitude of three times 0/0. The parentheses
  // in Fractions(6, 0) make six zeros, where braces would make the two numbers 6 and 0.
  Exif written{
      .image = {{Exif::kWidth, 4000}},
      .photo = {{Exif::kTaken, "    :  :     :  :  "}, {Exif::kPixelX, 0}},
      .gps = {{Exif::kLatitude, Exif::Fractions{40, 1, 26, 1}}, {Exif::kLongitude, Exif::Fractions(6, 0)}}};
  const ExifSummary exif = read_exif(sandbox.write("a.jpg", written.jpeg()));
  EXPECT_EQ(exif.datetime_original, "unknown");
  EXPECT_EQ(exif.gps_latitude, std::nullopt);
  EXPECT_EQ(exif.gps_longitude, std::nullopt);
  // A width of 0 counts as unknown and isn't replaced by the 4000 of kWidth.
  EXPECT_EQ(exif.pixel_width, std::nullopt);

  // A date in no known form is passed on as it stands.
  written.photo[Exif::kTaken] = "last summer";
  EXPECT_EQ(read_exif(sandbox.write("a.jpg", written.jpeg())).datetime_original, "last summer");
}

TEST(ImageFactsTest, ReadsLittleOfEntriesThatNameMuch) {
  const Sandbox sandbox;
  // The text begins at 12,010: 8 bytes of header, 2 for the count and 1000 entries of 12 bytes.
  // Each entry claims 4,294,967,295 characters there, so reading them as told would take far more
  // than the file has. 1024 are expected.
  const std::string entry = le(Exif::kMake, 2) + le(2, 2) + le(UINT32_MAX, 4) + le(12'010, 4);
  const std::string tiff =
      "II" + le(42, 2) + le(8, 4) + le(1000, 2) + repeated(entry, 1000) + std::string(1'000'000, 'x');
  EXPECT_EQ(read_exif(sandbox.write("a.tif", tiff)).camera_make, std::string(1024, 'x'));
}

TEST(ImageFactsTest, OpensOnlyPictures) {
  const Sandbox sandbox;
  ASSERT_EQ(mkfifo((sandbox / "pipe.jpg").c_str(), 0600), 0);  // Whoever opens it waits for ever.
  // Besides the pipe: a missing file, a folder, a text named like a photo and a photo cut after 8
  // bytes. None may throw; all give the empty summary.
  for (const auto& file : {sandbox / "pipe.jpg", sandbox / "none.jpg", sandbox.path(),
                           sandbox.write("b.jpg", "no"), sandbox.write("cut.jpg", kPhoto.substr(0, 8))}) {
    EXPECT_EQ(json::to_json_string(read_exif(file)), kNothing) << file;
  }
}

}  // namespace
}  // namespace quorva
