// One file of a sort. Pages send it as a JSON object, and models are shown all that stands in it. So the JSON
// is kept whole, and what the planners themselves need of it has a name here. What is missing is empty.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "json/value.h"
#include "sort/plan/plan.h"

namespace quorva {

class InputFile {
 public:
  InputFile() = default;
  InputFile(json::Value facts) : facts_(std::move(facts)) {}
  InputFile(json::Value::Object facts) : facts_(std::move(facts)) {}

  std::string_view path() const;
  std::string_view name() const;
  std::string_view relative_dir() const;  // Below the sorted folder.
  std::string_view modified_at() const;   // Unix seconds.
  std::optional<FileStamp> stamp() const;
  std::string_view summary() const;
  bool flag(std::string_view key, bool when_missing) const;

  const json::Value& facts() const { return facts_; }
  json::Value& facts() { return facts_; }

 private:
  json::Value facts_;
};

std::vector<InputFile> as_input_files(std::vector<json::Value> files);

// "1709251200" for "2024-03-01", as files tell their times. Empty for what is no date.
std::string seconds_of_date(std::string_view date);

// Empty when the object has no such text.
std::string_view text_of(const json::Value& object, std::string_view key);

}  // namespace quorva
