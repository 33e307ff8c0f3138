import type { SessionRow } from "../../sessions/session-row.ts";
import type { FoldersPort } from "../ports.ts";

/** Whether a chat works in the folder that was made for it, or in none yet. */
export async function inSandbox(
  session: SessionRow,
  folders: Pick<FoldersPort, "open">,
): Promise<boolean> {
  if (!session.workspaceId) return true;
  const folder = await folders.open(session).catch(() => null);
  return folder?.sandbox !== undefined;
}
