/*
 * Extracts text from zipped office documents by streaming their XML parts through listeners that
 * append to a string the caller owns. The three public functions open the archive the same way,
 * then differ in which parts they read and in what order. Listeners also note facts met on the
 * way, such as header references or the kind of document, and these decide what is parsed next.
 * Damage in a header, a footer or a single slide is caught here and the rest is kept, while damage
 * in a letter's body or in content.xml goes up to the caller.
 */
#include "documents/text/office_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "base/number_text.h"
#include "documents/text/compound_file.h"
#include "documents/text/damage.h"
#include "documents/text/limits.h"
#include "documents/text/office_parts.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// Also the part whose relationships resolve the ids of headers and footers.
constexpr const char* kLetter = "word/document.xml";
constexpr std::string_view kSlidePrefix = "ppt/slides/slide";
constexpr std::string_view kSlideSuffix = ".xml";

// All character data counts, whatever element holds it.
class TextCollector : public XmlListener {
 public:
  // Keeps a reference, so the string must outlive the collector. What it already holds counts
  // towards the cap.
  explicit TextCollector(std::string& text) : text_(text) {}

  // Breaks and tabs become spaces, or the words on both sides would run together: "a", a w:tab and
  // "b" give "a b". An empty paragraph element adds no line.
  void end(std::string_view name, bool is_empty_element) override {
    if (is_empty_element && (name == "w:br" || name == "w:tab")) text_ += ' ';
    if (name == "a:br") text_ += ' ';
    if (name == "w:noBreakHyphen") text_ += '-';  // Without it no number would be known by its form.
    if (!is_empty_element && (name == "w:p" || name == "a:p")) text_ += '\n';
  }
  void text(std::string_view piece) override { append_within_limit(text_, piece); }
  void cdata(std::string_view) override {}
  // Lets the parser stop early in a huge part.
  bool has_enough() const override { return text_.size() >= kEnoughText; }

 private:
  std::string& text_;
};

// A letter's body, and which headers and footers its sections refer to.
class LetterCollector final : public TextCollector {
 public:
  using TextCollector::TextCollector;

  // Sets hold each id once, so a header that many sections share is read a single time. They are
  // ordered by id and not by section.
  void start(std::string_view name, const XmlAttributes& attributes) override {
    // Bounds how many further parts one letter can make us parse. It counts different ids, headers
    // and footers together.
    constexpr size_t kMostReferences = 100;
    const bool is_header = name == "w:headerReference";
    if ((is_header || name == "w:footerReference") && headers.size() + footers.size() < kMostReferences)
      (is_header ? headers : footers).emplace(attributes["id"]);
  }

  std::set<std::string> headers;
  std::set<std::string> footers;
};

// What computes a page's number is no text of its header.
class HeaderCollector final : public TextCollector {
 public:
  using TextCollector::TextCollector;

  // The flag stays up through elements nested in the instruction, until its own end.
  void start(std::string_view name, const XmlAttributes&) override { is_in_field_ |= name == "w:instrText"; }
  void end(std::string_view name, bool is_empty_element) override {
    // Lowered before the common handling, which still runs, so paragraphs of a header end their
    // lines as in the body.
    if (name == "w:instrText") is_in_field_ = false;
    TextCollector::end(name, is_empty_element);
  }
  // Without this check a header with a page number would show the field's code, such as PAGE,
  // among its words.
  void text(std::string_view piece) override {
    if (!is_in_field_) TextCollector::text(piece);
  }

 private:
  bool is_in_field_ = false;
};

// The sender stands there. What is damaged is left out.
void add_headers(OfficeArchive& archive, const std::set<std::string>& references, std::string& text) {
  if (references.empty()) return;
  try {
    OfficeParts parts(archive);
    // Ids mean something only within the part that uses them, so they are looked up in the
    // letter's own relationships.
    const OfficeParts::Relationships links = parts.relationships_of(kLetter);
    for (const std::string& id : references) {
      // An id that leads nowhere is passed over.
      if (const auto link = links.find(id); link != links.end())
        parts.parse(link->second.part, HeaderCollector(text));
    }
  } catch (const ZipError&) {
    // The letter itself is still worth reading.
  }
}

void xml_text_events(OfficeArchive& archive, const ZipArchive::Entry& part, std::string& text) {
  // The collector measures the shared string, so the cap holds for all slides together and not for
  // each.
  TextCollector collector(text);
  archive.parse(part, collector);
}

// What an OpenDocument part says within one element. Only paragraphs hold text there. In a workbook each row
// is a line, as in SheetText.
class OpenDocumentCollector final : public XmlListener {
 public:
  // Both arguments must outlive the collector, which copies neither. The names passed here are
  // literals.
  OpenDocumentCollector(std::string_view within, std::string& text) : within_(within), text_(text) {}

  // The depths rise here and fall again in end(). Once one is above 0, each nested element adds to
  // it, so it is back at 0 exactly when the outermost element closes. A paragraph in an annotation
  // brings `beside_` to 2, and its text is dropped until both have ended.
  void start(std::string_view name, const XmlAttributes& attributes) override {
    constexpr std::string_view kBesideTheText[] = {"text:tracked-changes",
                                                   "table:tracked-changes",
                                                   "office:annotation",
                                                   "office:binary-data",
                                                   "text:note",
                                                   "presentation:notes"};
    // Compares the beginning of the name, so that style:header also takes in style:header-left.
    depth_ += depth_ > 0 || name.starts_with(within_);
    beside_ += beside_ > 0 || std::ranges::count(kBesideTheText, name) > 0;
    paragraphs_ += is_paragraph(name);
    is_letter |= name == "office:text";
    is_workbook_ |= name == "office:spreadsheet";
    // A table's name is worth a line only in a workbook, where it is the sheet's. Tables in a
    // letter add none.
    if (is_workbook_ && name == "table:table") append_within_limit(text_, attributes["name"]), text_ += '\n';
  }

