import type { Texts } from "../form/texts";

export default {
  "connect.cancel": { en: "Cancel" },
  "connect.timedOutBody": {
    en: "We didn't hear back from {provider}. You can try again, or close this and start over later.",
  },
  "connect.timedOutTitle": { en: "Didn't work?" },
  "connect.tryAgain": { en: "Try again" },
  "connect.waitingBody": {
    en: "Finish signing in to {provider} in your browser. We'll pick up automatically when it's done.",
  },
  "connect.waitingTitle": { en: "Waiting for authorization..." },
  "filter.all": { en: "All" },
  "filter.ariaLabel": { en: "Integration filter" },
  "filter.installed": { en: "Installed" },
  "filter.searchPlaceholder": { en: "Search integrations..." },
  "request.addedToBoard": { en: 'Added "{name}" to the request board.' },
  "request.alreadyRequested": { en: '"{name}" already requested. Your vote was added.' },
  "request.emptyError": { en: "Tell us what to add." },
  "request.placeholder": { en: "e.g. Notion, Slack, Linear..." },
  "request.sending": { en: "Sending..." },
  "request.staysHere": { en: "Quorva’s service runs on this computer, so nobody else reads these requests." },
  "request.sub": { en: "Tell us which app you'd like Quorva to support. Submit as many as you'd like." },
  "request.submit": { en: "Submit" },
  "request.submitError": { en: "Could not submit." },
  "request.title": { en: "Request an integration" },
  "requested.badge": { en: "Requested" },
  "requested.votePrompt": { en: "Vote to help us prioritize this integration." },
  "status.connected": { en: "Connected" },
  "status.connectedAsTitle": { en: "Connected as {account}" },
  "status.disconnect": { en: "Disconnect" },
  "status.error": { en: "Error" },
  "status.expired": { en: "Expired" },
  "status.revoked": { en: "Revoked" },
  "status.statusTitle": { en: "Status: {status}" },

  // Google Drive and Zotero
  "collection.clear": { en: "Clear" },
  "collection.libraryRootName": { en: "My Library" },
  "collection.libraryRootPath": { en: "My Library (top level)" },
  "collection.searchPlaceholder": { en: "Search collections…" },
  "collection.searching": { en: "Searching…" },
} satisfies Texts;
