#include "json/record.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

struct OsInfo {
  std::string name;
  std::string version;
  uint32_t cores = 1;
  std::optional<std::string> arch;
  std::vector<std::string> tags;
  float confidence = 0;
  static const json::Record record;
};

const json::Record OsInfo::record{"OsInfo",
                                  {
                                      json::field("name", &OsInfo::name),
                                      json::field("version", &OsInfo::version).also("osVersion"),
                                      json::field("cores", &OsInfo::cores).defaulted(),
                                      json::field("arch", &OsInfo::arch).omit_empty(),
                                      json::field("tags", &OsInfo::tags).defaulted(),
                                      json::field("confidence", &OsInfo::confidence).defaulted(),
                                  }};

TEST(Record, ComesBackAsItWasWritten) {
  const std::string text = R"({"name":"Linux","version":"12","cores":8,"tags":["a","b"],"confidence":0.7})";
  EXPECT_EQ(json::to_json_string(json::from_json<OsInfo>(text)), text);
  EXPECT_EQ(json::to_json_string(json::to_json_value(json::from_json<OsInfo>(text))),
            R"({"confidence":0.699999988079071,"cores":8,"name":"Linux","tags":["a","b"],"version":"12"})");
}

}  // namespace
}  // namespace quorva
