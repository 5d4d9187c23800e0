/*
 * Cuts a list of 1205 folders down to a limit of 100 and checks what is left: the upper folders,
 * and deep ones whose names share words with a file's name or summary. A limit as long as the list
 * gives it back unchanged and in order.
 */
#include "sort/planners/folders_to_tell.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::Contains;
using testing::Not;
using testing::SizeIs;

// An archive of 300 clients with 3 folders each, and a few folders at its end.
TEST(FoldersToTellTest, OfALongListTheUpperOnesAndThoseOfTheFilesAreTold) {
  std::vector<std::string> folders{"Clients", "Staff", "Taxes"};
  for (int n = 0; n < 300; ++n) {
    const std::string client = fmt::format("Clients/Client{}", n);
    for (const char* kind : {"", "/Invoices", "/Letters", "/Drafts"}) folders.push_back(client + kind);
  }
  // The file's name says "Zoe", so an accent must not hide the match.
  folders.push_back("Clients/Client250/Zoë Weber");
  folders.push_back("Clients/Client251/School Roof");
  const std::vector<InputFile> files{input_file("invoice Zoe Weber.pdf"), input_file("scan.pdf")};
  FileContexts contexts;
  // The name "scan.pdf" tells nothing; this summary alone leads to "School Roof", and it has the
  // plural.
  contexts["/in/scan.pdf"].summary = "Planning permission for the school roofs";

  EXPECT_EQ(folders_to_tell(folders, files, contexts, folders.size()), folders);
  const std::vector<std::string> told = folders_to_tell(folders, files, contexts, 100);
  EXPECT_THAT(told, SizeIs(100));
  for (const char* folder :
       {"Staff", "Taxes", "Clients/Client250/Zoë Weber", "Clients/Client251/School Roof"})
    EXPECT_THAT(told, Contains(folder));
  EXPECT_THAT(told, Not(Contains("Clients/Client7/Drafts")));
}

}  // namespace
}  // namespace quorva
