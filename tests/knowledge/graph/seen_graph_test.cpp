/*
 * Checks that graph queries made through seen_graph pass over the files of a watched folder that
 * is away, while the same query on the plain database still counts them. The fixture makes a real
 * folder and stores two people who are mentioned in it. The tests then move the folder or record
 * it as a mount point, and ask again with a new seen_graph each time.
 */
#include "knowledge/graph/seen_graph.h"

#include <fmt/format.h>

#include "db/index/file_index.h"
#include "db/settings.h"
#include "knowledge/graph/entity_relations.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/file_views.h"
#include "knowledge/graph/graph_views.h"
#include "tests/knowledge/graph/small_graph.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class SeenGraph : public SmallGraph {
 protected:
  void SetUp() override {
    std::filesystem::create_directory(folder);
    // Only the folder is created on disk, not the letter, so the answers depend on the folder's
    // presence.
    const std::string inside = folder.native() + "/letter.txt";
    // It starts with the same characters as the watched folder, so a bare prefix comparison would
    // wrongly take it in.
    const std::string beside = folder.native() + " 2/letter.txt";  // Of a folder that nobody watches.
    entity("Ann", "person", {inside, beside});
    entity("Bob", "person", {inside});
    relate("Ann", "knows", "Bob", inside);
    upsert_indexed_file(*db, inside, "", 0, 0, 1);
  }

  // "Ann: 2" for each that is listed.
  std::vector<std::string> counted() {
    std::vector<std::string> texts;
    for (const EntityRecord& entity : all_entities(seen_graph(*db, watched), 10))
      texts.push_back(fmt::format("{}: {}", entity.name, entity.mention_count.value_or(0)));
    return texts;
  }

  // The apostrophe would end an SQL string early if the path were pasted into a statement
  // unquoted.
  const std::filesystem::path folder = sandbox / "Bob's letters";
  const WatchedFolders watched{[this] { return std::vector<WatchedFolder>{{folder, "Letters"}}; }};
};

TEST_F(SeenGraph, CountsNoFileOfAWatchedFolderThatIsGoneUntilItIsBack) {
  EXPECT_THAT(counted(), ElementsAre("Ann: 2", "Bob: 1"));

  // Ann keeps her mention in the unwatched folder, so she drops from 2 to 1. Bob has no other
  // mention and is not listed.
  std::filesystem::rename(folder, sandbox / "moved");
  EXPECT_THAT(counted(), ElementsAre("Ann: 1"));
  EXPECT_EQ(kg_stats(seen_graph(*db, watched)).file_count, 1);
  EXPECT_THAT(entity_files(seen_graph(*db, watched), "Bob"), IsEmpty());
  EXPECT_THAT(entity_relations(seen_graph(*db, watched), "Ann"), IsEmpty());
  EXPECT_THAT(each(graph_data(seen_graph(*db, watched), 10).nodes, &EntityRecord::name), ElementsAre("Ann"));
  EXPECT_EQ(space_stats(seen_graph(*db, watched), folder.native()).file_count, 0);
  EXPECT_EQ(kg_stats(*db).file_count, 2) << "nothing is forgotten";

  std::filesystem::rename(sandbox / "moved", folder);
  EXPECT_THAT(counted(), ElementsAre("Ann: 2", "Bob: 1"));
}

// An unmounted drive may leave an empty folder behind.
TEST_F(SeenGraph, CountsNoFileOfADriveThatIsAway) {
  // The folder still exists here and is empty, so this setting alone turns Ann's 2 into 1.
  write_setting(*db, "mount_points_seen", fmt::format(R"(["{}"])", folder.native()));
  EXPECT_THAT(counted(), ElementsAre("Ann: 1"));
}

}  // namespace
}  // namespace quorva
