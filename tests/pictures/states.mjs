// Every state of which a picture is taken. Each page has a file in pages/, which is found by itself and exports:
//
//   answers(core)  runs in the browser before every state, also those of other pages, and adds what the core usually
//                  answers to this page's commands (see scripted_core.mjs). It sees nothing else of its file.
//   states         a list of
//     name         also of its file
//     path         where it is
//     isMissing    that there is no such page is what it shows
//     size         [width, height] of a window that has only that one
//     core(core)   runs in the browser after all `answers`, and changes some of them
//     beginsAbove  { selector: y } for a low window, where the first such element must begin no lower
//     steps        what a person does to get there, in any language: text("sort.status.stop") is what the page says, and
//                  press("sort.status.stop") clicks that button
import { readdirSync } from "node:fs";

const folder = new URL("pages/", import.meta.url);
const files = readdirSync(folder).sort();
const pages = await Promise.all(files.map((file) => import(new URL(file, folder))));

export const answers = pages.flatMap((page) => page.answers ?? []);
export const states = pages.flatMap((page) => page.states);
