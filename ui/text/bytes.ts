// "1.5 GB": how people read the size of files. In many languages it is "1,5 GB".
import { number } from "./language.svelte";

export function formatBytes(bytes: number): string {
  if (bytes >= 2 ** 40) return `${number(bytes / 2 ** 40, 1)} TB`;
  if (bytes >= 2 ** 30) return `${number(bytes / 2 ** 30, 1)} GB`;
  if (bytes >= 2 ** 20) return `${Math.floor(bytes / 2 ** 20)} MB`;
  if (bytes >= 2 ** 10) return `${Math.floor(bytes / 2 ** 10)} KB`;
  return `${bytes} bytes`;
}
