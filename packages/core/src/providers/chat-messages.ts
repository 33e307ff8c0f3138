import type { Part } from "@velmora/protocol/messages";
import { rec } from "../loose-values.ts";
import { systemText } from "./message-content.ts";
import type { ChatRequest } from "./model-adapter.ts";
import { portableToolName } from "./tool-calls/portable-call.ts";

export interface TextItem {
  readonly type: "text";
  readonly text: string;
}

export interface ToolCallItem {
  readonly id: string;
  readonly type: "function";
  readonly function: { readonly name: string; readonly arguments: string };
}

/** Those that every service with this kind of chat takes in the same form. */
export type CommonMessage<File> =
  | { readonly role: "system"; readonly content: string }
  | { readonly role: "user"; readonly content: string | readonly (TextItem | File)[] };

/** What one service wants in a form of its own. */
export interface ChatForm<OwnMessage, File> {
  readonly reply: (parts: readonly Part[]) => readonly OwnMessage[];
  readonly toolResult: (callId: string, text: string) => OwnMessage;
  readonly read: (
    parts: readonly Part[],
    from: "person" | "tool",
  ) => Promise<{ readonly text: string; readonly files: readonly File[] }>;
}

/** A conversation as Chat Completions wants it, and the services that took after it. */
export async function toChatMessages<OwnMessage, File>(
  request: Pick<ChatRequest, "system" | "messages">,
  form: ChatForm<OwnMessage, File>,
): Promise<(OwnMessage | CommonMessage<File>)[]> {
  const output: (OwnMessage | CommonMessage<File>)[] = [];
  // A tool's message takes text alone, and nothing may stand between the results of one reply.
  let toolFiles: File[] = [];
  const flushToolFiles = () => {
    if (toolFiles.length === 0) return;
    const note: TextItem = { type: "text", text: "Images returned by the tool calls above:" };
    output.push({ role: "user", content: [note, ...toolFiles] });
    toolFiles = [];
  };

  const system = systemText(request.system);
  if (system) output.push({ role: "system", content: system });
  for (const { role, parts } of request.messages) {
    const results = parts.filter((part) => part.type === "tool_result");
    if (results.length === 0) flushToolFiles();
    if (role === "assistant") {
      output.push(...form.reply(parts));
      continue;
    }
    for (const { callId, content, isError } of results) {
      const { text, files } = await form.read(content, "tool");
      toolFiles.push(...files);
      output.push(form.toolResult(callId, isError ? `Error: ${text}` : text));
    }
    const others = parts.filter((part) => part.type !== "tool_result");
    if (others.length === 0) continue;
    flushToolFiles();
    const { text, files } = await form.read(others, "person");
    const texts: TextItem[] = text ? [{ type: "text", text }] : [];
    output.push({ role: "user", content: files.length > 0 ? [...texts, ...files] : text });
  }
  flushToolFiles();
  return output;
}

/** @param idOf makes the id that the service takes for a call */
export function toolCallItems(
  parts: readonly Part[],
  idOf: (id: string) => string = (id) => id,
): ToolCallItem[] {
  return parts
    .filter((part) => part.type === "tool_call")
    .map(({ id, name, input }) => ({
      id: idOf(id),
      type: "function",
      function: { name: portableToolName(name), arguments: JSON.stringify(rec(input)) },
    }));
}
