import { FILE_UPDATED } from "@velmora/protocol/tool-texts";
import type { ToolStep } from "../transcript-types.ts";
import { toolResultPlainText } from "./tool-call-input.ts";

/** What became of the file: only a finished call of a tool that writes files knows. */
export function doneEditVerb({ call, result }: ToolStep): "Edited" | "Updated" | "Created" {
  if (call.name === "Edit") return "Edited";
  return toolResultPlainText(result).startsWith(FILE_UPDATED) ? "Updated" : "Created";
}

export const editVerb = (step: ToolStep): string =>
  step.result && !step.result.isError ? doneEditVerb(step) : step.call.name;
