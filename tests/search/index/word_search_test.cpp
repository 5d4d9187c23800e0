/*
 * Checks which files and entities a typed query finds and in what order. Most tests put small
 * files into a sandbox folder and its index, type queries at typeahead_files or
 * search_graph_and_files, and compare the names of the hits. Files pile up within a test, so a
 * later query also has to win against the earlier ones. Where only the first place matters the
 * test takes at(0), which throws when nothing was found. The tests on IndexHealth search through
 * an IndexKeeper as well, damage the tables by hand and expect them to be rebuilt.
 */
#include <fmt/format.h>

#include "db/settings.h"
#include "knowledge/reading/known_names.h"
#include "knowledge/reading/missing_facts.h"
#include "knowledge/reading/missing_words.h"
#include "search/index/entity_search.h"
#include "search/index/file_matches.h"
#include "search/index/index_keeper.h"
#include "search/index/local_search.h"
#include "tests/documents/facts/photo.h"
#include "tests/search/indexed_files.h"

namespace quorva::search {
namespace {

using WordSearch = IndexedFiles;

// For "TAX retu" the first file has both in its name, tax as a whole word. The second has them
// there only as beginnings, in taxes and Returned. Then comes notes.txt with the whole word tax in
// its text, and last taxi.txt, where tax merely begins another word.
TEST_F(WordSearch, TheNameComesBeforeTheTextAndTheWholeBeforeAPart) {
  file("notes.txt", "my tax return is late");
  file("Tax return.txt", "figures");
  file("taxi.txt", "no return");
  file("Returned taxes 2023.txt");
  file("unrelated.txt", "rent");
  // Only the file on the disk goes, while its entry in the index stays. Its name has both words,
  // so the search itself has to leave it out.
  std::filesystem::remove(file("tax return, gone.txt"));
  EXPECT_THAT(names(typeahead_files(*db, "TAX retu", 8)),
              ElementsAre("Tax return.txt", "Returned taxes 2023.txt", "notes.txt", "taxi.txt"));
  // A limit of zero gives an empty list even though files match.
  EXPECT_THAT(typeahead_files(*db, "tax", 0), IsEmpty());
}

TEST_F(WordSearch, TheFileWhoseNameWasTypedComesFirst) {
  file("My document.txt", "document document");
  file("Document.txt");
  file("Document list.txt", "document txt");
  file("txt document.pdf", "document txt");
  // All four files hold both document and txt somewhere, and My document.txt even repeats the word
  // in its text, so counting matches cannot decide. The name has to be compared as a whole, with
  // and without its ending.
  for (const char* typed : {"Document.txt", "document", "document txt"})
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), "Document.txt") << typed;
  EXPECT_EQ(names(search_graph_and_files(*db, "my document", 8)).at(0), "My document.txt");
}

TEST_F(WordSearch, ACopyThatWasSetAsideComesAfterItsOriginal) {
  const std::string original = file("Flat/lease.txt", "the deposit");
  file("_Duplicates/lease.txt", "the deposit");
  // Name and text of the two files are equal and only the folder differs, so the whole path is
  // compared here instead of the name.
  for (const char* typed : {"lease.txt", "lease", "deposit", "lease deposit", "flat lease"})
    EXPECT_EQ(typeahead_files(*db, typed, 8).at(0).file_path, original) << typed;
}

TEST_F(WordSearch, SignsTellNamesApartAndFindThemWhereNoWordWasTyped) {
  file("🎂.txt", "only a cake");
  file("100% sure.txt", "certain");
  file("C# notes.txt", "linq");
  file("C++ notes.txt", "templates");
  // Without their signs, c# and c++ would both be just c and could not choose between the two
  // notes. The cake and the percent sign are found although the query has no letter or digit at
  // all.
  const std::pair<const char*, const char*> cases[] = {
      {"🎂", "🎂.txt"}, {"%", "100% sure.txt"}, {"c#", "C# notes.txt"}, {"c++", "C++ notes.txt"}};
  for (const auto& [typed, name] : cases)
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), name) << typed;
  // A query of nothing but a gap finds nothing, rather than everything.
  EXPECT_THAT(names(typeahead_files(*db, " ", 8)), IsEmpty());
}

