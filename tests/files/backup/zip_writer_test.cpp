/*
 * Writes an archive with ZipWriter and reads it back with ZipArchive. 66'000 entries are more than
 * the 65'535 that a plain zip's 16-bit count can hold.
 */
#include "files/backup/zip_writer.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include "files/read/zip_archive.h"
#include "os/file_descriptor.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(ZipWriter, HoldsMoreEntriesThanPlainZipCountsAndNoneThatBrokeOff) {
  constexpr uint64_t kEntries = 66'000;
  const Sandbox sandbox;
  const FileDescriptor file(open(sandbox.write("a.zip", "").c_str(), O_WRONLY | O_CLOEXEC));
  ZipWriter zip(file.get());
  // This entry gets no end(): the next begin() has to drop it, so that entry 0 is "page 0".
  zip.begin({"broke off", wall_now()});
  zip.add(std::string(100'000, 'x'));
  for (uint64_t i = 0; i < kEntries; ++i) {
    zip.begin({std::to_string(i), wall_now()});
    zip.add("page " + std::to_string(i));
    zip.end();
  }
  zip.finish();

  const ZipArchive archive(sandbox / "a.zip");
  ASSERT_EQ(archive.count(), kEntries);
  EXPECT_EQ(archive.read(archive.entry(0)), "page 0");
  EXPECT_EQ(archive.read(archive.find("65999").value()), "page 65999");
}

}  // namespace
}  // namespace quorva
