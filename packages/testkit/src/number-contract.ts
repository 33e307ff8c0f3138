import { Empty, Ok } from "@velmora/protocol/rpc/contract-frame";
import { appError, type MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import { serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import { z } from "zod";
import { checkedClient } from "./checked-client.ts";

const Value = z.object({ value: z.number() });

/** A small contract that two sides serve to each other, for trials of the connection between them. */
export const numberContract = {
  procedures: {
    "numbers.double": { input: Value, output: Value },
    /** The server asks its caller to double the value. */
    "numbers.askBack": { input: Value, output: Value },
    /** Sends an event for each number up to the value. */
    "numbers.count": { input: Value, output: Ok },
    "numbers.never": { input: Empty, output: Ok },
  },
  events: { "numbers.counted": Value },
};

/** Serves the contract over the transport and returns the client for the other side's. */
export function joinNumbers(transport: MessageTransport) {
  const other = checkedClient(numberContract, transport);
  const server = serveRpc({
    contract: numberContract,
    transport,
    context: {},
    handlers: {
      "numbers.double": ({ value }) => {
        if (value < 0) throw appError("negative", "Only numbers from 0 on.");
        return { value: value * 2 };
      },
      "numbers.askBack": (input) => other.call("numbers.double", input),
      "numbers.count": ({ value }) => {
        for (let next = 1; next <= value; next++) server.emit("numbers.counted", { value: next });
        return { ok: true };
      },
      "numbers.never": () => new Promise<never>(() => {}),
    },
  });
  return other;
}
