import type { ToolResultPart } from "@velmora/protocol/messages";

/** Inputs come from models, and piece by piece: whatever has the wrong shape reads as nothing. */
export type ToolInput = Readonly<Record<string, unknown>>;

export const asRecord = (value: unknown): ToolInput =>
  typeof value === "object" && value !== null && !Array.isArray(value) ? (value as ToolInput) : {};

export const asString = (value: unknown): string => (typeof value === "string" ? value : "");

export const asList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export function toolResultPlainText(result: ToolResultPart | undefined): string {
  const texts = result?.content.flatMap((part) => (part.type === "text" ? [part.text] : []));
  return texts?.join("\n") ?? "";
}
