import type { Texts } from "../form/texts";

// The part of "uiux" that is about integrations.
export default {
  "ai.integrationsHint": { en: "Connect ChatGPT, Claude and business tools separately in Integrations." },
  "integrations.deviceSetupRequired": { en: "Device setup required" },
  "engine.clioUploadFile": { en: "Upload a file" },
  "engine.versionUnavailable": {
    en: "Could not check your app version. Integrations that require a specific version are unavailable until this check succeeds.",
  },
  "integrations.assistantNotVerified": {
    en: "Device enrollment does not verify the connector in {assistant}. Complete setup there and try a search.",
  },
  "integrations.assistantReady": { en: "Device ready · Assistant setup required" },
  "integrations.assistantScope": { en: "Read-only access to indexed information; cannot move your files." },
  "integrations.assistantSetup": { en: "Review assistant setup" },
  "integrations.assistants": { en: "AI assistants" },
  "integrations.assistantsDescription": {
    en: "Give an assistant read-only access to indexed information. Device enrollment is shared; each assistant still needs its own setup.",
  },
  "integrations.browserOpenFailed": {
    en: "Could not open your browser. Copy this address and open it manually, or try again.",
  },
  "integrations.business": { en: "Business tools" },
  "integrations.businessDescription": { en: "Connect the services where your team works with documents." },
  "integrations.cachedCatalog": { en: "Showing the saved catalog. Refresh could not reach the server." },
  "integrations.clearSearch": { en: "Clear search" },
  "integrations.clioScope": {
    en: "Upload documents and manage custom actions; read matters, contacts and users.",
  },
  "integrations.connectionsFailed": { en: "Connection status could not be loaded." },
  "integrations.driveScope": {
    en: "Read and organize files in folders you select. Review changes before applying. Google grants access to your whole Drive.",
  },
  "integrations.kind.chatgpt": { en: "AI assistant" },
  "integrations.kind.claude": { en: "AI assistant" },
  "integrations.kind.clio": { en: "Legal practice" },
  "integrations.kind.google-drive": { en: "Cloud storage" },
  "integrations.kind.zotero": { en: "Research library" },
  "integrations.noConnected": {
    en: "No connected integrations match this view. Choose All to explore available tools.",
  },
  "integrations.notConnected": { en: "Not connected" },
  "integrations.open": { en: "Open Integrations" },
  "integrations.processingLink": { en: "Choose Quorva’s AI provider in Settings" },
  "integrations.reconnectRequired": { en: "Reconnect required" },
  "integrations.requests": { en: "Requests & community votes" },
  "integrations.requestsDescription": { en: "Suggest an integration and vote for the tools you want next." },
  "integrations.requestsFailed": { en: "Community requests could not be loaded." },
  "integrations.sharedAccess": {
    en: "This device connection is shared by ChatGPT and Claude. Disconnecting it affects both assistants.",
  },
  "integrations.subtitle": {
    en: "Connect your business tools and AI assistants. Review what each connection can access and do.",
  },
  "integrations.voteFor": { en: "Vote for {name}" },
  "integrations.zoteroScope": { en: "Read your library and create citation items linked to local PDFs." },
  "settings.legacyHint": {
    en: "Assistant connections now live in Integrations. Your AI processing provider stays here in Settings.",
  },
  "settings.related": { en: "Business tools and AI assistants" },

  // Google Drive and Zotero
  "engine.driveFoldersRetained": {
    en: "Folders created by Quorva are kept so any files added since sorting stay safe. You can remove empty folders in Google Drive.",
  },
  "engine.driveLegacyPartial": {
    en: "This server does not yet support retrying a partial Undo. Review the remaining files in Google Drive.",
  },
  "engine.driveUndoUnavailable": {
    en: "Undo is waiting for a safety update to the Drive service. Your sorted files are unchanged; you can review them in Google Drive.",
  },
  "engine.retryUndo": { en: "Retry remaining files" },
  "integrations.destinationFor": { en: "Destination folder for {file}" },
  "integrations.driveProcessing": {
    en: "Drive previews use filenames, dates and your prompt on Quorva’s server. File contents are not read by this flow. The AI provider selected in Settings does not change how this integration processes your files.",
  },
  "integrations.driveUndoPartial": { en: "Some files could not be restored." },
  "integrations.historyFailed": { en: "Could not load recent Drive sorts. Use Refresh to try again." },
  "integrations.zoteroProcessing": {
    en: "Zotero citation preview sends extracted PDF text to Quorva’s server. This integration has its own processing flow, separate from the AI provider selected in Settings.",
  },
} satisfies Texts;
