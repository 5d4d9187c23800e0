// A destination or a rename pattern with the values of one file in it.
//
// A value is never syntax. Anybody can name a file "~x" or "{HOME}", or write "../.." into a photo. So the
// placeholders are filled in one pass, and each part remembers where it came from: whoever looks for "~", an
// extension or a forgotten brace looks only at what the rule itself says.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/error.h"
#include "documents/facts/file_metadata.h"
#include "rules/language/placeholders.h"

namespace quorva::rules {

// The folders that a rule can name, the same for all files of a run.
struct Places {
  std::optional<std::string> applied;          // Where the run applies.
  std::map<std::string, std::string> special;  // By their tokens: "HOME", "DOCUMENTS".
};

using EntityValues = std::map<std::string, std::string>;  // Of each kind, the one that is most certain.

struct TemplateValues {
  const FileMetadata& file;
  const EntityValues& entities;
  const Places& places;
  std::optional<std::string> replaced_stem = {};  // What the rule has made of the name so far.
};

struct FilledTemplate {
  enum class Origin { kWritten, kFolder, kStem, kValue };
  struct Part {
    Origin origin;
    std::string text;
  };
  std::vector<Part> parts;

  std::string text() const;
  std::string written_text() const;  // Without the values.
  bool has_unresolved_variable() const;
};

// A placeholder names no variable, or has no value for this file.
class UnfilledTemplate : public Error {
 public:
  using Error::Error;
};

// In a MOVE every value is made fit for the name of a folder. Throws UnfilledTemplate.
FilledTemplate fill_template(const std::vector<TemplatePiece>& pieces, ActionKind kind,
                             const TemplateValues& values);

}  // namespace quorva::rules
