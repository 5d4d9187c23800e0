#include "documents/facts/image_facts.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "tests/documents/facts/photo.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

constexpr std::string_view kNothing =
    R"({"camera_make":null,"camera_model":null,"datetime_original":null,"gps_latitude":null,)"
    R"("gps_longitude":null,"pixel_width":null,"pixel_height":null})";

TEST(ImageFactsTest, ReadsWhatTheCameraWrote) {
  const Sandbox sandbox;
  const auto photo = sandbox.write("a.jpg", kPhoto);
  EXPECT_EQ(json::to_json_string(read_exif(photo)), kNothing);

  write_exif(photo, {{"Exif.Image.Make", "\"Canon\""},
                     {"Exif.Image.Model", "EOS"},
                     {"Exif.Photo.DateTimeOriginal", "2019:06:21 08:15:00"},
                     {"Exif.GPSInfo.GPSLatitude", "40/1 30/1 36/1"},
                     {"Exif.GPSInfo.GPSLatitudeRef", "S"},
                     {"Exif.GPSInfo.GPSLongitude", "7/1 0/1 0/1"},
                     {"Exif.GPSInfo.GPSLongitudeRef", "E"},
                     {"Exif.Photo.PixelXDimension", "4000"},
                     {"Exif.Image.ImageLength", "3000"}});
  EXPECT_EQ(json::to_json_string(read_exif(photo)),
            R"({"camera_make":"Canon","camera_model":"EOS","datetime_original":"2019-06-21 08:15:00",)"
            R"("gps_latitude":-40.51,"gps_longitude":7.0,"pixel_width":4000,"pixel_height":3000})");
  EXPECT_EQ(read_image_facts(photo).width, 37);
  EXPECT_EQ(read_image_facts(photo).height, 21);
}

TEST(ImageFactsTest, LeavesOutWhatTellsNothing) {
  const Sandbox sandbox;
  const auto photo = sandbox.write("a.jpg", kPhoto);
  write_exif(photo, {{"Exif.Photo.DateTimeOriginal", "    :  :     :  :  "},
                     {"Exif.GPSInfo.GPSLatitude", "40/1 26/1"},
                     {"Exif.GPSInfo.GPSLongitude", "0/0 0/0 0/0"},
                     {"Exif.Photo.PixelXDimension", "0"},
                     {"Exif.Image.ImageWidth", "4000"}});
  const ExifSummary exif = read_exif(photo);
  EXPECT_EQ(exif.datetime_original, "unknown");
  EXPECT_EQ(exif.gps_latitude, std::nullopt);
  EXPECT_EQ(exif.gps_longitude, std::nullopt);
  EXPECT_EQ(exif.pixel_width, std::nullopt);

  write_exif(photo, {{"Exif.Photo.DateTimeOriginal", "last summer"}});
  EXPECT_EQ(read_exif(photo).datetime_original, "last summer");
}

TEST(ImageFactsTest, OpensOnlyPictures) {
  const Sandbox sandbox;
  ASSERT_EQ(mkfifo((sandbox / "pipe.jpg").c_str(), 0600), 0);  // Whoever opens it waits for ever.
  for (const auto& file : {sandbox / "pipe.jpg", sandbox / "none.jpg", sandbox.path(),
                           sandbox.write("b.jpg", "no"), sandbox.write("cut.jpg", kPhoto.substr(0, 8))}) {
    EXPECT_EQ(json::to_json_string(read_exif(file)), kNothing) << file;
  }
}

}  // namespace
}  // namespace quorva
