import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { call } from "../../../ui/bridge/bridge";
import { codeOf, errorText } from "../../../ui/bridge/failure";
import { phrases, type PhraseCode } from "../../../ui/generated/commands";
import { setLocale } from "../../../ui/text/language.svelte";
import { say, sayFailure } from "../../../ui/text/say";
import { refuse, startCore } from "../core";

test("a refusal keeps its kind, and is said with its facts", async () => {
  startCore({
    execute_undo: () =>
      refuse("In English", "undo.files_moving", { what: { code: "files.sort_moving", facts: {} } }),
  });
  const failure = await call("execute_undo", { sessionId: "s" }).catch((error: unknown) => error);
  expect(codeOf(failure)).toBe("undo.files_moving");
  expect(errorText(failure)).toBe("In English");
  expect(sayFailure(failure)).toBe(
    "A sort is still moving files. Wait for it to finish, then undo. Nothing was changed.",
  );
});

test("names stay on one line and are not filled in again; what these pages don't know is quoted", () => {
  const facts = { words: "a\n{words}" };
  expect(say("", { code: "system.failed", facts })).toBe("a {words}");
  expect(say("Newer words", { code: "moon.full" as PhraseCode, facts: {} })).toBe("Newer words");
  const cause = { code: "moon.full" as PhraseCode, facts: {} };
  expect(say("Full: newer words", { code: "system.failed", facts: { words: cause } })).toBe(
    "Full: newer words",
  );
  expect(say("Older words")).toBe("Older words");
});

test("what only a programmer understands stands behind a sentence for everybody", async () => {
  startCore({ get_setting: () => refuse("invalid args", "program.error", { details: "invalid args" }) });
  const failure = await call("get_setting", { key: "" }).catch((error: unknown) => error);
  expect(sayFailure(failure)).toBe("Something went wrong inside Quorva. Details: invalid args");
  expect(errorText(failure)).toBe("invalid args");
});

test("a cause begins small behind a colon, and as a sentence when it stands alone", async () => {
  startCore({ save_setting: () => null, get_setting: () => refuse("The disk is full", "system.disk_full") });
  await setLocale("fr");
  const cause = { code: "system.disk_full", facts: {} } as const;
  expect(say("", { code: "clio.silent", facts: { cause } })).toMatch(/\s: le disque est plein$/);
  const failure = await call("get_setting", { key: "" }).catch((error: unknown) => error);
  expect(sayFailure(failure)).toBe("Le disque est plein");
  await setLocale("en");
  const program = { code: "system.program_failed", facts: { program: "xdg-open" } } as const;
  expect(say("", program)).toBe("xdg-open failed");
});

const sources = ["src", "service"].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((path) => /\.(cpp|h)$/.test(path))
    .map((path) => ({ path: `${folder}/${path}`, text: readFileSync(`${folder}/${path}`, "utf8") })),
);

// One that is missing there could only be shown in English.
test("every phrase of the core is listed in its command table", () => {
  const declared = sources.flatMap(({ path, text }) =>
    path.startsWith("src/") ? [...text.matchAll(/^[^/\n]*constexpr Phrase k\w+\{\s*"([\w.]+)"/gm)] : [],
  );
  const listed = new Set(Object.keys(phrases).map((key) => key.replace(/\.(one|other)$/, "")));
  expect(declared.length).toBeGreaterThan(0);
  expect(declared.map(([, code]) => code!).filter((code) => !listed.has(code))).toEqual([]);
});
