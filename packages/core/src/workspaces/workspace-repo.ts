import { posix, win32 } from "node:path";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";

/** Where a folder lies. Two folders of one place have the same host and are reached the same way. */
export interface FolderPlace {
  readonly kind: WorkspaceSummary["kind"];
  /** An SSH host, a codespace's name or `SANDBOX_HOST`. */
  readonly host: string | null;
  readonly deviceId: string | null;
  readonly root: string;
}

export interface WorkspaceRow extends FolderPlace {
  readonly id: string;
  readonly userId: string;
  readonly name: string;
  /** Made for one session, and not one of the person's own folders. */
  readonly scratch: boolean;
  /** Made for a chat; such a folder is a scratch folder too. */
  readonly sandbox: boolean;
  readonly trusted: boolean;
  readonly createdAt: number;
  readonly lastUsedAt: number;
}

type Flags = Pick<WorkspaceRow, "scratch" | "sandbox" | "trusted">;
type StoredRow = Omit<WorkspaceRow, keyof Flags> & Record<keyof Flags, 0 | 1>;

const fields: Fields<StoredRow> = {
  id: "value",
  userId: "value",
  kind: "value",
  name: "value",
  root: "value",
  host: "value",
  deviceId: "value",
  scratch: "value",
  sandbox: "value",
  trusted: "value",
  createdAt: "value",
  lastUsedAt: "value",
};

/** The folders that people opened. */
export class WorkspaceRepo {
  readonly #database: Database;
  readonly #rows: RecordTable<StoredRow>;
  readonly #now: () => number;

  constructor(database: Database, now: () => number) {
    this.#database = database;
    this.#rows = new RecordTable(database, "workspaces", fields);
    this.#now = now;
  }

  /** The most recently used first. */
  list(userId: string): WorkspaceRow[] {
    return this.#all("WHERE user_id = ? ORDER BY last_used_at DESC", userId);
  }

  get(id: string): WorkspaceRow | undefined {
    return this.#all("WHERE id = ?", id)[0];
  }

  /** Undefined also for a folder of somebody else. */
  own(userId: string, id: string): WorkspaceRow | undefined {
    return this.#all("WHERE id = ? AND user_id = ?", id, userId)[0];
  }

  at(
    userId: string,
    { host, deviceId, root }: Omit<FolderPlace, "kind">,
  ): WorkspaceRow | undefined {
    return this.#all(
      "WHERE user_id = ? AND root = ? AND host IS ? AND device_id IS ?",
      userId,
      root,
      host,
      deviceId,
    )[0];
  }

  add(userId: string, place: FolderPlace, flags: Partial<Flags> = {}): WorkspaceRow {
    const { kind, host, deviceId, root } = place;
    const now = this.#now();
    const row: WorkspaceRow = {
      id: newId(),
      userId,
      kind,
      name: folderName(root),
      root,
      host,
      deviceId,
      scratch: false,
      sandbox: false,
      trusted: true,
      ...flags,
      createdAt: now,
      lastUsedAt: now,
    };
    const { scratch, sandbox, trusted } = row;
    this.#rows.insert({
      ...row,
      scratch: stored(scratch),
      sandbox: stored(sandbox),
      trusted: stored(trusted),
    });
    return row;
  }

  used(id: string): void {
    this.#rows.update(id, { lastUsedAt: this.#now() });
  }

  trust(id: string): void {
    this.#rows.update(id, { trusted: 1 });
  }

  /** The person made the scratch folder one of their own. */
  keep(id: string): void {
    this.#rows.update(id, { scratch: 0 });
  }

  /** Tells whether the person had it. */
  remove(userId: string, id: string): boolean {
    return (
      this.#database.run("DELETE FROM workspaces WHERE id = ? AND user_id = ?", id, userId) > 0
    );
  }

  /** Whether any session works there, whoever's it is. */
  isUsed(id: string): boolean {
    const found = this.#database.get("SELECT 1 FROM sessions WHERE workspace_id = ? LIMIT 1", id);
    return found !== undefined;
  }

  /** People's own folders on this machine. */
  localRoots(): string[] {
    const found = this.#database.all<{ readonly root: string }>(
      `SELECT DISTINCT root FROM workspaces
        WHERE kind = 'local' AND device_id IS NULL AND host IS NULL AND NOT scratch`,
    );
    return found.map(({ root }) => root);
  }

  #all(rest: string, ...values: readonly (string | null)[]): WorkspaceRow[] {
    return this.#rows.all(rest, ...values).map((row) => ({
      ...row,
      scratch: row.scratch === 1,
      sandbox: row.sandbox === 1,
      trusted: row.trusted === 1,
    }));
  }
}

const stored = (flag: boolean) => (flag ? 1 : 0);

/** The last part of a path, by the rules of the machine that it looks to be of. */
export function folderName(root: string): string {
  const isWindows = /^([a-z]:[\\/]|\\\\)/i.test(root);
  const { basename } = isWindows ? win32 : posix;
  return basename(root) || root;
}
