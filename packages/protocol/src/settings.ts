import { z } from "zod";

/** The kind of a session: a conversation, work in a folder (shown as Cowork), or coding. */
export const Mode = z.enum(["chat", "work", "code"]);
export type Mode = z.infer<typeof Mode>;

/** Who decides on a tool call that no rule settles. */
export const PermissionMode = z.enum([
  "auto",
  "default",
  "acceptEdits",
  "plan",
  "planAuto",
  "bypassPermissions",
]);
export type PermissionMode = z.infer<typeof PermissionMode>;

export function isPlanMode(mode: PermissionMode): boolean {
  return mode === "plan" || mode === "planAuto";
}

export const SignupPolicy = z.enum(["invite", "open"]);
export type SignupPolicy = z.infer<typeof SignupPolicy>;

/** The settings files, in merge order: a later one wins. */
export const SettingsLayer = z.enum(["global", "project", "local"]);
export type SettingsLayer = z.infer<typeof SettingsLayer>;
