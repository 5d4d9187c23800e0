#include "base/phrase.h"

#include <gtest/gtest.h>

#include "base/error.h"

namespace quorva {
namespace {

constexpr Phrase kGone{"folder.gone", "Directory does not exist: {folder}"};
constexpr Phrase kMoved{"files.moved", "{count} file went to {folder}.", "{count} files went to {folder}."};
constexpr Phrase kFailed{"sort.failed", "Could not sort: {cause}"};
constexpr Phrase kBusy{"scan.busy", "{program} is still searching.", Fixed("scan_error:busy")};
constexpr Phrase kLeft{"scan.left", "{count} folder is left.", "{count} folders are left.",
                       Fixed("left: {count}")};

TEST(PhraseTest, TheTextHoldsItsFacts) {
  const std::pair<Sentence, const char*> cases[] = {
      {{kGone, {{"folder", "/x"}}}, "Directory does not exist: /x"},
      {{kGone}, "Directory does not exist: {folder}"},
      {{kMoved, {{"count", 1}, {"folder", "A"}}}, "1 file went to A."},
      {{kMoved, {{"count", 12000}, {"folder", "A"}}}, "12,000 files went to A."},
      {{kMoved, {{"count", 0}, {"folder", "{count}"}}}, "0 files went to {count}."},
      {{kFailed, {{"cause", Sentence(kGone, {{"folder", "/{cause}"}})}}},
       "Could not sort: Directory does not exist: /{cause}"},
      {{Phrase("odd", "{ {count"), {{"count", 2}}}, "{ {count"},
      {{kBusy, {{"program", "Quorva"}}}, "scan_error:busy"},
      {{kLeft, {{"count", 1}}}, "left: 1"},
      {{kFailed, {{"cause", Sentence(kBusy)}}}, "Could not sort: scan_error:busy"},
  };
  for (const auto& [sentence, text] : cases) EXPECT_EQ(sentence.text, text);
}

TEST(PhraseTest, AnErrorIsKnownByItsPhraseAlsoWhenItIsCopied) {
  try {
    try {
      throw Error(kGone, {{"folder", "/x"}});
    } catch (const Error& error) {
      const Error copy = error;
      throw Error(kFailed, {{"cause", copy.sentence()}});
    }
  } catch (const Error& error) {
    EXPECT_TRUE(error.is(kFailed));
    EXPECT_FALSE(error.is(kGone));
    EXPECT_STREQ(error.what(), "Could not sort: Directory does not exist: /x");
  }
}

}  // namespace
}  // namespace quorva
