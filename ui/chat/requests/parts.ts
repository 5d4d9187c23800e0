// The parts of a sentence that the tables in ui/text/wishes list, in the groups that mean something together.
import { kStandardFolders, type Part, type Token } from "./words";

export type Parts = readonly Part[];

export const kLooking: Parts = ["find", "lost"];
export const kPhotos: Parts = ["photos", "pictures"];
export const kVideos: Parts = ["clips", "videos"];
export const kNaming: Parts = [...kPhotos, ...kVideos, "music", "kinds"]; // Part of a lost file's name: "photo of the beach".
export const kKinds: Parts = [...kNaming, "documents"];
export const kNouns: Parts = [...kKinds, "topic", "when", "desktop", "downloads"];
export const kDates: Parts = ["date", "taken", "created"];
export const kGroups: Parts = ["type", "year", "month", "topic"];
export const kCriteria: Parts = [...kGroups, ...kDates];
export const kActions: Parts = ["sort", "put", "rename", "names", "copies", "subfolders", "folders"];
export const kMeant: Parts = [...kActions, ...kKinds, ...kCriteria];

export const kAround: Parts = ["polite", "agree", "files", "small", "and", "in", "from", "into", "folder"];
export const kOnlyFolder: Parts = [...kAround, ...kStandardFolders, "too", "instead"];

export const isAny = ({ parts }: Token, wanted: Parts) => wanted.some((part) => parts.has(part));
