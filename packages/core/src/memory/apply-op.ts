/*
 * Turns one change that a model asks for into a call of the memory repo, and answers with either
 * the change made or a sentence for the model. `applyOp` first looks for the entry that is meant,
 * then deletes it, changes it or adds a new one. Adding can still end in a change, when an entry
 * with the same title exists in the same place. The context sets the limits throughout: which
 * entries exist for this op, which project it may write to, and whether facts are added or
 * replaced.
 */
import {
  FIXED_MEMORY_TITLES,
  isFixedMemorySection,
  MEMORY_DETAILS_MAX,
  type MemoryChange,
  type MemoryEntry,
  type MemorySource,
  memoryDetails,
  mergeMemoryLines,
} from "@velmora/protocol/memory";
import { type MemoryRepo, visibleIn } from "./memory-repo.ts";
import { NO_ID_TO_DELETE } from "./memory-tools.ts";
import type { ModelOp } from "./model-ops.ts";

/** On whose behalf, and within which limits, a model's changes are made. */
export interface ApplyContext {
  readonly userId: string;
  /**
   * With "import", deletions are refused and the facts to remove are ignored.
   */
  readonly source: MemorySource;
  /** The conversation that the change comes from. */
  readonly sessionId: string | null;
  /** Whether private topics may be kept. */
  readonly sensitive: boolean;
  /** `details` replace an entry's facts instead of adding to them. */
  readonly rewrite?: true;
  /**
   * The project of the conversation, or null for one outside projects: then only the entries that it
   * sees exist. Left out, all of the person's do.
   */
  readonly scope?: string | null;
}

const PRIVATE =
  "The person's settings don't allow remembering health, beliefs or similar private topics, so this wasn't saved.";

/** Makes one change, or answers in a sentence why it can't be made. */
export function applyOp(
  repo: MemoryRepo,
  op: ModelOp,
  context: ApplyContext,
): MemoryChange | string {
  // Comes before the lookup, so an op marked personal is refused whatever it would do, deletions
  // included.
  if (op.personal && !context.sensitive) return PRIVATE;
  const target = targetOf(repo, op, context);
  if (op.op === "delete") return forget(repo, op, target, context);
  if (target) return change(repo, op, target, context);
  // An update with an unknown id must not become a new entry. Without an id it may: the first
  // update of a fixed section creates that section's entry.
  if (op.op === "update" && op.id !== undefined) return noSuch(op.id);
  return add(repo, op, context);
}

/**
 * An id outranks the section: if it finds nothing, the fixed entry isn't used instead. An entry
 * outside the scope counts as missing, so the answer is the same as for an id that doesn't exist.
 */
function targetOf(
  repo: MemoryRepo,
  { id, section }: ModelOp,
  { userId, scope }: ApplyContext,
): MemoryEntry | undefined {
  const isFixed = section !== undefined && isFixedMemorySection(section);
  const fixed = isFixed ? repo.fixed(userId, section) : undefined;
  const entry = id === undefined ? fixed : repo.get(userId, id);
  return entry && (scope === undefined || visibleIn(entry, scope)) ? entry : undefined;
}

const noSuch = (id: string) => `There is no memory with id ${id}.`;

/**
 * An entry of a fixed section can be deleted without an id, because `targetOf` finds it by its
 * section.
 */
function forget(
  repo: MemoryRepo,
  { id }: ModelOp,
  target: MemoryEntry | undefined,
  { userId, source }: ApplyContext,
): MemoryChange | string {
  if (source === "import") return "An import only adds to memory.";
  if (!target) return id === undefined ? NO_ID_TO_DELETE : noSuch(id);
  repo.delete(userId, target.id);
  return changeOf("deleted", target);
}

