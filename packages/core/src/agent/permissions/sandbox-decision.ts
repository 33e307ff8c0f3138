import { flavorOfSep } from "../../fs/path-ops.ts";
import { messageOf } from "../../message-of.ts";
import type { JudgedCall, PermissionDecision } from "../../permissions/permission-decision.ts";
import { sandboxDecide } from "../../permissions/sandbox-decide.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ToolServices } from "../tool-services.ts";
import type { ShellFolder } from "./call-judge.ts";

/** Judges a call in the folder of its own that a chat has. Without such a folder it can't run. */
export async function sandboxDecision(
  session: SessionRow,
  call: JudgedCall,
  { chatSandbox }: Pick<ToolServices, "chatSandbox">,
  shellFolder: ShellFolder,
): Promise<PermissionDecision> {
  try {
    const folder = await chatSandbox(session);
    const shellCwd = call.name === "Bash" ? await shellFolder(session, folder) : undefined;
    return sandboxDecide(call, {
      root: folder.root,
      home: folder.home,
      confined: folder.sandbox?.confined ?? false,
      ...(shellCwd !== undefined && { shellCwd }),
      flavor: flavorOfSep(folder.pathSep),
    });
  } catch (error) {
    return { behavior: "deny", reason: `The sandbox isn't available: ${messageOf(error)}` };
  }
}
