import { pathOps } from "../fs/path-ops.ts";
import { type DangerContext, inScratch } from "./dangerous-command.ts";
import { protectedName } from "./protected-target.ts";
import { shellPlaces } from "./shell/shell-folders.ts";
import type { FoundCommand } from "./shell/split-command.ts";

const HARMLESS: ReadonlySet<string> = new Set(["/dev/null", "/dev/stdout", "/dev/stderr"]);

/**
 * Why no rule can approve what commands write through redirections, to be read after "This
 * command": `Bash(echo *)` was not meant for `echo … >> ~/.ssh/authorized_keys`.
 */
export function outsideWrite(
  commands: readonly FoundCommand[],
  context: DangerContext,
): string | undefined {
  for (const { target, places } of writtenPlaces(commands, context)) {
    const reasons = places?.map((place) => placeReason(place, target, context));
    const reason = reasons ? reasons.find((each) => each !== undefined) : outside(target);
    if (reason) return reason;
  }
  return undefined;
}

export interface WrittenPlaces {
  /** As the command names it. */
  readonly target: string;
  /** Null when nobody can say where it is. */
  readonly places: readonly string[] | null;
}

/** The files that commands write through redirections. */
export function writtenPlaces(
  commands: readonly FoundCommand[],
  context: DangerContext,
): WrittenPlaces[] {
  return commands.flatMap(({ redirections, folders }) =>
    redirections
      .filter(({ writes, target }) => writes && !HARMLESS.has(target))
      .map(({ target, isUnknown }) => {
        const isWorkedOut = isUnknown || /^~[^/\\]/.test(target);
        return { target, places: isWorkedOut ? null : shellPlaces(target, folders, context) };
      }),
  );
}

const outside = (target: string) => `writes to ${target}, outside the workspace`;

export function placeReason(
  place: string,
  target: string,
  context: DangerContext,
): string | undefined {
  const ops = pathOps(context.flavor);
  const root = context.roots.find((each) => ops.below(place, each));
  if (root === undefined) return inScratch(place, context) ? undefined : outside(target);
  const name = protectedName(ops.relative(place, root) ?? "");
  return name && `changes ${name}, which configures tools or the agent itself`;
}
