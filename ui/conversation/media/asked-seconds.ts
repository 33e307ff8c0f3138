import type { ToolCallPart } from "@velmora/protocol/messages";
import { asRecord } from "../steps/tool-call-input.ts";

/** The length that a call asks for. */
export function askedSeconds({ input }: ToolCallPart): number | undefined {
  const { seconds } = asRecord(input);
  return typeof seconds === "number" && seconds > 0 ? seconds : undefined;
}
