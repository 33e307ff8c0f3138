/*
 * Gives the line of a memory group in two tenses, picked by whether it still runs. MemoryUpdate is
 * worded by its op: "delete" reads "Forgetting a memory", then "Forgot a memory".
 */
import type { ToolCallPart } from "@velmora/protocol/messages";
import { asRecord } from "./tool-call-input.ts";

const titles: Readonly<Record<string, readonly [running: string, done: string]>> = {
  MemorySearch: ["Looking at memories", "Looked at memories"],
  MemoryView: ["Looking at memories", "Looked at memories"],
  ChatSearch: ["Searching past chats", "Searched past chats"],
  ChatRead: ["Reading a past chat", "Read a past chat"],
};

export function memoryStepTitle({ name, input }: ToolCallPart, running: boolean): string {
  // A name outside the table stands for itself in both tenses.
  const [now, then] =
    name === "MemoryUpdate" ? updateTitle(asRecord(input).op) : (titles[name] ?? [name, name]);
  return running ? now : then;
}

function updateTitle(op: unknown): readonly [running: string, done: string] {
  if (op === "delete") return ["Forgetting a memory", "Forgot a memory"];
  if (op === "update") return ["Updating a memory", "Updated a memory"];
  // Any other op, also a missing one, counts as saving.
  return ["Saving a memory", "Saved a memory"];
}
