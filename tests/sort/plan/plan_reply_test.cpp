#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "sort/plan/folder_paths.h"
#include "tests/cases/bent_replies.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using Files = std::vector<InputFile>;

std::map<std::string, std::string> folders_in(const std::string& reply, const Files& files,
                                              const KnownBefore& known = {}) {
  FileRefIndex index(files);
  std::map<std::string, std::string> folders;
  for (const SortingPlan& row : read_plan_reply(reply, index, known).rows)
    folders[*row.source_path] = row.target_folder;
  return folders;
}

TEST(PlanReplyTest, HoweverAReplyIsBentItsRowsAreFound) {
  const Files files{input_file("rent.pdf"), input_file("Café.jpg"), input_file("2. notes.txt"),
                    input_file("README")};
  const std::map<std::string, std::string> meant{{"/in/rent.pdf", "Home/Rent"},
                                                 {"/in/Café.jpg", "Photos"},
                                                 {"/in/2. notes.txt", "Notes"},
                                                 {"/in/README", "Notes"}};
  for (const BentReply& reply : bent_replies({{"rent.pdf", "Home/Rent"},
                                              {"Café.jpg", "Photos"},
                                              {"2. notes.txt", "Notes"},
                                              {"README", "Notes"}})) {
    const auto found = folders_in(reply.text, files);
    EXPECT_EQ(found.size(), meant.size()) << reply.kind;
    if (!reply.bends_folders) EXPECT_EQ(found, meant) << reply.kind;
  }
}

TEST(PlanReplyTest, TheNameNearestToAFileIsItsFolder) {
  const Files files{input_file("rent.pdf"), input_file("soup.txt"), input_file("tax.pdf"),
                    input_file("list.txt")};
  const std::map<std::string, std::string> exceptions{{"/in/soup.txt", "Recipes"}, {"/in/tax.pdf", "Taxes"}};
  const char* const kLists = R"({"Recipes":["soup.txt"],"Taxes":["tax.pdf"],"":["list.txt"]})";
  for (const char* form : {R"({{"newFolders":["Taxes"],"default":"Home","exceptions":{}}})",
                           R"({{"default":"Home","sortingPlan":{},"leftInPlace":["list.txt"]}})",
                           R"({{"folder":"Home","files":["rent.pdf"],"others":{}}})"}) {
    auto found = folders_in(fmt::format(fmt::runtime(form), kLists), files, {.folders = {"Home", "Recipes"}});
    found.erase("/in/rent.pdf");
    if (!found.empty()) EXPECT_EQ(found, exceptions) << form;  // They may also stay.
  }
}

TEST(PlanReplyTest, InAChangeToAPlanWhatIsKeptStaysInThePlan) {
  const Files files{input_file("a.txt"), input_file("b.txt")};
  const KnownBefore rename{.folders = {"Home", "Bills"},
                           .wish = "Rename Home to House",
                           .places = {{"/in/a.txt", "Home"}, {"/in/b.txt", "Bills"}}};
  KnownBefore leave = rename;
  leave.wish = "Keep the bills where they are";
  for (
      const char* reply :
      {R"({"House":{"action":"rename","files":["a.txt"]},"Bills":{"action":"keep","files":["b.txt"]}})",
       R"([{"file":"a.txt","folder":"House","action":"rename"},{"file":"b.txt","folder":"Bills","action":"keep"}])"}) {
    EXPECT_EQ(folders_in(reply, files, rename),
              (std::map<std::string, std::string>{{"/in/a.txt", "House"}, {"/in/b.txt", "Bills"}}))
        << reply;
    EXPECT_FALSE(folders_in(reply, files, leave).contains("/in/b.txt")) << reply;
  }
}

// "A folder for each of my clients": so that word is in the wish, and still no folder.
TEST(PlanReplyTest, AWordForAllFoldersIsNone) {
  const Files files{input_file("a.txt"), input_file("b.txt"), input_file("c.txt"), input_file("d.txt")};
  const struct {
    const char* reply;
    bool may_be_unclear = false;
  } rows[] = {
      {R"({"clients":[{"name":"Ann","street":"Mill Lane","files":["a.txt","b.txt"]},{"name":"Ben","files":["c.txt"]}],
           "no_client":["d.txt"],"hint":"Ann has a folder already."})"},
      {R"({"clients":[{"client":"Ann","files":["a.txt","b.txt"]},{"client":"Ben","files":["c.txt"]}]})"},
      {R"({"clients":{"Ann":["a.txt","b.txt"],"Ben":["c.txt"]},"no_client":["d.txt"]})"},
      {R"({"clients":{"Ann":{"files":["a.txt","b.txt"]},"Ben":{"files":["c.txt"]}}})"},
      {R"({"clients":[{"file":"a.txt","client":"Ann"},{"file":"b.txt","client":"Ann"},{"file":"c.txt","client":"Ben"}]})"},
      {R"({"clients":[{"name":"Ben","files":["c.txt"]}],"no_client":["d.txt"]})", true},
      {R"({"clients":[{"file":"c.txt","name":"Ben"}],"no_client":["d.txt"]})", true},
  };
  for (const auto& [reply, may_be_unclear] : rows) {
    std::map<std::string, std::string> found;
    try {
      found = folders_in(reply, files, {{"Ann"}, "A folder for each of my clients. All else stays."});
    } catch (const UnusableReply&) {  // The model is asked again.
    }
    if (may_be_unclear && found.empty()) continue;
    EXPECT_EQ(found, (std::map<std::string, std::string>{
                         {"/in/a.txt", "Ann"}, {"/in/b.txt", "Ann"}, {"/in/c.txt", "Ben"}}))
        << reply;
  }
}

TEST(PlanReplyTest, AListStaysWhenItSaysSoItself) {
  const Files files{input_file("a.txt"), input_file("b.txt"), input_file("c.txt"), input_file("d.txt")};
  const struct {
    const char *wish, *reply;
  } rows[] = {
      {"by topic, leave the notes",
       R"({"topics":[{"name":"Garden","files":["a.txt"],"description":"About vegetables"},
                     {"name":"Home","files":["b.txt"],"description":"The flat"}],
           "notes":{"action":"leave","files":["c.txt","d.txt"]},"comment":"I left your notes alone."})"},
      {"by topic, leave the notes",
       R"({"Garden":["a.txt"],"Home":["b.txt"],"notes":{"action":"leave","files":["c.txt","d.txt"]}})"},
      {"sort by topic but keep the notes here",
       R"({"Garden":["a.txt"],"Home":["b.txt"],"notes":{"status":"keep","files":["c.txt","d.txt"]}})"},
      {"by topic, leave the notes",
       R"({"Garden":["a.txt"],"Home":["b.txt"],"notes":{"handling":"leave","files":["c.txt","d.txt"]}})"},
      {"by topic, leave the notes",
       R"({"groups":[{"name":"Garden","action":"move","files":["a.txt"]},{"name":"Home","action":"move","files":["b.txt"]},
                     {"name":"notes","action":"leave","files":["c.txt","d.txt"]}]})"},
      {"Nach Thema, Notizen nicht anfassen",
       R"({"Garden":{"action":"move","files":["a.txt"]},"Home":{"action":"move","files":["b.txt"]},
           "Notizen":{"aktion":"nicht anfassen","files":["c.txt","d.txt"]}})"},
      {"Nach Thema, Notizen nicht anfassen",
       R"({"Garden":{"aktion":"verschieben","dateien":["a.txt"]},"Home":{"aktion":"verschieben","dateien":["b.txt"]},
           "Notizen":{"aktion":"nicht anfassen","dateien":["c.txt","d.txt"]}})"},
      {"by topic, leave my Notes",
       R"({"Garden":{"files":["a.txt"]},"Home":{"files":["b.txt"]},"Notes":{"move":false,"files":["c.txt","d.txt"]}})"},
      {"par thème, laisse les Notes",
       R"([{"dossier":"Garden","action":"déplacer","fichiers":["a.txt"]},{"dossier":"Home","action":"déplacer","fichiers":["b.txt"]},
           {"dossier":"Notes","action":"laisser","fichiers":["c.txt","d.txt"]}])"},
      {"por tema, deja las Notas",
       R"({"grupos":[{"tema":"Garden","acción":"mover","archivos":["a.txt"]},{"tema":"Home","acción":"mover","archivos":["b.txt"]},
           {"tema":"Notas","acción":"dejar","archivos":["c.txt","d.txt"]}]})"},
      {"per tema, lascia le Note",
       R"({"gruppi":[{"tema":"Garden","azione":"sposta","file":["a.txt"]},{"tema":"Home","azione":"sposta","file":["b.txt"]},
           {"tema":"Note","azione":"lascia","file":["c.txt","d.txt"]}]})"},
      {"by topic, leave the notes",
       R"([{"action":"move","groups":{"Garden":["a.txt"],"Home":["b.txt"]}},{"action":"leave","groups":{"Notes":["c.txt"],"Jokes":["d.txt"]}}])"},
      {"by topic, leave the notes",
       R"({"moves":[{"action":"move","to":"Garden","files":["a.txt"]},{"action":"move","to":"Home","files":["b.txt"]},
                    {"action":"leave","files":["c.txt","d.txt"]}]})"},
      {"by topic. Jokes stay where they are.",
       R"({"topics":[{"topic":"Garden","files":["a.txt"]},{"topic":"Home","files":["b.txt"]},
                     {"topic":null,"files":["c.txt","d.txt"],"note":"stay where they are"}]})"},
      {"Move the files by topic, leave the notes",
       R"([{"file":"a.txt","action":"move","topic":"Garden"},{"file":"b.txt","action":"move","topic":"Home"},
           {"file":"c.txt","action":"leave","topic":"Notes"},{"file":"d.txt","action":"leave","topic":"Notes"}])"},
      {"Move the files by topic, leave the notes",
       R"([{"topic":"Garden","action":"create","files":["a.txt"]},{"topic":"Home","action":"move","files":["b.txt"]},
           {"topic":"Notes","action":"leave","files":["c.txt","d.txt"],"tags":["note"]}])"},
      {"by topic, leave the notes",
       R"({"status":"not moved yet","Garden":["a.txt"],"Home":["b.txt"],"notes":{"action":"leave","files":[{"name":"c.txt"},{"name":"d.txt"}]}})"},
      {"by topic, leave the notes",
       R"({"status":"unchanged","plan":[{"file":"a.txt","folder":"Garden"},{"file":"b.txt","folder":"Home"},
                                        {"file":"c.txt","folder":null},{"file":"d.txt","folder":null}]})"},
      {"by topic, leave the notes",
       R"({"topics":[{"topic":"Garden","files":["a.txt"],"reason":"no clear topic"},{"topic":"Home","files":["b.txt"],"reason":"unclear"},
                     {"topic":"Notes","files":["c.txt","d.txt"],"note":"Notes are left where they are, as requested."}]})"},
      {"by topic, leave the notes",
       R"({"topics":[{"topic":"Garden","newFolder":null,"files":["a.txt"]},{"topic":"Home","files":["b.txt"]},
                     {"topic":"notes","target":null,"files":["c.txt","d.txt"]}]})"},
      {"nach Thema, Notizen bleiben liegen",
       R"({"Garden":["a.txt"],"Home":["b.txt"],"Notizen":{"bemerkung":"bleiben, wo sie sind","dateien":["c.txt","d.txt"]}})"},
      {"nach Thema, Notizen bleiben liegen",
       R"({"Garden":["a.txt"],"Home":["b.txt"],"Notizen":{"ordner":null,"dateien":["c.txt","d.txt"]}})"},
      {"op onderwerp, notities laten liggen",
       R"({"Garden":["a.txt"],"Home":["b.txt"],"Notities":{"actie":"laten liggen","bestanden":["c.txt","d.txt"]}})"},
      {"by type of paper, jokes stay",
       R"({"papers":[{"type":"Garden","files":["a.txt"]},{"type":"Home","files":["b.txt"]}],"stay":["c.txt","d.txt"]})"},
      {"Ein Ordner pro Kind, Witze bleiben liegen",
       R"({"kinder":[{"kind":"Garden","dateien":["a.txt"]},{"kind":"Home","dateien":["b.txt"]}],"bleibt liegen":["c.txt","d.txt"]})"},
      {"by topic. Jokes stay where they are.",
       R"([{"client":"Garden","files":["a.txt"]},{"client":"Home","files":["b.txt"]},{"client":null,"files":["c.txt","d.txt"]}])"},
      {"by topic. Jokes stay where they are.",
       R"([{"thema":"Garden","dateien":["a.txt"]},{"thema":"Home","dateien":["b.txt"]},{"thema":"","dateien":["c.txt","d.txt"]}])"},
  };
  for (const auto& [wish, reply] : rows) {
    FileRefIndex index(files);
    PlanReply plan;
    try {
      plan = read_plan_reply(reply, index, {.wish = wish});
    } catch (const UnusableReply& e) {
      ADD_FAILURE() << e.what();
    }
    std::map<std::string, std::string> found;
    for (const SortingPlan& row : plan.rows) found[row.file] = row.target_folder;
    for (const LeftInPlaceItem& item : plan.left_in_place) found[item.file] = "";
    EXPECT_EQ(found, (std::map<std::string, std::string>{
                         {"a.txt", "Garden"}, {"b.txt", "Home"}, {"c.txt", ""}, {"d.txt", ""}}))
        << reply;
  }
}

