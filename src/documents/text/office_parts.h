// The parts of an Office document, which name each other through relationships.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "documents/text/office_archive.h"

namespace quorva {

// Hands over the attributes of each element of one name, up to a number that no sound document reaches.
class ElementListener final : public XmlListener {
 public:
  using Take = std::function<void(const XmlAttributes&)>;
  ElementListener(std::string_view name, Take take) : name_(name), take_(std::move(take)) {}

  void start(std::string_view name, const XmlAttributes& attributes) override {
    if (local_name(name) != name_) return;
    take_(attributes);
    ++count_;
  }
  bool has_enough() const override { return count_ >= 65'536; }

 private:
  const std::string_view name_;
  const Take take_;
  size_t count_ = 0;
};

class OfficeParts {  // Its functions throw as OfficeArchive does.
 public:
  struct Relationship {
    std::string type;
    std::string part;
  };
  using Relationships = std::map<std::string, Relationship, std::less<>>;  // By their ids.

  explicit OfficeParts(OfficeArchive& archive);

  bool parse(std::string_view name, XmlListener&& listener);  // False when there is no such part.
  Relationships relationships_of(const std::filesystem::path& part);

 private:
  OfficeArchive& archive_;
  std::map<std::string, uint64_t> by_name_;
};

}  // namespace quorva
