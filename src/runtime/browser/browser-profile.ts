import { createHash } from "node:crypto";
import { chownSync, lstatSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Where a browser keeps its files, and the user that it runs as when that isn't this process's. */
export interface BrowserProfile {
  readonly folder: string;
  readonly user?: { readonly uid: number; readonly gid: number };
}

/** The user without rights, on every Linux system. */
const NOBODY = { uid: 65_534, gid: 65_534 };

/** A profile that lasts, in this folder. */
export function lastingProfile(folder: string): BrowserProfile {
  if (!isRoot()) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return { folder };
  }
  // Below the administrator's own folders the other user would see nothing.
  const name = createHash("sha256").update(folder).digest("hex").slice(0, 16);
  return ownedByNobody(`/var/tmp/velmora-${name}`);
}

/** A profile for one use; the function removes it. */
export function passingProfile(): BrowserProfile & { readonly remove: () => void } {
  const folder = mkdtempSync(join(isRoot() ? "/var/tmp" : tmpdir(), "velmora-"));
  const profile = isRoot() ? ownedByNobody(folder) : { folder };
  return {
    ...profile,
    remove: () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }),
  };
}

/** A browser locks its pages in only for other users than root. */
function isRoot(): boolean {
  return process.platform === "linux" && process.getuid?.() === 0;
}

function ownedByNobody(folder: string): BrowserProfile {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const facts = lstatSync(folder);
  // Others may write beside it, and could have laid something there.
  if (!facts.isDirectory() || ![0, NOBODY.uid].includes(facts.uid)) {
    throw new Error(`${folder} belongs to somebody else.`);
  }
  chownSync(folder, NOBODY.uid, NOBODY.gid);
  return { folder, user: NOBODY };
}