TEST(PlanReplyTest, ARowThatNamesTwoPlacesMovesNothing) {
  const Files files{input_file("soup.txt"), input_file("Work/song.mp3")};
  const struct {
    const char *row, *folder;
  } rows[] = {
      {R"("targetFolder":"Home","correctedFolder":"Recipes")", ""},
      {R"("targetFolder":"Home → Taxes")", ""},
      {R"("targetFolder":"Home","reason":"wait, no: this belongs in Recipes")", ""},
      {R"("targetFolder":"Home/Garden","reason":"Correction: not for Work, but for the garden")",
       "Home/Garden"},
      {R"("targetFolder":"Home","reason":"Updated for Work")", "Home"},
      {R"("targetFolder":"Home → Garden")", "Home/Garden"},
      {R"("targetFolder":".\\Taxes")", "Taxes"},
      {R"("targetFolder":"Home","parent_folder":"Work")", "Home"},
      {R"("targetFolder":"Home","vanha folder":"Work")", "Home"},
      {R"("targetFolder":"Home/Garden","folder":"Garden")", "Home/Garden"},
  };
  for (const auto& [row, folder] : rows) {
    FileRefIndex index(files);
    const PlanReply plan = read_plan_reply(
        fmt::format(R"({{"newFolders":["Taxes"],"sortingPlan":[{{"file":"Work/song.mp3",{}}}]}})", row),
        index, {.folders = {"Home", "Recipes", "Work"}});
    EXPECT_EQ(plan.rows.empty() ? "" : plan.rows[0].target_folder, folder) << row;
    EXPECT_EQ(plan.unclear.size(), plan.rows.empty()) << row;
  }
}

TEST(PlanReplyTest, ALaterWordAboutAFileMakesItsPlaceDoubtful) {
  const Files files{input_file("a.txt"), input_file("b.txt"), input_file("c.txt")};
  for (const auto& [later, folder] : {
           std::pair(R"("second look":[{"song":"a.txt","not":"Setlist","but":"Old songs"}])", ""),
           {R"("changes":[{"file":"a.txt","from":"Setlist","to":"Old songs"}])", ""},
           {R"("except":{"a.txt":"Old songs"})", ""},
           {R"("notes":[{"file":"a.txt","note":"Old songs are fine, too"}])", "Setlist"},
           {R"("summary":{"Setlist":["a.txt","b.txt"]})", "Setlist"},
       }) {
    const auto found =
        folders_in(fmt::format(R"({{"Setlist":["a.txt","b.txt"],"Old songs":["c.txt"],{}}})", later), files);
    EXPECT_EQ(found.contains("/in/a.txt") ? found.at("/in/a.txt") : "", folder) << later;
    EXPECT_EQ(found.at("/in/b.txt"), "Setlist") << later;
  }
}

TEST(PlanReplyTest, AFolderMayBeCalledLikeAnotherFile) {
  Files files;
  std::vector<std::string> rows;
  std::map<std::string, std::string> meant;
  for (int n = 0; n < 25; ++n) {
    const std::string name = fmt::format("{}.txt", n), folder = name.substr(0, 1);
    files.push_back(input_file(name));
    rows.push_back(
        fmt::format(R"({{"file":"{}","targetFolder":"{}","reason":"It begins so."}})", name, folder));
    meant["/in/" + name] = folder;
  }
  const std::string reply = fmt::format(R"({{"newFolders":[],"sortingPlan":[{}]}})", fmt::join(rows, ","));
  EXPECT_EQ(folders_in(reply, files), meant);
}

TEST(PlanReplyTest, ANewFolderThatTheReplyListsIsOneWhateverItMeans) {
  const Files files{input_file("pendiente.txt"), input_file("ideas.docx")};
  for (const char* name :
       {"Pendiente", "Keep", "Delete", "To decide", "Offen", "Später", "Unknown", "Archiver ou non", "待定",
        "보류", "Unsorted", "Leave", "Check", "Rest", "Revisar"}) {
    for (const char* wish :
         {"", "lo pendiente aparte y el resto como está", "Keep and delete apart, leave the rest"}) {
      const std::string reply = fmt::format(
          R"({{"newFolders":["{0}"],"sortingPlan":[{{"file":"pendiente.txt","targetFolder":"{0}"}}],"leftInPlace":[{{"file":"ideas.docx","reason":"as wished"}}]}})",
          name);
      EXPECT_EQ(folders_in(reply, files, {.wish = wish}),
                (std::map<std::string, std::string>{{"/in/pendiente.txt", name}}))
          << name << wish;
    }
  }
}

TEST(PlanReplyTest, AFolderMayBeASingleLetter) {
  Files files;
  std::map<std::string, std::string> meant;
  std::vector<std::string> rows, lists;
  for (char letter = 'A'; letter <= 'Z'; ++letter) {
    const std::string folder(1, letter), name = to_lower(folder) + "nn.txt";
    files.push_back(input_file(name));
    meant["/in/" + name] = folder;
    rows.push_back(fmt::format(R"({{"file":"{}","targetFolder":"{}"}})", name, folder));
    lists.push_back(fmt::format(R"("{}":["{}"])", folder, name));
    for (const char* wish : {"", "By first letter", "By letter. Leave a file where it is, or I do it"}) {
      const Files alone{files.back()};
      const std::string reply = fmt::format(R"({{"sortingPlan":[{}]}})", rows.back());
      EXPECT_EQ(folders_in(reply, alone, {.wish = wish}).begin()->second, folder) << wish;
    }
  }
  EXPECT_EQ(folders_in(fmt::format(R"({{"sortingPlan":[{}]}})", fmt::join(rows, ",")), files), meant);
  EXPECT_EQ(folders_in(fmt::format("{{{}}}", fmt::join(lists, ",")), files), meant);
}

