import { readFileSync } from "node:fs";
import { beforeAll, expect, test } from "vitest";
import { readWish, readNaming, wantsNewNames, type ChatIntent } from "../../../../ui/chat/requests/reader";
import { loadWords } from "../../../../ui/chat/requests/words";
import { locales, type Locale } from "../../../../ui/text/form/locales";
import { englishTexts } from "../../../../ui/text/tables";

beforeAll(() => Promise.all(locales.map(({ code }) => loadWords(code))));

const kOffered: Record<string, Partial<ChatIntent>> = {
  "ui.home.try.byType": { intent: "sort", folderHint: "Downloads", folderPlace: false },
  "ui.home.try.clients": { intent: "sort" },
  "ui.home.try.duplicates": { intent: "sort", onlyCopies: true },
  "ui.home.try.renamePhotos": { intent: "rename" },
  "ui.home.ask.whereFile": { intent: "find", term: "" },
  "ui.home.ask.duplicatesDocuments": { intent: "sort", onlyCopies: true, folderHint: "Documents" },
  "ui.home.ask.cleanDesktop": { intent: "sort", folderHint: "Desktop" },
};
const kExamples = ["fewer", "pdfs", "photos"].map((name) => `sort.text.example.${name}`);

const textsOf = (language: Locale): Record<string, string> => ({
  ...englishTexts(),
  ...JSON.parse(readFileSync(`ui/text/languages/${language}.json`, "utf8")),
});

test.each(locales.map(({ code }) => code))("in %s, what the chat offers does what it says", (language) => {
  const texts = textsOf(language);
  const said = Object.keys(kOffered).map((key) => [key, readWish(texts[`chatHome.${key}`]!, { language })]);
  expect(Object.fromEntries(said)).toMatchObject(kOffered);
  for (const key of kExamples) {
    const { intent, onlyCopies } = readWish(texts[`chatHome.${key}`]!, { language, planWaits: true });
    expect([key, intent, onlyCopies ?? false]).toEqual([key, "sort", false]);
  }

  const renaming = readNaming(texts["chatHome.ui.home.try.renamePhotos"]!, "Downloads", language);
  expect(renaming).toMatchObject({ media: "photo", dateSource: "taken", onlyDates: true });
});

// In an English window.
test.each<[Locale, wants: string[], wantsNone: string[]]>([
  [
    "en",
    ["Give these files better names but don’t move them", "By client. Tidy up the names, too"],
    ["File the invoices by customer", "Each file by the topic of its name", "By year, and keep the names"],
  ],
  [
    "de",
    ["Bitte die Scans umbenennen, aber nicht verschieben", "Nach Kunde, mit dem Datum im Namen"],
    ["Ordne alles, was angenommen wurde", "Nach dem Namen des Kunden", "Nach Jahr, aber nichts umbenennen"],
  ],
  ["es", ["Ponles nombres claros"], ["Según el nombre del cliente"]],
  ["fr", ["Par client, avec des noms plus clairs"], ["Un dossier par nom"]],
  ["ko", ["이름을 알기 쉽게 바꿔 줘"], ["이름의 첫 글자별로 정리해 줘"]],
  ["zh-CN", ["给这些照片改个名字"], ["按名字的首字母整理"]],
  ["zh-TW", ["幫這些照片改個名字"], ["按名字的首字母整理"]],
])("in %s, a wish for a sort says whether it asks for new names", async (language, wants, wantsNone) => {
  const texts = textsOf(language);
  const offered = Object.keys(texts).filter((key) => key.startsWith("sort.quickPrompt.wish."));
  const [renaming, others] = [true, false].map((renames) =>
    offered.filter((key) => key.endsWith(".renameByContent") === renames).map((key) => texts[key]!),
  );
  const all = [...wants, ...renaming!, ...wantsNone, ...others!];
  const read = await Promise.all(all.map((wish) => wantsNewNames(wish, "Downloads")));
  expect(all.filter((_, place) => read[place])).toEqual([...wants, ...renaming!]);
});

const kAsked = ["abilities", "privacy", "rules", "undo", "price", "deletes", "abilities"];

