/*
 * Checks how a file is put into words for a model: as a JSON entry, as one short line, and as part
 * of a digest of many files' contents. The cases build file facts, add a context of names and
 * summary where one is wanted, and compare exact text or the parsed entry. Both entry writers have
 * one signature, so some cases run them in turn.
 */
#include "sort/planners/prompt_entries.h"

#include <gtest/gtest.h>

#include "tests/sort/input_file.h"

namespace quorva {
namespace {

FilePromptContext context(std::vector<PromptEntityRef> entities, std::optional<std::string> summary = {}) {
  return {std::move(entities), std::move(summary)};
}

TEST(PromptEntriesTest, AnEntryTellsWhatModelsNeedInTheirWords) {
  // The given fileId "x" gives way to the path below the sorted folder. "+1700000000" is read as a
  // number and becomes 2023-11-14, while "-5" is no usable time and drops out, as do accessedAt
  // and readiness.
  const json::Value file = input_file("Bills/a.pdf", {{"fileId", "x"},
                                                      {"createdAt", "+1700000000"},
                                                      {"modifiedAt", "-5"},
                                                      {"accessedAt", "1700000000"},
                                                      {"exifDatetimeOriginal", "2023:05:17 14:02:11"},
                                                      {"readiness", "unreadable"},
                                                      {"size", 7}});
  EXPECT_EQ(file_prompt_entry(file, nullptr),
            R"({"createdAt":"2023-11-14","exifDatetimeOriginal":"2023-05-17","fileId":"Bills/a.pdf",)"
            R"("name":"a.pdf","relativeDir":"Bills","size":7})");
  EXPECT_EQ(file_prompt_entry(json::Value("a.pdf"), nullptr), R"("a.pdf")");

  // A date of digits and colons is rewritten; the other strings and the number 7 come through
  // unchanged. In "2023:05:1é" the tenth byte is the first half of é, so a cut at ten bytes would
  // break the letter.
  const struct {
    json::Value taken;
    json::Value told;
  } times[] = {
      {"2023:05:17", "2023-05-17"},
      {"2023-05-17 10:00", "2023-05-17 10:00"},
      {"17/05/2023", "17/05/2023"},
      {"2023:05:1é", "2023:05:1é"},
      {"", ""},
      {7, 7},
  };
  for (const auto& [taken, told] : times) {
    const auto entry =
        json::parse(file_prompt_entry(input_file("a", {{"exifDatetimeOriginal", taken}}), nullptr));
    EXPECT_EQ(*entry.find("exifDatetimeOriginal"), told);
  }
}

TEST(PromptEntriesTest, NewNamesCanFollowTheOrderWithinADay) {
  // Both times lie on one day, 1700000400 being 22:20:00 UTC, so here the clock time is told too.
  // The creation, 100 seconds after the change, is dropped.
  const json::Value scan =
      input_file("scan.pdf", {{"createdAt", "1700000500"}, {"modifiedAt", "1700000400"}});
  const json::Value photo = input_file("a.jpg", {{"exifDatetimeOriginal", "2023:05:17 14:02:11"}});
  EXPECT_EQ(file_prompt_entry_with_preview(scan, nullptr),
            R"({"fileId":"scan.pdf","modifiedAt":"2023-11-14 22:20:00","name":"scan.pdf"})");
  EXPECT_EQ(file_prompt_entry_with_preview(photo, nullptr),
            R"({"exifDatetimeOriginal":"2023-05-17 14:02:11","fileId":"a.jpg","name":"a.jpg"})");
}

// The day when a copy came to this disk once led models to sort old letters into the present year.
TEST(PromptEntriesTest, ADayOrTypeThatSaysNothingNewIsLeftOut) {
  const auto keys_of = [](const json::Value& file) {
    std::string keys;
    const json::Value entry = json::parse(file_prompt_entry(file, nullptr));
    for (const char* key : {"createdAt", "modifiedAt", "extension", "mimeType"})
      if (entry.find(key)) keys += std::string(key) + " ";
    return keys;
  };
  const char* const old = "1600000000";
  const char* const recent = "1700000000";
  // A creation after the last change tells of a copy, so it goes; one before it stays. With "?" as
  // the change there is nothing to compare with, and the creation stays too.
  EXPECT_EQ(keys_of(input_file("a", {{"createdAt", recent}, {"modifiedAt", old}})), "modifiedAt ");
  EXPECT_EQ(keys_of(input_file("a", {{"createdAt", old}, {"modifiedAt", recent}})), "createdAt modifiedAt ");
  EXPECT_EQ(keys_of(input_file("a", {{"createdAt", recent}, {"modifiedAt", "?"}})), "createdAt ");
  EXPECT_EQ(keys_of(input_file("a.pdf", {{"extension", ".pdf"}, {"mimeType", "application/pdf"}})), "");
  EXPECT_EQ(keys_of(input_file("a", {{"extension", ""}, {"mimeType", "application/pdf"}})), "mimeType ");
}

// How much of a file's words a model gets, in letters.
TEST(PromptEntriesTest, AFileSpeaksForItselfOnlyAsFarAsNeeded) {
  const FilePromptContext named = context({{"Kestrel", "organization"}}, std::string(2000, 's'));
  // The cut comes before the trimming: the first 300 letters include the space, so 299 remain, and
  // 999 of 1000.
  const FilePromptContext only_summary = context({}, " " + std::string(2000, 's'));
  const FilePromptContext only_names = context({{"Kestrel", "organization"}});
  // A summary is taken before the file's own preview, up to 300 letters, or 1000 where a new name
  // is wanted. Without a summary the preview of 500 letters serves, cut to 300 or whole.
  const struct {
    const FilePromptContext* context;
    size_t letters;
    size_t letters_for_new_name;
    bool has_names;
  } rows[] = {
      {nullptr, 300, 500, false},
      {&named, 300, 1000, true},
      {&only_summary, 299, 999, false},
      {&only_names, 300, 500, true},
  };
  const json::Value file = input_file("a.txt", {{"contentPreview", std::string(500, 'p')}});
  for (const auto& row : rows) {
    for (const bool new_name : {false, true}) {
      const auto write = new_name ? file_prompt_entry_with_preview : file_prompt_entry;
      const size_t letters = new_name ? row.letters_for_new_name : row.letters;
      const json::Value entry = json::parse(write(file, row.context));
      const std::string* snippet = entry.text_at("/contentSnippet");
      EXPECT_EQ(snippet ? snippet->size() : 0, letters);
      EXPECT_EQ(entry.find("entities") != nullptr, row.has_names);
      EXPECT_EQ(entry.find("contentPreview"), nullptr);
    }
  }
  EXPECT_EQ(json::parse(file_prompt_entry(file, &only_names))
                .find("entities")
                ->at("/0/kind")
                ->get<std::string>()
                ->size(),
            12u);
}

TEST(PromptEntriesTest, PersonalNumbersStayHere) {
  const std::string text = "His number is 536-22-8745.";
  const FilePromptContext known = context({{"Ann", "person"}}, text);
  const json::Value file = input_file("a.txt", {{"content_preview", text}, {"summary", text}});
  // The cast gives both elements of the braces one type; a bare nullptr beside &known could not be
  // deduced. Without a context the text comes from the file's own facts.
  for (const FilePromptContext* context : {static_cast<const FilePromptContext*>(nullptr), &known}) {
    for (const auto write : {file_prompt_entry, file_prompt_entry_with_preview}) {
      const std::string entry = write(file, context);
      EXPECT_EQ(entry.find("8745"), std::string::npos) << entry;
      EXPECT_NE(entry.find("[REDACTED:SSN]"), std::string::npos) << entry;
    }
  }
}

TEST(PromptEntriesTest, NoNumberGoesOutByHalves) {
  // The number begins at letters + 6 and is 19 long, so the limit of 300 falls behind it, inside
  // it and before it. With 280, a cut made first would keep 14 of its characters, which no longer
  // look like a card; so it must be replaced before the text is shortened.
  for (size_t letters = 270; letters < 300; ++letters) {
    const std::string text = std::string(letters, 'a') + " card 4111 1111 1111 1111 for you";
    const std::string entry = file_prompt_entry(input_file("a.txt", {{"contentPreview", text}}), nullptr);
    EXPECT_EQ(entry.find("411"), std::string::npos) << entry;
  }
}

TEST(PromptEntriesTest, ShortLinesTellDatePlaceAndFolder) {
  // Time "0" gives no date, and a path without a directory gives no folder. The last row has no
  // name, so its line begins with the space, and its backslash is part of the folder's name.
  const struct {
    json::Value file;
    const char* line;
  } rows[] = {
      {input_file(
           "Bills/a.txt",
           {{"modifiedAt", "1700000000"}, {"exifLocationCity", "Lyon"}, {"exifLocationCountry", "France"}}),
       "a.txt (modified: 2023-11-14, place: Lyon, France, folder: Bills)"},
      {json::Value::Object{{"name", "a.txt"}, {"path", "a.txt"}, {"modifiedAt", "0"}}, "a.txt"},
      {json::Value::Object{{"path", R"(/in/a\b/c)"}}, R"( (folder: a\b))"},
  };
  for (const auto& [file, line] : rows) EXPECT_EQ(compact_file_line(file), line);
}

TEST(PromptEntriesTest, TheDigestNamesThoseWhomMostFilesMention) {
  FileContexts contexts;
  EXPECT_EQ(content_digest_text(contexts), std::nullopt);
  contexts["a"] = context({{"tax", "topic"}});
  EXPECT_EQ(content_digest_text(contexts), std::nullopt);
  // O10 to O25 are 16 organizations, one more than the line has room for. O25 leads with two
  // files, O10 to O23 follow by name, and O24 falls out.
  for (int n = 0; n < 16; ++n)
    contexts["b"].entities.push_back({"O" + std::to_string(10 + n), "organization"});
  contexts["b"].entities.push_back({"baker", "person"});
  contexts["b"].entities.push_back({"Baker", "person"});
  // Twice in one file counts once, so O25 ends with 2 files, not 3.
  contexts["c"] = context({{"O25", "organization"}, {"O25", "organization"}});
  EXPECT_EQ(
      content_digest_text(contexts),
      "Content digest (entities extracted from the files' contents, with how many files mention each):\n"
      "- Organizations: O25 (2 files), O10 (1 files), O11 (1 files), O12 (1 files), O13 (1 files), O14 (1 "
      "files), "
      "O15 (1 files), O16 (1 files), O17 (1 files), O18 (1 files), O19 (1 files), O20 (1 files), O21 (1 "
      "files), "
      "O22 (1 files), O23 (1 files)\n"
      "- People: Baker (1 files), baker (1 files)");
}

}  // namespace
}  // namespace quorva
