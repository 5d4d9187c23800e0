import type { Texts } from "../form/texts";

export default {
  "helpBadge.label": {
    en: "What is this?",
    "zh-CN": "这是什么？",
    "zh-TW": "這是什麼？",
    ko: "이게 뭔가요?",
    de: "Was ist das?",
    es: "¿Qué es esto?",
    fr: "Qu’est-ce que c’est ?",
  },
  "chatFab.open": { en: "Open chat assistant" },
  "chatFab.close": { en: "Close chat assistant" },
  "policyLock.tooltip": { en: "Locked by team admin. Contact your team owner to change this." },
  "policyLock.iconLabel": { en: "Locked by team policy" },
} satisfies Texts;
