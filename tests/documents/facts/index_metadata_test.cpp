/*
 * Writes small files into a sandbox, reads their metadata and compares it with values worked out
 * by hand. Dates are seconds since 1970 in UTC, and a content date also carries the source it came
 * from. A date stored inside the file wins over one in its name. The last test checks that the
 * readers leave no trace in the access time.
 */
#include "documents/facts/index_metadata.h"

#include <gmock/gmock.h>

#include "documents/facts/file_metadata.h"
#include "documents/text/file_text.h"
#include "tests/documents/facts/photo.h"
#include "tests/documents/pdf/pdf_file.h"
#include "tests/documents/text/office_files.h"

namespace quorva {
namespace {

constexpr int64_t kFifthOfJanuary = 1'672'920'000;  // 2023, at noon.

TEST(IndexMetadata, APhotosOwnDateComesBeforeThatOfItsName) {
  const Sandbox sandbox;
  // The name ends in .dat, so the type has to come from the bytes.
  const IndexMetadata photo = read_index_metadata(sandbox.write("2023-01-05.dat", holiday_exif().jpeg()));
  EXPECT_EQ(photo.mime, "image/jpeg");
  EXPECT_EQ(photo.img_width, 37);
  EXPECT_EQ(photo.camera_make, "Canon");
  // 48 degrees, 51 minutes and 29.58 seconds: 48 + 51/60 + 29.58/3600 = 48.858217.
  EXPECT_NEAR(photo.gps_lat.value_or(0), 48.858216, 1e-6);
  for (const char* word : {"Paris", "París", "Frankreich", "2021-07-04", "picture"})
    EXPECT_THAT(photo.doc_title.value_or(""), testing::HasSubstr(word));
  // 18:30 on 4 July 2021, taken as UTC because the photo names no zone.
  EXPECT_EQ(photo.content_created->epoch, 1'625'423'400);
  EXPECT_EQ(photo.content_created->source, "exif");
  // Without an Exif block the name has to do, and below even for a file that doesn't exist.
  EXPECT_EQ(read_index_metadata(sandbox.write("2023-01-05.jpg", kPhoto)).content_created->source, "filename");
  EXPECT_EQ(read_index_metadata(sandbox / "gone 2023-01-05.jpg").content_created->epoch, kFifthOfJanuary);
}

TEST(IndexMetadata, AnOfficeFileTellsItsProperties) {
  const Sandbox sandbox;
  const ZipPart core{"docProps/core.xml",
                     "<dc:title> Smith &amp; Co </dc:title><dc:creator></dc:creator>"
                     "<dcterms:created type='a'>2023-01-05T13:00:00+01:00</dcterms:created>"};
  ZipPart app{"docProps/app.xml", "<Pages>4</Pages><Words>1200</Words>"};
  const IndexMetadata told = read_index_metadata(sandbox.write("a.docx", zip_of({core, app})), "two words");
  EXPECT_EQ(told.doc_title, "Smith &amp; Co");
  EXPECT_EQ(told.doc_author, std::nullopt);
  EXPECT_EQ(told.page_count, 4);
  EXPECT_EQ(told.word_count, 1200);
  EXPECT_EQ(told.content_created->epoch, kFifthOfJanuary);
  EXPECT_EQ(told.content_created->source, "ooxml");

  // With this megabyte of blanks the part no longer gives a word count, so the words of the passed
  // text are counted; U+3000 separates words too.
  app.back = std::string(1024 * 1024, ' ');
  EXPECT_EQ(read_index_metadata(sandbox.write("a.docx", zip_of({app})), " it's\u3000three words ").word_count,
            3);
}

TEST(IndexMetadata, FindsDatesInNames) {
  // 01-05 is read month first, and the time in the first name gives way to noon.
  for (const char* name : {"IMG_20230105_101112.jpg", "Scan 01-05-2023.pdf", "é 7 _2023.1.5 notes"}) {
    EXPECT_EQ(date_from_file_name(name), kFifthOfJanuary) << name;
  }
  for (const char* name : {"2023-02-30 notes.txt", "1969-01-05", "9999999999", "a"}) {
    EXPECT_EQ(date_from_file_name(name), std::nullopt) << name;
  }
}

// Rules ask when a person last opened a file.
TEST(IndexMetadata, NoReaderChangesTheAccessTime) {
  const Sandbox sandbox;
  for (const auto& file :
       {sandbox.write("a.jpg", holiday_exif().jpeg()), sandbox.write("a.docx", docx_of("a")),
        sandbox.write("a.pdf", pdf_of({""})), sandbox.write("a.mov", upright_movie(""))}) {
    // Linux often updates the access time only if it isn't later than the last write. A write time
    // in the future makes a careless read show.
    std::filesystem::last_write_time(file,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    const WallTime before = file_details(file)->accessed;
    extract_text(file, quorva::Run());
    read_index_metadata(file);
    read_file_info(file);
    EXPECT_EQ(file_details(file)->accessed, before) << file;
  }
}

}  // namespace
}  // namespace quorva
