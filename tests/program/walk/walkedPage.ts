// What the random walk must know of a page. Each file in pages/ exports one as its default, and is found by itself.
import type { Page } from "playwright-core";
import type { Quorva } from "../quorva";
import type { Dice } from "./dice";

// Whether a file may go from one path to the other, or stay (`from === to`), if the button does its work.
export type Announced = (from: string, to: string) => boolean;

interface View {
  page: Page;
  quorva: Quorva;
  folders: string[]; // The person's.
  files: string[]; // Where all their files lie now.
}

export interface Scene extends View {
  button: string; // The text of the one that is about to be pressed.
  earlierPlaces: (file: string) => string[];
}

export interface WalkedPage {
  path: string;
  isWindow?: boolean; // A small window of its own: no link leads there or away.
  address?(choice: { folder: string; file: string; dice: Dice }): string; // In place of its path.
  words?: string[]; // Typed into its fields.
  likes?: RegExp; // Controls that lead on, by their names. They are pressed far more often than others.
  avoids?: RegExp; // Never pressed: they end the walk, or let files move later by themselves.
  complains?: RegExp; // What it may say in red as soon as it is opened.
  prepare?(world: { quorva: Quorva; folders: string[] }): Promise<void>;
  // Reads from the page alone what a MoveButton is about to do. Without it, no button of the page may move anything.
  announced?(scene: Scene): Promise<Announced>;
  // Compares what the page says with what is so, whenever nothing goes on. It is tried again for a while: a page may
  // hear of the last move a moment later.
  check?(view: View): Promise<void>;
  // What is the same when somebody has been on another page. Nothing where that cannot be said.
  keeps?(page: Page): Promise<unknown>;
}
