#include "pages/page_files.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(PageFiles, EveryRouteIsTheOneDocument) {
  PageFile start = find_page_file("/");
  EXPECT_EQ(start.type, "text/html");
  EXPECT_NE(start.bytes.find("<script"), std::string_view::npos);
  for (const char* route : {"/index.html", "/spotlight", "/automations/create", "/invite/a.b.c"}) {
    EXPECT_EQ(find_page_file(route).bytes.data(), start.bytes.data()) << route;
  }
}

TEST(PageFiles, AScriptOfTheDocumentIsServedAsOne) {
  std::string_view document = find_page_file("/").bytes;
  size_t begin = document.find("/assets/");
  ASSERT_NE(begin, std::string_view::npos);
  PageFile script = find_page_file(document.substr(begin, document.find('"', begin) - begin));
  EXPECT_EQ(script.type, "text/javascript");
  EXPECT_FALSE(script.bytes.empty());
}

TEST(PageFiles, AMissingScriptIsNotAnsweredWithTheDocument) {
  EXPECT_EQ(find_page_file("/assets/old.js").bytes.data(), nullptr);
}

}  // namespace
}  // namespace quorva
