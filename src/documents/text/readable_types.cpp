#include "documents/text/readable_types.h"

#include <algorithm>
#include <initializer_list>

#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

bool has_extension(std::string_view file, std::initializer_list<std::string_view> extensions) {
  const std::string_view extension = name_extension(last_name(file).value_or(""));
  return std::ranges::any_of(extensions,
                             [&](std::string_view known) { return equal_but_ascii_case(extension, known); });
}

}  // namespace

bool is_text_extractable(std::string_view file) {
  return has_extension(file,
                       {"md",   "txt",  "csv", "xml", "htm", "html", "pdf", "doc",  "docx", "rtf", "xls",
                        "xlsx", "pptx", "log", "ini", "cfg", "conf", "yml", "yaml", "toml", "json"});
}

bool is_ocr_candidate(std::string_view file) {
  return has_extension(file,
                       {"pdf", "png", "jpg", "jpe", "jpeg", "jfif", "tif", "tiff", "gif", "bmp", "webp"});
}

}  // namespace quorva
