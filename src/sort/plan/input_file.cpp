/*
 * Reads single facts out of the JSON object of a file. The text getters go through text_of, which
 * gives empty text both for a missing key and for a value that is no string. What they return
 * points into the JSON, so it must not be used after that value has changed.
 */
#include "sort/plan/input_file.h"

#include <chrono>
#include <iterator>

#include "base/clock.h"

namespace quorva {

std::string_view InputFile::path() const {
  return text_of(facts_, "path");
}

std::string_view InputFile::name() const {
  return text_of(facts_, "name");
}

std::string_view InputFile::relative_dir() const {
  return text_of(facts_, "relativeDir");
}

std::string_view InputFile::modified_at() const {
  return text_of(facts_, "modifiedAt");
}

std::optional<FileStamp> InputFile::stamp() const {
  const auto size = facts_.count_at("/size");
  // Half a stamp could not tell a changed file, so both parts are needed.
  if (!size || modified_at().empty()) return std::nullopt;
  return FileStamp{*size, std::string(modified_at())};
}

std::string_view InputFile::summary() const {
  return text_of(facts_, "summary");
}

bool InputFile::flag(std::string_view key, bool when_missing) const {
  const json::Value* value = facts_.find(key);
  const bool* flag = value ? value->get<bool>() : nullptr;
  // A value that is no boolean counts as missing, not as false.
  return flag ? *flag : when_missing;
}

std::vector<InputFile> as_input_files(std::vector<json::Value> files) {
  return {std::make_move_iterator(files.begin()), std::make_move_iterator(files.end())};
}

std::string seconds_of_date(std::string_view date) {
  // The day begins at midnight UTC, whatever the local time zone.
  const auto time = parse_time(std::string(date) + "T00:00:00Z");
  if (!time) return "";
  return std::to_string(std::chrono::floor<std::chrono::seconds>(*time).time_since_epoch().count());
}

std::string_view text_of(const json::Value& object, std::string_view key) {
  const json::Value* value = object.find(key);
  const std::string* text = value ? value->get<std::string>() : nullptr;
  return text ? std::string_view(*text) : std::string_view();
}

}  // namespace quorva
