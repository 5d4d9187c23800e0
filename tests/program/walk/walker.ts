// Takes the steps of one walk, and looks after each whether the rules still hold.
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, vi } from "vitest";
import type { Quorva } from "../quorva";
import type { Dice } from "./dice";
import type { Disk, Move } from "./disk";
import {
  complaintsOn,
  controlAt,
  controlsOn,
  focusedControl,
  slipsOn,
  untilCalm,
  watchCalls,
  type Control,
} from "./screen";
import type { Announced, WalkedPage } from "./walkedPage";

interface World {
  page: Page;
  quorva: Quorva;
  disk: Disk;
  dice: Dice;
  pages: WalkedPage[];
  starts: WalkedPage[]; // Those that it opens by their address.
}

const kKeys = ["Tab", "Shift+Tab", "Enter", "Space", "Escape", "ArrowDown", "ArrowUp", "ArrowRight"];
const kOddWords = ["", "../up", "  ", "a/b\\c", "Ünï ✓", "<b>%"];
const kHang = 60_000; // ms
const kOutOfReach = 1_500; // ms. Then a control is covered or gone, and the click is given up.

export class Walker {
  readonly steps: string[] = [];
  moves = 0; // Presses after which files lay elsewhere.

  readonly #world: World;
  readonly #errors: string[] = [];

  constructor(world: World) {
    this.#world = world;
    world.page.on("pageerror", (error) => this.#errors.push(error.stack ?? error.message));
    world.page.on("console", (message) => {
      if (/^\[pages\] .* failed/.test(message.text())) this.#errors.push(message.text());
    });
  }

  async walk(length: number) {
    const { page, quorva, disk, dice } = this.#world;
    const longest = length * 3;
    for (let count = 0; count < longest; ++count) quorva.chooseFolder(dice.pick([...disk.folders, null]));
    await watchCalls(page);
    await this.#open();
    // A walk on which nothing has moved has shown little, and goes on for a while.
    while (this.steps.length < (this.moves ? length : longest)) {
      await this.#step();
      if (dice.roll() < 0.75) await this.#look(); // Else the next step comes into the midst of it.
      this.#check((from, to) => from === to);
    }
    await this.#look();
    this.#check((from, to) => from === to);
  }

  async takePicture(path: string) {
    await this.#world.page.screenshot({ path });
  }

  get #here(): WalkedPage | undefined {
    const { page, pages } = this.#world;
    return pages.find(({ path }) => path === new URL(page.url()).pathname);
  }

