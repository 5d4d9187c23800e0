/*
 * Joins the size in a picture's header with the EXIF values of the block that the header gives,
 * and compares two photos by them.
 */
#include "documents/facts/image_facts.h"

#include "base/error.h"
#include "documents/facts/image_headers.h"
#include "files/read/content.h"

namespace quorva {

ImageFacts read_image_facts(const std::filesystem::path& file) {
  const FileDescriptor in = open_content(file);
  if (!in) return {};
  try {
    const ImageHeader header = read_image_header(in);
    const TiffFacts tiff = header.exif ? read_tiff(header.exif) : TiffFacts();
    if (header.width > 0 && header.height > 0)
      return {tiff.exif, header.width, header.height, tiff.is_turned};
    // The block's own size counts only when the file itself is a TIFF; within other formats it
    // needn't be that of the picture.
    if (header.is_tiff && tiff.width && tiff.height)
      return {tiff.exif, tiff.width, tiff.height, tiff.is_turned};
    return {tiff.exif, std::nullopt, std::nullopt, tiff.is_turned};
  } catch (const Error&) {
    return {};  // The disk failed.
  }
}

ExifSummary read_exif(const std::filesystem::path& file) {
  return read_image_facts(file).exif;
}

std::optional<bool> are_of_one_shot(const std::filesystem::path& photo, const std::filesystem::path& other) {
  const ExifSummary one = read_exif(photo), two = read_exif(other);
  if (!one.datetime_original || !two.datetime_original) return std::nullopt;
  // Two absent camera models count as equal, so the time alone may decide.
  return one.datetime_original == two.datetime_original && one.camera_model == two.camera_model;
}

}  // namespace quorva
