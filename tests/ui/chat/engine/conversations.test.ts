// Whose conversations are shown, and what two windows make of the same stored ones.
import { beforeEach, expect, test } from "vitest";
import { setSignedIn } from "../../../../ui/account/account.svelte";
import { Conversations } from "../../../../ui/chat/engine/conversations.svelte";
import { kStorageKey } from "../../../../ui/chat/engine/storage";

const signIn = (email: string) => setSignedIn({ token: email, refreshToken: "r", email });

function open() {
  const conversations = new Conversations();
  conversations.load();
  return conversations;
}

const titles = ({ all }: Conversations) => all.map(({ title }) => title);

beforeEach(() => {
  localStorage.clear();
  signIn("ann@example.org");
});

test("each person on a computer has their own conversations, in whichever letter case they sign in", () => {
  const older = { id: "c", title: "Older", createdAt: 1, updatedAt: 1, folder: null, messages: [] };
  localStorage.setItem(kStorageKey, JSON.stringify({ version: 1, conversations: [older], activeId: "c" }));
  const chat = open();
  expect(titles(chat)).toEqual([]);
  chat.claim();
  expect([titles(chat), chat.active?.title]).toEqual([["Older"], "Older"]);

  signIn("bob@example.org");
  chat.claim();
  expect([titles(chat), chat.active]).toEqual([[], undefined]);
  for (let count = 0; count < 31; ++count) chat.create(`Bob's ${count}`, null);
  chat.flush();

  signIn("Ann@Example.org");
  expect(titles(chat)).toEqual(["Older"]);
  signIn("bob@example.org");
  expect(titles(open())).toHaveLength(30);
});

test("two windows lose nothing of each other's, and what one deletes stays deleted", () => {
  const first = open();
  first.create("A", null);
  first.create("B", null);
  first.flush();
  const second = open();
  second.create("C", null);
  second.addLine(
    second.all.find(({ title }) => title === "A")!,
    "u",
    "Hello",
  );
  second.flush();

  first.remove(first.all.find(({ title }) => title === "B")!.id);
  first.flush();
  expect(titles(first).toSorted()).toEqual(["A", "C"]);
  expect(first.all.find(({ title }) => title === "A")!.messages).toHaveLength(1);

  second.open(null);
  second.flush();
  expect(titles(second).toSorted()).toEqual(["A", "C"]);
  expect(titles(open()).toSorted()).toEqual(["A", "C"]);
});
