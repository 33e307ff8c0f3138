/*
 * Keeps what is remembered about each person and brings every change to it through one queue per
 * person. A conversation first gets its access, from which its prompt digest and its tools follow.
 * Instructions and imports build material from the current entries, ask the model for operations
 * and apply those that can be made, while a typed edit is written directly. Background reading is
 * handed the same repository, queue, and ask and apply functions, so it takes its turn with the
 * other changes. Whoever depends on the memory is told through `changed`, after something was
 * really written.
 */
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import {
  isFixedMemorySection,
  type MemoryChange,
  type MemoryEntry,
  type MemorySection,
  memoryDetails,
  memoryLines,
  splitMemoryExport,
} from "@velmora/protocol/memory";
import { type Clock, systemClock } from "../clock.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { Database } from "../store/database.ts";
import type { AgentTool } from "../tools/agent-tool.ts";
import { type ApplyContext, applyOp } from "./apply-op.ts";
import { BackgroundUpdates, type BackgroundUpdatesDeps } from "./background-updates.ts";
import { importTask, instructionTarget } from "./instructions.ts";
import { type MemoryAccess, memoryFor, NO_MEMORY } from "./memory-access.ts";
import { type DigestRequest, memoryDigest } from "./memory-digest.ts";
import { MemoryEditingOffError, MemoryInvalidError, MemoryNotFoundError } from "./memory-errors.ts";
import { memoryMaterial } from "./memory-material.ts";
import { askForChanges, type ChangeRequest, type MemoryModelDeps } from "./memory-model.ts";
import { MemoryRepo } from "./memory-repo.ts";
import type { ModelOp } from "./model-ops.ts";
import { sessionMemoryTools } from "./session-memory-tools.ts";

export interface MemoryServiceDeps
  extends MemoryModelDeps,
    Pick<BackgroundUpdatesDeps, "sessions" | "isShared" | "worthRemembering" | "onError"> {
  readonly database: Database;
  /** What is remembered about the person is another now. */
  readonly changed: (userId: string) => void;
  readonly clock?: Pick<Clock, "now" | "sleep" | "timeout">;
}

/** An entry, or a section with only one entry, which may not be written yet. */
export interface MemoryTarget {
  readonly id?: string;
  readonly section?: MemorySection;
}

export type MemoryEdit = Partial<Pick<MemoryEntry, "title" | "summary" | "details">>;

interface ModelChoice {
  readonly model?: string;
}

const INSTRUCTION_OUTPUT_TOKENS = 8_000;
const IMPORT_OUTPUT_TOKENS = 16_000;

/** What the system remembers about people: how conversations read it, and every way to change it. */
export class MemoryService {
  readonly repo: MemoryRepo;
  readonly #deps: MemoryServiceDeps;
  readonly #clock: Pick<Clock, "timeout">;
  /** One after another for each person: a model's changes go by the memory that it was shown. */
  readonly #changes = new KeyedQueue<string>();
  readonly #background: BackgroundUpdates;

