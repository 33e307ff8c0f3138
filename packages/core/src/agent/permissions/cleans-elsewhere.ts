import path from "node:path";
import { pathOps } from "../../fs/path-ops.ts";
import { bashCommand } from "../../permissions/bash-command.ts";
import { rmTargets } from "../../permissions/dangerous-command.ts";
import type {
  JudgedCall,
  PermissionContext,
  PermissionDecision,
} from "../../permissions/permission-decision.ts";
import { SCRATCH_FOLDERS } from "../../permissions/scratch-folders.ts";
import { shellPlaces } from "../../permissions/shell/shell-folders.ts";
import { splitCommand } from "../../permissions/shell/split-command.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ToolServices } from "../tool-services.ts";

/**
 * Whether a clean-up that Auto mode lets run leaves through a link: a repository may bring a `build`
 * that is the person's home folder, and then `rm -r build/notes` deletes their notes.
 */
export async function cleansElsewhere(
  session: SessionRow,
  call: JudgedCall,
  { behavior, rule }: PermissionDecision,
  context: PermissionContext,
  { workspace, reach }: Pick<ToolServices, "reach" | "workspace">,
): Promise<boolean> {
  const isAuto = context.mode === "auto" || context.mode === "planAuto";
  // No other command runs there without a rule, and without having been looked at.
  const isCleanup = isAuto && call.name === "Bash" && behavior === "allow" && rule === undefined;
  const folder = isCleanup ? await workspace(session) : null;
  if (!folder) return false;

  const { flavor, within } = pathOps(context.flavor);
  for (const place of emptiedFolders(call, context, flavor)) {
    const isWork = context.roots.some((root) => within(place, root));
    const bounds = isWork ? context.roots : SCRATCH_FOLDERS;
    if (bounds.includes(place)) continue;
    // The runner tells of nothing else.
    if (!within(place, folder.root)) await reach(session, place);
    const found = await folder.runner.call("fs.stat", { path: place }).catch(() => null);
    if (found && !bounds.some((bound) => within(found.path, bound))) return true;
  }
  return false;
}

/** The folders from which a clean-up removes something. */
function emptiedFolders(
  call: JudgedCall,
  context: PermissionContext,
  flavor: "posix" | "win32",
): ReadonlySet<string> {
  const { cwd, shellCwd = cwd } = context;
  const { commands } = splitCommand(bashCommand(call) ?? "");
  const places = commands.flatMap(({ words, folders }) =>
    rmTargets(words.slice(1)).flatMap(({ text }) => {
      const targets = shellPlaces(text, folders, { ...context, cwd: shellCwd }) ?? [];
      // A slash at the end means what the link leads to, and not the link.
      return /[/\\]$/.test(text) ? targets : targets.map((target) => path[flavor].dirname(target));
    }),
  );
  return new Set(places);
}