TEST(PlanReplyTest, AFolderMayBeginWithADay) {
  const Files files{input_file("a.jpg"), input_file("b.jpg")};
  const std::map<std::string, std::string> meant{{"/in/a.jpg", "2025-05-17 Wedding"},
                                                 {"/in/b.jpg", "2025-06-02"}};
  EXPECT_EQ(folders_in(R"({"newFolders":["2025-05-17 Wedding","2025-06-02"],"sortingPlan":[
      {"file":"a.jpg","targetFolder":"2025-05-17 Wedding"},{"file":"b.jpg","targetFolder":"2025-06-02"}]})",
                       files),
            meant);
  EXPECT_EQ(folders_in(R"({"2025-05-17 Wedding":["a.jpg"],"2025-06-02":["b.jpg"]})", files), meant);
  // A day beside the folder is none.
  EXPECT_EQ(
      folders_in(
          R"([{"file":"a.jpg","taken":"2025-05-17","folder":"Wedding"},{"file":"b.jpg","taken":"2025-06-02","folder":"Trips"}])",
          files),
      (std::map<std::string, std::string>{{"/in/a.jpg", "Wedding"}, {"/in/b.jpg", "Trips"}}));
}

TEST(PlanReplyTest, ARowMeansTheNewFolderThatTheReplyLists) {
  const Files files{input_file("a.txt"), input_file("b.txt")};
  const struct {
    const char *listed, *a, *b, *is;
  } rows[] = {
      {R"("Protokolle/2021","Protokolle/2022")", "Protokolle/2021", "Protokoll/2022", "Protokolle/2022"},
      {R"("Verträge","Fotos")", "Fotos", "Vertrag", "Verträge"},
      {R"("Verträge","Fotos")", "Fotos", "verträge", "Verträge"},
      {R"("Rezepte/Böhmisch")", "Rezepte/Böhmisch", "Böhmisch", "Rezepte/Böhmisch"},
      {R"("Simone")", "Simone", "Simon", "Simon"},  // Two children?
      {R"("Bills/2022")", "Bills/2022", "2022", "2022"},
      {R"("Home/Bills","Work/Bills")", "Home/Bills", "Bills", "Bills"},
      {R"("Home/Work")", "Home/Work", "Work/Letters", "Work/Letters"},  // That "Work" is there.
      {"\"Photos (old)\"", "Photos (old)", "Photos", "Photos"},
      {"", "Letters", "Letter", "Letter"},
  };
  for (const auto& [listed, a, b, is] : rows) {
    const std::string reply = fmt::format(
        R"({{"newFolders":[{}],"sortingPlan":[{{"file":"a.txt","targetFolder":"{}"}},{{"file":"b.txt","targetFolder":"{}"}}]}})",
        listed, a, b);
    const auto found = folders_in(reply, files, {.folders = {"Work"}, .wish = ""});
    EXPECT_EQ(found.at("/in/a.txt"), a) << reply;
    EXPECT_EQ(found.at("/in/b.txt"), is) << reply;
  }
}

TEST(PlanReplyTest, AFolderCalledByItsLastNameIsTheOneThatIsThere) {
  const Files files{input_file("a.txt"), input_file("b.txt"), input_file("c.txt")};
  const struct {
    const char *wish, *a, *b, *c, *says;
  } rows[] = {
      {"Into the folders of Home and Kids", "Bills", "Mia/School", "Home/Roof",
       "Home/Bills, Kids/Mia/School, Home/Roof"},
      {"Sort this", "Bills", "Mia", "Home", "Bills, Mia, Home"},
      {"Bills to Home, the rest to the kids", "Bills", "Mia", "Home", "Home/Bills, Kids/Mia, Home"},
      {"Bills into Bills", "Bills", "Home", "Home", "Bills, Home, Home"},
      {"", "2024", "Old", "Home", "2024, Old, Home"},  // Which one?
  };
  for (const auto& [wish, a, b, c, says] : rows) {
    const std::string reply = fmt::format(
        R"([{{"file":"a.txt","folder":"{}"}},{{"file":"b.txt","folder":"{}"}},{{"file":"c.txt","folder":"{}"}}])",
        a, b, c);
    auto found =
        folders_in(reply, files, {{"Home/Bills", "Home/Old", "Kids/Mia", "Kids/Old", "Kids/2024"}, wish});
    EXPECT_EQ(fmt::format("{}, {}, {}", found["/in/a.txt"], found["/in/b.txt"], found["/in/c.txt"]), says)
        << reply;
  }
}

TEST(PlanReplyTest, WhoListsTheNewFoldersMeansOneThatIsThereWithAnyOther) {
  const Files files{input_file("a.txt"), input_file("b.txt")};
  const struct {
    const char *listed, *a, *b, *says;
  } rows[] = {
      {R"("Wedding")", "Nóminas", "Wedding", "Trabajo/Nóminas, Wedding"},
      {R"("Wedding")", "Nominas/2024", "Wedding", "Trabajo/Nóminas/2024, Wedding"},
      {"", "Nóminas", "Casa", "Trabajo/Nóminas, Casa"},
      {R"("Nóminas")", "Nóminas", "Casa", "Nóminas, Casa"},
      {"", "Nóminas", "Letters", "Nóminas, Letters"},  // It has forgotten to list its own.
      {R"("Wedding")", "Nóminas", "in/Wedding", "Trabajo/Nóminas, Wedding"},  // Out of the folder "in".
      {R"("Wedding")", "in/Nóminas", "Wedding/", "Trabajo/Nóminas, Wedding"},
      {R"("Wedding of Ann")", "Nóminas", "Wedding", "Trabajo/Nóminas, Wedding of Ann"},
      {R"("Wedding of Ann","Wedding of Ben")", "Casa", "Wedding", "Casa, Wedding"},
  };
  for (const auto& [listed, a, b, says] : rows) {
    const std::string reply = fmt::format(
        R"({{"newFolders":[{}],"sortingPlan":[{{"file":"a.txt","targetFolder":"{}"}},{{"file":"b.txt","targetFolder":"{}"}}]}})",
        listed, a, b);
    auto found = folders_in(reply, files, {.folders = {"Casa/Seguro", "Trabajo/Nóminas"}});
    EXPECT_EQ(fmt::format("{}, {}", found["/in/a.txt"], found["/in/b.txt"]), says) << reply;
  }
}

// Words that often stand over a plan.
TEST(PlanReplyTest, AFolderMayBeCalledLikeAPartOfTheReply) {
  const Files files{input_file("a.csv"), input_file("b.csv"), input_file("c.jpg")};
  for (const std::string folder : {"Data", "Files", "Results", "Plan"}) {
    const std::string reply = fmt::format(
        R"({{"sortingPlan":[{{"file":"a.csv","targetFolder":"{0}"}},{{"file":"b.csv","targetFolder":"{0}"}},
            {{"file":"c.jpg","targetFolder":"Photos"}}]}})",
        folder);
    const std::map<std::string, std::string> meant{
        {"/in/a.csv", folder}, {"/in/b.csv", folder}, {"/in/c.jpg", "Photos"}};
    EXPECT_EQ(folders_in(reply, files), meant);
  }
}

// SEED=7 RUNS=1 repeats one.
int number(const char* name, int otherwise) {
  return getenv(name) ? atoi(getenv(name)) : otherwise;
}

void expect_mixtures_read(const std::vector<MeantRow>& plan, const std::string& wish = "") {
  Files files;
  for (const MeantRow& row : plan) files.push_back(input_file(row.file));
  for (const MixedReply& reply :
       mixed_replies(number("SEED", 1), number("RUNS", 200), plan, wish.empty() ? "" : "known")) {
    SCOPED_TRACE(fmt::format("SEED={}: {}\n{}", reply.seed, fmt::join(reply.ways, ", "), reply.text));
    std::map<std::string, SortingPlan> rows;
    try {
      FileRefIndex index(files);
      KnownBefore known{{}, wish};
      if (std::ranges::find(reply.ways, "folders by how sure they are") != reply.ways.end())
        for (const MeantRow& row : plan) known.folders.push_back(row.folder);
      for (const SortingPlan& row : read_plan_reply(reply.text, index, known).rows)
        rows[*row.source_path] = row;
    } catch (const UnusableReply& error) {
      ADD_FAILURE() << error.what();
    }
    for (const auto& [file, folder] : plan) {
      const SortingPlan& row = rows["/in/" + file];
      const std::string name = file.substr(file.rfind('/') + 1);
      const auto new_name = reply.names.find(file);
      EXPECT_EQ(trim(without_outer_slashes(trim(row.target_folder))), folder) << file;
      EXPECT_EQ(planned_name(row.rename, name), new_name == reply.names.end() ? name : new_name->second);
    }
  }
}

