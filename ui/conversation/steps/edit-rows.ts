import type { ChangeRow } from "@velmora/protocol/interactions";
import { addedLines, editDiffRows } from "../diff/line-diff.ts";
import type { ToolStep } from "../transcript-types.ts";
import { asRecord, asString } from "./tool-call-input.ts";

/** The lines that a call changed, in their place in the file when the result tells it. */
export function editRows({ call, result }: ToolStep): ChangeRow[] {
  const { old_string, new_string, content } = asRecord(call.input);
  if (call.name === "Write") return addedLines(asString(content));
  const place = result?.isError ? undefined : result?.edit;
  return editDiffRows(asString(old_string), asString(new_string), place);
}
