#include <gtest/gtest.h>

#include "service/accounts/office.h"
#include "tests/sandbox.h"

namespace quorva::service {
namespace {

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
}

}  // namespace
}  // namespace quorva::service
