import type { Services } from "../services.ts";

/** To be called whenever one of the person's folders came, went or changed. */
export async function sendWorkspaces(
  { workspaces, broadcasts }: Services,
  userId: string,
): Promise<void> {
  broadcasts.emitToUser(userId, "workspaces.changed", await workspaces.list(userId));
}
