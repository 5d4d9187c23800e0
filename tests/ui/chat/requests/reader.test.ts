import { beforeAll, expect, test } from "vitest";
import { readNaming, readWish, type ChatIntent } from "../../../../ui/chat/requests/reader";
import type { Situation } from "../../../../ui/chat/requests/sentence";
import { loadWords } from "../../../../ui/chat/requests/words";
import type { Locale } from "../../../../ui/text/form/locales";

beforeAll(() => loadWords("en"));

test.each<[string, ChatIntent["intent"], Situation?]>([
  ["", "help"],
  ["Ordne meine Bilder nach Jahr", "help"],
  ["how do I undo a sort?", "help"],
  ["how do I make a rule?", "help"],
  ["where can I change settings", "help"],
  ["where is the settings page", "help"],
  ["can it sort photos?", "help"],
  ["do my files get uploaded anywhere?", "help"],
  ["cancel my subscription", "help"],
  ["do you know where my lease is?", "find"],
  ["do you always move new files?", "help"],
  ["can I move my account?", "help"],
  ["Downloads folder?", "help"],
  ["undo that", "undo"],
  ["put everything back", "undo"],
  ["wait no put it all back how it was", "undo", { planWaits: true }],
  ["sort downloads, dont rename anything", "sort"],
  ["I liked it the way it was", "undo"],
  ["what did you do", "undo"],
  ["you moved my invoices to the wrong place", "undo"],
  ["return them to their original folders", "undo"],
  ["make a rule for invoices", "rule"],
  ["keep Downloads sorted from now on", "rule"],
  ["always move new invoices to Invoices", "rule"],
  ["do that automatically", "rule", { afterFind: true }],
  ["do that automatically", "help"],
  ["I can’t find my passport scan", "find"],
  ["find duplicates in Downloads", "sort"],
  ["can you find duplicates?", "sort"],
  ["could you tidy my desktop?", "sort"],
  ["photos by year", "sort"],
  ["my Downloads", "sort"],
  ["leave them where they are and sort the rest", "sort"],
  ["stop and sort Desktop", "sort"],
  ["only the pdfs", "sort", { planWaits: true }],
  ["only the pdfs", "help"],
  ["only the pdfs?", "help", { planWaits: true }],
  ["rename the photos with the date taken", "rename"],
  ["rename them, don’t move anything", "rename"],
  ["rename and sort into folders", "sort"],
])("%j asks for: %s %j", (message, intent, situation) => {
  expect(readWish(message, situation).intent).toBe(intent);
  expect(readWish(message, situation).stop).toBeFalsy();
});

test.each<[string, Partial<ChatIntent>]>([
  ["Stop.", { stop: true, cancelPlan: false }],
  ["ok, stop it please", { stop: true, cancelPlan: false }],
  ["no wait, not that", { stop: true, cancelPlan: false }],
  ["Don’t move anything!", { stop: true, cancelPlan: false }],
  ["hold on a second", { stop: true, cancelPlan: false }],
  ["never mind", { stop: true, cancelPlan: true }],
  ["cancel the plan", { stop: true, cancelPlan: true }],
  ["stop and undo the sort", { intent: "undo", stopFirst: true, complaint: false }],
  ["stop! undo it in my Downloads", { intent: "undo", stopFirst: true, folderHint: "Downloads" }],
  ["you made a mess", { intent: "undo", complaint: true }],
  ["where is my tax return", { intent: "find", term: "tax return" }],
  ["rename and sort into folders", { options: { rename: true } }],
])("%j is read as %j", (message, said) => {
  expect(readWish(message)).toMatchObject(said);
});

test.each<[string, string?, boolean?]>([
  ["sort my downloads by year", "Downloads", false],
  ["move the pdfs into Documents", "Documents", true],
  ["put the scans in Documents", "Documents", true],
  ["put the scans in Documents into a folder of their own", "Documents", false],
  ["sort what is in Documents", "Documents", false],
  ["move to Pictures what lies on the desktop", "Desktop", false],
  ["tidy the download folder", "Downloads", false],
  ["tidy the download", "download", false],
  ["sort Music", "Music", false],
  ["sort music", "Music", false],
  ['sort "~/My Papers/" by year', "~/My Papers", false],
  ["move them to /mnt/Disk/Scans/.", "/mnt/Disk/Scans", true],
  ["sort by year and/or month"],
  ["rename the photos in ~/pictures/Holiday Rome by date", "~/Pictures/Holiday Rome", false],
  ["sort Documents old", "Documents old", false],
  ["sort my pictures thoroughly", "Pictures", false],
  ['put the bills into "Home"'],
  ["sort the files in tax papers", "Tax Papers", false],
  ["sort the tax folder", "Tax", false],
  ["sort the files in taxes", "taxes", false],
  ["sort the files in HR", "HR", false],
  ["where is the bill in my Downloads"],
])("%j names the folder %s (as a place: %s)", (message, hint, isPlace) => {
  const { folderHint, folderPlace } = readWish(message, { folderNames: ["Tax", "Tax Papers", "HR"] });
  expect([folderHint, folderPlace]).toEqual([hint, isPlace]);
});

