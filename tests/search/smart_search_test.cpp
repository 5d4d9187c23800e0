/*
 * Runs the smart search over files that lie in a sandbox and in its index, with a model whose
 * replies each test scripts. Most tests index files, pass a request and a reply to ask(), and
 * compare the lines it returns: a hit with its reasons, then the constraints that were given up.
 * Others call a single stage directly, such as the weighing of preferences, the typeahead or the
 * ranking for a handoff. Files stay indexed until the test ends, so a later request also sees what
 * was added for an earlier one.
 */
#include "search/smart_search.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "db/egress_log.h"
#include "search/index/file_matches.h"
#include "search/index/query_words.h"
#include "search/query/run_query.h"
#include "search/rank/candidates.h"
#include "search/recommendations.h"
#include "tests/search/indexed_files.h"

namespace quorva::search {
namespace {

class SmartSearch : public IndexedFiles {
 protected:
  // The folders that a query may name as its space. Only the test about space names fills the
  // list.
  WatchedFolders spaces;

  // "name: reason, reason" of each hit, and last the keys that were dropped.
  std::vector<std::string> ask(const char* request, std::deque<std::string> model_says) {
    // Replaces the whole queue, so a reply that an earlier request did not use cannot answer this
    // one. With an empty queue the model returns nullopt.
    replies = std::move(model_says);
    const SmartSearchResponse response = smart_search_explained(*db, model, request, {}, spaces);
    std::vector<std::string> lines;
    for (const SmartSearchHit& hit : response.results) {
      lines.push_back(fmt::format("{}: {}", hit.file.file_name,
                                  fmt::join(each(hit.match_reasons, &Sentence::text), ", ")));
    }
    // This line is missing when the response has no interpreted query. A test that expects hits
    // alone therefore also checks that the reply left no filters behind.
    if (response.interpreted_query) lines.push_back(fmt::format("without {}", response.relaxed_constraints));
    return lines;
  }
};

// The first reply comes in a Markdown fence, with a dot before the extension and a null list, and
// must still be read. The extension leaves out lease.docx, but the excluded term only moves "lease
// draft.pdf" down. The date in range comes from the entity "March 2024" that is tied to lease.PDF.
TEST_F(SmartSearch, HardConstraintsLeaveOutUntilNothingIsLeft) {
  file("lease draft.pdf", "lease");
  entity("March 2024", "date", {file("lease.PDF", "lease")});
  file("lease.docx", "lease");
  EXPECT_THAT(
      ask("the signed lease", {R"(```json
                {"text":["lease"],"ext":[".pdf"],"excludeTerms":["Draft"],"contentDateAfter":"2024","entities":null}```)"}),
      ElementsAre("lease.PDF: document date in range, pdf file", "lease draft.pdf: pdf file", "without []"));
  // No file lies in a space called Taxes or has a known width, so both keys are given up and named
  // in the last line. The page minimum is unmet too, but is not named.
  EXPECT_THAT(ask("draft", {R"({"text":["draft"],"space":"Taxes","width":3,"minPages":2})"}),
              ElementsAre("lease draft.pdf: ", R"(without ["space", "width"])"));
  EXPECT_THAT(ask("draft", {R"({"ext":["xls"],"hasLocation":true})"}),
              ElementsAre("lease draft.pdf: ", R"(without ["ext", "hasLocation"])"));
  // The size is 2^64 - 1, the greatest value of an unsigned 64-bit number. It has to be read
  // without overflow and then leaves out nothing.
  EXPECT_THAT(ask("word files", {R"({"ext":["docx"],"maxSizeBytes":18446744073709551615})"}),
              ElementsAre("lease.docx: docx file", "without []"));
}

TEST_F(SmartSearch, AFilterFindsTheFilesThatExistBehindThoseThatAreGone) {
  // file() dates all files to second 1'700'000'000. This earlier time puts old.xls behind the 300
  // others when the newest come first.
  set_indexed_mtime(*db, file("old.xls"), 1'000'000'000);
  Connection(db).transaction([&] {
    for (int n = 0; n < 300; ++n) file(fmt::format("gone/{}.xls", n));
  });
  // The files go from the disk, but their rows stay in the index. The search has to look past all
  // 300 rows to reach the one file that exists.
  std::filesystem::remove_all(sandbox / "gone");
  EXPECT_THAT(ask("my tables", {R"({"ext":["xls"]})"}), ElementsAre("old.xls: xls file", "without []"));
}

// weigh_preferences multiplies the score of a hit by one factor for each preference it can judge:
// 1.8 if it is met and 0.45 if not. A date taken from the file name gives only 1.35, and an
// excluded term 0.4.
TEST_F(SmartSearch, EachPreferenceHasItsFactorAndUnknownFactsCountForNothing) {
  const std::string path = file("photo.jpg");
  IndexMetadata facts;
  facts.camera_make = "Lumen";
  facts.img_width = 800;
  facts.img_height = 600;
  facts.page_count = 1200;
  // This second lies on 22 July 2023, so "authoredAfter 2023" is met. The source "filename" is
  // what lowers the factor to 1.35 and appears in the reason.
  facts.content_created = ContentCreated{1'690'000'000, "filename"};
  set_file_metadata(db, path, facts);
  entity("Ann Lee", "person", {path});
  // In the page row, 1200 pages meet the minimum of 3 and miss the maximum of 2, which gives 1.8 *
  // 0.45 = 0.81. Width and height add a reason but no factor, so that row keeps only the 0.45 of
  // the missed minWidth. An unreadable date, or an author, word count or scan flag that is not
  // known, leaves the score at 1. Names match by whole words in either order: "Lee Ann" finds Ann
  // Lee, "nn" does not.
  const struct {
    const char* query;
    double score;
    const char* reasons;
  } cases[] = {
      {R"({"modifiedAfter":"2023-11-14","modifiedBefore":"2023-11-14"})", 1.8, "modified in range"},
      {R"({"modifiedAfter":"2024"})", 0.45, ""},
      {R"({"modifiedAfter":"last week","author":"Ann","minWords":5,"isScanned":true,"hasLocation":false})", 1,
       ""},
      {R"({"authoredAfter":"2023"})", 1.35, "dated in range (from the filename)"},
      {R"({"camera":"LUM","hasLocation":true})", 1.8 * 0.45, "Lumen"},
      {R"({"minPages":3,"maxPages":2})", 1.8 * 0.45, "1200 pages"},
      {R"({"width":800,"height":600,"minWidth":801})", 0.45, "800x600"},
      {R"({"entities":[" ","ann lee"],"excludeTerms":["PHOTO","jpg"]})", 1.8 * 0.4,
       "mentions the named entity"},
      {R"({"entities":["Lee Ann","nn lee"]})", 1.8, "mentions the named entity"},
      {R"({"entities":["nn","photograph"]})", 0.45, ""},  // "Clínico" mentions no Nico.
  };
  for (const auto& [query, score, reasons] : cases) {
    // The score starts at 1, so what comes out is the product of the factors alone.
    FileQueryHit hit{path, 1, {}};
    weigh_preferences(*db, json::from_json<FileQuery>(query), hit);
    EXPECT_DOUBLE_EQ(hit.score, score) << query;
    EXPECT_EQ(fmt::to_string(fmt::join(each(hit.reasons, &Sentence::text), ", ")), reasons) << query;
  }
}

TEST_F(SmartSearch, WithoutAUsableModelTheWordsAreRanked) {
  file("lease.txt", "rent");
  // After each of these replies the request's own words must still find the file, and no line
  // about given-up constraints may follow.
  for (const char* nonsense : {"", "Sure! {}", R"({"text":"lease"})", R"({"minSizeBytes":-1})", "null"}) {
    EXPECT_THAT(ask("find my lease", {nonsense}), ElementsAre("lease.txt: ")) << nonsense;
  }
}

TEST_F(SmartSearch, TheModelIsAskedOnceAndItsSilenceIsTold) {
  const auto search_with = [&](std::optional<std::string> reply) {
    int questions = 0;
    // The comma operator counts the question before the reply is returned.
    const AskModel ask = [&](std::string, std::string) { return ++questions, reply; };
    const auto response = smart_search_explained(*db, ask, "my lease", {}, spaces);
    return std::tuple(response.results.size(), questions, response.is_model_silent);
  };
  // With an empty index the model is not asked at all, so no silence is reported either.
  EXPECT_EQ(search_with(std::nullopt), std::tuple(0, 0, false)) << "there is nothing to find";
  file("lease.txt", "rent");
  EXPECT_EQ(search_with(std::nullopt), std::tuple(1, 1, true));
  EXPECT_EQ(search_with(""), std::tuple(1, 1, false));  // There is no model.
}

TEST_F(SmartSearch, TheModelsWordsCountLikeTypedOnes) {
  file("Résumé Ann.txt", "where I have worked");
  file("letter.txt", "Dear Ann");
  // The queue is empty, so only the typed words are searched, and they stand in neither file.
  EXPECT_THAT(ask("employment history", {}), IsEmpty());
  // "resume" has to match "Résumé", so accents may not count.
  EXPECT_THAT(ask("employment history", {R"({"text":["job","resume","curriculum vitae"]})"}),
              ElementsAre("Résumé Ann.txt: "));
}

TEST_F(SmartSearch, WordsThatTheModelNamesWinOverATypedOneThatStandsElsewhereByChance) {
  file("Rechnung März.txt", "Zahnarzt, zwei Füllungen");
  file("old letter.txt", "Dear Ann, his name is Bill");
  file("notes.txt", "the garden, the house");
  const char* const reply = R"({"text":["zahnarzt","rechnung","bill","garden"]})";
  // "old letter.txt" has the typed word "bill" only as a name, and notes.txt has only "garden".
  // "Rechnung März.txt" meets two of the model's words: "zahnarzt" in its text and "rechnung" in
  // its name.
  EXPECT_EQ(ask("dentist bill", {reply}).at(0), "Rechnung März.txt: ");
  file("Dentist bill.txt", "paid");  // What is called as typed leads all the same.
  EXPECT_EQ(ask("dentist bill", {reply}).at(0), "Dentist bill.txt: ");
  // No file has either word, so there is no hit, even with the page minimum given up. Only the
  // line about it remains.
  EXPECT_THAT(ask("unicorn", {R"({"text":["unicorn","horn"],"minPages":1})"}),
              ElementsAre(R"(without ["minPages"])"));
}

// Words joined by "|" are different names for one thing, and a file gains more by meeting several
// things than by repeating one. Rechnung.txt says bill, invoice and Rechnung, which is one thing;
// 1.txt has a bill and a tree, which are two, and has to lead.
TEST_F(SmartSearch, WhatTheModelSaysInManyWordsIsOneThought) {
  file("Rechnung.txt", "bill, invoice: electricity");
  file("1.txt", "bill for the birch tree");
  file("2.txt", "Fahrrad, neue Kette");
  file("Reparatur.txt", "repair, service: the washing machine");
  file("dentista.txt", "chiamare per l'appuntamento");
  file("3.txt", "Studio dentistico Rossi, fattura 12");
  file("병원.txt", "침 치료 영수증");
  file("4.txt", "Ambulatorio veterinario, fattura 13");
  file("Mietvertrag.txt", "Fragen vor der Unterschrift");
  file("Ricetta.txt", "Ibuprofene, due volte al giorno");
  file("麵.txt", "紅燒牛肉麵：牛腱一公斤");
  file("affitto.txt", "Contratto di locazione, Trieste");
  file("5.txt", "Contratto di locazione ad uso abitativo, Trieste");
  // These files have none of the words in the replies, so each such word stands in only a few of
  // all the files.
  for (int n = 0; n < 20; ++n) file(fmt::format("paper {}.txt", n), "nothing of it");
  // Each row holds the typed request, the model's word list as JSON, and the line expected first.
  // In the Miso row, 4.txt meets both groups with "veterinario" and "fattura", while 3.txt has
  // only "fattura".
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"bill for cutting down the tree", R"(["tree","arborist","invoice","rechnung"])", "1.txt: "},
      {"bill for cutting down the tree", R"(["bill|invoice|rechnung","tree|arborist"])", "1.txt: "},
      {"my bicycle: chain", R"(["bicycle|fahrrad","chain|kette|new chain","repair|service|reparatur"])",
       "2.txt: "},
      {"the bill from the dentist", R"(["dentist|dentista|dentistico","bill|invoice|fattura"])", "3.txt: "},
      {"costs of Miso", R"(["vet|veterinario|동물병원","bill|fattura|영수증"])", "4.txt: "},
      {"牛肉面怎么做", R"(["牛肉面|牛肉麵|beef noodle","做法|食谱|recipe|ricetta"])", "麵.txt: "},
      {"Mietvertrag Wohnung Triest", R"(["mietvertrag|locazione","wohnung|abitativo","triest"])", "5.txt: "},
  };
  // In a format string "{{" and "}}" stand for single braces, so the reply becomes {"text":[...]}.
  for (const auto& [typed, words, first] : cases)
    EXPECT_EQ(ask(typed, {fmt::format(R"({{"text":{}}})", words)}).at(0), first) << words;
}

// report.txt says "tree" three times and has "station", so through the model's words it meets both
// groups. reply.txt has "oak" once, but that word was typed, and this must outweigh the repeated
// synonym.
TEST_F(SmartSearch, WhatWasTypedCountsMoreThanTheModelsWordForIt) {
  file("reply.txt", "Thank you for your letter. The council will not cut the oak in Station Road.");
  file("report.txt", "Linden Tree Surveys. Tree report: the plane tree at the bus station.");
  for (int n = 0; n < 20; ++n) file(fmt::format("paper {}.txt", n), "nothing of it");
  for (const char* said : {R"(["oak|tree","station"])", R"(["oak|tree","station rd|station road"])"})
    EXPECT_EQ(ask("oak station rd", {fmt::format(R"({{"text":{}}})", said)}).at(0), "reply.txt: ") << said;
}

// "1,412.60" ends with the characters of "412.60" but is another amount, so hedge.txt may only
// come second. A decimal comma, a missing last zero or missing decimals in the typed amount must
// not change that.
TEST_F(SmartSearch, AnAmountComesBeforeAGreaterOneThatEndsSo) {
  file("mower.txt", "Repair of the mower, with new blades and a service. To pay: £412.60");
  file("hedge.txt", "£1,412.60");
  for (const char* typed : {"412.60", "412,6", "412"}) {
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), ElementsAre("mower.txt", "hedge.txt")) << typed;
    // The first nine characters are just the name "mower.txt". The reasons after it are not
    // compared.
    EXPECT_EQ(ask(typed, {R"({"text":["412.60"],"entities":["412.60"]})"}).at(0).substr(0, 9), "mower.txt");
  }
  for (const char* typed : {"2024", "12"})  // Such are no end of an amount.
    EXPECT_FALSE(has_only_greater_amount("No. 12024 and 112, of 2024-05-12", typed_words(typed).at(0)));
}

TEST_F(SmartSearch, PhotosAreFoundByTheirFactsAndNotesAboutThemAreNot) {
  IndexMetadata facts;
  facts.gps_lat = facts.gps_lon = 47;
  facts.mime = "image/jpeg";
  const std::string photo = file("IMG_1.jpg");
  set_file_metadata(db, photo, facts);
  // The photo is older than the 300 notes, all of which have the words "photos" and "place".
  // Neither the newer dates nor the matching words may push it from the first place.
  set_indexed_mtime(*db, photo, 1'000'000'000);
  Connection(db).transaction([&] {
    for (int n = 0; n < 300; ++n) file(fmt::format("notes {}.txt", n), "photos of a place");
  });
  // The fragment brings its own trailing comma, so the reply is valid JSON with it and without it.
  for (const char* words : {"", R"("text":["photo","place"],)"}) {
    const std::string reply = fmt::format(R"({{{}"hasLocation":true,"mediaType":"image"}})", words);
    EXPECT_EQ(ask("photos with a place", {reply}).at(0), "IMG_1.jpg: has location") << reply;
  }
}

TEST_F(SmartSearch, WhatNoFileSpeaksOfIsNotFoundByFilters) {
  IndexMetadata facts;
  facts.gps_lat = facts.gps_lon = 47;
  facts.mime = "image/jpeg";
  set_file_metadata(db, file("IMG_1.jpg"), facts);
  file("notes.txt", "hang up the frame");
  // No file has "xylophone" or "marimba". The photo meets both filters, but that alone may not
  // make it a hit. In the second reply "frame" stands in notes.txt, which may be found.
  for (const char* words : {R"(["xylophone"])", R"(["xylophone|marimba","frame"])"}) {
    const std::string reply = fmt::format(R"({{"text":{},"mediaType":"image","hasLocation":true}})", words);
    EXPECT_THAT(ask("xylophone picture", {reply}),
                testing::Not(testing::Contains(testing::StartsWith("IMG_1"))))
        << words;
  }
}

// Neither file gets any metadata, so only the name can tell that Beach.jpg is an image. The empty
// list in the last line shows that the filter was kept and still left out Beach.txt.
TEST_F(SmartSearch, APictureWhoseFactsAreNotReadYetIsAPicture) {
  file("Beach.jpg");
  file("Beach.txt");
  EXPECT_THAT(ask("beach picture", {R"({"text":["beach"],"mediaType":"image"})"}),
              ElementsAre("Beach.jpg: ", "without []"));
}

TEST_F(SmartSearch, AFormatThatNobodyTypedHidesNoFileThatIsMoreLikeWhatWasTyped) {
  for (const char* name : {"Stonehenge.heic", "Stonehenge map.jpg"}) {
    IndexMetadata facts;
    facts.mime = std::string(name).ends_with("heic") ? "image/heic" : "image/jpeg";
    set_file_metadata(db, file(name), facts);
  }
  // The model asks for jpg in both requests. While the user has not typed it, the heic stays and
  // leads, as its name has nothing beyond the typed word. Once "jpg" is typed, the extension
  // leaves the heic out.
  const char* const reply = R"({"text":["stonehenge"],"ext":["jpg"]})";
  EXPECT_THAT(ask("photo stonehenge", {reply}),
              ElementsAre("Stonehenge.heic: ", "Stonehenge map.jpg: ", "without []"));
  EXPECT_THAT(ask("photo stonehenge jpg", {reply}),
              ElementsAre("Stonehenge map.jpg: jpg file", "without []"));
  file("mould.docx", "to the landlord, about mould");
  file("letter.pdf", "to the landlord");
  // "pdf" was not typed, so mould.docx stays in the list behind the file that has the wanted
  // format.
  EXPECT_THAT(ask("my letter on mould", {R"({"text":["letter"],"ext":["pdf"]})"}),
              ElementsAre("letter.pdf: pdf file", "mould.docx: ", "without []"));
}

// "Rechnung März.pdf" has all the model's words in its text, yet it comes last: the typed
// "invoice" is in the names of the other two and not in its own.
TEST_F(SmartSearch, AFileThatIsCalledAsTypedComesBeforeOneThatIsOnlyCalledAsTheModelSays) {
  file("Invoice 1.pdf", "paid");
  file("Invoice March 2024.pdf", "the sum is due");
  file("Rechnung März.pdf", "Rechnung, invoice, bill: the sum is due");
  replies = {R"({"text":["invoice","bill","Rechnung","sum due"]})"};
  EXPECT_THAT(names(smart_search(*db, model, "where is my invoice", 8, spaces)),
              ElementsAre("Invoice 1.pdf", "Invoice March 2024.pdf", "Rechnung März.pdf"));
}

TEST_F(SmartSearch, WhatWasTypedIsFoundWhateverTheModelMakesOfIt) {
  file("Mietvertrag.txt", "der Schornsteinfeger kommt");
  file("Lease.txt", "lease, rental agreement");
  for (const char* month : {"Jan", "Feb", "Mar"})
    file(fmt::format("BankStatement_{}2024.txt", month), "balance");
  const auto first = [&](const char* request, const char* reply) { return ask(request, {reply}).at(0); };
  EXPECT_EQ(first("Mietvertrag", R"({"text":["lease"],"ext":["txt"]})"), "Mietvertrag.txt: txt file");
  EXPECT_EQ(first("schornsteinfeger", R"({"text":["chimney sweep"],"ext":["txt"]})"),
            "Mietvertrag.txt: txt file");
  file("manual.pdf", "the first page, and another page");
  // manual.pdf meets the model's word and its extension, but both typed words stand in
  // Mietvertrag.txt, which leads although it is no pdf.
  EXPECT_THAT(ask("schornsteinfeger kommt", {R"({"text":["page"],"ext":["pdf"]})"}),
              ElementsAre("Mietvertrag.txt: ", "manual.pdf: pdf file", "without []"));
  // The reply leaves out the month. The typed "february" has to find "Feb" inside the joined name;
  // the files have no date entity, so no reason is given.
  EXPECT_EQ(
      first("bank statement february", R"({"text":["bank","statement"],"contentDateAfter":"2024-02-01"})"),
      "BankStatement_Feb2024.txt: ");
}

TEST_F(SmartSearch, ATypedYearThatStandsInTheTextIsDateEnough) {
  for (const char* year : {"2025", "2026", "2027"})
    file(fmt::format("{}.docx", year[3]), fmt::format("price list {}", year));
  std::vector<std::string> others;
  for (int n = 0; n < 30; ++n) others.push_back(file(fmt::format("paper {}.txt", n), "prices"));
  // All 30 papers have a date in the wanted range, while 6.docx has no date entity. The year in
  // its text has to count as one, or the papers would have the advantage.
  entity("5 May 2026", "date", others);
  const auto found = ask("2026 price list", {R"({"text":["price list","prices"],
      "contentDateAfter":"2026-01-01","contentDateBefore":"2026-12-31"})"});
  EXPECT_EQ(found.front(), "6.docx: document date in range");
  // Others have a date of that year, and nothing else.
  file("cfa.txt", "calendrier d'alternance 2027, centre de formation");
  entity("5 January 2027", "date", {file("wood.txt", "prices until 5 January 2027")});
  entity("3 March 2026", "date", {sandbox / "cfa.txt"});
  // The entity of cfa.txt is a date of 2026, outside the range, but its text has the typed 2027
  // and the model's "alternance". wood.txt has a fitting date and none of the words.
  EXPECT_EQ(ask("apprentice school dates 2027", {R"({"text":["apprentice","school","training","alternance"],
      "contentDateAfter":"2027-01-01","contentDateBefore":"2027-12-31"})"})
                .front(),
            "cfa.txt: document date in range");
  // Of a part of the year, the year alone says nothing.
  for (const char* month : {"June", "December"}) {
    const std::string date = fmt::format("3 {} 2025", month);
    entity(date, "date", {file(fmt::format("{}.txt", month), fmt::format("electricity bill of {}", date))});
  }
  // Both bills have 2025 in their text. The range covers only June to August, so the full date has
  // to decide, and 3 December falls outside.
  EXPECT_EQ(ask("electricity bill summer 2025", {R"({"text":["electricity","bill"],
      "contentDateAfter":"2025-06-01","contentDateBefore":"2025-08-31"})"})
                .front(),
            "June.txt: document date in range");
}

// scan.txt meets none of the three filters but has two of the model's words. Each pdf has only
// "information", so no filter may put one before it.
TEST_F(SmartSearch, AFilterThatAModelGuessesHidesNothingThatFitsBetter) {
  file("scan.txt", "Kündigung meines Mobilfunkvertrags");
  for (int n = 0; n < 5; ++n) file(fmt::format("document {}.pdf", n), "information");
  for (const char* filter : {R"("ext":["pdf"])", R"("space":"Documents")", R"("mediaType":"image")"}) {
    const std::string reply =
        fmt::format(R"({{"text":["mobilfunkvertrag","kündigung","information"],{}}})", filter);
    EXPECT_THAT(ask("cancel my phone plan", {reply}).at(0), testing::StartsWith("scan.txt")) << filter;
  }
}

TEST_F(SmartSearch, FieldsThatAModelFillsInWithoutNeedLeaveNothingOut) {
  file("Invoice dentist.txt", "root canal");
  file("notes.txt", "nothing of it");
  // A plain string is taken as the one word to look for; "dentist" was not typed, so the file
  // could not be found otherwise. An unreadable date and blank, zero or false values count as not
  // given, hence no line about constraints.
  for (const char* reply :
       {R"({"text":"dentist","modifiedAfter":"last week"})",
        R"({"text":["dentist"],"ext":[""],"space":"","width":0,"hasLocation":false,"author":" "})"}) {
    EXPECT_THAT(ask("tooth doctor", {reply}), ElementsAre("Invoice dentist.txt: ")) << reply;
  }
}

TEST_F(SmartSearch, ASpaceIsMeantByItsName) {
  // The folder is called Steuer on the disk and Taxes in the app. Both names must work, in either
  // case.
  spaces.list = [&] { return std::vector<WatchedFolder>{{sandbox / "Steuer", "Taxes"}}; };
  file("Steuer/2023/total.txt", "total");
  file("Other/total.txt", "total");
  for (const char* name : {"taxes", "Taxes", "steuer"}) {
    const std::string request = fmt::format("total in {}", name);
    // Both files are called total.txt, so it is the single hit that shows that the one in Other
    // was left out.
    EXPECT_THAT(ask(request.c_str(), {fmt::format(R"({{"text":["total"],"space":"{}"}})", name)}),
                ElementsAre("total.txt: ", "without []"))
        << name;
  }
}

TEST_F(SmartSearch, FacetsWidenWhatAnUploadFieldFinds) {
  file("w2.txt");
  file("wages.txt");
  replies = {R"({"docTypeTerms":["w2","wages"]})"};
  HandoffContext request;
  request.context = "wage";
  // The context "wage" is not in the name w2.txt; the model's term brings that file in. This call
  // uses up the only reply, so a second question to the model would fail.
  EXPECT_EQ(handoff_rank(*db, model, request, {}).size(), 2u);
  EXPECT_EQ(handoff_rank(*db, model, request, {}).size(), 2u);  // From the cache.
  EXPECT_EQ(handoff_context_hash("abc"), "pef09e0f4895a251d");
}

TEST_F(SmartSearch, AHandoffPrefersTheWantedTypeAndVersionAndTellsEarlierSends) {
  file("Lease_DRAFT.pdf", "lease lease");
  file("lease.docx", "lease");
  const std::string sent = file("Lease-drafted.PDF");
  // The recorded send is matched by content hash, so the indexed file has to carry the same "h" as
  // the egress row.
  Connection(db).run("UPDATE file_index SET content_hash = 'h' WHERE file_path = ?", sent);
  insert_egress_row(db, {"h", sent, "", {}, "a.example", "picker"});
  auto request = json::from_json<HandoffContext>(
      R"({"context":"lease","expectedExt":".pdf","facets":{"excludeTerms":[" Draft"]}})");

  // The request brings its own facets, and no reply is queued. " Draft" is trimmed and matches the
  // whole word in "Lease_DRAFT" but not "drafted"; ".pdf" also fits ".PDF".
  const auto ranked = handoff_rank(*db, model, request, {});
  ASSERT_THAT(each(ranked, &HandoffCandidate::filename),
              ElementsAre("Lease-drafted.PDF", "lease.docx", "Lease_DRAFT.pdf"));
  EXPECT_DOUBLE_EQ(ranked[0].score, 1.25 / 62);
  EXPECT_EQ(ranked[0].last_sent.value().destination, "a.example");
  // An earlier send is told only for the host it went to.
  request.dest_host = "b.example";
  EXPECT_FALSE(handoff_rank(*db, model, request, {}).at(0).last_sent);
}

TEST_F(SmartSearch, RecommendationsComeFromTheGraph) {
  entity("Invoice", "document", {});
  entity("Ann", "person", {});
  // Five examples are asked for, but two entities give just two. The wording follows the type: a
  // person is mentioned, while a document becomes a plural in lower case.
  EXPECT_THAT(random_entity_examples(db, 5), ElementsAre("documents mentioning Ann", "find all invoices"));
}

}  // namespace
}  // namespace quorva::search