test.each<[Locale, ...questions: string[]]>([
  [
    "en",
    ...["What can you do?", "do you upload my files?", "how do I make a rule?", "How can I undo a sort?"],
    ...["is this free", "Will you delete anything?", "how do you rename photos?"],
  ],
  [
    "de",
    ...["Was kannst du alles?", "Lädst du meine Sachen irgendwo hoch?", "wie leg ich eine regel an"],
    ...[
      "Wie mache ich das rückgängig?",
      "kostet das was",
      "Löschst du Dateien?",
      "Kannst du auch umbenennen?",
    ],
  ],
  [
    "es",
    ...["¿Qué puedes hacer?", "¿Subes mis archivos a internet?", "como hago una regla"],
    ...["¿Cómo deshago los cambios?", "es gratis?", "¿Eliminas archivos?", "¿Cómo ordeno una carpeta?"],
  ],
  [
    "fr",
    ...[
      "Que peux-tu faire ?",
      "est ce que tu envoies mes fichiers sur internet",
      "comment je fais une règle",
    ],
    ...["Comment annuler un tri ?", "c'est gratuit ?", "Est-ce que tu supprimes des fichiers ?"],
    "Comment ranger un dossier ?",
  ],
  [
    "ko",
    ...["뭘 할 수 있어?", "내 파일 어디로 전송돼?", "규칙은 어떻게 만들어?", "되돌리기는 어떻게 해?"],
    ...["무료야?", "파일을 삭제하나요?", "정리는 어떻게 해?"],
  ],
  [
    "zh-CN",
    ...["你能做什么？", "你会上传我的文件吗？", "怎么建规则", "怎么撤销整理", "收费吗", "你会删除文件吗？"],
    "怎么整理文件夹？",
  ],
  [
    "zh-TW",
    ...["你能做什麼？", "你會上傳我的檔案嗎？", "怎麼建立規則", "怎麼復原整理", "要錢嗎", "你會刪除檔案嗎？"],
    "怎麼整理資料夾？",
  ],
])("in %s, what new people ask has a topic", (language, ...questions) => {
  const read = questions.map((question) => [question, readWish(question, { language })]);
  expect(read).toMatchObject(kAsked.map((about, place) => [questions[place], { intent: "help", about }]));
});

test.each<[Locale, string]>([
  ["en", "Add the date to my photos"],
  ["es", "ponle la fecha a las fotos"],
  ["fr", "Ajoute la date aux photos"],
])("in %s, %j is about photos alone", (language, message) => {
  expect(readNaming(message, "Documents", language)).toMatchObject({ media: "photo", onlyDates: true });
});

test.each<[Locale, string, Partial<ChatIntent>]>([
  ["en", "do the documents instead", { intent: "sort", folderHint: "Documents", stopFirst: true }],
  ["fr", "song.mp3 dans Chansons", { intent: "sort", folderPlace: true }],
  ["es", "mejor los documentos", { intent: "sort", folderHint: "Documents" }],
  ["es", "el escritorio no, los documentos", { intent: "sort", folderHint: "Documents" }],
  ["ko", "문서 폴더로 해줘", { intent: "sort", folderHint: "Documents", folderPlace: false }],
  ["zh-TW", "改整理文件", { intent: "sort", folderHint: "Documents" }],
  ["en", "looks wrong, forget it", { stop: true, cancelPlan: true }],
])("in %s, while a plan waits, %j is read rightly", (language, message, read) => {
  expect(readWish(message, { language, planWaits: true, isInFolder: true })).toMatchObject(read);
});

test.each<[Locale, string[], string[]]>([
  ["en", ["no, only the {}", "no, just the {}"], ["pictures", "photos", "music", "videos", "documents"]],
  ["de", ["Nein, nur die {}", "nee, bloß die {}"], ["Bilder", "Fotos", "Musik", "Videos", "Dokumente"]],
  ["es", ["no, solo {}", "no, únicamente {}"], ["las imágenes", "la música", "los vídeos", "los documentos"]],
  [
    "fr",
    ["non, seulement {}", "non, juste {}", "non, que {}", "que {}"],
    ["les images", "les musiques", "les vidéos", "les documents"],
  ],
  ["ko", ["아니, {}만", "아니요, {}만 해줘"], ["사진", "음악", "동영상", "문서"]],
  ["zh-CN", ["不,只要{}", "不，只整理{}", "不是，仅{}"], ["图片", "照片", "音乐", "视频", "文档"]],
  ["zh-TW", ["不,只要{}", "不，只整理{}", "不是，僅{}"], ["圖片", "照片", "音樂", "影片", "文件"]],
])("in %s, %j changes the plan that waits, and names no folder", (language, sentences, kinds) => {
  const said = sentences.flatMap((sentence) => kinds.map((kind) => sentence.replace("{}", kind)));
  const read = said.map((text) => {
    const { intent, stop, folderHint } = readWish(text, { language, planWaits: true, isInFolder: true });
    return { text, intent, stop, folderHint };
  });
  expect(read).toEqual(
    said.map((text) => ({ text, intent: "sort", stop: undefined, folderHint: undefined })),
  );
});

