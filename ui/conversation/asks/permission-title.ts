/*
 * Words the question at the top of a permission card. permissionTitle reads the few input fields
 * that matter for the tool and puts them into one common sentence. A tool without a case of its
 * own is called by its connector name, or else by its raw name.
 */
import { parseLentToolName } from "@velmora/protocol/coop";
import type { PermissionRequest } from "@velmora/protocol/interactions";
import { type FolderRoot, relativeToRoot } from "../steps/file-paths.ts";
import { asRecord, asString } from "../steps/tool-call-input.ts";

/** The name of a tool that a guest lends the session, as the guest's connector has it. */
export const connectorToolName = (toolName: string) => parseLentToolName(toolName)?.tool ?? null;

/** In one sentence, what the agent wants to do. */
export function permissionTitle(
  { toolName, input: given, agent }: PermissionRequest,
  root: FolderRoot,
): string {
  const input = asRecord(given);
  const actor = agent ? `sub-agent “${agent}”` : "Velmora";
  // Computed for every tool, but used by the edit, write and save cases alone.
  const path = relativeToRoot(asString(input.file_path), root);
  const allow = (what: string) => `Allow ${actor} to ${what}?`;
  switch (toolName) {
    case "Bash": {
      const description = asString(input.description).trim();
      // A sub-agent's title says "this command", and PermissionDetail then shows the description
      // above the command.
      return allow(`run ${description && !agent ? description : "this command"}`);
    }
    case "Edit":
      return allow(`edit ${path}`);
    case "Write":
      return allow(`write ${path}`);
    case "GenerateImage": {
      // A count of 3 gives "make 3 images"; a count of 1, a missing one or one that isn't a number
      // gives "make an image".
      const { count } = input;
      return allow(
        typeof count === "number" && count > 1 ? `make ${count} images` : "make an image",
      );
    }
    case "GenerateVideo":
      return `${allow("make a video")} It can take minutes and cost more than an image.`;
    case "GenerateAudio": {
      const kind = asString(input.kind);
      if (kind === "music") return allow("make music");
      // Any other kind, or none, counts as speech, which MediaDetail relies on as well.
      return allow(kind === "sound" ? "make a sound effect" : "make speech");
    }
    case "SaveImage":
    case "SaveVideo":
    case "SaveAudio":
      return allow(`save ${path}`);
    case "ComputerAction":
      return allow("use your computer");
    case "OpenApp":
      return allow(`open ${asString(input.app) || "an app"}`);
    default:
      return allow(`use ${connectorToolName(toolName) ?? toolName}`);
  }
}
