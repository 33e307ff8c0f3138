import type { Part, ToolCallPart } from "@velmora/protocol/messages";
import { isPlainObject } from "../../json-path.ts";
import { parseJson } from "../../loose-values.ts";
import { newCallId } from "../../providers/tool-calls/tool-arguments.ts";
import type { DescribedTool } from "../../tools/agent-tool.ts";
import { inputProblems } from "./tool-input.ts";

/** A tool's name, perhaps with a label in brackets, and an object; perhaps all in a code fence. */
const WRITTEN_CALL =
  /^(?:```(?:json)?\s*)?([A-Za-z_][\w.-]*)\s*(?:\[[^\]\n]*\]\s*)?(\{[\s\S]*\})\s*(?:```)?$/;

/**
 * Some models now and then write a tool call as the text of their reply. Answers that call and the
 * index of the text part whose place it takes, or undefined when the text is just a text.
 */
export function callWrittenAsText(
  parts: readonly Part[],
  tools: readonly DescribedTool[],
): { readonly index: number; readonly call: ToolCallPart } | undefined {
  const texts = [...parts.entries()].flatMap(([index, part]) =>
    part.type === "text" && part.text.trim() ? [{ index, text: part.text.trim() }] : [],
  );
  const [only] = texts;
  if (!only || texts.length > 1) return undefined;

  const [, name, json = ""] = WRITTEN_CALL.exec(only.text) ?? [];
  const tool = tools.find((offered) => offered.name === name);
  if (!tool) return undefined;
  const input = parseJson(json);
  if (!isPlainObject(input) || inputProblems(tool, input)) return undefined;
  return {
    index: only.index,
    call: { type: "tool_call", id: newCallId(), name: tool.name, input },
  };
}
