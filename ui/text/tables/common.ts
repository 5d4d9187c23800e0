import type { Texts } from "../form/texts";

export default {
  "itemsSelected.one": {
    en: "{count} item selected",
    "zh-CN": "已选择 {count} 项",
    "zh-TW": "已選取 {count} 個項目",
    ko: "{count}개 항목 선택됨",
    de: "{count} Element ausgewählt",
    es: "{count} elemento seleccionado",
    fr: "{count} élément sélectionné",
  },
  "itemsSelected.other": {
    en: "{count} items selected",
    "zh-CN": "已选择 {count} 项",
    "zh-TW": "已選取 {count} 個項目",
    ko: "{count}개 항목 선택됨",
    de: "{count} Elemente ausgewählt",
    es: "{count} elementos seleccionados",
    fr: "{count} éléments sélectionnés",
  },
} satisfies Texts;
