/*
 * Reads from the input of a tool call which kind of sound is asked for and the words it is made
 * from.
 */
import type { AudioKind } from "@velmora/protocol/images";
import type { ToolCallPart } from "@velmora/protocol/messages";
import { asRecord, asString } from "../../steps/tool-call-input.ts";

/** What a call asks for. */
export function soundCall({ input }: ToolCallPart) {
  const { kind: asked, text, prompt } = asRecord(input);
  // A kind that is missing or unknown counts as speech.
  const kind: AudioKind = asked === "music" || asked === "sound" ? asked : "speech";
  return { kind, text: asString(kind === "speech" ? text : prompt) };
}
