/*
 * Checks what check_cloud_storage reports for folders made in a sandbox and for /mnt. The provider
 * is recognised from the folder's name, and the counts come from the files directly inside. A
 * missing folder throws instead of giving a result.
 */
#include "files/read/cloud_storage.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

TEST(CloudStorageTest, TellsHowManyFilesLieHere) {
  const Sandbox sandbox;
  sandbox.write("OneDrive/here.txt", "x");
  sandbox.write("OneDrive/empty.txt", "");
  sandbox.write("OneDrive/.report.pdf.icloud", "x");
  sandbox.write("OneDrive/folder/not counted", "x");
  // Growing an empty file to 1000 bytes gives it a size without stored data, so it looks like a
  // file kept elsewhere. empty.txt has no data either, but with size 0 it counts as here.
  fs::resize_file(sandbox.write("OneDrive/away.txt", ""), 1000);
  fs::create_symlink("here.txt", sandbox / "OneDrive/link");
  EXPECT_EQ(json::to_json_string(check_cloud_storage(sandbox / "OneDrive")),
            R"({"isCloudStorage":true,"isExternalDrive":false,"provider":"OneDrive","totalFiles":4,)"
            R"("availableLocally":2,"cloudOnlyFiles":[".report.pdf.icloud","away.txt"],"canProceed":true,)"
            R"("message":"Path is in OneDrive cloud storage. 2 of 4 files available locally."})");
}

TEST(CloudStorageTest, GoesOnWhereFilesLieHere) {
  const Sandbox sandbox;
  for (const char* folder : {"plain", "onedrive", "My Drive"}) fs::create_directories(sandbox / folder);
  EXPECT_TRUE(check_cloud_storage(sandbox / "plain").can_proceed);
  EXPECT_EQ(check_cloud_storage(sandbox / "onedrive").provider, std::nullopt);
  // This cloud folder holds no files and cannot proceed, whereas 2 of 4 files were enough above.
  EXPECT_FALSE(check_cloud_storage(sandbox / "My Drive").can_proceed);
  EXPECT_THROW(check_cloud_storage(sandbox / "none"), Error);

  const CloudStorageCheck disk = check_cloud_storage("/mnt");
  EXPECT_TRUE(disk.is_external_drive);
  EXPECT_EQ(disk.message, "Path is on an external drive.");
}

}  // namespace
}  // namespace quorva
