/*
 * Converts a chat history into the messages that Ollama's chat call takes. The system text comes
 * first, then the stored messages in order: an assistant's becomes one message with its calls, any
 * other is split into tool results and the rest. Names of tools are gathered from the calls on the
 * way, so a result gets its name only if its call came earlier. Earlier reasoning goes into a
 * field of its own or into the content, depending on the replay style.
 */
import type { Part } from "@velmora/protocol/messages";
import { rec } from "../../loose-values.ts";
import { toBase64 } from "../images/data-url.ts";
import { readContent, systemText } from "../message-content.ts";
import type { AdapterDeps, ChatRequest } from "../model-adapter.ts";
import { textOf } from "../prompt-text.ts";
import { historyCallId } from "../tool-calls/history-call-id.ts";
import { portableToolName } from "../tool-calls/portable-call.ts";
import type { ReplayStyle } from "./show-info.ts";

interface OllamaContent {
  readonly content: string;
  /** Plain base64. */
  readonly images?: readonly string[];
}

export interface OllamaMessage extends OllamaContent {
  readonly role: "system" | "user" | "assistant" | "tool";
  readonly thinking?: string;
  readonly tool_calls?: readonly object[];
  readonly tool_name?: string;
  readonly tool_call_id?: string;
}

export async function toOllamaMessages(
  { system, messages }: Pick<ChatRequest, "system" | "messages">,
  replay: ReplayStyle | undefined,
  readBlob: AdapterDeps["readBlob"],
): Promise<OllamaMessage[]> {
  const output: OllamaMessage[] = [];
  const toolNames = new Map<string, string>();
  const instructions = systemText(system);
  if (instructions) output.push({ role: "system", content: instructions });
  for (const { role, parts } of messages) {
    if (role === "assistant") {
      const reply = assistantMessage(parts, replay);
      // One that was stopped before its first word says nothing, and strict templates refuse it.
      if (reply.content.trim() || reply.tool_calls) output.push(reply);
      for (const part of parts) {
        if (part.type === "tool_call") toolNames.set(part.id, portableToolName(part.name));
      }
      continue;
    }
    // Results go out ahead of the message's other parts, so they directly follow the assistant's
    // calls even where text stood before them.
    for (const part of parts) {
      if (part.type !== "tool_result") continue;
      const { content, images } = await contentOf(part.content, readBlob);
      const name = toolNames.get(part.callId);
      output.push({
        role: "tool",
        content: part.isError ? `Error: ${content}` : content,
        ...(images && { images }),
        ...(name !== undefined && { tool_name: name }),
        tool_call_id: historyCallId(part.callId),
      });
    }
    // A message of nothing but results adds no user message, not even an empty one.
    const others = parts.filter((part) => part.type !== "tool_result");
    if (others.length > 0) say(output, await contentOf(others, readBlob));
  }
  return output;
}

/** Many chat templates want the two sides to take turns, so what the person adds joins the last message. */
function say(output: OllamaMessage[], { content, images = [] }: OllamaContent): void {
  const last = output.at(-1);
  // The last message is taken off and replaced by a joined one: "a" and then "b" become "a", a
  // blank line and "b". Empty content is filtered out, so a message of images alone adds no blank
  // lines.
  const before = last?.role === "user" ? output.pop() : undefined;
  const all = [...(before?.images ?? []), ...images];
  output.push({
    role: "user",
    content: [before?.content, content].filter(Boolean).join("\n\n"),
    ...(all.length > 0 && { images: all }),
  });
}

async function contentOf(
  parts: readonly Part[],
  readBlob: AdapterDeps["readBlob"],
): Promise<OllamaContent> {
  const { text, images } = await readContent(parts, readBlob);
  if (images.length === 0) return { content: text };
  return { content: text, images: images.map(({ bytes }) => toBase64(bytes)) };
}

function assistantMessage(parts: readonly Part[], replay: ReplayStyle | undefined): OllamaMessage {
  // Ids pass through `historyCallId` here and in the tool results, so that a call and its result
  // still match.
  const calls = parts
    .filter((part) => part.type === "tool_call")
    .map(({ id, name, input }) => ({
      id: historyCallId(id),
      function: { name: portableToolName(name), arguments: rec(input) },
    }));
  // Only unredacted reasoning that came from this provider goes back; other thinking parts count
  // as empty.
  const reasoning = parts
    .filter((part) => part.type === "thinking")
    .map(({ provider, redacted, text }) => (provider === "ollama" && !redacted ? text : ""))
    .join("");
  return {
    role: "assistant",
    ...withReasoning(textOf(parts), reasoning, calls.length > 0, replay),
    ...(calls.length > 0 && { tool_calls: calls }),
  };
}

function withReasoning(
  content: string,
  reasoning: string,
  callsTools: boolean,
  replay: ReplayStyle | undefined,
): Pick<OllamaMessage, "content" | "thinking"> {
  if (!reasoning) return { content };
  // Reasoning takes the place of the content only beside calls without text. With text, or without
  // calls, this style falls through to the `thinking` field.
  if (replay === "analysis" && callsTools && !content) return { content: asText(reasoning) };
  if (replay === "think-tags") {
    return { content: `<think>\n${asText(reasoning)}\n</think>\n\n${content}` };
  }
  return { content, thinking: reasoning };
}

/** Keeps reasoning that stands in the content from opening or closing anything there. */
function asText(reasoning: string): string {
  // A space breaks each marker but keeps it readable: `<|end|>` becomes `< |end|>`.
  return reasoning
    .replaceAll("<think>", "< think>")
    .replaceAll("</think>", "</ think>")
    .replaceAll("<|", "< |");
}
