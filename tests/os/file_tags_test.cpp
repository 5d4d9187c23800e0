#include "os/file_tags.h"

#include <gmock/gmock.h>
#include <sys/xattr.h>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::string attribute_of(const std::filesystem::path& file) {
  char list[256];
  const ssize_t length = getxattr(file.c_str(), "user.xdg.tags", list, sizeof list);
  return length < 0 ? "(none)" : std::string(list, length);
}

TEST(FileTags, AreAddedBesideThoseOfAFileManagerAndReplaced) {
  const Sandbox box;
  const auto file = box.write("a.txt", "a");
  EXPECT_THAT(read_file_tags(file), IsEmpty());
  ASSERT_EQ(setxattr(file.c_str(), "user.xdg.tags", "Tax, 2024,,Tax", 14, 0), 0);

  EXPECT_THAT(add_file_tags(file, {" Büro ", "Tax", "tax"}), ElementsAre("Tax", "2024"));
  EXPECT_EQ(attribute_of(file), "Tax,2024,Büro,tax");
  EXPECT_THAT(read_file_tags(file), ElementsAre("Tax", "2024", "Büro", "tax"));
  replace_file_tags(file, {"Done"});
  EXPECT_EQ(attribute_of(file), "Done");
  replace_file_tags(file, {});
  EXPECT_EQ(attribute_of(file), "(none)");
}

TEST(FileTags, StayAsTheyAreWhenAChangeIsRefused) {
  const Sandbox box;
  const auto file = box.write("a.txt", "a");
  add_file_tags(file, {"Kept"});
  std::filesystem::create_symlink(file, box / "link");

  EXPECT_THROW(add_file_tags(file, {"Fine", " "}), Error);
  EXPECT_THROW(replace_file_tags(file, {"a,b"}), Error);
  EXPECT_THROW(add_file_tags(file, {std::string(70'000, 'x')}), Error);
  EXPECT_THROW(add_file_tags(box / "link", {"Kept"}), Error);
  EXPECT_THROW(add_file_tags(box / "gone", {"Fine"}), Error);
  EXPECT_EQ(attribute_of(file), "Kept");
}

}  // namespace
}  // namespace quorva
