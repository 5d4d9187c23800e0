// What the random walk must know of a page. Each file in pages/ exports one as its default, and is found by itself.
import type { Page } from "playwright-core";
import type { Quorva } from "../quorva";

// Whether a file may go from one path to the other, or stay (`from === to`), if the button does its work.
export type Announced = (from: string, to: string) => boolean;

export interface Scene {
  page: Page;
  button: string; // The text of the one that is about to be pressed.
  folders: string[]; // The person's.
  files: string[]; // Where all their files lie now.
  earlierPlaces: (file: string) => string[];
}

export interface WalkedPage {
  path: string;
  address?(folder: string): string; // One that opens the page for a folder.
  words?: string[]; // Typed into its fields.
  likes?: RegExp; // Controls that lead on, by their names. They are pressed far more often than others.
  avoids?: RegExp; // Never pressed: they end the walk, or let files move later by themselves.
  prepare?(world: { quorva: Quorva; folders: string[] }): Promise<void>;
  // Reads from the page alone what a MoveButton is about to do. Without it, no button of the page may move anything.
  announced?(scene: Scene): Promise<Announced>;
}