// What is typed, and the only file that it may mean.
TEST_F(WordSearch, FindsWhatPeopleRemember) {
  // Marlowe stands behind more than 3,000 characters and in front of nearly as many again, so the
  // query for it fails if only the beginning or the end of a text is indexed.
  std::string contract = "This contract begins here. ";
  while (contract.size() < 3'000) contract += "The parties agree on what follows. ";
  contract += "The deposit is held by Marlowe. ";
  while (contract.size() < 6'000) contract += "Nothing else is agreed upon. ";
  file("contract.txt", contract);
  file("Invoice 4471 dentist.txt", "for two fillings");
  file("BankStatement_Jan2024.txt", "balance");
  // Typed as 1450, so the comma between the thousands and the empty cents must not matter.
  file("holiday.txt", "The flat costs $1,450.00 a week");
  // Here the point parts the thousands and the comma the cents, the other way round than in
  // holiday.txt. The query 1284,5 euro also drops the last zero and spells out EUR.
  file("phone.txt", "Gesamt 1.284,50 EUR");
  // The number has neither a currency nor its last zero, yet 389,90 € has to find it.
  file("costs.csv", "router;389.9");
  file("Straßenkarte Österreich.txt", "Berge");
  file("房屋租赁合同.txt", "甲方");
  file("임대차계약서.txt", "보증금을 지급한다");
  file("สัญญาเช่า.txt", "ค่าเช่า");
  file("Mietvertrag.pdf", "Wohnung");
  file("router.txt", "wifi: sunflower42");
  // The name holds only summary; 2024 and tax come from the folders, and total from the text.
  file("2024/Taxes/summary.txt", "total");
  file("photo.txt", "Señor O'Brien, 2024-03-05");
  // Some queries hold more than the file does: 文件 and 파일 just say file, and 去年 says last year.
  // Others need words from two places, as 甲方的合同 takes 甲方 from the text and 合同 from the name. The
  // word vertrag is only the end of Mietvertrag.
  const std::pair<const char*, const char*> cases[] = {
      {"marlowe", "contract.txt"},
      {"invoices", "Invoice 4471 dentist.txt"},
      {"dentists invoice", "Invoice 4471 dentist.txt"},
      {"statement", "BankStatement_Jan2024.txt"},
      {"bank statement january", "BankStatement_Jan2024.txt"},
      {"1450", "holiday.txt"},
      {"1284,5 euro", "phone.txt"},
      {"389,90 €", "costs.csv"},
      {"strasse oesterreich", "Straßenkarte Österreich.txt"},
      {"租赁", "房屋租赁合同.txt"},
      {"我的租赁合同", "房屋租赁合同.txt"},
      {"甲方的合同 文件", "房屋租赁合同.txt"},
      {"去年的租赁合同", "房屋租赁合同.txt"},
      {"계약서", "임대차계약서.txt"},
      {"보증금", "임대차계약서.txt"},
      {"계약서를", "임대차계약서.txt"},
      {"보증금은 파일", "임대차계약서.txt"},
      {"เช่า", "สัญญาเช่า.txt"},
      {"vertrag", "Mietvertrag.pdf"},
      {"verträge wohnung", "Mietvertrag.pdf"},
      {"sunflower42", "router.txt"},
      {"taxes total", "summary.txt"},
      {"tax 2024 summary", "summary.txt"},
      {"senor obrien", "photo.txt"},
      {"20240305", "photo.txt"},
  };
  // ElementsAre with one name allows no second hit, so a rule loosened for one query fails here as
  // soon as it lets in another file. Both searches have to agree.
  for (const auto& [typed, expected] : cases) {
    EXPECT_THAT(names(search_graph_and_files(*db, typed, 8)), ElementsAre(expected)) << typed;
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), ElementsAre(expected)) << typed;
  }
}

TEST_F(WordSearch, WhatATextBeginsWithTellsMoreThanAWordInPassing) {
  std::string lease = "MIETVERTRAG über Wohnraum. ";
  while (lease.size() < 4'000) lease += "Die Parteien vereinbaren, was folgt. ";
  // The name tells nothing, and Osterstraße comes only after some 4,000 characters. What puts this
  // file first is that its text opens with Mietvertrag, against a short text that has both words
  // and another that has Mietvertrag twice.
  file("scan0007.txt", lease + "Osterstraße 44.");
  file("House rules.txt", "Ruhe ab 22 Uhr, keine Räder im Flur der Osterstraße 44. Der Mietvertrag bleibt.");
  file("umzug.txt", "Mietvertrag kopieren und Mietvertrag an Mama schicken. Strom ummelden.");
  for (const char* typed : {"mietvertrag osterstrasse", "mietvertrag"})
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), "scan0007.txt") << typed;
}

TEST_F(WordSearch, TheNamesOfFoldersDownToTheHomeFolderTellNothing) {
  // Set before the first file is added, so that indexing and searching see the same home folder.
  setenv("HOME", (sandbox / "people/ann").c_str(), 1);
  file("people/ann/Invoice.txt", "for people");
  file("people/ann/Papers/lease.txt", "signed");
  file("people/ann/Family/Ann/passport.txt", "Lee");
  file("people/bert/shared.txt", "Lee");
  // The folder ann is the home folder itself, so only passport.txt, which lies in a second Ann
  // below it, is found by that name. The word people finds Invoice.txt by its text, and shared.txt
  // by its folder because that file lies outside the home folder; lease.txt does not turn up.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"ann", {"passport.txt"}},        {"people", {"Invoice.txt", "shared.txt"}},
      {"ann lee", {"passport.txt"}},    {"ann lease", {"passport.txt", "lease.txt"}},  // No file has both.
      {"papers signed", {"lease.txt"}},
  };
  for (const auto& [typed, expected] : cases)
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), testing::UnorderedElementsAreArray(expected)) << typed;
}

TEST_F(WordSearch, AMonthIsAlsoFoundByItsShortName) {
  for (const char* month : {"Sep", "Jan", "Feb"})
    file(fmt::format("BankStatement_{}2024.txt", month), "balance");
  // The three names differ only in the month, and just one may be found. So January and Januar
  // must both be met by Jan, and the other months must be left out, not merely placed lower.
  for (const char* typed : {"bank statement january", "statement Januar 2024"})
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), ElementsAre("BankStatement_Jan2024.txt")) << typed;
}

