/*
 * Takes single files through a whole reading and then asks what a walk would do with them next.
 * ingest_file_into_graph extracts the words, has a card made by the pool and stores both;
 * classify_for_ingest compares the file with what was stored. The model is a function in the
 * fixture that first runs while_asked_, so a test can change the file or fail at that very moment.
 * Between readings the tests alter bytes, size or time separately, because each of them takes part
 * in the decision.
 */
#include "knowledge/reading/file_reading.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"
#include "db/settings.h"
#include "documents/ocr/installation.h"
#include "knowledge/graph/file_summary.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/content_signals.h"
#include "knowledge/reading/ingest_walk.h"
#include "knowledge/reading/reading_memory.h"
#include "tests/documents/facts/photo.h"
#include "tests/documents/pdf/pdf_file.h"

namespace quorva {
namespace {

using testing::ElementsAre;

// Long enough for the model to be asked. "A letter that is lost enough" has the same 28 bytes, so
// later tests can swap the two without a change of size.
constexpr const char* kLetter = "A letter that is long enough";

const Sandbox& programs() {
  static const Sandbox all;  // Their folder is set once for the whole process.
  set_ocr_assets_dir(all.path());
  return all;
}

// Fixture with a database, a pool and a model that replies at once, for one file at a time.
class Reading : public testing::Test {
 protected:
  void SetUp() override {
    write_setting(database_, "tos_accepted", "true");
    write_setting(database_, "content_analysis_enabled", "true");
  }

  // Reads with a crew of one. Run is qualified because testing::Test has a member of that name,
  // which would be found first.
  IngestFileOutcome read(const std::string& path, const quorva::Run& run = {}) {
    const CardPool::Crew alone(cards_, 1);
    return ingest_file_into_graph({*database_, ocr_, cards_, writes_, left_cards_}, {},
                                  {path, true, &alone, {}}, run);
  }
  // The file must exist, since the facts are used unchecked. They are taken anew at each call.
  FileState state_of(const std::string& path) {
    return {path, file_facts(path)->modified, file_facts(path)->size};
  }
  IngestClass class_of(const std::string& path) {
    const OcrConditions ocr(database_);
    return classify_for_ingest(*database_, state_of(path), ocr);
  }
  // One hour back from its present time; bytes and size stay.
  void shift_time(const std::string& path) {
    std::filesystem::last_write_time(path, std::filesystem::last_write_time(path) - std::chrono::hours(1));
  }