test.each<[Locale, ...string[]]>([
  ["en", "Undo what you've just done", "Undo the last operation", "Undo the last action"],
  [
    "en",
    "undo the previous sort",
    "undo the last two sorts",
    "undo both sorts",
    "revert the latest change",
    "take back the last 2 things you did",
  ],
  [
    "de",
    "Mach rückgängig, was du gerade gemacht hast",
    "Mach den letzten Vorgang rückgängig",
    "Mach die vorherige Sortierung rückgängig",
    "Mach die letzten 3 Änderungen rückgängig",
    "Mach die letzten zwei Schritte rückgängig",
  ],
  [
    "es",
    "Deshaz lo que acabas de hacer",
    "Deshaz la última operación",
    "Deshaz la última acción",
    "Deshaz los dos últimos cambios",
    "Deshaz la ordenación anterior",
  ],
  [
    "fr",
    "Annule ce que tu viens de faire",
    "Défais la dernière opération",
    "Annule la dernière opération",
    "Annule les deux derniers tris",
    "Annule le tri précédent",
  ],
  [
    "ko",
    "방금 한 것 취소해 줘",
    "마지막 작업을 되돌려 줘",
    "이전 정리를 취소해 줘",
    "마지막 두 번의 정리를 취소해 줘",
  ],
  ["zh-CN", "撤销你刚才做的", "撤销上一步操作", "撤销上一次整理", "撤销最近3次更改"],
  ["zh-TW", "復原你剛才做的", "復原上一步操作", "復原上一次整理", "復原前兩次整理"],
])("in %s, what was done last is undone", (language, ...messages) => {
  for (const message of messages)
    for (const planWaits of [false, true]) {
      const wish = readWish(message, { language, planWaits, isInFolder: true });
      expect({ message, term: undefined, ...wish }).toMatchObject({
        message,
        intent: "undo",
        isPlain: true,
        term: undefined,
      });
    }
});

test.each<[Locale, string, number | undefined]>([
  ["en", "undo the last two sorts", 2],
  ["en", "undo the last two", 2],
  ["en", "show what I can undo", undefined],
  ["en", "undo both", 2],
  ["en", "undo everything", undefined],
  ["de", "Mach die letzten 3 Änderungen rückgängig", 3],
  ["de", "Leg die zwei Dateien wieder zurück", undefined],
  ["es", "Deshaz los cuatro últimos cambios", 4],
  ["fr", "annule les deux dernières opérations", 2],
  ["ko", "마지막 두 번의 정리를 취소해 줘", 2],
  ["ko", "모두 되돌려 줘", undefined],
  ["zh-CN", "撤销最近三次更改", 3],
  ["zh-TW", "復原前兩次整理", 2],
])("in %s, %j is about so many changes: %s", (language, message, changes) => {
  const { intent, isPlain, changes: read } = readWish(message, { language });
  expect({ intent, isPlain, read }).toEqual({ intent: "undo", isPlain: true, read: changes });
});

test.each<[Locale, restores: string, undoes: string]>([
  ["en", "Restore a bit of order on my desktop", "Restore the old order on my desktop"],
  ["en", "Get my desktop back in order", "I don’t like this order, undo it"],
  ["de", "Stell auf dem Schreibtisch etwas Ordnung wieder her", "Stell die alte Ordnung wieder her"],
  ["es", "Restaura un poco de orden en mi escritorio", "Restaura el orden anterior"],
  ["fr", "Rétablis un peu d’ordre sur mon bureau", "Rétablis l’ancien ordre"],
  ["zh-CN", "恢复一下桌面的秩序", "恢复原来的秩序"],
  ["zh-TW", "恢復一下桌面的秩序", "恢復原來的秩序"],
])("in %s, %j asks for a sort, and %j for an undo", (language, restores, undoes) => {
  const sort = { intent: "sort", isPlain: true, folderHint: "Desktop" };
  expect(readWish(restores, { language })).toMatchObject(sort);
  expect(readWish(undoes, { language })).toMatchObject({ intent: "undo" });
});

