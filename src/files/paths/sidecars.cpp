/*
 * Tells which files merely accompany another, such as subtitles, edits or checksums, and to which
 * file they belong. The table of kinds is turned once into maps by extension, which sidecar_of()
 * and likelihood() look up. bond() takes endings off the sidecar's name and rates a file against
 * what is left, the lower the closer. name_beside() then gives the sidecar its name for when that
 * file is renamed.
 */
#include "files/paths/sidecars.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <unordered_map>

#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

constexpr size_t kMostEndings = 3;  // "Film.en.forced.srt"

constexpr std::string_view kVideos = "3gp avi flv m2ts m4v mkv mov mp4 mpeg mpg mts ogv ts vob webm wmv";
// Raw ones first: the JPEG that a camera puts beside them keeps its edits within.
constexpr std::string_view kImages =
    "3fr arw cr2 cr3 crw dng erf iiq kdc mrw nef nrw orf pef raf raw rw2 rwl sr2 srf srw x3f heic heif hif "
    "avif jxl psd tif tiff png jpg jpeg jpe jp2 webp gif bmp";

constexpr Sidecar kSidecars[] = {
    {"ass idx nfo smi srt ssa sub thm vtt", {kVideos}},
    {"aae dop pp3 xmp", {kImages, kVideos, "pdf ai eps indd svg"}, true},
    {"aux.xml jgw ovr pgw tfw wld", {kImages, "ecw img sid"}, true},  // Where a map lies.
    {"cue lrc", {"aac aif aiff alac ape flac m4a mp3 ogg opus wav wma wv"}},
    {"cpg dbf prj qix qpj sbn sbx shp.xml shx", {"shp"}, true},  // Of a map's layer.
    {"asc md5 md5sum minisig sfv sha1 sha256 sha256sum sha512 sha512sum sig sign", {}},
};

struct Kinds {
  std::unordered_map<std::string_view, const Sidecar*> sidecars;              // By extension.
  std::unordered_map<std::string_view, size_t> owners[std::size(kSidecars)];  // How likely, by extension.
};

const Kinds& kinds() {
  // Made at the first call and never destroyed, so it can still be used while the program ends.
  // The keys are views into the literals above.
  static const Kinds& all = *[] {
    auto* made = new Kinds;
    for (const Sidecar& kind : kSidecars) {
      for (const std::string_view extension : split(kind.extensions, ' '))
        made->sidecars.emplace(extension, &kind);
      auto& owners = made->owners[&kind - kSidecars];
      // The size before each insertion is the rank, so the order in the table decides: "3gp" gets
      // 0, "avi" 1. A repeated extension keeps its first rank.
      for (const std::string_view some : kind.owners)
        for (const std::string_view extension : split(some, ' ')) owners.emplace(extension, owners.size());
      // likelihood() takes an empty map for a kind that goes with any file, so no empty word may
      // stay in it.
      owners.erase("");
    }
    return made;
  }();
  return all;
}

// How likely a file of that kind has such a sidecar: nothing if it never does.
std::optional<size_t> likelihood(const Sidecar& kind, std::string_view file) {
  const auto& owners = kinds().owners[&kind - kSidecars];
  if (owners.empty()) return 0;
  const auto found = owners.find(to_lower(name_extension(file)));
  return found == owners.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

bool is_part(std::string_view name) {
  const Sidecar* kind = sidecar_of(name);
  return kind && kind->is_part;
}

bool may_have_parts(std::string_view name) {
  // A likelihood of 0 counts as well: what is tested is whether there is one.
  return std::ranges::any_of(kSidecars,
                             [&](const Sidecar& kind) { return kind.is_part && likelihood(kind, name); });
}

std::optional<size_t> order_in_shot(std::string_view name) {
  static const auto& images = *new std::vector<std::string_view>(split(kImages, ' '));
  const auto image = std::ranges::find(images, to_lower(name_extension(name)));
  return image == images.end() ? std::nullopt : std::optional(image - images.begin());
}

const Sidecar* sidecar_of(std::string_view name) {
  std::string extension = to_lower(name_extension(name));
  // A plain "xml" is no sidecar, only one with a known ending before it: "roads.shp.xml" is looked
  // up as "shp.xml".
  if (extension == "xml") extension = to_lower(name_extension(name_stem(name))) + ".xml";
  const auto found = kinds().sidecars.find(extension);
  return found == kinds().sidecars.end() ? nullptr : found->second;
}

std::vector<std::string_view> names_of_owner(std::string_view sidecar) {
  std::vector<std::string_view> names;
  // "Film.en.forced.srt" gives "Film.en.forced", "Film.en" and "Film", the longest first. bond()
  // relies on that order.
  while (names.size() < kMostEndings && !name_extension(sidecar).empty())
    names.push_back(sidecar = name_stem(sidecar));
  return names;
}

std::optional<size_t> bond(std::string_view sidecar, std::string_view file) {
  const Sidecar* kind = sidecar_of(sidecar);
  // A sidecar can't own another one.
  if (!kind || sidecar_of(file)) return std::nullopt;
  const std::vector<std::string_view> names = names_of_owner(sidecar);
  // The full name is the closest bond: "photo.jpg" for "photo.jpg.xmp".
  if (std::ranges::count(names, file) > 0) return 0;
  const auto stem = std::ranges::find(names, name_stem(file));
  if (stem == names.end()) return std::nullopt;
  // For "photo.xmp", "photo.cr2" gets 1 + 0 + 2 = 3 and "photo.jpg" 32, so the raw image is
  // closer. For "Film.en.srt", "Film.mp4" gets 1 + 1000 + 7 = 1008.
  const auto place = likelihood(*kind, file);
  // The longest beginning of its own name counts most.
  return place ? std::optional(1 + (stem - names.begin()) * 1000 + *place) : std::nullopt;
}

std::string name_beside(std::string_view sidecar, std::string_view file, std::string_view new_name) {
  if (sidecar.starts_with(fmt::format("{}.", file)))
    return fmt::format("{}{}", new_name, sidecar.substr(file.size()));
  // Needs a sidecar that begins with the file's stem, as bond() finds them. "Film.en.srt" beside
  // "Film.mp4" becomes "Movie.en.srt" for "Movie.mp4".
  return fmt::format("{}{}", name_stem(new_name), sidecar.substr(name_stem(file).size()));
}

}  // namespace quorva
