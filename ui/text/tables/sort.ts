import type { Texts } from "../texts";

export default {
  "preview.nameOnly.badge": { en: "name only" },
  "preview.leftInPlace.badge": { en: "stays put" },
  "preview.noModel": {
    en: "No language model was used. Files are grouped by type and date. Choose a provider in Settings to have your own words followed.",
    "zh-CN": "未使用语言模型。文件已按类型和日期分组。如需按您自己的描述整理，请在“设置”中选择一个服务商。",
    "zh-TW":
      "未使用語言模型。檔案已依類型和日期分組。若要依照您自己的描述整理，請在「設定」中選擇一個服務商。",
    ko: "언어 모델을 사용하지 않았습니다. 파일을 종류와 날짜별로 묶었습니다. 직접 쓴 요청대로 정리하려면 설정에서 제공업체를 선택하세요.",
    de: "Es wurde kein Sprachmodell verwendet. Die Dateien sind nach Art und Datum gruppiert. Wählen Sie in den Einstellungen einen Anbieter, damit Ihre eigenen Worte befolgt werden.",
    es: "No se ha usado ningún modelo de lenguaje. Los archivos están agrupados por tipo y fecha. Elija un proveedor en Ajustes para que se sigan sus propias palabras.",
    fr: "Aucun modèle de langage n’a été utilisé. Les fichiers sont regroupés par type et par date. Choisissez un fournisseur dans les Réglages pour que vos propres mots soient suivis.",
  },
  "preview.modelStopped": {
    en: "The language model stopped answering. The remaining files are grouped by type and date.",
    "zh-CN": "语言模型已停止响应。其余文件已按类型和日期分组。",
    "zh-TW": "語言模型已停止回應。其餘檔案已依類型和日期分組。",
    ko: "언어 모델이 더 이상 응답하지 않습니다. 나머지 파일은 종류와 날짜별로 묶었습니다.",
    de: "Das Sprachmodell antwortet nicht mehr. Die übrigen Dateien sind nach Art und Datum gruppiert.",
    es: "El modelo de lenguaje ha dejado de responder. Los archivos restantes están agrupados por tipo y fecha.",
    fr: "Le modèle de langage ne répond plus. Les fichiers restants sont regroupés par type et par date.",
  },
} satisfies Texts;
