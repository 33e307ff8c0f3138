import { type HOOK_EVENTS, HookCommand, type HooksConfig } from "@velmora/protocol/settings";
import { runBriefly } from "../run-briefly.ts";

export type HookEvent = (typeof HOOK_EVENTS)[number];

/**
 * The commands that run at an event, in the order of the configurations. Only where there is a tool
 * do matchers count. What isn't a valid command is skipped: the settings may be another program's.
 */
export function hooksFor(
  configs: readonly HooksConfig[],
  event: HookEvent,
  toolName?: string,
  warn: (message: string) => void = () => {},
): HookCommand[] {
  return configs
    .flatMap((config) => (Object.hasOwn(config, event) ? (config[event] ?? []) : []))
    .filter(({ matcher }) => toolName === undefined || matches(matcher, toolName, warn))
    .flatMap(({ hooks }) => hooks)
    .flatMap((hook) => HookCommand.safeParse(hook).data ?? []);
}

const MATCHING_MS = 100;

/** Whether a matcher selects a tool. It is a regular expression for the whole name. */
function matches(
  matcher: string | undefined,
  toolName: string,
  warn: (message: string) => void,
): boolean {
  if (!matcher || matcher === "*") return true;
  let pattern: RegExp;
  try {
    pattern = new RegExp(`^(?:${matcher})$`);
  } catch {
    return matcher === toolName;
  }
  // With a single repetition, no name takes long.
  if (!/[*+{].*[*+{]/s.test(matcher)) return pattern.test(toolName);
  try {
    return runBriefly(() => pattern.test(toolName), MATCHING_MS);
  } catch {
    // The hook may be there to stop the call.
    warn(`The matcher ${matcher} takes too long for ${toolName}, so its hooks run.`);
    return true;
  }
}