TEST(PlanReplyTest, MixturesOfWaysAreReadAsTheyWereMeant) {
  const std::vector<MeantRow> plans[] = {{{"Rent 2024.pdf", "Home/Rent"},
                                          {"IMG_4471.jpg", "Photos/2019"},
                                          {"2. notes.txt", "Notes"},
                                          {"README", "Notes"},
                                          {"Ann\u2019s plan.docx", "Work"},
                                          {"setup.exe", ""},
                                          {"Old/plan.txt", "Work/Plans"}},
                                         {{"Invoice_1.pdf", "Finance"},
                                          {"Invoice_2.pdf", "Finance"},
                                          {"Invoices.xlsx", "Finance"},
                                          {"cat.png", "Pictures"},
                                          {"合同.docx", "工作"},
                                          {"report.pdf", ""},
                                          {"report final.pdf", "Work"},
                                          {"soup.txt", "Food"},
                                          {"Recipe - pie.txt", "Food"}},
                                         {{"letter.odt", "Letters"},
                                          {"music.mp3", "Music"},
                                          {"music video.mp4", "Videos"},
                                          {"Videos.txt", "Notes"},
                                          {"work.txt", "Work"},
                                          {"Work/tasks.md", "Work/Tasks"}}};
  for (const std::vector<MeantRow>& plan : plans) {
    expect_mixtures_read(plan);
    std::string wish = "Sort my files into ";
    for (const MeantRow& row : plan) wish += row.folder + ", ";
    expect_mixtures_read(plan, wish);
  }
}

// Its folders lie there, and the words around them are of any language: see strange_words.json.
TEST(PlanReplyTest, StrangeWordsAroundKnownFoldersMakeNone) {
  const std::vector<MeantRow> plans[] = {{{"Rent 2024.pdf", "Home/Rent"},
                                          {"IMG_4471.jpg", "Photos/2019"},
                                          {"README", "Notes"},
                                          {"Ann\u2019s plan.docx", "Work"},
                                          {"setup.exe", ""},
                                          {"Old/plan.txt", "Work/Plans"}},
                                         {{"auftrag 151.txt", "Werkstatt"},
                                          {"elternabend.txt", "Schule"},
                                          {"scan0007.pdf", "Rechnungen"},
                                          {"q17", ""},
                                          {"zeugnis.pdf", "Schule"}}};
  size_t files = 0, arrived = 0, elsewhere = 0;
  std::string wrong;
  for (const std::vector<MeantRow>& plan : plans) {
    Files asked;
    KnownBefore known;
    for (const MeantRow& row : plan) {
      asked.push_back(input_file(row.file));
      if (!row.folder.empty()) known.folders.push_back(row.folder);
    }
    for (const MixedReply& reply : mixed_replies(number("SEED", 1), number("RUNS", 400), plan, "home")) {
      std::map<std::string, std::string> found;
      try {
        found = folders_in(reply.text, asked, known);
      } catch (const UnusableReply&) {  // The model is asked again.
      }
      for (const auto& [file, folder] : plan) {
        const std::string is(trim(without_outer_slashes(trim(found["/in/" + file]))));
        ++files;
        arrived += is == folder;
        elsewhere += is != folder && !is.empty();
        if (is != folder) wrong += fmt::format("SEED={}: {} to \"{}\"\n", reply.seed, file, is);
      }
    }
  }
  EXPECT_GE(arrived, files * 97 / 100) << wrong;
  EXPECT_LE(elsewhere, files / 200) << wrong;
}

// A watched folder asks about a file or two, and they may well all go into one folder. There a few forms are
// too vague: then the model is asked again.
TEST(PlanReplyTest, MixturesAboutFewFilesMoveNoneElsewhere) {
  const std::vector<MeantRow> plans[] = {
      {{"Invoice 2024-05.pdf", "Bills"}},
      {{"Invoice 2024-05.pdf", "Bills"}, {"invoice 7.pdf", "Bills"}},
      {{"Invoice 2024-05.pdf", "Bills"}, {"invoice 7.pdf", "Bills"}, {"song.mp3", ""}, {"cat.jpg", ""}}};
  size_t replies = 0, vague = 0;
  for (const std::vector<MeantRow>& plan : plans) {
    Files files;
    for (const MeantRow& row : plan) files.push_back(input_file(row.file));
    for (const MixedReply& reply : mixed_replies(number("SEED", 1), number("RUNS", 200), plan, "known")) {
      SCOPED_TRACE(fmt::format("SEED={}: {}\n{}", reply.seed, fmt::join(reply.ways, ", "), reply.text));
      std::map<std::string, std::string> folders;
      try {
        folders = folders_in(reply.text, files, {{"Bills"}, ""});
      } catch (const UnusableReply&) {
      }
      std::erase_if(folders, [](const auto& row) { return row.second.empty(); });
      ++replies;
      vague += folders.empty();
      for (const auto& [path, folder] : folders) {
        EXPECT_THAT(path, testing::HasSubstr("nvoice"));
        EXPECT_EQ(trim(without_outer_slashes(trim(folder))), "Bills") << path;
      }
    }
  }
  EXPECT_LT(vague, replies / 20);
}

TEST(PlanReplyTest, AReplyThatSaysNoFolderMovesNothing) {
  const std::vector<MeantRow> plan{{"rent.pdf", ""}, {"README", ""}, {"Old/plan.txt", ""}, {"Notes.txt", ""}};
  Files files;
  for (const MeantRow& row : plan) files.push_back(input_file(row.file));
  for (const MixedReply& reply : mixed_replies(number("SEED", 1), number("RUNS", 200), plan, "nothing")) {
    SCOPED_TRACE(fmt::format("SEED={}: {}\n{}", reply.seed, fmt::join(reply.ways, ", "), reply.text));
    try {
      for (const auto& [file, folder] : folders_in(reply.text, files)) EXPECT_EQ(folder, "") << file;
    } catch (const UnusableReply&) {  // The model is asked again.
    }
  }
}