test.each([
  ["where is “the Lease.pdf”?", "the Lease.pdf"],
  ["where did my tax return go?", "tax return"],
  ["where did I put the file called Budget 2024", "Budget 2024"],
  ["what happened to the invoice you moved yesterday?", "invoice"],
  ["my passport scan is missing", "passport scan"],
  ["where is it? I lost my lease", "lease"],
  ["where are my files", ""],
])("%j looks for %j", (message, term) => {
  expect(readWish(message)).toMatchObject({ intent: "find", term });
});

test.each<[Locale, string, Partial<ChatIntent>, boolean?]>([
  ["ko", "바탕화면 말고 문서", { intent: "sort", folderHint: "Documents" }, true],
  ["ko", "로마 여행 폴더 정리해 줘", { intent: "sort", folderHint: "로마 여행" }],
  ["de", "Sortier die Fotos in Bilder/Kroatien 2022", { folderHint: "Bilder/Kroatien 2022" }],
  ["zh-CN", "证件照在哪儿", { intent: "find", term: "证件照" }],
  ["en", "Wait, what about the desktop?", { intent: "sort", folderHint: "Desktop" }, true],
  ["en", "Forget it, that's too risky", { stop: true, cancelPlan: true }, true],
  ["en", "No, the one for Anna", { stop: undefined }, true],
  ["en", "Perfect, just what I meant", { agrees: true }, true],
  ["en", "My downloads are bonkers", { intent: "sort", folderHint: "Downloads", isPlain: false }],
  ["en", "Put the date on my photos", { intent: "rename" }],
  ["en", "Just the videos this time", { folderHint: undefined }, true],
  ["en", "Leave Anna's stuff alone", { intent: "sort" }, true],
  ["en", "New downloads should be sorted at once", { intent: "rule" }],
  ["es", "A mis documentos les falta orden", { folderHint: "Documents", folderPlace: false }],
  ["de", "Was liegt in Dokumente doppelt rum?", { intent: "sort", onlyCopies: true }],
  ["en", "Sort everything but not what is in Documents", { folderHint: undefined }, true],
  ["fr", "non, laisse aussi les photos", { intent: "sort", folderHint: undefined }, true],
  ["de", "die Bilder auch nicht anfassen", { intent: "sort", folderHint: undefined }, true],
  ["zh-CN", "不，照片也别动", { intent: "sort", folderHint: undefined }, true],
])("in %s, %j is read as %j behind a plan: %s", async (language, message, said, planWaits = false) => {
  await loadWords(language);
  const read = readWish(message, { language, planWaits, isInFolder: planWaits });
  expect({ folderHint: undefined, stop: undefined, ...read }).toMatchObject(said);
});

// One word decides nothing: all of them do.
test.each<[string, Partial<ChatIntent>, Situation?]>([
  ["Find a good structure for my documents", { intent: "sort", folderHint: "Documents" }],
  ["Restore some order in my Downloads", { intent: "sort", folderHint: "Downloads" }],
  ["I have to get back to my landlord, find her letter", { isPlain: false }],
  ["Undo only the one with the lease", { intent: "undo", isPlain: false }],
  ["Don't move the PDFs", { intent: "sort", stop: undefined }, { planWaits: true }],
  ["Sort the documents and the desktop", { folderHint: "Documents", moreFolders: ["Desktop"] }],
  ["Sort the folder Undo", { intent: "sort", folderHint: "Undo" }],
  ["Put the pictures into their own folder", { intent: "sort", folderHint: undefined }, { planWaits: true }],
  [
    "And the videos into their own folder, too",
    { intent: "sort", folderHint: undefined },
    { planWaits: true },
  ],
  ["There are too many folders in Documents, merge them", { intent: "sort", isPlain: false }],
  ["Sort Documents into folders", { intent: "sort", isPlain: true }],
  ["Undo what you did to the photos, keep the rest", { intent: "undo", isPlain: false }],
  ["Not the desktop the documents", { intent: "sort", folderHint: "Documents" }, { planWaits: true }],
  ["Put the pictures into their own folder", { intent: "sort", folderHint: "Pictures" }],
  [
    "Sort the photos by year and move the music to the folder Taxes",
    { folderHint: "Taxes", folderPlace: true },
    { planWaits: true },
  ],
  ["Now sort my Pictures folder", { intent: "sort", folderHint: "Pictures" }, { planWaits: true }],
])("%j is read as %j after %j", (message, said, situation) => {
  expect({ folderHint: undefined, stop: undefined, ...readWish(message, situation) }).toMatchObject(said);
});

