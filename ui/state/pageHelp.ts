// What each page is for, as the assistant is told in English, and what people may want to ask there.
import type { TextKey } from "../text/tables";

export interface PageHelp {
  title: string;
  description: string;
  helpTopics: TextKey[];
}

const row = (title: string, description: string, ...topics: TextKey[]): PageHelp => ({
  title,
  description,
  helpTopics: ["layout.whatIsThisPage", ...topics],
});

export const pageHelp: Record<string, PageHelp> = {
  "/": row(
    "Home",
    "A chat. The user says what to sort, rename, find or undo, and gets a plan as a card. Nothing moves until they apply it with the card's button, and it can be undone there or in Activity.",
    "chat.ask.start",
    "chat.ask.spaces",
  ),
  "/sort": row(
    "Sort",
    "Choose a folder, describe how to organize it, review the plan and apply it. With the option Set aside duplicates, one copy of identical files is kept and sorted, and the extra copies are moved to a _Duplicates folder inside the sorted folder. Nothing is deleted, online-only files are never downloaded, and one Undo reverses the copies and the sort together.",
    "chat.ask.goodPrompt",
    "chat.ask.canUndo",
    "chat.ask.fileTypes",
  ),
  "/spaces": row(
    "Spaces",
    "Spaces are folders that are indexed for Search and kept tidy by their automations, which run by hand, when the Space is opened, or automatically when files are added. A Space does not re-run a sort prompt by itself. Moved files really move on disk and are listed in History.",
    "chat.ask.newSpace",
    "chat.ask.pauseSpace",
    "chat.ask.spaceRules",
  ),
  "/integrations": row(
    "Integrations",
    "Connects other services to Quorva: Clio (upload documents to matters), Google Drive (sort a folder there) and Zotero (file PDFs as citations). Only those that the page shows can be connected: not Dropbox, OneDrive or other file-automation apps. Do not suggest connecting any other.",
    "chat.ask.integrations",
    "chat.ask.zotero",
    "chat.ask.clio",
  ),
  "/automations": row(
    "Automations",
    "Rule-based automations that run conditions and actions on files. Rules can be AI-generated or manually created.",
    "chat.ask.rules",
    "chat.ask.triggers",
    "chat.ask.combineRules",
  ),
  "/automations/create": row(
    "Create Automation",
    "Build a rule from conditions, actions and a trigger, in plain words or by hand, and preview what it would do before it runs.",
    "chat.ask.conditions",
    "chat.ask.actions",
    "chat.ask.testRule",
  ),
  "/history": row(
    "History",
    "On screen it is called Activity. Every run that moved files, with the old and the new place of each file. A run can be undone, and everything at once can be put back.",
    "chat.ask.undo",
    "chat.ask.whereFiles",
  ),
  "/settings": row(
    "Settings",
    "AI provider (Quorva Cloud, an own API key, or a local model), account, team, privacy, appearance, language, content analysis, text recognition, autostart and the size of backups.",
    "chat.ask.localAi",
    "chat.ask.whatLeaves",
    "chat.ask.account",
  ),
  "/refer": row(
    "Refer",
    "The user's own link to the sign-up page of their service, and how many accounts were made through it. There is no reward. Other computers can use the link only with a shared service whose sign-up is open. It does not put anybody into a team: that takes an invitation.",
    "chat.ask.referrals",
  ),
  "/search": row(
    "Search",
    "Semantic search powered by the knowledge graph. Find files by content, entities, relationships, or natural language queries.",
    "chat.ask.search",
    "chat.ask.whatToSearch",
  ),
  "/entities": row(
    "People & topics",
    "The people, organizations, places, dates, amounts and topics that a language model found in indexed files, as a list or a graph. They can be renamed, merged, deleted or hidden from outside assistants. That changes no file.",
    "chat.ask.entities",
    "chat.ask.correctEntity",
  ),
};

export function pageHelpOf(path: string): PageHelp {
  return pageHelp[path] ?? pageHelp["/"]!;
}
