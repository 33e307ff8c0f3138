import type { AppContract } from "@velmora/protocol/rpc/contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { errorCode } from "./describe-error.ts";
import { getTransport } from "./transport/get-transport.ts";

let client: RpcClientInterface<AppContract> | undefined;
const signedOutListeners = new Set<() => void>();

function connected(): RpcClientInterface<AppContract> {
  // Only the contract's types matter here: loading its schemas would delay every first page.
  client ??= createRpcClient({} as AppContract, getTransport());
  return client;
}

/** How everything in the window calls the backend and hears from it. */
export const rpcClient: RpcClientInterface<AppContract> = {
  call: async (method, input, options) => {
    try {
      return await connected().call(method, input, options);
    } catch (error) {
      if (errorCode(error) === "unauthenticated")
        for (const listener of [...signedOutListeners]) listener();
      throw error;
    }
  },
  on: (event, handler) => connected().on(event, handler),
  close: () => client?.close(),
};

/** Calls the listener whenever the backend refuses a call because nobody is signed in. */
export function onSignedOut(listener: () => void): () => void {
  signedOutListeners.add(listener);
  return () => void signedOutListeners.delete(listener);
}