TEST_F(WordSearch, ScriptsWithoutGapsAreTypedWithoutGaps) {
  file("租约.txt", "这是公寓。以下是本合同的条款。");
  file("계약서.txt", "아파트를 빌린다");
  file("관리.txt", "우리 동네 아파트, 관리비에 관한 계약서");
  file("契約書.txt", "部屋を借りる");
  file("体检报告.txt", "血压正常");
  // Has 王丽 side by side in its text and 账单 as its name. The next file has the same characters, but
  // 王 stands in its name and 丽 in another word of its text, which must count for less.
  file("账单.txt", "王丽，三百元");
  file("王先生.txt", "美丽的花，还有账单");
  file("东京都.txt", "地图");
  // The typed 东京都 holds the pairs 东京 and 京都, which overlap, and this name has both of them. The
  // file with the three characters in a row must still come first.
  file("东京与京都.txt", "地图");
  // The queries run several words together, some with particles between or behind them, while the
  // files have these words apart or split between name and text. In 부산에서받은계약서 the first part,
  // received in Busan, is in no file, and the contract is found all the same.
  const std::pair<const char*, const char*> cases[] = {
      {"公寓合同", "租约.txt"},
      {"公寓的合同", "租约.txt"},
      {"아파트계약서", "계약서.txt"},
      {"아파트계약서를", "계약서.txt"},
      {"部屋の契約書", "契約書.txt"},
      {"我的体检报告", "体检报告.txt"},
      {"王丽的账单", "账单.txt"},
      {"东京都", "东京都.txt"},
      {"우리아파트의관리비계약서", "관리.txt"},
      {"아파트빌리는방법계약서", "계약서.txt"},
      {"부산에서받은계약서", "계약서.txt"},
  };
  for (const auto& [typed, expected] : cases) {
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), expected) << typed;
    EXPECT_EQ(names(search_graph_and_files(*db, typed, 8)).at(0), expected) << typed;
  }
  // One file is in simplified and the other in traditional characters, and each is searched for in
  // the other way of writing. Both 理发 and 頭髮 have the same second character once converted, so
  // that one alone must not decide.
  file("食谱.txt", "红烧肉，理发");
  file("食譜.txt", "滷肉飯，頭髮");
  for (const auto& [typed, expected] : {std::pair("紅燒肉", "食谱.txt"),
                                        {"理髮 食譜", "食谱.txt"},
                                        {"卤肉饭", "食譜.txt"},
                                        {"头发", "食譜.txt"}})
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), expected) << typed;
  std::string page;
  // Makes 1,400 characters without a single gap, which could be cut into words in a great many
  // ways. Only that the search gets through is checked, not what it finds.
  for (int n = 0; n < 200; ++n) page += "公寓合同在东京";
  EXPECT_NO_THROW(typeahead_files(*db, page, 8));
}

TEST_F(WordSearch, WordsThatWereWrittenTogetherAreFoundApart) {
  file("banana bread.txt", "an hour in the oven");
  file("Versicherung.txt", "Ihre Nummer: 4471");
  file("notes.txt", "recipe of the week");
  // The name has both halves of bananabread apart, and this must weigh more than recipe, which
  // stands as typed in notes.txt.
  EXPECT_EQ(names(typeahead_files(*db, "recipe bananabread", 8)).at(0), "banana bread.txt");
  EXPECT_EQ(names(typeahead_files(*db, "versicherungsnummer", 8)).at(0), "Versicherung.txt");
  // No text has Schein, so the first part of the compound is enough here. The s that joins the
  // parts belongs to neither of them.
  EXPECT_EQ(names(typeahead_files(*db, "versicherungsschein", 8)).at(0), "Versicherung.txt");
  file("1.txt", "Bescheid für 2024 über Einkommensteuer");
  file("2.txt", "Ihre Erstattung");
  // The parts stand in the other order in 1.txt, and steuer is only the end of Einkommensteuer.
  // For the next query the last part, Erstattung, must lead to 2.txt, although 1.txt still has
  // steuer.
  EXPECT_EQ(names(typeahead_files(*db, "steuerbescheid", 8)).at(0), "1.txt");
  EXPECT_EQ(names(typeahead_files(*db, "steuererstattung", 8)).at(0), "2.txt");
  file("harbours.txt", "port and starboard");
  file("notes.txt", "pass the butter");
  // Pass and port stand in different files, and butter stands without fly. Unlike the German
  // compounds above, these words must not be found by one half.
  for (const char* typed : {"passport", "butterfly"})
    EXPECT_THAT(typeahead_files(*db, typed, 8), IsEmpty()) << typed;
  file("machines.txt", "pulmonary");
  // The typed word shares the letters pulm with the text, and its end resembles the name, but no
  // word of it is there.
  EXPECT_THAT(typeahead_files(*db, "spülmaschine", 8), IsEmpty());  // These only look alike.
}

TEST_F(WordSearch, PapersAreFoundByWhatTheyAreCalledInOtherLanguages) {
  file("1.txt", "Studio dentistico Rossi, fattura 12");
  file("2.txt", "Bolletta energia elettrica, marzo 2025");
  file("3.txt", "Spett.le palestra, comunico la disdetta");
  file("4.txt", "房屋租賃契約書，臺北市");
  // This calendar counts its years from 1911, so 112 + 1911 = 2023 and the typed 2023年5月 has to
  // meet it. The next file differs from this one only in the month.
  file("5.txt", "電費通知單 民國112年5月");
  file("6.txt", "電費通知單 民國112年7月");
  file("7.txt", "Impfpass: Tetanus, Grippe");
  // This file and the next two are lures: each has a word of the queries, or its Italian form, as
  // its name, but nothing else that was asked for.
  file("bill.txt", "his name");
  file("dentista.txt", "chiamare giovedì");
  file("electricity.txt", "lecture notes");
  // The right files have bare numbers as names, so they are found by their texts alone. For the
  // bill from the dentist, 1.txt has fattura and dentistico; two words met through another
  // language must beat bill.txt, which has one word exactly as typed.
  const std::pair<const char*, const char*> cases[] = {
      {"the bill from the dentist", "1.txt"},
      {"electricity bill march 2025", "2.txt"},
      {"Stromrechnung März 2025", "2.txt"},
      {"Kündigung Fitnessstudio", "3.txt"},
      {"台北租房合同", "4.txt"},
      {"rental contract taipei", "4.txt"},
      {"2023年5月電費", "5.txt"},
      {"Grippeimpfung", "7.txt"},
  };
  for (const auto& [typed, expected] : cases)
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), expected) << typed;
  // These speak of electricity and of bills too, yet they find neither electricity.txt nor
  // bill.txt.
  for (const char* typed : {"электроэнергия", "λογαριασμός", "ใบแจ้งหนี้"})
    EXPECT_THAT(typeahead_files(*db, typed, 8), IsEmpty()) << typed;
  // What is called as typed needs no other language.
  EXPECT_THAT(names(typeahead_files(*db, "bill", 8)), ElementsAre("bill.txt"));
}

