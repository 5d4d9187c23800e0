/*
 * Writes small files to a sandbox and checks what read_file_info tells of them: type, size,
 * preview, picture size and place. Some tests ask a second way too, by file_details and then
 * file_entries_for_sorting, and expect the same facts about camera and place from both. Files that
 * are grown, replaced or no regular files are made through the sandbox first and then read by
 * their path. The last test leaves the disk alone and sends the metadata through JSON and back.
 */
#include "documents/facts/file_metadata.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <string>

#include "base/error.h"
#include "tests/documents/facts/photo.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::literals;

// gtest makes a new object for each test, so each starts with a Sandbox of its own.
class FileMetadataTest : public testing::Test {
 protected:
  FileMetadata read(std::string_view name, std::string_view content) {
    return read_file_info(sandbox_.write(name, content));
  }

  Sandbox sandbox_;
};

TEST_F(FileMetadataTest, TheContentTellsMoreThanTheName) {
  const std::string preview = "My number is [REDACTED:SSN].";
  // The beginning of the content goes before the name: scan.txt is a PDF. Where it tells nothing,
  // the last ending decides, so the empty .tar.gz counts as gzip, while .bashrc has no ending at
  // all. In cut.txt the é takes bytes 10,240 and 10,241, so a preview of 10,240 bytes would end
  // inside it, and none is expected. The name with \xff has to come back byte for byte, though it
  // is no valid UTF-8.
  const struct {
    const char* name;
    std::string content;
    const char* extension;
    std::optional<std::string> mime_type;
    std::optional<std::string> preview;
  } rows[] = {
      {"notes.TXT", "My number is 123-45-6789.", ".TXT", "text/plain", preview},
      {"scan.txt", "%PDF-1.7 \xff", ".txt", "application/pdf", std::nullopt},
      {"empty.tar.gz", "", ".gz", "application/gzip", std::nullopt},
      {".bashrc", "a", "", std::nullopt, "a"},
      {"cut.txt", std::string(10'239, 'a') + "é", ".txt", "text/plain", std::nullopt},
      {"raw\xff.md", "a", ".md", "text/markdown", "a"},
  };
  for (const auto& row : rows) {
    const FileMetadata file = read(row.name, row.content);
    EXPECT_EQ(file.name, row.name);
    EXPECT_EQ(file.size, row.content.size());
    EXPECT_EQ(file.extension, row.extension) << row.name;
    EXPECT_EQ(file.mime_type, row.mime_type) << row.name;
    EXPECT_EQ(file.content_preview, row.preview) << row.name;
  }
}

// The limit is 50 * 1024 * 1024 = 52,428,800 bytes, which still has a preview; one byte more has
// none. Growing the file writes no data, so the test stays quick. The added part reads as zeros,
// but it begins just behind the 10,240 bytes that a preview shows.
TEST_F(FileMetadataTest, LargeFilesHaveNoPreview) {
  const std::filesystem::path file = sandbox_.write("a.txt", std::string(10'240, 'a'));
  std::filesystem::resize_file(file, 52'428'800);
  EXPECT_EQ(read_file_info(file).content_preview->size(), 10'240);
  std::filesystem::resize_file(file, 52'428'801);
  EXPECT_EQ(read_file_info(file).content_preview, std::nullopt);
}

TEST_F(FileMetadataTest, ARawPhotoHasNotTheSizeOfItsPreview) {
  // The suffix s keeps the zero bytes. As a plain literal the text would end at the first of them,
  // right after "II*".
  const std::string tiff =
      "II*\0\x08\0\0\0\x02\0"               // Two facts:
      "\0\x01\x04\0\x01\0\0\0\xa0\0\0\0"    // 160 wide,
      "\x01\x01\x04\0\x01\0\0\0\x78\0\0\0"  // 120 high.
      "\0\0\0\0"s;
  EXPECT_EQ(read("scan.tif", tiff).image_width, 160);
  // Two sizes in one file: the picture stored first has 160 by 120, the photo 6000 by 4000. For a
  // raw photo the larger one must win.
  const Exif exif{.image = {{Exif::kWidth, 160}, {Exif::kLength, 120}},
                  .photo = {{Exif::kPixelX, 6000}, {Exif::kPixelY, 4000}}};
  const std::filesystem::path raw = sandbox_.write("photo.dng", exif.tiff());
  EXPECT_EQ(read_file_info(raw).image_width, 6000);
  EXPECT_EQ(read_file_info(raw).image_height, 4000);
}

TEST_F(FileMetadataTest, PhotosAndVideosTellTheirPlace) {
  const auto photo = sandbox_.write("a.heic", holiday_exif().heif());
  const auto video = sandbox_.write("a.MOV", upright_movie("+48.8584+002.2945+010.000/"));
  for (const auto& path : {photo, video}) {
    // Both ways have to find the same place, from a photo and from a video.
    for (const FileMetadata& file :
         {read_file_info(path), file_entries_for_sorting(path, *file_details(path))}) {
      EXPECT_EQ(file.exif_location_city, "Paris") << path;
      EXPECT_EQ(file.exif_location_state, "Île-de-France");
      EXPECT_EQ(file.exif_location_country, "France");
    }
  }
  EXPECT_EQ(read_file_info(video).video_width, 1080);
  EXPECT_EQ(read_file_info(video).video_height, 1920);
  // The way for sorting leaves out the size of a video, although the full way finds it.
  EXPECT_EQ(file_entries_for_sorting(video, *file_details(video)).video_width, std::nullopt);
}

TEST_F(FileMetadataTest, APhotoNeedsBothCoordinates) {
  // The fractions are degrees, minutes and seconds: 40/1, 0/1 and 0/1 make 40. Without a longitude
  // even this sound latitude is left out.
  Exif exif{.image = {{Exif::kMake, "Canon"}},
            .gps = {{Exif::kLatitude, Exif::Fractions{40, 1, 0, 1, 0, 1}}}};
  const std::filesystem::path photo = sandbox_.write("Photo.JPG", exif.jpeg());
  for (const FileMetadata& file :
       {read_file_info(photo), file_entries_for_sorting(photo, *file_details(photo))}) {
    EXPECT_EQ(file.mime_type, "image/jpeg");
    EXPECT_EQ(file.camera_make, "Canon");
    EXPECT_EQ(file.exif_gps_latitude, std::nullopt);
  }
  // None of the tags set above gives a width, so this comes from the picture itself.
  EXPECT_EQ(read_file_info(photo).image_width, 37);

  // No tag names a hemisphere, so both numbers count as positive.
  exif.gps[Exif::kLongitude] = Exif::Fractions{8, 1, 0, 1, 0, 1};
  sandbox_.write("Photo.JPG", exif.jpeg());
  for (const FileMetadata& file :
       {read_file_info(photo), file_entries_for_sorting(photo, *file_details(photo))}) {
    EXPECT_EQ(file.exif_gps_latitude, 40);
    EXPECT_EQ(file.exif_gps_longitude, 8);
  }
}

TEST_F(FileMetadataTest, OpensNothingThatIsNoFileOrLiesElsewhere) {
  // Opening a pipe to read waits until somebody writes, so a reader that opened it would hang the
  // test here. Its .txt ending doesn't give it a type either.
  ASSERT_EQ(mkfifo((sandbox_ / "pipe.txt").c_str(), 0600), 0);
  EXPECT_EQ(read_file_info(sandbox_ / "pipe.txt").mime_type, std::nullopt);

  // Growing an empty file gives it a size but no data on the disk, like a file whose content lies
  // elsewhere. The type then comes from the name.
  const std::filesystem::path in_cloud = sandbox_.write("cloud.txt", "");
  std::filesystem::resize_file(in_cloud, 1000);
  EXPECT_EQ(read_file_info(in_cloud).mime_type, "text/plain");
  EXPECT_EQ(read_file_info(in_cloud).content_preview, std::nullopt);

  try {
    read_file_info(sandbox_ / "none");
    FAIL();
  } catch (const Error& error) {
    EXPECT_EQ(error.what(), "File does not exist: " + (sandbox_ / "none").native());
  }
}

TEST_F(FileMetadataTest, PagesSendItBackAsTheyGotIt) {
  const std::string file =
      R"({"name":"a","extension":"","size":1,"path":"/a","createdAt":"0","modifiedAt":"0"})";
  // Comparing the text also fixes the order of the keys, and that facts nobody knows are left out
  // instead of written as null.
  EXPECT_EQ(json::to_json_string(json::from_json<FileMetadata>(file)), file);
}

}  // namespace
}  // namespace quorva