// Kinds of files, though folders are called so, too.
test.each<[Locale, string, ...folders: string[]]>([
  ["en", "Sort the photos and videos in Downloads by year", "Downloads"],
  ["en", "Sort my photos and videos in Downloads by year", "Downloads"],
  ["en", "Sort my documents and the files on my desktop", "Documents", "Desktop"],
  ["en", "Sort the documents and videos in my Holidays folder", "Holidays"],
  ["en", "Sort the files in Downloads and Documents", "Downloads", "Documents"],
  ["de", "Sortiere meine Dokumente und Bilder in Downloads", "Downloads"],
  ["es", "Ordena las fotos y los vídeos de Descargas por año", "Downloads"],
  ["es", "Ordena mis documentos y fotos del escritorio", "Desktop"],
  ["fr", "Trie mes documents et photos du dossier Téléchargements", "Downloads"],
  ["ko", "다운로드에 있는 내 사진과 동영상을 연도별로 정리해 줘", "Downloads"],
  ["zh-CN", "按年份整理下载里我的照片和视频", "Downloads"],
])("in %s, %j is about %s", (language, message, folderHint, ...moreFolders) => {
  const folderNames = ["Desktop", "Documents", "Downloads", "Music", "Pictures", "Videos", "Holidays"];
  const read = { moreFolders: [], ...readWish(message, { language, folderNames }) };
  expect(read).toMatchObject({ intent: "sort", folderHint, moreFolders });
});

test.each<[Locale, string, string | undefined]>([
  ["en", "put the double files in Documents to one side", "Documents"],
  ["de", "leg die doppelten zur Seite", undefined],
  ["de", "Leg die doppelten Dateien in Dokumente beiseite", "Documents"],
  ["es", "Pon los duplicados de Documentos a un lado", "Documents"],
  ["fr", "mets les doublons de côté", undefined],
  ["fr", "mets les doublons à part", undefined],
  ["ko", "중복 파일을 따로 빼 줘", undefined],
  ["zh-CN", "把重复的文件放到一边", undefined],
  ["zh-TW", "把重複的檔案放到一邊", undefined],
])("in %s, %j sets duplicates aside, in %s", (language, message, folderHint) => {
  const read = { folderHint: undefined, folderPlace: false, ...readWish(message, { language }) };
  expect(read).toMatchObject({ intent: "sort", onlyCopies: true, folderHint, folderPlace: false });
});

test.each<[Locale, string, string]>([
  ["en", "tidy the Archive folder", "Archive"],
  ["en", "rename the scans in Receipts", "Receipts"],
  ["en", "sort what's in Invoices", "Invoices"],
  ["de", "Sortier die Dateien in Rechnungen nach Jahr", "Rechnungen"],
  ["es", "Ordena lo que hay en Facturas", "Facturas"],
  ["zh-CN", "整理发票里的文件", "发票"],
  ["fr", "renomme les fichiers de Documents", "Documents"],
  ["es", "organiza la carpeta Trabajo de Juan", "Trabajo de Juan"],
  ["ko", "뚝딱이 폴더 정리해줘", "뚝딱이"],
])("in %s, %j is about the folder %s", (language, message, folderHint) => {
  expect(readWish(message, { language, isInFolder: true })).toMatchObject({ folderHint, folderPlace: false });
});

// It is there, so its name is no wish.
test.each<[Locale, string, string]>([
  ["en", "sort the undo folder", "Undo"],
  ["en", "please sort Undo", "Undo"],
  ["en", "find duplicates in the undo folder", "Undo"],
  ["en", "find duplicates in the Old folder", "Old"],
  ["ko", "실행취소 폴더 정리해줘", "실행취소"],
  ["zh-CN", "整理撤销文件夹", "撤销"],
  ["en", "tidy up my scans", "My Scans"],
  ["en", "sort my download folder", "Download"],
  ["es", "ordena la carpeta ordenar por tipo", "Ordenar"],
  ["en", "sort the by year folder", "By year"],
  ["ko", "연도별 폴더 정리해줘", "연도별"],
  ["ko", "정리폴더 정리해줘", "정리"],
  ["en", "find duplicates in By type", "By type"],
  ["en", "sort the new folder by type", "New folder"],
  ["es", "ordena la nueva carpeta", "Nueva carpeta"],
  ["es", "busca duplicados en la carpeta Común", "Común"],
  ["ko", "새 폴더 정리해줘", "새 폴더"],
  ["zh-CN", "整理按年份文件夹", "按年份"],
])("in %s, %j is about the folder %s, which is there", (language, message, folderHint) => {
  const folderNames = [folderHint, "Downloads", "Documents"];
  expect(readWish(message, { language, folderNames })).toMatchObject({ intent: "sort", folderHint });
});

