/*
 * Turns configured commands into the hooks that a turn calls at its start, around each tool call
 * and at its stop. A session's hook set is looked up once and yields either an object bound to
 * that set or a shared one that does nothing. Each moment picks its commands by event, runs them
 * with a common input plus its own fields, and translates the one outcome into the verdict its
 * caller expects. Errors of commands are logged and don't change the control flow here.
 */
import type { HookCommand, HooksConfig, SettingsSchema } from "@velmora/protocol/settings";
import { type HookEvent, hooksFor } from "../../hooks/hooks-for.ts";
import { type HookFolder, type HookOutcome, runHooks } from "../../hooks/run-hooks.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ToolOutput } from "../../tools/agent-tool.ts";
import type {
  HookedTurn,
  HooksPort,
  PreToolVerdict,
  SessionHooks,
  TurnStartVerdict,
} from "../ports.ts";
import type { ToolCall } from "../turn/turn-options.ts";

/** The commands that hold for a session, and the folder in which they run. */
export interface HookSet {
  readonly workspace: HookFolder;
  readonly configs: readonly HooksConfig[];
}

export interface CommandHooksDeps {
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly settings: () => Pick<SettingsSchema, "permissions">;
  /** Null for a session without any. */
  readonly hookSet: (session: SessionRow) => Promise<HookSet | null>;
  /** Logs that a command has failed. */
  readonly hookError: (sessionId: string, message: string) => void;
}

/** Runs the commands that people, their folders and admins hang on the moments of a turn. */
export class CommandHooks implements HooksPort {
  readonly #deps: CommandHooksDeps;

  constructor(deps: CommandHooksDeps) {
    this.#deps = deps;
  }

  /**
   * The set stays fixed for the life of the returned object, so changed commands take effect with
   * the next call of this method. The permission mode, in contrast, is read again for each run.
   */
  async forSession(session: SessionRow): Promise<SessionHooks> {
    const set = await this.#deps.hookSet(session);
    return set ? new FolderHooks(this.#deps, session.id, set) : noHooks;
  }
}

/** Those of a session for which nobody has set any. */
export const noHooks: SessionHooks = {
  onPrompt: false,
  beforeTurn: async () => ({}),
  beforeTool: async () => ({}),
  afterTool: async () => [],
  onStop: async () => null,
};

class FolderHooks implements SessionHooks {
  readonly #deps: CommandHooksDeps;
  readonly #sessionId: string;
  readonly #set: HookSet;

  constructor(deps: CommandHooksDeps, sessionId: string, set: HookSet) {
    this.#deps = deps;
    this.#sessionId = sessionId;
    this.#set = set;
  }

  /**
   * Only looks whether such commands exist; it runs none.
   */
  get onPrompt(): boolean {
    return hooksFor(this.#set.configs, "UserPromptSubmit").length > 0;
  }

  async beforeTurn({ first, prompt }: HookedTurn, signal: AbortSignal): Promise<TurnStartVerdict> {
    const contexts: string[] = [];
    // Of SessionStart only the context is read, so a block from it doesn't hold up the turn.
    if (first) {
      const { context } = await this.#run("SessionStart", { source: "startup" }, signal);
      if (context) contexts.push(context);
    }
    if (prompt !== null) {
      const { block, stop, context } = await this.#run("UserPromptSubmit", { prompt }, signal);
      // A block takes precedence over a stop. The test is against undefined, so even an empty
      // reason ends the turn, and the context gathered from SessionStart is then dropped.
      const reason = block ?? stop;
      if (reason !== undefined) return { block: reason };
      if (context) contexts.push(context);
    }
    return contexts.length > 0 ? { context: contexts.join("\n") } : {};
  }

  async beforeTool({ name, input }: ToolCall, signal: AbortSignal): Promise<PreToolVerdict> {
    // The tool name travels twice: in the fields for the command to read, and as the last argument
    // for choosing the commands that apply.
    const fields = { tool_name: name, tool_input: input };
    const outcome = await this.#run("PreToolUse", fields, signal, name);
    const { block, permission, updatedInput } = outcome;
    return {
      ...(block !== undefined && { block }),
      // A denial always comes with its reason, as a block.
      ...(permission && permission !== "deny" && { permission }),
      ...(updatedInput && { input: updatedInput }),
    };
  }

  async afterTool(
    { name, input }: ToolCall,
    { content }: ToolOutput,
    signal: AbortSignal,
  ): Promise<string[]> {
    // A part that isn't text leaves an empty line: text a, an image and text b become a, an empty
    // line and b.
    const response = content.map((part) => (part.type === "text" ? part.text : "")).join("\n");
    const fields = { tool_name: name, tool_input: input, tool_response: response };
    const { block, context } = await this.#run("PostToolUse", fields, signal, name);
    // The tool has already run, so a block can't prevent anything here; it becomes feedback that
    // the model reads before any context.
    return [
      ...(block === undefined ? [] : [`PostToolUse hook feedback: ${block}`]),
      ...(context ? [context] : []),
    ];
  }

  async onStop(again: boolean, signal: AbortSignal): Promise<string | null> {
    // The flag tells a command that the model is already working on because of an earlier Stop
    // hook. A block is the reason to go on, null lets the turn end.
    const { block } = await this.#run("Stop", { stop_hook_active: again }, signal);
    return block ?? null;
  }

  async #run(
    event: HookEvent,
    fields: Readonly<Record<string, unknown>>,
    signal: AbortSignal,
    toolName?: string,
  ): Promise<HookOutcome> {
    const warn = (message: string) => this.#deps.hookError(this.#sessionId, message);
    const commands = hooksFor(this.#set.configs, event, toolName, warn);
    // Without matching commands neither the session's row is read nor a process started.
    return commands.length > 0 ? this.#runAll(commands, event, fields, signal) : { errors: [] };
  }

  async #runAll(
    commands: readonly HookCommand[],
    event: HookEvent,
    fields: Readonly<Record<string, unknown>>,
    signal: AbortSignal,
  ): Promise<HookOutcome> {
    const { repo, settings, hookError } = this.#deps;
    const { workspace } = this.#set;
    // The person may change the mode during a turn.
    const mode = (await repo.getRow(this.#sessionId))?.permissionMode;
    // A missing row or an unset mode falls back to the default of the settings. The event's fields
    // are spread last, so they would win over a common field of the same name.
    const input = {
      session_id: this.#sessionId,
      cwd: workspace.root,
      hook_event_name: event,
      permission_mode: mode ?? settings().permissions.defaultMode,
      ...fields,
    };
    const outcome = await runHooks(workspace, commands, input, signal);
    for (const error of outcome.errors) hookError(this.#sessionId, error);
    return outcome;
  }
}
