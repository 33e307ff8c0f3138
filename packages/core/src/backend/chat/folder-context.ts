/*
 * Collects what a prompt says about a session's folder, or gives null for a session that has none.
 * The folder is opened first, because the home depends on it; the rules, the person's workspace
 * list and the home are then looked up side by side and handed to `codeContext`. The rules go no
 * further than the import check, which holds for every file that the instructions want to bring
 * along.
 */
import { homedir } from "node:os";
import type { FoldersPort } from "../../agent/ports.ts";
import { deniesReading } from "../../permissions/denies-reading.ts";
import {
  hostReader,
  type InstructionReader,
  instructionGlobals,
} from "../../prompts/instruction-files.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { ledTo } from "../../workspaces/led-to.ts";
import { codeContext } from "../../workspaces/project/code-context.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import type { Services } from "../services.ts";
import { permissionContext } from "./permission-context.ts";
import { hasFolder } from "./session-folder.ts";

/** What a prompt tells about the session's folder, and the instructions that hold there. */
export async function folderContext(
  services: Services,
  session: SessionRow,
): ReturnType<FoldersPort["context"]> {
  if (!hasFolder(session)) return null;
  const { userId, workspaceId } = session;
  const { platform, settings, prefs, workspaces, homes } = services;
  const { configDir, surface } = platform;
  const { compat, permissions } = settings.effective;
  const { claudeCode } = compat;
  const folder = await workspaces.open(userId, workspaceId);
  // Only the rules may fail without failing the whole: they become null, and `mayImport` then
  // refuses every import instead of letting files through unjudged.
  const [rules, listed, home] = await Promise.all([
    permissionContext(services, session).catch(() => null),
    workspaces.list(userId),
    homes.homeFor(userId, folder),
  ]);
  return codeContext(folder, {
    kind: kindOf(folder, surface),
    scratch: listed.some(({ id, scratch }) => id === workspaceId && scratch),
    additionalDirectories: permissions.additionalDirectories,
    host: firstOf(hostReader(services.configFiles, [configDir]), home?.reader),
    home: home?.home ?? homedir(),
    globals: instructionGlobals({
      configDir,
      home: home?.home ?? null,
      claudeCode,
      stored: prefs.get(userId).personalization.velmoraMd,
    }),
    claudeCode,
    // The path as written and the one it leads to must both be free of a denial. With `Read(.env)`
    // denied, a `link.md` that points to `app/.env` passes the first check and fails the second.
    mayImport: async (path) =>
      rules !== null &&
      !deniesReading(path, rules) &&
      !deniesReading((await ledTo(folder.runner, path)) ?? path, rules),
  });
}

/** Reads with the second what the first doesn't have. */
function firstOf(first: InstructionReader, second?: InstructionReader): InstructionReader {
  if (!second) return first;
  // Only null or undefined falls through to the second reader, so an empty file in the first still
  // counts as found. Everything but `read` stays that of the first.
  return { ...first, read: async (path) => (await first.read(path)) ?? second.read(path) };
}

/**
 * The kind is looked at before the device, so an SSH host or codespace is named as such whatever
 * its `deviceId` is.
 */
function kindOf({ kind, host, deviceId }: Workspace, surface: BackendPlatform["surface"]): string {
  if (kind === "ssh") return `SSH host ${host}`;
  if (kind === "codespace") return `GitHub codespace ${host}`;
  if (deviceId !== null) {
    return "a folder on the person's computer, reached through their desktop app";
  }
  return surface === "desktop"
    ? "a folder on the person's computer"
    : "a folder on the Velmora server";
}