TEST(PlanReplyTest, EachFormSaysWhatItMeans) {
  const Files files{input_file("notes.txt"), input_file("rent.pdf"),         input_file("song.mp3"),
                    input_file("README"),    input_file("Work/report.docx"), input_file("{draft}.txt")};
  const struct {
    const char* reply;
    const char* says;  // A folder for each file, "stays", or "?" when it has to be asked about once more.
  } rows[] = {
      {R"-({"notes.txt":"Notes","rent.pdf":"Home","song.mp3":"Music"})-",
       "notes.txt: Notes; rent.pdf: Home; song.mp3: Music"},
      {R"-({"rent.pdf":"Home","old.zip":"Old things","song.mp3":"Music"})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-([["notes.txt","Notes","it fits"],["rent.pdf","Home","it fits"]])-",
       "notes.txt: Notes; rent.pdf: Home"},
      {R"-([{"file":"notes.txt","tags":["Text","2024"],"folder":["Notes"]},{"file":"rent.pdf","tags":["Doc"],"folder":["Home"]}])-",
       "notes.txt: Notes; rent.pdf: Home"},
      {R"-([{"file":"rent.pdf","folder":"Home","alternative":"Work"},{"file":"song.mp3","folder":"Music","alternative":"Old"}])-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-([{"file":"Work/report.docx","alter_ordner":"Work","neuer_ordner":"Clients"}])-",
       "Work/report.docx: Clients"},
      {R"-({"Work/report.docx":{"currently":"Work","suggestion":"Clients"}})-", "Work/report.docx: Clients"},
      {R"-({"files":[{"name":"rent.pdf","topic":"about Home"},{"name":"song.mp3","topic":"about Music"}],"moves":{"rent.pdf":"Home","song.mp3":"Music"}})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-({"folders":[{"folder":"Home","purpose":"Work","files":["rent.pdf"]},{"folder":"Music","purpose":"Work","files":["song.mp3"]}]})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-({"groups":[{"title":"Home","description":"The flat","files":"rent.pdf, README"},{"title":"Music","files":["song.mp3"]}]})-",
       "rent.pdf: Home; README: Home; song.mp3: Music"},
      {R"-({"sortingPlan":{"Home":{"rent.pdf":"it is a bill"},"Music":{"song.mp3":"a song"}},"warnings":{"rent.pdf":"private"}})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-({"draft":{"rent.pdf":"A","song.mp3":"A","README":"B"},"final":{"rent.pdf":"Home","song.mp3":"Music"},"stay":["README"]})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-({"sortingPlan":[{"file":"rent.pdf","targetFolder":"Home"},{"file":"song.mp3","targetFolder":"Music"}],"secondChoice":[{"file":"rent.pdf","targetFolder":"A"},{"file":"song.mp3","targetFolder":"B"}]})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-({"sortingPlan":[{"file":"rent.pdf","targetFolder":"Home"},{"file":"song.mp3","targetFolder":"Music"}],"corrections":[{"file":"rent.pdf","targetFolder":"Bills"}]})-",
       "rent.pdf: Bills; song.mp3: Music"},
      {R"-({"rent.pdf":"Home/Rent contract.pdf","song.mp3":"Music/song.mp3","README":"README"})-",
       "rent.pdf: Home as Rent contract.pdf; song.mp3: Music; README: "},
      {R"-({"move":{"rent.pdf":"Home"},"rename":{"notes.txt":"Ideas.txt"},"keep":["README"]})-",
       "rent.pdf: Home; notes.txt:  as Ideas.txt; README stays"},
      {R"-([{"path":"rent.pdf","suggestion":{"folder":"Home","better_name":"Rent contract"}},{"path":"song.mp3","suggestion":{"folder":"Music","better_name":"Song"}}])-",
       "rent.pdf: Home as Rent contract; song.mp3: Music as Song"},
      {R"-({"rent.pdf":"Home/rent.pdf","song.mp3":"Music/song.mp3","notes.txt":"Work/notes.txt","README":"Work/Plans"})-",
       "rent.pdf: Home; song.mp3: Music; notes.txt: Work; README: Work/Plans"},
      {R"-({"name":"root","type":"folder","children":[{"name":"Home","children":[{"name":"rent.pdf"}]},{"name":"Music","children":[{"name":"song.mp3"}]},{"name":"README"}]})-",
       "README: ; rent.pdf: Home; song.mp3: Music"},
      {R"-({"classement":{"Home":["rent.pdf"],"Music":["song.mp3"]},"zostaje":["README"]})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-({"folders":{"Clients":{"Kent":["rent.pdf"],"Lee":["song.mp3"]},"Internal":["notes.txt"]},"unsorted":["README"]})-",
       "rent.pdf: Clients/Kent; song.mp3: Clients/Lee; notes.txt: Internal; README stays"},
      {R"-([{"file":"Work/report.docx","targetFolder":"."},{"file":"{draft}.txt","targetFolder":"."}])-",
       "Work/report.docx: .; {draft}.txt: ."},
      {R"-([{"file":"rent.pdf","targetFolder":"Home"},{"file":"song.mp3","targetFolder":"(root)"},{"file":"README","targetFolder":"n/a"}])-",
       "rent.pdf: Home; song.mp3: ; README: "},
      {R"-({"newFolders":["Home"],"sortingPlan":[{"file":"rent.pdf","targetFolder":"Home"},{"file":"README","targetFolder":"Ska stanna kvar"}]})-",
       "rent.pdf: Home; README: "},
      {R"-([{"file":"rent.pdf","folder":"Home"},{"file":"song.mp3","folder":"Music"},{"file":"README","folder":"Blijft"}])-",
       "rent.pdf: Home; song.mp3: Music; README: "},
      {R"-({"#1":{"name":"rent.pdf","move_to":"Home"},"#2":{"name":"song.mp3","move_to":"Music"},"#3":{"name":"README","move_to":false}})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-({"step1":{"Home":["rent.pdf"]},"step2":{"Music":["song.mp3","README"]}})-",
       "song.mp3: Music; README: Music; rent.pdf: Home"},
      {R"-([{"file":"rent.pdf","owner":"Ann","folder":"Papers"},{"file":"song.mp3","owner":"Lee","folder":"Papers"},{"file":"x","folder":"Papers"}])-",
       "rent.pdf: Papers; song.mp3: Papers"},
      {R"-([{"file":"rent.pdf","folder":"in"},{"file":"song.mp3","folder":"in"}])-",
       "rent.pdf: in; song.mp3: in"},
      {R"-([{"file":"rent.pdf","location":"in","proposed":"Home"},{"file":"song.mp3","location":"in","proposed":"Music"}])-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-([{"file":"rent.pdf","priority":"High","goal":"Home"},{"file":"song.mp3","priority":"Low","goal":"Music"}])-",
       "no plan"},
      {R"-({"piano":[{"file":"rent.pdf","luogo":"Casa"},{"file":"song.mp3","luogo":"Casa"}],"lasciati":["README"]})-",
       "README stays; rent.pdf?; song.mp3?"},
      {R"-({"moved":{"Work":["rent.pdf"]},"not_relevant":["song.mp3"]})-", "rent.pdf: Work; song.mp3 stays"},
      {R"-({"output":"{\"note\":\"ok\"}","plan":[{"file":"rent.pdf","targetFolder":"Home"}]})-",
       "rent.pdf: Home"},
      {R"-([{"file":"rent.pdf","targetFolder":2020},{"file":"song.mp3","targetFolder":"2021"}])-",
       "rent.pdf: 2020; song.mp3: 2021"},
      {R"-({"Home":[{"Datei":"rent.pdf"}],"Music":[{"Datei":"song.mp3"}]})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-({"rent.pdf":2020,"song.mp3":2021})-", "rent.pdf: 2020; song.mp3: 2021"},
      {R"-({"files":[{"name":"rent.pdf","size":1900},{"name":"song.mp3","size":2000},{"name":"notes.txt","size":12},{"name":"README","size":7},{"name":"Work/report.docx","size":5}]})-",
       "no plan"},
      {R"-([{"file":"rent.pdf","category":"Papers","subcategory":"Home"},{"file":"song.mp3","subcategory":"Songs","category":"Papers"}])-",
       "rent.pdf: Papers/Home; song.mp3: Papers/Songs"},
      {R"-({"整理方案":[{"一级目录":"账单","二级目录":"电费","文件":["rent.pdf"]},{"一级目录":"合同","二级目录":"无","文件":["song.mp3","README"]}]})-",
       "song.mp3: 合同; README: 合同; rent.pdf: 账单/电费"},
      {R"-({"Work/Bills":["rent"],"Trips":{"Rome":["song"]},"bleibt liegen":"README","Rest":"wie geplant"})-",
       "rent.pdf: Work/Bills; song.mp3: Trips/Rome; README stays"},
      {R"-([{"file":"rent.pdf","dossier":"Work","sous_dossier":"Home"},{"file":"song.mp3","dossier":"Work","sous_dossier":"Work/Songs"},{"file":"README","dossier":"Old","sous_dossier":"aucun"}])-",
       "rent.pdf: Work/Home; song.mp3: Work/Songs; README: Old"},
      {R"-([{"file":"rent.pdf","targetFolder":"Work","subfolder":"Home"},{"file":"song.mp3","targetFolder":"Work","sub":"Songs"},{"file":"README","targetFolder":"Old"}])-",
       "rent.pdf: Work/Home; song.mp3: Work/Songs; README: Old"},
      {R"-({"result":{"Photos":{"2023":["rent.pdf"],"2024":["song.mp3"]}}})-",
       "rent.pdf: Photos/2023; song.mp3: Photos/2024"},
      {R"-({"structure":{"name":"Sorted","folders":[{"name":"Home","files":["rent.pdf"]},{"name":"Music","files":["song.mp3"]}]}})-",
       "rent.pdf: Home; song.mp3: Music"},
      {R"-({"plan":{"Home":["rent.pdf"],"Music":["song.mp3"]},"Ska stanna kvar":["README"]})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-({"Vorschlag":{"Home":{"Dateien":["rent.pdf"]},"Music":{"Dateien":["song.mp3"]}},"Bleibt":["README"]})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-({"整理案":{"Home":{"ファイル":["rent.pdf"]},"Music":{"ファイル":["song.mp3"]}},"そのまま":{"ファイル":["README"]}})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-({"Clients":{"Kent":["rent.pdf"],"Lee":["song.mp3"]},"Internal":["notes.txt"]})-",
       "rent.pdf: Clients/Kent; song.mp3: Clients/Lee; notes.txt: Internal"},
      {R"-({"clients":{"kent":["rent.pdf"],"lee":["song.mp3"]},"internal":["notes.txt"]})-",
       "rent.pdf: clients/kent; song.mp3: clients/lee; notes.txt: internal"},
      {R"-({"certain":{"Work":["rent.pdf"]},"unsure":{"Old/Songs":["song.mp3"]}})-",
       "rent.pdf: Work; song.mp3: Old/Songs"},
      {R"-({"2023":{"Work":["rent.pdf"]},"2024":{"Work":["song.mp3"]}})-",
       "rent.pdf: 2023/Work; song.mp3: 2024/Work"},
      {R"-({"Home":{"Bills":["rent.pdf"],"Dateien":["notes.txt"]},"Music":{"Old songs":["song.mp3"],"direkt in Music":["README"]}})-",
       "rent.pdf: Home/Bills; notes.txt: Home; song.mp3: Music/Old songs; README: Music"},
      {R"-({"plan":{"Home":["rent.pdf","song.mp3"],"Notes":["notes.txt"]},"correcciones":{"song.mp3":"Music"}})-",
       "rent.pdf: Home; song.mp3: Music; notes.txt: Notes"},
      {R"-({"Home (neu)":["rent.pdf"],"Songs (neu)":["song.mp3"],"Songs (alt)":["README"]})-",
       "rent.pdf: Home; song.mp3: Songs; README: Songs (alt)"},
      {R"-(["rent.pdf, notes.txt -> Home","song.mp3 -> Music","README -> Music (or Home, perhaps)"])-",
       "rent.pdf: Home; notes.txt: Home; song.mp3: Music; README: Music"},
      {R"-([{"document":"rent.pdf","decision":"Work"},{"document":"song.mp3","decision":"leave it where it is"}])-",
       "rent.pdf: Work; song.mp3 stays"},
      {R"-([{"file":"rent.pdf","folder":"Home"},{"file":"song.mp3","folder":"Music"},{"file":"rent.pdf","folder":"Flat","reason":"Korrektur: nicht das Haus"},{"file":"song.mp3","folder":"Old songs"}])-",
       "rent.pdf: Flat; song.mp3: Music"},
      {R"-({"first_idea":{"A":["rent.pdf"],"B":["song.mp3"]},"final_plan":{"Home":["rent.pdf"],"Music":["song.mp3"]},"leave_alone":["README"]})-",
       "rent.pdf: Home; song.mp3: Music; README stays"},
      {R"-([{"file":"rent.pdf","targetFolder":"Work (already exists)"},{"file":"song.mp3","targetFolder":"the Old folder"},{"file":"README","targetFolder":"Old (ones)"},{"file":"notes.txt","targetFolder":"Work → 2025"}])-",
       "rent.pdf: Work; README: Old (ones); notes.txt: Work/2025; song.mp3?"},
      {R"-({"Home (1)":["rent.pdf"],"Music (2)":["song.mp3","README"],"total":3})-",
       "song.mp3: Music; README: Music; rent.pdf: Home"},
      {R"-([{"name":"**Work**","subfolders":[{"name":"Bills","files":["rent.pdf"]}]},{"name":"**Music** (new folder)","files":["song.mp3"]}])-",
       "rent.pdf: Work/Bills; song.mp3: Music"},
      {R"-({"Thème 1 : Maison":["rent.pdf"],"Thème 2 : Chorale":["song.mp3"],"Lee: Letters":["README"]})-",
       "rent.pdf: Maison; song.mp3: Chorale; README: Lee: Letters"},
      {R"-({"主题1：家":["rent.pdf"],"主题2：合唱":["song.mp3"]})-", "rent.pdf: 家; song.mp3: 合唱"},
      {R"-({"Work":{"Bills":["rent.pdf"]},"Old":{"Einträge":["song.mp3"]}})-",
       "rent.pdf: Work/Bills; song.mp3: Old"},
      {R"-({"Home":["rent.pdf","notes.txt"],"Music":"song.mp3"})-",
       "rent.pdf: Home; notes.txt: Home; song.mp3: Music"},
      {R"-({"lebensbereiche":{"Haus":{"warum":"die Wohnung","dateien":["rent.pdf","notes.txt"]},"Musik":{"warum":"Chor","dateien":"song.mp3"}},"liegt gut, wo es ist":{"warum":"eine Notiz","dateien":["README"]}})-",
       "rent.pdf: Haus; notes.txt: Haus; song.mp3: Musik; README stays"},
  };
  for (const auto& [reply, says] : rows) {
    FileRefIndex index(files);
    PlanReply plan;
    std::vector<std::string> said;
    try {
      plan = read_plan_reply(reply, index, {{"Old", "Work"}, ""});
    } catch (const UnusableReply&) {
      said.push_back("no plan");
    }
    for (const SortingPlan& row : plan.rows)
      said.push_back(row.file + ": " + row.target_folder + (row.rename ? " as " + *row.rename : ""));
    for (const LeftInPlaceItem& item : plan.left_in_place) said.push_back(item.file + " stays");
    for (const auto& [path, why] : plan.unclear) said.push_back(path.substr(4) + "?");
    EXPECT_EQ(fmt::format("{}", fmt::join(said, "; ")), says) << reply;
  }
}

