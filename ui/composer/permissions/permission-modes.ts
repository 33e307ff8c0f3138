/*
 * Holds the texts and icons of the permission modes, the lists of modes on offer and the rules for
 * getting from one to another. The table is keyed by the whole mode type, so a new mode doesn't
 * compile without an entry, while the lists are plain arrays that have to be extended by hand. The
 * hook at the end settles which mode applies when a session names none.
 */
import type { PermissionMode } from "@velmora/protocol/settings";
import {
  FastForward,
  ListChecks,
  PencilLine,
  ShieldAlert,
  ShieldCheck,
  ShieldQuestion,
} from "lucide-react";
import { useSettings } from "../../client/settings-queries.ts";
import type { IconSource } from "../../kit/icon.tsx";

export interface PermissionModeText {
  readonly label: string;
  readonly short: string;
  readonly description: string;
  readonly icon: IconSource;
}

export const permissionModeTexts: Readonly<Record<PermissionMode, PermissionModeText>> = {
  auto: {
    label: "Auto mode",
    short: "Auto",
    description:
      "The model reviews each action in a separate request instead of you and blocks risky ones",
    icon: ShieldCheck,
  },
  default: {
    label: "Ask permissions",
    short: "Ask",
    description: "Ask before editing files or running commands",
    icon: ShieldQuestion,
  },
  acceptEdits: {
    label: "Accept edits",
    short: "Accept edits",
    description: "Edit files without asking; still ask before commands",
    icon: PencilLine,
  },
  plan: {
    label: "Plan mode",
    short: "Plan",
    description: "Read and plan only; changes wait until you approve the plan",
    icon: ListChecks,
  },
  planAuto: {
    label: "Plan mode · Auto",
    short: "Plan · Auto",
    description:
      "Plan first; the reviewer answers what it would ask, and nothing changes until you approve",
    icon: FastForward,
  },
  bypassPermissions: {
    label: "Bypass permissions",
    short: "Bypass",
    description: "Never ask, not even for risky commands",
    icon: ShieldAlert,
  },
};

export const sessionPermissionModes: readonly PermissionMode[] = [
  "auto",
  "default",
  "acceptEdits",
  "plan",
  "bypassPermissions",
];
/**
 * Keeps the order of the session modes.
 */
export const chatPermissionModes = sessionPermissionModes.filter((mode) => mode !== "plan");

/** A session's mode as chats name it: they have no plans. */
export function chatPermissionMode(mode: PermissionMode): PermissionMode {
  // Falls back to asking, while `planAuto` becomes `auto`, since a reviewer answers in both. The
  // other modes pass through unchanged.
  if (mode === "plan") return "default";
  return mode === "planAuto" ? "auto" : mode;
}

/**
 * Bypassing permissions is left out, so the shortcut never lands on it. A mode that isn't in this
 * list has index -1, so the next one is index 0, `auto`. After `plan`, at index 3, there is no
 * entry 4, and the fallback leads to `auto` too.
 */
const permissionModeCycle: readonly PermissionMode[] = ["auto", "default", "acceptEdits", "plan"];

/** What Shift+Tab leads to. */
export const nextPermissionMode = (mode: PermissionMode): PermissionMode =>
  permissionModeCycle[permissionModeCycle.indexOf(mode) + 1] ?? "auto";

/** The mode in force: the session's own, or what holds for all. */
export function useEffectivePermissionMode(mode: PermissionMode | null | undefined) {
  // Null and undefined both count as no choice. Until the settings have loaded, the result is
  // `auto`, whatever default they hold.
  const { settings } = useSettings();
  return mode ?? settings?.permissions.defaultMode ?? "auto";
}
