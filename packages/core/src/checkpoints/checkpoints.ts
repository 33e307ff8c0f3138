import { Refusal } from "@velmora/protocol/refusal";
import { DAY_MS } from "../durations.ts";
import { flavorOfSep, pathOps } from "../fs/path-ops.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import type { RunnerClient } from "../workspaces/runner-client.ts";
import { unlessMissing } from "../workspaces/unless-missing.ts";

/** An open folder, which may be on another machine. */
export interface CheckpointFolder {
  readonly id: string;
  readonly root: string;
  readonly pathSep: string;
  readonly runner: Pick<RunnerClient, "call">;
}

export interface CheckpointsDeps {
  readonly database: Database;
  readonly blobs: Pick<BlobStore, "put" | "read" | "readText">;
  readonly repo: Pick<SessionRepo, "getRow" | "branch" | "currentTurn">;
  readonly now?: () => number;
}

export interface ChangedTurn {
  /** The person's message that started the turn. */
  readonly messageId: string;
  readonly paths: string[];
}

export interface FirstVersion {
  readonly path: string;
  /** Reads the text from before the first change; null when there was no such file. */
  readonly before: () => Promise<string | null>;
}

interface Checkpoint {
  readonly messageId: string;
  /** The folder it was captured in; rows from before folders were recorded have none. */
  readonly workspaceId: string | null;
  readonly path: string;
  /** Null when there was no such file. */
  readonly beforeBlob: string | null;
}

const LARGEST_FILE = 16 * 1024 * 1024;

const columns =
  "message_id AS messageId, workspace_id AS workspaceId, path, before_blob AS beforeBlob";

/**
 * Keeps what each file held before the agent first changed it in a turn, so that people can go back
 * to how things were before one of their messages.
 */
export class Checkpoints {
  readonly #deps: CheckpointsDeps;
  readonly #now: () => number;

  constructor(deps: CheckpointsDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
  }

