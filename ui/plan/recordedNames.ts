// Nobody has seen what a picture without words shows. Where its name says nothing either, a new one may say what is
// recorded: the day and time, the place, the camera, and what the person wishes. Any other word is made up.
import { contentLanguages } from "../text/form/locales";
import type { ScannedFile } from "./planReview";

// That a name may say of any picture or scan, and between its facts. Cameras and programs write some of them.
const kPlainWords = wordsOf(
  "photo photos picture pictures image images img pic video videos movie clip foto fotos bild bilder aufnahme film " +
    "imagen imagenes fotografia photographie 사진 이미지 동영상 영상 照片 图片 图像 视频 圖片 影片 " +
    "dsc dscf dscn mg cimg dji gopr hpim mov mvi pict pxl scn vid wa whatsapp screenshot " +
    "scan document doc file untitled attachment download export copy " +
    "in at on of the and with near by from taken im am bei mit von und aus de del la el en con du le les au avec et " +
    "pm uhr 오전 오후 시 분 上午 下午 点 點 时 時 分",
);
const isPlain = (word: string) => kPlainWords.has(word) || /^[a-z]$/.test(word); // "10h05", "P1010023"

// "IMG_0042.jpg", "scan (3).pdf", "3f2a90c1e77b.pdf"
export function saysNothing(name: string): boolean {
  const stem = name.replace(/(?<=.)\.[^.]*$/, "");
  return /^(?=.*\d)[0-9a-f-]{12,}$/i.test(stem) || [...wordsOf(stem)].every(isPlain);
}

export function saysWhatIsRecorded(newName: string, file: ScannedFile, wish: string): boolean {
  const { exifLocationCity, exifLocationState, exifLocationCountry, cameraMake, cameraModel } = file;
  const known = wordsOf([wish, file.path, cameraMake, cameraModel].join(" "));
  const places = new Set([exifLocationCity, exifLocationState, exifLocationCountry].filter((name) => !!name));
  const said = wordsOf(newName.replace(/\.[^.]*$/, ""));
  for (const place of places) {
    const words = [...wordsOf(place!)];
    if (!words.some((word) => said.has(word))) continue;
    words.forEach((word) => known.add(word));
    places.delete(place);
  }
  const others = [...said].filter((word) => !known.has(word) && !isPlain(word) && !dateWords().has(word));
  return others.length <= places.size; // "Lissabon" for "Lisbon": a place has a name in each language.
}

function wordsOf(text: string): Set<string> {
  const plain = text.normalize("NFD").replace(/\p{M}/gu, "").normalize().toLowerCase();
  return new Set(plain.match(/\p{L}+/gu));
}

let datesInWords: Set<string> | undefined;

// "may", "mai", "samedi", "月", in every language in which Quorva names folders.
function dateWords(): ReadonlySet<string> {
  if (datesInWords) return datesInWords;
  const days = Array.from({ length: 12 * 7 }, (_, day) => Date.UTC(2024, day % 12, 1 + (day % 7)));
  const texts = contentLanguages.flatMap(({ code }) =>
    (["full", "medium"] as const).flatMap((dateStyle) => {
      const format = new Intl.DateTimeFormat(code, { dateStyle, timeZone: "UTC" });
      return days.map((day) => format.format(day));
    }),
  );
  return (datesInWords = wordsOf(texts.join(" ")));
}
