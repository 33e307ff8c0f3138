import type { Contract } from "@velmora/protocol/rpc/contract-frame";
import { isNotification, type MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import type { z } from "zod";

/**
 * A client that holds the server to the contract, which production doesn't: a call whose answer
 * has a wrong shape is rejected, and an event of a wrong shape fails the test run.
 */
export function checkedClient<C extends Contract>(
  contract: C,
  transport: MessageTransport,
  wrongEvent: (error: Error) => void = failTestRun,
): RpcClientInterface<C> {
  const client = createRpcClient(contract, transport);
  const stopEvents = transport.onMessage((message) => {
    if (!isNotification(message)) return;
    const problem = shapeProblem(contract.events[message.method], message.params);
    if (problem) wrongEvent(new Error(`Event ${message.method}: ${problem}`));
  });
  return {
    call: async (method, input, options) => {
      const result = await client.call(method, input, options);
      const problem = shapeProblem(contract.procedures[method]?.output, result);
      if (problem) throw new Error(`Answer of ${method}: ${problem}`);
      return result;
    },
    on: client.on,
    close: () => {
      stopEvents();
      client.close();
    },
  };
}

/** Thrown where nothing catches it, since no caller waits for an event. */
function failTestRun(error: Error): void {
  queueMicrotask(() => {
    throw error;
  });
}

function shapeProblem(schema: z.ZodType | undefined, sent: unknown): string | null {
  if (!schema) return "not in the contract";
  const parsed = schema.safeParse(sent);
  if (!parsed.success) return parsed.error.message;
  return difference(sent, parsed.data, "the value");
}

/**
 * Where the parsed value isn't what was sent. Clients don't parse, so nobody fills in a default
 * for them, and a field that the contract doesn't name may be one that nobody should see.
 */
function difference(sent: unknown, parsed: unknown, place: string): string | null {
  if (Object.is(sent, parsed)) return null;
  if (!isObject(sent) || !isObject(parsed)) return `${place} has another form than declared`;
  for (const key of new Set([...Object.keys(sent), ...Object.keys(parsed)])) {
    const inside = `${place}.${key}`;
    if (parsed[key] === undefined && sent[key] !== undefined) return `${inside} isn’t declared`;
    if (sent[key] === undefined && parsed[key] !== undefined) return `${inside} is missing`;
    const found = difference(sent[key], parsed[key], inside);
    if (found) return found;
  }
  return null;
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
