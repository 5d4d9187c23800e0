// The ways in which real models bend the reply that they were asked for. Each still says plainly which file
// goes into which folder. Tests and the benchmark of plans read them all.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "json/value.h"

namespace quorva {

struct MeantRow {
  std::string file;  // As the question named it.
  std::string folder;
};
using MeantPlan = std::vector<MeantRow>;

struct BentReply {
  const char* kind;
  std::function<std::string(const MeantPlan&)> write;
  bool bends_folders = false;  // Then they are known by those that are there.
};

inline json::Value::Array rows_of(const MeantPlan& plan, std::string file_key = "file",
                                  std::string folder_key = "targetFolder") {
  json::Value::Array rows;
  for (const auto& [file, folder] : plan)
    rows.emplace_back(json::Value::Object{{file_key, file}, {folder_key, folder}, {"reason", "It fits."}});
  return rows;
}

inline std::string straight_reply(const MeantPlan& plan) {
  return json::to_json_string(
      json::Value::Object{{"newFolders", json::Value::Array()}, {"sortingPlan", rows_of(plan)}});
}

inline std::string replace_first(std::string text, std::string_view old, std::string_view by) {
  if (const size_t at = text.find(old); at != std::string::npos) text.replace(at, old.size(), by);
  return text;
}

// The same plan with other names of files, or of folders.
inline auto with_files(std::function<std::string(const std::string&, size_t)> change) {
  return [change](MeantPlan plan) {
    for (size_t i = 0; i < plan.size(); ++i) plan[i].file = change(plan[i].file, i);
    return straight_reply(plan);
  };
}
inline auto with_folders(std::function<std::string(const MeantRow&)> change) {
  return [change](MeantPlan plan) {
    for (MeantRow& row : plan) row.folder = change(row);
    return straight_reply(plan);
  };
}

inline std::string upper_case(std::string text) {
  for (char& c : text) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
  return text;
}

inline std::string small_letters(std::string text) {
  for (char& c : text) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
  return text;
}

// As macOS writes names: a letter, and its accent behind it.
inline std::string with_loose_accents(std::string text) {
  for (const auto& [whole, apart] : std::map<std::string, std::string>{
           {"é", "e\u0301"}, {"ä", "a\u0308"}, {"ö", "o\u0308"}, {"ü", "u\u0308"}}) {
    for (size_t at = 0; (at = text.find(whole, at)) != std::string::npos;)
      text.replace(at, whole.size(), apart);
  }
  return text;
}

inline const std::vector<BentReply>& bent_replies() {
  using Object = json::Value::Object;
  const auto text = [](const json::Value& value) { return json::to_json_string(value); };
  static const std::vector<BentReply> replies{
      {"as asked for", straight_reply},
      {"in a fence",
       [](const MeantPlan& plan) {
         return "Here you are:\n```json\n" + straight_reply(plan) + "\n```\nBye";
       }},
      {"behind a sentence with {Client}",
       [](const MeantPlan& plan) { return "I filled in {Client} where I could. " + straight_reply(plan); }},
      {"behind thoughts with a draft",
       [](const MeantPlan& plan) {
         return R"(I must answer {"sortingPlan":[{"file":"name","targetFolder":"folder1"}]}, so: )" +
                straight_reply(plan);
       }},
      {"behind thoughts whose begin is lost",
       [](const MeantPlan& plan) {
         MeantPlan draft = plan;
         for (MeantRow& row : draft) row.folder = "Draft";
         return straight_reply(draft) + "</think>" + straight_reply(plan);
       }},
      {"with fileId",
       [=](const MeantPlan& plan) {
         return text(Object{{"sortingPlan", rows_of(plan, "fileId")}});
       }},
      {"with name and folder",
       [=](const MeantPlan& plan) {
         return text(Object{{"plan", rows_of(plan, "name", "folder")}});
       }},
      {"as a bare list", [=](const MeantPlan& plan) { return text(rows_of(plan)); }},
      {"as one object a line",
       [=](const MeantPlan& plan) {
         std::string lines;
         for (const json::Value& row : rows_of(plan)) lines += text(row) + "\n";
         return lines;
       }},
      {"wrapped up",
       [=](const MeantPlan& plan) {
         return text(Object{{"result", Object{{"sortingPlan", rows_of(plan)}}}});
       }},
      {"as lists of files under folders",
       [=](const MeantPlan& plan) {
         std::map<std::string, json::Value::Array> folders;
         for (const auto& [file, folder] : plan) folders[folder].emplace_back(file);
         Object object;
         for (auto& [folder, files] : folders) object.emplace(folder, std::move(files));
         return text(object);
       }},
      {"as folders with their files",
       [=](const MeantPlan& plan) {
         std::map<std::string, json::Value::Array> folders;
         for (const auto& [file, folder] : plan) folders[folder].emplace_back(file);
         json::Value::Array list;
         for (auto& [folder, files] : folders)
           list.emplace_back(Object{{"folder", folder}, {"files", files}});
         return text(Object{{"sortingPlan", list}});
       }},
      {"as folders under files",
       [=](const MeantPlan& plan) {
         Object object;
         for (const auto& [file, folder] : plan) object.emplace(file, folder);
         return text(object);
       }},
      {"with a comma too many",
       [](const MeantPlan& plan) { return replace_first(straight_reply(plan), "}]", "},]"); }},
      {"with a line break in a text",
       [](const MeantPlan& plan) { return replace_first(straight_reply(plan), "It fits.", "It\nfits."); }},
      {"without its end",
       [](const MeantPlan& plan) {
         const std::string reply = straight_reply(plan);
         return reply.substr(0, reply.size() - 2);
       }},
      {"with names in quotes", with_files([](const std::string& file, size_t) { return "`" + file + "`"; })},
      {"with names without extension", with_files([](const std::string& file, size_t) {
         const size_t dot = file.rfind('.');
         return dot == std::string::npos || dot < file.rfind('/') + 1 ? file : file.substr(0, dot);
       })},
      {"with numbered names",
       with_files([](const std::string& file, size_t i) { return std::to_string(i + 1) + ". " + file; })},
      {"with names in capitals",
       with_files([](const std::string& file, size_t) { return upper_case(file); })},
      {"with slashes at the ends of folders",
       with_folders([](const MeantRow& row) { return "/" + row.folder + "/"; }), true},
      {"with blanks around folders", with_folders([](const MeantRow& row) { return " " + row.folder + " "; }),
       true},
      {"with folders in small letters",
       with_folders([](const MeantRow& row) { return small_letters(row.folder); }), true},
      {"with the file behind its folder", with_folders([](const MeantRow& row) {
         const std::string name = row.file.substr(row.file.rfind('/') + 1);
         return name.find('.') == std::string::npos ? row.folder : row.folder + "/" + name;
       }),
       true},
      {"with a dot before folders", with_folders([](const MeantRow& row) { return "." + row.folder; }), true},
      {"with backslashes", with_folders([](const MeantRow& row) {
         std::string folder = row.folder;
         for (char& c : folder) c = c == '/' ? '\\' : c;
         return ".\\" + folder;
       }),
       true},
      {"with loose accents",
       with_files([](const std::string& file, size_t) { return with_loose_accents(file); })},
  };
  return replies;
}

}  // namespace quorva
