import type { NoteState } from "../../prompts/note-state.ts";
import type { SystemSnapshot } from "../../prompts/system-snapshot.ts";

/** What a system prompt told the model, in the form in which later notes tell what changed. */
export function snapshotFacts(snapshot: SystemSnapshot): NoteState {
  return {
    date: snapshot.date,
    model: snapshot.modelRef,
    safeguards: snapshot.safeguardsHash,
    skills: snapshot.skills.toSorted().join("\n"),
    connectors: connectorsOf(snapshot.mcpTools.map(({ name }) => name)).join("\n"),
  };
}

/** The connectors behind tools like `mcp__calendar__list`. */
export function connectorsOf(toolNames: readonly string[]): string[] {
  const names = toolNames.flatMap((name) => /^mcp__(.*?)__/.exec(name)?.[1] ?? []);
  return [...new Set(names)].sort();
}
