/*
 * Turns what a person wants done with their memory into words for a model and, for an instruction,
 * a test of the ops that may come back. `instructionTarget` picks one of three scopes: an existing
 * entry, a fixed section that has no entry yet, or all of memory. `task` states the scope and
 * `allows` tests for it, so the two have to change together. An import has only the wording.
 */
import {
  isFixedMemorySection,
  type MemoryEntry,
  type MemorySection,
} from "@velmora/protocol/memory";
import { escapeTags } from "@velmora/protocol/tags";
import { MemoryNotFoundError } from "./memory-errors.ts";
import type { ModelOp } from "./model-ops.ts";

/** What the person wants a model to do, and how far it may go. */
export interface Instruction {
  /**
   * Ends without a full stop, because the prompt puts it inside a sentence of its own.
   */
  readonly task: string;
  /** The one entry that it is about. */
  readonly entry?: MemoryEntry;
  readonly allows: (op: ModelOp) => boolean;
}

const REWRITING =
  "When they ask you to rewrite, shorten or reorder an entry, give its complete new details as `details` on the update; otherwise add and replace lines as usual";

export function instructionTarget(
  entries: readonly MemoryEntry[],
  { id, section }: { readonly id?: string; readonly section?: MemorySection },
): Instruction {
  // A section that isn't fixed can hold many entries and so names no single target. Without an id
  // it leads to the open instruction at the end.
  const fixed = section && isFixedMemorySection(section) ? section : undefined;
  // An id wins over a section. With neither an id nor a fixed section this compares with
  // undefined, which no entry's section equals, so nothing is found.
  const entry = entries.find((each) =>
    id === undefined ? each.section === fixed : each.id === id,
  );
  if (id !== undefined && !entry) throw new MemoryNotFoundError();
  if (entry) {
    return {
      task: `an instruction from them about the entry with the id ${entry.id} ("${escapeTags(entry.title)}"). Change only that entry, by updating or deleting it, and make no other change. ${REWRITING}`,
      entry,
      // For a profile with the id 7, an update of id 7 passes, and so does one without an id that
      // names `profile`; id 8 is refused. For a topic, an op without an id is refused too.
      allows: (op) =>
        op.op !== "create" &&
        (op.id === undefined
          ? isFixedMemorySection(entry.section) && op.section === entry.section
          : op.id === entry.id),
    };
  }
  if (fixed) {
    return {
      task: `an instruction from them about the \`${fixed}\` entry, which is empty so far. Change only that entry, with an update that names the section, and make no other change. ${REWRITING}`,
      // There is no entry yet, so an op that carries an id must mean another one. A fixed entry
      // that was emptied still exists and is handled by the branch above.
      allows: (op) => op.op !== "delete" && op.id === undefined && op.section === fixed,
    };
  }
  return {
    task: `something they just told you directly, to remember, change or forget. Do what it asks; it may touch several entries. ${REWRITING}`,
    allows: () => true,
  };
}

/** Parts are counted from 1. */
export function importTask(part: number, parts: number): string {
  // Part 2 of 3 is told that part 1 is stored, so the parts must run in order, each saved before
  // the next begins. A single part gets no such remark.
  const place =
    parts > 1 ? ` (part ${part} of ${parts}; the parts before it are in memory already)` : "";
  return `what another assistant remembered about them, which they pasted in${place}. Turn every fact of it into memory: leave nothing out, and neither summarise nor shorten. Each line becomes one line of details in its own wording, with its date in the line when it has one; drop markers that say a date is missing. Sort the facts by what they are about:
- instructions and preferences into \`preferences\`, identity and career into \`profile\`;
- a hobby or interest with several facts into a \`topic\` of its own, a larger ongoing endeavour of their own into an \`area\`, each person in their life into a \`person\`;
- a project whose name matches one of their Velmora projects into a \`project\` entry with that project's id, any other project into an \`area\`.

Merge with the entries that are there: add the lines they lack, replace a line only when the export has a newer version of the same fact, and delete nothing`;
}
