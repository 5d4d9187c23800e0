/*
 * Walks through a table of files that differ in content and reading status, and checks the reason
 * that tell_missing_text leaves in the facts of each as noText. It also checks whether has_no_text
 * then takes the lack of text as final.
 */
#include "sort/prepare/missing_text.h"

#include <gtest/gtest.h>

#include "tests/documents/text/office_files.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(MissingText, ModelsHearWhyADocumentSaysNothing) {
  // An Office file encrypted with a password carries these two streams, so the reason can come
  // from the container although the status says no more than not_read.
  const std::string locked = compound_of({{u"EncryptionInfo", "cipher"}, {u"EncryptedPackage", "cipher"}});
  const struct {
    const char* name;
    std::string content;
    const char* status;
    const char* told;
    bool is_final;
  } rows[] = {
      {"a.docx", locked, "not_read", "locked with a password", true},
      {"b.docx", "no archive", "not_read", "does not open, may be damaged", true},
      {"c.txt", "Dear Ann", "not_read", "not read yet", false},
      {"d.txt", " ", "read_failed", "no words found, may be locked or damaged", true},
      {"e.txt", "", "empty_or_too_large", "empty file", true},
      {"f.txt", "Dear Ann", "extracted_content", "", false},
      {"g.jpg", "", "read_failed", "", false},
  };
  const Sandbox folder;
  for (const auto& [name, content, status, told, is_final] : rows) {
    const std::string path = folder.write(name, content);
    InputFile file = json::Value::Object{{"path", path},
                                         {"size", int64_t(content.size())},
                                         {"contentRequired", true},
                                         {"readinessReason", status}};
    FileContexts contexts;
    // Only a file with extracted text gets a summary. c.txt holds the same words as f.txt but has
    // none, so it is told as not read yet, and that is not final.
    if (std::string_view(status) == "extracted_content") contexts[path].summary = content;
    tell_missing_text(std::span(&file, 1), contexts, {});
    EXPECT_EQ(text_of(file.facts(), "noText"), told) << name;
    EXPECT_EQ(has_no_text(file), is_final) << name;
  }
}

}  // namespace
}  // namespace quorva