TEST_F(WordSearch, ASlipOfTheFingerFindsTheWordThatWasMeant) {
  file("boiler.txt", "annual service, brake");
  file("Nebenkostenabrechnung.txt", "Müll");
  file("bread.txt", "flour");
  file("notes.txt", "a boiled egg, services");
  // The slips are two letters swapped, one too many and one left out. The boiled egg and services
  // in notes.txt are close to the second query and must stay behind.
  const std::pair<const char*, const char*> cases[] = {
      {"bolier", "boiler.txt"},
      {"boiler servcie", "boiler.txt"},
      {"boilerr annual", "boiler.txt"},
      {"Nebenkostenabrechung", "Nebenkostenabrechnung.txt"},
  };
  for (const auto& [typed, expected] : cases)
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), expected) << typed;
  // One letter is missing between brad and bread, and one is wrong between noiler and boiler. That
  // is no more than in the slips above, so the number of wrong letters alone does not decide.
  for (const char* typed : {"brad", "brokers", "noiler"})  // Too short, too different, begins otherwise.
    EXPECT_THAT(typeahead_files(*db, typed, 8), IsEmpty()) << typed;
}

TEST_F(WordSearch, PhotosAreFoundByWhenAndWhereTheyWereTaken) {
  const std::string photo = sandbox.write("IMG_1.jpg", holiday_exif().jpeg());
  // The photo was not added with file(), so its name gets into the index by this way instead. When
  // and where it was taken follow only with read_missing_facts, after the name has been stored.
  KnownNames photos(*db, [](const Connection&) { return true; });
  photos.add(photo);
  photos.store();
  // Both text files name what is asked for, one Paris, France and July 2021, the other photos and
  // 2021. The picture, whose name says nothing, has to win by being a photo and by the data inside
  // it.
  file("ticket to Paris.txt", "France, 4 July 2021");
  file("notes on photos.txt", "taken in 2021");
  read_missing_facts(*db, sandbox.path(), quorva::Run());
  for (const char* typed : {"photos from Paris", "Fotos Frankreich", "photos july 2021", "巴黎照片"})
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), "IMG_1.jpg") << typed;
}

TEST_F(WordSearch, AnArticleWithItsApostropheMayBeMissing) {
  file("ordonnance lunettes.pdf");
  // Its name begins with the l that is left over when l' is cut off, so it could turn up if that
  // letter were still searched for.
  file("liste.txt", "d'autres choses");
  for (const char* typed : {"l'ordonnance", "L’ordonnance", "qu'ordonnance", "l'ordonnance des lunettes"})
    EXPECT_THAT(names(search_graph_and_files(*db, typed, 8)), ElementsAre("ordonnance lunettes.pdf"))
        << typed;
}

TEST_F(WordSearch, DatesAreFoundHoweverTheyAreWritten) {
  const char* const days[] = {
      "15.07.2023",          "2023-07-15",    "7/15/2023",     "July 15, 2023",   "15. Juli 2023",
      "15 de julio de 2023", "15 juil. 2023", "2023年7月15日", "2023년 7월 15일", "20230715"};
  // Every way of writing the day is typed against every way of storing it, ten times ten pairs, so
  // a form must be understood both in a text and in a query.
  for (const char* written : days) {
    const std::string right = file("Telefon 1.txt", fmt::format("Rechnung vom {}", written));
    // Has Juli, 15, 7 and 2023, but scattered, and its real date is another one. The third file
    // has the right day and year in the wrong month. Neither may pass for 15 July 2023.
    file("Telefon 2.txt", "Im Juli 15 Minuten, 7 Anrufe. Rechnung vom 12.12.2023");
    file("Telefon 3.txt", "Rechnung vom 15.08.2023");
    for (const char* typed : days)
      EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), "Telefon 1.txt") << written << ", " << typed;
    for (const char* typed : {"telefon juli 2023", "Telefon 2023-07", "telefon 7/2023", "phone july 2023"})
      EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), "Telefon 1.txt") << written << ", " << typed;
  }
  file("Telefon 1.txt", "Rechnung vom 15.07.2023");
  // The text that spoke of Juli outside a date is replaced, so from here on the month can come
  // only from the date in Telefon 1.txt.
  file("Telefon 2.txt", "Rechnung vom 12.12.2023");
  for (const char* typed : {"telefon juli", "7월 telefon", "phone bill july"})
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), ElementsAre("Telefon 1.txt")) << typed;
  file("1.txt", "Stromrechnung vom 14.11.2023");
  file("2.txt", "Stromrechnung vom 14.11.2024, Wohnung");
  for (const char* typed : {"stromrechnung november", "11月 stromrechnung"})
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), ElementsAre("2.txt", "1.txt"))
        << typed;  // The newest.
  // A complete date must fit exactly: the 24th is not found by the 20th, although the year and the
  // month agree.
  file("Water 2022-10-24.txt");
  file("Water 1.txt", "Bill of 20221020");
  for (const char* typed : {"2022-10-20", "water 20.10.2022"})
    EXPECT_THAT(names(typeahead_files(*db, typed, 8)), ElementsAre("Water 1.txt")) << typed;
  // A date that is still being typed counts as a beginning: after 2022-10-2 may come a 4.
  EXPECT_THAT(names(typeahead_files(*db, "2022-10-2", 8)), testing::Contains("Water 2022-10-24.txt"));
  file("Gas 1.txt", "Bill of 4/18/2022");
  // The 04 is a day here and must not pass for April. In 4/18/2022 the 4 has to be the month,
  // since there is no month 18.
  file("Gas 2.txt", "Bill of 2022-12-04");
  EXPECT_THAT(names(typeahead_files(*db, "gas april 2022", 8)), ElementsAre("Gas 1.txt"));
  // The year stands in the name and the month in the text, so no single date says April 2022. The
  // file still comes first, because all the words are in it.
  file("Tax return 2022.txt", "Filed on 11 April");
  EXPECT_EQ(names(typeahead_files(*db, "tax return april 2022", 8)).at(0), "Tax return 2022.txt");
}

