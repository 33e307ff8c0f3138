import { readdirSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { messageOf } from "../message-of.ts";

/** What SQLite says of a file that it can't make sense of. */
const DAMAGE = /malformed|not a database|disk image/i;

/** The failure as a sentence for the person whose database doesn't open; other failures as they are. */
export function databaseFailure(path: string, error: unknown): unknown {
  const reason = messageOf(error);
  if (!DAMAGE.test(reason)) return error;
  const backup = newestCopy(path);
  const advice = backup
    ? `Put the newest copy there is, ${backup}, in its place, or move it away to begin anew.`
    : "Put a backup in its place, or move it away to begin anew.";
  return new Error(`The database ${path} is damaged (${reason}). ${advice}`, { cause: error });
}

/** People's own copies lie beside it, as `velmora.db.bak` or `velmora-2026-12-01.db`. */
function newestCopy(path: string): string | null {
  const [stem = ""] = basename(path).split(".");
  const isCopy = (name: string) =>
    name.startsWith(stem) && name !== basename(path) && /db|bak|backup/.test(name);
  const own = /-(?:wal|shm|journal)$/;
  const copies = readdirSync(dirname(path))
    .filter((name) => isCopy(name) && !own.test(name))
    .map((name) => join(dirname(path), name))
    .toSorted((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs);
  return copies[0] ?? null;
}
