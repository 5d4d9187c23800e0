#include "os/machine_identity.h"

#include <gtest/gtest.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(MachineIdentity, TakesTheFirstSourceThatSaysWhichComputerThisIs) {
  Sandbox root;
  EXPECT_EQ(machine_identity(root.path(), "").size(), 14u);
  EXPECT_EQ(machine_identity(root.path(), "desk"), "desk");

  root.write("var/lib/dbus/machine-id", "0123\n");
  EXPECT_EQ(machine_identity(root.path(), "desk"), "0123");

  root.write("etc/machine-id", "uninitialized\n");
  EXPECT_EQ(machine_identity(root.path(), "desk"), "0123");

  root.write("etc/machine-id", "4567\n");
  EXPECT_EQ(machine_identity(root.path(), "desk"), "4567");
}

}  // namespace
}  // namespace quorva
