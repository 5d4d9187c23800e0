// The person whose files these are. The program may take them elsewhere at any moment, so each deed finds its file
// anew, and is one go. `contents` and `homes` are what the laws judge the program by.
import * as fs from "node:fs";
import { dirname, join } from "node:path";
import type { Dice } from "../walk/dice";
import { filesIn } from "../watchedFolder";

const kFolders = ["", "", "", "Inbox", "Inbox/Old"];
const kNames = ["invoice.csv", "letter.txt", "letter.md", "memo.txt", "notes.md", "backup.zip", "song.mp3"];

export class Person {
  readonly contents: string[] = []; // What must be there; a text twice when the person has copied it.
  readonly homes = new Map<number, string[]>(); // By inode: where they have put the file, or one that it replaced.
  readonly words: string[] = []; // One in each text.

  constructor(
    readonly folder: string,
    readonly dice: Dice,
  ) {}

  // All but what was put away for good. A folder may vanish while it is read; then they look again.
  files = (): string[] => {
    try {
      return filesIn(this.folder).filter((file) => !/^(_Duplicates|Quorva Uploaded)\//.test(file));
    } catch {
      return this.files();
    }
  };
  paths = () => this.files().map(this.#path);

  // When its name is taken, it is the next version of that file.
  receive(name = this.dice.pick(kNames)) {
    const file = join(this.dice.pick(kFolders), name);
    if (fs.existsSync(this.#path(file))) return this.edit(file);
    return this.#create(file, this.#newText());
  }

  copy(file = this.dice.pick(this.files())) {
    if (!file) return undefined;
    const copy = file.replace(/(?=\.\w+$)/, " copy");
    const text = fs.readFileSync(this.#path(file), "utf8");
    // Three equal files are moved three times, and a fourth one would seem to go in circles.
    const isEnough = this.contents.filter((content) => content === text).length === 3;
    return isEnough || fs.existsSync(this.#path(copy)) ? undefined : this.#create(copy, text);
  }

  // As some editors save: into the file.
  edit(file = this.dice.pick(this.files())) {
    if (!file) return undefined;
    const open = fs.openSync(this.#path(file), "r+");
    this.#forget(fs.readFileSync(open, "utf8"));
    this.contents.push(this.#newText());
    fs.writeSync(open, this.contents.at(-1)!, 0);
    fs.closeSync(open);
    return file;
  }

  // As others do: a new file takes the place of the old one.
  replace(file = this.dice.pick(this.files())) {
    if (!file) return undefined;
    const aside = this.#path(`${file}~`);
    fs.renameSync(this.#path(file), aside);
    this.#create(file, this.#newText(), this.homes.get(fs.statSync(aside).ino));
    this.#forget(fs.readFileSync(aside, "utf8"));
    fs.rmSync(aside);
    return file;
  }

  #path = (file: string) => join(this.folder, file);

  // Each has a word that no other has, and all are of one length.
  #newText() {
    const word = `word${String(this.words.length).padStart(4, "0")}`;
    this.words.push(word);
    return `letter ${word} from Ann Lee of Kestrel Mining Ltd`;
  }

  #create(file: string, text: string, earlierHomes: string[] = []) {
    fs.mkdirSync(dirname(this.#path(file)), { recursive: true });
    fs.writeFileSync(this.#path(file), text, { flag: "wx" });
    this.homes.set(fs.statSync(this.#path(file)).ino, [...earlierHomes, file]);
    this.contents.push(text);
    return file;
  }

  #forget(text: string) {
    this.contents.splice(this.contents.indexOf(text), 1);
  }
}
