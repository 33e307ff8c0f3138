import { isPlainObject } from "../json-path.ts";
import { parseJson } from "../loose-values.ts";
import type { HookEvent } from "./hooks-for.ts";

/** What one command says of a moment. */
export interface HookAnswer {
  /** Why the moment is blocked. */
  readonly block?: string;
  readonly permission?: HookPermission;
  /** The input that the tool gets instead. */
  readonly updatedInput?: Readonly<Record<string, unknown>>;
  /** For the model. */
  readonly context?: string;
  /** Why the turn is to stop. */
  readonly stop?: string;
  /** What went wrong with the command itself, in a sentence. */
  readonly error?: string;
}

export type HookPermission = "allow" | "ask" | "deny";

/** Reads the output of a command that ended well: a JSON object, or plain text. */
export function parseOutput(event: HookEvent, output: string): HookAnswer {
  const said = output.startsWith("{") ? parseJson(output) : undefined;
  if (isPlainObject(said)) return jsonAnswer(said);
  const isContext = event === "UserPromptSubmit" || event === "SessionStart";
  return isContext && output !== "" ? { context: output } : {};
}

function jsonAnswer(said: Readonly<Record<string, unknown>>): HookAnswer {
  const specific = isPlainObject(said.hookSpecificOutput) ? said.hookSpecificOutput : {};
  const { updatedInput, additionalContext } = specific;
  const permission = permissionOf(said, specific);
  const block = blockOf(said, specific, permission);
  return {
    ...(said.continue === false && { stop: text(said.stopReason) ?? "Stopped by a hook." }),
    ...(block !== undefined && { block }),
    ...(permission && { permission }),
    ...(isPlainObject(updatedInput) && { updatedInput }),
    ...(text(additionalContext) && { context: text(additionalContext) }),
  };
}

type Fields = Readonly<Record<string, unknown>>;

function permissionOf(said: Fields, specific: Fields): HookPermission | undefined {
  const { permissionDecision: decision } = specific;
  if (decision === "allow" || decision === "ask" || decision === "deny") return decision;
  return said.decision === "approve" ? "allow" : undefined;
}

function blockOf(said: Fields, specific: Fields, permission?: HookPermission): string | undefined {
  const reason = text(said.reason);
  if (permission === "deny") {
    return text(specific.permissionDecisionReason) ?? reason ?? "Denied by a hook.";
  }
  return said.decision === "block" ? (reason ?? "Blocked by a hook.") : undefined;
}

const text = (value: unknown) => (typeof value === "string" ? value : undefined);
