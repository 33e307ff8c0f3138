/** What the texts about clips and about sounds have in common. */
import type { GeneratedImageMeta, ImageModelInfo } from "@velmora/protocol/images";
import type { ToolOutput } from "../../tools/agent-tool.ts";

/** A model in the list of those that can be used, with what it takes. */
export function modelLine(
  { ref, displayName, description }: ImageModelInfo,
  traits: readonly string[],
): string {
  const name = description ? `${displayName}, ${description}` : displayName;
  return `- ${ref} (${name}): ${traits.filter(Boolean).join("; ")}`;
}

/** In parentheses behind the model's name. Empty facts are left out. */
export function factList(
  { seed }: GeneratedImageMeta,
  facts: readonly string[],
  tookMs: number,
): string {
  const took = Math.max(1, Math.round(tookMs / 1000));
  return [...facts, seed === undefined ? "" : `seed ${seed}`, `made in ${took} s`]
    .filter(Boolean)
    .join(", ");
}

export const lengthText = (seconds: number | undefined) =>
  seconds === undefined ? "" : `${Math.round(seconds * 10) / 10} s`;

export function madeOutput(
  item: GeneratedImageMeta,
  text: string,
  notes: readonly string[],
): ToolOutput {
  const lines = notes.length > 0 ? [text, notes.join(" ")] : [text];
  return { content: [{ type: "text", text: lines.join("\n") }], generated: [item] };
}
