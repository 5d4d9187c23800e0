/*
 * Tables of inputs and expected results for the path logic around rules and the model's answers.
 * They cover how a path relates to a root, how an answer is held within a rule's folder, and which
 * folders the rules of a Space file into. The tests create none of the folders they name; the one
 * Sandbox just supplies a home directory.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "ai_step/folders/filed_folders.h"
#include "ai_step/folders/folder_keys.h"
#include "tests/rules/written.h"
#include "tests/sandbox.h"

namespace quorva::ai_step {
namespace {

using rules::move_to;
using rules::rule_of;
using testing::ElementsAre;

TEST(FolderKeys, PathsAreComparedByWholeNamesWhateverTheirSpelling) {
  const struct {
    const char* root;
    const char* path;
    std::optional<std::string> below;
  } cases[] = {
      {"/t/Space", "/t/Space/Inbox/a.pdf", "Inbox/a.pdf"},
      {"/t/Space/", "/t/space", ""},
      {"/t/Space", "/t/Space2/a.pdf", std::nullopt},
      {"/t/Space", "/t/Space\\Inbox", std::nullopt},
      {"/t/Caf\u00E9", "/t/Cafe\u0301/Bu\u0308ro", "Bu\u0308ro"},
      {"/t", "/t/\u0130stanbul/x", "\u0130stanbul/x"},  // Longer in lower case.
      {"", "/t/a", std::nullopt},
  };
  for (const auto& [root, path, below] : cases) {
    EXPECT_EQ(relative_path_under(root, path), below) << path;
    EXPECT_EQ(same_path(root, path), below == "") << path;
    EXPECT_EQ(is_inside_any_folder(path, {"/elsewhere", root}), below && below != "") << path;
  }
}

TEST(FolderKeys, AnAnswerIsKeptInsideTheFolderOfItsRule) {
  const std::pair<const char*, const char*> cases[] = {
      {"Clients/Birch/Contracts", "Clients/Birch/Contracts"},
      {"clients\\birch\\Contracts", "Clients/Birch/Contracts"},
      {"Birch/Contracts", "Clients/Birch/Contracts"},
      {"Contracts", "Clients/Birch/Contracts"},
      {"Clients/Birch/../../../etc", "Clients/Birch/etc"},
      {"Birch", "Clients/Birch"},
      {"Clients", "Clients/Birch"},
      {"clients/Other", "Clients/Birch"},
      {"Finance/2024", "Clients/Birch"},
      {"needs review", "Clients/Birch"},
      {"..", "Clients/Birch"},
  };
  // Parts that repeat the rule's folder are not doubled: `Birch/Contracts` gives
  // `Clients/Birch/Contracts`. The `..` parts are dropped, not followed, so the third
  // `Clients/...` case ends in `etc` below the rule's folder. An answer that leads elsewhere, or
  // names a folder above, falls back to the rule's folder.
  for (const auto& [answer, folder] : cases) {
    EXPECT_EQ(clamp_to_rule_folder(answer, "Clients/Birch", "Needs Review"), folder) << answer;
  }
}

TEST(FiledFolders, OfADestinationCountsWhatIsTheSameForEveryFile) {
  const Sandbox home;
  // `~` and `{DOCUMENTS}` are resolved from it, which is how two cases come out below `root`.
  setenv("HOME", home.path().c_str(), 1);
  const std::string root = home / "Documents/Inbox";
  const struct {
    const char* destination;
    std::vector<std::string> folders;
  } cases[] = {
      {"Invoices/{file.modified.year}", {root + "/Invoices"}},
      {"Clients\\Bakery/of {file.modified.year}/Bills", {root + "/Clients/Bakery"}},
      {"{path.applied}/Invoices/{entity.organization|Unsorted}", {root + "/Invoices"}},
      {"{DOCUMENTS}/Inbox/Scans", {root + "/Scans"}},
      {"~/Documents/Inbox//Scans/", {root + "/Scans"}},
      {"//data//Archive/", {"/data/Archive"}},
      {"{entity.organization|Unsorted}/Bills", {}},
      {"./Done", {}},
      {"{path.applied}/{file.extension}", {}},
      {"{DOCUMENTS}/{file.extension}", {}},  // It holds the Space.
      {"/{file.extension}", {}},
  };
  // A destination counts up to its first part that varies by file: `Clients\Bakery/of
  // {file.modified.year}/Bills` stops at `Clients/Bakery`. If nothing fixed is left below the
  // root, there is no folder.
  for (const auto& [destination, folders] : cases) {
    EXPECT_EQ(rule_move_destinations(root, {rule_of({}, {move_to(destination)})}), folders) << destination;
  }
}

TEST(FiledFolders, ReservedAreThoseOfEnabledRulesInsideTheSpaceEachOnce) {
  rules::Rule off = rule_of({}, {move_to("Old")});
  off.enabled = false;
  const rules::Rule rule = rule_of({}, {move_to("Invoices"), rules::rename_to("Names"), move_to("invoices"),
                                        move_to("/data/Archive"), move_to("Receipts/2024")});
  // `invoices` repeats `Invoices`, `/data/Archive` lies outside the Space, and a rename names no
  // folder.
  EXPECT_THAT(reserved_rule_folders("/data/In", {off, rule}), ElementsAre("Invoices", "Receipts/2024"));
}

}  // namespace
}  // namespace quorva::ai_step
