import { expect, test } from "vitest";
import { claimsToHaveMoved } from "../../../../ui/chat/requests/claims";

test.each([
  "I have sorted your Downloads.",
  "Sure! I’ve moved 12 files into Invoices.",
  "I just organized everything by year",
  "Your files have been renamed.",
  "Your desktop is now tidied up.",
  "All done!",
  "Okay.\nEverything has now been put back.",
  "Ich habe deine Downloads nach Jahr sortiert.",
  "Die Dateien wurden verschoben.",
  "He organizado tus archivos.",
  "Los archivos han sido movidos.",
  "J’ai rangé vos téléchargements.",
  "Les fichiers ont été déplacés.",
  "다운로드 폴더를 정리했습니다.",
  "我已经整理了您的下载文件夹。",
  "檔案已經移動。",
])("%j claims work that a model cannot do", (text) => {
  expect(claimsToHaveMoved(text)).toBe(true);
});

test.each([
  "I can sort your Downloads. Shall I?",
  "I have not moved anything yet.",
  "Nothing has been moved.",
  "Once your files have been moved, you can undo it.",
  "There are 12 files in Downloads.",
  "The plan sorts them by year.",
  "Ich habe nichts verschoben.",
  "Sobald die Dateien verschoben wurden, steht es im Verlauf.",
  "No he movido nada.",
  "Je n’ai rien déplacé.",
  "L’annulation retrouve aussi ce qui a été renommé depuis.",
  "파일을 옮기지 않았습니다.",
  "我没有移动任何文件。",
  "窗口已经打开“整理”。",
])("%j claims none", (text) => {
  expect(claimsToHaveMoved(text)).toBe(false);
});
