// "1.5 GB": how people read the size of files.
export function formatBytes(bytes: number): string {
  if (bytes >= 2 ** 40) return `${(bytes / 2 ** 40).toFixed(1)} TB`;
  if (bytes >= 2 ** 30) return `${(bytes / 2 ** 30).toFixed(1)} GB`;
  if (bytes >= 2 ** 20) return `${Math.floor(bytes / 2 ** 20)} MB`;
  if (bytes >= 2 ** 10) return `${Math.floor(bytes / 2 ** 10)} KB`;
  return `${bytes} bytes`;
}
