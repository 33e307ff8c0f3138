/*
 * Opens a workspace by its id for the signed-in caller, whose user id goes along with the request.
 */
import type { Workspace } from "../../workspaces/workspace.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";

/** Opens a folder of the caller. */
export function ownFolder(
  { workspaces }: Services,
  id: string,
  context: CallContext,
): Promise<Workspace> {
  // `me` runs inside the callback, so its failure passes through `workspaceErrors` too.
  return workspaceErrors(() => workspaces.open(me(context).id, id));
}
