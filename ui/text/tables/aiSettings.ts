// Setting up where models run. What else the section says stands under "uiux.ai".
import type { Texts } from "../form/texts";

export default {
  localModel: { en: "Offline Mode" },
  byok: { en: "Bring Your Own Key" },

  engine: { en: "Engine" },
  provider: { en: "API Provider" },
  model: { en: "Model" },
  selectModel: { en: "Select a model..." },
  refresh: { en: "Refresh" },
  refreshModels: { en: "Refresh models" },
  fetchModels: { en: "Fetch available models" },
  checking: { en: "Checking..." },

  checkingOllama: { en: "Checking Ollama..." },
  ollamaRunning: { en: "Ollama is running" },
  ollamaNotRunning: { en: "Ollama is not running" },
  ollamaSetupTitle: { en: "To use Ollama on this computer:" },
  installFrom: { en: "Install {engine} from" },
  ollamaStepOpen: { en: "Open Ollama" },
  ollamaStepPull: { en: "Download a model by running this in a terminal:" },
  stepRefresh: { en: "Click Refresh above" },
  ollamaModelPlaceholder: { en: "e.g., llama3.2" },
  ollamaModelNotInstalled: {
    en: "Model '{model}' isn't installed. Run 'ollama pull {model}' in a terminal, or choose an installed model above.",
  },

  checkingLmstudio: { en: "Checking LM Studio..." },
  lmstudioRunning: { en: "LM Studio server is running" },
  lmstudioNotRunning: { en: "LM Studio server is not running" },
  lmstudioSetupTitle: { en: "To use LM Studio on this computer:" },
  lmstudioStepModel: { en: "Download a model there and load it" },
  lmstudioStepServer: { en: "Start the local server from the Developer tab (default port 1234)" },
  lmstudioServerUrl: { en: "Server URL" },
  lmstudioModelPlaceholder: { en: "e.g., the model loaded in LM Studio" },

  "noModel.title": { en: "No language model is set up yet." },
  "noModel.local": { en: "Set up local AI" },
  "noModel.key": { en: "Use an API key" },
  "noModel.settings": {
    en: "Quorva can sort by file type and date, but it can't follow instructions in your own words. For that, set up one of the options below.",
  },
  "noModel.setup": {
    en: "Neither has a model ready right now, so Quorva can only sort by file type and date.",
  },

  "noLocalEngine.bodyWithoutCloud": {
    en: "{engine} isn't responding on this computer. Follow the steps above, or use your own API key instead.",
  },
  "noLocalEngine.title": { en: "No local AI engine detected." },
  "noLocalEngine.body": {
    en: "{engine} isn't responding on this computer. Follow the steps above, or let Quorva Cloud do the work.",
  },

  openaiApiKey: { en: "OpenAI API Key" },
  anthropicApiKey: { en: "Anthropic API Key" },
  openrouterApiKey: { en: "OpenRouter API Key" },
  currentKey: { en: "Current: {key}" },
  openrouterHelpPrefix: { en: "Get a key at" },
  openrouterHelpSuffix: { en: "One key gives you access to models from many providers." },

  benchmark: { en: "Run Benchmark" },
  runningBenchmark: { en: "Running benchmark..." },
  benchmarkTesting: { en: "Testing model performance (this may take 30-60 seconds)..." },
  speed: { en: "{rate} tok/s" },
  ratingExcellent: { en: "Excellent" },
  ratingGood: { en: "Good" },
  ratingFair: { en: "Fair" },
  ratingPoor: { en: "Poor" },
  ratingInadequate: { en: "Not suited" },
  testsPassed: { en: "{passed}/{total} tests passed" },

  readDisclosures: { en: "Read the AI disclosures" },
} satisfies Texts;
