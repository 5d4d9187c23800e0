// Which files are set aside and where to: what is asked for, as the core takes it and as the person reads it.
import type { SetAsideCriteria } from "../../../generated/commands";
import { sizeIn } from "../../../text/bytes";
import { list, locale } from "../../../text/language.svelte";
import type { SetAsideFilters } from "../../model/blocks";
import { kPhotos, kVideos } from "../../safety/fileKinds";
import { isDuplicatesFolder } from "../../safety/measures";
import { t } from "../../words/words";
import { Refusal } from "../live/plan";
import { safeName } from "../live/safeName";

export const kKindExtensions: Record<SetAsideFilters["kinds"][number], string[]> = {
  documents:
    "pdf doc docx odt rtf txt md pages xls xlsx xlsm ods csv numbers ppt pptx odp key epub tex".split(" "),
  images: [...kPhotos, "svg", "psd", "ico"],
  videos: [...kVideos],
  audio: "mp3 m4a aac wav flac aif aiff ogg opus wma alac mid midi m4b".split(" "),
  archives: "zip rar 7z tar gz tgz bz2 xz iso".split(" "),
  installers: "dmg pkg mpkg exe msi msix appx deb rpm appimage".split(" "),
};

// Throws a Refusal for what cannot be done.
export function criteriaOf(filters: SetAsideFilters, to: string, now = Date.now()) {
  const { modifiedBefore: date, largerThanMb } = filters;
  const modifiedBeforeMs = date === null ? null : midnightOf(date);
  if (modifiedBeforeMs === undefined) throw refusal("badDate", { date: date! });
  if (modifiedBeforeMs !== null && modifiedBeforeMs > now) throw refusal("future", { date: date! });
  const intoFolder = folderFor(filters, to);
  const extensions = wantedExtensions(filters);
  if (extensions?.length === 0) throw refusal("noType");
  const largerThanBytes = largerThanMb ? Math.round(largerThanMb * 1_000_000) : null;
  return { modifiedBeforeMs, largerThanBytes, extensions, intoFolder } satisfies SetAsideCriteria;
}

// The local beginning of a day such as "2024-03-05". Nothing when there is no such day since 1970.
export function midnightOf(date: string): number | undefined {
  const [, year = 0, month = 0, day = 0] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date)?.map(Number) ?? [];
  const midnight = new Date(year, month - 1, day);
  return year >= 1970 && midnight.getMonth() === month - 1 && midnight.getDate() === day
    ? midnight.getTime()
    : undefined;
}

// Null: any. Empty: no file can be of these kinds and have one of these extensions.
export function wantedExtensions({
  kinds,
  extensions,
}: Pick<SetAsideFilters, "kinds" | "extensions">): string[] | null {
  const given = cleaned(extensions);
  if (kinds.length === 0) return given.length > 0 ? given : null;
  const ofKinds = cleaned(kinds.flatMap((kind) => kKindExtensions[kind]));
  return given.length > 0 ? ofKinds.filter((extension) => given.includes(extension)) : ofKinds;
}

// "videos · larger than 500 MB"
export function describeFilters({
  kinds,
  extensions,
  largerThanMb: mb,
  modifiedBefore,
}: SetAsideFilters): string {
  const endings = list(cleaned(extensions).map((extension) => `.${extension}`));
  const named = list(kinds.map((kind) => t(`chatHome.sort.setAside.kind.${kind}`)));
  const size = mb && (mb >= 1_000 ? sizeIn("gb", Math.round(mb / 100) / 10) : sizeIn("mb", Math.round(mb)));
  const date =
    modifiedBefore &&
    new Intl.DateTimeFormat(locale.current, { dateStyle: "long" }).format(midnightOf(modifiedBefore));
  const facts = [
    endings ? t("chatHome.sort.setAside.what.extensions", { extensions: endings }) : named,
    size && t("chatHome.sort.setAside.what.size", { size }),
    date && t("chatHome.sort.setAside.what.date", { date }),
  ];
  return facts.filter(Boolean).join(" · ");
}

function folderFor({ modifiedBefore, largerThanMb, kinds, extensions }: SetAsideFilters, to: string): string {
  const given = to.trim().replace(/^[/\\]+|[/\\]+$/g, "");
  if (!given) {
    const isMixed = kinds.length + extensions.length > 0 || Boolean(modifiedBefore) === Boolean(largerThanMb);
    return t(`chatHome.sort.setAside.folder.${isMixed ? "any" : modifiedBefore ? "old" : "large"}`);
  }
  const name = safeName(given);
  if (/[/\\]/.test(given)) throw refusal("notOneName", { name: given });
  if (!name) throw new Refusal(t("core.set_aside.bad_folder_name", { name: given }), "answer");
  if (name.startsWith(".")) throw refusal("hidden", { name });
  if (isDuplicatesFolder(name)) throw refusal("duplicatesFolder");
  return name;
}

function cleaned(extensions: readonly string[]): string[] {
  const plain = extensions.map((extension) => extension.trim().replace(/^\.+/, "").toLowerCase());
  return [...new Set(plain.filter(Boolean))].sort();
}

function refusal(
  why: "badDate" | "future" | "noType" | "notOneName" | "hidden" | "duplicatesFolder",
  facts = {},
) {
  return new Refusal(t(`chatHome.sort.setAside.error.${why}`, facts), "answer");
}
