/*
 * Finds the archive's parts by name and follows the links between them. Names are compared by
 * key_of, both when the index is built and when a part is looked up.
 */
#include "documents/text/office_parts.h"

#include "base/text.h"

namespace quorva {
namespace {

// Some programs write names in another letter case than they link them, or with backslashes.
std::string key_of(std::string_view name) {
  return to_lower(replace_each(name, '\\', '/'));
}

}  // namespace

OfficeParts::OfficeParts(OfficeArchive& archive) : archive_(archive) {
  for (uint64_t i = 0; i < archive.zip().count(); ++i)
    by_name_.emplace(key_of(archive.zip().entry(i).name), i);
}

// True when the part exists, even if its parsing ended early.
bool OfficeParts::parse(std::string_view name, XmlListener&& listener) {
  const auto found = by_name_.find(key_of(name));
  if (found != by_name_.end()) archive_.parse(archive_.zip().entry(found->second), listener);
  return found != by_name_.end();
}

// The links of "word/document.xml" stand in "word/_rels/document.xml.rels". Without such a part
// the result is empty.
OfficeParts::Relationships OfficeParts::relationships_of(const std::filesystem::path& part) {
  constexpr size_t kLongestName = 1024;
  const std::filesystem::path folder = part.parent_path();
  Relationships found;
  parse((folder / "_rels" / part.filename()).native() + ".rels",
        ElementListener("Relationship", [&](const XmlAttributes& link) {
          // From "ppt/slides", "../media/a.png" becomes "ppt/media/a.png". A target with a leading
          // slash replaces the folder, and relative_path then drops the slash, as the archive's
          // names have none.
          const auto target = (folder / link["Target"].substr(0, kLongestName)).lexically_normal();
          found.emplace(link["Id"], Relationship{std::string(link["Type"]), target.relative_path()});
        }));
  return found;
}

}  // namespace quorva
