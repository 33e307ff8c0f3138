import { posix } from "node:path";

/** The path that a request names, decoded and without a way up; null when it can't be decoded. */
export function pathOf({ url }: Request): string | null {
  try {
    const path = decodeURIComponent(new URL(url).pathname).replaceAll("\\", "/");
    return posix.normalize(`/${path}`).slice(1);
  } catch {
    return null;
  }
}
