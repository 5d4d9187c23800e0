import type { Texts } from "../form/texts";

export default {
  label: {
    en: "Theme",
    "zh-CN": "主题",
    "zh-TW": "主題",
    ko: "테마",
    de: "Farbschema",
    es: "Tema",
    fr: "Thème",
  },
  light: {
    en: "Light",
    "zh-CN": "浅色",
    "zh-TW": "淺色",
    ko: "라이트",
    de: "Hell",
    es: "Claro",
    fr: "Clair",
  },
  dark: {
    en: "Dark",
    "zh-CN": "深色",
    "zh-TW": "深色",
    ko: "다크",
    de: "Dunkel",
    es: "Oscuro",
    fr: "Sombre",
  },
  system: {
    en: "System",
    "zh-CN": "跟随系统",
    "zh-TW": "跟隨系統",
    ko: "시스템",
    de: "System",
    es: "Sistema",
    fr: "Système",
  },
} satisfies Texts;
