// The rules of the sort page that need no page.
import { expect, test } from "vitest";
import { findCodedNames } from "../../../../ui/pages/sort/logic/codedNames";
import { emptyFolders, fallbackIn, parseFolderList } from "../../../../ui/pages/sort/logic/destinations";
import { describeFiles } from "../../../../ui/pages/sort/logic/fileDescriptor";

test.each([
  [" \n", []],
  ['["Photos", " Tax ", "", 2024]', ["Photos", "Tax", "2024"]],
  ["Photos, Tax\n\nJunk ,", ["Photos", "Tax", "Junk"]],
  ["[Photos, Tax]", ["[Photos", "Tax]"]],
  ["Tax/, /Tax, Tax / 2024", ["Tax", "Tax/2024"]],
  ["照片，税务、合同", ["照片", "税务", "合同"]],
])("the folder list %j", (text, folders) => expect(parseFolderList(text)).toEqual(folders));

test.each([
  [["A", "Other", "Misc"], undefined, "Other"],
  [["Arbeit", "ÜBRIGES"], undefined, "ÜBRIGES"],
  [["Other", "A"], "A", "A"],
  [["Other", "A"], "", ""],
  [["B", "A"], undefined, ""],
  [["B", "Other"], "Gone", "Other"],
  [[], "A", ""],
])("of %j with %j chosen, what fits no folder goes to %j", (folders, chosen, fallback) => {
  expect(fallbackIn(folders, chosen)).toBe(fallback);
});

test("folders that get no file are told, but not those that stand for many", () => {
  const asked = [
    "Tax",
    "Work",
    "Archive/YEAR",
    "Photos/{place}",
    "YEAR/Letters",
    "Tax {Year}",
    "Uncategorized",
    "Wor",
  ];
  expect(emptyFolders(asked, ["Work/2024", "Work", "Archive", "Archive/2024"])).toEqual([
    "Tax",
    "Photos/{place}",
    "Wor",
  ]);
});

const kCoded = ["0042.pdf", "IMG_7.pdf", "scan (3).docx", "deadbeef2024.txt", "Document.pdf"];
const kTelling = ["Rent.txt", "Tax 2023.txt", "Ann 1.txt", "Bob.txt", "CV.txt"];
test.each([
  ["half of them", [...kCoded, ...kTelling], "0042.pdf"],
  ["less than half", [...kCoded, ...kTelling, "Dora.txt"], undefined],
  ["too few", kCoded.slice(1), undefined],
  ["pictures", kCoded.map((name) => name.replace(/\.\w+$/, ".jpg")), undefined],
  ["a name without ending", ["/in/x.y/123", ...kCoded], "123"],
])("coded names: %s", (_, names, example) => expect(findCodedNames(names)?.example).toBe(example));

const kFile = { name: "a.pdf", path: "/in/x/a.pdf" };

test("the service hears of a file what is known, and nothing else", () => {
  const files = [
    kFile,
    { name: "a.pdf", path: "/in/a.pdf", createdAt: "0", modifiedAt: "1700000000", size: 0, summary: " " },
    {
      name: "b.jpg",
      path: "/in/b.jpg",
      extension: ".jpg",
      exifDatetimeOriginal: "2024:05:06 07:08:09",
      exifLocationCity: "Oslo",
      exifLocationCountry: "Norway",
      imageWidth: 100,
      finderTags: [],
      hasContent: false,
    },
  ];
  const flags = { contentRequired: false, allowFilenameOnly: true };
  expect(describeFiles(files, "/in/", flags)).toEqual([
    { name: "x/a.pdf", extension: "", parentFolder: "x", relativeDir: "x", ...flags },
    { name: "a.pdf", extension: "", modifiedDate: "2023-11-14", parentFolder: "in", ...flags },
    {
      name: "b.jpg",
      extension: ".jpg",
      exifDate: "2024-05-06",
      location: "Oslo, Norway",
      parentFolder: "in",
      ...flags,
    },
  ]);
});
