/*
 * Reads the author, title, date and counts of an Office document from the two small XML parts in
 * its zip archive that hold them. Each part is unpacked into a string, and the tags are then
 * searched for in it one by one. A part or tag that is missing leaves its fields absent without
 * touching the others.
 */
#include "documents/facts/office_properties.h"

#include <fmt/format.h>

#include "base/clock.h"
#include "base/number_text.h"
#include "base/text.h"
#include "files/read/zip_archive.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// Bounds the memory that one entry can take, however far it unpacks.
constexpr size_t kLargestPart = 1024 * 1024;

// Empty when it is missing, damaged or too large.
std::string zip_entry_text(const ZipArchive& archive, const std::string& name) {
  std::string text;
  try {
    if (const auto entry = archive.find(name)) {
      // Returning false ends the reading. The text is over the limit by then, so the check at the
      // end drops it.
      archive.read_while(*entry,
                         [&](std::string_view piece) { return text.append(piece).size() <= kLargestPart; });
    }
  } catch (const ZipError&) {
    return "";
  }
  return text.size() <= kLargestPart && to_valid_utf8(text) == text ? text : "";
}

// A plain search, since the text shall stay as it is written.
std::optional<std::string> xml_tag_text(std::string_view xml, std::string_view name) {
  // The name is searched for without its ">", since attributes may follow it. If the tag is
  // missing, npos runs through all three searches and ends as nullopt.
  const size_t opened = xml.find('>', xml.find(fmt::format("<{}", name)));
  const size_t closed = xml.find(fmt::format("</{}>", name), opened);
  if (closed == std::string_view::npos) return std::nullopt;
  const std::string_view text = trim(xml.substr(opened + 1, closed - opened - 1));
  return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

OfficeProperties properties_of(const ZipArchive& archive) {
  const std::string core = zip_entry_text(archive, "docProps/core.xml");
  const std::string app = zip_entry_text(archive, "docProps/app.xml");
  OfficeProperties properties;
  properties.author = xml_tag_text(core, "dc:creator");
  properties.title = xml_tag_text(core, "dc:title");
  if (const auto created = parse_time(xml_tag_text(core, "dcterms:created").value_or(""))) {
    properties.created = std::chrono::floor<std::chrono::seconds>(*created).time_since_epoch().count();
  }
  properties.words = parse_number<int64_t>(xml_tag_text(app, "Words").value_or(""));
  properties.pages = parse_number<int64_t>(xml_tag_text(app, "Pages").value_or(""));
  return properties;
}

}  // namespace

OfficeProperties read_office_properties(const std::filesystem::path& file) {
  try {
    return properties_of(ZipArchive(open_regular_file(file)));
  } catch (const Error&) {
    return {};  // It can't be opened, or is no archive.
  }
}

}  // namespace quorva
