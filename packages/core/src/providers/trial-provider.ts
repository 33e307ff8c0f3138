/** For tests: what it takes to ask an adapter something, and its reply in a readable form. */
import { madeMessage } from "../sessions/made-message.ts";
import type { AdapterDeps, ChatRequest, ProviderInstance, StreamEvent } from "./model-adapter.ts";

export function provider(
  type: ProviderInstance["type"],
  baseUrl: string,
  more: Partial<ProviderInstance> = {},
): ProviderInstance {
  return { id: "p", type, name: "Server", baseUrl, headers: {}, ...more };
}

/** The files are named by what they hold, and "gone" is none. */
export const trialDeps: AdapterDeps = {
  fetch,
  readBlob: async (name) => {
    if (name === "gone") throw new Error("No such file");
    return Buffer.from(name);
  },
  log: () => {},
};

export function chatRequest(more: Partial<ChatRequest> = {}): ChatRequest {
  return {
    model: "scripted",
    system: [],
    messages: [madeMessage("user", "Hello")],
    maxOutputTokens: 1000,
    signal: new AbortController().signal,
    ...more,
  };
}

export const readTool = {
  name: "Read",
  description: "Reads a file.",
  inputSchema: { type: "object", properties: { path: { type: "string" } } },
};

/** All events of a reply, the neighbouring pieces of one text put together. */
export async function eventsOf(reply: AsyncIterable<StreamEvent>): Promise<StreamEvent[]> {
  const events: StreamEvent[] = [];
  for await (const event of reply) {
    const last = events.at(-1);
    const joined = last && join(last, event);
    if (joined) events.splice(-1, 1, joined);
    else events.push(event);
  }
  return events;
}

function join(last: StreamEvent, next: StreamEvent): StreamEvent | undefined {
  if (last.type === "text" && next.type === "text")
    return { ...last, delta: last.delta + next.delta };
  if (last.type === "thinking" && next.type === "thinking")
    return { ...last, delta: last.delta + next.delta };
  if (last.type === "tool_call_delta" && next.type === "tool_call_delta" && last.id === next.id)
    return { ...last, json: last.json + next.json };
  return undefined;
}
