// The part of "uiux" that is about integrations.
export default {
  "ai.integrationsHint": "Connect ChatGPT, Claude and business tools separately in Integrations.",
  "integrations.deviceSetupRequired": "Device setup required",
  "engine.clioUploadFile": "Upload a file",
  "engine.versionUnavailable":
    "Could not check your app version. Integrations that require a specific version are unavailable until this check succeeds.",
  "integrations.assistantNotVerified":
    "This device is connected, but Quorva can't tell whether {assistant} is set up. Complete the setup there and try a search.",
  "integrations.assistantReady": "Device ready · Assistant setup required",
  "integrations.assistantScope": "Read-only access to indexed information; cannot move your files.",
  "integrations.assistantSetup": "Review assistant setup",
  "integrations.assistants": "AI assistants",
  "integrations.assistantsDescription":
    "Give an assistant read-only access to indexed information. You connect this device once for all of them; each assistant still needs its own setup.",
  "integrations.business": "Business tools",
  "integrations.businessDescription": "Connect the services where your team works with documents.",
  "integrations.cachedCatalog": "Showing the saved catalog. Refresh could not reach the server.",
  "integrations.clearSearch": "Clear search",
  "integrations.clioScope": "Upload documents and manage custom actions; read matters, contacts and users.",
  "integrations.connectionsFailed": "Connection status could not be loaded.",
  "integrations.driveScope":
    "Read and organize files in folders you select. Review changes before applying. Google grants access to your whole Drive.",
  "integrations.kind.chatgpt": "AI assistant",
  "integrations.kind.claude": "AI assistant",
  "integrations.kind.clio": "Legal practice",
  "integrations.kind.google-drive": "Cloud storage",
  "integrations.kind.zotero": "Research library",
  "integrations.noConnected":
    "No connected integrations match this view. Choose All to explore available tools.",
  "integrations.notConnected": "Not connected",
  "integrations.open": "Open Integrations",
  "integrations.processingLink": "Choose Quorva’s AI provider in Settings",
  "integrations.reconnectRequired": "Reconnect required",
  "integrations.requests": "Requests & community votes",
  "integrations.requestsDescription": "Suggest an integration and vote for the tools you want next.",
  "integrations.requestsFailed": "Community requests could not be loaded.",
  "integrations.sharedAccess":
    "This device connection is shared by ChatGPT and Claude. Disconnecting it affects both assistants.",
  "integrations.subtitle":
    "Connect your business tools and AI assistants. Review what each connection can access and do.",
  "integrations.voteFor": "Vote for {name}",
  "integrations.zoteroScope": "Read your library and create citation items linked to local PDFs.",
  "settings.legacyHint":
    "Assistant connections now live in Integrations. Your AI processing provider stays here in Settings.",
  "settings.related": "Business tools and AI assistants",

  // Google Drive and Zotero
  "engine.driveFoldersRetained":
    "Folders created by Quorva are kept so any files added since sorting stay safe. You can remove empty folders in Google Drive.",
  "engine.driveLegacyPartial":
    "This server does not yet support retrying a partial Undo. Review the remaining files in Google Drive.",
  "engine.driveUndoUnavailable":
    "Undo is waiting for a safety update to the Drive service. Your sorted files are unchanged; you can review them in Google Drive.",
  "engine.retryUndo": "Retry remaining files",
  "integrations.destinationFor": "Destination folder for {file}",
  "integrations.driveProcessing":
    "Drive previews use filenames, dates and your prompt on Quorva’s server. File contents are not read by this flow. The AI provider selected in Settings does not change how this integration processes your files.",
  "integrations.driveProcessingHere":
    "Drive previews use filenames, dates and your prompt in Quorva’s service, which runs on this computer. File contents are not read by this flow. The AI provider selected in Settings does not change how this integration processes your files.",
  "integrations.driveUndoPartial": "Some files could not be restored.",
  "integrations.historyFailed": "Could not load recent Drive sorts. Use Refresh to try again.",
  "integrations.zoteroProcessing":
    "Zotero citation preview sends extracted PDF text to Quorva’s server. This integration has its own processing flow, separate from the AI provider selected in Settings.",
  "integrations.zoteroProcessingHere":
    "Zotero citation preview gives extracted PDF text to Quorva’s service, which runs on this computer. This integration has its own processing flow, separate from the AI provider selected in Settings.",
};