// Nor is a wish the name of a folder that is there.
test.each<[Locale, string, string, string | undefined]>([
  ["en", "sort my documents by year", "By year", "Documents"],
  ["en", "sort the folder by year", "By year", undefined],
  ["en", "sort folder Downloads", "Sort", "Downloads"],
  ["en", "sort all files in Downloads", "All files", "Downloads"],
  ["en", "I need to work, sort my downloads", "Work", "Downloads"],
  ["en", "sort my documents", "My documents", "Documents"],
  ["es", "ordena la carpeta, gracias", "Gracias", undefined],
  ["es", "ordena la carpeta por favor", "Por favor", undefined],
  ["ko", "종류별 폴더로 정리해줘", "종류별", undefined],
  ["ko", "종류별로 폴더 정리해줘", "종류별", undefined],
  ["ko", "폴더 정리해줘", "정리", undefined],
  ["zh-CN", "整理文件夹", "整理", undefined],
])("in %s, %j isn't about the folder %s", (language, message, name, folderHint) => {
  const folderNames = [name, "Downloads", "Documents"];
  const read = { folderHint: undefined, ...readWish(message, { language, folderNames, isInFolder: true }) };
  expect(read).toMatchObject({ intent: "sort", folderHint });
});

type Cases = [message: string, read: Partial<ChatIntent>][];
const stop = { stop: true, cancelPlan: false };
const cancel = { stop: true, cancelPlan: true };
const help = { intent: "help" } as const;
const sort = { intent: "sort" } as const;
const rule = { intent: "rule" } as const;