  constructor(deps: MemoryServiceDeps) {
    const { database, clock = systemClock } = deps;
    this.#deps = deps;
    this.#clock = clock;
    this.repo = new MemoryRepo(database, clock.now);
    // The arrow function fields `access`, `#ask` and `#apply` are set before the constructor's
    // body runs, so they can be passed on here, and they keep their `this` when called from
    // elsewhere. Sharing `#changes` matters most: with a queue of its own, background reading
    // could apply changes based on entries that an instruction has just rewritten.
    this.#background = new BackgroundUpdates({
      ...deps,
      clock,
      repo: this.repo,
      access: this.access,
      changes: this.#changes,
      ask: this.#ask,
      apply: this.#apply,
    });
  }

  // ---- Conversations ----

  /** What the conversation may do with the person's memory. */
  readonly access = (session: SessionRow): MemoryAccess =>
    session.userId === null ? NO_MEMORY : memoryFor(session, this.#deps.prefs(session.userId));

  /** What the conversation's system prompt tells about the person, or null. */
  digest(
    { userId, projectId }: SessionRow,
    { read, sensitive }: MemoryAccess,
    request: Pick<DigestRequest, "tier" | "has">,
  ): string | null {
    // Null stands for three cases alike: the conversation may not read memory, it has no user, or
    // nothing is remembered yet.
    if (!read || userId === null) return null;
    const entries = this.repo.list(userId);
    if (entries.length === 0) return null;
    // A project id that isn't among this person's projects counts as no project.
    const project = this.repo.projects(userId).find(({ id }) => id === projectId) ?? null;
    const name = this.#deps.name(userId);
    return memoryDigest(entries, { ...request, name, sensitive, project });
  }

  tools(session: SessionRow, access: MemoryAccess): AgentTool[] {
    const { userId } = session;
    if (userId === null) return [];
    const { database, sessions } = this.#deps;
    const change = (op: ModelOp, context: ApplyContext) =>
      this.#changes.run(userId, async () => {
        // A string from `applyOp` is the reason why nothing was changed. It goes back to the tool
        // as the result, and `changed` isn't called for it.
        const made = applyOp(this.repo, op, context);
        if (typeof made !== "string") this.#deps.changed(userId);
        return made;
      });
    return sessionMemoryTools(
      { database, sessions, repo: this.repo, change },
      userId,
      session,
      access,
    );
  }

  turnEnded(session: SessionRow): void {
    this.#background.turnEnded(session);
  }

  catchUp(): Promise<void> {
    return this.#background.catchUp();
  }

  sessionStarted(userId: string): void {
    this.#background.sessionStarted(userId);
  }

  dispose(): void {
    this.#background.dispose();
  }

  // ---- The person's own changes ----

  /** Lets a model do what the person says, with one entry when they speak about that. */
  instruct(
    userId: string,
    text: string,
    target: MemoryTarget = {},
    { model }: ModelChoice = {},
  ): Promise<MemoryChange[]> {
    // The entries are listed inside the queued work, not before it, so the model sees what earlier
    // changes left behind. The person's place in the queue stays taken until the model has
    // answered and its changes are applied, which makes a typed edit wait as well.
    return this.#changes.run(userId, async () => {
      const entries = this.repo.list(userId);
      const { task, entry, allows } = instructionTarget(entries, target);
      // An entry that is already marked sensitive can still be worked on after the person has
      // turned the preference off. Otherwise they couldn't have it shortened or corrected.
      const sensitive = this.#mayKeepPrivate(userId) || entry?.sensitive === true;
      const projects = this.repo.projects(userId);
      const ops = await this.#ask({
        userId,
        task,
        material: memoryMaterial(entries, projects, 'document name="what they said"', text),
        sensitive,
        maxOutputTokens: INSTRUCTION_OUTPUT_TOKENS,
        priority: "urgent",
        model,
      });
      const context = { userId, source: "settings", sessionId: null, sensitive } as const;
      // The model sees all entries even when the instruction is about one, so `allows` drops
      // operations that go beyond the target. With `rewrite`, the details of an update replace the
      // old ones: "- Old" updated with "Rewritten" becomes "- Rewritten", not a list of both.
      return this.#apply(ops.filter(allows), { ...context, rewrite: true });
    });
  }

  /** Merges in what another assistant remembered. What is read stays, even if a later part fails. */
  async import(userId: string, text: string, { model }: ModelChoice = {}): Promise<MemoryChange[]> {
    const parts = splitMemoryExport(text);
    const changes: MemoryChange[] = [];
    // Each part takes its own turn in the queue, so other changes may come in between. Entries are
    // listed anew for every part: part 2 of 3 is shown what part 1 saved and can add to it instead
    // of creating it again.
    for (const [index, part] of parts.entries()) {
      const made = await this.#changes.run(userId, async () => {
        const sensitive = this.#mayKeepPrivate(userId);
        const [entries, projects] = [this.repo.list(userId), this.repo.projects(userId)];
        const ops = await this.#ask({
          userId,
          task: importTask(index + 1, parts.length),
          material: memoryMaterial(entries, projects, 'document name="pasted export"', part),
          sensitive,
          maxOutputTokens: IMPORT_OUTPUT_TOKENS,
          priority: "urgent",
          model,
        });
        return this.#apply(ops, { userId, source: "import", sessionId: null, sensitive });
      });
      changes.push(...made);
    }
    return changes;
  }

  /** Writes an entry as the person typed it. */
  async edit(userId: string, target: MemoryTarget, edit: MemoryEdit): Promise<MemoryEntry> {
    // Checked before the queue, so a refused edit doesn't wait for a model that is still
    // answering. As the method is async, the caller gets a rejected promise.
    if (!this.#deps.settings().memory.manualEditing) throw new MemoryEditingOffError();
    return this.#changes.run(userId, async () => {
      const saved = this.#write(userId, target, edit);
      // Reached only when `#write` didn't throw, so a failed edit announces nothing.
      this.#deps.changed(userId);
      return saved;
    });
  }

  /**
   * Finds the entry by its id or, without one, by its section, then updates it. A section with a
   * single entry may have none yet, and in that case the first edit creates it.
   */
  #write(userId: string, { id, section }: MemoryTarget, edit: MemoryEdit): MemoryEntry {
    const { title, summary, details } = edit;
    // Other sections can hold many entries and so don't identify one. A target of just `section:
    // "topic"` leaves `fixed`, `written` and `entry` undefined and ends in `MemoryNotFoundError`.
    const fixed = section && isFixedMemorySection(section) ? section : undefined;
    const written = fixed && this.repo.fixed(userId, fixed);
    const entry = id === undefined ? written : this.repo.get(userId, id);
    // Typed text is brought into the stored form of one fact per line. Undefined is kept apart
    // from empty text, so that an edit of the title alone isn't mistaken for one that clears the
    // details.
    const facts = details === undefined ? undefined : memoryDetails(memoryLines(details));
    const from = { source: "settings", sourceSessionId: null } as const;
    if (!entry) {
      if (!fixed) throw new MemoryNotFoundError();
      const texts = { title: "", summary: summary ?? "", details: facts ?? "" };
      return this.repo.create(userId, { section: fixed, ...texts, ...from });
    }
    // A missing title passes, since it means that the title isn't being edited. One of spaces
    // alone is refused, except in the sections with a single entry, which are created with an
    // empty title.
    if (title?.trim() === "" && !isFixedMemorySection(entry.section)) {
      throw new MemoryInvalidError("An entry needs a title.");
    }
    const saved = this.repo.update(userId, entry.id, { title, summary, details: facts, ...from });
    if (!saved) throw new MemoryNotFoundError();
    return saved;
  }

  readonly #ask = (request: ChangeRequest): Promise<ModelOp[]> =>
    askForChanges(this.#deps, this.#clock, request);

  /** Makes those changes that can be made. */
  readonly #apply = (ops: readonly ModelOp[], context: ApplyContext): MemoryChange[] => {
    // Operations run in order against the repository, so a later one meets what an earlier one
    // wrote: "Chess" followed by "CHESS" ends as one entry. Refusals come back as strings and are
    // left out without stopping the rest.
    const changes = ops
      .map((op) => applyOp(this.repo, op, context))
      .filter((change) => typeof change !== "string");
    // One call covers the whole batch, and a batch in which everything was refused makes none.
    if (changes.length > 0) this.#deps.changed(context.userId);
    return changes;
  };

  /**
   * Read from the preferences at each change rather than kept, so a switch made by the person
   * counts from the next change on.
   */
  #mayKeepPrivate(userId: string): boolean {
    return this.#deps.prefs(userId).memory.sensitive;
  }
}
