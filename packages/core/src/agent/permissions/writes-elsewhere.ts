import { pathOps } from "../../fs/path-ops.ts";
import { bashCommand } from "../../permissions/bash-command.ts";
import { placeReason, writtenPlaces } from "../../permissions/outside-write.ts";
import type {
  JudgedCall,
  PermissionContext,
  PermissionDecision,
} from "../../permissions/permission-decision.ts";
import { SCRATCH_FOLDERS } from "../../permissions/scratch-folders.ts";
import { splitCommand } from "../../permissions/shell/split-command.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { ledTo } from "../../workspaces/led-to.ts";
import type { ToolServices } from "../tool-services.ts";

/**
 * Why a command that a rule allows writes through a link to where no rule may let it, to be read
 * after "This command": a repository may bring a `notes.txt` that is the person's `~/.bashrc`.
 */
export async function writesElsewhere(
  session: SessionRow,
  call: JudgedCall,
  { behavior }: PermissionDecision,
  context: PermissionContext,
  { workspace, reach }: Pick<ToolServices, "reach" | "workspace">,
): Promise<string | undefined> {
  const isJudged = context.mode !== "bypassPermissions" && behavior === "allow";
  const command = isJudged && call.name === "Bash" ? bashCommand(call) : undefined;
  if (command === undefined) return undefined;
  const { cwd, shellCwd = cwd } = context;
  const shell = { ...context, cwd: shellCwd, scratch: SCRATCH_FOLDERS };
  const written = writtenPlaces(splitCommand(command).commands, shell);
  const folder = written.length > 0 ? await workspace(session) : null;
  if (!folder) return undefined;

  const { within } = pathOps(context.flavor);
  const realPath = async (path: string) => {
    // The runner tells of nothing else.
    if (!within(path, folder.root)) await reach(session, path);
    return ledTo(folder.runner, path);
  };
  // A root may be reached by another name than its own.
  const realRoots = await Promise.all(context.roots.map(realPath));
  const roots = [...context.roots, ...realRoots.filter((root) => root !== undefined)];
  for (const place of new Set(written.flatMap(({ places }) => places ?? []))) {
    const real = await realPath(place);
    const reason =
      real === undefined || real === place
        ? undefined
        : placeReason(real, real, { ...shell, roots });
    if (reason) return reason;
  }
  return undefined;
}