const kCases: Partial<Record<Locale, Cases>> = {
  de: [
    ["wo is die rechnung von dr. müller", { intent: "find", term: "rechnung von dr. müller" }],
    ["Dokumente aufräumen, aber Finger weg vom Ordner Steuer", { ...sort, folderHint: "Documents" }],
    ["Duplikate in den Downloads aufräumen", { ...sort, onlyCopies: true, folderHint: "Downloads" }],
    ["Stopp!", stop],
    ["Bitte hör auf", stop],
    ["Vergiss es", cancel],
    ["Mach das rückgängig", { intent: "undo" }],
    ["Stopp, leg alles wieder zurück", { intent: "undo", stopFirst: true }],
    ["Kannst du das rückgängig machen?", { intent: "undo" }],
    ["Wie mache ich eine Sortierung rückgängig?", help],
    ["Was kostet Quorva?", help],
    ["Wo finde ich die Einstellungen?", help],
    ["Wo ist meine Steuererklärung 2023?", { intent: "find", term: "Steuererklärung 2023" }],
    ["Such bitte „Mietvertrag neu“", { intent: "find", term: "Mietvertrag neu" }],
    ["Sortiere meine Downloads", { ...sort, folderHint: "Downloads" }],
    ["Könntest du die Rechnungen aufräumen?", { ...sort, folderHint: "Rechnungen" }],
    ["Verschiebe die PDFs nach Rechnungen", { ...sort, folderHint: "Rechnungen", folderPlace: true }],
    [
      "Pack die PDFs in Downloads in einen eigenen Ordner",
      { ...sort, folderHint: "Downloads", folderPlace: false },
    ],
    [
      "Räum auf, aber benenne nichts um und behalte doppelte",
      { ...sort, options: { rename: false, duplicates: false } },
    ],
    ["Räum auf, aber ohne Duplikate zu suchen", { ...sort, options: { duplicates: false } }],
    ["sort my Downloads", { ...sort, folderHint: "Downloads" }],
    ["Danke", help],
    ["Alles zurück", { intent: "undo" }],
    ["Das war keine gute Idee, mach alles wieder wie vorher", { intent: "undo", term: undefined }],
    ["Nimm das zurück", { intent: "undo" }],
    ["Gibt es doppelte Dateien?", { ...sort, onlyCopies: true }],
    ["Wo hast du den Mietvertrag hingetan?", { intent: "find", term: "Mietvertrag" }],
    ["Gib den Fotos bessere Namen", { intent: "rename" }],
    ["Leg neue Rechnungen immer nach Rechnungen", rule],
    ["Kannst du mir eine Regel für PDFs erstellen?", rule],
    ["Wie erstelle ich eine Regel?", help],
    ["Nichts verschieben, nur umbenennen", { intent: "rename" }],
    ["Benenne sie um, ohne sie zu verschieben", { intent: "rename" }],
    ["Benenne die Fotos um und sortiere alles ohne die Videos", { ...sort, intoFolders: true }],
    ["Kannst du bitte nach meinem Mietvertrag suchen?", { intent: "find", term: "Mietvertrag" }],
    ["Die Suche funktioniert nicht", help],
    ["Wohin hast du den Vertrag verschoben?", { intent: "find", term: "Vertrag" }],
  ],
  es: [
    ['Cambia los nombres de los archivos de "Impuestos 2024"', { folderHint: "Impuestos 2024" }],
    ["¿Dónde está la copia del DNI?", { intent: "find", term: "DNI" }],
    ["Ordena las descargas todas las semanas", rule],
    ["Para, por favor", stop],
    ["Olvídalo", cancel],
    ["Deshaz eso", { intent: "undo" }],
    ["¿Puedes devolver todo a su sitio?", { intent: "undo" }],
    ["¿Cómo deshago una ordenación?", help],
    ["que puedes hacer por mi", help],
    ["¿Mis archivos salen de mi ordenador?", help],
    ["¿Dónde está mi contrato de alquiler?", { intent: "find", term: "contrato de alquiler" }],
    ["Ordena mis Descargas por año", { ...sort, folderHint: "Downloads" }],
    ["Ordena todo, pero no renombres nada", { ...sort, options: { rename: false } }],
    ["Busca copias repetidas", { ...sort, onlyCopies: true }],
    ["A partir de ahora mueve los PDF a Facturas", rule],
    ["Cuando llegue una factura, ponla en Facturas", rule],
    ["Detenlo", stop],
    ["Devuélvelo todo", { intent: "undo" }],
    ["Búscame la factura de la luz", { intent: "find", term: "factura de la luz" }],
    ["¿Dónde he puesto el contrato?", { intent: "find", term: "contrato" }],
    ["¿Me ordenas las descargas?", { ...sort, folderHint: "Downloads" }],
    ["Organízame el escritorio", { ...sort, folderHint: "Desktop" }],
    ["Mete los PDF en una carpeta", { ...sort, intoFolders: true }],
    ["Renómbrame las fotos con la fecha", { intent: "rename" }],
    ["No muevas nada, solo renombra", { intent: "rename" }],
    ["¿Puedes buscar mi contrato?", { intent: "find", term: "contrato" }],
    ["¿Dónde pusiste el contrato?", { intent: "find", term: "contrato" }],
  ],
  fr: [
    ["Range documents mais touche pas au dossier Impôts", { ...sort, folderHint: "Documents" }],
    ["Arrête tout", stop],
    ["Laisse tomber", cancel],
    ["Annule ça", { intent: "undo" }],
    ["Remets tout à sa place", { intent: "undo" }],
    ["Comment annuler un rangement ?", help],
    ["Où est ma déclaration d’impôts ?", { intent: "find", term: "déclaration d'impôts" }],
    ["Range mes Téléchargements", { ...sort, folderHint: "Downloads" }],
    ["Peux-tu trier les photos par an ?", sort],
    ["Trouve les doublons", { ...sort, onlyCopies: true }],
    ["Range toujours les nouveaux PDF dans Factures", rule],
    ["Arrête tout de suite !", stop],
    ["Je ne retrouve plus mon passeport", { intent: "find", term: "passeport" }],
    ["Retrouve-moi la photo de Paul", { intent: "find", term: "photo de Paul" }],
    ["Où as-tu mis le devis ?", { intent: "find", term: "devis" }],
    ["Mets de l’ordre dans mes téléchargements", { ...sort, folderHint: "Downloads", folderPlace: false }],
    ["Fais le ménage sur mon bureau", { ...sort, folderHint: "Desktop" }],
    ["Donne de meilleurs noms à mes fichiers", { intent: "rename" }],
    ["Ne déplace rien, renomme seulement", { intent: "rename" }],
    ["Est-ce que tu peux ranger mes documents ?", { ...sort, folderHint: "Documents" }],
    ["Est-ce que vous pouvez trouver mon CV ?", { intent: "find", term: "CV" }],
    ["Annule mon abonnement", help],
    ["La recherche ne marche pas", help],
    ["Remets tout dans Téléchargements", { intent: "undo" }],
    ["Est-ce que Quorva lit mes fichiers ?", help],
    ["C’est le bazar sur mon bureau", { ...sort, folderHint: "Desktop" }],
    ["Tu as mis le bazar dans mes fichiers", { intent: "undo" }],
  ],
  ko: [
    ["문서 정리해줘 근데 세금 폴더는 건드리지 마", { ...sort, folderHint: "Documents" }],
    ["다운로드 중복 파일 정리", { ...sort, onlyCopies: true, folderHint: "Downloads" }],
    ["여권 사본 어디 있지?", { intent: "find", term: "여권 사본" }],
    ["다운로드에서 중복된 거 빼줘", { ...sort, folderHint: "Downloads", onlyCopies: true }],
    ["멈춰 주세요", stop],
    ["취소", cancel],
    ["실행 취소해 줘", { intent: "undo" }],
    ["전부 원래대로 되돌려 줘", { intent: "undo" }],
    ["정리를 어떻게 되돌리나요?", help],
    ["임대차 계약서는 어디 있어요?", { intent: "find", term: "임대차 계약서" }],
    ["제안서를 찾아 줘", { intent: "find", term: "제안서" }],
    ["다운로드를 연도별로 정리해 줘", { ...sort, folderHint: "Downloads" }],
    ["사진 정리해 줄래?", sort],
    ["송장을 폴더에 넣어 줘", { ...sort, intoFolders: true }],
    ["파일 이름에 날짜 넣어 줘", { intent: "rename" }],
    ["앞으로 새 PDF는 송장 폴더로 옮겨 줘", rule],
    ["파일명 바꿔 줘", { intent: "rename" }],
    ["정리한 거 취소해 줘", { intent: "undo" }],
    ["원래 상태로 돌려놔", { intent: "undo" }],
    ["바탕화면 좀 치워 줘", { ...sort, folderHint: "Desktop" }],
    ["똑같은 파일 있어?", { ...sort, onlyCopies: true }],
    ["계약서 어딨어?", { intent: "find", term: "계약서" }],
    ["설정 어디 있어?", help],
    ["검색이 안 돼요", help],
    ["옮기지 말고 이름만 바꿔 줘", { intent: "rename", options: { rename: true } }],
    ["이름은 바꾸지 말고 정리해 줘", { ...sort, options: { rename: false } }],
    ["계약서 좀 찾아 주실 수 있어요?", { intent: "find", term: "계약서" }],
    ["계약서 어디로 옮겼어?", { intent: "find", term: "계약서" }],
  ],
  "zh-CN": [
    ["清理图片里重复的照片", { ...sort, onlyCopies: true, folderHint: "Pictures" }],
    ["停！", stop],
    ["算了", cancel],
    ["撤销刚才的整理", { intent: "undo" }],
    ["怎么撤销？", help],
    ["我的租房合同在哪里？", { intent: "find", term: "租房合同" }],
    ["帮我找一下发票", { intent: "find", term: "发票" }],
    ["整理下载文件夹", { ...sort, folderHint: "Downloads" }],
    ["整理工作资料文件夹", { ...sort, folderHint: "工作资料" }],
    ["整理，但不要重命名", { ...sort, options: { rename: false } }],
    ["以后把新的PDF都放到发票文件夹", rule],
    ["停止", stop],
    ["取消整理", cancel],
    ["不用整理了", cancel],
    ["撤回", { intent: "undo" }],
    ["可以撤销刚才的整理吗？", { intent: "undo" }],
    ["整理后还能撤销吗？", help],
    ["能不能帮我整理一下桌面", { ...sort, folderHint: "Desktop" }],
    ["能不能整理照片？", help],
    ["桌面太乱了", { ...sort, folderHint: "Desktop" }],
    ["有重复文件吗？", { ...sort, onlyCopies: true }],
    ["合同放哪了", { intent: "find", term: "合同" }],
    ["我想找去年的照片", { intent: "find", term: "去年的照片" }],
    ["查一下租房合同在哪里", { intent: "find", term: "租房合同" }],
    ["给照片改个名字", { intent: "rename" }],
    ["不要整理，只重命名", { intent: "rename" }],
    ["搜索用不了", help],
    ["文件能找回来吗？", help],
    ["我的文件会去哪里？", { intent: "find", term: "" }],
    ["找请假条", { intent: "find", term: "请假条" }],
    ["找成绩", { intent: "find", term: "成绩" }],
    ["找budget.xlsx", { intent: "find", term: "budget.xlsx" }],
    ["能不能找到发票？", { intent: "find", term: "发票" }],
    ["你把合同放哪儿了？", { intent: "find", term: "合同" }],
    ["可以帮我找合同吗？", { intent: "find", term: "合同" }],
  ],
  "zh-TW": [
    ["下載項目依照月份分類", { ...sort, folderHint: "Downloads", isPlain: true }],
    ["三月的薪資單找不到", { intent: "find", term: "三月的薪資單" }],
    ["停！", stop],
    ["算了", cancel],
    ["復原剛才的整理", { intent: "undo" }],
    ["怎麼復原？", help],
    ["我的租屋合約在哪裡？", { intent: "find", term: "租屋合約" }],
    ["整理下載資料夾", { ...sort, folderHint: "Downloads" }],
    ["幫我把照片按年整理", sort],
    ["以後把新的 PDF 都放到發票資料夾", rule],
    ["停止", stop],
    ["取消整理", cancel],
    ["可以復原剛才的整理嗎？", { intent: "undo" }],
    ["能不能幫我整理一下桌面", { ...sort, folderHint: "Desktop" }],
    ["有重複檔案嗎？", { ...sort, onlyCopies: true }],
    ["合約放哪了", { intent: "find", term: "合約" }],
    ["不要整理，只重新命名", { intent: "rename" }],
    ["搜尋不能用", help],
    ["可以幫我找合約嗎？", { intent: "find", term: "合約" }],
  ],
};

