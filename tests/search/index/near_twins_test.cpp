/*
 * Checks the order of search results when a long document and a short text both hold the words
 * that somebody types. Each row of the tables gives such a pair with a query; the fixture indexes
 * both files, then asks typeahead_files and smart_search for the query and compares the first hit.
 * The big test does this twice over one shared index, before and after document kinds are stored,
 * so each query also competes with the files of all other rows. The later tests build small
 * indexes of their own for printed mails, crowds of notes, and partial matches.
 */
#include <fmt/format.h>

#include "search/index/file_matches.h"
#include "search/smart_search.h"
#include "tests/search/indexed_files.h"

namespace quorva::search {
namespace {

// Papers beside short texts that name them, as todos, lists and mails do.

// How a paper goes on, without a word that anybody looks for.
constexpr const char* kRests[] = {
    "Die Parteien vereinbaren, was folgt. Änderungen bedürfen der Schriftform. Sollte eine Bestimmung "
    "unwirksam sein, bleiben die übrigen gültig. Gerichtsstand ist Kassel. Mit freundlichen Grüßen. ",
    "The parties agree on what follows. Changes must be made in writing. If one clause is void, the others "
    "remain in force. This is governed by the laws of England. Yours sincerely. ",
    "Les parties conviennent de ce qui suit. Toute modification se fait par écrit. Si une clause est nulle, "
    "les autres restent valables. Veuillez agréer nos salutations distinguées. ",
    "양 당사자는 다음과 같이 합의한다. 변경은 서면으로 하여야 한다. 한 조항이 무효인 경우에도 나머지는 "
    "유효하다. 이를 증명하기 위하여 서명한다. ",
    "双方就以下事项达成一致。任何变更须以书面形式作出。某一条款无效不影响其他条款的效力。特此为据。 "};

// Describes a long file by its opening and a rough length; add() builds the full text from these,
// so the rows stay short.
struct Paper {
  // Names must differ across both tables, because expect_first compares nothing but the file name
  // of the first hit.
  const char* name;
  // This may be in another language than the query. For "dentist bill" the paper says "Studio
  // dentistico" and "Fattura", while its note has both typed words as they stand, and the paper
  // must still win.
  const char* begins;
  // Reaches the index only through let_model_read(); add() merely remembers it.
  const char* kind;
  // A rough target, counted in steps of 30 and without the opening: 400 appends the rest 14 times,
  // 20 appends it once, and 0 leaves the opening alone, as for a photographed licence.
  int words;
  // An index from 0 to 4: German, English, French, Korean, Chinese. It is not checked, so a value
  // outside that range would read past the array. Italian and Spanish papers borrow the English or
  // French rest.
  int language;  // Of kRests.
};
// Unlike a paper, a note is indexed exactly as written here, with nothing appended, so it stays
// short and its words weigh heavily.
struct Note {
  // The name can be the sole place with the typed word: "Umzugsvertrag Notizen.txt" does not have
  // it in its text.
  const char* name;
  const char* text;
  const char* kind;  // What a model calls it.
};
// Nothing in a row says which of the two files should win. That follows from the table: the paper
// in kPapers, the note in kNotes. A row moved to the other table therefore turns its expectation
// round.
struct Twins {
  const char* typed;
  Paper paper;
  Note note;
  // A JSON array kept as raw text, because expect_first pastes it unquoted into the reply. Each
  // string holds variants of one thing looked for, joined by "|", as in "boiler|heating". A broken
  // bracket or quote here would make the whole reply invalid JSON.
  const char* said;  // By a good model, of what was typed.
};

// The paper is looked for.
const Twins kPapers[] = {
    {"mietvertrag gartenhaus",
     {"Scan_0412.pdf",
      "Kleingartenverein Sonnental e. V., Postfach 12, 34117 Kassel. MIETVERTRAG über das Gartenhaus auf "
      "Parzelle 17",
      "lease", 400, 0},
     {"Samstag.txt", "Mietvertrag Gartenhaus unterschreiben, Grill kaufen, Rasen mähen", "todo_list"},
     R"(["mietvertrag|pachtvertrag|lease","gartenhaus|laube"])"},
    {"führerschein",
     {"IMG_2231.jpg",
      "FÜHRERSCHEIN BUNDESREPUBLIK DEUTSCHLAND 1. Krüger 2. Tobias 3. 12.04.1988 Kassel 4a. 03.06.2019 4c. "
      "Stadt Kassel",
      "driving_licence", 0, 0},
     {"mitnehmen.txt", "Führerschein, Ladekabel, Kopie vom Führerschein, Sonnencreme", "packing_list"},
     R"(["führerschein|permis"])"},
    {"kaufvertrag auto",
     {"Dokument3.docx",
      "Kaufvertrag über ein gebrauchtes Kraftfahrzeug. Das Auto, ein Kombi von 2016, geht an Frau Thoma",
      "contract", 300, 0},
     {"auto.txt", "Kaufvertrag fürs Auto ausdrucken, Kennzeichen reservieren, Winterreifen ab", "todo_list"},
     R"(["kaufvertrag|purchase agreement","auto|kfz|fahrzeug|pkw"])"},
    {"arbeitszeugnis",
     {"scan0031.pdf",
      "Möbelhaus Wendt GmbH, Personalabteilung. Arbeitszeugnis. Frau Jana Thoma, geboren am 2. Mai 1990, war "
      "bei uns tätig",
      "reference_letter", 350, 0},
     {"Mail an Wendt.txt",
      "Hallo Herr Wendt, könnten Sie mir bitte das Arbeitszeugnis schicken? Ich brauche das Arbeitszeugnis "
      "bis Freitag. Danke, Jana",
      "email"},
     R"(["arbeitszeugnis|zeugnis|reference letter"])"},
    {"rechnung vom fliesenleger",
     {"2024-118.pdf",
      "Berger, Fliesenleger seit 1971, Lange Straße 4, 34117 Kassel. Frau Jana Thoma, Ostring 9. Rechnung "
      "Nr. 2024-118. Bad neu gefliest",
      "invoice", 120, 0},
     {"bezahlen.txt", "Rechnung Fliesenleger, Rechnung Strom, Geschenk für Ole", "todo_list"},
     R"(["rechnung|invoice|bill","fliesenleger|fliesen|tiler"])"},
    {"steuerbescheid 2023",
     {"FA_0907.pdf",
      "Finanzamt Kassel, Steuernummer 026 815 08154. Bescheid für 2023 über Einkommensteuer und "
      "Solidaritätszuschlag",
      "tax_assessment", 400, 0},
     {"Fragen Frau Pohl.txt", "Steuerbescheid 2023: stimmt die Pauschale? Frist für Einspruch? Termin im Mai",
      "note"},
     R"(["steuerbescheid|einkommensteuer|tax assessment","2023"])"},
    {"lease for the studio",
     {"doc-final.pdf",
      "Harbour Lettings Ltd, 4 Quay Street, Bristol. LEASE of the studio at 17 Wharf Road, made on 3 May "
      "2023",
      "lease", 500, 1},
     {"Monday.txt", "Call the landlord: lease for the studio, second key, bins", "todo_list"},
     R"(["lease|tenancy agreement|rental contract","studio|flat"])"},
    {"boiler warranty",
     {"scan 12.png",
      "Calder Heating. Certificate of WARRANTY for your gas boiler, model C24, serial 88121. Keep this safe",
      "warranty", 90, 1},
     {"boiler.txt", "find the boiler warranty, ring the plumber, bleed radiators", "note"},
     R"(["boiler|heating","warranty|guarantee"])"},
    {"insurance for the bike",
     {"POL-55120.pdf",
      "Wheelwright Mutual, PO Box 9, Leeds. Dear Ms Harding, thank you for choosing us. Certificate of "
      "insurance. Covered: one bike, Dawes Galaxy",
      "insurance_certificate", 260, 1},
     {"March.txt", "1 March: insurance for the bike runs out. 4 March: dinner at Tom's", "calendar_event"},
     R"(["insurance|policy|cover","bike|bicycle|cycle"])"},
    {"birth certificate emma",
     {"scan3.png",
      "CERTIFIED COPY OF AN ENTRY. Registration district Leeds. Birth certificate. 14 June 2015, Emma "
      "Louise, girl, Harding",
      "birth_certificate", 60, 1},
     {"Tuesday.txt", "Bring: birth certificate of Emma, two photos, old passport, Emma herself", "checklist"},
     R"(["birth certificate|geburtsurkunde","emma"])"},
    {"the letter from the bank about the interest rate",
     {"20240611.pdf",
      "Northgate Bank plc, Customer Services. Dear Ms Harding, from 1 July the interest rate of your "
      "mortgage changes to 5.1 percent",
      "letter", 220, 1},
     {"call bank.txt", "ask the bank about the letter, new interest rate too high? compare others", "note"},
     R"(["bank|lender","letter|notice","interest rate|interest|mortgage"])"},
    {"dentist bill",
     {"fattura_88.pdf",
      "Studio dentistico Rossi, via Roma 3, Trieste. Fattura n. 88 del 4 marzo 2024. Otturazione, igiene",
      "invoice", 100, 1},
     {"money.txt", "pay the dentist bill, ask Tom for the 20 back", "todo_list"},
     R"(["dentist|dentista|dentistico|zahnarzt","bill|invoice|fattura|rechnung"])"},
    {"contrat de location du vélo",
     {"doc_0098.pdf",
      "Cycles Garonne SARL, 8 quai des Chartrons, Bordeaux. CONTRAT DE LOCATION. Objet : un vélo électrique, "
      "no 41",
      "contract", 300, 2},
     {"samedi.txt", "contrat de location du vélo à signer, pain, poste avant midi", "todo_list"},
     R"(["contrat|contract","location|louer","vélo|bicyclette|bike"])"},
    {"avis d'imposition 2024",
     {"impots.pdf",
      "Direction générale des finances publiques. AVIS D'IMPOSITION établi en 2024 sur les revenus de 2023",
      "tax_notice", 350, 2},
     {"dossier crèche.txt", "Il faut : avis d'imposition 2024, justificatif de domicile, carnet de santé",
      "checklist"},
     R"(["avis d'imposition|impôt|tax notice","2024"])"},
    {"certificat médical judo",
     {"scan_20240902.jpg",
      "Dr Claire Vidal, médecin généraliste, Bordeaux. Certificat médical. Je certifie que Hugo peut "
      "pratiquer le judo",
      "medical_certificate", 25, 2},
     {"rentrée.txt", "Judo : certificat médical, kimono taille 140, chèque. Piscine : bonnet", "checklist"},
     R"(["certificat médical|certificat","judo"])"},
    {"lettre de résiliation internet",
     {"lettre4.docx",
      "Hugo Vidal, Bordeaux. Objet : résiliation de mon abonnement internet. Madame, Monsieur, par cette "
      "lettre je vous informe",
      "letter", 120, 2},
     {"idées.txt", "internet trop cher, lettre de résiliation à envoyer, changer de box", "note"},
     R"(["lettre|courrier","résiliation|résilier","internet|abonnement"])"},
    {"전세계약서",
     {"스캔 7.pdf",
      "부동산 전세계약서. 임대인과 임차인은 아래 표시 부동산에 관하여 다음과 같이 계약을 체결한다", "lease",
      200, 3},
     {"이사.txt", "전세계약서 복사, 인터넷 이전 신청, 박스 열 개", "todo_list"},
     R"(["전세계약서|임대차계약서|계약서"])"},
    {"건강검진 결과",
     {"검사.pdf", "한마음병원 종합검진센터. 2024년도 건강검진 결과 통보서. 성명 김서연. 혈압 118, 혈당 92",
      "medical_report", 120, 3},
     {"목요일.txt", "건강검진 결과 받으러 가기, 세탁소, 우유", "todo_list"},
     R"(["건강검진|검진","결과|통보서"])"},
    {"재직증명서",
     {"증명.png", "재직증명서. 성명 김서연. 소속 디자인팀. 위 사람은 당사에 재직하고 있음을 증명합니다",
      "certificate", 20, 3},
     {"비자 준비.txt", "여권 사진, 재직증명서 두 장, 통장 사본, 재직증명서는 영문으로", "checklist"},
     R"(["재직증명서|certificate of employment"])"},
    {"购房合同",
     {"扫描件5.pdf", "商品房买卖合同，即购房合同。出卖人与买受人就买卖商品房事宜订立本合同", "contract", 300,
      4},
     {"周六.txt", "带购房合同去银行，买牛奶，接孩子", "todo_list"},
     R"(["购房合同|买卖合同"])"},
    {"妈妈的体检报告",
     {"市一医院.pdf",
      "市第一人民医院健康管理中心。体检报告。姓名：李秀英。与妈妈同住：是。血压正常，建议复查",
      "medical_report", 150, 4},
     {"提醒.txt", "周三去拿妈妈的体检报告，顺便买药", "reminder"},
     R"(["体检报告|体检","妈妈"])"},
    {"contrato de trabajo",
     {"archivo2.pdf",
      "Talleres Duero S. L., Valladolid. CONTRATO DE TRABAJO indefinido entre la empresa y don Pablo Rey",
      "contract", 400, 1},
     {"lunes.txt", "llevar el contrato de trabajo al banco, comprar pan", "todo_list"},
     R"(["contrato|contract","trabajo|empleo"])"},
    {"nebenkostenabrechnung 2022",
     {"HV-Lind.pdf",
      "Hausverwaltung Lind GmbH, Kassel. Abrechnung der Nebenkosten für 2022, Wohnung 4, Frau Thoma",
      "statement", 200, 0},
     {"Mai.txt", "Nebenkostenabrechnung 2022 prüfen, Widerspruch bis Juni, Balkon streichen", "todo_list"},
     R"(["nebenkosten|betriebskosten|service charges","2022"])"},
    {"car insurance policy",
     {"MOT-7.pdf", "Ridgeway Insurance, Leeds. Dear Ms Harding, here is the policy for your car, a Fiesta",
      "insurance_policy", 300, 1},
     {"to dad.txt",
      "Hi Dad, can you send me the car insurance policy? The one for the car, not the house. Thanks, Emma",
      "email"},
     R"(["car|vehicle|motor","insurance","policy"])"},
    {"umzugsvertrag",
     {"Angebot 12.pdf", "Spedition Kern, Kassel. Umzugsvertrag zwischen Frau Thoma und der Spedition",
      "contract", 300, 0},
     {"Umzugsvertrag Notizen.txt", "anrufen, Termin im Juni, Klavier?", "note"},
     R"(["umzugsvertrag"])"},
    {"passport",
     {"scan0012.png",
      "PASSPORT United Kingdom of Great Britain. Harding, Emma Louise. British citizen. 14 Jun 15",
      "passport", 30, 1},
     {"todo passport.txt", "two photos, form, pay online", "todo_list"},
     R"(["passport|reisepass"])"},
    {"referto esami del sangue",
     {"lab_3321.pdf",
      "Laboratorio Analisi Carso, Trieste. Referto. Esami del sangue del 3 aprile. Emoglobina 14,1",
      "medical_report", 90, 2},
     {"giovedì.txt", "ritirare referto esami del sangue, comprare il pane, chiamare Anna", "todo_list"},
     R"(["referto|risultati","esami|analisi","sangue"])"},
    {"자동차보험 증권",
     {"보험.pdf", "한빛손해보험. 자동차보험 증권. 피보험자 김서연. 보험기간 2024년", "insurance_policy", 100,
      3},
     {"토요일.txt", "자동차보험 증권 찾아서 사진 찍기, 세차", "todo_list"},
     R"(["자동차보험|자동차","증권|보험"])"},
    {"rechnung zahnarzt krone",
     {"Scan_0087.png",
      "Zahnarztpraxis Dr. Lehmann, Kassel. Rechnung vom 4. Mai 2023. Vollgusskronen, Krone an Zahn 36",
      "invoice", 60, 0},
     {"Haushalt.txt", "Zahnarzt Krone 640 Euro, Rechnung überwiesen, Versicherung fragen", "note"},
     R"(["rechnung|invoice","zahnarzt|dentist","krone|crown"])"},
    {"was hat der umzug gekostet",
     {"Kosten.xlsx", "Umzug: Transporter 89 Euro, Helfer 240 Euro, Kartons 35 Euro", "cost_list", 0, 0},
     {"Notizen Umzug.txt", "Umzug am 3. Mai, fragen, was der Transporter kostet, Helfer anrufen", "note"},
     R"(["umzug|move","kosten|cost"])"},
    {"驾驶证",
     {"IMG_0310.jpg", "中华人民共和国机动车驾驶证。姓名 王丽华。准驾车型 C1", "driving_licence", 0, 4},
     {"旅行.txt", "带上驾驶证、雨伞、充电器，驾驶证放包里", "packing_list"},
     R"(["驾驶证|驾照"])"},
};

// The note is looked for.
const Twins kNotes[] = {
    {"my todo list for the move",
     {"removal.pdf", "Swift Removals Ltd. Contract for your move on 3 May. Please make a list of all boxes",
      "contract", 400, 1},
     {"move.txt", "Todo: cancel the gas, lease, tell the school, boxes", "todo_list"},
     R"(["todo|list|checklist","move|moving"])"},
    {"einkaufsliste grillen",
     {"Grillen.pdf",
      "Grillen wie die Profis: mit Einkaufsliste für zehn Gäste. Erst die Glut, dann das Fleisch", "article",
      600, 0},
     {"Samstag 2.txt", "Einkaufsliste Grillen: Kohle, Würstchen, Brot", "shopping_list"},
     R"(["einkaufsliste|einkaufen|shopping list","grillen|bbq"])"},
    {"wifi password",
     {"manual.pdf",
      "Router X200. Quick start. Plug it in and wait for the light. Later you may change the wifi password "
      "on page 9",
      "manual", 900, 1},
     {"router.txt", "wifi password: sunflower42", "note"},
     R"(["wifi|wlan|wireless","password|key"])"},
    {"packliste norwegen",
     {"Buchung.pdf",
      "Fjordreisen GmbH. Ihre Reise nach Norwegen. Eine Packliste finden Sie auf unserer Seite", "booking",
      300, 0},
     {"Sommer.txt", "Packliste Norwegen: Zelt, Regenjacke, Kocher", "packing_list"},
     R"(["packliste|packing list","norwegen|norway"])"},
    {"notes on the lease",
     {"lease.docx", "LEASE of the flat at 9 Mill Lane, made on 1 March. Notes are no part of it", "lease",
      500, 1},
     {"flat.txt", "Notes on the lease: who pays for the roof? pets?", "note"},
     R"(["notes|questions","lease|tenancy"])"},
    {"liste de courses anniversaire",
     {"Traiteur.pdf",
      "Traiteur Lenôtre-Duval. Devis pour un anniversaire. La liste de nos courses est jointe", "quote", 250,
      2},
     {"gâteau.txt", "Liste de courses anniversaire : farine, bougies, jus", "shopping_list"},
     R"(["liste de courses|courses","anniversaire"])"},
    {"购物清单",
     {"超市.pdf", "会员须知。请保存您的购物清单与小票，以便退换", "terms", 300, 4},
     {"周日.txt", "购物清单：鸡蛋、牛奶、米", "shopping_list"},
     R"(["购物清单|清单"])"},
    {"이사 할 일 목록",
     {"이사견적.pdf", "빠른이사 견적서. 이사 당일에 할 일과 짐 목록을 확인하여 주십시오", "quote", 200, 3},
     {"봄.txt", "이사 할 일 목록: 가스 해지, 전입신고", "todo_list"},
     R"(["할 일|목록","이사"])"},
    {"gift ideas for dad",
     {"magazine.pdf", "Weekend. Gardens in March. Travel. Also in this issue: gift ideas for every dad",
      "magazine", 900, 1},
     {"xmas.txt", "gift ideas for dad: binoculars, good gloves", "note"},
     R"(["gift|present","ideas","dad|father"])"},
    {"bolognese rezept",
     {"kochbuch.pdf",
      "Kochen für alle. Suppen, Braten, Kuchen und Brot aus dem eigenen Ofen. Ein Rezept für Bolognese steht "
      "auf Seite 212",
      "book", 900, 0},
     {"essen.txt", "Bolognese, Rezept von Karin: Hack, Möhren, Sellerie, drei Stunden leise kochen",
      "recipe"},
     R"(["bolognese","rezept|recipe"])"},
};

// Splits indexing into two stages, so that a test can look at the ranking between them: add()
// stores the texts, let_model_read() later stores the kinds. What a test indexes with file()
// directly has no kind here and is left out of the second stage.
class NearTwins : public IndexedFiles {
 protected:
  // Indexes the paper first and the note second. The loop adds one more paragraph for each started
  // 30 words, so 100 gives four of them, at 0, 30, 60 and 90.
  void add(const Twins& twins) {
    // One side of the plus must be a std::string, as two character pointers cannot be added. The
    // full stop keeps the opening from running into the first sentence of the rest.
    std::string text = twins.paper.begins + std::string(". ");
    // Chinese and Korean letters count as words.
    for (int words = 0; words < twins.paper.words; words += 30) text += kRests[twins.paper.language];
    // The path that file() returns is kept, not the name from the table, since let_model_read()
    // finds the row by file_path.
    kinds_.emplace_back(file(twins.paper.name, text), twins.paper.kind);
    const std::string note = file(twins.note.name, twins.note.text);
    kinds_.emplace_back(note, twins.note.kind);
  }
  // Stands in for a model that has read the files: it writes the kinds from the tables straight
  // into the index, with no model call. It must come after add(), otherwise kinds_ is empty and
  // nothing happens. A second call writes the same kinds again.
  void let_model_read() {
    for (const auto& [path, kind] : kinds_) {
      // The update has to come before index_summary, which is given only the database and the path
      // and so can learn the new kind from nowhere but the row. The kind is bound first because
      // SET stands before WHERE.
      Connection(db).run("UPDATE file_index SET doc_type = ? WHERE file_path = ?", kind, path);
      index_summary(db, path);
    }
  }
  // Runs one query through both searches and looks at the first hit of each. A mismatch does not
  // stop the test, so one run reports all the rows that fail, and the message tells the query, the
  // search and the stage.
  void expect_first(const char* expected, const Twins& twins, const char* when) {
    // Doubled braces come out as single ones, so for "passport" the reply reads
    // {"text":["passport|reisepass"]}. Assigning replaces whatever replies held before, so no
    // answer meant for an earlier query can be left over. It must happen before the loop, whose
    // list already runs both searches.
    replies = {fmt::format(R"({{"text":{}}})", twins.said)};
    // The first element spells out std::pair because the type of the list is deduced from it; the
    // second, in bare braces, is converted to that type. Both searches have finished before the
    // first comparison. An empty result is compared as "", which fails the check instead of
    // calling front() on nothing.
    for (const auto& [how, hits] : {std::pair("while typing", typeahead_files(*db, twins.typed, 8)),
                                    {"with a model", smart_search(*db, model, twins.typed, 8, {})}})
      EXPECT_EQ(hits.empty() ? "" : hits.front().file_name, expected)
          << twins.typed << ", " << how << ", " << when;
  }

 private:
  // Pairs of path and kind, in the order of add(). Each test gets its own fixture object, so
  // nothing carries over from one test to the next.
  std::vector<std::pair<std::string, std::string>> kinds_;
};

// All rows are indexed before the first query, so a new row can upset the order for an old one
// when their words overlap.
TEST_F(NearTwins, APaperComesBeforeTheNoteThatNamesItUnlessThatIsMeant) {
  for (const Twins& twins : kPapers) add(twins);
  for (const Twins& twins : kNotes) add(twins);
  // These are only labels for messages; the stage itself changes through let_model_read() at the
  // end of the round, and the two must stay in step. "With words only" speaks of the files:
  // smart_search gets the prepared reply about the query in both rounds.
  for (const char* when : {"with words only", "read by a model"}) {
    for (const Twins& twins : kPapers) expect_first(twins.paper.name, twins, when);
    for (const Twins& twins : kNotes) expect_first(twins.note.name, twins, when);
    // Placed after the checks, so the first round sees the index without the kinds. After the
    // second round it changes nothing that is still checked.
    let_model_read();
  }
}

// Both files end in .pdf, so the ending gives no hint which is the mail. The mail also names
// "Statik" and "Scheune" twice each, the paper once each, so counting words would favour the mail.
TEST_F(NearTwins, AMailThatWasPrintedComesBehindThePaperThatItNames) {
  const Twins twins = {
      "statik scheune",
      {"doc_2291.pdf", "Ingenieurbüro Harms, Kiel. Geprüfte Statik für den Umbau der Scheune in Hof Lindner",
       "structural_report", 400, 0},
      {"Druck.pdf", "Liebe Frau Ahlers, die Statik der Scheune kommt morgen. Statik und Scheune sind fertig.",
       "email"},
      R"(["statik|structural report","scheune|barn"])"};
  add(twins);
  // The kind "email" is what tells the two apart, so it is stored before the only check. This is
  // also why the pair stands here and not in kPapers, whose rows must already pass without kinds.
  let_model_read();
  expect_first(twins.paper.name, twins, "read by a model");
}

// Here the paper need not come first, but it must be among the first three although dozens of
// short or chatty files match the query at least as well. No kinds are stored, so text and file
// name have to suffice.
TEST_F(NearTwins, MailsAndNotesThatNameAPaperNeverHideIt) {
  // Has neither "Stromrechnung" nor "Oktober" as typed, just "Rechnung Strom" and "31.10.2023",
  // whereas the mails below have all the typed words literally.
  file("RE-88121.pdf", std::string("Stadtwerke Kassel. Rechnung Strom vom 31.10.2023. ") + kRests[0]);
  // Lacks "bezahlen" and has "Zahnarzt" only inside "Zahnarztpraxis", while each Zettel holds all
  // four words of the longer query.
  file("Scan.pdf", std::string("Zahnarztpraxis Dr. Lehmann. Ihre Krone. ") + kRests[0]);
  // Grown to at least 3000 bytes, so that the mail cannot be told from a paper by being short.
  // Only the filler repeats; the words looked for appear once, at the start.
  std::string mail = "Lieber Herr Asmussen, anbei die Stromrechnung vom Oktober 2023 und der Mietvertrag. ";
  while (mail.size() < 3000) mail += "Bitte sagen Sie mir, bis wann das alles da sein muss. ";
  // The same text once more as .docx, so the ending .txt does not give away every rival either.
  file("Ordner.docx", mail);
  // Thirty of each kind is more than the larger limit of 20, so either group could fill the whole
  // result by itself and push the paper out.
  for (int n = 0; n < 30; ++n) {
    file(fmt::format("Mail {}.txt", n), mail);
    file(fmt::format("Zettel {}.txt", n), "Krone beim Zahnarzt Lehmann bezahlen");
  }
  for (const auto& [query, paper] : {std::pair("stromrechnung oktober 2023", "RE-88121.pdf"),
                                     {"krone zahnarzt lehmann bezahlen", "Scan.pdf"},
                                     {"krone", "Scan.pdf"}}) {
    // Both sizes are tried because a paper might make it into a longer list and be missing from a
    // shorter one. The list must also be full: favouring the paper may not cost the other matches
    // their places.
    for (const uint64_t limit : {8, 20}) {
      auto found = names(typeahead_files(*db, query, limit));
      EXPECT_EQ(found.size(), limit);
      found.resize(3);  // The chat shows no more.
      EXPECT_THAT(found, testing::Contains(paper)) << query << limit;
    }
  }
}

// Once a file matches the whole query, files that match only a part are dropped, not just ranked
// lower. IMG_2 lacks Busan, and IMG_3 lacks August and 2019. IMG_1 counts as complete although it
// says "photo", not "photos", and has no "from".
TEST_F(NearTwins, PhotosThatHaveAllWordsBringNoOthers) {
  file("IMG_1.jpg", "photo Busan August 2019");
  file("IMG_2.jpg", "photo Lisbon August 2019");
  file("IMG_3.jpg", "photo Busan May 2021");
  EXPECT_THAT(names(typeahead_files(*db, "photos from busan august 2019", 8)),
              testing::ElementsAre("IMG_1.jpg"));
}

// The counterpart to the test before: a partial match may stay beside a complete one if it comes
// close enough. "Anwältin" occurs in the letter only as the end of "Rechtsanwältin".
TEST_F(NearTwins, APaperIsFoundThatLacksAWordOfItsNote) {
  file("Anrufe.txt", "Anwältin Petersen 0431 5550, Hausarzt 0431 5551");
  file("Brief.pdf",
       std::string("Dr. Heike Petersen, Rechtsanwältin, Kiel. Sehr geehrte Frau Thoma. ") + kRests[0]);
  // Shares just the surname with the query. ElementsAre below demands the exact list, so this file
  // must be absent, and the note with both words must stand ahead of the letter.
  file("Katze.txt", "Petersen füttert die Katze");
  EXPECT_THAT(names(typeahead_files(*db, "anwältin petersen", 8)),
              testing::ElementsAre("Anrufe.txt", "Brief.pdf"));
}

}  // namespace
}  // namespace quorva::search
