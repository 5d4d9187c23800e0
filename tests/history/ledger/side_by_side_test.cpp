// Runs that move files and folders at the same time: whatever order they come in, each can be undone, and in
// any order.
#include <gmock/gmock.h>

#include <thread>

#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

class SideBySide : public UndoTestBase, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    for (const char* file : {"Clients/old", "scan 1", "scan 2", "scan 3", "scan 4"}) put(file, file);
    before_ = tree();
  }
  LedgerMove filing(const std::string& scan) {
    return {.from = folder / scan, .to = folder / "Clients" / scan};
  }
  void undo_both(const std::string& one, const std::string& other) {
    for (int round = 0; round < 2; ++round) {  // Another folder may have had the place of the first one.
      for (const std::string& run : {GetParam() ? one : other, GetParam() ? other : one})
        if (get_session_status(db, run) != "undone") undo(run);
    }
    EXPECT_EQ(tree(), before_);
  }
  std::vector<std::string> before_;
};

TEST_P(SideBySide, AFolderMovesWhileASortFilesIntoIt) {
  LedgerRun files(*db, {.id = "files", .folder = folder, .prompt = {}});
  std::string move;
  files.move_all({filing("scan 1"), filing("scan 2"), filing("scan 3"), filing("scan 4")}, {},
                 [&](size_t i, const LedgerMoveResult&) {
                   if (i == 1) move = sort({{"Clients", "Archive/Clients"}});
                 });
  EXPECT_EQ(files.close().moved, 4u);
  EXPECT_THAT(tree(), testing::ElementsAre("Archive/Clients/old: Clients/old",
                                           "Archive/Clients/scan 1: scan 1", "Archive/Clients/scan 2: scan 2",
                                           "Clients/scan 3: scan 3", "Clients/scan 4: scan 4"));
  undo_both("files", move);
}

TEST_P(SideBySide, ASortBeginsToFileIntoAFolderThatIsAboutToMove) {
  std::thread other;
  LedgerRun moves(*db, {.id = "move", .folder = folder, .prompt = {}});
  moves.move({.from = folder / "Clients", .to = folder / "Archive/Clients", .may_move = [&] {
                other = std::thread([&] {
                  LedgerRun files(*db, {.id = "files", .folder = folder, .prompt = {}});
                  files.move(filing("scan 1"));
                });
                std::this_thread::sleep_for(100ms);
                return true;
              }});
  moves.close();
  other.join();
  undo_both("files", "move");
}

INSTANTIATE_TEST_SUITE_P(FirstTheFiles, SideBySide, testing::Bool());

}  // namespace
}  // namespace quorva
