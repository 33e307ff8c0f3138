/*
 * Builds the context that a session's tool calls are judged by. A session that doesn't work in a
 * folder gets a context from `connectorContext`, based on the system's and the person's rules
 * alone. Otherwise the folder is opened and the rules of the project and of the owner's Claude
 * settings are joined with them, while paths and path flavor come from the folder itself.
 */
import { homedir } from "node:os";
import type { PermissionMode } from "@velmora/protocol/settings";
import { isMergedChat } from "../../agent/chat/session-kinds.ts";
import { flavorOfSep } from "../../fs/path-ops.ts";
import { connectorContext } from "../../permissions/connector-context.ts";
import type { PermissionContext } from "../../permissions/permission-decision.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Services } from "../services.ts";
import { worksInFolder } from "./session-folder.ts";

/** What the calls of a session are judged by: the rules of the system, the person and the folder. */
export async function permissionContext(
  services: Services,
  session: SessionRow,
): Promise<PermissionContext> {
  const { settings, prefs, workspaces, projectSettings, homes } = services;
  const { permissions: system, compat } = settings.effective;
  // A person contributes allowances only; nothing of theirs goes into the ask or deny lists here.
  const own = session.userId === null ? [] : prefs.get(session.userId).permissions.allow;
  if (!worksInFolder(session)) {
    return connectorContext({ ...system, allow: [...system.allow, ...own] }, homedir());
  }

  // The folder has to be open before the project's rules and the home can be looked up, since both
  // depend on it. A failure here rejects the whole context, and callers have to deal with that.
  const folder = await workspaces.open(session.userId, session.workspaceId);
  const [project, { rules: claude }] = await Promise.all([
    projectSettings.rules(folder, compat.claudeCode),
    homes.homeFor(session.userId, folder).then((home) => homes.ownerClaudeSettings(home)),
  ]);
  // The lists are joined, not reconciled: a rule that one source allows and another denies stands
  // in both.
  return {
    mode: workingMode(session, session.permissionMode ?? system.defaultMode),
    rules: {
      allow: [...claude.allow, ...system.allow, ...project.allow, ...own],
      ask: [...claude.ask, ...system.ask, ...project.ask],
      deny: [...claude.deny, ...system.deny, ...project.deny],
    },
    cwd: folder.root,
    projectRoot: folder.root,
    home: folder.home,
    roots: [folder.root, ...system.additionalDirectories],
    flavor: flavorOfSep(folder.pathSep),
    isReadOnly: () => false,
  };
}

/** Plans belong to Code: a chat that becomes a Cowork task just works. */
function workingMode(session: SessionRow, mode: PermissionMode): PermissionMode {
  // The mode may come from the session or from the system's default, and both pass through here,
  // so a default of `plan` doesn't set a merged chat planning either.
  if (!isMergedChat(session)) return mode;
  if (mode === "plan") return "default";
  return mode === "planAuto" ? "auto" : mode;
}
