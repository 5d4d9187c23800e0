/*
 * Checks how a typed request is read without a model, in several languages and with the name of
 * the folder it is about. Many tests go through grouping_of, which keeps just the grouping; those
 * on settled options, facts and kinds of files call read_wish itself. One rule runs through the
 * tables: nothing that was said may be lost. A leftover such as a client, an exception or a second
 * destination gives nullopt, or a wish whose needs_facts_alone is false, even where the rest names
 * a type or a date.
 */
#include "sort/prepare/plain_wish.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <optional>
#include <utility>
#include <vector>

#include "tests/cases/cases.h"

namespace quorva::without_model {
namespace {

// Drops everything but the grouping, so a test that goes through here says nothing about
// needs_facts_alone. Grouping() and nullopt differ: the first is a request that was understood but
// names no types or dates, the second one that was not understood in full.
std::optional<Grouping> grouping_of(std::string_view prompt, std::string_view folder) {
  const auto wish = read_wish(prompt, folder);
  return wish ? std::optional(wish->grouping) : std::nullopt;
}

// What pages offer to sort, as the person's language has it.
TEST(WishTest, WhatPagesOfferIsUnderstoodInEachLanguage) {
  const std::pair<const char*, const char*> languages[] = {
      {"de", "Downloads"}, {"es", "Descargas"}, {"fr", "Téléchargements"},
      {"ko", "다운로드"},  {"zh-CN", "下载"},   {"zh-TW", "下載"},
  };
  const Grouping by_type{true, Dates::kNone}, by_date{false, Dates::kMonthsWhereMany};
  const std::pair<const char*, Grouping> offers[] = {
      {"sort.quickPrompt.wish.byFileType", by_type},
      {"sort.quickPrompt.wish.byDate", by_date},
      {"chatHome.ui.home.try.byType", by_type},
      {"chatHome.ui.home.ask.cleanDesktop", Grouping()},
  };
  for (const auto& [language, downloads] : languages) {
    std::ifstream in(TEST_CASES + std::string("/../../ui/text/languages/") + language + ".json");
    const json::Value texts = json::parse(std::string{std::istreambuf_iterator<char>(in), {}});
    for (const auto& [key, grouping] : offers)
      EXPECT_EQ(grouping_of(text(texts, key), downloads), grouping) << language << ": " << text(texts, key);
  }
  EXPECT_EQ(grouping_of("Clean up my Desktop", "Schreibtisch"), Grouping());
  // A short follow-up needs no verb for sorting when it names the folder. Words such as too and
  // instead speak of the change of folder, not of a grouping.
  EXPECT_EQ(grouping_of("Now the documents too, please", "Documents"), Grouping());
  EXPECT_EQ(grouping_of("And the documents", "Documents"), Grouping());
  EXPECT_EQ(grouping_of("do the documents instead", "Documents"), Grouping());
  EXPECT_EQ(grouping_of("문서 폴더로 해줘", "문서"), Grouping());
  EXPECT_EQ(grouping_of("Cancel that and sort the desktop instead", "Desktop"), Grouping());
  EXPECT_EQ(grouping_of("Falscher Ordner, ich meinte den Schreibtisch", "Schreibtisch"), Grouping());
  // Wedding and Stuff are no words of a sort request, so this is understood only because together
  // they are the folder's name.
  EXPECT_EQ(grouping_of("Sort Wedding Stuff", "Wedding Stuff"), Grouping());
  EXPECT_EQ(grouping_of("문서 폴더도 부탁해요", "문서"), Grouping());
  EXPECT_EQ(grouping_of("Bring Ordnung in meine Downloads", "Downloads"), Grouping());
}

TEST(WishTest, AFolderMayBeNamedByItsPath) {
  // A path that ends in the folder's name counts as that name. Its other parts, here anna and
  // Dokumente, must not be left over as unknown words.
  EXPECT_EQ(grouping_of("Räum /home/anna/Dokumente/Viele auf", "Viele"), Grouping());
  EXPECT_EQ(grouping_of("Sort ~/Work by type", "Work"), (Grouping{true, Dates::kNone}));
  // By type is understood here but client is not, and half a wish counts as none.
  EXPECT_EQ(grouping_of("Sort by type and client in /home/ann/Work", "Work"), std::nullopt);
}

TEST(WishTest, AFoldersNameThatIsAWordChangesNoWish) {
  const Grouping by_type{true, Dates::kNone};
  // A folder's name must not swallow the same word of the request: were Type taken out as a name,
  // Sort by file type would lose its grouping.
  for (const char* folder : {"F", "Type", "by", "Sort"})
    EXPECT_EQ(grouping_of("Sort by file type", folder), by_type) << folder;
  // Invoices is the folder itself here and so stands for all its files. With a folder called Work,
  // the same word picks out some files and the result is nullopt.
  EXPECT_EQ(grouping_of("Sort Invoices by file type", "Invoices"), by_type);
  EXPECT_EQ(grouping_of("Sort the invoices by file type", "Work"), std::nullopt);
  // These names could also be groupings or commands. Next to the word folder they are read as the
  // name, so Sort the folder By year by type yields types and no years.
  for (const char* folder : {"By year", "Rename", "Undo", "Please", "Dates"}) {
    EXPECT_EQ(grouping_of(fmt::format("Sort the folder {} by type", folder), folder), by_type) << folder;
    EXPECT_EQ(grouping_of(fmt::format("Sort the {} folder by type", folder), folder), by_type) << folder;
  }
  const Grouping by_year{false, Dates::kYears};
  // Here the same words are the only grouping given, so they stay a wish, even right after the
  // word folder.
  for (const char* prompt : {"Sort by year", "Sort the folder by year", "By year instead"})
    EXPECT_EQ(grouping_of(prompt, "By year"), by_year) << prompt;
  EXPECT_EQ(grouping_of("정리 폴더 종류별로 정리해줘", "정리"), by_type);
  EXPECT_EQ(grouping_of("Ordena por año", "Por año"), by_year);
  EXPECT_EQ(grouping_of("Ordena «Por año» por tipo", "Por año"), by_type);
}

// Said when a plan is there, and another one is wanted.
TEST(WishTest, AChangeOfMindIsUnderstood) {
  const Grouping by_year{false, Dates::kYears};
  for (const char* prompt :
       {"Sort by year instead", "Sortiere lieber nach Jahr", "Mejor por año", "Plutôt par année",
        "Trie par année à la place", "改为按年份整理吧", "改為按年份整理", "대신 연도별로 정리해 줘",
        "No, by year", "no, mejor por año", "Ordena descargas por tipo\nno, mejor por año", "不，按年份"})
    EXPECT_EQ(grouping_of(prompt, "Downloads"), by_year) << prompt;
  // A no set off by a comma at the start, as above, turns down the earlier plan. Without the comma
  // it belongs to the year: 不按年份 differs from the accepted 不，按年份 by that comma alone. A no in the
  // middle, after a first grouping, is left undecided too.
  for (const char* prompt : {"Lieber nicht nach Jahr", "No por año", "Por tipo, no, por año", "不按年份"})
    EXPECT_EQ(grouping_of(prompt, "Downloads"), std::nullopt) << prompt;
  // Each line of a prompt is a later request, and a grouping said with instead replaces the one
  // before: month, then year, gives years.
  EXPECT_EQ(grouping_of("Sort by month\nBy year instead", "Downloads"), by_year);
  EXPECT_EQ(grouping_of("按月份整理\n还是每年一个文件夹吧", "下载"), by_year);
  EXPECT_EQ(grouping_of("Sort by type\nMejor por año", "Downloads"), by_year);
  EXPECT_EQ(grouping_of("Sort by year\nBy type instead", "Downloads"), (Grouping{true, Dates::kNone}));
  // Also adds to the first line and does not replace it, so types stay and the date joins them as
  // years.
  EXPECT_EQ(grouping_of("Sort by type\nAlso by date", "Downloads"), (Grouping{true, Dates::kYears}));
  // A later line that names no grouping leaves the earlier one in force.
  EXPECT_EQ(grouping_of("Sort by year\nSort my files, please", "Downloads"), by_year);
}

// As people type it, with the words around it that politeness asks for.
TEST(WishTest, EverydayWishesAreUnderstood) {
  const Grouping by_type{true, Dates::kNone}, by_year{false, Dates::kYears}, by_month{false, Dates::kMonths};
  using Wishes = std::vector<std::pair<const char*, std::optional<Grouping>>>;
  // Wishes stand under the name of the folder they are read with. The list for 下載 also holds
  // wishes in simplified characters, so the script of a wish need not match that of the folder.
  // 每年一个文件夹 and 每个客户一个文件夹 have the same form, but a client is neither a type nor a date, so the
  // second gives nullopt.
  const std::pair<const char*, Wishes> folders[] = {
      {"Téléchargements",
       {{"range mon dossier Téléchargements par année", by_year},
        {"Range-moi tout ça par année, s’il te plaît", by_year},
        {"un dossier pour chaque mois", by_month},
        {"classe tout en dossiers par type", by_type},
        {"range mes factures par année", std::nullopt}}},
      {"Descargas",
       {{"Ordéname las descargas, por favor", Grouping()},
        {"¿Me ayudas a ordenar las descargas por cliente?", std::nullopt},
        {"ayúdame a ordenar la carpeta de descargas", Grouping()},
        {"pon orden en mis descargas", Grouping()},
        {"organízalas por año", by_year},
        {"una carpeta para cada mes", by_month},
        {"haz una carpeta por tipo", by_type},
        {"ordena mis facturas por año", std::nullopt}}},
      {"下載",
       {{"幫我整理一下下載", Grouping()},
        {"請幫我把下載裡的檔案整理好，謝謝", Grouping()},
        {"可以幫我整理下載裡面的檔案嗎？", Grouping()},
        {"能不能收拾一下下載資料夾", Grouping()},
        {"把下載照類型分類", by_type},
        {"把下載整理一下，照檔案類型分", by_type},
        {"用年份分類下載", by_year},
        {"下載的檔案依月份分資料夾", by_month},
        {"還是依月份比較好", by_month},
        {"改依年份", by_year},
        {"每年一个文件夹", by_year},
        {"按修改时间整理，每月建一个文件夹", by_month},
        {"每个客户一个文件夹", std::nullopt},
        {"把下載的照片放到另一個資料夾", std::nullopt},
        {"整理下載，但不要依年份", std::nullopt},
        {"把下載的檔案都放到一個資料夾", std::nullopt},
        {"整理下載裡的照片", Grouping{.only = {FileKind::kImages}}}}},
      {"下载",
       {{"帮我整理一下下载", Grouping()},
        {"请帮我把下载里的文件按类型分好", by_type},
        {"下载太乱了，帮我理一理", Grouping()},
        {"给下载文件夹分个类", Grouping()},
        {"把下载目录按后缀名进行归档", by_type},
        {"下载里的文件按类型放到不同的文件夹", by_type},
        {"把下载的文件放到一个文件夹", std::nullopt}}},
  };
  for (const auto& [folder, wishes] : folders) {
    for (const auto& [wish, grouping] : wishes) EXPECT_EQ(grouping_of(wish, folder), grouping) << wish;
  }
}

TEST(WishTest, ARequestMayBePoliteAndSayWhereTheFilesLie) {
  for (const char* prompt :
       {"Sort the files in Downloads", "Can you help me organize the files in my Downloads folder?",
        "Sort my Downloads into folders", "Sortiere die Dateien in Downloads",
        "Kannst du mir bitte die Downloads aufräumen?", "Ordena los archivos de Downloads",
        "¿Me puedes organizar Downloads, por favor?", "Range les fichiers du dossier Downloads",
        "Peux-tu ranger les fichiers dans Downloads, s'il te plaît ?"})
    EXPECT_EQ(grouping_of(prompt, "Downloads"), Grouping()) << prompt;
  // One folder for everything is a destination and no way of sorting, unlike the plural in Sort my
  // Downloads into folders above.
  for (const char* prompt :
       {"Put the files in Downloads into one folder", "Sort the files in Downloads by client",
        "Sortiere die Dateien in einen Ordner", "Ordena los archivos en una carpeta"})
    EXPECT_EQ(grouping_of(prompt, "Downloads"), std::nullopt) << prompt;
}

TEST(WishTest, WhatTheSortDoesInAnyCaseMayBeSaid) {
  // The wishes below repeat, in their extra clause, something that all already settles: copies go
  // aside, names stay, subfolders stay.
  const SettledOptions none, all{.copies_aside = true, .keeps_names = true, .keeps_subfolders = true};
  const Grouping by_type{true, Dates::kNone};
  const std::pair<const char*, Grouping> wishes[] = {
      {"Sort my Downloads and set duplicates aside", Grouping()},
      {"Sort my Downloads by type and set the duplicates aside", by_type},
      {"Sort Downloads and remove duplicates", Grouping()},
      {"Sort Downloads by type\nAlso set duplicates aside", by_type},
      {"Sort Downloads by type without renaming anything", by_type},
      {"Sort Downloads by type, but leave the folders alone", by_type},
      {"Sortiere Downloads und leg die Duplikate beiseite", Grouping()},
      {"Sortiere Downloads nach Typ, ohne etwas umzubenennen", by_type},
      {"Sortiere Downloads nach Typ, aber lass die Ordner in Ruhe", by_type},
      {"Range Downloads et mets les doublons de côté", Grouping()},
      {"Ordena Downloads por tipo y aparta los duplicados", by_type},
      {"중복 파일은 따로 모으고 종류별로 정리해 줘", by_type},
      {"按类型整理，把重复的文件放一边", by_type},
      {"按類型整理，把重複的檔案放一邊", by_type},
  };
  for (const auto& [wish, grouping] : wishes) {
    const auto read = read_wish(wish, "Downloads", std::nullopt, all);
    // With all, the clause asks for nothing beyond what happens anyway, so it may be passed over
    // and the facts still suffice.
    EXPECT_TRUE(read && read->grouping == grouping && !read->needs_facts_alone()) << wish;
    // With none, the same clause is a demand of its own, and the whole wish is refused, not
    // followed in part.
    EXPECT_FALSE(read_wish(wish, "Downloads", std::nullopt, none)) << wish;
  }
  // Each of these goes beyond the settled options: it narrows them to one place, contradicts them,
  // or names a destination or an exception. So they must fail even with all set.
  for (const char* wish :
       {"Sort Downloads and set the duplicates in Taxes aside", "Sort Downloads and rename the files",
        "Sort Downloads, but don't make folders", "Sort Downloads and put the duplicates into Old",
        "Sort Downloads without the PDFs", "Sort Downloads, but leave the invoices alone"})
    EXPECT_FALSE(read_wish(wish, "Downloads", std::nullopt, all)) << wish;
}

TEST(WishTest, OrderMayBeRestored) {
  // Order has to be the thing restored. Restore my desktop and Undo the last sort, below, ask for
  // an earlier state, which a new sort would not bring back.
  for (const char* wish : {"Restore a bit of order on my desktop", "Get my desktop back in order",
                           "Stell auf dem Desktop etwas Ordnung wieder her", "恢复一下桌面的秩序"})
    EXPECT_EQ(grouping_of(wish, "Desktop"), Grouping()) << wish;
  for (const char* wish : {"Restore the old order", "Restore my desktop", "Undo the last sort"})
    EXPECT_EQ(grouping_of(wish, "Desktop"), std::nullopt) << wish;
}

// Then no model is asked, so nothing that was said may be lost.
TEST(WishTest, TypesAndDatesDecideOnlyWhereNothingElseIsSaid) {
  const std::pair<const char*, std::vector<const char*>> plain[] = {
      {"Downloads",
       {"By file type",
        "Sort by date",
        "sort my Downloads by type, please",
        "Organize everything by year",
        "Put all files into folders by type",
        "a folder for each month",
        "by type and year",
        "Sort by type\nBy year instead",
        "Can you sort the files in Downloads by type?",
        "Sort by type, including subfolders",
        "By file type, with the files in its subfolders",
        "Nach Typ, mit den Dateien in den Unterordnern",
        "Par type, y compris les fichiers des sous-dossiers",
        "Sortiere alle Dateien nach Typ",
        "Bitte nach Jahr sortieren",
        "Downloads nach Dateityp aufräumen",
        "Für jedes Jahr einen Ordner",
        "Trie par type de fichier",
        "un dossier par année",
        "Ordena los archivos por tipo",
        "una carpeta para cada año"}},
      {"下载",
       {"按文件类型整理", "请帮我把下载里的文件按类型分好", "每年一个文件夹",
        "按类型整理，包括子文件夹里的文件"}},
      {"다운로드", {"파일 종류별로 정리해 줘", "하위 폴더의 파일까지 종류별로 정리해 줘", "연도별로 정리"}},
  };
  for (const auto& [folder, wishes] : plain) {
    for (const char* wish : wishes) {
      const auto read = read_wish(wish, folder);
      EXPECT_TRUE(read && read->needs_facts_alone()) << wish;
    }
  }
  // read_wish may refuse these or return a wish that needs more than facts; both pass, as long as
  // nothing is dropped in silence. By type and year is plain above, but By year, then by type is
  // not, as it fixes the order of the levels.
  for (const char* wish :
       {"By type, but invoices into Taxes", "By type, the useless ones elsewhere",
        "Sort by type and put the rubbish somewhere else", "By year, then by type", "A folder for each day",
        "By date of creation", "By type, with fewer folders", "By type, emails first", "Sort these files",
        "By type, except PDFs", "Only loose files by type", "By type and client",
        "By type with clearer names", "Nach Typ, aber Rechnungen nach Steuer", "Nach Typ, Kram woandershin",
        "Par type, sauf les photos", "Por tipo, menos las fotos", "按类型整理，发票除外",
        "종류별로, 영수증은 따로"}) {
    const auto read = read_wish(wish, "Downloads");
    EXPECT_FALSE(read && read->needs_facts_alone()) << wish;
  }
}

TEST(WishTest, PhotosAreAllFilesWhereThereAreNoOthers) {
  // The raw file b.CR2 and its companion b.xmp count with the photos, so the first list has one
  // kind for all. The PDF in the second prevents that.
  const std::vector<std::string_view> photos{"a.jpg", "b.CR2", "b.xmp", "c.heic"}, mixed{"a.jpg", "b.pdf"};
  for (const char* wish : {"Sort my photos by month", "Bilder nach Jahr", "按年份整理照片"}) {
    const auto read = read_wish(wish, "Holidays", kind_of_all(photos));
    EXPECT_TRUE(read && read->needs_facts_alone()) << wish;
    // In the mixed folder the wish is still read, but photos are now just a part of the files, so
    // facts alone do not settle it.
    EXPECT_FALSE(read_wish(wish, "Holidays", kind_of_all(mixed))->needs_facts_alone()) << wish;
  }
}

// Whatever is said of other files, or of some of these, must not get lost: then a model is needed.
TEST(WishTest, SomeKindsOfFilesMayBeMeantAlone) {
  using enum FileKind;
  // The third member limits the wish to the kinds listed.
  const Grouping by_month{false, Dates::kMonths, {kImages}};
  const std::pair<const char*, Grouping> followed[] = {
      {"Sort my photos by month", by_month},
      {"Sort only the photos by month, please", by_month},
      {"Could you sort the photos and videos in Downloads by month?",
       {false, Dates::kMonths, {kImages, kVideos}}},
      {"all photos in my Downloads folder by date taken", {false, Dates::kMonthsWhereMany, {kImages}}},
      {"Sort the music", {.only = {kMusic}}},
      {"Sortier die Bilder auf dem Schreibtisch nach Monat", by_month},
      {"Bitte nur die Fotos nach Monat sortieren", by_month},
      {"classe mes photos par mois", by_month},
      {"Range les photos et les vidéos par année", {false, Dates::kYears, {kImages, kVideos}}},
      {"range les musiques de Téléchargements par année", {false, Dates::kYears, {kMusic}}},
      {"Ordena las fotos de Descargas por mes", by_month},
      {"按月份整理照片", by_month},
      {"把下载里的照片按月份整理", by_month},
      {"사진을 월별로 정리해 줘", by_month},
  };
  for (const auto& [wish, grouping] : followed) {
    EXPECT_EQ(grouping_of(wish, "Downloads"), grouping) << wish;
  }
  // A kind may be named to leave it out, to treat it differently or to pick a few of it, and then
  // it must not pass for a plain limit to that kind. Sort photos by month and videos by year would
  // need two groupings at once, good photos or holiday photos need more than the kind of a file,
  // and Photos alone does not say what to do.
  for (const char* wish : {
           "Sort everything but the photos by month",
           "Sort all but the photos by month",
           "Sort all except the photos by month",
           "Sort by month, not the photos",
           "Sort by month but leave the photos",
           "Don't sort the photos",
           "Sort the photos and everything else by month",
           "Sort my photos by month, the rest by type",
           "Sort photos by month and videos by year",
           "Sort by type, photos by month",
           "Sort by type\nphotos by month",
           "Sort my photos by month and delete the videos",
           "Sort the good photos by month",
           "Sort my old photos by month",
           "Sort a few photos by month",
           "Sort the photos of me by month",
           "Sort the photos in Documents by month",
           "Sort my selfies by month",
           "Sort my holiday photos by month",
           "Put my photos into one folder",
           "Photos",
           "Alles außer den Fotos nach Monat sortieren",
           "Sortier alles nach Monat, nur die Fotos nicht",
           "Sortier nach Monat, aber lass die Fotos in Ruhe",
           "Sortier die Fotos und alles andere nach Monat",
           "Sortiere Holland Fotos nach Monat",
           "Range tout sauf les photos par mois",
           "Range par mois, mais pas les photos",
           "Ordena todo menos las fotos por mes",
           "Ordena las fotos buenas por mes",
           "Ordena por mes, las fotos no",
           "除了照片都按月份整理",
           "按月份整理，照片不要动",
           "整理文件，照片",
           "사진 빼고 월별로 정리해 줘",
           "사진은 정리하지 마",
           "사진 정리하지마",
       })
    EXPECT_FALSE(read_wish(wish, "Downloads")) << wish;
}

}  // namespace
}  // namespace quorva::without_model
