import type { Message } from "@velmora/protocol/messages";
import type { WorkspaceFileName } from "../../client/workspace-files.ts";
import { asRecord, asString } from "../../conversation/steps/tool-call-input.ts";

const writingTools = new Set(["Write", "Edit", "SaveImage", "SaveVideo", "SaveAudio"]);

/** The files of the folder that the agent made or changed, the one that it touched last at the end. */
export function taskOutputFiles(messages: readonly Message[], root: string): WorkspaceFileName[] {
  const parts = messages.flatMap((message) => message.parts);
  const succeeded = new Set(
    parts.flatMap((part) => (part.type === "tool_result" && !part.isError ? [part.callId] : [])),
  );
  const paths = new Set<string>();
  for (const part of parts) {
    if (part.type !== "tool_call" || !writingTools.has(part.name) || !succeeded.has(part.id))
      continue;
    const path = pathInFolder(asString(asRecord(part.input).file_path), root);
    if (!path) continue;
    paths.delete(path);
    paths.add(path);
  }
  return [...paths].map((path) => ({ path, name: path.slice(path.lastIndexOf("/") + 1) }));
}

/** A path below the folder, with slashes; null for what lies elsewhere. */
function pathInFolder(path: string, root: string): string | null {
  let relative = path;
  if (/^(?:[a-z]:)?[/\\]/i.test(path)) {
    if (!path.startsWith(root) || !/^[/\\]/.test(path.slice(root.length))) return null;
    relative = path.slice(root.length);
  }
  const names = relative.split(/[/\\]/).filter((name) => name !== "" && name !== ".");
  return names.includes("..") ? null : names.join("/");
}
