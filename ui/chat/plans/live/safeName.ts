// Names that every disk takes, made from what a model or a date gives.

const kLongest = 255; // Bytes.
const kDevices = /^(?:CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])$/i;

// For a folder. Empty when nothing is left of it.
export function safeName(name: string): string {
  return cutToFit(cleaned(name));
}

// For a file. It keeps the old name's extension, unless it has one of its own.
export function safeFileName(wanted: string, old: string): string {
  const name = cleaned(wanted);
  const [, extension] = split(old);
  if (!name) return "";
  if (extension && name.toLowerCase().endsWith(extension.toLowerCase())) {
    const stem = name.slice(0, -extension.length).replace(/\.+$/, "");
    return stem && cutToFit(stem + name.slice(-extension.length));
  }
  return cutToFit(/\.(?=\d*[a-z])[a-z\d]{1,8}$/i.test(name) ? name : name + extension);
}

// "a (2).jpg". The number is never what is cut off.
export function numbered(name: string, number: number): string {
  return cutToFit(name, ` (${number})`);
}

function cleaned(name: string): string {
  const plain = name
    .replace(/\p{Cc}/gu, "")
    .replace(/[<>:"|?*]/g, "-")
    .replace(/ {2,}/g, " ")
    .trim()
    .replace(/[. ]+$/, "");
  return kDevices.test(split(plain)[0]) ? `_${plain}` : plain;
}

function split(name: string): [stem: string, extension: string] {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ""];
}

const encoder = new TextEncoder();

function cutToFit(name: string, suffix = ""): string {
  const parts = split(name);
  const [stem, extension] = encoder.encode(parts[1]).length <= 16 ? parts : [name, ""];
  const room = new Uint8Array(kLongest - encoder.encode(suffix + extension).length);
  const { read } = encoder.encodeInto(stem, room); // It takes whole characters only.
  return (read < stem.length ? stem.slice(0, read).trimEnd() : stem) + suffix + extension;
}