TEST_F(WordSearch, TheNameOfACurrencyBesideANumberIsItsSign) {
  file("1.txt", "Total: 1.312,75 €");
  file("2.txt", "Amount due: £ 640.00");
  file("3.txt", "金额1280，空调");
  // Holds the typed numbers and the names of the currencies, but never as an amount. It must lose
  // to 1.312,75 € and £ 640.00, and also to 金额1280, which has no sign at all.
  file("book.txt", "1312 years, and the euro came. 640 grams, not pounds. 1280年，元朝");
  file("euro.txt", "a common currency");
  const std::pair<const char*, const char*> cases[] = {{"1312 Euro", "1.txt"},   {"1312 euros", "1.txt"},
                                                       {"640 pounds", "2.txt"},  {"GBP 640", "2.txt"},
                                                       {"空调 1280元", "3.txt"}, {"euro", "euro.txt"}};
  for (const auto& [typed, expected] : cases)
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), expected) << typed;
}

TEST_F(WordSearch, WhenNoFileHasAllWordsTheRareOnesTell) {
  // Thirty files have letter in name and text, while garage is in one text only and roof in none.
  // The one rare word must outweigh all that letter brings.
  for (int n = 0; n < 30; ++n) file(fmt::format("letter {}.txt", n), "a letter of the year");
  file("scan.txt", "garage");
  EXPECT_EQ(names(typeahead_files(*db, "letter about the garage roof", 5)).at(0), "scan.txt");
  file("Invoice dentist.txt", "root canal");
  file("Letters/letters, a letter.txt",
       "letter, letters, to letter");  // The same word in every place is one word.
  EXPECT_EQ(names(typeahead_files(*db, "dentist letter", 5)).at(0), "Invoice dentist.txt");
}

TEST_F(WordSearch, WordsThatOnlyTellWhenMayBeMissing) {
  file("smile.txt", "A letter: the dentist is right");
  file("dentist.txt", "a bill");
  // Has last year in the five languages of the queries, so there is a file that words of time
  // could wrongly lead to. Beside other words they must give way; in the last query they stand
  // alone and then do count.
  file("party.txt",
       "Last year was a happy one, above all the spring. El año pasado. Letztes Jahr. 작년. 去年");
  for (int n = 0; n < 5; ++n) file(fmt::format("letter {}.txt", n), "Dear Ann");
  file("odontologo.txt", "una carta");
  file("Zahnarzt.txt", "ein Brief");
  file("lease.txt", "signed");
  file("치과.txt", "편지");
  file("牙医信件.txt");
  const std::pair<const char*, const char*> cases[] = {
      {"letter to the dentist from last year", "smile.txt"},
      {"last year's dentist calendar", "dentist.txt"},  // No file has both.
      {"the signed lease from last spring", "lease.txt"},
      {"la carta al odontólogo del año pasado", "odontologo.txt"},
      {"Brief an den Zahnarzt vom letzten Jahr", "Zahnarzt.txt"},
      {"작년에 치과 편지", "치과.txt"},
      {"去年的牙医信件", "牙医信件.txt"},
      {"last year", "party.txt"},
  };
  for (const auto& [typed, expected] : cases)
    EXPECT_EQ(names(search_graph_and_files(*db, typed, 8)).at(0), expected) << typed;
}

TEST_F(WordSearch, WhatHasOnlyTheDateOrTheBeginningOfAWordComesLater) {
  // The files that are not expected are lures. This one has the date in its name but no Gehalt,
  // Automation only begins with auto, and Wien begins with the typed wie.
  file("credit card April 2025.pdf", "purchases");
  file("HF_04_25.txt", "Gehalt für April 2025");
  file("phone.txt", "Mobilfunk, 25.08.2026");
  file("electricity bill 3.txt", "bill of September 2026");
  file("Automation.txt", "authors and their machines");
  file("scan.txt", "Autohaus Lang: das Auto ist fertig, neue Bremsen");
  file("Zug nach Wien.txt", "Wagen 24");
  file("3.txt", "Heizung: bitte noch zahlen");
  file("amount.txt", "389,60 EUR");
  file("small.txt", "22.20 EUR");
  file("taxes 2022.txt");
  // Without its last zero 389,60 has the digits 3896, which also stand inside 338968, and 3894
  // begins with the same 389. An amount must not be met by a run of digits in another number.
  file("338968.txt");
  file("3894.txt");
  const std::pair<const char*, const char*> cases[] = {
      {"mein gehalt vom april 2025 brutto", "HF_04_25.txt"},
      {"phone bill 25.08.2026", "phone.txt"},
      {"auto bremsen quietschen", "scan.txt"},
      {"wie viel muss ich für die heizung überweisen", "3.txt"},
      {"zahlung 389,60 werkstatt", "amount.txt"},
      {"389,60", "amount.txt"},
      {"22,20", "small.txt"},
  };
  for (const auto& [typed, expected] : cases)
    EXPECT_EQ(names(typeahead_files(*db, typed, 8)).at(0), expected) << typed;
}

