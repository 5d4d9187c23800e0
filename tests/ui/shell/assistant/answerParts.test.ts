import { expect, test } from "vitest";
import { answerParts } from "../../../../ui/shell/assistant/answerParts";

test.each([
  ["**[[navigate:/sort|Sort]]**", { kind: "page", text: "Sort", to: "/sort" }],
  ["[[navigate:/sort?folder=/home#top|Sort]]", { kind: "page", text: "Sort", to: "/sort#top" }],
  ["[[navigate://evil.example/sort|Sort]]", { kind: "text", text: "Sort" }],
  ["[[navigate:/files|Files]]", { kind: "text", text: "Files" }],
  ["[[external:https://bank.example@evil.example/|Bank]]", { kind: "outside", host: "evil.example" }],
  ["[[external:https://|Nowhere]]", { kind: "text" }],
  ["[[external:file:///etc/passwd|Read]]", { kind: "text", text: "[[external:file:///etc/passwd|Read]]" }],
  ["**<b>**", { kind: "bold", text: "<b>" }],
  [
    "**Open [[navigate:/sort|Sort]]**",
    { kind: "bold", text: "Open " },
    { kind: "page", text: "Sort", to: "/sort" },
  ],
])("%s", (answer, ...parts) => {
  expect(answerParts(answer, (path) => path === "/sort")).toMatchObject(parts);
});
