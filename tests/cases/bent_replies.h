// A plan in each of the ways in which models bend it: see bent_replies.mjs.
#pragma once

#include <fmt/format.h>

#include <array>
#include <cstdio>
#include <map>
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
template <class Reply>
std::vector<Reply> replies_of(const std::vector<MeantRow>& plan, const std::string& script) {
  const Sandbox folder;
  const std::string input = folder.write("plan.json", json::to_json_string(plan));
  const std::string command = fmt::format("node '" TEST_CASES "'/{} <{}", script, input);
  FILE* const node = popen(command.c_str(), "re");
  if (!node) throw std::runtime_error("node does not start");
  std::string replies;
  std::array<char, 4096> piece;
  while (const size_t length = fread(piece.data(), 1, piece.size(), node))
    replies.append(piece.data(), length);
  if (pclose(node) != 0) throw std::runtime_error(command + " has failed");
  return json::from_json<std::vector<Reply>>(json::parse(replies));
}

inline std::vector<BentReply> bent_replies(const std::vector<MeantRow>& plan) {
  return replies_of<BentReply>(plan, "bent_replies.mjs");
}

struct MixedReply {
  int seed = 0;
  std::vector<std::string> ways;
  std::string text;
  std::map<std::string, std::string> names;  // New ones, by the files.
  static const json::Record record;
};
inline const json::Record MixedReply::record{
    "MixedReply", json::field("seed", &MixedReply::seed), json::field("ways", &MixedReply::ways),
    json::field("text", &MixedReply::text), json::field("names", &MixedReply::names)};

// Of several ways at once: see mixed_replies.mjs. A file without a folder stays. `kind` is "known" for
// folders that the reader knows, or "nothing" for replies that say none.
inline std::vector<MixedReply> mixed_replies(int first_seed, int count, const std::vector<MeantRow>& plan,
                                             std::string_view kind = "") {
  return replies_of<MixedReply>(plan, fmt::format("mixed_replies.mjs {} {} {}", first_seed, count, kind));
}

// To a wish of its own: see own_forms.mjs.
struct OwnForm {
  int seed = 0;
  std::string wish;
  std::vector<MeantRow> files;
  std::string text;
  static const json::Record record;
};
inline const json::Record OwnForm::record{
    "OwnForm", json::field("seed", &OwnForm::seed), json::field("wish", &OwnForm::wish),
    json::field("files", &OwnForm::files), json::field("text", &OwnForm::text)};

inline std::vector<OwnForm> own_forms(int first_seed, int count) {
  return replies_of<OwnForm>({}, fmt::format("own_forms.mjs {} {}", first_seed, count));
}

}  // namespace quorva
