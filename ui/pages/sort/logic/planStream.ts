// What a language model answers about a sort, by way of Quorva's web service, while one watches. The core makes a plan
// of it. Whatever goes wrong gives no answer, and the core asks by itself.
import type { PlannedFile } from "../../../generated/commands";
import { askService } from "../../../account/webService";

export async function watchAnswer(
  request: object,
  signal: AbortSignal,
  show: (feed: PlannedFile[]) => void,
): Promise<string | undefined> {
  try {
    const body = JSON.stringify(request);
    const answer = await askService("/api/sorting-plan-stream/", { method: "POST", body, signal });
    if (!answer.ok || !answer.body) return undefined;
    const reader = new PlanReader();
    for await (const message of messagesIn(answer.body)) {
      if (message.error) return undefined;
      if (message.token && reader.add(message.token)) show([...reader.feed]);
      if (message.written) break;
      if (message.done) return reader.text || JSON.stringify(message.result);
    }
    return reader.text || undefined;
  } catch (failure) {
    if (!signal.aborted) console.warn("[sort] no streamed plan:", failure);
    return undefined;
  }
}

// Finds the rows of a plan in its JSON text while that is still being written.
export class PlanReader {
  text = "";
  readonly feed: PlannedFile[] = [];
  #at = -1; // Before the list of rows has begun.
  #depth = 0;
  #begin = 0;
  #isQuoted = false;

  // Answers whether there are new rows.
  add(piece: string): boolean {
    this.text += piece;
    if (this.#at < 0) {
      const list = /"sorting(?:P|_p)lan"[^[]*\[/.exec(this.text);
      if (!list) return false;
      this.#at = list.index + list[0].length;
    }
    const known = this.feed.length;
    for (; this.#at < this.text.length; ++this.#at) this.#read(this.text[this.#at]!);
    return this.feed.length > known;
  }

  #read(character: string) {
    if (this.#isQuoted) {
      if (character === "\\") ++this.#at; // What follows it ends nothing.
      if (character === '"') this.#isQuoted = false;
    } else if (character === '"') {
      this.#isQuoted = true;
    } else if (character === "{") {
      if (this.#depth++ === 0) this.#begin = this.#at;
    } else if (character === "}" && --this.#depth === 0) {
      const row = parse(this.text.slice(this.#begin, this.#at + 1)) as Row | undefined;
      const target = row?.targetFolder || row?.target_folder;
      if (row?.file && target) this.feed.push({ file: row.file, target });
    }
  }
}

interface Row {
  file?: string;
  targetFolder?: string;
  target_folder?: string;
}

interface Message {
  token?: string;
  error?: unknown;
  written?: boolean; // All tokens have come. Not every service tells.
  done?: boolean;
  result?: unknown; // The plan that the service has made of them.
}

async function* messagesIn(body: ReadableStream<BufferSource>): AsyncGenerator<Message> {
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  try {
    for (let rest = ""; ;) {
      const { done, value = "" } = await reader.read();
      const lines = (rest + value).split("\n");
      rest = lines.pop()!;
      for (const line of lines) {
        const message = line.startsWith("data: ") && parse(line.slice(6));
        if (message) yield message;
      }
      if (done) return;
    }
  } finally {
    void reader.cancel().catch(() => {}); // What comes after enough was read, nobody needs.
  }
}

function parse(text: string): object | undefined {
  try {
    return JSON.parse(text) as object;
  } catch {
    return undefined;
  }
}
