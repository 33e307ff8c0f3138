import type { SessionRow } from "../../sessions/session-row.ts";
import type { Services } from "../services.ts";
import { openFolder } from "./session-folder.ts";

/** Allows it to the person in every session from now on. */
export function rememberRule({ prefs, broadcasts }: Services, userId: string, rule: string): void {
  const { allow } = prefs.get(userId).permissions;
  if (allow.includes(rule)) return;
  const stored = prefs.set(userId, ["permissions", "allow"], [...allow, rule]);
  broadcasts.emitToUser(userId, "prefs.changed", stored);
}

/** Allows it in the session's folder. The call that it was made for runs all the same when this fails. */
export async function rememberProjectRule(
  services: Services,
  session: SessionRow,
  rule: string,
): Promise<void> {
  try {
    const folder = await openFolder(services, session);
    if (folder) await services.projectSettings.rememberRule(folder, rule);
  } catch (error) {
    services.platform.logger.error("saving a project permission rule failed", error);
  }
}
