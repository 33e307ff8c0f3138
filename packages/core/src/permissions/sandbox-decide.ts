import type { PathFlavor } from "../fs/path-ops.ts";
import { bashCommand } from "./bash-command.ts";
import { dangerousReason } from "./dangerous-command.ts";
import { outsideRoots } from "./outside-roots.ts";
import type { JudgedCall, PermissionDecision } from "./permission-decision.ts";

/** The folder in which a chat without one of its own runs code. */
export interface SandboxFolder {
  readonly root: string;
  readonly home: string;
  /** The system keeps commands inside the folder. */
  readonly confined: boolean;
  /** Where the shell stands: absent for the root, null when nobody knows. */
  readonly shellCwd?: string | null;
  readonly flavor?: PathFlavor;
}

/** The tools that a temporary chat has in its sandbox. */
export const SANDBOX_TOOLS: ReadonlySet<string> = new Set(["Bash", "Read"]);

const SANDBOX_FILE_TOOLS: ReadonlySet<string> = new Set(["Read", "Write", "Edit", "Glob", "Grep"]);

/** The tools that other chats have in theirs. */
export const SANDBOX_CODE_TOOLS: ReadonlySet<string> = new Set([
  "Bash",
  "BashOutput",
  "KillShell",
  ...SANDBOX_FILE_TOOLS,
]);

const INSIDE: PermissionDecision = { behavior: "allow", reason: "Inside the sandbox." };

/** Decides by fixed rules: neither modes nor the person's rules count in a sandbox. */
export function sandboxDecide(call: JudgedCall, folder: SandboxFolder): PermissionDecision {
  const { root, shellCwd, confined } = folder;
  const place = { ...folder, cwd: root, roots: [root] };
  if (SANDBOX_FILE_TOOLS.has(call.name)) {
    const outside = outsideRoots(call, place);
    if (outside === undefined) return INSIDE;
    const reason = `${call.name} works only inside this chat's sandbox folder (${root}); ${outside} is outside it.`;
    return { behavior: "deny", reason };
  }
  if (call.name === "BashOutput" || call.name === "KillShell") return INSIDE;

  const shell = { ...place, cwd: shellCwd === undefined ? root : shellCwd };
  const warning = dangerousReason(bashCommand(call) ?? "", shell);
  if (warning) {
    const reason = `The sandbox doesn't allow this: the command ${warning}.`;
    return { behavior: "deny", reason };
  }
  return confined ? INSIDE : { behavior: "review", reason: "A command in the chat sandbox." };
}