TEST_F(WordSearch, AmongVeryManyMatchesTheNameIsStillFound) {
  Connection(db).transaction([&] {
    for (int n = 0; n < 2100; ++n) file(fmt::format("{}.txt", n), "lease");
  });
  // Added after 2,100 files that have the whole word in their texts, so a search that stops
  // collecting at some number of matches may never get to this name.
  file("The lease.txt");
  EXPECT_EQ(names(typeahead_files(*db, "le", 3)).at(0), "The lease.txt");
  EXPECT_EQ(names(typeahead_files(*db, "lea", 3)).at(0), "The lease.txt");
  EXPECT_EQ(typeahead_files(*db, "lea", 3).size(), 3u);
}

TEST_F(WordSearch, FilesThatAreGoneTakeNoPlaceFromThoseThatExist) {
  entity("Ann", "person", {file("Beach of last year.txt", "sand")});
  std::vector<std::string> gone;
  Connection(db).transaction([&] {
    for (int n = 0; n < 2100; ++n) gone.push_back(file(fmt::format("gone/beach {}.txt", n), "sand"));
    entity("Ann Marlowe", "person", gone);
  });
  // The entries of the 2,100 files and their ties to Ann Marlowe stay. With a limit of 2, a search
  // that cut its list first and looked at the disk afterwards would come back empty.
  std::filesystem::remove_all(sandbox / "gone");
  for (const char* typed : {"beach", "sand", "bea", "beach sand", "Ann"})
    EXPECT_THAT(names(search_graph_and_files(*db, typed, 2)), ElementsAre("Beach of last year.txt")) << typed;
}

TEST_F(WordSearch, AFileBehindALinkToItsFolderIsFoundOnce) {
  const std::string path = file("real/lease.txt", "rent");
  std::filesystem::create_directory_symlink(sandbox / "real", sandbox / "link");
  const std::string linked = sandbox / "link/lease.txt";
  // Enters the same file a second time, by its path through the link, and the entity then lists
  // both paths. By name, by text and by entity there are now two ways to one file.
  upsert_indexed_file(db, linked, "", 1, 4, 1);
  upsert_file_excerpt(db, linked, "rent");
  entity("Rent", "topic", {path, linked});
  for (const char* typed : {"lease", "rent"})
    EXPECT_EQ(search_graph_and_files(*db, typed, 8).size(), 1u) << typed;
  EXPECT_EQ(search_graph_and_files(*db, "lease", 8, {"rent"}).size(), 1u);
}

TEST_F(WordSearch, AnInvoiceIsTheFileThatIsCalledSo) {
  // Nineteen names fit the query equally well, and the tie goes to number 19, the last one added.
  // The file below has invoice twice in its text but not in its name, and stays behind.
  for (int n = 1; n < 20; ++n) file(fmt::format("Invoice {} 2024.pdf", n), "the sum is due");
  file("Rechnung März.pdf", "invoice, invoice");
  for (const char* typed : {"where is my invoice", "find the invoice"})
    EXPECT_EQ(names(search_graph_and_files(*db, typed, 8)).at(0), "Invoice 19 2024.pdf") << typed;
}

TEST_F(WordSearch, SmallWordsTellNothingInAnyLanguage) {
  file("Factura luz.pdf");
  file("lista de la compra.txt");
  file("Facture gaz.pdf");
  file("liste de la maison.txt");
  file("Rechnung Strom.pdf");
  file("Liste für den Garten.txt");
  // Each list file shares only small words with a question, such as de la or für den. ElementsAre
  // would show it as a second hit if these were searched for beside the words that tell.
  const std::pair<const char*, const char*> cases[] = {
      {"¿dónde está la factura de la luz?", "Factura luz.pdf"},
      {"où est ma facture pour le gaz ?", "Facture gaz.pdf"},
      {"Rechnung für den Strom", "Rechnung Strom.pdf"},
  };
  for (const auto& [typed, expected] : cases)
    EXPECT_THAT(names(search_graph_and_files(*db, typed, 8)), ElementsAre(expected)) << typed;
}

TEST_F(WordSearch, OnlyNamesAndDescriptionsOfEntitiesAreSearched) {
  entity("Harbour", "place", {file("a.txt")});
  entity("Ann", "person", {file("b.txt")});
  Connection(db).run("UPDATE entities SET properties = ?1 WHERE id = 'Harbour'",
                     R"({"confidence":"high","description":"the old pier"})");
  Connection(db).run("UPDATE entities SET properties = ?1 WHERE id = 'Ann'", R"({"confidence":"high"})");
  // FTS5 takes this insert as a command and fills its words anew from the rows. The properties
  // were changed directly in the table, so the search depends on this step to know them.
  Connection(db).run("INSERT INTO entities_fts (entities_fts) VALUES ('rebuild')");
  EXPECT_THAT(names(search_graph_and_files(*db, "high", 8)), IsEmpty());
  EXPECT_THAT(names(search_graph_and_files(*db, "old pier", 8)), ElementsAre("a.txt"));
}

TEST_F(WordSearch, FindsByEntityByPartOfItsNameAndByWords) {
  entity("Corvane Group", "organization", {file("a.txt")});
  entity("$1,200", "financial", {file("b.txt")});
  entity("report-2024", "document", {file("c.txt")});
  file("d.txt", "all invoices from May");
  // A small word counts only when nothing else was typed: from alone finds d.txt, but from nobody
  // finds nothing. The name Corvane is found even by letters from its middle, and a lone $ still
  // leads to the amount.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"corvane", {"a.txt"}},
      {"orvan", {"a.txt"}},
      {"paid $1,200", {"b.txt"}},
      {"report-2024", {"c.txt"}},
      {"invoices from Corvane", {"a.txt", "d.txt"}},
      {"from", {"d.txt"}},
      {"from nobody", {}},
      {"nobody $", {"b.txt"}},
      {"\"()", {}},
  };
  for (const auto& [query, expected] : cases) {
    // The largest possible limit stands for no limit, so any sum or product the search makes with
    // it must not overflow.
    EXPECT_THAT(names(search_graph_and_files(*db, query, UINT64_MAX)),
                testing::UnorderedElementsAreArray(expected))
        << query;
  }
}

