import type { AppContract } from "@velmora/protocol/rpc/contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { errorCode } from "./describe-error.ts";
import { createSignal } from "./signal.ts";
import { getTransport } from "./transport/get-transport.ts";

let client: RpcClientInterface<AppContract> | undefined;
const signedOut = createSignal();
const locked = createSignal();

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
      const code = errorCode(error);
      if (code === "unauthenticated") signedOut.emit();
      if (code === "locked") locked.emit();
      throw error;
    }
  },
  on: (event, handler) => connected().on(event, handler),
  close: () => client?.close(),
};

/** Calls the listener whenever the backend refuses a call because nobody is signed in. */
export const onSignedOut = signedOut.on;

/** Calls the listener whenever the backend refuses a call because the app is locked. */
export const onLocked = locked.on;
