// What each page is for, as the assistant is told, and what people may want to ask there. It is for the model, so it
// is in English only.

export interface PageHelp {
  title: string;
  description: string;
  helpTopics: string[];
}

export const kWhatIsThisPage = "What is this page?";

const row = (title: string, description: string, ...topics: string[]): PageHelp => ({
  title,
  description,
  helpTopics: [kWhatIsThisPage, ...topics],
});

export const pageHelp: Record<string, PageHelp> = {
  "/": row(
    "Home",
    "A chat. The user says what to sort, rename, find or undo, and gets a plan as a card. Nothing moves until they apply it with the card's button, and it can be undone there or in Activity.",
    "How do I get started?",
    "How do Spaces work?",
  ),
  "/sort": row(
    "Sort",
    "Choose a folder, describe how to organize it, review the plan and apply it. With the option Set aside duplicates, one copy of identical files is kept and sorted, and the extra copies are moved to a _Duplicates folder inside the sorted folder. Nothing is deleted, online-only files are never downloaded, and one Undo reverses the copies and the sort together.",
    "How do I write a good sort prompt?",
    "Can I undo a sort?",
    "What file types are supported?",
  ),
  "/spaces": row(
    "Spaces",
    "Spaces are folders that are indexed for Search and kept tidy by their automations, which run by hand, when the Space is opened, or automatically when files are added. A Space does not re-run a sort prompt by itself. Moved files really move on disk and are listed in History.",
    "How do I create a Space?",
    "Can I pause a Space?",
    "How do automations run on a Space?",
  ),
  "/integrations": row(
    "Integrations",
    "Connects other services to Quorva: Clio (upload documents to matters), Google Drive (sort a folder there) and Zotero (file PDFs as citations). Only those that the page shows can be connected: not Dropbox, OneDrive or other file-automation apps. Do not suggest connecting any other.",
    "What integrations are available?",
    "How do I connect Zotero?",
    "How do I connect Clio?",
  ),
  "/automations": row(
    "Automations",
    "Rule-based automations that run conditions and actions on files. Rules can be AI-generated or manually created.",
    "How do rules work?",
    "What triggers are available?",
    "Can I combine multiple rules?",
  ),
  "/automations/create": row(
    "Create Automation",
    "Build a rule from conditions, actions and a trigger, in plain words or by hand, and preview what it would do before it runs.",
    "How do conditions work?",
    "What actions can I use?",
    "How do I test my automation?",
  ),
  "/history": row(
    "History",
    "On screen it is called Activity. Every run that moved files, with the old and the new place of each file. A run can be undone, and everything at once can be put back.",
    "How do I undo a sort?",
    "Where did my files go?",
  ),
  "/settings": row(
    "Settings",
    "AI provider (Quorva Cloud, an own API key, or a local model), account, team, privacy, appearance, language, content analysis, text recognition, autostart and the size of backups.",
    "How do I switch to local AI?",
    "What leaves this computer?",
    "How do I manage my account?",
  ),
  "/refer": row(
    "Refer",
    "The user's own link to the sign-up page of their service, and how many accounts were made through it. There is no reward. Other computers can use the link only with a shared service whose sign-up is open. It does not put anybody into a team: that takes an invitation.",
    "How do referrals work?",
  ),
  "/search": row(
    "Search",
    "Semantic search powered by the knowledge graph. Find files by content, entities, relationships, or natural language queries.",
    "How does semantic search work?",
    "What can I search for?",
  ),
  "/entities": row(
    "People & topics",
    "The people, organizations, places, dates, amounts and topics that a language model found in indexed files, as a list or a graph. They can be renamed, merged, deleted or hidden from outside assistants. That changes no file.",
    "Where do these come from?",
    "How do I correct one?",
  ),
};

export function pageHelpOf(path: string): PageHelp {
  return pageHelp[path] ?? pageHelp["/"]!;
}
