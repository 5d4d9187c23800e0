/*
 * Pins down what may leave the computer as properties of an analytics event. The first table says
 * which JSON values count as containing a path, and the second shows how clean_event_properties()
 * changes properties in place, depending on the event and the processing mode.
 */
#include "analytics/event_properties.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(EventProperties, APathIsFoundWhereverItBeginsAText) {
  // A path counts only at the very start of a text: a drive letter needs a slash or backslash
  // after its colon, and "/Users/ann" counts while "/users/ann" does not. Texts inside lists and
  // objects are searched at any depth shown here, but keys are not.
  const std::pair<const char*, bool> rows[] = {
      {"null", false},
      {"12", false},
      {R"("")", false},
      {"{}", false},
      {R"("C:\\Users")", true},
      {R"("c:/Users")", true},
      {R"("C:")", false},
      {R"("/Users/ann")", true},
      {R"("/users/ann")", false},
      {R"("/tmp")", false},
      {R"("/etc/passwd")", false},
      {R"("~/a")", true},
      {R"("~ann/a")", false},
      {R"("\\\\server\\share")", true},
      {R"("\\a")", false},
      {R"(" /home/ann")", false},
      {R"("file:///home/ann")", false},
      {R"({"/home/ann":1})", false},
      {R"([1,{"a":[true,{"b":"/home/ann/x"}]}])", true},
  };
  for (const auto& [text, has_path] : rows)
    EXPECT_EQ(value_contains_path(json::parse(text)), has_path) << text;
}

TEST(EventProperties, WhatTellsAboutFilesStaysHere) {
  struct Row {
    const char* event;
    const char* mode;
    const char* properties;
    const char* sent;
  };
  // An error text keeps its place in cloud mode with the number redacted, but goes entirely in
  // ollama mode or when it holds a path. Redaction leaves "inner" and "note" alone, and a value
  // that is no object passes unchanged.
  const Row rows[] = {
      {"search", "cloud", R"({"query":"my divorce lawyer","where":"/home/ann/x","file_path":"a","hits":3})",
       R"({"hits":3})"},
      {"sort_started", "ollama", R"({"engine":"ollama","name":"Taxes","where":"/home/ann/x"})",
       R"({"engine":"ollama"})"},
      // A number, or a list of numbers, tells nothing.
      {"sort_started", "lmstudio", R"({"files":12,"samples":[1,2],"paths":["a"],"text":{},"query":[]})",
       R"({"files":12,"query":[],"samples":[1,2]})"},
      {"sort_failed", "cloud", R"({"error":"SSN 078-05-1120","inner":["078-05-1120"]})",
       R"({"error":"SSN [REDACTED:SSN]","inner":["078-05-1120"]})"},
      {"sort_failed", "ollama", R"({"error":"SSN 078-05-1120"})", "{}"},
      {"sort_failed", "cloud", R"({"error":"/home/ann/x is gone","query":"my divorce lawyer"})", "{}"},
      {"sort_started", "cloud", R"({"note":"078-05-1120"})", R"({"note":"078-05-1120"})"},
      {"sort_started", "ollama", R"(["/home/ann/x"])", R"(["/home/ann/x"])"},
  };
  for (const Row& row : rows) {
    json::Value properties = json::parse(row.properties);
    clean_event_properties(row.event, row.mode, properties);
    // The comparison is on text, so the order of keys matters: "query" comes out before "samples"
    // although it went in last.
    EXPECT_EQ(json::to_json_string(properties), row.sent);
  }
}

}  // namespace
}  // namespace quorva
