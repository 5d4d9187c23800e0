// The ways in which real models bend the reply that they were asked for, and forms of their own, about which they are
// asked once more. The model server plays them, and the tests of the core read the bent ones:
//
//   echo '[{"file": "rent.pdf", "folder": "Home"}]' | node tests/cases/bent_replies.mjs
//
// A plan is a list of { file, folder }, each file as the question named it.
import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";

const rowsOf = (plan, fileKey = "file", folderKey = "targetFolder") =>
  plan.map(({ file, folder }) => ({ [fileKey]: file, [folderKey]: folder, reason: "It fits." }));
const straight = (plan) => JSON.stringify({ newFolders: [], sortingPlan: rowsOf(plan) });

function filesByFolder(plan) {
  const folders = {};
  for (const { file, folder } of plan) (folders[folder] ??= []).push(file);
  return folders;
}

// Any JSON can be bent like this, also one that is no plan.
const text = (kind, bend) => ({ kind, bend, write: (plan) => bend(straight(plan)) });
const form = (kind, form) => ({ kind, write: (plan) => JSON.stringify(form(plan)) });
const files = (kind, change) => ({
  kind,
  write: (plan) => straight(plan.map(({ file, folder }, place) => ({ file: change(file, place), folder }))),
});
// Such folders are known by those that are there.
const folders = (kind, change) => ({
  kind,
  bendsFolders: true,
  write: (plan) => straight(plan.map((row) => ({ ...row, folder: change(row.folder, nameOf(row.file)) }))),
});
const nameOf = (file) => file.slice(file.lastIndexOf("/") + 1);

export const bentReplies = [
  text("as asked for", (json) => json),
  text("in a fence", (json) => `Here you are:\n\`\`\`json\n${json}\n\`\`\`\nBye`),
  text("behind a sentence with {Client}", (json) => `I filled in {Client} where I could. ${json}`),
  text(
    "behind thoughts with a draft",
    (json) => `I must answer {"sortingPlan":[{"file":"name","targetFolder":"folder1"}]}, so: ${json}`,
  ),
  {
    kind: "behind thoughts whose begin is lost",
    write(plan) {
      const draft = straight(plan.map(({ file }) => ({ file, folder: "Draft" })));
      return `They want their files sorted. ${draft} That is too rough.</think>${straight(plan)}`;
    },
  },
  form("with fileId", (plan) => ({ sortingPlan: rowsOf(plan, "fileId") })),
  form("as a bare list", (plan) => rowsOf(plan)),
  {
    kind: "as one object a line",
    write: (plan) =>
      rowsOf(plan)
        .map((row) => `${JSON.stringify(row)}\n`)
        .join(""),
  },
  form("wrapped up", (plan) => ({ result: { sortingPlan: rowsOf(plan) } })),
  text("with a comma too many", (json) => json.replace(/(["}])\]/, "$1,]")),
  text("with a line break in a text", (json) => json.replace("It fits.", "It\nfits.")),
  text("without its end", (json) => json.slice(0, -2)),
  files("with names in quotes", (file) => `\`${file}\``),
  files("with names without extension", (file) => file.replace(/([^/])\.[^./]*$/, "$1")),
  files("with numbered names", (file, place) => `${place + 1}. ${file}`),
  files("with names in capitals", (file) => file.replace(/[a-z]/g, (letter) => letter.toUpperCase())),
  files("with loose accents", (file) => file.normalize("NFD")), // As macOS writes names.
  folders("with slashes at the ends of folders", (folder) => `/${folder}/`),
  folders("with blanks around folders", (folder) => ` ${folder} `),
  folders("with folders in small letters", (folder) => folder.toLowerCase()),
  folders("with the file behind its folder", (folder, name) =>
    name.includes(".") ? `${folder}/${name}` : folder,
  ),
  folders("with a dot before folders", (folder) => `.${folder}`),
  folders("with backslashes", (folder) => `.\\${folder.replaceAll("/", "\\")}`),
  folders("with YEAR in place of the year", (folder) => folder.replace(/\b\d{4}$/, "YEAR")),
];

const parentOf = (folder) => folder.split("/")[0];

const ownForms = [
  form("with name and folder", (plan) => ({ plan: rowsOf(plan, "name", "folder") })),
  form("as lists of files under folders", filesByFolder),
  form("as folders with their files", (plan) => ({
    sortingPlan: Object.entries(filesByFolder(plan)).map(([folder, files]) => ({ folder, files })),
  })),
  form("as folders under files", (plan) =>
    Object.fromEntries(plan.map(({ file, folder }) => [file, folder])),
  ),
  form("as a table", (plan) => ({
    columns: ["file", "goes to"],
    rows: plan.map(({ file, folder }) => [file, folder]),
  })),
  form("as arrows", (plan) => plan.map(({ file, folder }) => `${file} -> ${folder}`)),
  form("as levels", (plan) =>
    plan.map(({ file, folder }) => ({ file, area: parentOf(folder), part: folder.split("/")[1] })),
  ),
  form("as a tree", (plan) => ({
    name: "/",
    children: Object.entries(filesByFolder(plan)).map(([name, files]) => ({ name, children: files })),
  })),
  form("as commands", (plan) => plan.map(({ file, folder }) => ({ move: file, into: folder }))),
  {
    kind: "in words",
    write: (plan) => plan.map(({ file, folder }) => `${file} goes into ${folder}.`).join("\n"),
  },
];

// A plan, or the text of other JSON where that can be bent alike.
export function bend(kind, said) {
  const reply = [...bentReplies, ...ownForms].find((reply) => reply.kind === kind);
  return typeof said === "string" ? (reply.bend?.(said) ?? said) : reply.write(said);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const plan = JSON.parse(readFileSync(0, "utf8"));
  const replies = bentReplies.map(({ kind, bendsFolders = false, write }) => ({
    ...{ kind, bendsFolders, text: write(plan) },
  }));
  console.log(JSON.stringify(replies));
}
