// An extraction card: the model's reading of one file. What it is, what it says, whom and what it names.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "json/record.h"

namespace quorva {

using CustomKinds = std::vector<std::string>;  // Of entities, that a collection asks for: "case_number".

struct ExtractedEntity {
  std::string name;
  std::string kind;
  std::optional<std::string> description;
  std::optional<std::string> confidence;        // "high", "medium" or "low".
  std::optional<std::string> normalized_value;  // Of a date: "2026-01-15".
  std::optional<double> amount;
  std::optional<std::string> currency;
  json::Value properties;
  static const json::Record record;
};

struct ExtractedRelationship {
  std::string source;  // The names of two entities.
  std::string target;
  std::string kind;
  std::optional<std::string> confidence;
  json::Value properties;
  static const json::Record record;
};

struct ExtractionCard {
  std::string file;  // Its name, as the model wrote it.
  std::string doc_type;
  std::string summary;
  std::vector<ExtractedEntity> entities;
  std::vector<ExtractedRelationship> relationships;
};

// Cards find their files by this, so no two files of a batch may have the same. Models write other brackets,
// dashes and blanks than a name has.
std::string card_file_key(std::string_view file_name);

// The place of the file that a card is about, by the name that stands in the card. Models also leave out its
// extension, or repeat "FILE 1 OF 4: " and folders before it.
std::optional<size_t> file_meant(std::string_view written, std::span<const std::string> file_names);

// What can't be read in a card is left out, and so is a card without a name. Throws json::ReadError when no
// card is left.
std::vector<ExtractionCard> parse_card_batch_reply(std::string_view reply);

}  // namespace quorva
