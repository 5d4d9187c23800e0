// Sizes of files, as people read them: "1.5 GB", in German "1,5 GB", in French "1,5 Go".
import { number, t } from "./language.svelte";

export function formatBytes(bytes: number): string {
  if (bytes >= 2 ** 40) return sizeIn("tb", bytes / 2 ** 40, 1);
  if (bytes >= 2 ** 30) return sizeIn("gb", bytes / 2 ** 30, 1);
  if (bytes >= 2 ** 20) return sizeIn("mb", Math.floor(bytes / 2 ** 20));
  if (bytes >= 2 ** 10) return sizeIn("kb", Math.floor(bytes / 2 ** 10));
  return t("common.size.bytes", { count: bytes });
}

export function sizeIn(unit: "b" | "kb" | "mb" | "gb" | "tb", size: number, decimals?: number): string {
  return t(`common.size.${unit}`, { size: number(size, decimals) });
}
