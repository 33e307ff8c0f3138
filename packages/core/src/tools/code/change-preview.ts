import type { ChangePreview } from "@velmora/protocol/interactions";
import type { EditPlace } from "@velmora/protocol/messages";
import type { WorkspaceRunner } from "../../workspaces/workspace.ts";

/** The tools whose calls people can see as changes of a file, and which can be asked for a reason. */
export const CHANGE_TOOLS: readonly string[] = ["Edit", "Write"];

type FileReader = Pick<WorkspaceRunner, "call">;

/** Where a waiting Edit would land in the file as it is now. Never fails. */
export async function editPosition(
  _runner: FileReader,
  _input: unknown,
  _signal?: AbortSignal,
): Promise<EditPlace | undefined> {
  return undefined;
}

/** What a waiting call of one of the `CHANGE_TOOLS` would change. Never fails. */
export async function changePreview(
  _runner: FileReader,
  _call: { readonly name: string; readonly input: unknown },
  _signal?: AbortSignal,
): Promise<ChangePreview> {
  return { state: "unreadable", rows: [] };
}

/** What a past Edit changed, seen in the file as it is now. Never fails. */
export async function editedPreview(
  _runner: FileReader,
  _input: unknown,
  _place: EditPlace | undefined,
  _signal?: AbortSignal,
): Promise<ChangePreview> {
  return { state: "unreadable", rows: [] };
}