// The planners ask the model to write these as it was asked to. If it can't, nothing moves.
TEST(PlanReplyTest, SentencesInPlaceOfNamesMoveNothing) {
  const Files files{input_file("notes.txt"), input_file("rent.pdf"), input_file("song.mp3")};
  for (
      const char* reply :
      {R"-({"Home":["rent.pdf (the flat)","notes.txt: how to"],"Music":["song.mp3 - for Ann"]})-",
       R"-({"Home":["rent.pdf and notes.txt"],"Music":["the song"]})-",
       R"-({"plan":["Home: rent.pdf, notes.txt","Music: song.mp3"]})-",
       R"-({"pasos":["Mover \"rent.pdf\" a Casa","Mover \"song.mp3\" a Coro"]})-",
       R"-([{"document":"rent.pdf","decision":"goes into Home"},{"document":"song.mp3","decision":"stays put"}])-",
       R"-([{"file":"notes.txt","folder":"misma carpeta que rent.pdf"},{"file":"rent.pdf","folder":"Home? No, rather: Flat"}])-"}) {
    try {
      for (const auto& [file, folder] : folders_in(reply, files)) EXPECT_EQ(folder, "") << reply;
    } catch (const UnusableReply&) {  // The model is asked again.
    }
  }
}

// None of these phrases stands in the program: their parts do.
TEST(PlanReplyTest, WhatStaysIsKnownByTheWordsThatSaySo) {
  const Files files{input_file("rent.pdf"), input_file("song.mp3")};
  const char* phrases[] = {"(laisser ici)",
                           "留在原处",
                           "不移动",
                           "原位",
                           "TBD",
                           "Delete?",
                           "待确认",
                           "Ask the user",
                           "à déterminer",
                           "So liegen lassen",
                           "N/A (unclear)",
                           "그대로 두기",
                           "현재 위치 유지",
                           "non spostare",
                           "dejar donde está",
                           "Nicht verschieben!",
                           "in root",
                           "Bleibt im Ordner",
                           "稍后再处理",
                           "Perhaps later",
                           "Don’t move",
                           "ne bouge pas"};
  const auto row = [](const char* folder) {
    return fmt::format(R"([{{"file":"rent.pdf","folder":"Work"}},{{"file":"song.mp3","folder":"{}"}}])",
                       folder);
  };
  for (const char* phrase : phrases) {
    EXPECT_EQ(folders_in(row(phrase), files, {{"Work"}})["/in/song.mp3"], "") << phrase;
    const std::string list = fmt::format(R"({{"Work":["rent.pdf"],"{}":["song.mp3"]}})", phrase);
    EXPECT_FALSE(folders_in(list, files, {{"Work"}}).contains("/in/song.mp3")) << phrase;
    EXPECT_EQ(folders_in(row(phrase), files, {{"Work", phrase}})["/in/song.mp3"], phrase);
  }
  const std::pair<const char*, const char*> wishes[] = {{"Into Work, Rest and Home", "Rest"},
                                                        {"By topic", "Rest"},
                                                        {"Nach Work, der Rest bleibt", ""},
                                                        {"Work into Work, leave the rest", ""}};
  for (const auto& [wish, folder] : wishes)
    EXPECT_EQ(folders_in(row("Rest"), files, {{"Work"}, wish})["/in/song.mp3"], folder) << wish;
  // In the words of the wish, or nearly.
  const char* choir = "Scores into Music. What has nothing to do with the choir stays where it is.";
  for (const char* reason :
       {"nothing to do with the choir", "Nothing to do with the choir", "not about the choir"})
    EXPECT_EQ(folders_in(row(reason), files, {{"Work"}, choir})["/in/song.mp3"], "") << reason;
  const std::pair<const char*, const char*> own_words[] = {
      {"Rent into Work, everything else stays where it is.", "stays where it is"},
      {"Nur die Miete nach Work, alles andere bleibt liegen.", "bleibt liegen"},
      {"Le loyer dans Work, le reste reste en place.", "reste en place"},
      {"El alquiler a Work, lo demás se queda donde está.", "se queda donde está"},
      {"L'affitto in Work, il resto rimane dov'è.", "rimane dov'è"},
      {"房租放进Work,其他的留在原处", "留在原处"},
      {"집세는 Work로, 나머지는 그대로 두세요", "그대로 두세요"}};
  for (const auto& [wish, stays] : own_words)
    EXPECT_EQ(folders_in(row(stays), files, {{"Work"}, wish})["/in/song.mp3"], "") << wish;
  const char* fallback =
      "By topic. If you are not sure where a file belongs, put it in \"Needs Review\". Do not guess.";
  EXPECT_EQ(folders_in(row("Needs Review"), files, {{"Work"}, fallback})["/in/song.mp3"], "Needs Review");
  EXPECT_EQ(folders_in(row("school stuff"), files,
                       {{}, "Into school stuff and Work and leave the rest"})["/in/song.mp3"],
            "school stuff");
  for (const char* folder : {"Later", "Review", "未分类", "유지보수", "이미지", "不动产", "Restaurants",
                             "Notes", "Prüfungen", "Borradores", "未来"})
    EXPECT_EQ(folders_in(row(folder), files, {{"Work"}})["/in/song.mp3"], folder);
}

// Whoever lists apart what stays has folders of such names, also where it forgets to list them.
TEST(PlanReplyTest, AFolderMayBeCalledAlmostLikeWhatStays) {
  const Files files{input_file("a.txt"), input_file("b.txt"), input_file("c.txt"), input_file("d.txt")};
  const auto folder_of_a = [&](const char* folder) {
    const std::string reply = fmt::format(
        R"({{"newFolders":[],"sortingPlan":[{{"file":"a.txt","targetFolder":"{0}"}},{{"file":"b.txt","targetFolder":"{0}"}},
            {{"file":"c.txt","targetFolder":"Music"}}],"leftInPlace":[{{"file":"d.txt","reason":"as wished"}}]}})",
        folder);
    return folders_in(reply, files)["/in/a.txt"];
  };
  for (const char* folder :
       {"Keep",       "Delete",       "Unknown",   "No Date",    "Not Paid", "Annual Leave",
        "Left Bank",  "Needs Review", "Zu prüfen", "Ohne Datum", "Fragen",   "Löschen",
        "À garder",   "Sans titre",   "Plus tard", "Sin fecha",  "Revisar",  "Da controllare",
        "Senza data", "未整理",       "待处理",    "보류",       "미확인"})
    EXPECT_EQ(folder_of_a(folder), folder);
  for (const char* folder :
       {"Leave here", "No change", "None", "I don’t know", "Not sure", "Weiß nicht", "Kein passender Ordner",
        "Je ne sais pas", "No lo sé", "À décider plus tard", "不知道", "모르겠음", "Nicht verschieben",
        "Laisser ici", "Dejar en su lugar", "Lasciare qui", "留在原处", "그대로 유지"})
    EXPECT_EQ(folder_of_a(folder), "") << folder;
}

