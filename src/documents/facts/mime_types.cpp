/*
 * Tells a MIME type from the extension of a name, without touching the disk. The extension is cut
 * off, put into lower case and looked up by binary search in a table that is fixed when the
 * program is built.
 */
#include "documents/facts/mime_types.h"

#include <algorithm>

#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

// Both views point to string literals, so a type that is handed out stays valid as long as the
// program runs.
struct NamedType {
  std::string_view extension;
  std::string_view mime_type;
};

// By their extensions.
constexpr NamedType kNamedTypes[] = {
    {"7z", "application/x-7z-compressed"},
    {"aac", "audio/aac"},
    {"app", "application/x-apple-application"},
    {"avi", "video/x-msvideo"},
    {"bash", "application/x-sh"},
    {"bmp", "image/bmp"},
    {"c", "text/x-c"},
    {"cc", "text/x-c++"},
    {"cpp", "text/x-c++"},
    {"css", "text/css"},
    {"csv", "text/csv"},
    {"cxx", "text/x-c++"},
    {"dmg", "application/x-apple-diskimage"},
    {"doc", "application/msword"},
    {"docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {"exe", "application/x-executable"},
    {"flac", "audio/flac"},
    {"gif", "image/gif"},
    {"gz", "application/gzip"},
    {"h", "text/x-c"},
    {"heic", "image/heic"},
    {"heif", "image/heic"},
    {"htm", "text/html"},
    {"html", "text/html"},
    {"java", "text/x-java"},
    {"jpeg", "image/jpeg"},
    {"jpg", "image/jpeg"},
    {"js", "application/javascript"},
    {"json", "application/json"},
    {"log", "text/plain"},
    {"m4a", "audio/aac"},
    {"m4v", "video/mp4"},
    {"md", "text/markdown"},
    {"mjs", "application/javascript"},
    {"mkv", "video/x-matroska"},
    {"mov", "video/quicktime"},
    {"mp3", "audio/mpeg"},
    {"mp4", "video/mp4"},
    {"msi", "application/x-executable"},
    {"pdf", "application/pdf"},
    {"png", "image/png"},
    {"ppt", "application/vnd.ms-powerpoint"},
    {"pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation"},
    {"py", "text/x-python"},
    {"rar", "application/x-rar-compressed"},
    {"rs", "text/x-rust"},
    {"rtf", "application/rtf"},
    {"sh", "application/x-sh"},
    {"sql", "application/sql"},
    {"svg", "image/svg+xml"},
    {"swift", "text/x-swift"},
    {"tar", "application/x-tar"},
    {"tgz", "application/gzip"},
    {"tif", "image/tiff"},
    {"tiff", "image/tiff"},
    {"toml", "application/toml"},
    {"ts", "application/typescript"},
    {"txt", "text/plain"},
    {"wav", "audio/wav"},
    {"webp", "image/webp"},
    {"xls", "application/vnd.ms-excel"},
    {"xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
    {"xml", "application/xml"},
    {"yaml", "application/x-yaml"},
    {"yml", "application/x-yaml"},
    {"zip", "application/zip"},
    {"zsh", "application/x-sh"},
};

}  // namespace

std::optional<std::string_view> mime_type_for_extension(std::string_view name) {
  const std::string extension = to_lower(name_extension(name));
  // The search relies on kNamedTypes being sorted by extension, byte by byte: digits before
  // letters, and "doc" before "docx". A new row in the wrong place may not be found, and can hide
  // others too. The table is in lower case, which is why the extension must be as well.
  const auto type = std::ranges::lower_bound(kNamedTypes, extension, {}, &NamedType::extension);
  // lower_bound() gives the first row that isn't less, not a match: "jpe" lands on "jpeg", and
  // "zzz" at the end, which must not be read.
  if (type == std::end(kNamedTypes) || type->extension != extension) return std::nullopt;
  return type->mime_type;
}

}  // namespace quorva
