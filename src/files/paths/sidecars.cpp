#include "files/paths/sidecars.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

constexpr Sidecar kSidecars[] = {
    {"ass idx nfo smi srt ssa sub thm vtt", "video/"},
    {"aae dop pp3 xmp", "image/"},
    {"aux.xml jgw ovr pgw tfw wld", "image/", true},  // Where a map lies.
    {"cue lrc", "audio/"},
    {"cpg dbf prj qix qpj sbn sbx shp.xml shx", "", true},  // Of a map's layer.
    {"asc md5 md5sum minisig sfv sha1 sha256 sha256sum sha512 sha512sum sig sign", ""},
};

}  // namespace

const Sidecar* sidecar_of(const std::filesystem::path& file) {
  std::string extension = to_lower(name_extension(file.filename().native()));
  if (extension == "xml") extension = to_lower(name_extension(file.stem().native())) + ".xml";
  const auto found = std::ranges::find_if(kSidecars, [&](const Sidecar& kind) {
    return std::ranges::count(split(kind.extensions, ' '), extension) > 0;
  });
  return found == std::end(kSidecars) ? nullptr : found;
}

}  // namespace quorva