TEST(PlanReplyTest, KeysAroundKnownFoldersAreNone) {
  const Files files{input_file("rent.pdf"), input_file("song.mp3"), input_file("zoo.jpg")};
  const struct {
    const char *reply, *rent, *song, *zoo;
  } rows[] = {
      {R"-({"sicher":{"Work/2026":["rent.pdf"],"Music":["song.mp3"]},"unsicher":{"Trips":["zoo.jpg"]}})-",
       "Work/2026", "Music", "Trips"},
      {R"-({"Heute":{"Work":["rent.pdf"],"Music":["song.mp3"]},"Morgen":{"Work":["zoo.jpg"]}})-", "Work",
       "Music", "Work"},
      {R"-({"Work":{"Einträge":["rent.pdf"]},"Music":["song.mp3"]})-", "Work", "Music", ""},
      {R"-({"Soort":{"Work":{"stuks":1,"namen":["rent.pdf"]},"Garden":{"stuks":2,"namen":["song.mp3"]}},"Overig":["zoo.jpg"]})-",
       "Work", "Garden", ""},
      {R"-({"Work":{"Bills":["rent.pdf"],"Plans":["song.mp3"]},"Trips":{"Zoo":["zoo.jpg"]}})-", "Work/Bills",
       "Work/Plans", "Trips/Zoo"},
      {R"-({"2025":{"Work":["rent.pdf"]},"2026":{"Work":["song.mp3"],"Trips":["zoo.jpg"]}})-", "2025/Work",
       "2026/Work", "2026/Trips"},
      {R"-({"Папка «Work»":["rent.pdf"],"Папка «Music»":["song.mp3"],"Zoo \"Park\"":["zoo.jpg"]})-", "Work",
       "Music", "Zoo \"Park\""},
      {R"-({"Photos":{"2023":["rent.pdf","song.mp3"],"2024":["zoo.jpg"]}})-", "Photos/2023", "Photos/2023",
       "Photos/2024"},
      {R"-({"Voorstel":{"Bikes":["rent.pdf","song.mp3"],"Zoo":["zoo.jpg"]}})-", "Bikes", "Bikes", "Zoo"},
      {R"-([{"file":"rent.pdf","vanha":"in","uusi kansio":"Work"},{"file":"song.mp3","vanha":"in","uusi kansio":"Music"}])-",
       "Work", "Music", ""},
      {R"-([{"title":"Work","count":3,"contents":"a, b, c"},{"title":"Music","count":1,"contents":"d"}])-",
       "", "", ""},
  };
  for (const auto& [reply, rent, song, zoo] : rows) {
    std::map<std::string, std::string> found;
    try {
      found = folders_in(reply, files, {{"Work", "Music", "Trips"}});
    } catch (const UnusableReply&) {  // The model is asked again.
    }
    EXPECT_EQ(found["/in/rent.pdf"], rent) << reply;
    EXPECT_EQ(found["/in/song.mp3"], song) << reply;
    EXPECT_EQ(found["/in/zoo.jpg"], zoo) << reply;
  }
}

TEST(PlanReplyTest, NamesAloneAreAnAnswerWhereTheyWereWished) {
  const Files files{input_file("a.txt"), input_file("b.txt")};
  for (const char* reply :
       {R"({"a.txt":"Letter.txt","b.txt":"Bill.txt"})",
        R"({"重命名":[{"原名":"a.txt","新名":"Letter.txt"},{"原名":"b.txt","新名":"Bill.txt"}]})"}) {
    FileRefIndex index(files);
    const PlanReply plan = read_plan_reply(reply, index, {.wishes_names = true});
    ASSERT_EQ(plan.rows.size(), 2u) << reply;
    EXPECT_EQ(plan.rows[0].rename, "Letter.txt");
    EXPECT_EQ(plan.rows[0].target_folder, "");
  }
}

TEST(PlanReplyTest, TheWishTellsFoldersFromWordsAroundThem) {
  const Files files{input_file("rent.pdf"), input_file("song.mp3"), input_file("Ann 1.txt")};
  const struct {
    const char *wish, *reply, *rent, *song;
  } rows[] = {
      {"Nach Art, dann Jahr",  // Two clues, and none says folder: the model is asked again.
       R"-({"briefe":[{"file":"rent.pdf","jahr":2023,"art":"Miete"},{"file":"song.mp3","jahr":2024,"art":"Musik"}]})-",
       "", ""},
      {"By type",
       R"-([{"file":"rent.pdf","type":"text","folder":"Home"},{"file":"song.mp3","type":"sound","folder":"Music"}])-",
       "Home", "Music"},
      {"In Chor und Küche", R"-({"Ergebnis":{"Chor":["rent.pdf"],"Küche":["song.mp3"]}})-", "Chor", "Küche"},
      {"In Chor und Küche", R"-({"Ann":{"Chor":["rent.pdf"],"Küche":["song.mp3"]}})-", "Chor", "Küche"},
      {"In Chor und Küche", R"-({"2024":{"Chor":["rent.pdf"],"Küche":["song.mp3"]}})-", "2024/Chor",
       "2024/Küche"},
      {"My documents by year", R"-({"documents":{"2023":["rent.pdf"],"2024":["song.mp3"]}})-", "2023",
       "2024"},
      {"By class", R"-({"1. Class":["rent.pdf"],"2. Class":["song.mp3"]})-", "1. Class", "2. Class"},
      {"Home, Music", R"-({"1. Home":["rent.pdf"],"2. Music":["song.mp3"]})-", "Home", "Music"},
      {"Taxes, C", R"-({"Taxes (2019)":["rent.pdf"],"C++":["song.mp3"]})-", "Taxes (2019)", "C++"},
      {"Home, Music", R"-({"🏠 Home":["rent.pdf"],"Music (1 file)":["song.mp3"]})-", "Home", "Music"},
      {"Home, Music, with emojis", R"-({"🏠 Home":["rent.pdf"],"🎵 Music":["song.mp3"]})-", "🏠 Home",
       "🎵 Music"},
      {"Home, Music", R"-({"Home":["rent.pdf"],"❌":["song.mp3"]})-", "Home", ""},
      {"into keep and toss", R"-({"keep":["rent.pdf"],"toss":["song.mp3"]})-", "keep", "toss"},
      {"By topic, leave songs",
       R"-({"Home":["rent.pdf"],"songs":{"what_to_do":"leave","files":["song.mp3"]}})-", "Home", ""},
      {"Each document to Home or Music",
       R"-([{"file":"rent.pdf","category":"text","sort_into":"Home"},{"file":"song.mp3","category":"other","sort_into":"Music"}])-",
       "Home", "Music"},
  };
  for (const auto& [wish, reply, rent, song] : rows) {
    std::map<std::string, std::string> found;
    try {
      found = folders_in(reply, files, {{}, wish});
    } catch (const UnusableReply&) {
    }
    EXPECT_EQ(found["/in/rent.pdf"], rent) << reply;
    EXPECT_EQ(found["/in/song.mp3"], song) << reply;
  }
}

TEST(PlanReplyTest, WhatCannotBeKnownIsNeverGuessed) {
  const Files files{input_file("one/plan.txt"), input_file("two/plan.txt"), input_file("a.pdf"),
                    input_file("a.doc"),        input_file("Invoices.pdf"), input_file("message.txt")};
  const char* replies[] = {
      R"({"sortingPlan":[{"file":"plan","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"a","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"../a.pdf","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"b.pdf","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"a.pdf"}]})",
      R"({"newFolders":["Invoices"],"sortingPlan":[],"message":"Done"})",
      R"({"sortingPlan":[1,null,"a.pdf"]})",
  };
  for (const char* reply : replies) EXPECT_TRUE(folders_in(reply, files).empty()) << reply;
}

TEST(PlanReplyTest, FilesThatARowMayMeanAreTold) {
  const Files files{input_file("a.pdf"), input_file("a.doc"), input_file("b.pdf")};
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(
      R"([{"file":"a","folder":"A"},{"file":"b","folder":"A"},{"file":"b.pdf","folder":"B"}])", index);
  EXPECT_THAT(plan.unclear, testing::ElementsAre(testing::Key("/in/a.doc"), testing::Key("/in/a.pdf")));
  for (const char* all : {"*", "all of them"}) {
    FileRefIndex again(files);
    const std::string reply = fmt::format(R"({{"sortingPlan":[{{"file":"{}","targetFolder":"A"}}]}})", all);
    EXPECT_EQ(read_plan_reply(reply, again).unclear.size(), 3u) << all;
  }
}

TEST(PlanReplyTest, OneNameForAllIsNoneUnlessItWasWished) {
  const Files files{input_file("a.jpg"), input_file("b.jpg"), input_file("c.png"), input_file("d.jpg")};
  const auto names = [&](const char* name, const char* wish) {
    std::string reply;
    for (const char* file : {"a.jpg", "b.jpg", "c.png"})
      reply += fmt::format(R"({{"file":"{}","targetFolder":"Trips","rename":"{}"}})", file, name);
    FileRefIndex index(files);
    const PlanReply plan = read_plan_reply(
        reply + R"({"file":"d.jpg","targetFolder":"Trips","rename":"Beach.jpg"})", index, {{}, wish});
    return std::ranges::count_if(plan.rows, [](const SortingPlan& row) { return row.rename.has_value(); });
  };
  EXPECT_EQ(names("Holiday", "By topic"), 1);
  EXPECT_EQ(names("N/A", "By topic"), 1);
  EXPECT_EQ(names("(unverändert)", "By topic"), 1);
  EXPECT_EQ(names("Rome", "Call them all Rome"), 4);
}

TEST(PlanReplyTest, FilesThatBelongTogetherShareTheirName) {
  const Files files{input_file("1.CR2"), input_file("1.JPG"), input_file("1.xmp"), input_file("1.JPG.xmp")};
  std::string reply;
  for (const char* ending : {"CR2", "JPG", "xmp", "JPG.xmp"})
    reply += fmt::format(R"({{"file":"1.{0}","targetFolder":"Trips","rename":"Rome.{0}"}})", ending);
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(reply, index, {{}, "By topic"});
  EXPECT_EQ(std::ranges::count_if(plan.rows, [](const SortingPlan& row) { return row.rename.has_value(); }),
            4);
}

