// The rules of the sort page that need no page.
import { expect, test } from "vitest";
import { findCodedNames } from "../../../../ui/pages/sort/logic/codedNames";
import { emptyFolders, fallbackIn, parseFolderList } from "../../../../ui/pages/sort/logic/destinations";
import { describeFiles } from "../../../../ui/pages/sort/logic/fileDescriptor";
import { isRateLimit, modelTrouble, recoveryKind } from "../../../../ui/plan/recovery";
import type { Engine } from "../../../../ui/state/ai.svelte";
import { matchSources } from "../../../../ui/pages/sort/logic/sourceMatching";

test.each([
  [" \n", []],
  ['["Photos", " Tax ", "", 2024]', ["Photos", "Tax", "2024"]],
  ["Photos, Tax\n\nJunk ,", ["Photos", "Tax", "Junk"]],
  ["[Photos, Tax]", ["[Photos", "Tax]"]],
  ["Tax/, /Tax, Tax / 2024", ["Tax", "Tax/2024"]],
  ["照片，税务、合同", ["照片", "税务", "合同"]],
])("the folder list %j", (text, folders) => expect(parseFolderList(text)).toEqual(folders));

test.each([
  [["Other", "Misc", "A"], "", "Misc"],
  [["Other", "Misc", "A"], "A", "A"],
  [["B", "A"], "Misc", "A"],
  [[], "A", ""],
])("of %j with %j chosen, what fits no folder goes to %j", (folders, chosen, fallback) => {
  expect(fallbackIn(folders, chosen)).toBe(fallback);
});

test("folders that get no file are told, but not those that stand for many", () => {
  const asked = ["Tax", "Work", "Archive/YEAR", "Photos/{place}", "YEAR/Letters", "Uncategorized", "Wor"];
  expect(emptyFolders(asked, ["Work/2024", "Work", "Archive", "Archive/2024"])).toEqual([
    "Tax",
    "Photos/{place}",
    "Wor",
  ]);
});

const kCoded = ["0042.pdf", "IMG_7.pdf", "scan (3).docx", "deadbeef2024.txt", "Document.pdf"];
test.each([
  ["half of them", [...kCoded, "a.txt", "b.txt", "c.txt", "d.txt", "e.txt"], "0042.pdf"],
  ["less than half", [...kCoded, "a.txt", "b.txt", "c.txt", "d.txt", "e.txt", "f.txt"], undefined],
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

const kFiles = ["x/a", "y/a", "b", "z/c"].map((path) => ({ name: path.at(-1)!, path: `/in/${path}` }));
test.each([
  ["x/a", "/in/x/a"],
  ["/in/b", "/in/b"],
  ["c", "/in/z/c"],
  ["a", undefined], // Two have this name.
  ["d", undefined],
])("a streamed row for %j means %j", (file, path) => {
  const match = () => matchSources([{ file }], kFiles, "/in")[0];
  if (path) expect(match()).toBe(path);
  else expect(match).toThrow("unambiguously");
});

test("what other rows have taken no longer competes for a name", () => {
  const rows = [{ file: "a" }, { file: "x/a" }];
  expect(matchSources(rows, kFiles, "/in")).toEqual(["/in/y/a", "/in/x/a"]);
});

test.each<[Engine, string, string]>([
  ["ollama", "Cannot connect to Ollama at http://127.0.0.1:11434.", "ollama_down"],
  ["ollama", "Ollama request timed out", "ollama_timeout"],
  ["lmstudio", "Error sending request for url", "lmstudio_down"],
  ["byok_openai", "Network error: connection refused", "provider_failed"],
  ["byok_openrouter", "402 Payment Required", "openrouter_topup"],
  ["byok_openai", "402 Payment Required", "provider_rejected"],
  ["byok_anthropic", "Provider unavailable: Invalid API key", "invalid_key"],
  ["byok_openai", "No API key configured for BYOK provider", "no_key"],
  ["lmstudio", "maximum context length exceeded", "provider_rejected"],
  ["ollama", "could not place invoice-4021.pdf", "provider_failed"],
])("%s: %s", (engine, error, kind) => expect(recoveryKind(engine, error)).toBe(kind));

const kRefusal =
  "LLM request failed: Request failed: 502 Bad Gateway: Request failed: 500 Internal Server Error";
test.each<[Engine, string, string]>([
  ["cloud", "LLM request failed: Network error: nothing answers there", "Quorva Cloud could not be reached."],
  [
    "ollama",
    "Chat LLM error: Provider unavailable: Cannot connect to Ollama at x",
    "Ollama isn't reachable.",
  ],
  ["byok_openai", 'Request failed: 401 Unauthorized: {"error":{}}', "Your OpenAI API key was rejected."],
  ["byok_openai", "Request failed: out of paper", "out of paper"],
  ["cloud", `${kRefusal}: `, "The language model failed to answer (500 Internal Server Error)."],
  [
    "cloud",
    "Request failed: 502 Bad Gateway: Network error: the connection was lost",
    "The language model failed to answer (502 Bad Gateway).",
  ],
  ["cloud", `${kRefusal}: {"error":"model requires more memory"}`, "model requires more memory"],
])("a person hears of %s: %s", (engine, error, text) => expect(modelTrouble(error, engine)).toContain(text));

test.each([
  ["HTTP 429: slow down", true],
  ["Rate limited, retry after 5s", true],
  ["could not place 14290.pdf", false],
  ["Request failed: 429 Too Many Requests: You exceeded your quota, check your billing details.", false],
])("%s", (error, isLimit) => expect(isRateLimit(error)).toBe(isLimit));
