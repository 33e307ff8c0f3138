/*
 * Keeps projects in a table reached through RecordTable, and turns to plain SQL for owners, counts
 * and deletion. Creating and updating both end by reading the row again, so callers get what is
 * stored, or an error when the project doesn't exist. The update time decides a project's place in
 * the list, which is why each write chooses whether to move it. None of the methods that take a
 * project's id check who owns it; callers can ask ownerOf.
 */
import type { Project } from "@velmora/protocol/workspaces";
import { NOT_TEMPORARY_SQL } from "../sessions/temporary.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";

export interface ProjectPatch {
  readonly name?: string | undefined;
  readonly description?: string | undefined;
  readonly instructions?: string | undefined;
  readonly pinned?: boolean | undefined;
}

export type ListedProject = Project & { readonly fileCount: number; readonly sessionCount: number };

interface ProjectRow extends Project {
  readonly userId?: string | null;
}

const projectFields: Fields<ProjectRow> = {
  id: "value",
  name: "value",
  description: "value",
  instructions: "value",
  pinnedAt: "value",
  createdAt: "value",
  updatedAt: "value",
  userId: "write-only",
};

/** Projects: what a group of sessions and files has in common, and the instructions for them. */
export class ProjectRepo {
  readonly #database: Database;
  readonly #projects: RecordTable<ProjectRow>;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#projects = new RecordTable(database, "projects", projectFields);
    this.#now = now;
  }

  /** The person's projects, or everybody's, the latest updated first. */
  async list(userId?: string): Promise<ListedProject[]> {
    const projects =
      userId === undefined
        ? this.#projects.all("ORDER BY updated_at DESC")
        : this.#projects.all("WHERE user_id = ? ORDER BY updated_at DESC", userId);
    // One JSON array fits a single bound parameter, however many projects there are. With no
    // projects it is "[]", and both counts find nothing.
    const ids = JSON.stringify(projects.map(({ id }) => id));
    const files = this.#countIn("files", "true", ids);
    const sessions = this.#countIn(
      "sessions",
      `${NOT_TEMPORARY_SQL} AND parent_session_id IS NULL AND archived_at IS NULL`,
      ids,
    );
    // GROUP BY gives no row for a project without files or sessions, so a missing entry means
    // zero.
    return projects.map((project) => ({
      ...project,
      fileCount: files.get(project.id) ?? 0,
      sessionCount: sessions.get(project.id) ?? 0,
    }));
  }

  async get(id: string): Promise<Project | undefined> {
    return this.#projects.get(id);
  }

  /** The owner's id, null for a project without one, undefined when there is no such project. */
  async ownerOf(id: string): Promise<string | null | undefined> {
    const row = this.#database.get<{ owner: string | null }>(
      "SELECT user_id AS owner FROM projects WHERE id = ?",
      id,
    );
    // A missing row gives undefined and a row without an owner gives null, so the two cases stay
    // apart.
    return row?.owner;
  }

  async create(project: {
    readonly userId?: string | null;
    readonly name: string;
    readonly description: string;
  }): Promise<Project> {
    const id = newId();
    const now = this.#now();
    this.#projects.insert({ ...project, id, createdAt: now, updatedAt: now });
    return this.#existing(id);
  }

  /** Pinning alone leaves the project's place among the recently updated. */
  async update(id: string, { pinned, ...fields }: ProjectPatch): Promise<Project> {
    // A key that is present but undefined is no change, and pinned was already taken out: {
    // pinned: true } gives false here, { name: "Job" } gives true.
    const changes = Object.values(fields).some((value) => value !== undefined);
    // Pinning stores the current time and unpinning stores null. When pinned isn't given, the key
    // is left out, so an existing pin keeps its time.
    this.#projects.update(id, {
      ...fields,
      ...(pinned === undefined ? {} : { pinnedAt: pinned ? this.#now() : null }),
      ...(changes ? { updatedAt: this.#now() } : {}),
    });
    return this.#existing(id);
  }

  /** Counts as an update, for example when a file was added. */
  async touch(id: string): Promise<void> {
    // Nothing is read back, so unlike update this doesn't report a missing project through
    // #existing.
    this.#projects.update(id, { updatedAt: this.#now() });
  }

  /** Its files go with it; its sessions and memory stay, without a project. */
  async delete(id: string): Promise<void> {
    this.#database.run("DELETE FROM projects WHERE id = ?", id);
  }

  /**
   * The table and the condition become part of the SQL text, so they must be fixed strings from
   * this class; only the ids are bound.
   */
  #countIn(table: "files" | "sessions", condition: string, projectIds: string) {
    const rows = this.#database.all<{ id: string; count: number }>(
      `SELECT project_id AS id, count(*) AS count FROM ${table}
        WHERE project_id IN (SELECT value FROM json_each(?)) AND ${condition} GROUP BY project_id`,
      projectIds,
    );
    return new Map(rows.map(({ id, count }) => [id, count]));
  }

  /**
   * Turns a missing row into an error for methods that promise a project.
   */
  #existing(id: string): Project {
    const project = this.#projects.get(id);
    if (!project) throw new Error("Project not found");
    return project;
  }
}
