import { beforeAll, expect, test } from "vitest";
import { titleFor } from "../../../../ui/chat/engine/titles";
import { readWish } from "../../../../ui/chat/requests/reader";
import { loadWords } from "../../../../ui/chat/requests/words";

beforeAll(() => loadWords("en"));

test("a conversation is called as its first message is written, with the quotes of its language", () => {
  const titled = (text: string) => titleFor(text, { intent: "help" });
  expect(titled("Suche Duplikate\n in „Dokumente“")).toBe("Suche Duplikate in „Dokumente“");
  expect(titled("¿qué hay en mis Descargas?")).toBe("¿Qué hay en mis Descargas?");
  expect(titled("please clean up my Desktop. It’s a mess")).toBe("Clean up Desktop");
  expect(titled("Hi there! Could you tidy my Downloads?")).toBe("Tidy Downloads?");
});

test("it is never called by words that nobody said", () => {
  const titled = (text: string) => titleFor(text, readWish(text));
  expect(titled("Where is my lease?")).toBe("Where did my lease go?");
  expect(titled("The scans still need a home. Put each where its like already is.")).toBe(
    "The scans still need a home",
  );
  expect(titled("undo what you did to the photos but keep the rest")).toBe(
    "Undo what you did to the photos but…",
  );
});
