/*
 * Hashes four equally long files while two of them change, one before the call and one in the
 * midst of it, and checks that neither gets a hash and that both come back as not equal to the
 * first.
 */
#include "duplicates/scanned_file.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/bytes.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(ScannedFileTest, AFileThatChangesWhileItIsReadHasNoHash) {
  const Sandbox sandbox;
  const std::string content(1'000'000, 'x');
  std::vector<ScannedFile> files;
  for (const char* name : {"a", "b", "c", "d"}) {
    const std::filesystem::path path = sandbox.write(name, content);
    files.push_back({path, *file_facts(path)});
  }
  // std::ios::in keeps the file from being emptied: its size stays 1'000'000, and only the first
  // 13 bytes differ.
  std::ofstream(files[3].path, std::ios::in) << "another start";
  bool has_changed = false;
  const auto change_b = [&](const ScannedFile&, uint64_t) {
    if (!std::exchange(has_changed, true)) std::ofstream(files[1].path, std::ios::app) << "more";
  };
  const auto others = hash_first_and_its_equals({&files[0], &files[1], &files[2], &files[3]}, {}, change_b);
  EXPECT_EQ(files[0].sha256, sha256(content));
  EXPECT_EQ(files[1].sha256, std::nullopt);
  EXPECT_EQ(files[2].sha256, sha256(content));
  EXPECT_EQ(files[3].sha256, std::nullopt);
  EXPECT_THAT(others, testing::ElementsAre(&files[3], &files[1]));
  EXPECT_THAT(hash_first_and_its_equals({&files[1]}, {}), testing::IsEmpty());
  EXPECT_EQ(files[1].sha256, std::nullopt);  // It is no longer the file that was found.
}

}  // namespace
}  // namespace quorva
