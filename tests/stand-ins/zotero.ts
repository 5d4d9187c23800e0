// A server that plays Zotero's Web API, with one person's library. It refuses what the real one refuses.
//
//   const zotero = await new Zotero().listen();
//   const thesis = zotero.addCollection("Thesis");
//   const quorva = await startQuorva(home, { endpoints: zotero.endpoints });   // The person pastes `zotero.key`.
import { randomBytes, randomInt } from "node:crypto";
import { WebServer, type WebReply, type WebRequest } from "./web_server";

export type ZoteroObject = { key: string } & Record<string, any>;
type Failure = { code: number; message: string };

const kUser = 475425;
const kLetters = "23456789ABCDEFGHIJKLMNPQRSTUVWXYZ";
const kKey = new RegExp(`^[${kLetters}]{8}$`);

const newKey = () => Array.from({ length: 8 }, () => kLetters[randomInt(kLetters.length)]).join("");
const bad = (message: string, code = 400): Failure => ({ code, message });

export class Zotero extends WebServer {
  key = randomBytes(12).toString("hex");
  readonly readOnlyKey = randomBytes(12).toString("hex");
  readonly collections = new Map<string, ZoteroObject>();
  readonly items = new Map<string, ZoteroObject>();
  refuses = (_: ZoteroObject) => false; // One object of a write, whose reply is 200 all the same.

  #version = 0; // Of the whole library.
  readonly #writeTokens = new Set<unknown>();

  get endpoints() {
    return `zotero=${this.url}`;
  }

  addCollection(name: string, parentCollection: string | false = false, facts = {}) {
    const key = newKey();
    this.collections.set(key, { key, name, parentCollection, ...facts });
    return key;
  }

  // As the person sees them: each with the names of its collections, and the paths of its attachments.
  papers() {
    const all = [...this.items.values()];
    return all
      .filter(({ itemType }) => itemType !== "attachment")
      .map((item) => ({
        ...(item as { title: string; DOI: string } & ZoteroObject),
        collections: (item["collections"] as string[])
          .map((key) => this.collections.get(key)!["name"])
          .sort(),
        files: all.filter(({ parentItem }) => parentItem === item.key).map(({ path }) => path as string),
      }));
  }

  protected answer(request: WebRequest): WebReply {
    const { method, path, headers, query } = request;
    const key = headers["zotero-api-key"];
    const write = key === this.key;
    if (headers["zotero-api-version"] !== "3") return { status: 400 };
    if (!write && key !== this.readOnlyKey) return { status: 403, body: "Invalid key" };
    if (path === "/keys/current") {
      return {
        status: 200,
        body: {
          userID: kUser,
          username: "annlee",
          access: { user: { library: true, ...(write && { write }) } },
        },
      };
    }
    const kind = new RegExp(`^/users/${kUser}/(collections|items)(/top)?$`).exec(path)?.[1] as
      "collections" | "items" | undefined;
    if (!kind) return { status: 404 };
    if (method === "POST")
      return write ? this.#write(kind, request) : { status: 403, body: "Write access denied" };
    const start = Number(query.get("start") ?? 0);
    const wanted = query.get("itemKey")?.split(",");
    if (wanted && wanted.length > 50) return { status: 400, body: "Too many keys" };
    const isAsked = ({ key, itemType }: ZoteroObject) =>
      wanted?.includes(key) ?? !(path.endsWith("/top") && itemType === "attachment");
    const all = [...this[kind].values()].filter(isAsked);
    const page = all.slice(start, start + Math.min(Number(query.get("limit") ?? 25), 100));
    return {
      status: 200,
      headers: { "Total-Results": String(all.length) },
      body: page.map((data) => ({ key: data.key, data })),
    };
  }

  #write(kind: "collections" | "items", { body, headers }: WebRequest): WebReply {
    const objects = JSON.parse(body) as ZoteroObject[];
    if (!Array.isArray(objects) || objects.length === 0) return { status: 400 };
    if (objects.length > 50) return { status: 413 };
    const token = headers["zotero-write-token"];
    if (token && this.#writeTokens.has(token)) return { status: 412, body: "Write token already used" };
    this.#writeTokens.add(token);

    const successful: Record<number, object> = {};
    const failed: Record<number, Failure> = {};
    objects.forEach((change, index) => {
      const object: ZoteroObject = { ...this[kind].get(change.key), ...change };
      const failure =
        this.#faultOfKey(kind, object) ??
        (kind === "items" ? this.#faultOfItem(object) : this.#faultOfCollection(object));
      if (failure || this.refuses(object)) return void (failed[index] = failure ?? bad("Refused", 500));
      const key = object.key ?? newKey();
      this[kind].set(key, { ...object, key, version: ++this.#version });
      successful[index] = { key, data: object };
    });
    return { status: 200, body: { successful, unchanged: {}, failed } };
  }

  #faultOfKey(kind: "collections" | "items", { key, version }: ZoteroObject) {
    if (key === undefined) return undefined;
    if (!kKey.test(key)) return bad("Invalid key");
    if (version === undefined) return bad("An own key needs a version", 428);
    const present = this[kind].get(key)?.["version"] ?? 0;
    return version === present
      ? undefined
      : bad(`The object has been modified since version ${version}`, 412);
  }

  #faultOfCollection({ name, parentCollection }: ZoteroObject) {
    if (!name || [...name].length > 255) return bad("A name has 1 to 255 characters");
    return parentCollection && !this.collections.has(parentCollection)
      ? bad("Parent not found", 409)
      : undefined;
  }

  #faultOfItem({ itemType, creators = [], collections = [], parentItem, linkMode, path }: ZoteroObject) {
    if (itemType === "attachment") {
      if (linkMode !== "linked_file" || !path) return bad("Invalid link");
      return this.items.has(parentItem) ? undefined : bad("Parent not found", 409);
    }
    if (itemType !== "journalArticle") return bad("Invalid item type");
    if (creators.some((creator: ZoteroObject) => !creator["creatorType"])) return bad("No creatorType");
    return collections.every((key: string) => this.collections.has(key))
      ? undefined
      : bad("Collection not found", 409);
  }
}
