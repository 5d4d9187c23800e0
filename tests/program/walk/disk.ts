// The person's files during a walk. Each is known by its inode, so it is found wherever it goes, also among copies.
import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { write } from "../folder";

export interface Move {
  from: string;
  to: string; // The same for a file that stayed.
}

const kFolders = {
  Downloads: ["May bill.pdf", "beach.jpg", "song.mp3", "notes.txt", "old/notes.txt", "old/deep/film.mp4"],
  Letters: ["ann.txt", "ann copy.txt", "Größe.docx", "Invoice/a.pdf", "Invoices/b.pdf", "Documents/ann.txt"],
  Work: ["plan.xlsx", "logo.png", "backup.zip", "no extension", "tool/.git/HEAD", "tool/main.c"],
};

export class Disk {
  readonly folders: string[];
  readonly #root: string;
  readonly #known = new Map<number, { text: string; places: string[] }>(); // The newest place is the last.

  constructor(home: string) {
    this.#root = `${home}/Files`;
    for (const [folder, files] of Object.entries(kFolders)) {
      const texts = files.map((file) => [
        file,
        `This is ${folder}/${file.replace(" copy", "")}, by Ann Lee of Kestrel Mining Ltd`,
      ]);
      write(`${this.#root}/${folder}`, Object.fromEntries(texts));
    }
    this.folders = Object.keys(kFolders).map((folder) => `${this.#root}/${folder}`);
    this.changes({ mayCopy: true });
  }

  get files(): string[] {
    return [...this.#known.values()].map(({ places }) => places.at(-1)!);
  }

  earlierPlaces = (file: string): string[] =>
    [...this.#known.values()].find(({ places }) => places.at(-1) === file)?.places.slice(0, -1) ?? [];

  // Where each file was at the last look, and where it is. Throws when one is lost, damaged or doubled.
  changes({ mayCopy = false } = {}): Move[] {
    const now = this.#find();
    const moves = [...this.#known].map(([inode, { text, places }]) => {
      const [from, to] = [places.at(-1)!, now.get(inode)];
      if (!to || readFileSync(to, "utf8") !== text) throw new Error(`${from} is lost or damaged`);
      if (to !== from) places.push(to);
      return { from, to };
    });
    for (const [inode, path] of now) {
      if (this.#known.has(inode)) continue;
      if (!mayCopy) throw new Error(`${path} is one file too many`);
      this.#known.set(inode, { text: readFileSync(path, "utf8"), places: [path] });
    }
    return moves;
  }

  #find(): Map<number, string> {
    const paths = readdirSync(this.#root, { recursive: true, encoding: "utf8" });
    const all = paths.map((path) => join(this.#root, path)).map((path) => ({ path, facts: statSync(path) }));
    return new Map(all.filter(({ facts }) => facts.isFile()).map(({ path, facts }) => [facts.ino, path]));
  }
}

// "a (2).txt" is "a.txt" in a folder in which that name was taken.
export const unnumbered = (path: string) => path.replace(/( \(\d+\))+(?=(\.[^./]*)?$)/, "");

// Whether a file is back where it once lay.
export const isBack = (file: string, earlierPlaces: Disk["earlierPlaces"]) =>
  earlierPlaces(file).map(unnumbered).includes(unnumbered(file));
