import type { Contract } from "@velmora/protocol/rpc/contract-frame";
import { FIRST_FAULT } from "@velmora/protocol/rpc/first-fault";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";

export type Caller<C extends Contract> = Pick<RpcClientInterface<C>, "call" | "on">;

/**
 * Holds the other side to the contract: on another person's computer may run anything. An answer of
 * another form fails the call, and such an event is never heard of.
 */
export function strictClient<C extends Contract>(contract: C, client: Caller<C>): Caller<C> {
  return {
    call: async (method, input, options) => {
      const answer = await client.call(method, input, options);
      const parsed = contract.procedures[method]?.output.safeParse(answer, FIRST_FAULT);
      if (!parsed?.success) throw unreadable();
      // The procedure's own schema made it.
      return parsed.data as typeof answer;
    },
    on: (event, handler) =>
      client.on(event, (payload) => {
        const parsed = contract.events[event]?.safeParse(payload, FIRST_FAULT);
        if (parsed?.success) handler(parsed.data as typeof payload);
      }),
  };
}

const unreadable = () =>
  appError(
    "unsupported",
    "The other Velmora gave an answer that this one can’t read. Update both and try again.",
  );