test.each(
  Object.entries(kCases).flatMap(([language, cases]) =>
    cases.map(([message, read]) => [language as Locale, message, read] as const),
  ),
)("in %s, %j is read as %j", (language, message, said) => {
  const folderNames = ["Rechnungen", "工作资料"];
  expect({ term: undefined, ...readWish(message, { language, folderNames }) }).toMatchObject(said);
});

// Else it would begin another sort.
test.each([
  [
    "de",
    "Bitte nichts verschieben!",
    "Kannst du bitte aufhören?",
    "Hör auf zu sortieren",
    "Hör auf, Dateien zu verschieben",
    "Halte das Verschieben bitte an",
  ],
  ["es", "No muevas nada", "Deja de ordenar", "Para de mover archivos", "Detén la ordenación"],
  ["fr", "Ne range rien", "Arrête le rangement", "Arrête de déplacer les fichiers", "Stoppe le tri"],
  [
    "ko",
    "정리하지 마세요",
    "정리하지마",
    "사진은 정리하지마",
    "정리 중지해",
    "정리 그만해",
    "이동을 멈춰 줘",
  ],
  ["zh-CN", "停止整理", "别再移动了", "停止移动文件"],
  ["zh-TW", "停止整理", "不要再移動了", "停止移動檔案"],
] as const)("in %s, a sort can be stopped by its name", (language, ...texts) => {
  for (const text of texts) expect([text, readWish(text, { language })]).toMatchObject([text, stop]);
});

