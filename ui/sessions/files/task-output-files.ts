import type { Message } from "@velmora/protocol/messages";
import type { WorkspaceFileName } from "../../client/workspace-files.ts";
import { asRecord, asString } from "../../conversation/steps/tool-call-input.ts";

const writingTools = new Set(["Write", "Edit", "SaveImage", "SaveVideo", "SaveAudio"]);

/** The files of the folder that the agent made or changed, the one that it touched last at the end. */
export function taskOutputFiles(messages: readonly Message[], root: string): WorkspaceFileName[] {
  const succeeded = new Set(
    messages.flatMap(({ parts }) =>
      parts.flatMap((part) => (part.type === "tool_result" && !part.isError ? [part.callId] : [])),
    ),
  );
  const roots = rootsOf(messages, root);
  const paths = new Set<string>();
  for (const [index, { parts }] of messages.entries()) {
    for (const part of parts) {
      if (part.type !== "tool_call" || !writingTools.has(part.name)) continue;
      const written = asString(asRecord(part.input).file_path);
      const path = succeeded.has(part.id) && pathInFolder(written, root, roots[index]);
      if (!path) continue;
      paths.delete(path);
      paths.add(path);
    }
  }
  return [...paths].map((path) => ({ path, name: path.slice(path.lastIndexOf("/") + 1) }));
}

/** The folder in which the session worked at each message, by the moves that the person made later. */
function rootsOf(messages: readonly Message[], root: string): string[] {
  let here = root;
  const roots = messages.toReversed().map(({ parts }) => {
    const after = here;
    for (const part of parts)
      if (part.type === "context" && part.notice?.kind === "moved") here = part.notice.from.root;
    return after;
  });
  return roots.reverse();
}

/** A path below the folder, with slashes; null for what lies elsewhere. */
function pathInFolder(path: string, root: string, rootThen: string | undefined): string | null {
  let relative = path;
  if (/^(?:[a-z]:)?[/\\]/i.test(path)) {
    if (!path.startsWith(root) || !/^[/\\]/.test(path.slice(root.length))) return null;
    relative = path.slice(root.length);
  } else if (rootThen !== root) return null;
  const names = relative.split(/[/\\]/).filter((name) => name !== "" && name !== ".");
  return names.includes("..") ? null : names.join("/");
}
