#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "service/accounts/office.h"
#include "tests/sandbox.h"

namespace {

int reads_until_failure = 0;  // Of databases. At 0 none fails.

}  // namespace

extern "C" ssize_t pread64(int file, void* bytes, size_t count, off64_t place) {
  static const auto real = reinterpret_cast<decltype(&pread64)>(dlsym(RTLD_NEXT, "pread64"));
  if (reads_until_failure > 0) {
    std::error_code unknown;
    const auto path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), unknown);
    if (path.filename().native().starts_with("service.db") && --reads_until_failure == 0) {
      errno = EIO;
      return -1;
    }
  }
  return real(file, bytes, count, place);
}

namespace quorva::service {
namespace {

TEST(OfficeTest, NoSingleFailedReadCostsTheAccounts) {
  const Sandbox folder;
  Office(folder.path()).accounts.create("anna@example.org", "correct horse", "", "");
  int step = 0;
  do {
    reads_until_failure = ++step;
    try {
      const Office office(folder.path());
      EXPECT_TRUE(office.accounts.find_email("anna@example.org")) << "at read " << step;
    } catch (const Error&) {
      // Quorva starts the service again.
    }
  } while (reads_until_failure == 0);
  EXPECT_GT(step, 5);
  reads_until_failure = 0;
  EXPECT_TRUE(Office(folder.path()).accounts.find_email("anna@example.org"));
  EXPECT_FALSE(std::filesystem::exists(folder / "service.db.unreadable-1"));
}

TEST(OfficeTest, DamagedAccountsAreKeptAsideAndNewOnesCanBeMade) {
  const Sandbox folder;
  const std::string damaged(5000, 'x');
  folder.write("service.db", damaged);
  folder.write("service.db-wal", damaged);
  for (int start = 0; start < 2; ++start) {
    Office office(folder.path());
    if (start == 0) office.accounts.create("anna@example.org", "correct horse", "", "");
    EXPECT_TRUE(office.accounts.find_email("anna@example.org"));
  }
  EXPECT_EQ(folder.read("service.db.unreadable-1"), damaged);
  EXPECT_EQ(folder.read("service.db.unreadable-1-wal"), damaged);
}

}  // namespace
}  // namespace quorva::service
