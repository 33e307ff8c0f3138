/*
 * Turns a chat's own folder into the surroundings by which sandboxDecide judges a call, and turns
 * a failure to get that folder into a denial.
 */
import { flavorOfSep } from "../../fs/path-ops.ts";
import { messageOf } from "../../message-of.ts";
import type { JudgedCall, PermissionDecision } from "../../permissions/permission-decision.ts";
import { sandboxDecide } from "../../permissions/sandbox-decide.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { shellPlace } from "../../tools/code/shell-places.ts";
import type { ToolServices } from "../tool-services.ts";

/** Judges a call in the folder of its own that a chat has. Without such a folder it can't run. */
export async function sandboxDecision(
  session: SessionRow,
  call: JudgedCall,
  { chatSandbox }: Pick<ToolServices, "chatSandbox">,
): Promise<PermissionDecision> {
  try {
    const folder = await chatSandbox(session);
    // Only Bash needs the shell's current place. Looking it up inside the try means that a failing
    // shell denies the call too, instead of throwing at the judge.
    const shellCwd =
      call.name === "Bash" ? shellPlace(folder, await folder.shellFor(session.id)) : undefined;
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