function change(
  repo: MemoryRepo,
  op: ModelOp,
  target: MemoryEntry,
  context: ApplyContext,
): MemoryChange | string {
  const { userId, source, sessionId } = context;
  // An entry can't be moved into a fixed section; such a section in the op is ignored here.
  const moves = op.section !== undefined && !isFixedMemorySection(op.section);
  // Within a conversation's scope, the project that the op names doesn't count. The entry then
  // keeps its own project, or gets the conversation's if it has none.
  const namedProject = context.scope === undefined ? op.project : undefined;
  const details = changedDetails(op, target.details, context);
  // An entry that is already over the limit may still be changed as long as it doesn't grow;
  // otherwise nobody could shorten it step by step.
  if (details && details.length > Math.max(MEMORY_DETAILS_MAX, target.details.length)) {
    return `“${target.title}” is full, so nothing was changed. Remove or shorten facts that matter less, or start another entry.`;
  }
  // Fields left undefined are meant to stay as they are, so a blank title or summary doesn't wipe
  // the old one.
  const updated = repo.update(userId, target.id, {
    title: op.title?.trim() ? op.title : undefined,
    summary: op.summary?.trim() ? op.summary : undefined,
    details,
    section: moves ? op.section : undefined,
    projectId:
      op.section === "project"
        ? (namedProject ?? target.projectId ?? projectOf(op, context))
        : undefined,
    sensitive: op.personal,
    source,
    sourceSessionId: sessionId,
  });
  return updated ? changeOf("updated", updated) : noSuch(target.id);
}

/** Undefined when the change leaves the entry's facts as they are. */
function changedDetails(
  { details, add, replace, remove }: ModelOp,
  current: string,
  { rewrite, source }: ApplyContext,
): string | undefined {
  // An empty list counts as given, so `details: []` with `rewrite` starts from no facts.
  if (!(details || add || replace || remove)) return undefined;
  const isRewritten = details && rewrite;
  // `details` are either the new start or more lines for the current facts; `add`, `replace` and
  // `remove` are then applied to that result.
  const start = isRewritten ? memoryDetails(details) : mergeMemoryLines(current, { add: details });
  return mergeMemoryLines(start, { add, replace, remove: source === "import" ? [] : remove });
}

function add(repo: MemoryRepo, op: ModelOp, context: ApplyContext): MemoryChange | string {
  const { userId, source, sessionId, scope } = context;
  const { section, summary = "" } = op;
  if (!section) return "A new memory needs a section.";
  const isFixed = isFixedMemorySection(section);
  // Fixed sections have their own titles, whatever title the op brings.
  const title = isFixed ? FIXED_MEMORY_TITLES[section] : (op.title ?? "").trim();
  if (title === "") return "A new memory needs a title.";
  const facts = [...(op.details ?? []), ...(op.add ?? [])];
  if (facts.length === 0 && summary.trim() === "") {
    return "A new memory needs a summary or details.";
  }

  const projectId = section === "project" ? projectOf(op, context) : null;
  // Looks for an entry to extend instead of creating a second one with the same title. Project
  // entries match only within the same project, so two projects can each have a “Deadlines”.
  const namesake = repo
    .titled(userId, title)
    .find(
      (entry) =>
        !isFixed &&
        entry.section === section &&
        (section !== "project" || entry.projectId === projectId) &&
        (scope === undefined || visibleIn(entry, scope)),
    );
  if (namesake) {
    // `details` move into `add`, because with `rewrite` they would replace the facts of an entry
    // that the model didn't know it was hitting. For example, details [a] and add [b] become add
    // [a, b]. Without a title, the entry keeps its own.
    const merged = { ...op, title: undefined, details: undefined, add: facts };
    return change(repo, merged, namesake, context);
  }
  const created = repo.create(userId, {
    section,
    title,
    summary,
    details: memoryDetails(facts),
    projectId,
    sensitive: op.personal ?? false,
    source,
    sourceSessionId: sessionId,
  });
  return changeOf("created", created);
}

/**
 * A scope of null also counts as given: outside projects the result is null even if the op names a
 * project.
 */
const projectOf = ({ project }: ModelOp, { scope }: ApplyContext): string | null =>
  scope === undefined ? (project ?? null) : scope;

const changeOf = (op: MemoryChange["op"], { id, title, section }: MemoryEntry): MemoryChange => ({
  op,
  id,
  title,
  section,
});
