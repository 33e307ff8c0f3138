/**
 * Shows sizes in steps of 1024: 1536 bytes become "2 KB", 1572864 "1.5 MB".
 */
const kibibyte = 1024;
const mebibyte = kibibyte * kibibyte;

export function formatBytes(bytes: number): string {
  if (bytes < kibibyte) return `${bytes} B`;
  if (bytes < mebibyte) return `${Math.round(bytes / kibibyte)} KB`;
  return `${(bytes / mebibyte).toFixed(1)} MB`;
}
