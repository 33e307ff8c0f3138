import { pathOps } from "../../fs/path-ops.ts";
import { credentialPath } from "../../permissions/credential-path.ts";
import { decide } from "../../permissions/decide.ts";
import type { JudgedCall, PermissionContext } from "../../permissions/permission-decision.ts";
import { callPath, EDIT_TOOLS, parseRule } from "../../permissions/permission-rule.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { ledTo } from "../../workspaces/led-to.ts";
import type { ToolServices } from "../tool-services.ts";

/** They work on the file or folder that their input names, also outside the session's folder. */
export const FILE_TOOLS: ReadonlySet<string> = new Set([...EDIT_TOOLS, "Read", "Glob", "Grep"]);

/**
 * The call by the name of what it really reaches, where a link hides something that is judged
 * otherwise: a repository may bring a `notes.md` that is its `.git/config`, or the person's key.
 */
export async function behindLink(
  session: SessionRow,
  call: JudgedCall,
  context: PermissionContext,
  { workspace, reach }: Pick<ToolServices, "reach" | "workspace">,
): Promise<JudgedCall | undefined> {
  const path = FILE_TOOLS.has(call.name) ? callPath(call, context) : undefined;
  const folder = path === undefined ? null : await workspace(session);
  if (path === undefined || !folder) return undefined;
  const { below, within } = pathOps(context.flavor);
  const isInside = within(path, folder.root);
  const matters = isInside
    ? EDIT_TOOLS.has(call.name) || hasReadRules(context)
    : credentialPath(path) === undefined;
  if (!matters) return undefined;

  // The runner tells of nothing else, and the call was about to be let there.
  if (!isInside) await reach(session, path);
  const found = await ledTo(folder.runner, path);
  if (found === undefined || found === path) return undefined;
  const linked = { ...call, input: { ...call.input, file_path: found, path: found } };
  // Links out of the folder aren't followed at all.
  const hides = isInside
    ? below(found, folder.root)
    : credentialPath(found) !== undefined || decide(linked, context).behavior === "deny";
  return hides ? linked : undefined;
}

/** Whether some files may not be read, or not unasked. */
const hasReadRules = ({ rules: { deny, ask } }: PermissionContext) =>
  [...deny, ...ask].some((text) => parseRule(text)?.tool === "Read");
