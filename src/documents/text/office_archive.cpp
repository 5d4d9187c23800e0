/*
 * Unpacks a part of the archive and feeds it to expat piece by piece, while a listener gets the
 * events. Each part has a parser of its own, but the count of unpacked bytes runs on over all
 * parts of the archive. A parser that has ended ignores further pieces, and the caller isn't told
 * why it ended. Its memory is counted for each thread, so a parser must be freed on the thread
 * that made it.
 */
#include "documents/text/office_archive.h"

#include <expat.h>
#include <malloc.h>

#include <cstdlib>
#include <memory>
#include <new>
#include <utility>

namespace quorva {
namespace {

constexpr size_t kMiB = 1024 * 1024;
constexpr uint64_t kMostUnpacked = 256 * kMiB;
constexpr size_t kLongestTag = 8 * kMiB;
constexpr int kDeepestNesting = 1000;
constexpr size_t kMostParserMemory = 96 * kMiB;

// expat keeps every name that it has met, so millions of different ones would fill the memory. With these it
// runs out early, which is a parse error.
thread_local size_t parser_memory = 0;

void* parser_realloc(void* block, size_t size) {
  // What is held besides this block, whose usable size is 0 when it is null. With 94 MiB in use,
  // growing a block from 4 to 8 MiB would make 98, which is refused; the old block then stays
  // valid and counted.
  const size_t others = parser_memory - malloc_usable_size(block);
  void* const resized = others + size <= kMostParserMemory ? std::realloc(block, size) : nullptr;
  if (resized) parser_memory = others + malloc_usable_size(resized);
  return resized;
}

void parser_free(void* block) {
  parser_memory -= malloc_usable_size(block);
  std::free(block);
}

constexpr XML_Memory_Handling_Suite kBoundedMemory{[](size_t size) { return parser_realloc(nullptr, size); },
                                                   parser_realloc, parser_free};

// Passes expat's events to the listener until one of the limits or the listener ends it. expat
// keeps a pointer to this object, so it must not move; the const parser_ sees to that.
class PartParser {
 public:
  explicit PartParser(XmlListener& listener) : listener_(listener) {
    if (!parser_) throw std::bad_alloc();
    XML_SetUserData(parser_.get(), this);
    XML_SetElementHandler(parser_.get(), on_start, on_end);
    XML_SetCharacterDataHandler(parser_.get(), on_text);
    XML_SetCdataSectionHandler(
        parser_.get(), [](void* self) { of(self).is_in_cdata_ = true; },
        [](void* self) { of(self).is_in_cdata_ = false; });
    // Ending here keeps entities from being declared, and so from being expanded.
    XML_SetStartDoctypeDeclHandler(
        parser_.get(), [](void* self, const char*, const char*, const char*, int) { of(self).end(); });
  }

  void feed(std::string_view piece, bool is_last = false) {
    if (has_ended_) return;
    // Events set this back to 0 during the parsing below, so it grows only over pieces without
    // any. With pieces of 64 KiB, the 129th in a row ends the parser. A long comment counts like a
    // long tag, as it has no handler.
    since_last_event_ += piece.size();
    const XML_Status status = XML_Parse(parser_.get(), piece.data(), static_cast<int>(piece.size()), is_last);
    has_ended_ |= status != XML_STATUS_OK || since_last_event_ > kLongestTag;
  }

 private:
  static PartParser& of(void* self) { return *static_cast<PartParser*>(self); }

  static void on_start(void* self, const char* name, const char** attributes) {
    if (++of(self).depth_ >= kDeepestNesting) of(self).end();
    // expat's names and attributes last only for this call, so a listener must copy what it keeps.
    if (of(self).goes_on()) of(self).listener_.start(name, XmlAttributes(attributes));
  }

  static void on_end(void* self, const char* name) {
    --of(self).depth_;
    // The end of <a/> has no bytes of its own.
    if (of(self).goes_on())
      of(self).listener_.end(name, XML_GetCurrentByteCount(of(self).parser_.get()) == 0);
  }

  static void on_text(void* self, const char* text, int length) {
    const std::string_view piece(text, static_cast<size_t>(length));
    if (!of(self).goes_on()) return;
    of(self).is_in_cdata_ ? of(self).listener_.cdata(piece) : of(self).listener_.text(piece);
  }

  // Asked before the listener gets an event, since expat may still send some after it was stopped,
  // such as the end of an empty element.
  bool goes_on() {
    since_last_event_ = 0;
    if (listener_.has_enough()) end();
    return !has_ended_;
  }

  void end() {
    // Stops expat once only, and for good: XML_FALSE means that it can't be resumed.
    if (!std::exchange(has_ended_, true)) XML_StopParser(parser_.get(), XML_FALSE);
  }

  const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser_{
      XML_ParserCreate_MM(nullptr, &kBoundedMemory, nullptr), XML_ParserFree};
  XmlListener& listener_;
  int depth_ = 0;
  size_t since_last_event_ = 0;
  bool is_in_cdata_ = false;
  bool has_ended_ = false;
};

}  // namespace

std::string_view local_name(std::string_view name) {
  // Without a colon, rfind gives npos, and adding 1 makes it 0: the whole name.
  return name.substr(name.rfind(':') + 1);
}

std::string_view XmlAttributes::operator[](std::string_view name) const {
  // Names and values alternate up to a null. The first match counts, so "id" finds whichever of
  // "id" and "r:id" comes first.
  for (const char** pair = pairs_; *pair; pair += 2) {
    if (local_name(pair[0]) == name) return pair[1];
  }
  return {};
}

OfficeArchive::OfficeArchive(FileDescriptor file, Run run) : zip_(std::move(file)), run_(std::move(run)) {}

void OfficeArchive::parse(const ZipArchive::Entry& part, XmlListener& listener) {
  // Once the limit is reached, later parts give no events and no error.
  if (unpacked_ >= kMostUnpacked) return;
  PartParser parser(listener);
  // Unpacking goes on behind malformed XML: only the checksum at the end tells whether the data is damaged.
  zip_.read_while(part, [&](std::string_view piece) {
    if (run_.stopped()) throw Stopped();
    parser.feed(piece);
    unpacked_ += piece.size();
    return !listener.has_enough() && unpacked_ < kMostUnpacked;
  });
  // Tells expat that nothing follows, so that it handles what it held back as possibly unfinished.
  parser.feed("", true);
}

}  // namespace quorva
