#include "documents/pdf/stamped_scan.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "base/binary.h"
#include "base/error.h"
#include "base/number_text.h"
#include "base/text.h"
#include "documents/pdf/protocol.h"
#include "files/paths/file_names.h"
#include "os/file_content.h"

namespace quorva {
namespace {

constexpr size_t kLongestStamp = 100;  // For each page, in bytes.
constexpr uint64_t kLeastPixels = 500'000;

// The number behind a name in a dictionary: "/Width 1240"
uint64_t number_of(std::string_view dictionary, std::string_view name) {
  const size_t place = dictionary.find(name);
  if (place == dictionary.npos) return 0;
  std::string_view number = trim(slice(dictionary, place + name.size(), 12));
  number = number.substr(0, number.find_first_not_of("0123456789"));
  return parse_number<uint32_t>(number).value_or(0);
}

// How many pictures of a page's size the file holds, up to as many as are recognised. Pictures are objects of
// their own, and what they say of themselves is never packed, so no parser is needed.
size_t count_page_pictures(std::string_view pdf) {
  constexpr std::string_view kPicture = "/Image";
  constexpr size_t kLongestDictionary = 4096;
  size_t count = 0;
  for (size_t place = pdf.find(kPicture); place != pdf.npos && count < pdf_protocol::kMostRasterPages;
       place = pdf.find(kPicture, place + kPicture.size())) {
    if (is_ascii_letter(static_cast<char>(byte_at(pdf, place + kPicture.size())))) continue;  // "/ImageMask"
    const size_t first = place - std::min(place, kLongestDictionary);
    std::string_view dictionary = pdf.substr(first, place - first);
    dictionary.remove_prefix(std::min(dictionary.rfind("obj"), dictionary.size()));
    const size_t begin = dictionary.data() - pdf.data();
    const std::string_view rest = slice(pdf, begin, place - begin + kLongestDictionary);
    const std::string_view whole = rest.substr(0, rest.find("stream"));
    count += number_of(whole, "/Width") * number_of(whole, "/Height") >= kLeastPixels ? 1 : 0;
  }
  return count;
}

}  // namespace

bool is_stamped_scan(const std::filesystem::path& file, std::string_view text) {
  const bool is_pdf = equal_but_ascii_case(name_extension(file.filename().native()), "pdf");
  if (!is_pdf || text.size() > pdf_protocol::kMostRasterPages * kLongestStamp) return false;
  try {
    return text.size() <= count_page_pictures(read_beginning(file)) * kLongestStamp;
  } catch (const Error&) {
    return false;  // It is gone, and the text is all there is.
  }
}

}  // namespace quorva
