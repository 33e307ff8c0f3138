/*
 * Checks hooks text in two stages, JSON first and then the schema, and returns either a config
 * with notes or an error. Notes don't block a config: they come from a pass over its events.
 */
import { HOOK_EVENTS, HooksConfig } from "@velmora/protocol/settings";

/**
 * Widened to plain strings so that includes accepts any event name.
 */
const events: readonly string[] = HOOK_EVENTS;

export type HooksCheck =
  { readonly config: HooksConfig; readonly notes: readonly string[] } | { readonly error: string };

/** What an edited text says about hooks, and which of them won't run. */
export function checkHooks(text: string): HooksCheck {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return { error: "This isn’t valid JSON." };
  }
  const { data: config } = HooksConfig.safeParse(value);
  if (!config)
    return {
      error:
        'This isn’t Claude Code’s hooks format: { "PreToolUse": [{ "matcher": "Bash", "hooks": [{ "type": "command", "command": "…" }] }] }',
    };
  return { config, notes: Object.entries(config).flatMap(notesOnEvent) };
}

function notesOnEvent([event, entries]: [string, HooksConfig[string]]): string[] {
  if (!events.includes(event)) return [`${event} hooks don’t run in Velmora.`];
  // A set gives one note per type, however many hooks under the event share it.
  const types = new Set(entries.flatMap(({ hooks }) => hooks.map(({ type }) => type)));
  types.delete("command");
  return [...types].map(
    (type) => `“${type}” hooks under ${event} don’t run in Velmora; only “command” hooks do.`,
  );
}