  // The counters fall last, since is_text() must still see the closing paragraph as open.
  // Otherwise no paragraph would end its line.
  void end(std::string_view name, bool) override {
    if (is_text()) {
      if (name == "text:s" || name == "text:tab" || name == "text:line-break") text_ += ' ';
      if (is_paragraph(name)) text_ += is_workbook_ ? '\t' : '\n';
    }
    // Each cell's paragraph left a tab behind it, and the last one becomes the line break:
    // "a\tb\t" turns into "a\tb\n". A row without text ends in no tab and leaves no empty line.
    if (name == "table:table-row" && text_.ends_with('\t')) text_.back() = '\n';
    paragraphs_ -= is_paragraph(name);
    beside_ -= beside_ > 0;
    depth_ -= depth_ > 0;
  }

  void text(std::string_view piece) override {
    if (is_text()) append_within_limit(text_, piece);
  }
  bool has_enough() const override { return text_.size() >= kEnoughText; }

  // Valid once content.xml has been parsed.
  bool is_letter = false;

 private:
  static bool is_paragraph(std::string_view name) { return name == "text:p" || name == "text:h"; }
  bool is_text() const { return depth_ > 0 && beside_ == 0 && paragraphs_ > 0; }

  const std::string_view within_;
  std::string& text_;
  bool is_workbook_ = false;
  int depth_ = 0;   // Below `within`.
  int beside_ = 0;  // Below something that is no text of the document.
  // A count and no flag, because a text box can put paragraphs inside a paragraph.
  int paragraphs_ = 0;
};

OfficeArchive open_zip_archive(const std::filesystem::path& file, const Run& run) {
  FileDescriptor in = open_regular_file(file);
  // Must come before the archive is opened: Office wraps an encrypted document in a compound file,
  // which would otherwise be reported as a damaged zip. The descriptor is also moved away below.
  if (is_locked_office_file(in)) throw Error(kNeedsPassword);
  try {
    return OfficeArchive(std::move(in), run);
  } catch (const ZipError& error) {
    throw damaged_document(fmt::format("not a valid Office archive: {}", error.what()));
  }
}

// Sorts by number, since by name slide10 would stand before slide2: "ppt/slides/slide10.xml" gives
// 10. A name without a sound number goes to the end.
uint32_t slide_order_key(std::string_view name) {
  while (name.starts_with(kSlidePrefix)) name.remove_prefix(kSlidePrefix.size());
  while (name.ends_with(kSlideSuffix)) name.remove_suffix(kSlideSuffix.size());
  return parse_number<uint32_t>(name).value_or(UINT32_MAX);
}

// Takes the order from the file names and does not ask the presentation itself. Entries that can't
// be read are skipped one by one.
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
  // Stable, so slides with equal keys stay in the archive's order.
  std::ranges::stable_sort(slides, {},
                           [](const ZipArchive::Entry& slide) { return slide_order_key(slide.name); });
  return slides;
}

}  // namespace

std::optional<std::string> docx_text(const std::filesystem::path& file, const Run& run) {
  OfficeArchive archive = open_zip_archive(file, run);
  const auto part = archive.zip().find(kLetter);
  // An archive without this part is no letter, which is no error here.
  if (!part) return std::nullopt;
  // Collected apart from the result, because headers stand in front of the body but are known only
  // after it has been parsed.
  std::string body;
  LetterCollector letter(body);
  archive.parse(*part, letter);
  std::string text;
  add_headers(archive, letter.headers, text);
  append_within_limit(text, body);
  add_headers(archive, letter.footers, text);
  return trimmed_text(text);
}

std::optional<std::string> pptx_text(const std::filesystem::path& file, const Run& run) {
  OfficeArchive archive = open_zip_archive(file, run);
  std::string text;
  for (const ZipArchive::Entry& slide : slides_in_order(archive.zip())) {
    // The mark to return to when this slide proves damaged. At the cap, no further slide is
    // opened.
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

std::optional<std::string> open_document_text(const std::filesystem::path& file, const Run& run) {
  OfficeArchive archive = open_zip_archive(file, run);
  // A part that is missing is passed over: without a manifest nothing counts as locked, and
  // without content.xml the text stays empty.
  const auto parse = [&](const char* name, XmlListener& listener) {
    if (const auto part = archive.zip().find(name)) archive.parse(*part, listener);
  };
  bool is_locked = false;
  // One encrypted part is enough. This has to be known first, because encrypted content would not
  // parse as XML.
  ElementListener manifest("encryption-data", [&](const XmlAttributes&) { is_locked = true; });
  parse("META-INF/manifest.xml", manifest);
  if (is_locked) throw Error(kNeedsPassword);

  std::string header, body, footer;
  OpenDocumentCollector content("office:body", body);
  parse("content.xml", content);
  if (content.is_letter) {  // Others only count pages there.
    try {
      // A collector watches a single element, so styles.xml is parsed once for headers and once
      // for footers. Each fills its own string, as the body belongs between them.
      for (const auto& [element, text] : {std::pair("style:header", &header), {"style:footer", &footer}}) {
        OpenDocumentCollector around(element, *text);
        parse("styles.xml", around);
      }
    } catch (const ZipError&) {
      // The letter itself is still worth reading.
    }
  }
  // The header's string grows into the whole text, in the order header, body, footer.
  append_within_limit(header, body);
  append_within_limit(header, footer);
  return trimmed_text(header);
}

}  // namespace quorva