// An arrow says what goes where, and only a model can follow that. Folders are called like kinds of files, or wishes.
test.each(["->", "=>", "-->", "→"])("names with %j between them are read as names", (arrow) => {
  const names = ["Bert", "Bills", "Pics", "Documents", "archive", "Undo", "Sorted", '"Notes"', "~/G/Music"];
  const pairs = names.flatMap((from) => names.map((to) => `${from} ${arrow} ${to}`));
  const frames = ["{}", "In ~/G: {}", "In ~/G {}", "Move {}", "In ~/G: {}, Letters->Clients"];
  const cases = frames.flatMap((frame) => pairs.map((pair) => [frame, frame.replace("{}", pair)] as const));
  for (const folderNames of [[], ["Bert", "Bills", "Undo", "G"]])
    for (const [frame, text] of cases) {
      const wish = readWish(text, { folderNames });
      expect([text, wish]).toEqual([text, readWish(frame.replace("{}", "Ann -> Nora"), { folderNames })]);
      expect([text, wish.isPlain ?? false]).toEqual([text, false]);
    }
  expect(readWish(`Downloads ${arrow} by year`)).toMatchObject({ folderHint: "Downloads", isPlain: true });
});

test.each([
  ["sort by year", {}],
  ["add the date to their names", { rename: true }],
  ["sort, but don’t rename", { rename: false }],
  ["keep the original file names", { rename: false }],
  ["tidy up and give the files clearer names", { rename: true }],
  ["sort, but don’t give them new names", { rename: false }],
  ["dedupe it, subfolders too", { duplicates: true, subfolders: true }],
  ["ignore duplicates", { duplicates: false }],
  ["only the loose files", { subfolders: false }],
  ["leave the subfolders alone", { subfolders: false }],
])("%j sets %j and no other option", (message, said) => {
  expect(readWish(message, { planWaits: true }).options).toStrictEqual(said);
});

test.each([
  ["Find duplicates in Documents", true],
  ["dedupe my Downloads, subfolders too", true],
  ["find duplicates and sort the rest", false],
  ["sort into folders, ignore duplicates", false],
  ["find my tax return", false],
  ["clean up the duplicates in Downloads", true],
  ["tidy Downloads with the duplicates set aside", false],
  ["put the double ones to one side", true],
  ["tidy up my desktop and put the double ones to one side", false],
])("%j is about exact copies only: %s", (message, isOnly) => {
  expect(readWish(message).onlyCopies ?? false).toBe(isOnly);
});

test.each([
  ["rename the Pictures with the date taken, don't move them", true, undefined, "taken"],
  ["add the creation date to the names of my videos", true, "video", "created"],
  ["rename photos and clips by date", true, "both", undefined],
  ["rename photos and clips after their subject", false, "both", undefined],
  ["rename photos by day and place", false, "photo", undefined],
])("in Pictures, %j asks only for dates: %s", (wish, ...said) => {
  const { onlyDates, media, dateSource } = readNaming(wish, "Pictures");
  expect([onlyDates, media, dateSource]).toEqual(said);
});

test.each([
  ["de", "Benenne die Fotos nach Aufnahmedatum um", "Benenn die Fotos nach Aufnahmedatum und Ort um"],
  ["es", "Renombra las fotos y vídeos con la fecha", "Renombra las fotos por fecha y lugar"],
  ["de", "Schreib das Datum in die Namen", "Benenne alles nach Kunde und Monat um"],
  ["fr", "Renomme les photos avec la date", "Renomme les photos par lieu et date"],
  ["ko", "사진 이름에 날짜를 넣어줘", "사진 이름을 날짜와 장소로 바꿔줘"],
  ["zh-CN", "把照片和视频的文件名加上日期", "用日期和地点重命名照片"],
  ["zh-TW", "在檔名中加上日期", "用客戶名稱重新命名檔案"],
] as const)("in %s, %j asks only for dates, and %j for more", async (language, ...wishes) => {
  await loadWords(language);
  expect(wishes.map((wish) => readNaming(wish, "", language).onlyDates)).toEqual([true, false]);
});