  // First of the members, so that the programs' folder is set before ocr_ is built.
  const Sandbox& programs_ = programs();
  Sandbox box_;
  // The members below keep to this order because they are built from the database, and are
  // destroyed before it.
  std::shared_ptr<Database> database_ = Database::open(box_ / "quorva.db", {});
  OcrService ocr_{*database_};
  JointWrites writes_{*database_};
  LeftCards left_cards_;
  // Declared before cards_, whose function calls it, so that it exists for as long as the pool
  // does.
  std::function<void(const quorva::Run&)> while_asked_ = [](const quorva::Run&) {};
  CardPool cards_{[this](const LLMRequest&, const quorva::Run& run) {
    while_asked_(run);
    // The reply lists no entities, but its doc_type alone gives the file a mention. Later tests
    // rely on that when they look into entity_mentions.
    return R"({"files": [{"file": "a.txt", "doc_type": "letter"}]})";
  }};
};

TEST_F(Reading, AFileIsReadAgainOnlyWhenItsBytesHaveChanged) {
  const std::string file = box_.write("a.txt", kLetter);
  EXPECT_EQ(class_of(file), IngestClass::kIngest);
  read(file);
  // A new time by itself proves nothing: the bytes are the same, so the file stays unchanged.
  shift_time(file);
  EXPECT_EQ(class_of(file), IngestClass::kUnchanged);

  read(file);
  const auto time = std::filesystem::last_write_time(file);
  box_.write("a.txt", "Another letter, of another size");
  // With the old time put back, only the size (31 bytes after 28) betrays the edit.
  std::filesystem::last_write_time(file, time);
  EXPECT_EQ(class_of(file), IngestClass::kIngest);

  // Blanks alone count as no text, and once they have been read the file is unreadable rather than
  // waiting.
  box_.write("a.txt", "   ");
  read(file);
  EXPECT_EQ(class_of(file), IngestClass::kUnreadable);
}

TEST_F(Reading, AnEditInTheSecondOfTheReadingIsSeenAlthoughTimeAndSizeStay) {
  // The clock stands still, so the file's time and the reading fall into the same second.
  const FixedClock clock(wall_now());
  const std::string file = box_.write("a.txt", kLetter);
  const auto time = std::chrono::file_clock::from_sys(wall_now());
  std::filesystem::last_write_time(file, time);
  read(file);
  EXPECT_EQ(class_of(file), IngestClass::kUnchanged);

  // The same length and then the same time: neither shows the edit, so the content itself has to
  // be compared.
  box_.write("a.txt", "A letter that is lost enough");
  std::filesystem::last_write_time(file, time);
  EXPECT_TRUE(has_hidden_edit(*database_, state_of(file)));
  EXPECT_EQ(class_of(file), IngestClass::kIngest);
}

TEST_F(Reading, AnEditWhileTheModelThinksIsSeenAlthoughSecondAndSizeStay) {
  // Ten seconds back, so that the second of the edit is not the second of the reading, which the
  // test before covers.
  const auto second = std::chrono::floor<std::chrono::seconds>(wall_now()) - std::chrono::seconds(10);
  const auto write = [&](const char* text, std::chrono::milliseconds after) {
    const std::string file = box_.write("a.txt", text);
    std::filesystem::last_write_time(file, std::chrono::file_clock::from_sys(second + after));
    return file;
  };
  const std::string file = write(kLetter, std::chrono::milliseconds(100));
  // Runs after the words were taken and before the card is stored. The times .1 and .9 lie in one
  // second, and the length is the same again.
  while_asked_ = [&](const quorva::Run&) {
    write("A letter that is lost enough", std::chrono::milliseconds(900));
  };
  read(file);
  EXPECT_EQ(class_of(file), IngestClass::kIngest);
}

TEST_F(Reading, TimeThatRunsOutAtTheModelIsNoStrikeAndKeepsTheWords) {
  while_asked_ = [](const quorva::Run& run) {
    // Stops the run as a time limit would and leaves by exception, so no reply arrives.
    run.stop("time limit");
    throw Stopped();
  };
  const std::string file = box_.write("a.txt", kLetter);
  EXPECT_TRUE(std::holds_alternative<TimedOut>(read(file)));
  EXPECT_EQ(ingest_failure_strikes(database_, file), 0);
  // The words were stored before the model was asked for its card, so only the card is still owed.
  EXPECT_EQ(class_of(file), IngestClass::kWordsOnly);

  // A file not read at all goes before one that lacks only its card, even though it lies deeper.
  const std::string deeper = box_.write("below/b.txt", kLetter);
  EXPECT_THAT(ingest_walk(*database_, box_.path(), 10, std::nullopt).paths, ElementsAre(deeper, file));
}

TEST_F(Reading, OnlyItsTimeLimitIsHeldAgainstAFileWhoseReadingIsStopped) {
  const std::string file = box_.write("a.pdf", "%PDF-1.4");
  for (const auto& [reason, strikes] :
       {std::pair<std::string_view, int>{"end", 0}, {quorva::Run::kTimeLimit, 1}}) {
    const quorva::Run run;
    // Stopped before the reading begins. Both reasons end as TimedOut, but the first adds no
    // strike, so the file may be tried again without harm.
    run.stop(std::string(reason));
    EXPECT_TRUE(std::holds_alternative<TimedOut>(read(file, run)));
    EXPECT_EQ(ingest_failure_strikes(database_, file), strikes) << reason;
  }
}

TEST_F(Reading, NothingIsStoredOfAFileThatWasReplacedOrWhoseCardCannotBeWritten) {
  const std::string file = box_.write("a.txt", kLetter);
  while_asked_ = [&](const quorva::Run&) {
    // A rename puts another file under the path in one step, while the card for the old content is
    // being made.
    std::filesystem::rename(box_.write("other", "Somebody else's letter"), file);
  };
  EXPECT_EQ(std::get<IngestError>(read(file)).kind, IngestError::kFileVanished);

  while_asked_ = [](const quorva::Run&) {};
  // Fails the card while it is being written. The words must not stay either, unlike after a
  // failure of the model, where they are kept.
  Connection(database_).batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON entities BEGIN SELECT RAISE(ABORT, 'full'); END");
  EXPECT_EQ(std::get<IngestError>(read(file)).kind, IngestError::kGraphWriteFailed);
  EXPECT_FALSE(Connection(database_).exists("SELECT 1 FROM file_search UNION SELECT 1 FROM file_index"));
}

TEST_F(Reading, AnotherFileOfTheSameNameIsNotSortedByWhatTheFirstOneSaid) {
  const std::string file = box_.write("a.txt", kLetter);
  // The summary that would be used to sort the file, or "not read" when there is none that still
  // holds.
  const auto known = [&] {
    const FileContentSignal signal = get_file_content_signals(*database_, {file}).at(0);
    return signal.readiness == ContentReadiness::kReady ? *signal.summary : "not read";
  };
  read(file);
  EXPECT_EQ(known(), "Letter");
  // Only touched, so what was said of it is still true.
  shift_time(file);
  EXPECT_EQ(known(), "Letter");

  // The old card is still stored, but it belongs to other bytes and must not be used.
  box_.write("a.txt", "The invoice that was scanned next");
  shift_time(file);
  EXPECT_EQ(known(), "not read");
  EXPECT_THAT(content_analysis_context(*database_, {file}),
              ElementsAre(testing::Pair(file, ContentReadiness::kPending)));

  // Without a model the new words are stored all the same, and the old card must not survive
  // beside them.
  while_asked_ = [](const quorva::Run&) { throw LLMError(LLMError::kNetwork, "No model"); };
  // Put in by hand, because the fixed reply names no author that could be seen to vanish.
  Connection(database_).run("UPDATE file_index SET doc_author = 'Who wrote the letter'");
  read(file);
  EXPECT_EQ(known(), "The invoice that was scanned next");
  EXPECT_TRUE(
      Connection(database_).exists("SELECT 1 FROM file_index WHERE doc_type IS NULL AND doc_author IS NULL"));
}

TEST_F(Reading, NothingOfAWillIsSaidOfWhatTakesItsNameUnlessItWasOnlyTouched) {
  // Each file takes over the rows of a will. Only touched.txt has the same bytes as it, so only
  // there do summary, author and flags remain. IMG.jpg brings a camera of its own, and the others
  // end up with none.
  const struct {
    const char* name;
    std::string content;
    std::optional<std::string> summary = {};
    std::optional<std::string> camera = {};
  } cases[] = {{"IMG.jpg", holiday_exif().jpeg(), {}, "Canon"},
               {"Scan.pdf", locked_pdf()},
               {"blank.txt", " \n"},
               {"empty.txt", ""},
               {"touched.txt", kLetter, "An aunt's will", "Nikon"}};
  for (const auto& [name, content, summary, camera] : cases) {
    SCOPED_TRACE(name);
    const std::string will = box_.write("will.txt", kLetter);
    read(will);
    const std::string file = box_.write(name, content);
    // Both calls are needed to move what is known of the will to the new path, as after a rename:
    // one for the graph, one for the index. The file on the disk already has its own content.
    rekey_file_in_graph(*database_, will, file, "");
    rename_indexed_path(*database_, will, file);
    Connection(database_).run(
        "UPDATE file_index SET summary = 'An aunt''s will', doc_author = 'Aunt', sensitive_flags = 1,"
        " camera_make = 'Nikon' WHERE file_path = ?",
        file);

    // Gives the file another time than the stored one, so that its bytes have to decide.
    shift_time(file);
    read(file);
    // As a watched folder does, whose files count as read also when they have no text.
    const FileState state = state_of(file);
    upsert_indexed_file(*database_, file, "space", state.mtime, state.size, kExtractionVersion);
    EXPECT_EQ(read_file_summary_raw(*database_, file).summary, summary);
    const IndexedFileFacts facts = *file_metadata_row(*database_, file);
    EXPECT_EQ(facts.camera, camera);
    EXPECT_EQ(facts.doc_author.has_value(), summary.has_value());
    EXPECT_EQ(facts.sensitive_flags.has_value(), summary.has_value());
  }
}

TEST_F(Reading, WhomAnEarlierLetterNamedIsForgottenWhenTheModelHasNothingToSayOfTheNext) {
  const std::string file = box_.write("a.txt", kLetter);
  read(file);
  box_.write("a.txt", "A recipe that has nobody in it");
  // Read without a card, so the new words are in while the card is still owed.
  ingest_file_into_graph({*database_, ocr_, cards_, writes_, left_cards_}, {}, {file, false, nullptr, {}},
                         {});
  EXPECT_EQ(class_of(file), IngestClass::kWordsOnly);

  // "Well" cannot be parsed as a card. It is an answer nevertheless: the file counts as done and
  // is not asked about again, and the mention from the first letter goes.
  CardPool speechless([](const LLMRequest&, const quorva::Run&) { return "Well"; });
  const CardPool::Crew alone(speechless, 1);
  ingest_file_into_graph({*database_, ocr_, speechless, writes_, left_cards_}, {},
                         {file, true, &alone, {}, true}, {});
  EXPECT_EQ(class_of(file), IngestClass::kUnchanged);
  EXPECT_FALSE(Connection(database_).exists("SELECT 1 FROM entity_mentions"));
}

TEST_F(Reading, AFileWithoutTextIsNotFoundByWhatItSaidBefore) {
  const std::string file = box_.write("a.txt", kLetter);
  // True as long as either words or a mention are left.
  const auto is_found = [&] {
    return Connection(database_).exists(
        "SELECT 1 FROM file_search WHERE excerpt != '' UNION SELECT 1 FROM entity_mentions");
  };
  read(file);
  EXPECT_TRUE(is_found());
  const auto time = std::filesystem::last_write_time(file);
  // The file is read successfully but yields nothing, which has to clear both words and mentions.
  box_.write("a.txt", "\n");
  read(file);
  EXPECT_FALSE(is_found());

  // The bytes of the first reading are back, but its words are gone, so the file must not pass for
  // one that was merely touched.
  box_.write("a.txt", kLetter);
  std::filesystem::last_write_time(file, time - std::chrono::hours(1));
  EXPECT_EQ(class_of(file), IngestClass::kIngest);
}

TEST_F(Reading, AFileThatCanNoLongerBeReadIsNotFoundByWhatItSaidBefore) {
  const std::string file = box_.write("a.txt", kLetter);
  const auto is_found = [&] {
    return Connection(database_).exists(
        "SELECT 1 FROM file_search WHERE excerpt != '' UNION SELECT 1 FROM entity_mentions");
  };
  // It begins like a PDF but cannot be opened as one.
  const std::string pdf = box_.write("a.pdf", "%PDF-1.4 and nothing that is one");
  const auto turn_into_pdf = [&] {
    // As if it had been a good one.
    rekey_file_in_graph(*database_, file, pdf, "");
    rename_indexed_path(*database_, file, pdf);
    read(pdf);
  };
  // No reading takes place here; the walk by itself must clear what was known of a file that has
  // become empty.
  const auto empty = [&] {
    box_.write("a.txt", "");
    ingest_walk(*database_, box_.path(), 10, std::nullopt);
  };
  // The two lambdas have different types, so each is wrapped to fit into one list.
  for (const std::function<void()>& spoil :
       {std::function<void()>(turn_into_pdf), std::function<void()>(empty)}) {
    box_.write("a.txt", kLetter);
    read(file);
    EXPECT_TRUE(is_found());
    spoil();
    EXPECT_FALSE(is_found());
  }
}

TEST_F(Reading, AFewWordsAreFoundButNoModelIsAskedAboutThem) {
  const std::string file = box_.write("wifi.txt", kLetter);
  // The first reading leaves a mention, so that its removal by the second can be seen.
  read(file);
  // FAIL returns from the function it stands in, which works because this one returns nothing.
  while_asked_ = [](const quorva::Run&) { FAIL(); };
  // Too short for a card, yet still indexed word for word.
  box_.write("wifi.txt", "wifi: sunflower42");
  read(file);
  EXPECT_EQ(class_of(file), IngestClass::kUnchanged);
  EXPECT_TRUE(Connection(database_).exists("SELECT 1 FROM file_texts_fts ('sunflower42')"));
  EXPECT_FALSE(Connection(database_).exists("SELECT 1 FROM entity_mentions"));
}

TEST_F(Reading, AStampOrAFewWordsOnAScanCountBesideWhatIsRecognised) {
  // An image object with the proportions of a scanned page, added behind the finished PDF so that
  // a page with some text still counts as a scan.
  const std::string picture = "99 0 obj <</Subtype/Image/Width 1240/Height 1754>> stream endstream endobj";
  const auto words_after = [&](const std::string& words, const std::string& tesseract) {
    const std::string file =
        box_.write("scan.pdf", pdf_of({words_at(20, 40, words)}, "/MediaBox[0 0 400 100]") + picture);
    // A shell script stands in for the recognition program. It is removed after the reading
    // because the folder is shared by all tests of the process.
    const auto script = write_script(programs_, "tesseract", tesseract);
    read(file);
    std::filesystem::remove(script);
    const auto excerpt = Connection(database_).first("SELECT excerpt FROM file_search",
                                                     [](const Row& row) { return row.text(0); });
    return std::string(trim(excerpt.value_or("")));
  };
  const std::string stamp = "Scanned with the best of all apps";
  // The page's own words come first and the recognised ones after blank lines; neither replaces
  // the other.
  EXPECT_EQ(words_after(stamp, "echo 'Dear Ann, the rent is due'"),
            stamp + "\n\n\n\nDear Ann, the rent is due");
  // The script succeeds and prints nothing, so the scan is finished with the words it had.
  EXPECT_EQ(words_after("wifi 42", ":"), "wifi 42");
  EXPECT_EQ(class_of(box_ / "scan.pdf"), IngestClass::kUnchanged);
  // A failed recognition also keeps the words, but the file is not finished.
  EXPECT_EQ(words_after("wifi 4711", "exit 1"), "wifi 4711");
  EXPECT_EQ(class_of(box_ / "scan.pdf"), IngestClass::kIngest) << "recognition is tried once more";
}

TEST_F(Reading, AFileThatOnlyLacksItsCardIsNotReadAgain) {
  while_asked_ = [](const quorva::Run&) { throw LLMError(LLMError::kNetwork, "No model"); };
  const std::string file = box_.write("a.txt", kLetter);
  read(file);
  ASSERT_EQ(class_of(file), IngestClass::kWordsOnly);

  // These words are not in the file, so finding them in the prompt proves that the file was not
  // opened for its text again.
  Connection(database_).run("UPDATE file_search SET excerpt = 'the words that the index has'");
  std::string asked;
  // A pool of its own, because the fixture's function does not look at the request.
  CardPool cards([&](const LLMRequest& request, const quorva::Run&) {
    asked = request.user_prompt;
    return R"({"files": [{"file": "a.txt", "doc_type": "letter"}]})";
  });
  const CardPool::Crew alone(cards, 1);
  ingest_file_into_graph({*database_, ocr_, cards, writes_, left_cards_}, {}, {file, true, &alone, {}, true},
                         {});
  EXPECT_THAT(asked, testing::HasSubstr("the words that the index has"));
  EXPECT_EQ(class_of(file), IngestClass::kUnchanged);
  EXPECT_TRUE(Connection(database_).exists("SELECT 1 FROM file_index WHERE doc_type = 'letter'"));
}

TEST_F(Reading, TheWalkLearnsTheNamesOfAllFiles) {
  for (const char* name : {"in/song.mp3", "in/photos/beach.heic", "in/.hidden", "in/.git/config"})
    box_.write(name, "x");
  // The walk records names only for a folder whose reading has begun, as the end of this test
  // shows.
  remember_begun_reading(*database_, box_ / "in");
  // Stopped before it starts, so the walk must leave no names behind.
  const quorva::Run stopped;
  stopped.stop("stopped");
  ingest_walk(*database_, box_ / "in", 10, std::nullopt, stopped);
  EXPECT_FALSE(Connection(database_).exists("SELECT 1 FROM file_search"));
  // No file is chosen for reading, yet the two visible names are stored. The hidden file and the
  // content of .git are passed over.
  EXPECT_THAT(ingest_walk(*database_, box_ / "in", 10, std::nullopt).paths, testing::IsEmpty());
  EXPECT_THAT(
      Connection(database_).all("SELECT name FROM file_search", [](const Row& row) { return row.text(0); }),
      testing::UnorderedElementsAre("song.mp3", "beach.heic"));

  box_.write("in/later.mp3", "x");
  // With the begun reading forgotten, the next walk learns no new names.
  forget_wanted_readings(*database_, box_ / "in", [](auto&) { return false; });  // Its Space was deleted.
  ingest_walk(*database_, box_ / "in", 10, std::nullopt);
  EXPECT_FALSE(Connection(database_).exists("SELECT 1 FROM file_search WHERE name = 'later.mp3'"));
}

TEST_F(Reading, TwoStrikesHoldForAWeekOrUntilTheFileChanges) {
  const std::string file = box_.write("a.txt", kLetter);
  // Records one failure for the file as it is now and tells what becomes of it.
  const auto strike = [&] {
    record_failure(*database_, state_of(file), FailureKind::kExtractError);
    return class_of(file);
  };
  EXPECT_EQ(strike(), IngestClass::kIngest);
  EXPECT_EQ(strike(), IngestClass::kUnreadable);
  // A changed time makes the count start again: the next strike is the first, and only the one
  // after it blocks.
  shift_time(file);
  EXPECT_EQ(strike(), IngestClass::kIngest);
  EXPECT_EQ(strike(), IngestClass::kUnreadable);
  // Eight days is more than the week for which strikes hold.
  Connection(database_).run("UPDATE ingest_failures SET updated_at = datetime('now', '-8 days')");
  EXPECT_EQ(class_of(file), IngestClass::kIngest);
}

TEST_F(Reading, WhatGaveNothingIsReadAgainOnRequest) {
  // Each text gets a folder named after it, since both files are called a.txt.
  for (const char* text : {kLetter, "Short"}) read(box_.write(std::string(text) + "/a.txt", text));
  const auto selected = [&](const char* cutoff) {
    return ingest_walk(*database_, box_.path(), 10, cutoff).paths.size();
  };
  // The cutoff selects what was read before it. A date in the past finds nothing, one in the
  // future finds both.
  EXPECT_EQ(selected("2001-01-01T00:00:00Z"), 0u);
  EXPECT_EQ(selected("2999-01-01T00:00:00Z"), 2u);

  // Recognition is available but sees nothing. The photo is chosen once because it is new, and
  // after its reading not even the late cutoff makes the count 3.
  const auto script = write_script(programs_, "tesseract", ":");
  const std::string photo = box_.write("sea.jpg", holiday_exif().jpeg());
  EXPECT_EQ(selected("2001-01-01T00:00:00Z"), 1u);
  read(photo);
  EXPECT_EQ(selected("2999-01-01T00:00:00Z"), 2u) << "text recognition would see nothing again";
  // Left in the shared folder, it would also serve the tests that follow.
  std::filesystem::remove(script);
}

}  // namespace
}  // namespace quorva