test("after a plan, what is nothing else changes the plan", () => {
  const situation = { language: "de", planWaits: true } as const;
  expect(readWish("Lieber ein Ordner pro Lieferant", situation)).toMatchObject(sort);
  expect(readWish("Gut, aber ohne die Fotos", situation)).toMatchObject(sort);
  expect(readWish("Warum so viele?", situation)).toMatchObject(help);
  expect(readWish("undo that", situation)).toMatchObject({ intent: "undo" });
  expect(readWish("Annule", { language: "fr", planWaits: true })).toMatchObject(cancel);
  expect(readWish("정리 취소해 줘", { language: "ko", planWaits: true })).toMatchObject(cancel);
});

test.each([
  ["de", "Vielen Dank!"],
  ["de", "Ja, mach das bitte"],
  ["de", "Passt so"],
  ["de", "Danke schön"],
  ["de", "Mach weiter"],
  ["de", "Hallo"],
  ["de", "Hilfe!"],
  ["de", "Lösche mein Konto"],
  ["es", "Cancela mi suscripción"],
  ["fr", "Supprime mon compte"],
  ["ko", "구독 취소해 줘"],
  ["zh-CN", "取消订阅"],
  ["zh-TW", "刪除我的帳號"],
  ["zh-CN", "以后再说"],
  ["es", "Sí, hazlo"],
  ["ko", "네, 좋아요"],
  ["zh-CN", "好的，应用吧"],
  ["zh-CN", "嗯，就这么办"],
  ["zh-CN", "是的，确定"],
  ["zh-TW", "可以"],
  ["es", "Muchas gracias"],
  ["fr", "Merci beaucoup !"],
  ["fr", "Oui, vas-y"],
  ["ko", "고마워요"],
  ["zh-CN", "谢谢"],
  ["zh-TW", "謝謝"],
] as const)("in %s, %j leaves a plan as it is", (language, text) => {
  expect(readWish(text, { language, planWaits: true })).toMatchObject(help);
});

test.each([
  ["en", "Yes, go ahead!", true],
  ["de", "Ja, mach das bitte", true],
  ["de", "Ja, aber ohne die Fotos", undefined],
  ["en", "yes, but by year", undefined],
  ["fr", "Merci beaucoup !", undefined],
] as const)("in %s, %j agrees to a plan: %s", (language, text, agrees) => {
  expect(readWish(text, { language, planWaits: true }).agrees).toBe(agrees);
});

test.each([
  ["zh-CN", "我的", "找"],
  ["ko", "해 줘 ", "찾아 "],
  ["de", "meine datei ", "suche "],
] as const)("in %s, a long message does not freeze the reader", (language, filler, find) => {
  expect(readWish(`${find}${filler.repeat(600)}x`, { language }).intent).toBe("find");
  expect(readWish(`${filler.repeat(600)}x`, { language }).stop).toBeFalsy();
});
