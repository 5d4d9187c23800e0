#include "documents/text/office_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "base/number_text.h"
#include "documents/text/limits.h"
#include "documents/text/office_archive.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

constexpr std::string_view kSlidePrefix = "ppt/slides/slide";
constexpr std::string_view kSlideSuffix = ".xml";

// All character data counts, whatever element holds it.
class TextCollector final : public XmlListener {
 public:
  explicit TextCollector(std::string& text) : text_(text) {}

  void end(std::string_view name, bool is_empty_element) override {
    if (is_empty_element && (name == "w:br" || name == "w:tab")) text_ += ' ';
    if (name == "a:br") text_ += ' ';
    if (name == "w:noBreakHyphen") text_ += '-';  // Without it no number would be known by its form.
    if (!is_empty_element && (name == "w:p" || name == "a:p")) text_ += '\n';
  }
  void text(std::string_view piece) override { append_within_limit(text_, piece); }
  void cdata(std::string_view) override {}
  bool has_enough() const override { return text_.size() >= kEnoughText; }

 private:
  std::string& text_;
};

void xml_text_events(OfficeArchive& archive, const ZipArchive::Entry& part, std::string& text) {
  TextCollector collector(text);
  archive.parse(part, collector);
}

OfficeArchive open_zip_archive(const std::filesystem::path& file, const Run& run) {
  try {
    return OfficeArchive(open_regular_file(file), run);
  } catch (const ZipError& error) {
    throw Error(fmt::format("not a valid Office archive: {}", error.what()));
  }
}

uint32_t slide_order_key(std::string_view name) {
  while (name.starts_with(kSlidePrefix)) name.remove_prefix(kSlidePrefix.size());
  while (name.ends_with(kSlideSuffix)) name.remove_suffix(kSlideSuffix.size());
  return parse_number<uint32_t>(name).value_or(UINT32_MAX);
}

std::vector<ZipArchive::Entry> slides_in_order(const ZipArchive& zip) {
  std::vector<ZipArchive::Entry> slides;
  for (uint64_t i = 0; i < zip.count(); ++i) {
    try {
      ZipArchive::Entry entry = zip.entry(i);
      if (entry.name.starts_with(kSlidePrefix) && entry.name.ends_with(kSlideSuffix)) slides.push_back(entry);
    } catch (const ZipError&) {
      // The other slides are still worth reading.
    }
  }
  std::ranges::stable_sort(slides, {},
                           [](const ZipArchive::Entry& slide) { return slide_order_key(slide.name); });
  return slides;
}

}  // namespace

std::optional<std::string> docx_text(const std::filesystem::path& file, const Run& run) {
  OfficeArchive archive = open_zip_archive(file, run);
  std::string text;
  if (const auto part = archive.zip().find("word/document.xml")) xml_text_events(archive, *part, text);
  return trimmed_text(text);
}

std::optional<std::string> pptx_text(const std::filesystem::path& file, const Run& run) {
  OfficeArchive archive = open_zip_archive(file, run);
  std::string text;
  for (const ZipArchive::Entry& slide : slides_in_order(archive.zip())) {
    const size_t before = text.size();
    if (before >= kEnoughText) break;
    try {
      xml_text_events(archive, slide, text);
      text += '\n';
    } catch (const ZipError&) {
      text.resize(before);  // What came out of damaged data may be nonsense.
    }
  }
  return trimmed_text(text);
}

}  // namespace quorva
