import { expect, test } from "vitest";
import { titleFor } from "../../../../ui/chat/engine/titles";

test("a conversation is called as its first message is written, with the quotes of its language", () => {
  const titled = (text: string) => titleFor(text, { intent: "help" });
  expect(titled("Suche Duplikate\n in „Dokumente“")).toBe("Suche Duplikate in „Dokumente“");
  expect(titled("¿qué hay en mis Descargas?")).toBe("¿Qué hay en mis Descargas?");
  expect(titled("please clean up my Desktop. It’s a mess")).toBe("Clean up Desktop");
});
