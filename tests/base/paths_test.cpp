#include "base/paths.h"

#include <gmock/gmock.h>

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(PathsTest, StoredFormsOfAPath) {
  const struct {
    const char* path;
    const char* key;
    const char* ledger;
  } cases[] = {
      {R"()", "", ""},
      {R"(\\?\)", "", ""},
      {R"(\\?\C:\Users\docs\x.pdf)", "c:/Users/docs/x.pdf", R"(C:\Users\docs\x.pdf)"},
      {R"(C:\Users\docs\x.pdf)", "c:/Users/docs/x.pdf", R"(C:\Users\docs\x.pdf)"},
      {R"(C:/a//b)", "c:/a//b", R"(C:\a\\b)"},
      {R"(c:\dir\)", "c:/dir/", R"(c:\dir\)"},
      {R"(C:)", "c:", "C:"},
      {R"(C)", "C", "C"},
      {R"(1:\x)", "1:/x", R"(1:\x)"},
      {R"(É:\x)", "É:/x", R"(É:\x)"},
      {R"(\\?\UNC\)", "//", R"(\\)"},
      {R"(\\?\UNC\srv\share\A\b.txt)", "//srv/share/A/b.txt", R"(\\srv\share\A\b.txt)"},
      {R"(\\srv\share\A\b.txt)", "//srv/share/A/b.txt", R"(\\srv\share\A\b.txt)"},
      {R"(\\?\unc\srv\f)", "unc/srv/f", R"(unc\srv\f)"},
      {R"(\\?\Volume{1234}\f)", "Volume{1234}/f", R"(Volume{1234}\f)"},
      {R"(docs/x)", "docs/x", R"(docs\x)"},
      // Paths of this system: a backslash is a letter like any other.
      {R"(/home/Ann/a\b.txt)", R"(/home/Ann/a\b.txt)", R"(/home/Ann/a\b.txt)"},
      {R"(//srv/C:\x)", R"(//srv/C:\x)", R"(//srv/C:\x)"},
  };
  for (const auto& [path, key, ledger] : cases) {
    EXPECT_EQ(kg_path::key(path), key) << path;
    EXPECT_EQ(strip_verbatim_prefix(path), ledger) << path;
  }
}

// One text for all parts: names in quotes, the others bare.
std::string shown(std::string_view path) {
  std::string text;
  for (const auto& part : path_parts(path)) {
    if (!text.empty()) text += ' ';
    text += part.kind == PathPart::Kind::kName ? "'" + std::string(part.text) + "'" : std::string(part.text);
  }
  return text;
}

TEST(PathsTest, PartsOfAPath) {
  const struct {
    const char* path;
    const char* parts;
  } cases[] = {
      {R"(/)", "/"},
      {R"(//a/./b\c/../)", R"(/ 'a' 'b\c' ..)"},
      {R"(C:\a/b\)", R"(C: \ 'a' 'b')"},
      {R"(C:a)", R"(C: 'a')"},
      {R"(\a)", R"(\ 'a')"},
      {R"(./a/.)", R"(. 'a')"},
      {R"(..\a)", R"(.. 'a')"},
      {R"(\\srv\share)", R"(\\srv\share \)"},
      {R"(\\srv/_Duplicates\a)", R"(\\srv/_Duplicates \ 'a')"},
      {R"(\\srv)", R"(\ 'srv')"},
      {R"(\\?\C:\x/y\z)", R"(\\?\C: \ 'x/y' 'z')"},
      {R"(\\?\UNC\srv\share\a)", R"(\\?\UNC\srv\share \ 'a')"},
      {"", ""},
  };
  for (const auto& [path, parts] : cases) EXPECT_EQ(shown(path), parts) << path;
}

TEST(PathsTest, TheNameThatSearchFinds) {
  const struct {
    const char* path;
    const char* name;
  } cases[] = {
      {"C:/a/b.txt", "b.txt"},
      {"C:/a/b/", "b"},
      {"C:/", "C:/"},
      {"/a/b/.", "b"},
      {"/a/..", "/a/.."},
      {"/", "/"},
      {R"(/a/b\c)", R"(b\c)"},
      {R"(\\srv\share\)", R"(\\srv\share\)"},
      {"/a/\xff\xfe", "\xff\xfe"},
      {"", ""},
  };
  for (const auto& [path, name] : cases) EXPECT_EQ(search_name(path), name) << path;
}

TEST(PathsTest, FoldersAboveAPath) {
  EXPECT_THAT(folder_ancestors("/a/b//c.txt"), ElementsAre("/a/b", "/a"));
  EXPECT_THAT(folder_ancestors(R"(C:\P/sub\f.txt)"), ElementsAre(R"(C:\P/sub)", R"(C:\P)"));
  EXPECT_THAT(folder_ancestors(R"(\\srv\share\a\f)"), ElementsAre(R"(\\srv\share\a)"));
  EXPECT_THAT(folder_ancestors("a/../f"), ElementsAre("a"));
  EXPECT_THAT(folder_ancestors(R"(/a\b)"), IsEmpty());
  EXPECT_THAT(folder_ancestors("/"), IsEmpty());
  EXPECT_THAT(folder_ancestors(""), IsEmpty());

  std::string deep;
  for (int level = 0; level < 100; ++level) deep += "/d";
  const auto ancestors = folder_ancestors(deep);
  EXPECT_EQ(ancestors.size(), 64u);
  EXPECT_EQ(ancestors.front().size(), deep.size() - 2);
}

TEST(PathsTest, AFolderHoldsOnlyWhatLiesBelowIt) {
  EXPECT_TRUE(is_within("/a/Docs/x", "/a/Docs/"));
  EXPECT_TRUE(is_within("/a/Docs", "/a/Docs"));
  EXPECT_TRUE(is_within(R"(C:/a/b)", R"(C:\a)"));
  EXPECT_TRUE(is_within("/a", "/"));
  EXPECT_TRUE(is_within("//a/./Docs/x", "/a//Docs/."));
  EXPECT_FALSE(is_within("/a/Docs2", "/a/Docs"));
  EXPECT_FALSE(is_within("/a/docs/x", "/a/Docs"));
  EXPECT_FALSE(is_within("/a", "/a/Docs"));
  EXPECT_FALSE(is_within("/a", ""));
}

}  // namespace
}  // namespace quorva