TEST_F(WordSearch, AFileWithTheRareWordComesBeforeOneThatNamesAnEntityWithAFrequentOne) {
  // Has invoice as its text and in the name of its entity. Other files share that word, while
  // dentist is in one file only, and that has to tell more than the entity.
  entity("Invoice 88", "document", {file("88.txt", "invoice")});
  file("Invoice dentist.txt", "root canal");
  for (int n = 0; n < 5; ++n) file(fmt::format("Invoice {}.txt", n), "the sum");
  EXPECT_EQ(names(search_graph_and_files(*db, "the dentist invoice from january", 8)).at(0),
            "Invoice dentist.txt");
}

TEST_F(WordSearch, AFileWithAllTheWordsComesFirstAlsoWhenItNamesAnEntity) {
  entity("Harbour Hosting GmbH", "organization", {file("Invoice Hosting.txt", "invoice of Harbour Hosting")});
  file("Minutes of last year.txt", "last year");
  // These files have none of the typed words and make all of those rare. Even so, last year may
  // only bring the minutes into second place.
  for (int n = 0; n < 20; ++n) file(fmt::format("{}.txt", n), "nothing of it");
  EXPECT_THAT(names(search_graph_and_files(*db, "invoice from Harbour Hosting last year", 8)),
              ElementsAre("Invoice Hosting.txt", "Minutes of last year.txt"));
}

