#include "sort/plan/plan_reply.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <optional>

#include "llm/protocol/reply.h"

namespace quorva {
namespace {

using Keys = std::initializer_list<std::string_view>;

json::Value read_object(std::string_view reply) {
  const std::string_view object = extract_json_object(reply);
  if (object.empty()) throw UnusableReply("empty response");
  try {
    return json::parse(object);
  } catch (const json::ReadError& error) {
    throw UnusableReply(std::string("parse: ") + error.what());
  }
}

// What stands at the first of the keys that is there, when it is of that type.
template <class T>
const T* first_of(const json::Value& object, Keys keys) {
  for (const std::string_view key : keys) {
    if (const json::Value* value = object.find(key)) return value->get<T>();
  }
  return nullptr;
}

const json::Value::Array* list_of(const json::Value& object, Keys keys) {
  return first_of<json::Value::Array>(object, keys);
}

const json::Value::Array* rows_of(const json::Value& reply) {
  return list_of(reply, {"sortingPlan", "sorting_plan"});
}

std::span<const json::Value> elements(const json::Value::Array* list) {
  return list ? std::span(*list) : std::span<const json::Value>();
}

std::optional<std::string> text_of(const json::Value& object, Keys keys) {
  const auto* text = first_of<std::string>(object, keys);
  return text ? std::optional(*text) : std::nullopt;
}

}  // namespace

PlanReply::PlanReply(std::string_view reply) : reply_(read_object(reply)) {}

bool PlanReply::has_rows() const {
  return rows_of(reply_) != nullptr;
}

std::vector<SortingPlan> PlanReply::rows() const {
  std::vector<SortingPlan> rows;
  std::ranges::transform(elements(rows_of(reply_)), std::back_inserter(rows), read_plan_row);
  return rows;
}

std::span<const json::Value> PlanReply::left_in_place() const {
  return elements(list_of(reply_, {"leftInPlace", "left_in_place"}));
}

SortingPlan read_plan_row(const json::Value& row) {
  return {.file = text_of(row, {"file"}).value_or(""),
          .target_folder = text_of(row, {"targetFolder", "target_folder"}).value_or(""),
          .rename = text_of(row, {"rename", "renamed_file", "newName"}),
          .reason = text_of(row, {"reason"}),
          .fallback_routed = std::nullopt,
          .source_path = text_of(row, {"sourcePath", "source_path"})};
}

}  // namespace quorva
