import type { Texts } from "../form/texts";

export default {
  dismissAll: {
    en: "Dismiss all ({count})",
    "zh-CN": "全部关闭（{count}）",
    "zh-TW": "全部關閉（{count}）",
    ko: "모두 닫기({count})",
    de: "Alle schließen ({count})",
    es: "Descartar todo ({count})",
    fr: "Tout fermer ({count})",
  },
  close: {
    en: "Close",
    "zh-CN": "关闭",
    "zh-TW": "關閉",
    ko: "닫기",
    de: "Schließen",
    es: "Cerrar",
    fr: "Fermer",
  },
} satisfies Texts;
