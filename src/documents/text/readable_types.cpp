/*
 * Tells the kind of a file by looking up the lowercase ending of its name in short tables of
 * words. The same normalised ending serves the text formats and the pictures, and a name may be in
 * both, as pdf is.
 */
#include "documents/text/readable_types.h"

#include <algorithm>
#include <iterator>

#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

constexpr struct {
  TextFormat format;
  // The spaces make a search match whole words: " c " is found in the code row, but not within "
  // cpp ".
  std::string_view endings;  // Each between spaces.
} kFormats[] = {
    {TextFormat::kPlain, " md txt csv xml htm html log ini cfg conf yml yaml toml json "},
    {TextFormat::kCode, " c h rs py js ts go sh cpp zsh env java bash swift "},
    {TextFormat::kPdf, " pdf "},
    {TextFormat::kSpreadsheet, " xls xlsx "},
    {TextFormat::kDocx, " docx "},
    {TextFormat::kPptx, " pptx "},
    {TextFormat::kOpenDocument, " odt ods odp "},
    {TextFormat::kRtf, " rtf "},
    {TextFormat::kDoc, " doc "},
};
constexpr std::string_view kPictures = " pdf png jpg jpe jpeg jfif tif tiff gif bmp webp ";

// As the tables have it.
std::string ending_of(std::string_view file) {
  // An extension with a space inside could match across two neighbours, as "txt csv" would, so it
  // counts as none. "(none)" is in no table.
  const std::string_view extension = name_extension(last_name(file).value_or(""));
  const bool is_one = !extension.empty() && extension.find(' ') == std::string_view::npos;
  return is_one ? " " + to_lower(extension) + " " : "(none)";
}

}  // namespace

TextFormat text_format_of(std::string_view file) {
  const std::string ending = ending_of(file);
  const auto* const known = std::ranges::find_if(
      kFormats, [&](const auto& row) { return row.endings.find(ending) != row.endings.npos; });
  return known == std::end(kFormats) ? TextFormat::kNone : known->format;
}

bool is_text_extractable(std::string_view file) {
  const TextFormat format = text_format_of(file);
  // Code has a format, so it can be read on request, but is refused here.
  return format != TextFormat::kNone && format != TextFormat::kCode;
}

bool is_ocr_candidate(std::string_view file) {
  return kPictures.find(ending_of(file)) != kPictures.npos;
}

}  // namespace quorva
