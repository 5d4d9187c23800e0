// Setting up where models run. What else the section says stands under "uiux.ai".
export default {
  localModel: "Offline Mode",
  byok: "Bring Your Own Key",

  engine: "Engine",
  provider: "API Provider",
  model: "Model",
  selectModel: "Select a model...",
  usualModel: "The provider's usual model",
  refresh: "Refresh",
  refreshModels: "Refresh models",
  fetchModels: "Fetch available models",
  checking: "Checking...",

  checkingOllama: "Checking Ollama...",
  ollamaRunning: "Ollama is running",
  ollamaNotRunning: "Ollama is not running",
  ollamaSetupTitle: "To use Ollama on this computer:",
  installFrom: "Install {engine} from {address}",
  ollamaStepOpen: "Open Ollama",
  ollamaStepPull: "Download a model by running this in a terminal:",
  stepRefresh: "Click Refresh above",
  ollamaModelPlaceholder: "e.g., llama3.2",
  ollamaModelNotInstalled:
    "Model '{model}' isn't installed. Run 'ollama pull {model}' in a terminal, or choose an installed model above.",

  checkingLmstudio: "Checking LM Studio...",
  lmstudioRunning: "LM Studio server is running",
  lmstudioNotRunning: "LM Studio server is not running",
  lmstudioSetupTitle: "To use LM Studio on this computer:",
  lmstudioStepModel: "Download a model there and load it",
  lmstudioStepServer: "Start the local server from the Developer tab (default port 1234)",
  lmstudioServerUrl: "Server URL",
  lmstudioModelPlaceholder: "e.g., the model loaded in LM Studio",

  "noModel.title": "No language model is set up yet.",
  "noModel.local": "Set up local AI",
  "noModel.key": "Use an API key",
  "noModel.settings":
    "Quorva can sort by file type and date, but it can't follow instructions in your own words. For that, set up one of the options below.",
  "noModel.setup": "Neither has a model ready right now, so Quorva can only sort by file type and date.",
  silent: "The AI model hasn’t answered yet: {model}",

  "noLocalEngine.bodyWithoutCloud":
    "{engine} isn't responding on this computer. Follow the steps above, or use your own API key instead.",
  "noLocalEngine.title": "No local AI engine detected.",
  "noLocalEngine.body":
    "{engine} isn't responding on this computer. Follow the steps above, or let Quorva Cloud do the work.",

  openaiApiKey: "OpenAI API Key",
  anthropicApiKey: "Anthropic API Key",
  openrouterApiKey: "OpenRouter API Key",
  currentKey: "Current: {key}",
  removeKey: "Remove this key",
  removeKeyTitle: "Remove the {provider} key?",
  removeKeyText:
    "{provider} shows a key only once. Without a copy of your own, you can't enter this one again.",
  removeKeyInUse:
    "Quorva is using it. Without it, the assistant, sorting in your own words and reading documents stop working until you set up another model.",
  openrouterHelp: "Get a key at {address}. One key gives you access to models from many providers.",

  benchmark: "Run Benchmark",
  runningBenchmark: "Running benchmark...",
  benchmarkTesting: "Testing model performance (this may take 30-60 seconds)...",
  speed: "{rate} tok/s",
  ratingExcellent: "Excellent",
  ratingGood: "Good",
  ratingFair: "Fair",
  ratingPoor: "Poor",
  ratingInadequate: "Not suited",
  testsPassed: "{passed}/{total} tests passed",

  readDisclosures: "Read the AI disclosures",
};
