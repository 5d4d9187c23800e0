// A plan in each of the ways in which models bend it: see bent_replies.mjs.
#pragma once

#include <array>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "json/record.h"
#include "tests/sandbox.h"

namespace quorva {

struct MeantRow {
  std::string file;  // As the question named it.
  std::string folder;
  static const json::Record record;
};
inline const json::Record MeantRow::record{"MeantRow", json::field("file", &MeantRow::file),
                                           json::field("folder", &MeantRow::folder)};

struct BentReply {
  std::string kind;
  std::string text;
  bool bends_folders = false;  // Then they are known by those that are there.
  static const json::Record record;
};
inline const json::Record BentReply::record{"BentReply", json::field("kind", &BentReply::kind),
                                            json::field("text", &BentReply::text),
                                            json::field("bendsFolders", &BentReply::bends_folders)};

// The plan goes in by a file: a command has no room for that of a thousand files.
inline std::vector<BentReply> bent_replies(const std::vector<MeantRow>& plan) {
  const Sandbox folder;
  const std::string input = folder.write("plan.json", json::to_json_string(plan));
  const std::string command = "node '" TEST_CASES "'/bent_replies.mjs <" + input;
  FILE* const node = popen(command.c_str(), "re");
  if (!node) throw std::runtime_error("node does not start");
  std::string replies;
  std::array<char, 4096> piece;
  while (const size_t length = fread(piece.data(), 1, piece.size(), node))
    replies.append(piece.data(), length);
  if (pclose(node) != 0) throw std::runtime_error(command + " has failed");
  return json::from_json<std::vector<BentReply>>(json::parse(replies));
}

}  // namespace quorva
