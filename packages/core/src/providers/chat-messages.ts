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
  /** What the person said last, to which more is added: many chat templates want the two to take turns. */
  let said: { text: string; files: File[] }[] | undefined;
  const say = (text: string, files: File[]) => {
    if (!text && files.length === 0) return;
    if (said) output.pop();
    said = [...(said ?? []), { text, files }];
    output.push({ role: "user", content: contentOf(said) });
  };
  const add = (...messages: OwnMessage[]) => {
    if (messages.length > 0) said = undefined;
    output.push(...messages);
  };
  const flushToolFiles = () => {
    if (toolFiles.length > 0) say("Images returned by the tool calls above:", toolFiles);
    toolFiles = [];
  };

  const system = systemText(request.system);
  if (system) output.push({ role: "system", content: system });
  for (const { role, parts } of request.messages) {
    const results = parts.filter((part) => part.type === "tool_result");
    if (results.length === 0) flushToolFiles();
    if (role === "assistant") {
      add(...form.reply(parts));
      continue;
    }
    for (const { callId, content, isError } of results) {
      const { text, files } = await form.read(content, "tool");
      toolFiles.push(...files);
      add(form.toolResult(callId, isError ? `Error: ${text}` : text));
    }
    const others = parts.filter((part) => part.type !== "tool_result");
    if (others.length === 0) continue;
    flushToolFiles();
    const { text, files } = await form.read(others, "person");
    say(text, [...files]);
  }
  flushToolFiles();
  return output;
}

/** Plain text as long as there are no files. */
function contentOf<File>(
  said: readonly { readonly text: string; readonly files: readonly File[] }[],
): string | (TextItem | File)[] {
  if (said.every(({ files }) => files.length === 0)) {
    return said.map(({ text }) => text).join("\n\n");
  }
  return said.flatMap(({ text, files }) => [
    ...(text ? [{ type: "text", text } as const] : []),
    ...files,
  ]);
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
