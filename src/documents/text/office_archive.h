// A docx, pptx or xlsx file: a zip archive of XML parts. Parts are unpacked and parsed piece by piece, so a
// zip bomb or an XML bomb costs little time and no memory.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/task.h"
#include "files/read/zip_archive.h"

namespace quorva {

std::string_view local_name(std::string_view name);  // "row" of "x:row"

class XmlAttributes {
 public:
  explicit XmlAttributes(const char** pairs) : pairs_(pairs) {}
  std::string_view operator[](std::string_view name) const;  // By its local name; empty when it is missing.

 private:
  const char** pairs_;
};

// Takes what a part holds, in its order. Names have their prefixes; text comes in pieces.
class XmlListener {
 public:
  virtual void start(std::string_view /*name*/, const XmlAttributes&) {}
  virtual void end(std::string_view /*name*/, bool /*is_empty_element*/) {}
  virtual void text(std::string_view /*piece*/) {}
  virtual void cdata(std::string_view piece) { text(piece); }
  virtual bool has_enough() const = 0;

 protected:
  ~XmlListener() = default;
};

class OfficeArchive {
 public:
  OfficeArchive(FileDescriptor file, Run run);  // Throws ZipError.

  const ZipArchive& zip() const { return zip_; }

  // Up to the part's end or the listener's. Malformed XML ends it early, and so do a document type
  // declaration, too deep a nesting, too long a tag, and too much unpacked of this file. Throws ZipError for
  // damaged data, and Stopped.
  void parse(const ZipArchive::Entry& part, XmlListener& listener);

 private:
  const ZipArchive zip_;
  const Run run_;
  uint64_t unpacked_ = 0;
};

}  // namespace quorva