// Tried on the whole text, the stop patterns would not end in a lifetime.
test("a long message does not freeze the router, and only its beginning counts", () => {
  expect(readWish(`stop ${"moving files ".repeat(100)}x`).stop).toBeFalsy();
  expect(readWish(`where is ${"go ".repeat(600)}x`).intent).toBe("find");
  expect(readWish(`${"la ".repeat(700)}undo`).intent).toBe("help");
});

test("a plan can be refused in another language than the page's", async () => {
  await loadWords("fr");
  for (const planWaits of [true, false])
    expect(readWish("Non merci", { language: "en", planWaits }).cancelPlan ?? false).toBe(planWaits);
});

test.each([
  ["en", "no, all fine, thank you", true],
  ["en", "No, it looks good, thanks", true],
  ["en", "no thanks", false],
  ["en", "ok, cancel that", false],
  ["en", "no, forget it", false],
  ["de", "nö, passt so, danke", true],
  ["de", "Nein, alles gut, danke!", true],
  ["de", "nein, doch nicht", false],
  ["fr", "non c'est bon, merci", true],
  ["fr", "non merci", false],
  ["es", "no, está perfecto, gracias", true],
  ["es", "no gracias", false],
  ["ko", "아니요, 좋아요. 감사합니다", true],
  ["ko", "아니요, 취소해 주세요", false],
] as const)("in %s a plan that waits stays after %j: %s", async (language, message, stays) => {
  await loadWords(language);
  expect(readWish(message, { language, planWaits: true }).stop ?? false).toBe(!stays);
});

test.each<[string, Locale]>([
  ["no, the other one", "en"],
  ["nein, die andere", "de"],
  ["non, l'autre", "fr"],
  ["no, el otro", "es"],
])("%j asks for something, and cancels nothing", async (text, language) => {
  await loadWords(language);
  expect(readWish(text, { language, planWaits: true }).stop).toBeUndefined();
});

// A folder of that name exists.
test.each<[Locale, string, string, string | undefined]>([
  ["de", "Typ", "alles nach Typ", undefined],
  ["de", "Jahr", "Bitte alles nach Jahr", undefined],
  ["en", "New folder", "put the PDFs into a new folder", undefined],
  ["en", "New folder", "new folder for each year, please", undefined],
  ["en", "New folder", "Same thing with New folder", "New folder"],
  ["en", "New folder", "I'd like New folder done by year", "New folder"],
  ["de", "Ordner", "leg alles in einen Ordner", undefined],
])("in %s, beside a folder %j, %j names %s", async (language, name, message, hint) => {
  await loadWords(language);
  const situation = { language, folderNames: [name], planWaits: true, isInFolder: true };
  expect(readWish(message, situation).folderHint).toBe(hint);
});

test("a desktop that is called so on the disk is put back as a folder, also while one is open", async () => {
  await loadWords("fr");
  const situation = { language: "fr", folderNames: ["Bureau"], isInFolder: true } as const;
  const wish = readWish("Remets mon bureau comme avant", situation);
  expect(wish).toMatchObject({ intent: "undo", isPlain: true, folderHint: "Bureau" });
  expect(wish.term).toBeUndefined();
});

// "How" is no place, and "these" are the files of the folder that is open.
test.each<[Locale, string, whenOpen: string | undefined, whenNot: string | undefined]>([
  ["en", "Sort these by song", undefined, undefined],
  ["en", "split them by picture", undefined, undefined],
  ["en", "Sort my downloads by song", "Downloads", "Downloads"],
  ["en", "Sort these songs by artist", undefined, "Music"],
  ["en", "Sort these covers by band", undefined, undefined],
  ["en", "Tidy these up, photos first", undefined, "Pictures"],
  ["en", "This is great! Now sort Documents", "Documents", "Documents"],
  ["en", "Tidy this Covers folder", "Covers", "Covers"],
  ["en", "Sort my songs", "Music", "Music"],
  ["en", "Sort the photos by year", "Pictures", "Pictures"],
  ["en", "Sort every photo by year", "Pictures", "Pictures"],
  ["es", "Ordena esto en canciones y portadas", undefined, "Music"],
  ["es", "Ordena lo que hay en Documentos y Descargas", "Documents", "Documents"],
])("in %s, %j is about %s while a folder is open, and else about %s", async (language, message, ...hints) => {
  await loadWords(language);
  const read = [true, false].map((isInFolder) =>
    readWish(message, { language, isInFolder, folderNames: ["Tracks", "Covers"] }),
  );
  expect(read.map(({ folderHint }) => folderHint)).toEqual(hints);
});
