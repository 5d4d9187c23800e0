import type { Texts } from "../form/texts";

export default {
  defaultConfirm: {
    en: "Confirm",
    "zh-CN": "确认",
    "zh-TW": "確認",
    ko: "확인",
    de: "Bestätigen",
    es: "Confirmar",
    fr: "Confirmer",
  },
  defaultCancel: {
    en: "Cancel",
    "zh-CN": "取消",
    "zh-TW": "取消",
    ko: "취소",
    de: "Abbrechen",
    es: "Cancelar",
    fr: "Annuler",
  },
} satisfies Texts;
