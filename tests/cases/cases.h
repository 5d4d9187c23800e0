// Tables of cases that the tests of the core and those of the pages both read, because both sides keep to the
// same rule.
//
//   for (const json::Value& row : cases("folder_paths", "is_path_under")) {
//     EXPECT_EQ(is_path_under(text(row, "parent"), text(row, "child")), flag(row, "is")) << show(row);
//   }
#pragma once

#include <fstream>
#include <iterator>
#include <string>

#include "json/record.h"

namespace quorva {

inline json::Value::Array cases(const std::string& file, const std::string& rule) {
  std::ifstream in(TEST_CASES "/" + file + ".json", std::ios::binary);
  const std::string content{std::istreambuf_iterator<char>(in), {}};
  return *json::parse(content).find(rule)->get<json::Value::Array>();
}

template <class T>
T read(const json::Value& row, const char* key) {
  const json::Value* value = row.find(key);
  if (!value) throw json::ReadError(std::string("a case without ") + key);
  return json::from_json<T>(*value);
}

inline std::string text(const json::Value& row, const char* key) {
  return read<std::string>(row, key);
}
inline bool flag(const json::Value& row, const char* key) {
  return read<bool>(row, key);
}

}  // namespace quorva
