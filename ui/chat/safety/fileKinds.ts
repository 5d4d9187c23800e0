// What the name of a file or folder tells about who needs it where it is.
import { folderOf, nameOf } from "../../lib/paths";
import { relativeFolder, withAncestors } from "../model/folders";

const setOf = (names: string) => new Set(names.split(", "));

const kProgramFolders = setOf(
  "steamapps, steamlibrary, steam library, epic games, gog games, gog galaxy, riot games, battle.net, ubisoft game launcher, ea games, origin games, xboxgames, windowsapps, program files, program files (x86), programdata, appdata, node_modules, site-packages, dist-packages, __pycache__, .git, .svn, .hg, .venv, venv",
);
const kLibraryNames = setOf("backups.backupdb, photo booth library");
const kLibraries = setOf(
  "photoslibrary, photolibrary, migratedphotolibrary, aplibrary, musiclibrary, tvlibrary, imovielibrary, fcpbundle, lrlibrary, lrdata, lrcat-data, cocatalog, dtbase2, dtsparse, sparsebundle, backupbundle, vmwarevm, pvm, utm",
);
const kOtherPackages = setOf(
  "app, appex, framework, bundle, plugin, kext, xpc, prefpane, qlgenerator, mdimporter, saver, component, wdgt, pkg, mpkg, theater, rcproject, fcpxmld, logicx, band, rtfd, pages, numbers, key, scriv, mbox, abbu, graffle, oo3, scptd, nib, cosessiondb, xcodeproj, xcworkspace, xcarchive, playground, dsym, docarchive, lrcat",
);
const kCatalogs = setOf("lrcat, lrcat-data, lrdata, lrlibrary, cosessiondb, cocatalog");
const kCatalogFiles = setOf("lrcat, lrcat-wal, lrcat-shm, lrcat-journal, cosessiondb");
const kCodeLibraries = setOf("dll, sys, ocx, drv, cpl, mui, so, dylib, pyd, node, jnilib");
const kAppData = setOf(
  "outlook files, my games, microsoft user data, zoom, parallels, virtual machines, adobe, steam, epic games, onenote notebooks, custom office templates, my received files, rockstar games, electronic arts, ubisoft, paradox interactive, klei, windowspowershell, powershell, wechat files, tencent files, virtualbox vms, vmware, unreal projects, native instruments, ableton",
);

export const kPhotos = setOf(
  "jpg, jpeg, jpe, jfif, png, heic, heif, gif, webp, tif, tiff, bmp, avif, raw, dng, cr2, cr3, nef, arw, orf, rw2, raf, srw",
);
export const kVideos = setOf("mov, mp4, m4v, avi, mkv, wmv, 3gp, mts, m2ts, webm, hevc, mpg, mpeg");

// In lower case and without its dot; empty when the name has none.
export function extensionOf(path: string): string {
  const name = nameOf(path);
  const dot = name.lastIndexOf(".");
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : "";
}

export const isPhoto = (path: string) => kPhotos.has(extensionOf(path));
export const isVideo = (path: string) => kVideos.has(extensionOf(path));

// A photo app's catalog may know it by its name and place.
export const isCatalogued = (path: string) => isPhoto(path) || isVideo(path) || /\.ps[db]$/i.test(path);

export const isProgramFolder = (name: string) => kProgramFolders.has(name.toLowerCase());

// A folder that an app shows as one thing. "ann@example.app" is a person's.
export function isPackage(name: string): boolean {
  return isLibrary(name) || (!name.includes("@") && kOtherPackages.has(extensionOf(name)));
}

export function isLibrary(name: string): boolean {
  return kLibraryNames.has(name.toLowerCase()) || (!name.includes("@") && kLibraries.has(extensionOf(name)));
}

export const isProgramLike = (name: string) => isProgramFolder(name) || isPackage(name);

export function isAppData(name: string): boolean {
  const plain = name
    .toLowerCase()
    .replace(/\.localized$/, "")
    .trim();
  return kAppData.has(plain) || /^visual studio(?: \d{4})?$/.test(plain);
}

export function anyName(path: string, fits: (name: string) => boolean): boolean {
  return path.split("/").some(fits);
}

export const isInCatalog = (path: string) => anyName(path, (name) => kCatalogs.has(extensionOf(name)));

export function isInPackage(file: string): boolean {
  return anyName(folderOf(file), isPackage) || kCatalogFiles.has(extensionOf(file));
}

// Tells the files that a program needs where they are. A subfolder that holds a code library is a program's, with
// all below it; a stray library among the loose files makes no program of the chosen folder.
export function programFileTest(root: string, files: readonly string[]): (file: string) => boolean {
  const libraries = files.filter((file) => kCodeLibraries.has(extensionOf(file)));
  const holders = new Set(libraries.map((file) => relativeFolder(file, root)));
  const known = new Map<string, boolean>(); // By folder: many files share one.
  return (file) => {
    const folder = folderOf(file);
    if (!known.has(folder)) {
      const isHeld = withAncestors(relativeFolder(file, root)).some((above) => holders.has(above));
      known.set(folder, isHeld || anyName(folder, isProgramLike));
    }
    return known.get(folder)! || kCatalogFiles.has(extensionOf(file));
  };
}

// What a folder is to the person who looks at it.
export function folderKind(name: string): "folder" | "app" | "package" {
  if (!isPackage(name)) return "folder";
  return extensionOf(name) === "app" ? "app" : "package";
}