TEST_F(WordSearch, NothingThatIsTypedMakesItFail) {
  EXPECT_THAT(typeahead_files(*db, "lease", 8), IsEmpty());  // Before anything was read.
  entity("Ann", "person", {file("a.txt", "text")});
  std::string many_words;
  for (int n = 0; n < 50'000; ++n) many_words += fmt::format("w{} ", n);
  // Among these are operators and signs of the FTS5 query language, bytes that are not UTF-8, and
  // a zero byte, which needs the length 3 because the string would otherwise end after the a. The
  // last two are 50,000 different words and one word of 100,000 letters.
  const std::string queries[] = {"AND",      "a OR",
                                 "NOT",      "NEAR(a",
                                 "\"",       "name:",
                                 "-x",       "'; --",
                                 "*",        "\xff\xfe",
                                 "İ",        "²",
                                 "😀",        std::string("a\0b", 3),
                                 many_words, std::string(100'000, 'x')};
  for (const std::string& query : queries) {
    EXPECT_NO_THROW(typeahead_files(*db, query, 8)) << query.substr(0, 20);
    EXPECT_NO_THROW(search_graph_and_files(*db, query, 8)) << query.substr(0, 20);
  }
}

// Starts each test with one indexed file and a keeper over the same database, so that a test can
// spoil the tables and then see what the keeper reports and mends.
class IndexHealth : public IndexedFiles {
 protected:
  IndexHealth() {
    gate.open_after([] {});
    file("lease.txt", "signed");
  }
  // Searches by way of the keeper and not directly, so that the keeper learns of a search that
  // fails.
  std::vector<std::string> find(const char* words = "signed") {
    return names(keeper.run([&](Database& database) { return typeahead_files(database, words, 8); }));
  }
  // Has to stand before the keeper, which is built with it: members are made in this order and
  // destroyed in the reverse one.
  SearchIndexGate gate;
  IndexKeeper keeper{*db, gate};
};

TEST_F(IndexHealth, DamageThatCountsDoNotShowIsLookedForAfterAFailedSearch) {
  Connection(db).transaction([&] {
    for (int n = 0; n < 2'000; ++n) file(fmt::format("{}.txt", n), fmt::format("word{0} zebra{0}", n));
  });
  // The last page of words. The glance at the index looks at another.
  Connection(db).batch(
      "INSERT INTO file_texts_fts (file_texts_fts) VALUES ('optimize');"
      "DELETE FROM file_texts_fts_data WHERE id = (SELECT max(id) FROM file_texts_fts_data)");
  // Of zebra0 to zebra1999 this one sorts last, so it belongs to the end of the index that was
  // taken away. The search has to fail before health() is asked, as the failure is what makes the
  // keeper look closer.
  EXPECT_THAT([&] { find("zebra999"); },
              testing::ThrowsMessage<Error>(testing::StartsWith("Local file index is unavailable: ")));
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kRepaired);
  // The repair is reported once; asked again, the keeper finds nothing more to mend.
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kHealthy);
  EXPECT_THAT(find("zebra999"), ElementsAre("999.txt"));
}

TEST_F(IndexHealth, WithoutTheWordsOfPeopleAndTopicsFilesAreStillFound) {
  Connection(db).batch("DROP TABLE entities_fts");
  // Searches without the keeper, while the table is still missing, so the search itself has to do
  // without the entities and still give the files.
  EXPECT_THAT(names(search_graph_and_files(*db, "signed", 8)), ElementsAre("lease.txt"));
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kRepaired);
}

TEST_F(IndexHealth, ALostIndexIsRepairedWithItsWords) {
  // The first round leaves it to health() to notice the loss, the second asks for the repair. The
  // second can only drop the table because the first has brought it back.
  for (const bool asked : {false, true}) {
    Connection(db).batch("DROP TABLE file_names_fts");
    if (asked) {
      EXPECT_EQ(json::to_json_string(keeper.repair()),
                R"({"contentRows":1,"indexedRows":1,"restoredPaths":1,"status":"repaired"})");
    } else {
      EXPECT_EQ(keeper.health().status, SearchIndexHealth::kRepaired);
    }
    EXPECT_THAT(find(), ElementsAre("lease.txt"));
  }
}

TEST_F(IndexHealth, TheIndexOfAnEarlierVersionFindsNamesAtOnceAndAllWordsSoon) {
  std::string contract = "It begins here. ";
  // Marlowe comes after 16 + 200 x 19 = 3,816 characters, in the middle of the text and far from
  // both ends.
  for (int n = 0; n < 400; ++n) contract += n == 200 ? "Marlowe holds the deposit. " : "The parties agree. ";
  const std::string path = file("contract.txt", contract);
  const std::string edited = file("edited.txt", contract);
  const std::chrono::sys_seconds time{std::chrono::seconds(1'700'000'000)};  // Which file() stores.
  // Gives the file on the disk the time that is in the index, so that it counts as unchanged since
  // it was read.
  std::filesystem::last_write_time(path, std::chrono::file_clock::from_sys(time));
  // Leaves only a scrap of each text in the index, as an excerpt would. Marlowe is then found
  // nowhere but in the files themselves.
  Connection(db).run(
      "UPDATE file_search SET excerpt = char(10) || 'parties' || char(10) || '[...]' || char(10)"
      " WHERE path IN (?, ?)",
      path, edited);
  // Takes the tables back to a layout in which one table, file_fts, held the words of names and
  // excerpts, filled by a trigger on file_search.
  Connection(db).batch(R"sql(
    DROP TABLE file_names_fts; DROP TABLE file_texts_fts; DROP TABLE file_name_words; DROP TABLE file_text_words;
    DROP TRIGGER file_search_added; DROP TRIGGER file_search_renamed; DROP TRIGGER file_search_removed;
    DROP INDEX idx_file_search_lacks_words; ALTER TABLE file_search DROP COLUMN lacks_words;
    CREATE VIRTUAL TABLE file_fts USING fts5(name, excerpt, path, content='file_search', content_rowid='id');
    INSERT INTO file_fts (file_fts) VALUES ('rebuild');
    CREATE TRIGGER file_search_ai AFTER INSERT ON file_search BEGIN
      INSERT INTO file_fts (rowid, name, excerpt, path) VALUES (new.id, new.name, new.excerpt, new.path); END;)sql");
  write_setting(db, "content_analysis_enabled", "true");
  write_setting(db, "tos_accepted", "true");
  // Opening the database again lets it meet the earlier layout. The keeper of the fixture was made
  // with the database that is replaced here, so the test needs another one.
  db = Database::open(sandbox / "quorva.db", {});
  IndexKeeper later(*db, gate);

  later.look_after();
  EXPECT_THAT(names(typeahead_files(*db, "contract", 8)), ElementsAre("contract.txt"));
  // Works from the excerpts that are stored, so parties is found after it but Marlowe is not yet.
  index_missing_words(*db, quorva::Run());
  EXPECT_THAT(names(typeahead_files(*db, "contract parties", 8)), ElementsAre("contract.txt"));
  EXPECT_THAT(names(typeahead_files(*db, "marlowe", 8)), IsEmpty());
  EXPECT_FALSE(Connection(db).exists("SELECT 1 FROM sqlite_schema WHERE name GLOB '*file_fts*'"));

  sandbox.write("edited.txt", "Somebody has changed it since.");
  // Goes back to the files, and only now can Marlowe be found. The other file was rewritten just
  // before, so it must not come up with words that it no longer has.
  read_missing_words(*db, "", SIZE_MAX, quorva::Run());
  EXPECT_THAT(names(typeahead_files(*db, "marlowe", 8)), ElementsAre("contract.txt"));
  // Also shows that the old trigger is gone: it would write to file_fts, which no longer exists,
  // and make this insert fail.
  file("new.txt", "added afterwards");
  EXPECT_THAT(names(typeahead_files(*db, "new afterwards", 8)), ElementsAre("new.txt"));
}

TEST_F(WordSearch, EntitiesAreFoundByWhatIsTypedAsFilesAre) {
  entity("Anne-Marie O'Brien", "person", {});
  entity("15 July 2023", "date", {});
  // Gives the entity its date in a plain form beside its name, so there is something that
  // 15.7.2023 can be matched with.
  Connection(db).run(
      R"(UPDATE entities SET properties = '{"normalized_value":"2023-07-15"}' WHERE kind = 'date')");
  Connection(db).run("INSERT INTO entities_fts (entities_fts) VALUES ('rebuild')");
  // What stands around the name must not get in the way, such as where is, the d' or a lone
  // quotation mark. In the last query OR parts two choices, and it is enough that the second one
  // fits.
  for (const char* query : {"where is Anne-Marie", "O'Brien, Anne-Marie", "d'O'Brien", "o'brien -\"",
                            "15.7.2023", "Ann OR Anne-Marie O'Brien"})
    EXPECT_EQ(search_entities(*db, query, 9).size(), 1u) << query;
  EXPECT_EQ(search_entities(*db, "Brian OR O'Brien OR 15.7.2023", 9).size(), 2u);
  // Brian is one letter away from Brien and 16.7. one day off, and neither is forgiven here. An OR
  // with nothing beside it must not turn into a choice that fits everything.
  for (const char* query : {"", "%", "Brian", "16.7.2023", " OR ", "Brian OR "})
    EXPECT_THAT(search_entities(*db, query, 9), IsEmpty()) << query;
}

}  // namespace
}  // namespace quorva::search
