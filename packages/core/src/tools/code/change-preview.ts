/*
 * Shows what an Edit or Write does to a file, before or after it has run. A waiting call is
 * applied to the file's current content in memory, and a past Edit is taken back from it; compared
 * then turns the two texts into rows. Input is loose and files may be gone, so problems become a
 * state without rows instead of an exception. Nothing here writes to the file.
 */
import type { ChangePreview } from "@velmora/protocol/interactions";
import type { EditPlace } from "@velmora/protocol/messages";
import type { RunnerResult } from "@velmora/protocol/runner";
import { rec, str } from "../../loose-values.ts";
import { compareTexts } from "../../workspaces/compare-texts.ts";
import { fileErrorName } from "../../workspaces/runner-failure.ts";
import type { WorkspaceRunner } from "../../workspaces/workspace.ts";
import { modelText } from "../model-text.ts";
import { changeRows } from "./change-rows.ts";
import { applyEdit, type EditInput } from "./edit-match.ts";
import { unapplyEdit } from "./undo-edit.ts";

/** The tools whose calls people can see as changes of a file, and which can be asked for a reason. */
export const CHANGE_TOOLS: readonly string[] = ["Edit", "Write"];

type FileReader = Pick<WorkspaceRunner, "call">;

/** Where a waiting Edit would land in the file as it is now. Never fails. */
export async function editPosition(
  runner: FileReader,
  input: unknown,
  signal?: AbortSignal,
): Promise<EditPlace | undefined> {
  const edit = editInput(input);
  if (!edit) return undefined;
  const file = await readFile(runner, edit.file_path, signal);
  return "content" in file ? applyEdit(file.content, edit)?.place : undefined;
}

/** What a waiting call of one of the `CHANGE_TOOLS` would change. Never fails. */
export async function changePreview(
  runner: FileReader,
  call: { readonly name: string; readonly input: unknown },
  signal?: AbortSignal,
): Promise<ChangePreview> {
  const { file_path: path, content } = rec(call.input);
  if (typeof path !== "string") return without("unreadable");
  const isWrite = call.name === "Write";
  const written = isWrite ? str(content) : undefined;
  const file = await readFile(runner, path, signal);
  // readFile returns either the file or a finished preview with the reason; only the file has
  // content.
  if (!("content" in file)) {
    // A missing file is fine for a Write, whose text is then compared with an empty one and shown
    // as new. For an Edit it ends as "unreadable". Other reasons are passed on as they are.
    if (file.state !== "missing") return file;
    return written === undefined ? without("unreadable") : compared("", modelText(written), "new");
  }

  if (isWrite) {
    if (written === undefined) return without("unreadable");
    return compared(file.content, modelText(written));
  }
  const edit = editInput(call.input);
  const applied = edit && applyEdit(file.content, edit);
  // Covers both input that isn't an Edit and an old_string that can't be applied to the file as it
  // is now.
  return applied ? compared(file.content, applied.updated) : without("stale");
}

/** What a past Edit changed, seen in the file as it is now. Never fails. */
export async function editedPreview(
  runner: FileReader,
  input: unknown,
  place: EditPlace | undefined,
  signal?: AbortSignal,
): Promise<ChangePreview> {
  const edit = editInput(input);
  if (!edit) return without("unreadable");
  const file = await readFile(runner, edit.file_path, signal);
  if (!("content" in file)) return file;
  const before = unapplyEdit(file.content, edit, place);
  // Tested against undefined because an empty earlier text is a valid result.
  return before === undefined ? without("stale") : compared(before, file.content);
}

/**
 * Checks the fields by type, as the input is unknown. Only a literal true turns on replace_all;
 * the string "true" counts as false.
 */
function editInput(input: unknown): EditInput | undefined {
  const { file_path, old_string, new_string, replace_all } = rec(input);
  const isEdit =
    typeof file_path === "string" &&
    typeof old_string === "string" &&
    typeof new_string === "string";
  return isEdit
    ? { file_path, old_string, new_string, replace_all: replace_all === true }
    : undefined;
}

/**
 * Resolved against this module, so the worker has to stay beside it.
 */
const rowsWorker = new URL("./change-rows-worker.ts", import.meta.url);

async function compared(
  before: string,
  after: string,
  state: "ready" | "new" = "ready",
): Promise<ChangePreview> {
  const compare = () => changeRows(before, after);
  // Whatever makes the comparison fail ends as "tooLarge"; this catch is what lets the callers
  // promise never to fail.
  const rows = await compareTexts({ before, after }, compare, rowsWorker).catch(() => undefined);
  // An empty list is truthy, so equal texts keep their state and just have no rows.
  return rows ? { state, rows } : without("tooLarge");
}

const without = (state: ChangePreview["state"]): ChangePreview => ({ state, rows: [] });

/** The file, or why its change can't be shown. */
async function readFile(
  runner: FileReader,
  path: string,
  signal: AbortSignal | undefined,
): Promise<RunnerResult<"fs.read"> | ChangePreview> {
  try {
    const file = await runner.call("fs.read", { path }, { signal });
    if (file.binary) return without("binary");
    // Comparing a file that was read only in part would show its unread end as removed.
    return file.truncated ? without("tooLarge") : file;
  } catch (error) {
    // "missing" has to stay apart from other failures: changePreview takes it as leave to show a
    // new file.
    return without(fileErrorName(error) === "ENOENT" ? "missing" : "unreadable");
  }
}
