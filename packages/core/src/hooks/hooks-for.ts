import { type HOOK_EVENTS, HookCommand, type HooksConfig } from "@velmora/protocol/settings";

export type HookEvent = (typeof HOOK_EVENTS)[number];

/**
 * The commands that run at an event, in the order of the configurations. Only where there is a tool
 * do matchers count. What isn't a valid command is skipped: the settings may be another program's.
 */
export function hooksFor(
  configs: readonly HooksConfig[],
  event: HookEvent,
  toolName?: string,
): HookCommand[] {
  return configs
    .flatMap((config) => (Object.hasOwn(config, event) ? (config[event] ?? []) : []))
    .filter(({ matcher }) => toolName === undefined || matches(matcher, toolName))
    .flatMap(({ hooks }) => hooks)
    .flatMap((hook) => HookCommand.safeParse(hook).data ?? []);
}

/** Whether a matcher selects a tool. It is a regular expression for the whole name. */
function matches(matcher: string | undefined, toolName: string): boolean {
  if (!matcher || matcher === "*") return true;
  try {
    return new RegExp(`^(?:${matcher})$`).test(toolName);
  } catch {
    return matcher === toolName;
  }
}
