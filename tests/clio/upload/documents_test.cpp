/*
 * Checks that document names are shortened by bytes, not characters, and where the cut falls.
 */
#include "clio/upload/documents.h"

#include <gtest/gtest.h>

namespace quorva::clio {
namespace {

TEST(DocumentsTest, ALongNameKeepsItsExtensionAndNoHalfCharacter) {
  const auto a = [](size_t count) { return std::string(count, 'a'); };
  // A limit of 255 bytes leaves 251 before ".pdf"; 250 letters and a two-byte é would need 252, so
  // the é goes whole.
  const std::pair<std::string, std::string> cases[] = {
      {a(251) + ".pdf", a(251) + ".pdf"},
      {a(296) + ".pdf", a(251) + ".pdf"},
      {a(250) + "éé.pdf", a(250) + ".pdf"},
      {"." + a(299), "." + a(254)},
      {a(254) + "é", a(254)},
      {"b." + a(259), "." + a(259)},
  };
  for (const auto& [name, cut] : cases) EXPECT_EQ(truncate_document_name(name), cut) << name;
}

}  // namespace
}  // namespace quorva::clio
