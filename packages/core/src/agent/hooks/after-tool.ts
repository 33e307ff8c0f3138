import { escapeTags } from "@velmora/protocol/tags";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ToolOutput } from "../../tools/agent-tool.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { SessionHooks } from "../ports.ts";
import type { ToolCall } from "../turn/turn-options.ts";
import { NavigatorNotes, type NavigatorNotesDeps } from "./navigator-notes.ts";
import { NestedInstructions, type NestedInstructionsDeps } from "./nested-instructions.ts";
import { TodoNudges, type TodoNudgesDeps } from "./todo-nudges.ts";

/** Adds to a call's result what the model would otherwise miss. */
export type AfterTool = (
  session: SessionRow,
  hooks: Pick<SessionHooks, "afterTool">,
  call: ToolCall,
  output: ToolOutput,
  signal: AbortSignal,
) => Promise<ToolOutput>;

export function toolNotes(deps: NavigatorNotesDeps & NestedInstructionsDeps & TodoNudgesDeps): {
  readonly afterTool: AfterTool;
  readonly memories: readonly SessionMemory[];
} {
  const navigator = new NavigatorNotes(deps);
  const instructions = new NestedInstructions(deps);
  const nudges = new TodoNudges(deps);
  const afterTool: AfterTool = async (session, hooks, call, output, signal) => {
    const feedback = await hooks.afterTool(call, output, signal);
    // Hook output arrives raw and is escaped here. The navigator and the nested instructions
    // escape what they quote themselves, inside tags that have to survive.
    const notes = feedback.map((note) => escapeTags(note));
    if (!output.isError) notes.push(...given(await navigator.noteFor(session, call, signal)));

    // A failed call brings no instructions, but the nudges still see it, because asking them is
    // also what counts the call.
    const updates = [
      ...given(output.isError ? null : await instructions.noteFor(session, call)),
      ...given(await nudges.noteFor(session, call.name)),
    ];
    if (updates.length > 0) {
      notes.push(`<context-update>\n${updates.join("\n\n")}\n</context-update>`);
    }
    // With nothing to add, the caller gets the very same object back.
    if (notes.length === 0) return output;
    const text = notes.join("\n");
    return { ...output, content: [...output.content, { type: "text", text }] };
  };
  return { afterTool, memories: [instructions, nudges] };
}

const given = (note: string | null): string[] => (note === null ? [] : [note]);
