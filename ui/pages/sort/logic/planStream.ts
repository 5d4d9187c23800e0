// A plan that Quorva's web service writes while one watches. Whatever goes wrong gives no plan, and the core's own
// planner takes over.
import type { PlannedFile, SortingPlan, SortingResult } from "../../../generated/commands";
import { askService } from "../../../account/webService";

export type Plan = Pick<SortingResult, "newFolders" | "sortingPlan" | "leftInPlace" | "message"> &
  Pick<Partial<SortingResult>, "messagePhrase">;

export async function streamPlan(
  request: object,
  signal: AbortSignal,
  show: (feed: PlannedFile[]) => void,
): Promise<Plan | undefined> {
  try {
    const body = JSON.stringify(request);
    const answer = await askService("/api/sorting-plan-stream/", { method: "POST", body, signal });
    if (!answer.ok || !answer.body) return undefined;
    const reader = new PlanReader();
    for await (const message of messagesIn(answer.body)) {
      if (message.error) return undefined;
      if (message.done && message.result) return toPlan(message.result);
      if (message.token && reader.add(message.token)) show([...reader.feed]);
    }
    return toPlan(JSON.parse(reader.text) as Loose);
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
      const row = toRow(parse(this.text.slice(this.#begin, this.#at + 1)) ?? {});
      if (row.file && row.targetFolder) this.feed.push({ file: row.file, target: row.targetFolder });
    }
  }
}

interface Message {
  token?: string;
  error?: unknown;
  done?: boolean;
  result?: Loose;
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

function parse(text: string): Loose | undefined {
  try {
    return JSON.parse(text) as Loose;
  } catch {
    return undefined;
  }
}

// The service writes its keys in one of two forms. From here on there is one.
type Loose = Record<string, any>;

function toPlan(plan: Loose): Plan {
  return {
    newFolders: plan["newFolders"] ?? plan["new_folders"] ?? [],
    sortingPlan: (plan["sortingPlan"] ?? plan["sorting_plan"]).map(toRow),
    leftInPlace: (plan["leftInPlace"] ?? plan["left_in_place"] ?? []).map((row: Loose) => ({
      ...toRow(row),
      reasonPhrase: row["reasonPhrase"],
    })),
    message: plan["message"] ?? null,
  };
}

function toRow(row: Loose): SortingPlan {
  return {
    file: row["file"],
    targetFolder: row["targetFolder"] ?? row["target_folder"] ?? "",
    rename: row["rename"] ?? row["renamed_file"] ?? row["newName"] ?? null,
    reason: row["reason"] ?? null,
    sourcePath: row["sourcePath"] ?? row["source_path"],
  };
}