  /**
   * To be called before every change of a file. When it fails, the file must stay as it is, or a
   * later rewind would lose what it holds now.
   */
  async capture(folder: CheckpointFolder, sessionId: string, named: string): Promise<void> {
    const { database, repo } = this.#deps;
    const root = await this.root(sessionId);
    const turn = await repo.currentTurn(root);
    if (turn === null) return;
    const path = pathOps(flavorOfSep(folder.pathSep)).absolute(named, folder.root);
    const known = database.get(
      "SELECT 1 FROM checkpoints WHERE session_id = ? AND message_id = ? AND path = ?",
      root,
      turn,
      path,
    );
    if (known) return;

    const before = await this.#keepContent(folder, path);
    if (before === undefined) return;
    database.run(
      `INSERT INTO checkpoints
        (id, session_id, message_id, path, workspace_id, before_blob, created_at)
        VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
      newId(),
      root,
      turn,
      path,
      folder.id,
      before,
      this.#now(),
    );
  }

  /**
   * Puts back every file that was changed from the message on, and answers their paths. `open` gives
   * the folder of an id, or the one where files without a recorded folder belong.
   */
  async rewind(
    sessionId: string,
    messageId: string,
    open: (workspaceId: string | null) => Promise<Pick<CheckpointFolder, "runner">>,
  ): Promise<string[]> {
    const { messages } = await this.#deps.repo.branch(sessionId);
    const start = messages.findIndex(({ id }) => id === messageId);
    if (start === -1) throw new Refusal("not_found", "That message is not in this conversation.");
    const turns = messages
      .slice(start)
      .filter(({ role, kind }) => role === "user" && kind === "normal");
    const changes = this.#deps.database.all<Checkpoint>(
      `SELECT ${columns} FROM checkpoints
        WHERE session_id = ? AND message_id IN (SELECT value FROM json_each(?))
        ORDER BY created_at DESC, rowid DESC`,
      sessionId,
      JSON.stringify(turns.map(({ id }) => id)),
    );

    const folders = new Map<string | null, Pick<CheckpointFolder, "runner">>();
    for (const { workspaceId } of changes) {
      if (!folders.has(workspaceId)) folders.set(workspaceId, await open(workspaceId));
    }
    for (const change of oldestOfEach(changes)) {
      const folder = folders.get(change.workspaceId);
      if (folder) await this.#restore(folder.runner, change);
    }
    return [...new Set(changes.map(({ path }) => path))];
  }

  /** The turns that changed files, in the order of their first change. */
  async list(sessionId: string): Promise<ChangedTurn[]> {
    const turns = Map.groupBy(this.#ofSession(sessionId), ({ messageId }) => messageId);
    return [...turns].map(([messageId, changes]) => ({
      messageId,
      paths: changes.map(({ path }) => path),
    }));
  }

  /** The files of one folder that the session changed, in the order of their first change. */
  async firstVersions(sessionId: string, workspaceId: string): Promise<FirstVersion[]> {
    const inFolder = this.#ofSession(sessionId).filter(
      (change) => change.workspaceId === workspaceId || change.workspaceId === null,
    );
    const firstChanges = new Map<string, Checkpoint>();
    for (const change of inFolder) {
      if (!firstChanges.has(change.path)) firstChanges.set(change.path, change);
    }
    return [...firstChanges.values()].map(({ path, beforeBlob }) => ({
      path,
      before: async () => (beforeBlob === null ? null : this.#deps.blobs.readText(beforeBlob)),
    }));
  }

  async prune(days: number): Promise<void> {
    const oldest = this.#now() - days * DAY_MS;
    this.#deps.database.run("DELETE FROM checkpoints WHERE created_at < ?", oldest);
  }

  /** The conversation that a sub-agent or side chat belongs to: its changes count there. */
  async root(sessionId: string): Promise<string> {
    const { repo } = this.#deps;
    let session = await repo.getRow(sessionId);
    while (session?.parentSessionId) {
      const parent = await repo.getRow(session.parentSessionId);
      if (!parent) break;
      session = parent;
    }
    return session?.id ?? sessionId;
  }

  /** The blob of what the file holds, null without a file, undefined for one that isn't kept. */
  async #keepContent(
    { runner }: CheckpointFolder,
    path: string,
  ): Promise<string | null | undefined> {
    const file = await unlessMissing(runner.call("fs.stat", { path }));
    if (!file) return null;
    if (file.type !== "file" || file.size > LARGEST_FILE) return undefined;
    const { content, truncated } = await runner.call("fs.read", { path, encoding: "base64" });
    // It has grown since, beyond what a runner sends.
    if (truncated) return undefined;
    const bytes = Buffer.from(content, "base64");
    return (await this.#deps.blobs.put(bytes, "application/octet-stream")).sha256;
  }

  async #restore(
    runner: CheckpointFolder["runner"],
    { path, beforeBlob }: Checkpoint,
  ): Promise<void> {
    if (beforeBlob === null) {
      await unlessMissing(runner.call("fs.remove", { path }));
      return;
    }
    const content = (await this.#deps.blobs.read(beforeBlob)).toString("base64");
    await runner.call("fs.write", { path, content, encoding: "base64", mkdirp: true });
  }

  #ofSession(sessionId: string): Checkpoint[] {
    return this.#deps.database.all(
      `SELECT ${columns} FROM checkpoints WHERE session_id = ? ORDER BY created_at, rowid`,
      sessionId,
    );
  }
}

/** Of changes that come newest first, the last of each file: only its content stays in the end. */
function oldestOfEach(changes: readonly Checkpoint[]): Checkpoint[] {
  const oldest = new Map<string, Checkpoint>();
  for (const change of changes) {
    const file = JSON.stringify([change.workspaceId, change.path]);
    oldest.delete(file);
    oldest.set(file, change);
  }
  return [...oldest.values()];
}
