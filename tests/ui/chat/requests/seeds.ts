// What people say to the chat, in pieces: sentences.ts puts them together. A "{}" takes the wish, and the other
// names in braces what they say.
import type { Locale } from "../../../../ui/text/form/locales";

export interface Seeds {
  tell: string[]; // Around a wish that is told: "please {}".
  ask: string[]; // Around one that is asked for: "could you {}?"
  sort: [told: string, asked: string][]; // With {folder} and {by}.
  copies: [told: string, asked: string][]; // With {in}.
  naming: [told: string, asked: string][]; // New names for {files}.
  folders: [what: string, where: string, hint: string][];
  unknown: string[]; // Names of folders that Quorva hasn't met.
  by: Record<"type" | "year" | "month" | "topic", string[]>;
  files: [said: string, media: "photo" | "video"][];
  find: string[]; // With {name}.
  names: [said: string, term: string][];
  undo: string[];
  rule: string[];
  stop: string[];
  cancel: string[];
  agree: string[];
  thanks: string[];
  questions: string[];
  changes: string[]; // To a plan that waits.
  too: string[]; // The folder Documents, behind a plan for another one.
  talk: string[]; // No change, also while a plan waits.
  english: Record<string, string>; // Words that somebody may say in English.
}

export const seeds: Record<Locale, Seeds> = {
  en: {
    tell: ["{}", "please {}", "{}, please", "hi, {}", "{}, thanks", "ok, now {}", "I want you to {}"],
    ask: ["could you {}?", "can you please {}?", "would you {} for me?", "I'd like to {}", "help me to {}"],
    sort: [
      ["sort {folder} {by}", "sort {folder} {by}"],
      ["tidy up {folder} {by}", "tidy up {folder} {by}"],
      ["organize everything {in} {by}", "organize everything {in} {by}"],
      ["clean {folder} up {by}", "clean {folder} up {by}"],
    ],
    copies: [
      ["find duplicates {in}", "find duplicates {in}"],
      ["look for duplicate files {in}", "look for duplicate files {in}"],
    ],
    naming: [
      ["rename {files} with the date", "rename {files} with the date"],
      ["give {files} better names", "give {files} better names"],
    ],
    folders: [
      ["my downloads", "in my downloads", "Downloads"],
      ["the desktop", "on my desktop", "Desktop"],
      ["my Documents folder", "in my Documents folder", "Documents"],
      ["the folder Projects", "in the folder Projects", "Projects"],
      ["the Kestrel folder", "in the Kestrel folder", "Kestrel"],
      ["~/Work/Old", "in ~/Work/Old", "~/Work/Old"],
      ["Tax Papers", "in Tax Papers", "Tax Papers"],
      ['"Holiday Rome"', 'in "Holiday Rome"', "Holiday Rome"],
      ["Pictures Rome", "in Pictures Rome", "Pictures Rome"],
      ['the folder "Old bills"', 'in the folder "Old bills"', "Old bills"],
    ],
    unknown: ["Wedding Stuff", "holiday snaps", "Taxes 2022"],
    by: {
      type: ["by type", "by file type"],
      year: ["by year"],
      month: ["by month"],
      topic: ["by client", "by supplier"],
    },
    files: [
      ["the photos", "photo"],
      ["my videos", "video"],
    ],
    find: [
      "where is {name}?",
      "find {name}",
      "I can't find {name}",
      "where did you put {name}?",
      "where did {name} go?",
    ],
    names: [
      ["my lease", "lease"],
      ["the photo of the beach", "photo of the beach"],
      ["the 2023 tax return", "2023 tax return"],
    ],
    undo: ["undo that", "put everything back", "undo the last sort", "I want everything back the way it was"],
    rule: [
      "from now on, put new invoices into Bills",
      "make a rule for PDFs",
      "always move new photos to Pictures",
    ],
    stop: ["stop", "wait a moment", "stop sorting", "don't move anything"],
    cancel: ["cancel", "never mind", "no thanks"],
    agree: ["yes", "ok, do it", "go ahead", "looks good"],
    thanks: ["thanks", "thank you very much", "hello"],
    questions: [
      "how do I undo a sort?",
      "what can you do?",
      "what does Quorva cost?",
      "where are the settings?",
    ],
    changes: [
      "put the pictures into their own folder",
      "use fewer folders",
      "leave the PDFs where they are",
      "only the documents",
      "sort only the documents",
      "but by year",
    ],
    too: ["the documents too", "now my documents", "my documents as well, please"],
    talk: ["thx!", "Thanks, that's perfect", "I'll be back in five minutes", "put the kettle on"],
    english: {},
  },
  de: {
    tell: ["{}", "bitte {}", "{}, bitte", "hallo, {}", "{}, danke", "ok, jetzt {}"],
    ask: [
      "kannst du {}?",
      "könntest du bitte {}?",
      "würden Sie mir {}?",
      "ich möchte {}",
      "ich würde gerne {}",
    ],
    sort: [
      ["sortiere {folder} {by}", "{folder} {by} sortieren"],
      ["räum {folder} {by} auf", "{folder} {by} aufräumen"],
      ["ordne alles {in} {by}", "alles {in} {by} ordnen"],
      ["bring {in} Ordnung rein {by}", "{in} {by} Ordnung schaffen"],
    ],
    copies: [
      ["such Duplikate {in}", "{in} Duplikate suchen"],
      ["finde doppelte Dateien {in}", "{in} doppelte Dateien finden"],
    ],
    naming: [
      ["benenne {files} nach Datum um", "{files} nach Datum umbenennen"],
      ["schreib das Datum in die Namen, und zwar für {files}", "{files} mit dem Datum umbenennen"],
    ],
    folders: [
      ["meine Downloads", "in meinen Downloads", "Downloads"],
      ["den Schreibtisch", "auf dem Schreibtisch", "Desktop"],
      ["meinen Dokumente-Ordner", "im Ordner Dokumente", "Documents"],
      ["den Ordner Projekte", "im Ordner Projekte", "Projekte"],
      ["~/Projekte/Alt", "in ~/Projekte/Alt", "~/Projekte/Alt"],
      ["Tax Papers", "in Tax Papers", "Tax Papers"],
      ["„Urlaub Rom“", "in „Urlaub Rom“", "Urlaub Rom"],
      ["Bilder Urlaub", "in Bilder Urlaub", "Bilder Urlaub"],
      ["den Ordner „Rechnungen alt“", "im Ordner „Rechnungen alt“", "Rechnungen alt"],
    ],
    unknown: ["Omas Kram", "hochzeit fotos", "Steuer 2022"],
    by: {
      type: ["nach Typ", "nach Dateityp"],
      year: ["nach Jahr", "nach Jahren"],
      month: ["nach Monat"],
      topic: ["nach Kunde", "nach Lieferant"],
    },
    files: [
      ["die Fotos", "photo"],
      ["meine Videos", "video"],
    ],
    find: [
      "wo ist {name}?",
      "suche {name}",
      "ich finde {name} nicht",
      "wo hast du {name} hingelegt?",
      "{name} ist weg",
    ],
    names: [
      ["mein Mietvertrag", "Mietvertrag"],
      ["das Foto vom Strand", "Foto vom Strand"],
      ["die Steuererklärung 2023", "Steuererklärung 2023"],
    ],
    undo: [
      "mach das rückgängig",
      "leg alles wieder zurück",
      "stell alles wieder her",
      "ich will alles so haben wie vorher, mach es rückgängig",
    ],
    rule: [
      "leg neue Rechnungen ab jetzt nach Belege",
      "erstell eine Regel für PDFs",
      "verschieb neue Fotos immer nach Bilder",
    ],
    stop: ["stopp", "warte mal", "hör auf zu sortieren", "nichts verschieben"],
    cancel: ["abbrechen", "vergiss es", "nein danke"],
    agree: ["ja", "ok, mach das", "leg los", "passt so"],
    thanks: ["danke", "vielen Dank", "hallo"],
    questions: [
      "wie mache ich das rückgängig?",
      "was kannst du?",
      "was kostet Quorva?",
      "wo sind die Einstellungen?",
    ],
    changes: [
      "pack die Bilder in einen eigenen Ordner",
      "nimm weniger Ordner",
      "lass die PDFs, wo sie sind",
      "nur die Dokumente",
      "sortier nur die Dokumente",
      "lieber nach Jahr",
    ],
    too: ["die Dokumente auch", "jetzt meine Dokumente", "bitte auch die Dokumente"],
    talk: ["thx", "Danke, das ist perfekt", "ich bin in fünf Minuten zurück"],
    english: {
      Typ: "type",
      Dateityp: "file type",
      Downloads: "downloads",
      Schreibtisch: "desktop",
      bitte: "please",
      Duplikate: "duplicates",
      Datum: "date",
    },
  },
  es: {
    tell: ["{}", "por favor, {}", "{}, por favor", "hola, {}", "{}, gracias", "vale, ahora {}"],
    ask: ["¿puedes {}?", "¿podrías {}?", "¿me puedes ayudar a {}?", "quiero {}", "me gustaría {}"],
    sort: [
      ["ordena {folder} {by}", "ordenar {folder} {by}"],
      ["organiza {folder} {by}", "organizar {folder} {by}"],
      ["pon orden {in} {by}", "poner orden {in} {by}"],
      ["clasifica todo lo que hay {in} {by}", "clasificar todo lo que hay {in} {by}"],
    ],
    copies: [
      ["busca duplicados {in}", "buscar duplicados {in}"],
      ["encuentra archivos repetidos {in}", "encontrar archivos repetidos {in}"],
    ],
    naming: [
      ["renombra {files} con la fecha", "renombrar {files} con la fecha"],
      ["cambia el nombre de {files}", "cambiar el nombre de {files}"],
    ],
    folders: [
      ["mis descargas", "en mis descargas", "Downloads"],
      ["el escritorio", "en el escritorio", "Desktop"],
      ["la carpeta Documentos", "en la carpeta Documentos", "Documents"],
      ["la carpeta Proyectos", "en la carpeta Proyectos", "Proyectos"],
      ["~/Proyectos/Viejo", "en ~/Proyectos/Viejo", "~/Proyectos/Viejo"],
      ["Tax Papers", "en Tax Papers", "Tax Papers"],
      ["«Viaje Roma»", "en «Viaje Roma»", "Viaje Roma"],
      ["Documentos Roma", "en Documentos Roma", "Documentos Roma"],
      ["la carpeta «Facturas viejas»", "en la carpeta «Facturas viejas»", "Facturas viejas"],
    ],
    unknown: ["Boda Ana", "papeles casa", "Impuestos 2022"],
    by: {
      type: ["por tipo", "por tipo de archivo"],
      year: ["por año", "por años"],
      month: ["por mes"],
      topic: ["por cliente", "por proveedor"],
    },
    files: [
      ["las fotos", "photo"],
      ["mis vídeos", "video"],
    ],
    find: [
      "¿dónde está {name}?",
      "busca {name}",
      "no encuentro {name}",
      "¿dónde has puesto {name}?",
      "he perdido {name}",
    ],
    names: [
      ["mi contrato de alquiler", "contrato de alquiler"],
      ["la foto de la playa", "foto de la playa"],
      ["la declaración de 2023", "declaración de 2023"],
    ],
    undo: [
      "deshaz eso",
      "devuelve todo a su sitio",
      "deshaz la última ordenación",
      "quiero todo como estaba antes, deshazlo",
    ],
    rule: [
      "a partir de ahora, mueve las facturas nuevas a Recibos",
      "crea una regla para los PDF",
      "mueve siempre las fotos nuevas a Imágenes",
    ],
    stop: ["para", "espera un momento", "deja de ordenar", "no muevas nada"],
    cancel: ["cancelar", "olvídalo", "no, gracias"],
    agree: ["sí", "vale, hazlo", "adelante", "de acuerdo"],
    thanks: ["gracias", "muchas gracias", "hola"],
    questions: [
      "¿cómo deshago una ordenación?",
      "¿qué puedes hacer?",
      "¿cuánto cuesta Quorva?",
      "¿dónde están los ajustes?",
    ],
    changes: [
      "pon las imágenes en su propia carpeta",
      "usa menos carpetas",
      "deja los PDF donde están",
      "solo los documentos",
      "mejor por año",
    ],
    too: ["los documentos también", "ahora mis documentos", "también los documentos, por favor"],
    talk: ["thx", "vuelvo en cinco minutos"],
    english: {
      tipo: "type",
      descargas: "downloads",
      escritorio: "desktop",
      duplicados: "duplicates",
      fecha: "date",
    },
  },
  fr: {
    tell: ["{}", "s'il te plaît, {}", "{}, s'il vous plaît", "bonjour, {}", "{}, merci", "ok, maintenant {}"],
    ask: ["peux-tu {} ?", "pourriez-vous {} ?", "est-ce que tu peux {} ?", "je voudrais {}", "aide-moi à {}"],
    sort: [
      ["range {folder} {by}", "ranger {folder} {by}"],
      ["trie {folder} {by}", "trier {folder} {by}"],
      ["mets de l'ordre {in} {by}", "mettre de l'ordre {in} {by}"],
      ["classe tout ce qui est {in} {by}", "classer tout ce qui est {in} {by}"],
    ],
    copies: [
      ["cherche les doublons {in}", "chercher les doublons {in}"],
      ["trouve les fichiers en double {in}", "trouver les fichiers en double {in}"],
    ],
    naming: [
      ["renomme {files} avec la date", "renommer {files} avec la date"],
      ["change le nom des fichiers pour {files}", "changer le nom des fichiers pour {files}"],
    ],
    folders: [
      ["mes téléchargements", "dans mes téléchargements", "Downloads"],
      ["le bureau", "sur mon bureau", "Desktop"],
      ["le dossier Documents", "dans le dossier Documents", "Documents"],
      ["le dossier Projets", "dans le dossier Projets", "Projets"],
      ["~/Projets/Vieux", "dans ~/Projets/Vieux", "~/Projets/Vieux"],
      ["Tax Papers", "dans Tax Papers", "Tax Papers"],
      ["« Voyage Rome »", "dans « Voyage Rome »", "Voyage Rome"],
      ["Documents Rome", "dans Documents Rome", "Documents Rome"],
      ["le dossier « Vieilles factures »", "dans le dossier « Vieilles factures »", "Vieilles factures"],
    ],
    unknown: ["Mariage Léa", "paperasse maison", "Impôts 2022"],
    by: {
      type: ["par type", "par type de fichier"],
      year: ["par année", "par an"],
      month: ["par mois"],
      topic: ["par client", "par fournisseur"],
    },
    files: [
      ["les photos", "photo"],
      ["mes vidéos", "video"],
    ],
    find: [
      "où est {name} ?",
      "cherche {name}",
      "je ne retrouve plus {name}",
      "où as-tu mis {name} ?",
      "j'ai perdu {name}",
    ],
    names: [
      ["mon bail", "bail"],
      ["la photo de la plage", "photo de la plage"],
      ["la déclaration de 2023", "déclaration de 2023"],
    ],
    undo: [
      "annule la dernière action",
      "remets tout à sa place",
      "annule le dernier rangement",
      "remets tout comme avant",
    ],
    rule: [
      "désormais, mets les nouvelles factures dans Reçus",
      "crée une règle pour les PDF",
      "déplace toujours les nouvelles photos vers Images",
    ],
    stop: ["stop", "attends un instant", "arrête de ranger", "ne déplace rien"],
    cancel: ["laisse tomber", "non merci", "tant pis"],
    agree: ["oui", "ok, vas-y", "d'accord", "ça marche"],
    thanks: ["merci", "merci beaucoup", "bonjour"],
    questions: [
      "comment annuler un rangement ?",
      "que peux-tu faire ?",
      "combien coûte Quorva ?",
      "où sont les réglages ?",
    ],
    changes: [
      "mets les images dans leur propre dossier",
      "utilise moins de dossiers",
      "laisse les PDF où ils sont",
      "seulement les documents",
      "plutôt par année",
    ],
    too: ["les documents aussi", "maintenant mes documents", "aussi les documents, s'il te plaît"],
    talk: ["thx", "je reviens dans cinq minutes"],
    english: {
      type: "type",
      téléchargements: "downloads",
      bureau: "desktop",
      doublons: "duplicates",
      date: "date",
    },
  },
  ko: {
    tell: ["{} 줘", "{} 주세요", "{} 줘, 고마워", "안녕, {} 줘", "좀 {} 줘"],
    ask: ["{} 줄래?", "{} 줄 수 있어?", "{} 주시겠어요?", "{} 주실 수 있나요?"],
    sort: [
      ["{folder} {by} 정리해", "{folder} {by} 정리해"],
      ["{in} 있는 파일을 {by} 분류해", "{in} 있는 파일을 {by} 분류해"],
      ["{folder} {by} 깔끔하게 정리해", "{folder} {by} 깔끔하게 정리해"],
    ],
    copies: [
      ["{in} 중복 파일을 찾아", "{in} 중복 파일을 찾아"],
      ["{in} 똑같은 파일 찾아", "{in} 똑같은 파일 찾아"],
    ],
    naming: [
      ["{files} 이름에 날짜를 넣어", "{files} 이름에 날짜를 넣어"],
      ["{files} 이름을 바꿔", "{files} 이름을 바꿔"],
    ],
    folders: [
      ["다운로드를", "다운로드에", "Downloads"],
      ["바탕화면을", "바탕화면에", "Desktop"],
      ["문서 폴더를", "문서 폴더에", "Documents"],
      ["프로젝트 폴더를", "프로젝트 폴더에", "프로젝트"],
      ["~/프로젝트를", "~/프로젝트에", "~/프로젝트"],
      ["Tax Papers를", "Tax Papers에", "Tax Papers"],
      ['"옛날 영수증"을', '"옛날 영수증"에', "옛날 영수증"],
      ["뚝딱이 폴더를", "뚝딱이 폴더에", "뚝딱이"],
    ],
    unknown: ["결혼식 자료", "세금 2022", "할머니 레시피"],
    by: {
      type: ["종류별로", "파일 형식별로"],
      year: ["연도별로"],
      month: ["월별로"],
      topic: ["고객별로", "업체별로"],
    },
    files: [
      ["사진", "photo"],
      ["동영상", "video"],
    ],
    find: ["{name} 어디 있어?", "{name} 찾아 줘", "{name} 못 찾겠어", "{name} 어디에 뒀어?"],
    names: [
      ["임대차 계약서", "임대차 계약서"],
      ["해변 사진", "해변 사진"],
      ["2023 세금 신고서", "2023 세금 신고서"],
    ],
    undo: ["되돌려 줘", "전부 원래대로 돌려놔", "방금 정리한 거 취소해 줘", "실행 취소"],
    rule: [
      "앞으로 새 송장은 영수증 폴더로 옮겨 줘",
      "PDF 규칙을 만들어 줘",
      "새 사진은 항상 사진 폴더로 옮겨 줘",
    ],
    stop: ["멈춰", "잠깐만", "정리 그만해", "아무것도 옮기지 마"],
    cancel: ["취소", "됐어", "아니요"],
    agree: ["네", "좋아, 진행해", "그래", "적용해"],
    thanks: ["고마워", "감사합니다", "안녕하세요"],
    questions: ["정리를 어떻게 되돌려?", "뭐 할 수 있어?", "Quorva는 얼마야?", "설정은 어디 있어?"],
    changes: [
      "이미지는 따로 폴더에 넣어 줘",
      "폴더를 더 적게 만들어 줘",
      "PDF는 그대로 둬",
      "문서만",
      "차라리 연도별로",
    ],
    too: ["문서도", "문서도 정리해 줘", "문서 폴더도 부탁해요"],
    talk: ["ㄱㅅ", "감사해요~", "5분 뒤에 올게요"],
    english: { 다운로드: "downloads", 바탕화면: "desktop" },
  },
  "zh-CN": {
    tell: ["{}", "请{}", "麻烦{}，谢谢", "你好，{}", "{}，谢谢", "好的，现在{}"],
    ask: ["能帮我{}吗？", "可以帮我{}吗？", "你能不能帮我{}？", "我想{}", "可不可以帮忙{}"],
    sort: [
      ["{by}整理{folder}", "{by}整理{folder}"],
      ["把{folder}{by}整理一下", "把{folder}{by}整理一下"],
      ["把{in}的文件{by}分类", "把{in}的文件{by}分类"],
      ["{by}收拾一下{folder}", "{by}收拾一下{folder}"],
    ],
    copies: [
      ["查找{in}的重复文件", "查找{in}的重复文件"],
      ["在{in}找重复的文件", "在{in}找重复的文件"],
    ],
    naming: [
      ["用日期重命名{files}", "用日期重命名{files}"],
      ["给{files}改个名字", "给{files}改个名字"],
    ],
    folders: [
      ["下载文件夹", "下载文件夹里", "Downloads"],
      ["桌面", "桌面上", "Desktop"],
      ["文档文件夹", "文档文件夹里", "Documents"],
      ["项目甲文件夹", "项目甲文件夹里", "项目甲"],
      ["~/资料库", "~/资料库里", "~/资料库"],
      ["Tax Papers", "Tax Papers里", "Tax Papers"],
      ["“旧发票”", "“旧发票”里", "旧发票"],
      ["“旧发票”文件夹", "“旧发票”文件夹里", "旧发票"],
    ],
    unknown: ["婚礼资料", "税务2022", "奶奶菜谱"],
    by: {
      type: ["按类型", "按文件类型"],
      year: ["按年份", "按年"],
      month: ["按月份"],
      topic: ["按客户", "按供应商"],
    },
    files: [
      ["照片", "photo"],
      ["视频", "video"],
    ],
    find: ["{name}在哪里？", "帮我找{name}", "找不到{name}了", "你把{name}放哪儿了？", "{name}不见了"],
    names: [
      ["我的租房合同", "租房合同"],
      ["海边的照片", "海边的照片"],
      ["2023年报税表", "2023年报税表"],
    ],
    undo: ["撤销刚才的整理", "全部恢复原样", "把文件都放回原来的位置", "撤回"],
    rule: ["以后把新的发票都放到票据文件夹", "给PDF建一条规则", "每次有新照片都移到图片文件夹"],
    stop: ["停", "等一下", "停止整理", "别移动了"],
    cancel: ["取消", "算了", "不用了"],
    agree: ["好的", "可以，执行吧", "就这么办", "没问题"],
    thanks: ["谢谢", "你好", "多谢"],
    questions: ["怎么撤销整理？", "你能做什么？", "Quorva多少钱？", "设置在哪里？"],
    changes: ["把图片放到单独的文件夹", "少用几个文件夹", "PDF留在原处不动", "只要文档", "还是按年份吧"],
    too: ["文档也整理一下", "把文档也整理一下吧", "现在整理我的文档"],
    talk: ["谢谢~", "我五分钟后回来"],
    english: { 桌面: "desktop", 类型: "type" },
  },
  "zh-TW": {
    tell: ["{}", "請{}", "麻煩{}，謝謝", "你好，{}", "{}，謝謝", "好的，現在{}"],
    ask: ["能幫我{}嗎？", "可以幫我{}嗎？", "你能不能幫我{}？", "我想{}", "可不可以幫忙{}"],
    sort: [
      ["{by}整理{folder}", "{by}整理{folder}"],
      ["把{folder}{by}整理一下", "把{folder}{by}整理一下"],
      ["把{in}的檔案{by}分類", "把{in}的檔案{by}分類"],
      ["{by}收拾一下{folder}", "{by}收拾一下{folder}"],
    ],
    copies: [
      ["尋找{in}的重複檔案", "尋找{in}的重複檔案"],
      ["在{in}找重複的檔案", "在{in}找重複的檔案"],
    ],
    naming: [
      ["用日期重新命名{files}", "用日期重新命名{files}"],
      ["幫{files}改個名字", "幫{files}改個名字"],
    ],
    folders: [
      ["下載資料夾", "下載資料夾裡", "Downloads"],
      ["桌面", "桌面上", "Desktop"],
      ["文件資料夾", "文件資料夾裡", "Documents"],
      ["專案甲資料夾", "專案甲資料夾裡", "專案甲"],
      ["~/資料庫", "~/資料庫裡", "~/資料庫"],
      ["Tax Papers", "Tax Papers裡", "Tax Papers"],
      ["「舊發票」", "「舊發票」裡", "舊發票"],
      ["「舊發票」資料夾", "「舊發票」資料夾裡", "舊發票"],
    ],
    unknown: ["婚禮資料", "報稅2022", "阿嬤食譜"],
    by: {
      type: ["依類型", "按檔案類型"],
      year: ["依年份", "按年"],
      month: ["依月份"],
      topic: ["依客戶", "依供應商"],
    },
    files: [
      ["照片", "photo"],
      ["影片", "video"],
    ],
    find: ["{name}在哪裡？", "幫我找{name}", "找不到{name}了", "你把{name}放哪了？", "{name}不見了"],
    names: [
      ["我的租屋合約", "租屋合約"],
      ["海邊的照片", "海邊的照片"],
      ["2023年報稅表", "2023年報稅表"],
    ],
    undo: ["復原剛才的整理", "全部恢復原狀", "把檔案都放回原來的位置", "收回剛剛的動作，復原"],
    rule: ["以後把新的發票都放到票據資料夾", "幫PDF建一條規則", "每次有新照片都移到圖片資料夾"],
    stop: ["停", "等一下", "停止整理", "別移動了"],
    cancel: ["取消", "算了", "不用了"],
    agree: ["好的", "可以，執行吧", "就這麼辦", "沒問題"],
    thanks: ["謝謝", "你好", "多謝"],
    questions: ["怎麼復原整理？", "你能做什麼？", "Quorva多少錢？", "設定在哪裡？"],
    changes: ["把圖片放到單獨的資料夾", "少用幾個資料夾", "PDF留在原處不動", "只要文件", "還是依年份吧"],
    too: ["文件也整理一下", "把文件也整理一下吧", "現在整理我的文件"],
    talk: ["謝謝~", "我五分鐘後回來"],
    english: { 桌面: "desktop", 類型: "type" },
  },
};
