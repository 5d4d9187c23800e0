// The everyday words by which a request is known without a model, in the languages of the pages but English. They are
// regular expressions, with two signs more: "sortier~" has any ending, and "benenn~…um" some words in between.
import type { Locale } from "../../text/form/locales";

export interface Wording {
  stop: string; // The whole text is one of these, with nothing but `filler` around it.
  cancel: string; // So does this, and it sets a waiting plan aside.
  undo: string;
  rule: string; // What shall be done with new files, too.
  duplicates: string;
  find: string;
  rename: string;
  sort: string; // What is done with a whole folder.
  put: string; // A folder that is named beside it is where files shall go, and no other one to sort.
  into: string; // Folders that the sort shall make. One that is named beside it is the one to sort.
  question: string; // Makes a question about Quorva of the text.
  request: string; // "Can you …?" is none, in spite of its question mark.
  app: string; // What is Quorva's own: nobody looks for a file of that name.
  agree: string; // To a plan that waits for its button.
  filler: string; // What stands around the name of a file that is looked for.
  no: string;
  photos: string;
  videos: string;
  taken: string; // The date of a photo, and not that of its file.
  desktop: string;
  documents: string;
  downloads: string;
}

export const kWordings: Partial<Record<Locale, Wording>> = {
  de: {
    stop: "nichts (?:mehr )?(?:sortieren|verschieben|anfassen), (?:sortier|verschieb)e? nichts(?: mehr)?, (?:hör auf|stopp?|halte?),?(?: das| die| meine)?(?: dateien)?(?: zu)? (?:(?:ein)?sortieren|sortierung|ordnen|aufräumen|verschieben|umbenennen)(?:(?: bitte| sofort)? an)?, stopp?, halt, halt an, anhalten, hör auf(?: damit)?, aufhören, warte, warte mal, moment, einen moment, schluss",
    cancel:
      "abbrechen, brich ab, abbruch, vergiss es, schon gut, lass es, lass gut sein, doch nicht, nein, nein danke",
    undo: "r(?:ü|ue)ckg(?:ä|ae)ngig, widerruf~, zurück(?:leg|verschieb|setz|nehm|hol)~, (?:leg|räum|stell|setz|mach|schieb|tu|nimm|hol|bring|will|möchte)~…zurück, ^(?:bitte )?(?:alles )?(?:wieder )?zurück$, wiederherstell~, stell~…wieder her, wie (?:vorher|zuvor|früher)",
    rule: "ab (?:jetzt|sofort), von nun an, (?:zu)?künftig~, in zukunft, jedes mal, immer wenn, sobald, (?:immer|automatisch)…neue~, neue~…(?:immer|automatisch), (?:erstell~|schreib~|leg~|mach~|neue) (?:mir )?(?:bitte )?(?:eine )?(?:neue )?regel, eine regel…(?:erstell~|anleg~|mach~|schreib~)",
    duplicates: "duplikat~, doppelt~, dublette~",
    find: "wo(?:hin)? (?:ist|sind|liegt|liegen|steckt|stecken|finde ich|habe? ich|hast du|haben sie), ich (?:finde|suche), (?:suche?|finde|suchen|finden)(?: nach)?",
    rename:
      "umbenenn~, umbenannt~, benenn~…um, umzubenennen, (?:neue|andere|besser|klarer)~ namen, datum…namen",
    sort: "(?:ein)?sortier~, (?:ein|an)?ordnen, ordnet?, aufräum~, aufgeräumt, räum~, organisier~, gruppier~, ordnung, trenn~, entrümp~",
    put: "verschieb~, leg~, pack~, steck~",
    into: "eigene[nr]? ordner, in ordner, nach (?:jahr|monat|datum|typ|dateityp|art|kunde)~, pro (?:jahr|monat|kunde)~",
    question:
      "^(?:wie|was|warum|wieso|weshalb|wann|wer|welche|ist|sind|hat|kann|darf|muss|soll|gibt es(?!.*(?:doppelt|duplikat|dublette))|kostet), ^hilfe[.!]?$, (?:lösch|kündig|änder)~…(?:konto|abo|abonnement|passwort|sprache), sprache ändern, suche (?:geht|funktioniert|findet)",
    request:
      "^(?:kannst|könntest|würdest|magst) du, ^(?:können|könnten|würden) sie, ^(?:gibt es|habe? ich)…(?:doppelt|duplikat|dublette)~",
    app: "quorva, einstellung~, abo, abonnement, passwort, datenschutz, regeln?, automatisierung~",
    agree:
      "ok, okay, ja, gut, super, prima, perfekt, einverstanden, genau, (?:das )?passt(?: so)?, (?:so )?machen?(?: wir)?, mach~ (?:das|es)(?: so)?, tu~ das, los, leg los, (?:mach~ )?weiter, anwenden, wende?(?: es| ihn| den plan)? an, ausführen",
    filler:
      "hallo, bitte, jetzt, sofort, mal, mir, (?:vielen )?danke?(?: schön| sehr)?, es, alles, alle, das, die, der, den, dem, ein, eine[nrm]?, mein, meine[nrms]?, datei, dateien, dokumente?, namens, nicht, mehr, hin, nach, zu, helfen, geblieben, hingekommen, hingelegt, hingetan, verschoben, abgelegt, gespeichert, gelandet",
    no: "nichts?, kein~, ohne, nie",
    photos: "fotos?, bild, bilder~, aufnahmen?",
    videos: "videos?, filme?",
    taken: "aufgenommen, aufnahme~",
    desktop: "schreibtisch~, desktop",
    documents: "dokumente",
    downloads: "downloads?, download-?ordner",
  },
  es: {
    stop: "no (?:muev|orden|toqu)~ nada, (?:dej[ae]|par[ae]|det[eé]n|detenga) (?:de|la|el) (?:ordenar|ordenación|orden|mover|renombrar|deshacer), para, parar, pare, p[aá]ralo, alto, det[eé]n(?:te|lo|ga|gase)?, detener, basta, espera, espere, un momento",
    cancel: "cancela, cancelar, cancele, olv[ií]d[ae]lo, déj[ae]lo, no, no gracias, no importa",
    undo: "desh[aá][czg]~, rev(?:i[eé]|e)rt~, rest[aá]ur~, devu[eé]lv~, devolver~, (?:volver|vuelve|vuelva) atrás, como (?:antes|estaban?)",
    rule: "(?:a partir|de) (?:de )?(?:ahora|hoy)(?: en adelante)?, en (?:el futuro|adelante), cada vez, siempre que, cuando (?:lleg|descarg)(?:ue|uen|o), (?:siempre|automáticamente)…nuev~, nuev~…(?:siempre|automáticamente), (?:cr[eé]a~|haz~|añad~|escrib~|nueva) (?:una )?(?:nueva )?regla",
    duplicates: "duplicad~, repetid~",
    find: "(?:^¿?a?d[oó]|a?dó)nde (?:est[aá]n?|qued[oó]|fue|puse|dej[eé]|guard[eé]|(?:pus|dej|guard|met|mov)[ai]?ste|h(?:e|as|a) (?:puesto|dejado|guardado|metido|movido)|ha ido), no encuentro, (?:he|se me ha) perdido, b[uú]sc(?:a|ar|o|ue)(?:me|nos)?, encu[eé]ntr[ae](?:me|nos)?, encontrar",
    rename: "ren[oó]mbr~, c[aá]mbi~…nombres?, nuevos nombres, fecha…nombres?",
    sort: "ord[eé]n(?:a|ar|as|e|en|ado|ados|adas)(?:me|nos)?(?:las?|los?)?, (?:pon|poner|ponga) orden, clasif[ií][cq]~, organ[ií][zc]~, agr[uú]p~, l[ií]mpi~, rec[oó][jg]~, sep[aá]r~",
    put: "mu[eé]v~, mover~, p[oó]n(?:me)?(?:las?|los?)?, poner~, ponga~, m[eé]te(?:me)?(?:las?|los?)?, meter~, col[oó][cq]~",
    into: "propia carpeta, en carpetas, (?:en|a) (?:una|otra) carpeta, por (?:año|mes|fecha|tipo|cliente)~, carpeta propia",
    question:
      "^¿?(?:c[oó]mo|qué|que (?:es|hac~|hay|pued~|sabes|significa)|por qu[eé]|cuándo|qui[eé]n|cu[aá]l|cu[aá]les|cu[aá]nto|es|son|hay|puedo|se puede|tengo que), ^¡?ayuda[.!]?$, (?:elimin|borr|cancel|cambi)~…(?:mi cuenta|suscripción|contraseña|idioma)",
    request: "^¿?(?:me )?(?:puedes?|podr[ií]as?), ^¿?(?:me|nos) ~s",
    app: "quorva, configuración, ajustes, suscripción, contraseña, privacidad, reglas?, automatizaci~",
    agree:
      "ok, okay, vale, sí, si, bien, perfecto, genial, de acuerdo, hazlo, adelante, aplícalo, aplica(?: el plan)?, aplicar",
    filler:
      "hola, por favor, ya, ahora, (?:muchas )?gracias, necesito, quiero, todo, todos, todas, esto, eso, el, la, los, las, un, una, de, del, mi, mis, archivos?, documentos?, llamad[oa]",
    no: "no, sin, nunca",
    photos: "fotos?, fotografías?, imagen, imágenes",
    videos: "v[ií]deos?, películas?",
    taken: "tomad~, tomaron, se hicieron, captura",
    desktop: "escritorio",
    documents: "documentos",
    downloads: "descargas",
  },
  fr: {
    stop: "ne (?:déplace|range|trie|touche)[rz]?(?: plus)?(?: à)? rien, ne rien (?:déplacer|ranger|trier|toucher), (?:stop|stoppe[rz]?|arr[êe]te[rz]?)(?:-(?:toi|vous))?(?: (?:le |l'|de |d')(?:rangement|tri|annulation|ranger|trier|déplacer|renommer|annuler|appliquer))?, halte, attend[sz]?, attendez, un instant, une minute",
    cancel: "annule[rz]?, laisse[rz]? tomber, tant pis, non, non merci, oublie[rz]?(?: ça)?",
    undo: "(?:tu as|t'as|vous avez|quorva a)…(?:bazar|désordre), annul~, défai~, rétabli~, restaur~, reme[t]~ tout, reme[t]~…(?:place|avant), comme avant, en arrière",
    rule: "désormais, dorénavant, à partir de maintenant, à l'avenir, chaque fois, dès que, (?:toujours|automatiquement)…nouve~, nouve~…(?:toujours|automatiquement), (?:crée[rz]?|fai[st]|faire|ajoute[rz]?|écri[st]|nouvelle) (?:(?:moi )?une )?(?:nouvelle )?règle",
    duplicates: "doublons?, en double, dupliqué~",
    find: "où (?:est|sont|se trouve|se trouvent|(?:ai-je|as-tu|avez-vous|j'ai|tu as|t'as|vous avez) (?:mis|rangé|déplacé)), (?:t'as|tu as|vous avez) (?:mis|rangé) où, (?:je )?(?:ne )?(?:re)?trouve (?:pas|plus), j'ai perdu, (?:je )?(?:re)?cherche[rz]?(?:-moi)?, (?:re)?trouve[rz]?(?:-moi)?",
    rename: "renomm~, chang~…noms?, (?:nouveaux|meilleurs) noms, noms plus clairs, date…noms?",
    sort: "range[rz]?, rangement, tri, trie[rz]?, class(?:e|er|ez|ement), organis~, ordonn~, regroup~, nettoy~, nettoi~, sépar~, ménage, (?:de l'|en )ordre, bazar, en vrac, en désordre",
    put: "déplac~, met[sz]?, mettre, mettez, place[rz]?",
    into: "propre dossier, dans des dossiers, par (?:année|an|mois|date|type|client)~",
    question:
      "^(?:comment|que|qu'|quoi|pourquoi|quand|qui|quel|quelle|quels|quelles|combien|est-ce(?! que (?:tu|vous) p)|puis-je|peut-on|y a-t-il|c'est(?!…(?:bazar|vrac|désordre))), ^aide ?[.!]?$, (?:supprim|annul|résili|chang)~…(?:mon compte|abonnement|mot de passe|langue), recherche (?:ne |n')?(?:marche|fonctionne|trouve)",
    request:
      "^(?:est-ce que )?(?:peux-tu|pourrais-tu|pouvez-vous|pourriez-vous|tu peux|vous pouvez|tu pourrais|vous pourriez)",
    app: "quorva, paramètres?, réglages?, abonnement, mot de passe, confidentialité, règles?, automatisation~",
    agree:
      "ok, okay, oui, (?:très )?bien, parfait, super, d'accord, ça marche, vas-y, allez-y, fais-le, applique[rz]?(?: le plan)?",
    filler:
      "tout de suite, immédiatement, s'il (?:te|vous) pla[iî]t, stp, svp, merci(?: beaucoup)?, bonjour, maintenant, tout, tous, toutes, ça, cela, le, la, les, l', un, une, des, du, de, d', mon, ma, mes, fichiers?, documents?, nommée?, appelée?, passée?s?",
    no: "ne, n', pas, sans, jamais",
    photos: "photos?, images?",
    videos: "vidéos?, films?",
    taken: "prises?, pris, prise de vue",
    desktop: "bureau",
    documents: "documents",
    downloads: "téléchargements?",
  },
  ko: {
    stop: "(?:아무것도 )?(?:정리하|이동하|옮기)지 ?(?:마|말아)~, (?:정리|이동|변경)[를을]? ?(?:멈춰|멈추|중지|중단|정지|그만)~, 스톱, 멈춰~, 멈추~, 중지~, 중단~, 정지~, 그만~, 잠깐~, 잠시만~",
    cancel:
      "(?:방금 |아까 )?(?:정리|이동|변경|계획)?한? ?(?:거|것)? ?취소~, 됐어~, 아니, 아니[요야], 아니에요, 괜찮아~, 필요 ?없~, 하지 ?마~, 안 할~",
    undo: "실행 ?취소~, (?:방금|아까|정리|이동|변경|옮긴|바꾼)~…취소~, 되돌[려리릴]~, (?:돌려|갖다|가져다) ?(?:놔|놓)~, 원래대로~, (?:원래|이전) (?:자리|상태)~, 원위치~, 복원~, (?:원상 ?)?복구~",
    rule: "앞으로~, 매(?:주|일|달|번)~, 이제부터~, 지금부터~, 때마다, (?:항상|자동으로|늘)…새~, 새~…(?:항상|자동으로|늘), 규칙~ (?:만들~|추가~|작성~)",
    duplicates: "중복~, 겹치는~, 똑같은 (?:파일|사진|문서|거|것|게)~, 같은 (?:파일|사진|문서)[이을은]?",
    find: "어디~, 어딨~, 찾[아을기고는]~, 못 찾~, 검색~, 사라[졌진]~, 없어[졌진]~, 안 보여~",
    rename: "(?:파일 ?|사진 ?)?(?:이름|파일명)…(?:바꿔|바꾸|변경|추가|넣|고쳐|붙여)~",
    sort: "정리~, 분류~, 정렬~, 묶~, 모아~, 나눠~, 구분~, 치워~, 청소~, 깨끗~, 깔끔~, 지저분~",
    put: "옮[겨기긴]~, 이동~, \\p{L}*(?:에|로) 넣~",
    into: "(?:연도|월|날짜|종류|유형|형식|고객|파일 형식)별~, (?:별도|전용|자체|개별|각자의?) 폴더~",
    question:
      "도와줘, (?:계정|구독|비밀번호|언어)[를을]? ?(?:삭제|취소|해지|변경|바꿔|바꾸)~, 검색[이은] 안, 어떻게, 왜, 언제, 무엇~, 무슨, 뭐~, 얼마~",
    request: "\\p{L}*(?:줄래|주실래|주시겠|줄 수|주실 수)~, 되돌릴 수~, (?:중복|겹치는|똑같은|같은)~…있~",
    app: "quorva~, 설정~, 구독~, 비밀번호~, 개인정보~, 규칙~, 자동화~",
    agree: "ok, 오케이, 네, 예, 응, 그래~, 좋아~, 좋습니다, 적용~, 진행~",
    filler:
      "가요, 가나요, 고마워~, 고맙~, 감사~, 안녕~, 내, 제, 나의, 저의, 그, 이, 좀, 지금, 모두, 전부, 다, 하나, 한, 해, 해줘~, 줘~, 주세요, 해주세요, 수, 있~, 없~, 갔~, 뒀~, 두었~, 놨~, 놓았~, 넣었~, 옮겼~, 저장했~, 파일(?:들)?[이은을]?, 문서[가는를]?",
    no: "말고, 말아~, 마, 마세요, 않~, 안, 없이",
    photos: "사진~, 이미지~",
    videos: "동영상~, 비디오~, 영상~",
    taken: "촬영~, 찍은, 찍힌",
    desktop: "바탕 ?화면~, 데스크톱~",
    documents: "문서 ?폴더~, 문서에서",
    downloads: "다운로드~",
  },
  "zh-CN": {
    stop: "先?(?:停止|停下|停掉|中断|中止|终止|别再?|不要再?)(?:整理|移动|重命名|改名|动), (?:快|先|马上)?停(?:止|下来?|一停)?, 暂停, [中终]止, 打住, 等等, 等一下, 慢着, 住手",
    cancel:
      "取消(?:整理|移动|重命名|改名|方案)?, 算了, (?:先|还是)?不(?:用|要|想)?(?:整理|移动|改名|弄)了?, 不用了, 不要了, 不行, 不, 不了, 没事了",
    undo: "找回, 撤销, 撤消, 撤回, 还原, 恢复, 复原, 回退, 退回去, [放移改变弄搬挪]回, 回到原",
    rule: "以后(?!再), 从现在(?:起|开始), 从今(?:以后|往后)?, 今后, 每次, 每当, (?:只要|一)有新, (?:总是|自动|始终)…新, 新…(?:总是|自动|始终), (?:创建|新建|添加|建立?|写|加)(?:一|个|条)*规则",
    duplicates: "重复, 去重, 查重, 一模一样, (?:一样|相同)的(?:文件|文档|照片|图片)",
    find: "(?:我?[想要]|你?(?:能不能|可不可以|能否|能|可以))?请?(?:帮我|给我)?(?:查找|寻找|搜索|找|[搜查]一?下)(?!回)(?:一下|到|不到|不着)?, (?:会(?=[去跑放移存]))?(?:跑|放|移|存|弄)?(?:到|去|在)哪(?:里|儿)?去?了?, [跑放移存弄]哪(?:里|儿)?去?了?, 哪(?:里|儿)?去了, 不见了",
    rename: "重命名, 重新命名, 改个?名, (?:改|换|加|起|取)…(?:文件名|名字), (?:文件名|名字)…(?:改|加)",
    sort: "整理, 分个?类, 归类, 归整, 排序, 清理, 清一?下, 理一[理下], 收拾, 收纳, [太好很]乱, 乱[七糟]",
    put: "移动?到, 移至, 放[到进入在], 分开",
    into: "(?:单独|自己|专属|独立)…文件夹, 按(?:年|月|日期|类型|文件类型|客户|照?时间)",
    question:
      "怎么, 怎样, 如何, 什么, 多少, 哪些, ^(?:帮助|帮帮我)[。！!]?$, (?:删除?|注销|取消|修改|更改|换)…(?:账[户号]|订阅|密码|语言), 搜索(?:用不了|不能用|不了|没反应), (?:是否|能否|能不能|可不可以)(?!…(?:帮|找|把|给我|一下|撤[销回])), 有没有(?!…(?:重复|一样|相同))",
    request:
      "你能, 你可以, [能请否]帮, 可以帮, 请, (?:能|可以)…(?:把|给我|一下), ^还?(?:能|可以)(?:撤[销回]|还原|恢复), 有…重复",
    app: "quorva, 设置, 订阅, 密码, 隐私, 规则, 自动化",
    agree:
      "ok, [很挺]?好的?, 可以, 行, 嗯, 对, 是的?, 没错, 不错, 没问题, 就这[样么](?:办|做)?, 确[定认], 同意, 应用, 执行, 开始, 继续, 辛苦, 搞定",
    filler:
      "你好, 以后再说, 多?谢谢?, 你们?把, 我的, 我, 那个, 这个, 那份, 这份, 一个, 一份, 一下, 文件, 文档, 名为, 叫, 的, 了, 吧, 呢, 吗, 现在, 全部, 所有",
    no: "不, 别, 勿, 无需",
    photos: "照片, 图片, 相片",
    videos: "视频, 影片",
    taken: "拍摄",
    desktop: "桌面",
    documents: "文档",
    downloads: "下载",
  },
  "zh-TW": {
    stop: "先?(?:停止|停下|停掉|中斷|中止|終止|別再?|不要再?)(?:整理|移動|重新命名|改名|動), (?:快|先|馬上)?停(?:止|下來?|一停)?, 暫停, [中終]止, 等等, 等一下, 慢著, 住手",
    cancel:
      "取消(?:整理|移動|重新命名|改名|計畫)?, 算了, (?:先|還是)?不(?:用|要|想)?(?:整理|移動|改名|弄)了?, 不用了, 不要了, 不行, 不, 不了, 沒事了",
    undo: "找回, 復原, 撤銷, 收回, 還原, 恢復, 退回去, [放移改變弄搬挪]回, 回到原",
    rule: "以後(?!再), 從現在(?:起|開始), 從今(?:以後|往後)?, 今後, 每次, 每當, (?:只要|一)有新, (?:總是|自動|一律)…新, 新…(?:總是|自動|一律), (?:建立|新增|新建|寫|加)(?:一|個|條|項)*規則",
    duplicates: "重複, 一模一樣, (?:一樣|相同)的(?:檔案|文件|照片|圖片)",
    find: "(?:我?[想要]|你?(?:能不能|可不可以|能否|能|可以))?請?(?:幫我|給我)?(?:尋找|搜尋|找|[搜查]一?下)(?!回)(?:一下|到|不到)?, (?:會(?=[去跑放移存]))?(?:跑|放|移|存|弄)?(?:到|去|在)哪(?:裡|裏|兒)?去?了?, [跑放移存弄]哪(?:裡|裏|兒)?去?了?, 不見了",
    rename: "重新命名, 改個?名, (?:改|換|加|取)…(?:檔名|名字), (?:檔名|名字)…(?:改|加)",
    sort: "整理, 分個?類, 歸類, 排序, 清理, 清一?下, 收拾, 收納, [太好很]亂, 亂[七糟]",
    put: "移動?到, 移至, 放[到進入在], 分開",
    into: "(?:單獨|自己|專屬|獨立)…資料夾, [按依](?:年|月|日期|類型|檔案類型|客戶|照?時間)",
    question:
      "怎麼, 怎樣, 如何, 什麼, 多少, 哪些, ^(?:說明|幫助|幫幫我)[。！!]?$, (?:刪除?|註銷|取消|修改|更改|換)…(?:帳[戶號]|訂閱|密碼|語言), 搜尋(?:不能用|不了|沒反應), (?:是否|能否|能不能|可不可以)(?!…(?:幫|找|把|給我|一下|復原|還原)), 有沒有(?!…(?:重複|一樣|相同))",
    request:
      "你能, 你可以, [能請否]幫, 可以幫, 請, (?:能|可以)…(?:把|給我|一下), ^還?(?:能|可以)(?:復原|還原|恢復), 有…重複",
    app: "quorva, 設定, 訂閱, 密碼, 隱私, 規則, 自動化",
    agree:
      "ok, 很?好的?, 可以, 行, 嗯, 對, 是的?, 沒錯, 不錯, 沒問題, 就這[樣麼](?:辦|做)?, 確[定認], 同意, 套用, 執行, 開始, 繼續, 辛苦",
    filler:
      "你好, 以後再說, 多?謝謝?, 你們?把, 我的, 我, 那個, 這個, 那份, 這份, 一個, 一份, 一下, 檔案, 文件, 名為, 叫, 的, 了, 吧, 呢, 嗎, 現在, 全部, 所有",
    no: "不, 別, 勿, 無需",
    photos: "照片, 圖片, 相片",
    videos: "影片, 視訊",
    taken: "拍攝",
    desktop: "桌面",
    documents: "文件",
    downloads: "下載",
  },
};
