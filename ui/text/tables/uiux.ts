import type { Texts } from "../texts";

export default {
  "nav.activity": { en: "Activity" },
  "nav.help": { en: "Help & getting started" },
  "help.title": { en: "Your files, your next step" },
  "help.description": { en: "Pick what you want to do. Nothing moves before you have seen the plan." },
  "help.sortTitle": { en: "Organize files" },
  "help.sortBody": { en: "Choose a folder, say how you want it, and look at the plan." },
  "help.done": { en: "Got it" },
  "sort.undoPartial": { en: "Undo finished with errors" },
  "sort.undoStopped": { en: "Undo stopped" },
  "sort.activityTitle": { en: "Activity" },
  "sort.activityDetails": { en: "Show or hide activity details" },
  "sort.activityDetailsFailed": { en: "Could not load the recorded changes." },
  "sort.retry": { en: "Try again" },

  "settings.sections": { en: "Settings sections" },
  "settings.aiLabel": { en: "AI processing" },
  "settings.aiSubtitle": {
    en: "Choose a provider, manage its setup, and understand where processing happens.",
  },
  "settings.readFailed": { en: "Some settings could not be loaded. Try reopening this section." },
  "settings.saveFailed": {
    en: "Could not save this setting. Your previous choice is shown. Try again.",
  },
  "settings.diagnosticsHint": { en: "Manage diagnostic reports and usage preferences in Privacy." },
  "settings.managePrivacy": { en: "Manage privacy settings" },

  "ai.loading": { en: "Loading your saved AI settings…" },
  "ai.loadFailed": { en: "Could not load your AI settings." },
  "ai.retry": { en: "Try again" },
  "ai.currentlyUsing": { en: "Currently using" },
  "ai.activeProvider": { en: "Active provider" },
  "ai.yourKey": { en: "Your API key" },
  "ai.health.checking": { en: "Checking server availability…" },
  "ai.health.reachable": { en: "Server reachable" },
  "ai.health.unreachable": { en: "Server unavailable · Active configuration is unchanged" },
  "ai.health.keyConfigured": { en: "Saved API key · Check during setup to verify access" },
  "ai.health.keyMissing": { en: "No API key saved for this provider" },
  "ai.activated": { en: "Your provider settings are saved and active." },
  "ai.saveFailed": {
    en: "The provider could not be saved. Saved settings have been reloaded; review them before retrying.",
  },

  "ai.chooseProvider": { en: "Configure another option" },
  "ai.setupExplanation": { en: "Your current provider stays active during setup." },
  "ai.localTitle": { en: "Local AI" },
  "ai.localDescription": { en: "A model that runs on this computer, with Ollama or LM Studio." },
  "ai.keyDescription": { en: "OpenAI, Anthropic or OpenRouter, with a key from your account there." },
  "ai.configure": { en: "Configure" },
  "ai.setUp": { en: "Set up" },
  "ai.useCloud": { en: "Use Quorva Cloud" },
  "ai.managed": { en: "Your organization manages this choice." },

  "ai.setupTitle": { en: "Set up {provider}" },
  "ai.draftNotice": {
    en: "You are editing a draft. {provider} remains active until you choose Use this provider.",
  },
  "ai.cloudCheckDescription": {
    en: "Quorva runs the models for you. There is nothing to install and no key to enter.",
  },
  "ai.configureCloud": { en: "Set up Quorva Cloud instead" },
  "ai.cancelSetup": { en: "Cancel setup" },
  "ai.check": { en: "Check connection" },
  "ai.checking": { en: "Checking…" },
  "ai.activate": { en: "Use this provider" },
  "ai.activating": { en: "Activating…" },
  "ai.checkNote": { en: "Check the connection first. Then you can use this provider." },
  "ai.keyCheckNote": {
    en: "Check the connection first: it asks the provider whether it accepts your key, and sends no files.",
  },
  "ai.cloudUnavailable": {
    en: "Quorva Cloud could not be reached. Try again when the connection is available.",
  },
  "ai.keyRequired": { en: "Enter an API key, or use a saved key for this provider." },
  "ai.engineUnavailable": {
    en: "The selected engine could not be reached. Start its server, confirm the address, and try again.",
  },
  "ai.modelUnavailable": {
    en: "Select an installed model available on this server, then check again.",
  },
  "ai.keyChecked": { en: "The provider accepted this API key. You can now activate these settings." },
  "ai.localChecked": { en: "The server is reachable and the selected model is available." },
  "ai.cloudChecked": { en: "Quorva Cloud is reachable." },

  "ai.localPrivacy": { en: "File names and prompts go only to your own engine, to no provider outside." },
  "ai.remotePrivacy": {
    en: "To plan a sort, file names, folder names, dates and your prompt are sent to {provider}.",
  },
  "ai.aboutFiles": { en: "About AI and your files" },
  "ai.filesHelpIntro": { en: "What a model gets to see depends on what you ask for and where it runs." },
  "ai.filenameHelpTitle": { en: "Filename-based organization" },
  "ai.filenameHelpBody": {
    en: "The model reads names, folders, sizes and dates. The files themselves stay closed.",
  },
  "ai.providerHelpTitle": { en: "Your processing provider" },
  "ai.gotIt": { en: "Got it" },
} satisfies Texts;
