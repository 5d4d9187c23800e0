// The value that a field of a rule has for one file, and how closely the file must be looked at for it.
#pragma once

#include <optional>
#include <string>

#include "documents/facts/file_metadata.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {

// Dates as they are stored, tags joined by ", ". Nothing when the file has none.
std::optional<std::string> rule_field_value(const Field& field, const FileMetadata& file);

// "~/Documents" for "/home/ann/Documents": what lies around a person's home says nothing about a file.
std::string folder_from_home(std::string_view folder);

// Beyond its name.
struct FactsInFile {
  bool outside = false;  // Size and times, which the folder tells.
  bool tags = false;
  bool inside = false;  // Its true type, or what a photo or a video says about itself.
  bool content = false;

  void add(Fact fact);
  bool any() const { return tags || inside || content; }  // For which the file itself is asked.
  bool all() const { return tags && inside && content; }
  bool overlaps(const FactsInFile& other) const;
};

}  // namespace quorva::rules