  #avoids(name: string): boolean {
    return this.#world.pages.some(({ avoids }) => avoids?.test(name));
  }

  #step() {
    const kinds: [weight: number, step: () => Promise<unknown>][] = [
      [75, () => this.#useControl()],
      [10, () => this.#pressKey()],
      [5, () => this.#lookElsewhere()],
      [2, () => this.#goBack()],
      [1, () => this.#reload()],
      [this.#here?.announced ? 3 : 15, () => this.#open()],
    ];
    return this.#world.dice.pick(kinds, ([weight]) => weight)[1]();
  }

  async #open() {
    const { page, quorva, disk, dice, starts } = this.#world;
    const start = dice.pick(starts, ({ announced }) => (announced ? 4 : 1));
    const choice = { folder: dice.pick(disk.folders), file: dice.pick(disk.files), dice };
    const address = new URL(start.address?.(choice) ?? start.path, quorva.url);
    this.steps.push(`open ${address.pathname}${decodeURIComponent(address.search)}${address.hash}`);
    address.searchParams.set("token", new URL(quorva.url).searchParams.get("token")!);
    await page.goto(address.href);
    await this.#look();
    // Later it may refuse what the walk has typed.
    const complaints = (await complaintsOn(page)).filter((text) => !start.complains?.test(text));
    expect(complaints, "what a fresh page says in red").toEqual([]);
    // Most of a day is spent on pages that one has come back to, with the state that they have kept.
    if (dice.roll() < 0.6) await this.#lookElsewhere();
  }

  async #reload() {
    this.steps.push("reload");
    await this.#world.page.reload();
  }

  // Only within the program: before its first page lies none.
  async #goBack() {
    this.steps.push("go back");
    await this.#world.page.evaluate(() => history.state?.place > 0 && history.back());
    await untilCalm(this.#world.page);
  }

  // Half of the time in the midst of something.
  async #lookElsewhere() {
    const { page, dice, pages } = this.#world;
    const here = this.#here;
    if (here?.isWindow) return;
    const address = page.url();
    const kept = dice.roll() < 0.5 ? await this.#readKept() : undefined;
    const { pathname } = new URL(address);
    const others = pages.filter(({ path, isWindow }) => path !== pathname && !isWindow);
    await this.#follow(dice.pick(others).path);
    await untilCalm(page);
    await (dice.roll() < 0.5 ? this.#goBack() : this.#follow(pathname));
    await untilCalm(page);
    if (kept === undefined || page.url() !== address) return;
    await vi.waitFor(
      async () => expect(await here!.keeps!(page), "what the page says after a look elsewhere").toEqual(kept),
      { timeout: kHang },
    );
  }

  async #readKept() {
    const { page } = this.#world;
    await untilCalm(page);
    const isAsked = await page.evaluate(() => {
      (document.activeElement as HTMLElement).blur(); // What is half typed counts.
      return document.querySelector("[aria-modal=true]") !== null;
    });
    await untilCalm(page);
    return isAsked ? undefined : this.#here?.keeps?.(page);
  }

  async #follow(path: string) {
    this.steps.push(`follow the link to ${path}`);
    await this.#world.page.evaluate((path) => {
      if (document.querySelector("[aria-modal=true]")) return;
      // A link of its own: that of the sidebar may be folded away.
      const link = document.body.appendChild(Object.assign(document.createElement("a"), { href: path }));
      link.click();
      link.remove();
    }, path);
  }

  async #pressKey() {
    const { page, dice } = this.#world;
    const key = dice.pick(kKeys);
    const { name, movesFiles } = await focusedControl(page);
    if (movesFiles || this.#avoids(name)) return;
    const isHeld = !key.includes("Tab") && dice.roll() < 0.2;
    this.steps.push(`${isHeld ? "hold" : "press"} ${key}`);
    if (!isHeld) return page.keyboard.press(key);
    for (let repeats = 0; repeats < 8; ++repeats) await page.keyboard.down(key);
    await page.keyboard.up(key);
  }

  async #useControl() {
    const { page, dice } = this.#world;
    const controls = (await controlsOn(page)).filter(({ name }) => !this.#avoids(name));
    if (controls.length === 0) return;
    const likes = this.#here?.likes;
    const weightOf = ({ name, movesFiles, isOfFrame }: Control) =>
      movesFiles || likes?.test(name) ? 8 : isOfFrame ? 0.2 : 1;
    const control = dice.pick(controls, weightOf);
    if (control.movesFiles) return this.#moveFiles(control);
    if (control.isField) return this.#type(control);
    if (control.isList) return this.#choose(control);
    await this.#click(control);
  }

  async #click(control: Control) {
    const { page, dice } = this.#world;
    const pause = dice.pick([undefined, 0, 150, 400], (ms) => (ms === undefined ? 12 : 1));
    this.steps.push(`${pause === undefined ? "click" : "double-click"} "${control.name.slice(0, 60)}"`);
    const element = await controlAt(page, control);
    const wasHit = await element.click({ timeout: kOutOfReach }).then(
      () => true,
      () => false,
    );
    if (!wasHit || pause === undefined) return;
    await sleep(pause);
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  }

  async #type(field: Control) {
    const { page, dice } = this.#world;
    const text = dice.pick([...kOddWords, ...(this.#here?.words ?? [])], (word) =>
      kOddWords.includes(word) ? 1 : 4,
    );
    this.steps.push(`type "${text}" into "${field.name}"`);
    const element = await controlAt(page, field);
    await element.fill(text, { timeout: kOutOfReach }).catch(() => {});
  }

  async #choose(list: Control) {
    const { page, dice } = this.#world;
    const element = await controlAt(page, list);
    const entries = await element.evaluate((list) =>
      [...(list as HTMLSelectElement).options].map(({ text }) => text),
    );
    if (entries.length === 0) return;
    const label = dice.pick(entries);
    this.steps.push(`choose "${label.trim()}" in "${list.name.slice(0, 60)}"`);
    await element.selectOption({ label }, { timeout: kOutOfReach }).catch(() => {});
  }

  // The one step after which files may lie elsewhere: all as announced, or, if it failed or was stopped, none.
  async #moveFiles({ name }: Control) {
    const { page, disk, dice } = this.#world;
    await untilCalm(page);
    await page.evaluate(() => (document.activeElement as HTMLElement).blur()); // What is half typed counts.
    await untilCalm(page);
    const find = async () =>
      (await controlsOn(page)).findLast((other) => other.movesFiles && other.name === name);
    if (!(await find())) return;
    const announced = await this.#readAnnouncement(name);
    const button = await find();
    if (!button) return;
    await this.#click(button);
    if (dice.roll() < 0.25) await this.#interrupt();
    await untilCalm(page);

    const moves = disk.changes({ mayCopy: name === "Restore from backup" });
    if (moves.every(({ from, to }) => from === to)) return;
    ++this.moves;
    this.#check(announced, moves);
  }

  async #readAnnouncement(button: string): Promise<Announced> {
    const { page, quorva, disk } = this.#world;
    const size = page.viewportSize()!;
    await page.setViewportSize({ ...size, height: 3_000 }); // So that long lists draw all their rows.
    const { folders, files, earlierPlaces } = disk;
    const announced = await this.#here?.announced?.({ page, quorva, button, folders, files, earlierPlaces });
    await page.setViewportSize(size);
    return announced ?? ((from, to) => from === to);
  }

  async #interrupt() {
    const { page, dice, pages } = this.#world;
    await sleep(dice.roll() * 100);
    if (dice.roll() < 0.5) await this.#follow(dice.pick(pages.filter(({ isWindow }) => !isWindow)).path);
    const stop = (await controlsOn(page)).find(({ name }) => name.startsWith("Stop"));
    if (stop) await this.#click(stop);
  }

  // Whether the page says what is so, now that nothing goes on.
  async #look() {
    const { page, quorva, disk } = this.#world;
    await untilCalm(page);
    expect(await slipsOn(page), "what no person should read").toEqual([]);
    const check = this.#here?.check;
    const { folders, files } = disk;
    if (check) await vi.waitFor(() => check({ page, quorva, folders, files }), { timeout: kHang });
  }

  #check(announced: Announced, moves: Move[] = this.#world.disk.changes()) {
    if (this.#errors.length) throw new Error(`The page threw: ${this.#errors.join("\n")}`);
    const wrong = moves.filter(({ from, to }) => !announced(from, to));
    const told = wrong.map(({ from, to }) => (from === to ? `${from} stayed` : `${from} went to ${to}`));
    if (told.length) throw new Error(`Not what the page showed:\n${told.join("\n")}`);
  }
}