TEST(PlanReplyTest, ABareNameIsTheFileThatIsLeftOver) {
  const Files files{input_file("Scan.txt"), input_file("2025/Scan.txt")};
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(
      R"({"sortingPlan":[{"file":"Scan.txt","targetFolder":"Papers"}],"leftInPlace":[{"file":"2025/Scan.txt"}]})",
      index);
  ASSERT_EQ(plan.rows.size(), 1u);
  EXPECT_EQ(plan.rows[0].source_path, "/in/Scan.txt");
  EXPECT_TRUE(plan.unclear.empty());
}

TEST(PlanReplyTest, ARowTellsAllThatItSays) {
  const Files files{input_file("one/plan.txt"), input_file("two/plan.txt"), input_file("c.txt"),
                    input_file("d.txt")};
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(
      R"({"sorting_plan":[{"file":"plan.txt","target_folder":"A","newName":"b","reason":"why","sourcePath":"/in/two/plan.txt"},)"
      R"({"file":"plan.txt","targetFolder":"B","rename":null,"reason":1},{"file":"plan.txt","targetFolder":"C"},)"
      R"({"file":"x","targetFolder":"D"}],"left_in_place":["c.txt",{"fileId":"d.txt","reason":"filed"},{"file":"y"}]})",
      index);
  EXPECT_THAT(plan.rows, testing::ElementsAre(
                             SortingPlan{"two/plan.txt", "A", "b", Sentence("why"), {}, "/in/two/plan.txt"},
                             SortingPlan{"one/plan.txt", "B", {}, {}, {}, "/in/one/plan.txt"}));
  EXPECT_THAT(plan.left_in_place,
              testing::ElementsAre(LeftInPlaceItem{"c.txt", {}, "/in/c.txt"},
                                   LeftInPlaceItem{"d.txt", Sentence("filed"), "/in/d.txt"}));
  EXPECT_EQ(plan.repeated, 1u);
  EXPECT_EQ(plan.unknown, 1u);
}

TEST(PlanReplyTest, NothingGoesHalfWay) {
  const Files files{input_file("a.txt"), input_file("b.txt")};
  const struct {
    const char *wish, *reply, *whole;  // The folder of a.txt, if it can be read.
  } cases[] = {
      {"Contracts go into Papers, one folder per year in there",
       R"({"papers":[{"file":"a.txt","year":2025},{"file":"b.txt","year":2022}]})", "Papers/2025"},
      {"Customers into Customers, a folder for each customer",
       R"([{"file":"a.txt","category":"Customers","customer":"Ann"},{"file":"b.txt","category":"Customers","customer":"Tom"}])",
       "Customers/Ann"},
      {"By year, then by month",
       R"({"receipts":[{"file":"a.txt","shop":"Mill","year":2025,"month":"05 May"},{"file":"b.txt","shop":"Oak","year":2024,"month":"01 January"}]})",
       "2025/05 May"},
      {"Uma pasta para cada animal dentro de Pacientes",
       R"({"pacientes":[{"animal":"Pingo","especie":"coelho","arquivos":["a.txt"]},{"animal":"Bolt","especie":"gato","arquivos":["b.txt"]}]})",
       "Pacientes/Pingo"},
      {"Osobny folder dla każdego mieszkania, a w nim Umowy i Rachunki",
       R"({"mieszkania":[{"adres":"Lipowa 4","umowy":["a.txt"],"rachunki":[]},{"adres":"Dworcowa 17","umowy":["b.txt"]}],"bez zmian":[]})",
       "Lipowa 4/Umowy"},
      {"Suppliers into Suppliers, a folder for each",
       R"({"Suppliers":{"Ege":["a.txt"],"Manav":["b.txt"]},"Menu":{"files":[],"Old":[]}})", "Suppliers/Ege"},
      {"One folder for each family, with Actes in it",
       R"({"familles":[{"nom":"Morel","actes":[{"fichier":"a.txt"}]},{"nom":"Tessier","actes":[{"fichier":"b.txt"}]}]})",
       "Morel/Actes"},
      {"A folder for each asiakas, and Laskut in there",
       R"([{"tiedosto":"a.txt","asiakas":"Nordvik Oy","alikansio":"Laskut"},{"tiedosto":"b.txt","asiakas":"Ann","alikansio":"Laskut"}])",
       "Nordvik Oy/Laskut"},
      {"Minden előadás saját mappát kap. A pénzügyek a Pénzügyek mappába, évek szerint",
       R"({"előadások":{"A vihar":{"szervezés":[]}},"pénzügyek":{"2024":["a.txt"],"2025":["b.txt"]}})",
       "Pénzügyek/2024"},
      {"Metti le ricette in Ricettario, divise per portata: Antipasti, Primi",
       R"({"Ricettario":{"Antipasti":[{"file":"a.txt","reason":"Cold"}],"Primi":[{"file":"b.txt","reason":"Hot"}]},"leftInPlace":[]})",
       "Ricettario/Antipasti"},
      {"Organiza os recibos por ano. O que não for recibo fica.",
       R"({"recibos":[{"arquivo":"a.txt","loja":"Rosa","ano":2023}],"ficam":[{"arquivo":"b.txt","motivo":"outro"}]})",
       "2023"},
      {"Sorteer op soort: Planten, Ontwerp",
       R"({"Ontwerp":{"bestanden":"a.txt, b.txt","reden":"tekeningen van de tuin"}})", "Ontwerp"},
      {"Planten en Ontwerp", R"({"Ontwerp":{"bestanden":["a.txt","b.txt"],"reden":"tekeningen"}})",
       "Ontwerp"},
      {"Recepten naar Recepten, facturen naar Facturen",
       R"({"Recepten":{"wel":["a.txt"],"niet":["b.txt"]},"Facturen":{"wel":["b.txt"],"niet":["a.txt"]}})",
       "Recepten"},
      {"Partituras a Partituras, permisos a Permisos",
       R"({"columnas":["n.º","archivo","detalle","destino"],"filas":[[1,"a.txt","4 voces","Partituras"],[2,"b.txt","Iker","Permisos"]]})",
       "Partituras"},
      {"Les factures dans Factures, les contrats dans Contrats",
       R"({"journal":[{"n":1,"quoi":"a.txt","vers":"Factures"},{"n":2,"quoi":"b.txt","vers":"Factures"},{"n":3,"quoi":"a.txt","vers":"Contrats"}]})",
       "Contrats"},
      {"Bills into Bills",
       R"({"legend":{"F":"Bills","-":"stays"},"papers":[{"name":"a.txt","code":"F"},{"name":"b.txt","code":"-"}]})",
       "Bills"},
  };
  for (const auto& [wish, reply, whole] : cases) {
    std::map<std::string, std::string> found;
    try {
      found = folders_in(reply, files, {.wish = wish, .was_asked_again = true});
    } catch (const UnusableReply&) {  // It is asked for again, and then they stay.
    }
    if (found.contains("/in/a.txt")) EXPECT_EQ(found.at("/in/a.txt"), whole) << reply;
  }
}

// SEED=7 RUNS=1 repeats one.
TEST(PlanReplyTest, AFormOfItsOwnIsReadWholeOrNotAtAll) {
  size_t arrived = 0, asked = 0;
  for (const OwnForm& reply : own_forms(number("SEED", 1), number("RUNS", 500))) {
    Files files;
    for (const MeantRow& row : reply.files) files.push_back(input_file(row.file));
    std::map<std::string, std::string> found;
    try {
      found = folders_in(reply.text, files, {.wish = reply.wish, .was_asked_again = true});
    } catch (const UnusableReply&) {  // They stay.
    }
    for (const auto& [file, meant] : reply.files) {
      const std::string folder = found["/in/" + file];
      asked += !meant.empty();
      arrived += !meant.empty() && !folder.empty();
      // The reply may have a heading above all of them.
      EXPECT_TRUE(folder.empty() || folder == meant || (!meant.empty() && folder.ends_with("/" + meant)))
          << file << " in " << folder << ", SEED=" << reply.seed << "\n"
          << reply.wish << "\n"
          << reply.text;
    }
  }
  EXPECT_GT(2 * arrived, asked);
}

TEST(PlanReplyTest, AReasonIsThatOfItsOwnList) {
  const Files files{input_file("a.txt"), input_file("b.txt"), input_file("c.txt")};
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(
      R"({"leave":["a.txt"],"why":"My own notes","move":[{"folder":"Home","files":["b.txt"],"count":1,"why":"The flat"},
          {"folder":null,"files":["c.txt"],"why":"May stay"}]})",
      index);
  EXPECT_THAT(plan.rows,
              testing::ElementsAre(SortingPlan{"b.txt", "Home", {}, Sentence("The flat"), {}, "/in/b.txt"}));
  EXPECT_THAT(plan.left_in_place,
              testing::Contains(LeftInPlaceItem{"c.txt", Sentence("May stay"), "/in/c.txt"}));
}

TEST(PlanReplyTest, AnUnusableReplyTellsWhyAndQuotesNothing) {
  for (const auto& [reply, why] :
       {std::pair("", "empty response"), {" \n", "empty response"}, {"secret.txt? I can't", "parse: "}}) {
    try {
      FileRefIndex files((Files()));
      read_plan_reply(reply, files);
      ADD_FAILURE() << reply;
    } catch (const UnusableReply& error) {
      EXPECT_THAT(error.what(), testing::StartsWith(why));
      EXPECT_THAT(error.what(), testing::Not(testing::HasSubstr("secret")));
    }
  }
}

}  // namespace
}  // namespace quorva
